#pragma once
#include "engine/ui/Label.h"
#include "game/entities/GameContext.h"
#include "game/widgets/SegmentedSliderWithPreview.h"

namespace game {

class Contexts;
class GameMetaStateEntity;

/// How much of what a village wants has been delivered. Each part of the bar stands for a tile; the last one is the
/// centre, with its governor. The player chooses a part to see what is missing until then.
class NeutralVillageQuestProgressView final : public engine::View {
public:
    /// Shows the selected village anew before the next picture.
    void UpdateQuest() { dirty_ = true; }

    void OnCreated() override;
    void OnStarted() override;
    void OnLateFrame() override;

private:
    void SelectSegment(size_t index);
    void SetSegmentForEtaAndCostPreview(size_t index);
    void UpdateBar(Contexts& contexts);
    void ShowNewVillage(const GameEntity& center, size_t tiles);
    void ShowSegments(size_t used, size_t tiles, bool isLooted, const GameMetaStateEntity& governor);
    /// From the first tile to the last, one after the other.
    engine::Routine GoThroughSegments(size_t last);

    engine::Ref<SegmentedSliderWithPreview> slider_{this};
    engine::RefList<SegmentedSliderWithPreviewSegment> segments_{this, "segments"};
    engine::Ref<engine::Label> name_{this, "name"}, resourceAmount_{this, "resourceAmount"}, text_{this, "time/text"};
    engine::Ref<engine::SceneObject> time_{this, "time"};

    EntityRef<GameEntity> lastShown_;
    size_t etaTargetSegment_ = 0;
    engine::RoutineId going_;
    bool dirty_ = true;
};

}  // namespace game
