/*
 * Finds the sign to show for what a list or a cell produces. A cell without a producer gives an
 * empty text.
 */
#include "game/widgets/ProducedResourceText.h"

#include "game/entities/GameContext.h"
#include "game/widgets/Res.h"

namespace game {

std::string EconomyUtils::GetProducedResourceRichText(const ResourceList& production) {
    constexpr double kNothing = 0.01;
    for (const auto& [type, amount] : production) {
        // The list's order decides, not the largest amount; 0.01 itself still counts as nothing.
        if (amount > kNothing) return Res::ResTypeToRichText(type);
    }
    return {};
}

std::string EconomyUtils::GetProducedResourceRichText(const GameEntity& cell) {
    return cell.hasResourceProducer() ? GetProducedResourceRichText(cell.resourceProducer().AmountPerSecond) : "";
}

}  // namespace game
