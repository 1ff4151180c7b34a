#include "game/entities/ComponentTexts.h"

#include "game/entities/GameContext.h"
#include "game/lib/Collections.h"
#include "game/lib/Text.h"

namespace game {
namespace {

using ListExt::ToSeparatedList;

using engine::DateTimeOffset;

/// "2025-03-01T17:05:00", or with a blank and a "Z" for a moment in UTC.
std::string DateText(DateTimeOffset time, char separator = 'T', std::string_view end = {}) {
    const DateTimeOffset::Fields at = time.Local();
    return Format("{0:0000}-{1:00}-{2:00}{3}{4:00}:{5:00}:{6:00}{7}", at.year, at.month, at.day,
                  std::string_view(&separator, 1), at.hour, at.minute, at.second, end);
}
std::string UtcText(DateTimeOffset time) {
    time.offsetMinutes = 0;
    return DateText(time, ' ', "Z");
}

/// "Farm, Bakery Food x2", without what the boost does not ask for.
std::string BoostText(const auto& boost) {
    const bool asksForBuildings = !boost.BuildingType.empty() && boost.BuildingType.front() != BuildingType::Count;
    return Format("{0}{1} x{2}", asksForBuildings ? ToSeparatedList(boost.BuildingType, ", ") + ' ' : "",
                  boost.ResourceType != ResourceType::Count ? ToString(boost.ResourceType) : "", boost.Multiplier);
}

std::string PairText(const std::pair<int, int>& pair) { return Format("[{0}, {1}]", pair.first, pair.second); }

}  // namespace

std::string TextOf(const CartCapacityBoost& component) { return BoostText(component); }
std::string TextOf(const CellState& component) {
    std::vector<std::string_view> flags;
    for (const auto& [flag, name] : EnumNames<CellStates>::entries) {
        if (flag != CellStates{} && HasAll(component.States, flag)) flags.push_back(name);
    }
    return "CSt_" + ToSeparatedList(flags, ", ");
}
std::string TextOf(const FsmData& component) {
    return Format("Fsm_{0}_{1}", component.Type == FsmData::FsmType::Boost ? "Boost" : "Rc", ToString(component.State));
}
std::string TextOf(const GridMoverDestination& component) {
    return Format("GrdMvDst[{0},{1}]", component.Destination.x, component.Destination.y);
}
std::string TextOf(const GridPosition& component) {
    return Format("GrdPos[{0},{1}]", component.Data.x, component.Data.y);
}
std::string TextOf(const LockState& component) {
    constexpr const char* kTexts[] = {"Ls_Lckd", "Ls_LckdBr", "Ls_LckTn", "Ls_Unl", "Ls_UnlWb", "Ls_UnlTn"};
    const auto state = static_cast<size_t>(component.Value);
    return state < std::size(kTexts) ? kTexts[state] : "LockState";
}
std::string TextOf(const MoverDestination& component) {
    if (component.Destinations.empty()) return "MvDst[n/a]";
    return Format("MvDst[{0:F1},{1:F1}]", component.Destinations[0].x, component.Destinations[0].y);
}
std::string TextOf(const Position& component) {
    const HexCoord cell = HexMath::Round(component.Pos.x, component.Pos.y);
    return Format("P[{0},{1}]", cell.x, cell.y);
}
std::string TextOf(const ProductionBoost& component) { return BoostText(component); }
std::string TextOf(const ResourceCollector& component) {
    return Format("ResCol[{0},{1}]_{2}", component.Home.x, component.Home.y, component.SpawnId);
}
std::string TextOf(const Timestamp& component) {
    return Format("Tmr[{0:F1}/{1:F1}]", component.Time - component.CreationTime, component.Time);
}

std::string TextOf(const GovernorQuestState& component) {
    return "GovernorQState_A" + UtcText(DateTimeOffset::FromUnixSeconds(component.GovernorTimeAnchorSecUTC));
}
std::string TextOf(const GovernorTraits& component) { return Format("Traits[T{0}]", component.GetTier()); }
std::string TextOf(const ItemLinkRuntime& component) {
    return Format("ItemLinkRt_{0}", component.Link ? component.Link->creationIndex() : -1);
}
std::string TextOf(const ItemsApplied& component) { return Format("Applied_{0}", component.Data.size()); }
std::string TextOf(const SaveGameInfo& component) { return "SaveInfo_" + UtcText(component.SaveStart); }

std::string TextOf(const TxCollectibleId& component) { return "TxCollId_" + PairText(component.Data); }
std::string TextOf(const TxItemsConsumed& component) { return "TxItConsumed_" + ToSeparatedList(component.Ids, "_"); }
std::string TextOf(const TxItemsCreated& component) { return "TxItCreated_" + ToSeparatedList(component.Ids, "_"); }
std::string TextOf(const TxTimestamp& component) {
    return "TxTs_" + DateText(DateTimeOffset::FromUnixSeconds(component.T));
}
std::string TextOf(const TxDailyReward& component) {
    std::string days;
    for (uint32_t left = component.Bitmap; left || days.empty(); left >>= 1) days.insert(0, left & 1 ? "1" : "0");
    const DateTimeOffset::Fields at = component.Time.Local();
    const int offset = component.Time.offsetMinutes / 60;
    return Format("TxDailyReward_{0}.{1}.{2:00}h{3}{4:00}", days, UtcText(component.Time), at.hour,
                  offset < 0 ? "-" : "+", std::abs(offset));
}
std::string TextOf(const TxCp& component) {
    std::vector<std::string> collectibles, offsets;
    for (const auto& collectible : component.Collectibles) collectibles.push_back(PairText(collectible));
    for (const NeutralVillageGovernorSlotTimeOffset& slot : component.GovernorSlotOffset) {
        offsets.push_back(Format("{0}.{1}+{2}", slot.MapId, slot.VillageCenterId, slot.TimeOffsetUnixUtcSeconds));
    }
    return Format("TxCp_{0}[{1}-{2}]Nit{3}Ntx{4}Sd{5}PuL{6}Cb[{7}]Gs[{8}]GovA{9}GovShift{10}Drr{11}", component.CpId,
                  component.TxStartId, component.TxEndId, component.NextItem, component.NextTx, component.Seed,
                  ToSeparatedList(component.PuL, "."), ToSeparatedList(collectibles, ", "),
                  ToSeparatedList(offsets, ", "),
                  DateText(DateTimeOffset::FromUnixSeconds(component.GovernorTimeAnchorSecUTC)),
                  component.GovernorTimeAnchorSecShiftNextReset, component.DailyRewardsReceived);
}

std::string TextOf(const ActionableCellInfo& component) {
    return Format("ActionableCell[{0},{1}]", component.CellPos.x, component.CellPos.y);
}
std::string TextOf(const GameEntityLink& component) {
    if (!component.Entity || !component.Entity->hasPosition()) return "GameEntityLink";
    const engine::Vector3 position = component.Entity->position().Pos;
    return Format("GameEntityLink[{0},{1}]", static_cast<int>(position.x), static_cast<int>(position.y));
}

}  // namespace game
