/*
 * Puts short-lived labels over places of the world. Show takes a label from the pool, sets it up
 * and places it on the topmost canvas. The two message methods then tween it and return it to the
 * pool on completion, so a label belongs to its message for just that long.
 */
#include "game/widgets/FloatingTextMessageController.h"

#include "engine/base/Random.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Registered.h"
#include "game/widgets/RectExt.h"

namespace game {

using engine::Color;
using engine::Label;
using engine::RectTransform;
using engine::Tween;
using engine::Vector2;
using engine::Vector3;

void FloatingTextMessageController::OnCreated() {
    SceneSingleton::OnCreated();
    // Without a template there is no pool, and Show then gives no label.
    if (template_) pool_.emplace(template_->Object(), Object());
}

Vector3 FloatingTextMessageController::GetPos(Vector3 worldPosition) const {
    const RectTransform* canvas = RectExt::FindTopmostCanvas(Transform());
    return canvas ? RectExt::FromWorld(*canvas, worldPosition) : Vector3{};
}

Label* FloatingTextMessageController::Show(Vector3 worldPosition, Color color, std::string_view text) {
    if (!Object().IsActive() || !pool_) return nullptr;
    engine::SceneObject* object = pool_->Get();
    auto* label = object->Get<Label>();
    label->SetText(text);
    label->SetColor(color);
    // A label that comes back from the pool was faded to 0 by its last message.
    label->SetAlpha(1);
    const Vector3 place = GetPos(worldPosition);
    label->Transform().SetAnchoredPosition({place.x, place.y});
    object->SetActive(true);
    return label;
}

void FloatingTextMessageController::ShowMessage(Vector3 worldPosition, Color color, std::string_view text) {
    Label* label = Show(worldPosition, color, text);
    if (!label) return;
    // A whole number from -2 to 1; the rise below is one from 30 to 49. Both are added to the
    // label's place, as the tween is relative.
    const auto aside = static_cast<float>(engine::Random::Main().Below(4) - 2);
    const auto up = static_cast<float>(engine::Random::Main().Below(20) + 30);
    Tween::To(&label->Transform(), &RectTransform::AnchoredPosition, &RectTransform::SetAnchoredPosition, {aside, up},
              1)
        .Relative()
        .OnComplete([this, label] { pool_->Return(&label->Object()); });
    // Waits half a second and fades for the other half, so it ends together with the rise that
    // returns the label.
    Tween::Fade(label, 0, 0.5f).Delay(0.5f);
}

void FloatingTextMessageController::ShowStationaryMessage(Vector3 worldPosition, Color color, std::string_view text) {
    Label* label = Show(worldPosition, color, text);
    Tween::Fade(label, 0, 0.8f).OnComplete([this, label] { pool_->Return(&label->Object()); });
}

const engine::Registered<FloatingTextMessageController> kFloatingTexts{"FloatingTextMessageController"};

}  // namespace game
