#pragma once
#include "engine/tween/Tween.h"
#include "game/entities/RenderContext.h"
#include "game/lib/GridExt.h"
#include "game/map/HexCell3D.h"
#include "tests/engine/ui/InterfaceFixture.h"
#include "tests/game/Realm.h"

namespace game {

/// A whole game on a map of the campaign, that can be seen.
class MapViewFixture : public engine::InterfaceFixture {
protected:
    void Begin(int mapId = 0) {
        land = engine::Template::Instantiate("Land");
        camera = engine::Template::Instantiate("CameraRig")->Find("Pivot");
        engine::Template::Instantiate("FloatingTexts");
        realm = std::make_unique<Realm>(mapId);
        Wait(1);
    }
    void TearDown() override {
        realm.reset();
        InterfaceFixture::TearDown();
        EXPECT_THAT(errors, testing::ElementsAre());
    }
    void Wait(float seconds) {
        constexpr float kFrame = 1.0f / 60;
        for (float left = seconds; left > 0; left -= kFrame) {
            realm->Play(kFrame, kFrame);
            engine::RunFrame();
        }
    }
    /// One frame without an end to what moves.
    void Step() { Wait(0.001f); }

    HexCell3D& View(HexCoord place) const { return *realm->contexts.render->terrainRenderGrid().Grid[place]; }
    engine::Vector3 PlaceOf(HexCoord place) const { return View(place).Object().Position(); }
    void Reveal() {
        for (GameEntity* cell : realm->contexts.game->GetGroup(GameMatcher::Hidden)->GetEntities())
            cell->isHidden(false);
    }

    engine::SceneObject *land = nullptr, *camera = nullptr;
    std::unique_ptr<Realm> realm;
};

}  // namespace game
