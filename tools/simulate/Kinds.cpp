#include "tools/simulate/Kinds.h"

#include <algorithm>

#include "game/content/BalanceTools.h"
#include "game/content/BuildingCosts.h"
#include "game/content/Production.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/TransportCapacity.h"

namespace simulate {

using namespace game;

Amounts ToAmounts(const ResourceList& list) {
    return {list[ResourceType::Food], list[ResourceType::Wood], list[ResourceType::Science]};
}

Amounts operator+(const Amounts& a, const Amounts& b) { return {a[0] + b[0], a[1] + b[1], a[2] + b[2]}; }

Kind::Kind(BuildingType kind)
    : type(kind), terrain(GameRules::GetTerrainForBuilding(kind)), product(BalanceTools::ProducedResource(kind)) {
    isStore = BalanceTools::IsGlobalResourceProvider(kind);
    const bool produces = product != ResourceType::Count;
    if (produces) {
        category = static_cast<size_t>(ResourceTools::GetCategory(product));
        value = BalanceTools::ResourceValue(product);
        const double rate = BalanceTools::BuildingProductionPerSecondBase(kind, 1)[product];
        const ResourceList needs =
            BalanceTools::IsConverter(kind) ? BalanceTools::ConverterConsumptionPerSecondBase(kind, 1) : ResourceList{};
        for (const auto& [input, amount] : needs) {
            inputs.emplace_back(input, amount / rate);
        }
    } else if (isStore) {
        category = static_cast<size_t>(BalanceTools::CollectedResourceCategoryForBuildingType(kind));
    }

    total.resize(2);
    output.push_back(0);
    capacity.push_back(0);
    cycle.push_back(0);
    for (int level = 1; level <= kTopLevel; ++level) {
        if (level > 1) total.push_back(total.back() + ToAmounts(BalanceTools::UpgradeCost(kind, level - 1, 1)));
        output.push_back(produces ? BalanceTools::BuildingProductionPerSecondWithLocalBoosts(kind, level)[product] : 0);
        capacity.push_back(isStore ? BalanceTools::ResourceCollectorCapacity(nullptr, kind, level, nullptr) : 0);
        cycle.push_back(produces ? BalanceTools::BuildingProductionTime(kind, level) : 0);
    }
}

Amounts Kind::UpgradeCost(int level, int count) const {
    const Amounts &from = total[static_cast<size_t>(level)],
                  &to = total[static_cast<size_t>(std::min(level + count, kTopLevel))];
    return {to[0] - from[0], to[1] - from[1], to[2] - from[2]};
}

int Kind::LevelsFor(int level, const Amounts& amounts) const {
    const Amounts& from = total[static_cast<size_t>(level)];
    const auto isPaid = [&](const Amounts& sum) {
        for (size_t i = 0; i < sum.size(); ++i)
            if (sum[i] - from[i] > amounts[i]) return false;
        return true;
    };
    return static_cast<int>(std::ranges::partition_point(total, isPaid) - total.begin()) - 1 - level;
}

const std::vector<Kind>& Kinds() {
    static const std::vector<Kind> kinds = [] {
        std::vector<Kind> all;
        for (const auto& [type, costs] : BalanceTools::Data().BuildCostBaseTable) {
            const bool isVariant = BalanceTools::Data().BuildingProductionBaseTable.contains(type) &&
                                   type >= BuildingType::Bridge && type <= BuildingType::TunnelSouthWestNorthEast;
            if (!isVariant) all.emplace_back(type);
        }
        std::ranges::stable_sort(all, {}, [](const Kind& kind) { return std::pair(!kind.inputs.empty(), kind.value); });
        return all;
    }();
    return kinds;
}

const Kind& GetKind(BuildingType type) { return *std::ranges::find(Kinds(), type, &Kind::type); }

}  // namespace simulate
