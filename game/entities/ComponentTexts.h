#pragma once
#include <string>

#include "game/entities/GameComponents.h"
#include "game/entities/GameMetaStateComponents.h"
#include "game/entities/ViewModelComponents.h"

namespace game {

// Components whose text in logs is more than their members filled into a pattern.
std::string TextOf(const CartCapacityBoost& component);
std::string TextOf(const CellState& component);
std::string TextOf(const FsmData& component);
std::string TextOf(const GridMoverDestination& component);
std::string TextOf(const GridPosition& component);
std::string TextOf(const LockState& component);
std::string TextOf(const MoverDestination& component);
std::string TextOf(const Position& component);
std::string TextOf(const ProductionBoost& component);
std::string TextOf(const ResourceCollector& component);
std::string TextOf(const Timestamp& component);

std::string TextOf(const GovernorQuestState& component);
std::string TextOf(const GovernorTraits& component);
std::string TextOf(const ItemLinkRuntime& component);
std::string TextOf(const ItemsApplied& component);
std::string TextOf(const SaveGameInfo& component);
std::string TextOf(const TxCollectibleId& component);
std::string TextOf(const TxCp& component);
std::string TextOf(const TxDailyReward& component);
std::string TextOf(const TxItemsConsumed& component);
std::string TextOf(const TxItemsCreated& component);
std::string TextOf(const TxTimestamp& component);

std::string TextOf(const ActionableCellInfo& component);
std::string TextOf(const GameEntityLink& component);

}  // namespace game
