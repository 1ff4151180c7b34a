#pragma once
#include <optional>
#include <string_view>

#include "engine/ui/Label.h"
#include "game/lib/ObjectPoolGo.h"
#include "game/lib/SceneSingleton.h"

namespace game {

/// Short texts over places of the world: what a tap has yielded, what is full, who starves. Stands on a canvas over the
/// screen, and shows nothing while it is inactive or where no scene has it.
class FloatingTextMessageController final : public SceneSingleton<FloatingTextMessageController, engine::View> {
public:
    /// A text that rises and fades.
    void ShowMessage(engine::Vector3 worldPosition, engine::Color color, std::string_view text);
    /// A text that fades where it stands.
    void ShowStationaryMessage(engine::Vector3 worldPosition, engine::Color color, std::string_view text);

    /// A place of the world on the outermost canvas, counted from its pivot; z is the distance from the camera.
    engine::Vector3 GetPos(engine::Vector3 worldPosition) const;

    void OnCreated() override;

private:
    /// None while the controller is inactive.
    engine::Label* Show(engine::Vector3 worldPosition, engine::Color color, std::string_view text);

    engine::Ref<engine::Label> template_{this, "text"};
    std::optional<ObjectPoolGo> pool_;
};

}  // namespace game
