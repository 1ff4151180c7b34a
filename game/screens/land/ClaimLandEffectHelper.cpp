#include "game/screens/land/ClaimLandEffectHelper.h"

#include <span>

#include "game/entities/GameContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/Text.h"
#include "game/widgets/Res.h"

namespace game {
namespace {

std::string NamesOf(std::span<const BuildingType> types, std::string_view between) {
    std::string names;
    for (const BuildingType type : types) {
        if (type == BuildingType::Count) continue;
        if (!names.empty()) names += between;
        names += BuildingTypeTools::GetName(type);
    }
    return names;
}

std::string OrEverything(std::string names) {
    return names.empty() ? T("Label/ProductionEffectEverything") : std::move(names);
}

std::string ProducersOf(const ProductionBoost& boost) {
    std::string names = NamesOf(boost.BuildingType, " ");
    if (boost.ResourceType == ResourceType::Count) return OrEverything(std::move(names));
    return names + (names.empty() ? "" : " ") + Res::ResTypeToRichText(boost.ResourceType);
}

}  // namespace

void ClaimLandEffectHelper::DescribeEffects(std::string& text, const GameEntity& cell, bool first) {
    if (!cell.isGlobalBoost()) return;
    const auto add = [&](const std::string& effect) {
        if (!std::exchange(first, false)) text += ", ";
        text += effect;
    };
    if (cell.hasProductionBoost()) {
        const ProductionBoost& boost = cell.productionBoost();
        add(T("Label/ProductionEffect", boost.Multiplier, ProducersOf(boost)));
    }
    if (cell.hasCartCapacityBoost()) {
        const CartCapacityBoost& boost = cell.cartCapacityBoost();
        add(T("Label/TransportEffect", boost.Multiplier, OrEverything(NamesOf(boost.BuildingType, ", "))));
    }
    if (cell.hasPrestigeBoost()) add(T("Label/PrestigeEffect", cell.prestigeBoost().Multiplier));
}

}  // namespace game
