#pragma once
#include <string>

#include "engine/ui/Label.h"
#include "game/lib/ResourceList.h"
#include "game/widgets/ProgressBarWithPreview.h"

namespace game {

/// How far the next level of a technology is, with a bar and any of several texts. It is drawn at most once a frame,
/// and only when something has changed.
class ResearchProgressView final : public engine::View {
public:
    /// Also tells the time left of the active research.
    bool showEta = false;

    /// Empty for none.
    void SetData(const std::string& techId);

    void OnStarted() override;
    void OnFrame() override;

private:
    using Text = engine::Ref<engine::Label>;

    void UpdateBar();
    void ShowNothing();
    /// The percentage, and how the universities do.
    void ShowProgress(float share, const ResourceList& cost, const ResourceList& paid);

    engine::Ref<ProgressBarWithPreview> bar_{this, "bar"};
    Text text_{this, "text", engine::kOptional}, techName_{this, "techName", engine::kOptional};
    Text currentLevel_{this, "currentLevel", engine::kOptional}, nextLevel_{this, "nextLevel", engine::kOptional};
    Text resourceAmount_{this, "resourceAmount", engine::kOptional};
    Text uniConsumption_{this, "uniConsumption", engine::kOptional};
    std::string techId_;
    bool dirty_ = true;
};

}  // namespace game
