#include "game/view/BorderProgress.h"

#include <cmath>

#include "engine/tween/Tween.h"
#include "engine/ui/Registered.h"
#include "game/lib/GridExt.h"

namespace game {

void BorderProgress::SetPercent(float share) {
    engine::Tween::Kill(this);
    if (shown_ == 0) return Show(share);
    engine::Tween::To(this, &BorderProgress::Shown, &BorderProgress::Show, share, 0.3f);
}

void BorderProgress::Show(float share) {
    constexpr size_t kCorners = GridExt::HEX_POINTS.size();
    constexpr float kSize = 0.9f, kHeight = 0.03f;
    const auto corner = [](size_t index) {
        const engine::Vector2 place = GridExt::HEX_POINTS[index % kCorners] * kSize;
        return engine::Vector3{place.x, kHeight, place.y};
    };
    shown_ = engine::Clamp01(share);
    const float way = shown_ * kCorners;
    const auto whole = static_cast<size_t>(way);
    std::vector<engine::Vector3> points;
    for (size_t i = 0; i <= whole; ++i) points.push_back(corner(i));
    const float rest = way - static_cast<float>(whole);
    if (rest > 0) points.push_back(engine::Lerp(corner(whole), corner(whole + 1), rest));
    line_->SetPoints(points);
}

const engine::Registered<BorderProgress> kBorderProgress{"BorderProgress"};

}  // namespace game
