/*
 * Moves a bar in two layers: the preview jumps to the new value and the basic fill follows with a
 * tween. SetData only notes the value, and the next frame draws it, so several calls in one frame
 * make one move. SetDataAnimatePreview and Reset set both layers at once.
 */
#include "game/widgets/ProgressBarWithPreview.h"

#include "engine/time/Clock.h"
#include "engine/ui/Registered.h"
#include "game/widgets/ScrollViewExt.h"

namespace game {

using engine::Tween;

void ProgressBarWithPreview::SetData(float progress) {
    progress_ = progress;
    dirty_ = true;
}

void ProgressBarWithPreview::OnFrame() {
    if (std::exchange(dirty_, false)) Draw();
}

void ProgressBarWithPreview::Draw() {
    constexpr float kGrowTime = 1.5f, kPreviewTime = 0.4f;
    // Measured from the fill as it stands now, which may be halfway through an earlier move.
    const float change = progress_ - basicFill_->Size();
    if (change == 0) return;

    // Has to come before DOSize, or it would stop the new tween as well.
    const bool isMoving = Tween::Kill(basicFill_.Get()) > 0;
    const Tween move = TweenExtensions::DOSize(basicFill_, progress_, kGrowTime);
    previewFill_->SetSize(progress_);
    basicImage_->SetFace(change > 0 ? normal : loss);
    previewImage_->SetFace(change > 0 ? gain : normal);
    if (change < 0) return;

    const float now = engine::Clock::Main().Time();
    if (!isMoving) tweenStartTime_ = now;
    // The wait counts from the first gain of a series. With that at 10.0, a gain at 10.1 waits 0.3
    // seconds more, and one at 10.6 starts at once.
    move.Delay(std::max(tweenStartTime_ - now + kPreviewTime, 0.0f));
}

void ProgressBarWithPreview::SetDataAnimatePreview(float progress, float preview) {
    // A tween still running would overwrite the sizes set below.
    Tween::Kill(basicFill_.Get());
    Tween::Kill(previewFill_.Get());
    previewFill_->SetSize(preview);
    basicFill_->SetSize(progress);
    basicImage_->SetFace(normal);
    previewImage_->SetFace(gain);
}

void ProgressBarWithPreview::Reset() {
    SetDataAnimatePreview(0, 0);
    progress_ = 0;
}

const engine::Registered<ProgressBarWithPreview> kProgressBarWithPreview{"ProgressBarWithPreview",
                                                                         {{"normal", &ProgressBarWithPreview::normal},
                                                                          {"gain", &ProgressBarWithPreview::gain},
                                                                          {"loss", &ProgressBarWithPreview::loss}}};

}  // namespace game
