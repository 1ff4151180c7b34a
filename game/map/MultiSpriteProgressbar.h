#pragma once
#include "engine/render/MeshRenderer.h"
#include "engine/tween/Tween.h"
#include "engine/ui/View.h"

namespace game {

/// Six lines, one for each side of a cell, that fill one after another.
class MultiSpriteProgressbar final : public engine::View {
public:
    /// The next value shows at once; later ones are reached in a moment, and a loss flashes.
    bool First = true;

    void UpdatePercent(float percent);

private:
    float Percent() const { return currentPercent_; }
    void Draw(float percent);
    float Alarm() const { return alarm_; }
    void ShowAlarm(float share);

    engine::RefList<engine::MeshRenderer> lines_{this, "lines"};
    engine::Tween growth_, flash_;
    float currentPercent_ = 0;
    float alarm_ = 0;  // how red the lines are
};

}  // namespace game
