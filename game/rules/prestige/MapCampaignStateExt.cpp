#include "game/rules/prestige/MapCampaignStateExt.h"

#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/frame/System.h"

namespace game {

void MapCampaignStateExt::SetMapCampaignState(Contexts& contexts, int mapId, int count) {
    if (mapId < 0) return;
    GameMetaStateContext& meta = *contexts.gameMetaState;
    const auto place = static_cast<size_t>(mapId);
    std::vector<int> most = meta.mapCampaignState().Data;
    const bool isNew = most.size() <= place;
    if (isNew) most.resize(place + 1);
    if (!isNew && most[place] >= count) return;
    most[place] = std::max(most[place], count);
    meta.ReplaceMapCampaignState(std::move(most));
}

float MapCampaignStateExt::PercentOfPreviousMapMaxOnCurrentMap(Contexts& contexts) {
    const int mapId = GameContextExt::GetCurrentMapId(*contexts.game);
    if (mapId < 0 || !contexts.gameMetaState->hasMapCampaignState()) return 0;
    const std::vector<int>& most = contexts.gameMetaState->mapCampaignState().Data;
    const auto place = static_cast<size_t>(mapId);
    if (place >= most.size() || most[place] == 0) return 0;
    return static_cast<float>(GameContextExt::GetTotalLandAmount(*contexts.game)) / static_cast<float>(most[place]);
}

/// Remembers the most land of all runs, and of each map.
class TrackMaxLandSystem : public ReactiveSystem<GameEntity>, public IInitializeSystem {
public:
    explicit TrackMaxLandSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(GameMatcher::PlayerOwned)), contexts_(contexts) {}

    void Initialize() override {
        if (!contexts_.gameMetaState->hasMaxLand()) contexts_.gameMetaState->SetMaxLand(0);
    }

private:
    bool Filter(GameEntity& cell) override { return cell.isEnabled(); }

    void React(std::span<GameEntity* const>) override {
        GameMetaStateContext& meta = *contexts_.gameMetaState;
        const int land = GameContextExt::GetTotalLandAmount(*contexts_.game);
        if (meta.maxLand().Value < land) meta.ReplaceMaxLand(land);
        if (!meta.hasMapCampaignState()) meta.SetMapCampaignState(std::vector<int>{});
        MapCampaignStateExt::SetMapCampaignState(contexts_, GameContextExt::GetCurrentMapId(*contexts_.game), land);
    }

    Contexts& contexts_;
};
SYSTEM(TrackMaxLandSystem)

}  // namespace game
