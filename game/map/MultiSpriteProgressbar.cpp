#include "game/map/MultiSpriteProgressbar.h"

#include "engine/ui/Registered.h"

namespace game {

using engine::Tween;

void MultiSpriteProgressbar::UpdatePercent(float percent) {
    growth_.Kill();
    if (std::exchange(First, false)) return Draw(percent);

    if (percent < currentPercent_) {
        flash_.Kill();
        ShowAlarm(1);
        flash_ = Tween::To(this, &MultiSpriteProgressbar::Alarm, &MultiSpriteProgressbar::ShowAlarm, 0, 0.5f)
                     .Ease(engine::Ease::OutCubic)
                     .Delay(0.1f);
    }
    growth_ = Tween::To(this, &MultiSpriteProgressbar::Percent, &MultiSpriteProgressbar::Draw, percent, 0.3f);
}

void MultiSpriteProgressbar::Draw(float percent) {
    currentPercent_ = percent;
    const auto count = static_cast<float>(lines_.size());
    for (size_t i = 0; i < lines_.size(); ++i) {
        const float share = engine::Clamp01(percent * count - static_cast<float>(i));
        lines_[i]->Object().SetActive(share > 0);
        lines_[i]->Object().SetLocalScale({share, 1, 1});
    }
}

void MultiSpriteProgressbar::ShowAlarm(float share) {
    static const engine::ParameterId color("_Color"), addColor("_AddColor");
    alarm_ = share;
    engine::ParameterBlock parameters;
    parameters.Set(color, engine::Vector4{1 - share, 1 - share, 1 - share, 1});
    parameters.Set(addColor, engine::Vector4{share, 0, 0, 1});
    for (const auto& line : lines_) line->SetParameters(parameters);
}

const engine::Registered<MultiSpriteProgressbar> kMultiSpriteProgressbar{"MultiSpriteProgressbar"};

}  // namespace game
