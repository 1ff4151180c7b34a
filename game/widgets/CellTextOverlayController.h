#pragma once
#include <optional>
#include <string_view>

#include "engine/ui/Label.h"
#include "game/lib/ObjectPoolGo.h"
#include "game/lib/SceneSingleton.h"

namespace game {

/// Plain texts that stay at places of the world, to look at the game from the inside.
class CellTextOverlayController final : public SceneSingleton<CellTextOverlayController, engine::View> {
public:
    void ShowMessage(const engine::SceneObject& anchor, engine::Color color, std::string_view text);

    /// A place of the world on the nearest canvas.
    engine::Vector3 GetPos(engine::Vector3 worldPosition) const;

    void OnCreated() override;

private:
    engine::Ref<engine::Label> template_{this, "text"};
    std::optional<ObjectPoolGo> pool_;
};

/// Shows its object's name at its place.
class RenderObjName final : public engine::Component {
public:
    void OnStarted() override;
};

}  // namespace game
