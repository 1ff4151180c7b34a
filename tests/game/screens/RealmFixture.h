#pragma once
#include "tests/engine/ui/InterfaceFixture.h"
#include "tests/game/Realm.h"

namespace game {

/// The interface over a game of its own, in which no error may be logged.
class RealmFixture : public engine::InterfaceFixture {
protected:
    explicit RealmFixture(int map = 0) : map_(map) {}

    void SetUp() override {
        InterfaceFixture::SetUp();
        realm = std::make_unique<Realm>(map_);
        contexts = &realm->contexts;
        Contexts::SetSharedInstance({std::shared_ptr<void>(), contexts});
    }
    void TearDown() override {
        InterfaceFixture::TearDown();
        Contexts::SetSharedInstance(nullptr);
        realm.reset();
        EXPECT_THAT(errors, testing::IsEmpty());
    }

    std::unique_ptr<Realm> realm;
    Contexts* contexts = nullptr;

private:
    const int map_;
};

}  // namespace game
