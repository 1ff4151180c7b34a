#include "game/entities/ContextsExt.h"

#include <algorithm>

#include "engine/time/Clock.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ViewModelContext.h"

namespace game {

bool ContextsExt::AreTransactionsPossible(Contexts& contexts) { return !IsFreezeSimForSaving(*contexts.appState); }
bool ContextsExt::IsFreezeSimForSaving(AppStateContext& appState) {
    return appState.hasFreezeSimForSaving() && appState.freezeSimForSaving().Value > 0;
}

void ContextsExt::NotePlayersAct(Contexts& contexts) {
    contexts.appState->ReplacePlayersLastAct(engine::Clock::Main().RealTimeSinceStart());
}

float GameContextExt::GetGameTime(GameContext& game) { return game.hasCurrentTime() ? game.currentTime().Time : 0; }
int GameContextExt::GetCurrentMapId(GameContext& game) { return game.hasMapVersion() ? game.mapVersion().MapId : -1; }

Group<GameEntity>* GameContextExt::GetTotalLandGroup(GameContext& game) {
    return game.GetGroup(GameMatcher::AllOf(GameMatcher::PlayerOwned, GameMatcher::Terrain));
}
int GameContextExt::GetTotalLandAmount(GameContext& game) { return GetTotalLandGroup(game)->count(); }

bool GameContextExt::HasActiveDoubler(GameContext& game) {
    return std::ranges::any_of(game.GetGroup(GameMatcher::BoostId)->GetEntities(), [](const GameEntity* boost) {
        return boost->isBoostActive() && boost->boostId().Data.starts_with("Iap_");
    });
}

int GameMetaStateContextsExt::GetHighestPlayedMapId(GameMetaStateContext& meta) {
    return meta.hasMapCampaignState() ? static_cast<int>(meta.mapCampaignState().Data.size()) - 1 : 0;
}

namespace {
int HighestItemId(GameMetaStateContext& meta, bool ofGovernors) {
    int highest = -1;
    for (const GameMetaStateEntity* item : meta.GetGroup(GameMetaStateMatcher::ItemId)->GetEntities()) {
        if (item->hasGovernorTraits() == ofGovernors) highest = std::max(highest, item->itemId().Value);
    }
    return highest;
}

GameMetaStateEntityExt::Entities Items(const std::vector<int>& ids, GameMetaStateContext& meta) {
    GameMetaStateEntityExt::Entities items;
    for (const int id : ids) items.push_back(meta.GetEntityWithItemId(id));
    return items;
}
}  // namespace

int GameMetaStateContextsExt::GetHighestGovernorItemId(GameMetaStateContext& meta) { return HighestItemId(meta, true); }
int GameMetaStateContextsExt::GetHighestInventoryItemId(GameMetaStateContext& meta) {
    return HighestItemId(meta, false);
}
int GameMetaStateContextsExt::GetTotalAmountOfResets(GameMetaStateContext& meta) {
    return meta.hasResets() ? meta.resets().Value : 0;
}

bool GameMetaStateEntityExt::IsGovernor(const GameMetaStateEntity& item) { return item.hasGovernorTraits(); }
bool GameMetaStateEntityExt::IsInventoryItem(const GameMetaStateEntity& item) {
    return item.hasItemId() && !item.hasGovernorTraits();
}
std::string GameMetaStateEntityExt::GetProductId(const GameMetaStateEntity& transaction) {
    return transaction.hasTxProductId() ? transaction.txProductId().Data : "";
}

GameMetaStateEntityExt::Entities GameMetaStateEntityExt::GetConsumedEntities(const GameMetaStateEntity& transaction,
                                                                             GameMetaStateContext& meta) {
    return transaction.hasTxItemsConsumed() ? Items(transaction.txItemsConsumed().Ids, meta) : Entities();
}

GameMetaStateEntityExt::Entities GameMetaStateEntityExt::GetConsumedEntitiesFiltered(
    const GameMetaStateEntity& transaction, GameMetaStateContext& meta,
    const std::function<bool(const GameMetaStateEntity&)>& filter) {
    Entities items = GetConsumedEntities(transaction, meta);
    std::erase_if(items, [&](const GameMetaStateEntity* item) { return !item || !filter(*item); });
    return items;
}

GameMetaStateEntityExt::Entities GameMetaStateEntityExt::GetCreatedEntities(const GameMetaStateEntity& transaction,
                                                                            GameMetaStateContext& meta) {
    Entities items = transaction.hasTxItemsCreated() ? Items(transaction.txItemsCreated().Ids, meta) : Entities();
    std::erase(items, nullptr);
    return items;
}

int GameMetaStateEntityExt::GetItemDataVersion(const GameMetaStateEntity& transaction) {
    return transaction.hasTxBVer() ? transaction.txBVer().Data : 15;
}

GameUiMode_Mode ViewModelContextExt::GetUiMode(ViewModelContext& viewModel) {
    return viewModel.hasGameUiMode() ? viewModel.gameUiMode().Value : GameUiMode_Mode::Normal;
}
bool ViewModelContextExt::IsMultiClaimActive(ViewModelContext& viewModel) {
    return HasAll(GetUiMode(viewModel), GameUiMode_Mode::MultiClaim);
}
BuildingType ViewModelContextExt::GetBuildingToPlace(ViewModelContext& viewModel) {
    return viewModel.hasSelectedBuildTypeForConstruction() ? viewModel.selectedBuildTypeForConstruction().Type
                                                           : BuildingType::Count;
}

}  // namespace game
