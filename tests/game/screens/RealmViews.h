#pragma once
#include "engine/ui/Label.h"
#include "engine/ui/Selectable.h"
#include "game/entities/ContextsExt.h"
#include "tests/engine/ui/InterfaceFixture.h"
#include "tests/game/Realm.h"
#include "tests/game/screens/Below.h"

namespace game {

/// Views over the game that they show.
class RealmViews : public engine::InterfaceFixture {
protected:
    void SetUp() override {
        InterfaceFixture::SetUp();
        realm = std::make_unique<Realm>();
        contexts = &realm->contexts;
        Contexts::SetSharedInstance({std::shared_ptr<void>(), contexts});
        contexts->appState->isForceImmediateSystemExecution(true);
    }
    void TearDown() override {
        InterfaceFixture::TearDown();
        Contexts::SetSharedInstance(nullptr);
        realm.reset();
        EXPECT_THAT(errors, testing::IsEmpty());
    }
    void PlayFrames(int count) {
        for (int i = 0; i < count; ++i) {
            realm->PlayFrames(1);
            engine::RunFrame();
        }
    }
    void Click(engine::SceneObject* object) {
        object->Get<engine::Button>()->OnSubmit();
        PlayFrames(2);
    }
    static std::string TextOf(engine::SceneObject* object, const char* path) {
        return Find<engine::Label>(object, path)->Text();
    }

    std::unique_ptr<Realm> realm;
    Contexts* contexts = nullptr;
};

}  // namespace game
