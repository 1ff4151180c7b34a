#include "game/content/TxProductIdExt.h"
#include "game/lib/Localisation.h"
#include "game/lib/Text.h"
#include "game/rules/governors/GovernorClassExt.h"
#include "game/screens/governors/GovernorTexts.h"
#include "game/screens/stash/ItemFaces.h"
#include "game/widgets/Res.h"

namespace game {
namespace {

/// In the middle of a sentence.
std::string ClassOfTool(const std::string& id) {
    std::string name = GovernorClassExt::GetClassName(TxProductIdExt::GetGovernorClass(id));
    if (Localisation::Main().CurrentGrammar().hasCapitalNouns) return name;
    for (char& letter : name)
        if (letter >= 'A' && letter <= 'Z') letter = static_cast<char>(letter - 'A' + 'a');
    return name;
}

}  // namespace

ItemFace ToolFace(const std::string& id) {
    constexpr const char* kRings[] = {"food", "material", "science", ""};
    const GovernorClass kind = TxProductIdExt::GetGovernorClass(id);
    const bool isForAll = kind == GovernorClass::All;
    return {.headline = GovernorTexts::ToolName(id),
            .value = GovernorTexts::ToolValue(id),
            .picture = std::string(GovernorTexts::ToolSprite(id)),
            .sign = isForAll ? "allGoods" : Res::ResTypeToSprite(GovernorClassExt::ClassToResource(kind)),
            .signVariant = kRings[static_cast<size_t>(kind)],
            .hasRing = true};
}

ItemDetails ToolDetails(const std::string& id) {
    return {
        .description = T("Shop/Item/Gov/AppliesTo", ClassOfTool(id)) + "<br><br>" + GovernorTexts::ToolDescription(id),
        .action = T("Shop/Button/ActivateFromGovScreen"),
        .canAct = false};
}

}  // namespace game
