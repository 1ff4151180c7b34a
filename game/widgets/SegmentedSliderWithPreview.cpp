/*
 * Shows one value across a row of segments, each with a slider for the value and one for the
 * preview. SetProgress stores the target; OnFrame moves the displayed value after it, and Draw
 * shares both out among the active segments. The preview is drawn from the target, so it runs
 * ahead of the main sliders.
 */
#include "game/widgets/SegmentedSliderWithPreview.h"

#include <algorithm>

#include "engine/time/Clock.h"
#include "engine/ui/Registered.h"

namespace game {

void SegmentedSliderWithPreviewSegment::OnCreated() {
    for (engine::Slider* slider : {mainSlider_.Get(), previewSlider_.Get()}) slider->SetEnabled(false);
}

void SegmentedSliderWithPreviewSegment::SetDone(bool isDone) {
    icon_->SetGrey(isDone);
    if (done_) done_->SetActive(isDone);
}

void SegmentedSliderWithPreviewSegment::Show(float value, float preview) {
    mainSlider_->SetValue(value);
    previewSlider_->SetValue(preview);
}

void SegmentedSliderWithPreview::SetProgress(float target, bool tween) {
    currentTargetValue_ = target;
    // The frames do the rest. Without a tween the displayed value jumps, and OnFrame finds nothing
    // to do.
    if (tween) return;
    currentDisplayValue_ = target;
    Draw();
}

void SegmentedSliderWithPreview::OnFrame() {
    if (currentDisplayValue_ == currentTargetValue_) return;
    // Covers a share of the remaining way, so it slows down near the target: with frames of 0.02
    // seconds, 0 to 1 goes 0.02, then 0.0396.
    currentDisplayValue_ += (currentTargetValue_ - currentDisplayValue_) * engine::Clock::Main().Delta();
    Draw();
}

void SegmentedSliderWithPreview::Draw() {
    const auto isActive = [](const auto& segment) { return segment && segment->Object().IsActiveSelf(); };
    // Hidden segments take no share, so the active ones always span the whole value. With four
    // active, 0.6 becomes 2.4, and they are given 2.4, 1.4, 0.4 and -0.6: two full, one at 0.4,
    // one empty.
    const auto count = static_cast<float>(std::ranges::count_if(segments_, isActive));
    float before = 0;
    for (const auto& segment : segments_) {
        if (!isActive(segment)) continue;
        // What is left of the value when the segments before are full; a slider keeps itself between 0 and 1.
        segment->Show(currentDisplayValue_ * count - before, currentTargetValue_ * count - before);
        ++before;
    }
}

const engine::Registered<SegmentedSliderWithPreviewSegment> kSegment{"SegmentedSliderWithPreviewSegment"};
const engine::Registered<SegmentedSliderWithPreview> kSegmentedSlider{"SegmentedSliderWithPreview"};

}  // namespace game
