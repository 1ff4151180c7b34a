#pragma once
#include "engine/ui/Bars.h"
#include "engine/ui/Box.h"

namespace game {

/// A bar that first shows in pale where it is going, and then grows there. Gains in quick succession do not keep it
/// from growing. When it shrinks, what is lost stands out until it is gone.
class ProgressBarWithPreview final : public engine::View {
public:
    engine::Color normal, gain, loss;

    /// Grows or shrinks to it, from the next frame on.
    void SetData(float progress);
    /// Both at once, without a move.
    void SetDataAnimatePreview(float progress, float preview);
    void Reset();

    void OnCreated() override { Reset(); }
    void OnFrame() override;

private:
    void Draw();

    engine::Ref<engine::ScrollBar> basicFill_{this, "basic"}, previewFill_{this, "preview"};
    engine::Ref<engine::Box> basicImage_{this, "basic/fill"}, previewImage_{this, "preview/fill"};
    float progress_ = 0;
    float tweenStartTime_ = 0;  // of the growth that runs, in game time
    bool dirty_ = false;
};

}  // namespace game
