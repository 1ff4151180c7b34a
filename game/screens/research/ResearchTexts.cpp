/*
 * Builds the strings that research screens show for a technology id: headline, description,
 * obstacle, comparison of levels and a hint for slow research. Each public function looks the
 * technology up first and has a plain answer for an unknown id, then branches on the technology's
 * type through the helpers above it. Nothing is stored here; level and unlock state are read from
 * the contexts on each call. The comparison is made of parallel texts whose lines must match one
 * to one, so the helpers that write headings and those that write values have to change together.
 */
#include "game/screens/research/ResearchTexts.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "game/content/Advancement.h"
#include "game/content/BalanceTools.h"
#include "game/content/Production.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/NumberExt.h"
#include "game/lib/ResourceTools.h"
#include "game/lib/TerrainTypeTools.h"
#include "game/lib/Text.h"
#include "game/lib/TimeSpanExt.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/research/ResearchProgress.h"
#include "game/rules/research/TechStateTools.h"
#include "game/widgets/Res.h"

namespace game {
namespace {

using BalanceTools::GetAmountForResearchLevel;
using BalanceTools::GetTechBoostMultiplier;
using BuildingTypeTools::GetName;
using TechStateTools::GetTech;

// These two types get the long table of CompareProducer; the others get the short one of RowsOf
// and ValueAt.
bool IsProducer(const TechtreeEntry& tech) {
    return tech.Type == TechType::Generator || tech.Type == TechType::Refinery;
}

std::string NameWithIcon(ResourceType type) {
    return Res::ResTypeToRichText(type) + "(" + ResourceTypeTools::GetName(type) + ")";
}

/// What goes in, and what comes out.
std::string GetRefineryString(BuildingType type) {
    std::string text;
    // Inputs are joined with a plus, so two inputs and a product read as A+B➜C. Amounts are left
    // out.
    for (const auto& [input, amount] : BalanceTools::ConverterConsumptionPerSecondBase(type, 1))
        text += (text.empty() ? "" : "+") + Res::ResTypeToRichText(input);
    return text + "➜" + Res::ResTypeToRichText(BalanceTools::ProducedResource(type));
}

std::string GetRareResourceRequirementString(BuildingType type) {
    const ResourceType rare = GameRules::RareResourceForBuilding(type);
    // Count stands for no rare resource. The line break is part of the result, so a caller can
    // append it without checking for empty.
    return rare == ResourceType::Count ? "" : "\n" + T("Label/RequiresRareResource", Res::ResTypeToRichText(rare));
}

/// Land behind water and mountains needs a way there too.
std::string AddWaterMountainRuleDescription(TerrainType terrain, std::string text) {
    if (terrain != TerrainType::Water && terrain != TerrainType::Mountain) return text;
    const std::string id = terrain == TerrainType::Water ? "Tech.BridgeBuilding" : "Tech.TunnelBuilding";
    const TechtreeEntry* const way = GetTech(id);
    // The size and colour tags are left open, so this note has to stay at the end of the
    // description. If the technology is not found, its raw id is shown.
    return text + "\n<size=-2><color=#cccccc>" + T("Research/MountainWaterRule", way ? way->Name(id) : id);
}

/// For content that this game has no words for.
std::string NoDescription(const std::string& techId) { return "no_desc " + techId; }

std::string DescribeInfrastructure(const std::string& techId, BuildingType type, bool isUnlocked) {
    switch (type) {
        case BuildingType::Castle: {
            // Both slot levels are shown one higher than they are returned: 4 and 9 would read as
            // 5 and 10.
            const auto [first, second] = TechStateTools::GetCastleSlotUnlockLevels();
            return isUnlocked ? T("Research/UpgradeCastleDesc", first + 1, second + 1) : "";
        }
        case BuildingType::University:
            return isUnlocked ? T("Research/UpgradeAcaUniDesc", GetName(type)) : "";
        case BuildingType::Academy:
            return isUnlocked ? T("Research/UpgradeAcaUniDesc", GetName(type)) : T("Research/UnlockAcademyDesc");
        case BuildingType::VillageCenter:
            return T(isUnlocked ? "Research/UpgradeVillageCenterDesc" : "Research/UnlockConstructionDesc",
                     GetName(type));
        // The wording is the same before and after unlocking, so isUnlocked is not asked.
        case BuildingType::TradingPost:
            return "<align=left>" + T("Research/UpgradeTradeNetworkDesc1") + "<size=-2><br><br><alpha=#aa>" +
                   T("Research/UpgradeTradeNetworkDesc2", BalanceData::TRADEPOST_REACH);
        default:
            return NoDescription(techId);
    }
}

std::string DescribeConnector(const std::string& techId, BuildingType type, bool isUnlocked) {
    // While locked, connectors of every kind share one line; the type matters only for what an
    // upgrade brings.
    if (!isUnlocked) return T("Research/UnlockConstructionDesc", GetName(type));
    if (type == BuildingType::Portal) return T("Research/UpgradePortalDesc", GetName(type));
    if (type != BuildingType::Bridge && type != BuildingType::Tunnel) return NoDescription(techId);
    const int levelForTwo = type == BuildingType::Bridge ? BalanceData::TECH_LEVEL_FOR_BRIDGE_LENGTH2
                                                         : BalanceData::TECH_LEVEL_FOR_TUNNEL_LENGTH2;
    return T("Research/UpgradeConnectorDesc", GetName(type, true), levelForTwo);
}

std::string Describe(const std::string& techId, const TechtreeEntry& tech, bool isUnlocked) {
    const BuildingType building = tech.Building;
    switch (tech.Type) {
        case TechType::Invalid:
            return NoDescription(techId);
        case TechType::Generator:
        case TechType::Refinery: {
            const std::string product = NameWithIcon(BalanceTools::ProducedResource(building));
            // The rare resource is named in both states, because it is a need of the building and
            // not of the research.
            return (isUnlocked ? T("Research/UpgradeRefineryDesc", product, GetName(building, true))
                               : T("Research/UnlockRefineryDesc", product)) +
                   GetRareResourceRequirementString(building);
        }
        case TechType::Transport: {
            const std::string goods = NameWithIcon(BalanceTools::CollectedResourceCategoryForBuildingType(building));
            return isUnlocked ? T("Research/UpgradeTransportDesc", goods, GetName(building, true))
                              : T("Research/UnlockTransportDesc", goods);
        }
        case TechType::TileUnlock:
            return AddWaterMountainRuleDescription(
                tech.Terrain, T(isUnlocked ? "Research/UpgradeTileUnlockDesc" : "Research/UnlockTileDesc",
                                TerrainTypeTools::GetName(tech.Terrain)));
        case TechType::Infrastructure:
            return DescribeInfrastructure(techId, building, isUnlocked);
        case TechType::Adjacency:
            return T("Research/UnlockAdjacencyDesc", GetName(building));
        case TechType::Connector:
            return DescribeConnector(techId, building, isUnlocked);
    }
    // The switch has no default, so a type added to the enum without a case here ends in this
    // exception when its description is asked for.
    throw std::out_of_range("A technology of an unknown type: " + techId);
}

/// Whether the description begins with a line that says so.
bool TellsThatItIsUnlocked(const TechtreeEntry& tech) {
    // Infrastructure other than the university and the academy words its own state in
    // DescribeInfrastructure, so a line on top would say it twice.
    const bool hasOwnWords = tech.Type == TechType::Infrastructure && tech.Building != BuildingType::University &&
                             tech.Building != BuildingType::Academy;
    return !hasOwnWords && tech.Type != TechType::Invalid && tech.Type != TechType::Adjacency &&
           tech.Type != TechType::Connector;
}

// Lists the unmet prerequisites, separated by commas, for GetObstacle. The result is empty when
// all are met.
std::string MissingPrerequisites(Contexts& contexts, const TechtreeEntry& tech) {
    std::string missing;
    for (size_t i = 0; i < tech.Prereq.size(); ++i) {
        const std::string& id = tech.Prereq[i];
        // PrereqLvl may be shorter than Prereq, and a prerequisite without an entry needs level 1.
        // With two prerequisites and the levels {3}, the first needs level 3 and the second level
        // 1.
        const int needed = i < tech.PrereqLvl.size() ? tech.PrereqLvl[i] : 1;
        // Both conditions must hold: a prerequisite that has the level but does not count as
        // unlocked is still listed.
        if (TechStateTools::GetCurrentLevel(contexts, id) >= needed && TechStateTools::IsUnlocked(contexts, id, false))
            continue;
        const TechtreeEntry* const other = GetTech(id);
        if (!missing.empty()) missing += ", ";
        missing += other ? other->Name(id) : id;
        // Level 1 is left unsaid, as the name alone already means that.
        if (needed > 1) missing += " " + T("Label/Lvl") + " " + std::to_string(needed);
    }
    return missing;
}

void AddLine(std::string& text, std::string_view line) {
    // The break goes before a line and not after it, so the text neither starts nor ends with an
    // empty row.
    if (!text.empty()) text += "\n";
    text += line;
}

std::string Amount(double amount, ResourceType type) {
    return NumberExt::ToIdleNumShort(amount) + Res::ResTypeToRichText(type);
}

/// Of one cycle of a building of level 1.
std::string CycleAt(const TechtreeEntry& tech, double multiplier) {
    const BuildingType building = tech.Building;
    // Only the first product is read, so the building must produce at least one thing.
    const auto [product, perSecond] = *BalanceTools::BuildingProductionPerSecondBase(building, 1).begin();
    const ResourceType category = ResourceTools::GetCategory(product);
    // The boost is applied by stretching the seconds, which scales inputs and output alike. With a
    // time of 10, a multiplier of 1.5 and 2 per second, the row shows 15 * 2 = 30.
    const double seconds = BalanceTools::BuildingProductionTime(building, 1) * multiplier;
    std::string text = Format("x{0}", multiplier);
    AddLine(text, NumberExt::ToIdleNum(seconds * perSecond) + Res::ResTypeToRichText(product));
    // These rows, one for each input and then their summed value, must come in the order in which
    // CompareProducer writes its headings.
    if (tech.Type == TechType::Refinery) {
        double worth = 0;
        for (const auto& [input, amount] : BalanceTools::ConverterConsumptionPerSecondBase(building, 1)) {
            AddLine(text, Amount(seconds * amount, input));
            // Different inputs are added up by value: 30 of worth 2 and 10 of worth 5 make 60 + 50
            // = 110.
            worth += seconds * amount * BalanceTools::ResourceValue(input);
        }
        AddLine(text, Amount(worth, category));
    }
    AddLine(text, Amount(seconds * perSecond * BalanceTools::ResourceValue(product), category));
    return text;
}

std::string WorthOf(ResourceType type) {
    return "1" + Res::ResTypeToRichText(type) + " = " +
           Amount(BalanceTools::ResourceValue(type), ResourceTools::GetCategory(type));
}

ResearchTexts::Comparison CompareProducer(const TechtreeEntry& tech, int level, int next) {
    ResearchTexts::Comparison table;
    table.worth = WorthOf(BalanceTools::ProducedResource(tech.Building));
    table.rows = T("Research/TechMultiplier") + "\n" + T("Research/OutputVolume");
    if (tech.Type == TechType::Refinery) {
        const ResourceList inputs = BalanceTools::ConverterConsumptionPerSecondBase(tech.Building, 1);
        // One heading covers all input rows, so it is followed by as many breaks as there are
        // inputs. With two, the second input stands beside an empty heading line and the input
        // value lands on the third.
        AddLine(table.rows, T("Research/InputVolume") + std::string(static_cast<size_t>(inputs.Count()), '\n') +
                                T("Research/InputValue"));
        // Each input is put in front, so the product stays last and the inputs appear in reverse:
        // A and B for P give B, A, P.
        for (const auto& [input, amount] : inputs) table.worth = WorthOf(input) + ", " + table.worth;
    }
    AddLine(table.rows, T("Research/OutputValue") + "\n" + T("Research/ProductionTime"));
    // This is the plain time of level 1, without the multiplier: a higher level shows as more per
    // cycle, not as a shorter cycle.
    const float seconds = BalanceTools::BuildingProductionTime(tech.Building, 1);
    table.current = CycleAt(tech, GetTechBoostMultiplier(level)) + "\n" +
                    TimeSpanExtension::ToSingleUnitTimeString(engine::TimeSpan::FromSeconds(seconds));
    // The time is the same for both levels, so the next column has just a break there to keep its
    // line count equal.
    table.next = CycleAt(tech, GetTechBoostMultiplier(next)) + "\n";
    return table;
}

/// The one value that a level of another technology brings.
std::string ValueAt(const std::string& techId, const TechtreeEntry& tech, int level) {
    switch (tech.Type) {
        case TechType::Transport:
            return Format("x{0}", GetTechBoostMultiplier(level));
        case TechType::TileUnlock:
            // RowsOf makes the same check, so the heading and the value disappear together.
            return tech.AmountUnlock.empty() ? "" : std::to_string(GetAmountForResearchLevel(tech.AmountUnlock, level));
        case TechType::Infrastructure: {
            // The trading post counts amounts, while other infrastructure raises the level that
            // buildings may reach; hence the two different lists.
            const bool isTrade = techId == TechStateTools::TECH_TRADINGPOST_ID;
            // Level 0 is read as level 1, so before the first research the table shows what that
            // research would bring.
            return std::to_string(
                GetAmountForResearchLevel(isTrade ? tech.AmountUnlock : tech.LevelUnlock, std::max(level, 1)));
        }
        case TechType::Adjacency:
            return Format("x{0}", BalanceTools::GetAdjacencyBoostMultiplier(std::max(level, 1)));
        case TechType::Connector:
            // Two lines, for the two headings that RowsOf gives a connector.
            return Format("x{0}\n{1}", GetTechBoostMultiplier(level),
                          TechStateTools::GetConnectorLengthAt(tech.Building, std::max(level, 1)));
        default:
            return "";
    }
}

std::string RowsOf(const std::string& techId, const TechtreeEntry& tech) {
    // Each case must have as many lines as the same case in ValueAt, or values slide beside the
    // wrong heading.
    switch (tech.Type) {
        case TechType::Transport:
            return T("Research/TransportCapacity");
        case TechType::TileUnlock:
            return tech.AmountUnlock.empty() ? "" : T("Research/FreeTiles");
        case TechType::Infrastructure:
            return T(techId == TechStateTools::TECH_TRADINGPOST_ID ? "Research/RemoteVillageTiles"
                                                                   : "Research/MaxBuildingLevel");
        case TechType::Adjacency:
            return T("Label/IncreasePerNeighbor");
        case TechType::Connector:
            return T("Research/TransportCapacity") + "\n" + T("Research/MaxLength");
        default:
            return "";
    }
}

}  // namespace

std::string ResearchTexts::Headline(const std::string& techId) {
    const TechtreeEntry* const tech = GetTech(techId);
    if (!tech) return techId;
    const std::string name = tech->Name(techId);
    return tech->Type == TechType::Refinery ? name + " (" + GetRefineryString(tech->Building) + ")" : name;
}

TerrainType ResearchTexts::GetTerrain(const std::string& techId) {
    const TechtreeEntry* const tech = GetTech(techId);
    // Adjacency technologies have a building but are not tied to its land, so they give Count just
    // as an unknown id does.
    if (!tech || tech->Type == TechType::Adjacency) return TerrainType::Count;
    return tech->Type == TechType::TileUnlock ? tech->Terrain : GameRules::GetTerrainForBuilding(tech->Building);
}

std::string ResearchTexts::GetDescription(Contexts& contexts, const std::string& techId) {
    const TechtreeEntry* const tech = GetTech(techId);
    if (!tech) return "";
    const bool isUnlocked = TechStateTools::IsUnlocked(contexts, techId, true);
    const std::string mark = isUnlocked && TellsThatItIsUnlocked(*tech)
                                 ? "<size=-2><color=#cccccc>" + T("Research/Researched") + "</color></size>\n"
                                 : "";
    return mark + Describe(techId, *tech, isUnlocked);
}

// The first obstacle found is the one told, in the order of content to come, missing research and
// castle level. A technology with several obstacles shows the later ones only once the earlier are
// gone.
std::string ResearchTexts::GetObstacle(Contexts& contexts, const std::string& techId) {
    const TechtreeEntry* const tech = GetTech(techId);
    if (!tech) return "";
    if (TechStateTools::IsNotImplementedYet(contexts, techId)) return T("Label/ComingSoon");
    if (TechStateTools::HasMissingDependencies(contexts, techId))
        return T("Research/MissingResearch") + " " + MissingPrerequisites(contexts, *tech);
    const int castleLevel = TechStateTools::IsTechUnlockedFromCastle(techId);
    // Reaching the level is enough: a technology of castle level 5 is held back at 4 and free at
    // 5.
    return castleLevel > TechStateTools::GetCastleLevel(contexts) ? T("Research/UnlocksWithCastleLevel", castleLevel)
                                                                  : "";
}

ResearchTexts::Comparison ResearchTexts::Compare(Contexts& contexts, const std::string& techId) {
    const TechtreeEntry* const tech = GetTech(techId);
    if (!tech) return {};
    const int level = TechStateTools::GetCurrentLevel(contexts, techId);
    // Capped at the highest level, so the lookups below are not asked for a level past it. At that
    // level next equals level.
    const int next = std::min(level + 1, TechStateTools::GetMaxLevel(techId));
    // The short table leaves worth empty, since only producers have goods to value.
    Comparison table = IsProducer(*tech) ? CompareProducer(*tech, level, next)
                                         : Comparison{.rows = RowsOf(techId, *tech),
                                                      .current = ValueAt(techId, *tech, level),
                                                      .next = ValueAt(techId, *tech, next)};
    const bool hasNext = level > 0 && (IsProducer(*tech) || level < next);
    if (!hasNext) table.next.clear();
    return table;
}

std::string ResearchTexts::GetSlowHint(Contexts& contexts, const std::string& techId) {
    constexpr double kLong = 7 * 86400;
    // The time left is asked for without an id, as it belongs to whatever is active, so this check
    // has to make sure that techId is the one.
    if (!TechStateTools::IsActiveResearch(*contexts.gameMetaState, techId)) return "";
    const double left = ResearchProgress::GetActiveResearchTimeLeftSeconds(contexts);
    // Exactly seven days, 604800 seconds, still gives no hint. An endless time gives none either,
    // because then the research is not slow but standing still.
    if (left <= kLong || !std::isfinite(left)) return "";
    return "<size=-2></b><align=left>" + T("Research/ThisResearchIsTakingLong", Res::PrestigeToRichText());
}

}  // namespace game
