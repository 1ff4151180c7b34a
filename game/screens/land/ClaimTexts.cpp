#include "game/screens/land/ClaimTexts.h"

#include <cmath>

#include "game/content/CastleUnlocks.h"
#include "game/content/Techtree.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/NumberExt.h"
#include "game/lib/TerrainTypeTools.h"
#include "game/lib/Text.h"
#include "game/lib/TimeSpanExt.h"
#include "game/rules/building/BuildingPrices.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/research/TechStateTools.h"
#include "game/rules/villages/VillageTools.h"
#include "game/widgets/Res.h"

namespace game {
namespace {

using State = IsBuildCommandExecutable_State;
constexpr double kPaidUpTo = 0.01;

std::string Red(std::string_view term) { return "<style=missingresource>" + T(term) + "</style>"; }
std::string Missing(std::string_view term) { return "\n" + Red(term); }

std::string NameOf(const std::string& techId) {
    const TechtreeEntry* tech = TechStateTools::GetTech(techId);
    return tech ? tech->Name(techId) : "";
}

std::string MissingResearch(const std::string& techId) {
    return "\n" + T("Label/RequiresResearch", NameOf(techId)) + "</style>";
}

std::string MissingUnlock(TerrainType terrain) {
    const int castle = CastleUnlocks::GetLevelForTerrainUnlock(terrain);
    if (castle > 1) return "\n" + T("Label/RequiresCastleLvl", castle) + "</style>";
    const std::string tech = TechStateTools::FindTechIdForTerrain(terrain);
    return tech.empty() ? "\n" + T("Label/RequiresSettlements", TerrainTypeTools::GetName(terrain)) + "</style>"
                        : MissingResearch(tech);
}

/// Why the tile is free, or why it is not although research gives some.
std::string FreeLand(Contexts& contexts, const GameEntity& cell, bool hasPrice) {
    const bool isGift = VillageTools::IsFreelyClaimableVillageTile(contexts, &cell, false);
    if (isGift) {
        if (hasPrice) return "";
        return T(GameRules::HasNeutralVillageBuilding(&cell) ? "Label/FREEGetFromVillage"
                                                             : "Label/FREESupportedByVillage");
    }
    std::string text = hasPrice ? "" : T("Label/FREE");
    const TerrainType terrain = cell.terrain().Type;
    if (!BalanceTools::IsNextTerrainOfThisTypeFree(contexts, terrain)) return text;
    const bool isBlocked = GameRules::IsFreeTerrainBlockedByVillage(contexts, cell);
    return text + " " +
           T(isBlocked ? "Label/FREELandBlockedBecauseVillage" : "Label/FREELandBecauseResearch",
             NameOf(TechStateTools::Terrain2TechId(terrain)));
}

/// What has been ordered lacks nothing: its price was put by.
std::string Price(Contexts& contexts, const ResourceList& cost, bool isOrdered) {
    return ClaimTexts::Cost(cost, isOrdered ? cost : contexts.viewModel->nextSettlementCost().AvailableResources);
}

std::string LandCost(Contexts& contexts, const GameEntity& cell, const ResourceList& cost) {
    const bool isOrdered = cell.hasConstruction();
    std::string text = Price(contexts, cost, isOrdered);
    text += FreeLand(contexts, cell, !text.empty());
    if (isOrdered || VillageTools::IsFreelyClaimableVillageTile(contexts, &cell, false) ||
        GameRules::HasNeutralVillageBuilding(&cell))
        return text;
    const double eta = ClaimTexts::Eta(contexts, cost);
    if (std::isfinite(eta) && eta > 0) {
        text += " ";
        TimeSpanExtension::AppendEtaString(text, std::nearbyint(eta), true);
    }
    return text;
}

std::string ConnectorCost(Contexts& contexts, const GameEntity& cell) {
    EconomyUtils::Connector connector = EconomyUtils::ConnectorCost(cell.lockState().Value, contexts);
    const std::optional<HexCoord> place = cell.lockState().MissingConnectorPos;
    const GameEntity* site = place ? GridEntityExt::GetGridEntitySafe(*contexts.game, *place) : nullptr;
    const bool isOrdered = site && site->hasConstruction() && site->construction().Type == connector.type;
    if (isOrdered) connector.cost = site->construction().ResourcesNeeded;  // the next one has a price of its own
    const std::string cost = Price(contexts, connector.cost, isOrdered);
    return " + " + BuildingTypeTools::GetName(connector.type) + ": " + (cost.empty() ? T("Label/FREE") : cost);
}

std::string OutOfReach(const GameEntity& cell) {
    const LockStates lock = cell.hasLockState() ? cell.lockState().Value : LockStates::Unlockable;
    if (lock == LockStates::LockedBridgeCouldReach) return MissingResearch("Tech.BridgeBuilding");
    if (lock == LockStates::LockedTunnelCouldReach) return MissingResearch("Tech.TunnelBuilding");
    return lock == LockStates::Locked && !cell.isHidden() ? Missing("Label/TooFarFromBorder") : "";
}

}  // namespace

double ClaimTexts::Eta(Contexts& contexts, const ResourceList& cost) {
    if (cost.Sum() == 0) return 0;
    const double eta = contexts.viewModel->nextSettlementCost().Eta;
    ResourceCollectorsContext& carts = *contexts.resourceCollectors;
    const double science = cost[ResourceType::Science];
    if (science <= 0 || !carts.hasTotalTransportByType()) return eta;
    const double missing =
        science - contexts.viewModel->totalAvailableResources().NormalizedAmount[ResourceType::Science];
    if (missing <= 0) return eta;
    const double rate = carts.totalTransportByType().Current[ResourceType::Science];
    return std::max(eta, rate > 0 ? missing / rate : std::numeric_limits<double>::infinity());
}

std::string ClaimTexts::Cost(const ResourceList& cost, const ResourceList& available) {
    std::string text;
    for (const auto& [type, amount] : cost) {
        if (amount <= 0) continue;
        if (!text.empty()) text += "  ";
        const bool isMissing = amount - available[type] > kPaidUpTo;
        text += (isMissing ? "<style=missingresource>" : "") + NumberExt::ToIdleNum(amount) +
                (isMissing ? "</style>" : "") + Res::ResTypeToRichText(type);
    }
    return text;
}

std::string ClaimTexts::Describe(Contexts& contexts, const GameEntity& cell, const ResourceList& cost) {
    if (!cell.isHidden() && GameRules::IsBlockerTerrain(cell))
        return "<style=missingresource>" + T("Label/NoDesertSettlements");

    const State allowed = GameRules::IsBuildingAllowed(contexts, cell, BuildingType::Settlement);
    std::string text;
    if (cell.isHidden()) {
        text = Red("Label/TooFarFromBorder");
    } else {
        text = LandCost(contexts, cell, cost);
        if (GridEntityExt::IsUnlockableWithConnector(cell)) text += ConnectorCost(contexts, cell);
        if (HasAll(allowed, State::ContentLocked)) text += MissingUnlock(cell.terrain().Type);
    }
    if (HasAll(allowed, State::Locked)) text += OutOfReach(cell);
    if (HasAll(allowed, State::ForbiddenByQuest)) text += Missing("Label/CompleteQuestFirst");
    const bool isGift = VillageTools::IsFreelyClaimableVillageTile(contexts, &cell, false);
    if (GameRules::HasNeutralVillageBuilding(&cell) && !cell.isHidden() && !isGift)
        text += Missing("Label/UnlockedByVillageQuest");
    if (HasAll(allowed, State::GetSomeGrassland)) text += Missing("Label/GetSomeGrassland");
    return text;
}

}  // namespace game
