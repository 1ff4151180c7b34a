#include "engine/ui/Entrance.h"

#include "engine/tween/Tween.h"
#include "engine/ui/AfterImage.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Registered.h"

namespace engine {
namespace {

constexpr float kRiseTime = 0.25f, kSinkTime = 0.18f, kPopTime = 0.2f, kFadeTime = 0.15f;
constexpr float kSmallest = 0.85f;  // from where a pop-up pops up

std::vector<const Entrance*> fillers;  // that are active, of those that fill the screen

}  // namespace

void Entrance::SetHidden(float share) {
    hidden_ = share;
    switch (way_) {
        case Way::Rise:
            Transform().SetAnchoredPosition(place_ - Vector2{0, share * Transform().Height()});
            break;
        case Way::Pop: {
            const float scale = Lerp(1, kSmallest, share);
            Object().SetLocalScale({scale, scale, 1});
            break;
        }
        case Way::Fade:
            if (auto* group = Object().Get<CanvasGroup>()) group->SetAlpha(1 - share);
            break;
    }
}

void Entrance::Come() {
    Tween::Kill(this, Tween::Leave::AtItsEnd);
    place_ = Transform().AnchoredPosition();
    Layout::RebuildNow(Transform());  // it rises by its height
    SetHidden(1);
    const float time = way_ == Way::Rise ? kRiseTime : way_ == Way::Pop ? kPopTime : kFadeTime;
    const Ease ease = way_ == Way::Rise ? Ease::OutCubic : way_ == Way::Pop ? Ease::OutBack : Ease::Linear;
    Tween::To(this, &Entrance::Hidden, &Entrance::SetHidden, 0, time).Ease(ease);
}

void Entrance::OnSizeChanged() {
    if (hidden_ != 0) SetHidden(hidden_);
}

void Entrance::OnEnabled() {
    if (fillsScreen_) fillers.push_back(this);
}

void Entrance::OnDisabled() {
    std::erase(fillers, this);
    Tween::Kill(this, Tween::Leave::AtItsEnd);
}

bool Entrance::IsScreenCovered() { return std::ranges::any_of(fillers, &Entrance::CoversAll); }

bool Entrance::CoversAll() const {
    const auto* group = Object().Get<CanvasGroup>();
    return hidden_ == 0 && (!group || group->Alpha() == 1);
}

void Entrance::Leave() {
    AfterImage* picture = AfterImage::Of(Transform());
    if (!picture) return;
    SceneObject* object = &picture->Object();
    RectTransform& rect = picture->Transform();
    const Tween going = way_ == Way::Rise
                            ? Tween::To(&rect, &RectTransform::AnchoredPosition, &RectTransform::SetAnchoredPosition,
                                        rect.AnchoredPosition() - Vector2{0, rect.Height()}, kSinkTime)
                                  .Ease(Ease::InCubic)
                            : Tween::Fade(object->Get<CanvasGroup>(), 0, kFadeTime).Ease(Ease::Linear);
    going.OnComplete([object] { object->Destroy(); });
}

bool FromText(std::string_view text, Entrance::Way& way) {
    constexpr std::string_view kNames[] = {"rise", "pop", "fade"};
    const auto name = std::ranges::find(kNames, text);
    way = static_cast<Entrance::Way>(name - std::begin(kNames));
    return name != std::end(kNames);
}

const Registered<Entrance> kEntrance{"Entrance",
                                     {{"way", &Entrance::SetWay}, {"fillsScreen", &Entrance::SetFillsScreen}}};

}  // namespace engine
