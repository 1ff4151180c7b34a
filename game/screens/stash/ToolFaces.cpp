#include <algorithm>

#include "game/content/TxProductIdExt.h"
#include "game/lib/Localisation.h"
#include "game/lib/Text.h"
#include "game/rules/governors/GovernorClassExt.h"
#include "game/screens/stash/ItemFaces.h"
#include "game/widgets/Res.h"

namespace game {
namespace {

std::string NameOfTool(const std::string& id) {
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

std::string PictureOfTool(const std::string& id) {
    if (TxProductIdExt::IsTraitRemoveItem(id)) return TxProductIdExt::IsGentleHammer(id) ? "gentleHammer" : "hammer";
    return TxProductIdExt::GetIdType(id) == ProductIdType::TraitUproll ? "whetstone" : "die";
}

/// How often it rolls, and whether all traits.
std::string ValueOfTool(const std::string& id) {
    if (TxProductIdExt::IsTraitRemoveItem(id)) return "";
    const TxProductIdExt::RerollParms roll = TxProductIdExt::GetRerollParmsFromProductId(id);
    std::string text;
    if (!roll.IsUproll) text = std::string(Res::GetRefinementRichText()) + " " + std::to_string(roll.Luck);
    if (roll.AllTraits) text += (text.empty() ? "" : "  ") + T("Shop/Label/AllTrait");
    return text;
}

std::string EffectOfTool(const std::string& id) {
    if (TxProductIdExt::IsTraitRemoveItem(id)) {
        return T(TxProductIdExt::IsGentleHammer(id) ? "Shop/Item/Gov/RemoveAlways" : "Shop/Item/Gov/RemoveOnce");
    }
    const auto [kind, isUproll, allTraits, luck] = TxProductIdExt::GetRerollParmsFromProductId(id);
    const std::string once = allTraits ? "Shop/Item/Gov/RerollAllOnce" : "Shop/Item/Gov/RerollSingleOnce",
                      often = allTraits ? "Shop/Item/Gov/RerollAllXTimes" : "Shop/Item/Gov/RerollSingleXTimes";
    return (luck == 1 ? T(once) : T(often, luck)) + " " +
           T(isUproll ? "Shop/Item/Gov/UprollGuarantee" : "Shop/Item/Gov/RerollWarning");
}

/// In the middle of a sentence. German writes nouns with a capital there too.
std::string ClassOfTool(const std::string& id) {
    std::string name = GovernorClassExt::GetClassName(TxProductIdExt::GetGovernorClass(id));
    if (Localisation::Main().Current().code == "de") return name;
    for (char& letter : name)
        if (letter >= 'A' && letter <= 'Z') letter = static_cast<char>(letter - 'A' + 'a');
    return name;
}

}  // namespace

ItemFace ToolFace(const std::string& id) {
    constexpr const char* kRings[] = {"food", "material", "science", ""};
    const GovernorClass kind = TxProductIdExt::GetGovernorClass(id);
    const bool isForAll = kind == GovernorClass::All;
    return {.headline = NameOfTool(id),
            .value = ValueOfTool(id),
            .picture = PictureOfTool(id),
            .sign = isForAll ? "allGoods" : Res::ResTypeToSprite(GovernorClassExt::ClassToResource(kind)),
            .signVariant = kRings[static_cast<size_t>(kind)],
            .hasRing = true};
}

ItemDetails ToolDetails(const std::string& id) {
    return {.description = T("Shop/Item/Gov/AppliesTo", ClassOfTool(id)) + "<br><br>" + EffectOfTool(id),
            .action = T("Shop/Button/ActivateFromGovScreen"),
            .canAct = false};
}

}  // namespace game
