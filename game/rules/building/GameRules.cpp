#include "game/rules/building/GameRules.h"

#include <algorithm>

#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/GridExt.h"
#include "game/rules/building/BuildingPrices.h"
#include "game/rules/building/ContentUnlockTools.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/land/LandConnectors.h"
#include "game/rules/research/TechStateTools.h"
#include "game/rules/villages/VillageRules.h"
#include "game/rules/villages/VillageTools.h"

namespace game {

using State = IsBuildCommandExecutable_State;
using enum BuildingType;

namespace {

State When(bool condition, State flag) { return condition ? flag : State{}; }

TerrainType TerrainOf(const GameEntity& cell) { return cell.hasTerrain() ? cell.terrain().Type : TerrainType::Count; }

/// The player has not come so far yet.
State BlockedByContent(Contexts& contexts, BuildingType type) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    const bool needsUnlock = type != Settlement && type != Castle && meta.hasContentLockState();
    return When(TechStateTools::IsBuildingNotImplementedYet(type), State::NotAllowed) |
           When(needsUnlock && !ContentUnlockTools::IsUnlocked(meta, type), State::ContentLocked);
}

bool IsForbiddenByQuest(Contexts& contexts, const GameEntity& cell) {
    if (!contexts.input->hasRestrictBuildInput()) return false;
    const std::vector<HexCoord>& forbidden = contexts.input->restrictBuildInput().Restrictions;
    return std::ranges::find(forbidden, GridEntityExt::GetCellPosition(cell)) != forbidden.end();
}

/// The land is not the player's, or only bare land.
State BlockedByLand(Contexts& contexts, const GameEntity& cell, BuildingType type) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    State blocked{};
    if (GridEntityExt::IsLocked(cell) || GridEntityExt::IsUnlockableWithConnector(cell)) {
        blocked |= State::Locked | When(type != Settlement, State::NotAllowed);
    }
    if (type != Settlement) return blocked | When(!cell.hasBuilding(), State::MissingSettlement);
    if (!GridEntityExt::IsUnlockableWithoutConnector(cell)) return blocked;

    const bool isFirstClaim = contexts.game->GetGroup(GameMatcher::PlayerOwned)->count() == 1;
    const bool isTerrainUnlocked = !meta.hasContentLockState() || ContentUnlockTools::IsUnlocked(meta, TerrainOf(cell));
    return blocked | When(!isTerrainUnlocked, State::ContentLocked) |
           When(isFirstClaim && TerrainOf(cell) != TerrainType::Grassland, State::GetSomeGrassland);
}

/// The player may have only a few universities, academies and village centres.
State BlockedByNumber(Contexts& contexts, const GameEntity& cell, BuildingType type) {
    const auto existing = [&] { return BalanceTools::ExistingAmountOfBuilding(contexts, type); };
    if (type == University) return When(existing() >= BalanceTools::PlayerBuiltMaxUnis(), State::NotAllowed);
    if (type == Academy) return When(existing() >= BalanceTools::PlayerBuiltMaxAcas(), State::NotAllowed);
    if (type != VillageCenter) return {};

    const auto works = contexts.game->GetGroup(GameMatcher::Construction)->GetEntities();
    const bool isOneUnderWay =
        std::ranges::any_of(works, [](const GameEntity* site) { return site->construction().Type == VillageCenter; });
    const State blocked =
        When(isOneUnderWay || existing() >= BalanceTools::PlayerBuiltVillageCentersMax(), State::NotAllowed);
    const GameEntity* const nearest = VillageTools::FindNearestVillageCenter(contexts, cell);
    const bool isTooClose = nearest && GridExt::DistanceToPoint(GridEntityExt::GetCellPosition(*nearest),
                                                                GridEntityExt::GetCellPosition(cell)) < 5;
    return blocked | When(isTooClose, State::TooCloseToVillage | State::NotAllowed);
}

State BlockedByTerrain(Contexts& contexts, const GameEntity& cell, BuildingType standing, BuildingType type) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    switch (type) {
        case UnlockShrine:
        case PortalTower:
        case Count:
            return State::NotAllowed;
        case Castle:
            return When(cell.hasBuilding() && standing != Castle, State::NotAllowed);
        case Settlement: {
            const bool isTaken = cell.hasBuilding() && !GameRules::IsPermanentMapBuilding(standing) &&
                                 !GameRules::IsClaimableBuilding(standing);
            const bool isLocked = meta.hasContentLockState() && !ContentUnlockTools::IsUnlocked(meta, TerrainOf(cell));
            return When(isTaken, State::NotAllowed) | When(isLocked, State::ContentLocked);
        }
        default:
            break;
    }
    if (TerrainOf(cell) != GameRules::GetTerrainForBuilding(type)) return State::InvalidTerrain;
    if (!BuildingTypeTools::IsLandConnector(type) || standing == type) return {};
    switch (LandConnectors::CanPlaceLandConnector(contexts, type, GridEntityExt::GetCellPosition(cell))) {
        case LandConnectors::Answer::Yes:
            return {};
        case LandConnectors::Answer::TooLong:
            return State::TooLong;
        case LandConnectors::Answer::NoAnchor:
            return State::WrongDirection;
    }
    return {};
}

}  // namespace

State GameRules::IsBuildingAllowed(Contexts& contexts, const GameEntity& cell, BuildingType type) {
    const bool isBuilt = cell.hasBuilding();
    const BuildingType standing = GridEntityExt::GetBuildingType(&cell);

    State state = BlockedByContent(contexts, type) | When(IsForbiddenByQuest(contexts, cell), State::ForbiddenByQuest) |
                  BlockedByLand(contexts, cell, type);

    const bool isReplaceable =
        standing == Settlement || standing == type || IsPermanentMapBuilding(standing) || IsClaimableBuilding(standing);
    state |= When(isBuilt && !isReplaceable, State::OccupiedWithOtherBuilding);
    if (isBuilt && standing == type && type != Settlement && IsUpgradableBuilding(type)) {
        const int level = EconomyUtils::DetermineNextLevel(cell, type);
        const bool isTooHigh = level > BalanceTools::GetMaxLevelForBuildingType(type, contexts);
        // What stands may grow, although no new one may be built.
        state = (state & ~State::ContentLocked) | State::Upgradable | When(isTooHigh, State::MaxLevelReached);
    }
    if (cell.hasConstruction()) {
        // What is still being paid must be done before anything else is begun.
        const bool isOther = cell.construction().Type != type;
        if (isOther) state = state & ~State::Upgradable;
        state |= When(isOther || cell.construction().Level == 1, State::BuildingInProgress);
    }

    const bool isKept =
        (standing == Castle && type != Castle) || (type != Settlement && isBuilt && !IsUpgradableBuilding(standing));
    state |= When(isKept, State::NotAllowed);

    const bool isNewHere = standing != type && (state == State{} || state == State::OccupiedWithOtherBuilding);
    if (isNewHere) state |= BlockedByNumber(contexts, cell, type);
    state |= BlockedByTerrain(contexts, cell, standing, type);

    const ResourceType needed = RareResourceForBuilding(type);
    const ResourceType held = cell.hasRareResource() ? cell.rareResource().Type : ResourceType::Count;
    state |= When(needed != ResourceType::Count && held != needed, State::RareResourceRequired);
    return state == State{} ? State::Executable : state;
}

bool GameRules::IsPermanentMapBuilding(const GameEntity& cell) {
    return IsPermanentMapBuilding(GridEntityExt::GetBuildingType(&cell));
}

bool GameRules::HasNeutralVillageBuilding(const GameEntity* cell) {
    const BuildingType type = GridEntityExt::GetBuildingType(cell);
    if (type == Count || type == Settlement || cell->isPlayerOwned()) return false;
    return !IsPermanentMapBuilding(type) && !IsClaimableBuilding(type);
}

bool GameRules::IsNeutralVillageCenter(const GameEntity* cell) {
    return HasNeutralVillageBuilding(cell) && cell->building().Data == VillageCenter;
}

bool GameRules::IsBuildingOwnedByPlayerOrNeutralVillage(const GameEntity& cell) {
    return cell.isPlayerOwned() || HasNeutralVillageBuilding(&cell);
}

bool GameRules::IsFreeTerrainBlockedByVillage(Contexts& contexts, const GameEntity& cell) {
    const GameEntity* const center = VillageTools::FindNearestVillageCenter(contexts, cell);
    return center && center->isPlayerOwned() &&
           GridExt::DistanceToPoint(GridEntityExt::GetCellPosition(*center), GridEntityExt::GetCellPosition(cell)) < 3;
}

bool GameRules::IsBlockerTerrain(const GameEntity& cell) { return IsBlockerTerrain(TerrainOf(cell)); }

bool GameRules::IsResourceTapAllowed(const GameEntity* cell) {
    return GridEntityExt::GetBuildingType(cell) == Settlement;
}

bool GameRules::IsProductionBoostTapAllowed(const GameEntity* cell) {
    return cell && cell->hasResourceProducer() &&
           !CellStateTools::HasAllCellStateFlags(*cell, CellStates::OutputStorageFull);
}

bool GameRules::IsProductionCollectTapAllowed(const GameEntity* cell) {
    return cell && cell->hasResourceProducer() && cell->hasResourceTable() && !cell->resourceTable().Amount.IsEmpty() &&
           GridEntityExt::GetRemoteVillageBoostSourcePosition(*cell) == HexCoord::Invalid;
}

bool GameRules::CanCollectProduct(const GameEntity* cell) {
    if (!IsProductionCollectTapAllowed(cell)) return false;
    const ResourceType product = EconomyUtils::GetProducedResource(*cell);
    return product != ResourceType::Count && cell->resourceTable().Amount[product] > 0;
}

bool GameRules::CanSendResourcesFromTo(const GameEntity& source, const GameEntity& target) {
    return &source != &target;
}

void GameRules::CreateInitialContentLockState(GameMetaStateContext& meta) {
    OrderedMap<BuildingType, ContentLock> buildings;
    for (const auto& [type, name] : EnumNames<BuildingType>::entries) buildings[type] = ContentLock::Hidden;
    for (const BuildingType type : {Sawmill, Woodcutter, FoodStore, Shaman, Stockpile, Library, University}) {
        buildings[type] = ContentLock::Hinted;
    }
    buildings[Foodgatherer] = ContentLock::Unlocked;

    OrderedMap<TerrainType, ContentLock> terrains;
    for (const auto& [type, name] : EnumNames<TerrainType>::entries) terrains[type] = ContentLock::Hidden;
    terrains[TerrainType::Grassland] = ContentLock::Unlocked;
    meta.SetContentLockState(std::move(buildings), std::move(terrains));
}

}  // namespace game
