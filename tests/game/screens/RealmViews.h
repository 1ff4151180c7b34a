/*
 * Drives a game and the interface over it in step, so that a test can press a button and then read
 * what the labels say.
 */
#pragma once
#include "engine/ui/Label.h"
#include "engine/ui/Selectable.h"
#include "game/entities/ContextsExt.h"
#include "tests/game/screens/Below.h"
#include "tests/game/screens/RealmFixture.h"

namespace game {

/// Views over the game that they show.
class RealmViews : public RealmFixture {
protected:
    void SetUp() override {
        RealmFixture::SetUp();
        contexts->appState->isForceImmediateSystemExecution(true);
    }
    void PlayFrames(int count) {
        for (int i = 0; i < count; ++i) {
            // The game goes first, so the interface frame after it can show the new state.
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
};

}  // namespace game
