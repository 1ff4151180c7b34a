/*
 * Builds governors and items straight in a meta context, so that tests can state just the traits
 * they care about. The entities belong to that context, and callers get references through which
 * they change them further.
 */
#pragma once
#include <gmock/gmock.h>
#include <string>
#include <vector>

#include "game/entities/GameMetaStateContext.h"
#include "game/rules/stash/TransactionTools.h"

namespace game {

// The defaults give a middling roll and the lowest degree used here, so a test names only the id
// when the numbers do not matter.
struct RolledTrait {
    std::string id;
    float roll = 1.5f;
    int degree = 0;
};

/// A governor whom the player has.
inline GameMetaStateEntity& AddGovernor(GameMetaStateContext& meta, const std::vector<RolledTrait>& traits,
                                        const char* productId = "Gov.F.Rnd.3", int level = 1) {
    GameMetaStateEntity& governor = *meta.CreateEntity();
    governor.AddItemId(TransactionTools::GetNextItemId(meta));
    governor.AddTxProductId(productId);
    // The seed is the item id, so it must come after AddItemId.
    governor.AddTxSeed(governor.itemId().Value);
    governor.AddLevel(level);
    governor.AddResourceTable(ResourceList{}.Copy());
    GovernorTraits made;
    for (const RolledTrait& trait : traits) {
        made.Roll[trait.id] = trait.roll;
        made.Degree[trait.id] = trait.degree;
    }
    governor.AddGovernorTraits(made.Roll, made.Degree);
    return governor;
}

inline GameMetaStateEntity& AddItem(GameMetaStateContext& meta, const char* productId) {
    GameMetaStateEntity& item = *meta.CreateEntity();
    item.AddItemId(TransactionTools::GetNextItemId(meta));
    item.AddTxProductId(productId);
    return item;
}

// The ids come in the order in which the traits were added, not sorted.
inline std::vector<std::string> TraitsOf(const GameMetaStateEntity& governor) {
    std::vector<std::string> ids;
    for (const auto& [id, roll] : governor.governorTraits().Roll) ids.push_back(id);
    return ids;
}

}  // namespace game
