#pragma once
#include <functional>
#include <string>
#include <vector>

#include "game/lib/Enums.h"

namespace game {

class AppStateContext;
class Contexts;
class GameContext;
class GameEntity;
class GameMetaStateContext;
class GameMetaStateEntity;
class ViewModelContext;
template <class E>
class Group;

// Questions that many ask. Each has an answer for a game that lacks the component.

namespace ContextsExt {

/// Not while a save is being written: the simulation stands still, and the save would miss the transaction.
bool AreTransactionsPossible(Contexts& contexts);
bool IsFreezeSimForSaving(AppStateContext& appState);
/// Whoever carries out a wish of the player says so: what he did must not be lost when he goes on on another machine.
/// Transactions speak for themselves.
void NotePlayersAct(Contexts& contexts);

}  // namespace ContextsExt

namespace GameContextExt {

float GetGameTime(GameContext& game);
/// -1 without a map.
int GetCurrentMapId(GameContext& game);
Group<GameEntity>* GetTotalLandGroup(GameContext& game);
int GetTotalLandAmount(GameContext& game);
/// Whether a bought multiplier of all production runs.
bool HasActiveDoubler(GameContext& game);

}  // namespace GameContextExt

namespace GameMetaStateContextsExt {

int GetHighestPlayedMapId(GameMetaStateContext& meta);
/// -1 without any.
int GetHighestGovernorItemId(GameMetaStateContext& meta);
int GetHighestInventoryItemId(GameMetaStateContext& meta);
int GetTotalAmountOfResets(GameMetaStateContext& meta);

}  // namespace GameMetaStateContextsExt

/// Items and transactions.
namespace GameMetaStateEntityExt {

using Entities = std::vector<GameMetaStateEntity*>;

bool IsGovernor(const GameMetaStateEntity& item);
bool IsInventoryItem(const GameMetaStateEntity& item);
/// Empty without one.
std::string GetProductId(const GameMetaStateEntity& transaction);
/// One for each id, in their order: none where the item is gone.
Entities GetConsumedEntities(const GameMetaStateEntity& transaction, GameMetaStateContext& meta);
/// Those that are there and pass the filter.
Entities GetConsumedEntitiesFiltered(const GameMetaStateEntity& transaction, GameMetaStateContext& meta,
                                     const std::function<bool(const GameMetaStateEntity&)>& filter);
/// Those that are there.
Entities GetCreatedEntities(const GameMetaStateEntity& transaction, GameMetaStateContext& meta);
/// The version of the balance data under which the transaction was made.
int GetItemDataVersion(const GameMetaStateEntity& transaction);

}  // namespace GameMetaStateEntityExt

namespace ViewModelContextExt {

GameUiMode_Mode GetUiMode(ViewModelContext& viewModel);
bool IsMultiClaimActive(ViewModelContext& viewModel);
/// The one for which the player chooses a place; `Count` without one.
BuildingType GetBuildingToPlace(ViewModelContext& viewModel);

}  // namespace ViewModelContextExt
}  // namespace game
