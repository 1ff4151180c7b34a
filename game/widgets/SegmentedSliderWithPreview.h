#pragma once
#include "engine/ui/Bars.h"
#include "engine/ui/Picture.h"
#include "engine/ui/Toggle.h"

namespace game {

/// One piece of a segmented slider: two sliders that only show, a sign and a toggle. The sign is grey once what it
/// stands for is done.
class SegmentedSliderWithPreviewSegment final : public engine::View {
public:
    void MakeGreen() { SetDone(false); }
    void MakeGrey() { SetDone(true); }
    void SetIcon(std::string_view sprite) { icon_->SetSprite(sprite); }
    /// How much of the segment is full now, and how much will be.
    void Show(float value, float preview);
    engine::Toggle* GetToggle() const { return toggle_; }

    void OnCreated() override;

private:
    void SetDone(bool isDone);

    engine::Ref<engine::Slider> mainSlider_{this, "main"}, previewSlider_{this, "preview"};
    engine::Ref<engine::Toggle> toggle_{this, "toggle", engine::kOptional};
    engine::Ref<engine::Picture> icon_{this, "icon"};
    engine::Ref<engine::SceneObject> done_{this, "toggle/done", engine::kOptional};
};

/// A value that fills the active ones of its segments one after another. It follows its target, which each segment
/// shows as a preview.
class SegmentedSliderWithPreview final : public engine::View {
public:
    void SetProgress(float target, bool tween);
    void OnFrame() override;

private:
    void Draw();

    engine::RefList<SegmentedSliderWithPreviewSegment> segments_{this, "segments"};
    float currentTargetValue_ = 0, currentDisplayValue_ = 0;
};

}  // namespace game
