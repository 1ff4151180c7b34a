#include "game/screens/governors/GovernorTexts.h"

#include <algorithm>
#include <map>
#include <stdexcept>

#include "game/content/BalanceTools.h"
#include "game/content/BuildingPlaces.h"
#include "game/content/Production.h"
#include "game/content/TxProductIdExt.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/Localisation.h"
#include "game/lib/SceneObjectExt.h"
#include "game/lib/Text.h"
#include "game/rules/research/TechStateTools.h"
#include "game/screens/governors/GovernorAssetProvider.h"
#include "game/widgets/Res.h"

namespace game {
namespace {

using Buildings = std::vector<BuildingType>;

/// Traits whose buildings are told in this order, whatever their filters say.
const OrderedMap<std::string, Buildings>& NamedOutright() {
    using enum BuildingType;
    static const OrderedMap<std::string, Buildings> buildings{
        {"Trt.FGG.FoodTrans", {FoodStore}},
        {"Trt.MGG.MatTrans", {Stockpile}},
        {"Trt.SGG.SciTrans", {Library}},
        {"Trt.AGG.AllTrans", {FoodStore, Stockpile, Library, Bridge, Tunnel}}};
    return buildings;
}

std::string Names(const Buildings& buildings) {
    std::string text;
    for (const BuildingType type : buildings) text += (text.empty() ? "" : ", ") + BuildingTypeTools::GetName(type);
    return text;
}

/// Each category with its sign, and the buildings in the order in which research unlocks them.
std::string GroupSplit(Buildings buildings) {
    std::map<ResourceType, Buildings> groups;
    std::ranges::stable_sort(buildings, {}, TechStateTools::GetBuildingTechTier);
    for (const BuildingType type : buildings) groups[BuildingTypeTools::GetResourceGroup(type)].push_back(type);
    std::string text;
    for (const auto& [category, types] : groups) text += Res::ResTypeToRichText(category) + " " + Names(types) + " ";
    return text;
}

Buildings ProducersOn(TerrainType terrain) {
    Buildings buildings;
    for (const BuildingType type : BuildingTypeIter::Types()) {
        if (GameRules::GetTerrainForBuilding(type) == terrain &&
            BalanceTools::ProducedResource(type) != ResourceType::Count) {
            buildings.push_back(type);
        }
    }
    return buildings;
}

std::string Describe(const std::string& traitId) {
    const GovernorTrait& trait = BalanceTools::Data().GovernorTraits.at(traitId);
    if (const Buildings* const named = NamedOutright().Find(traitId)) return Names(*named);
    if (trait.Effect != GovernorTrait::EffectType::Production) return "TODO " + traitId;
    if (!trait.TerrainFilter.empty()) return GroupSplit(ProducersOn(trait.TerrainFilter.front()));
    if (trait.BuildingFilter.empty()) throw std::runtime_error("The trait " + traitId + " acts on nothing");
    return GroupSplit(trait.BuildingFilter);
}

}  // namespace

std::string GovernorTraitExt::GetTraitName(const std::string& traitId) { return T("Governor/TraitName/" + traitId); }

std::string GovernorTraitExt::TraitIdToDesc(const std::string& traitId) {
    static OrderedMap<std::string, std::string> descriptions;
    static const engine::Subscription languageChange =
        Localisation::Main().onLanguageChanged.Subscribe([] { descriptions.clear(); });
    if (!BalanceTools::Data().HasVillages()) return "";
    std::string& text = descriptions[traitId];
    if (text.empty()) text = Describe(traitId);
    return text;
}

std::string GovernorTexts::DegreeName(int degree) { return T("Governor/TraitDegree/" + std::to_string(degree)); }

std::string GovernorTexts::DegreeColorTag(int degree) {
    return SceneObjectExt::ToHexString(GovernorAssetProvider::Instance()->TraitColors.at(static_cast<size_t>(degree)));
}

std::string GovernorTexts::ToolName(std::string_view id) {
    const int tier = TxProductIdExt::GetTier(id);
    if (TxProductIdExt::IsTraitRemoveItem(id)) {
        return T(tier == 3 ? "Shop/Label/GovRemoveAlways" : "Shop/Label/GovRemoveOnce");
    }
    const auto [kind, isUproll, allTraits, luck] = TxProductIdExt::GetRerollParmsFromProductId(id);
    if (isUproll) return T(allTraits ? "Shop/Label/GovUproll1All" : "Shop/Label/GovUproll1");
    static constexpr std::string_view kCups[] = {"Shop/Label/GovRerollAll1", "Shop/Label/GovRerollAll2",
                                                 "Shop/Label/GovRerollAll3"},
                                      kDice[] = {"Shop/Label/GovReroll1", "Shop/Label/GovReroll2",
                                                 "Shop/Label/GovReroll3"};
    const std::string_view* const names = allTraits ? kCups : kDice;
    return T(names[std::clamp(allTraits ? tier : tier == 1 ? luck : 3, 1, 3) - 1]);
}

std::string_view GovernorTexts::ToolSprite(std::string_view id) {
    if (TxProductIdExt::IsTraitRemoveItem(id)) return TxProductIdExt::IsGentleHammer(id) ? "gentleHammer" : "hammer";
    return TxProductIdExt::GetIdType(id) == ProductIdType::TraitUproll ? "whetstone" : "die";
}

std::string GovernorTexts::ToolValue(std::string_view id) {
    if (TxProductIdExt::IsTraitRemoveItem(id)) return "";
    const TxProductIdExt::RerollParms roll = TxProductIdExt::GetRerollParmsFromProductId(id);
    std::string text;
    if (!roll.IsUproll) text = std::string(Res::GetRefinementRichText()) + " " + std::to_string(roll.Luck);
    if (roll.AllTraits) text += (text.empty() ? "" : "  ") + T("Shop/Label/AllTrait");
    return text;
}

std::string GovernorTexts::ToolDescription(std::string_view id) {
    if (TxProductIdExt::IsTraitRemoveItem(id)) {
        return T(TxProductIdExt::IsGentleHammer(id) ? "Shop/Item/Gov/RemoveAlways" : "Shop/Item/Gov/RemoveOnce");
    }
    const auto [kind, isUproll, allTraits, luck] = TxProductIdExt::GetRerollParmsFromProductId(id);
    const std::string once = allTraits ? "Shop/Item/Gov/RerollAllOnce" : "Shop/Item/Gov/RerollSingleOnce",
                      often = allTraits ? "Shop/Item/Gov/RerollAllXTimes" : "Shop/Item/Gov/RerollSingleXTimes";
    const std::string end = allTraits && !isUproll ? T("Shop/Item/Gov/RerollAllEnd") + " " : "";
    return (luck == 1 ? T(once) : T(often, luck)) + " " + end +
           T(isUproll ? "Shop/Item/Gov/UprollGuarantee" : "Shop/Item/Gov/RerollWarning");
}

}  // namespace game
