/*
 * Puts governors and stash items straight into the meta state for tests, creating each entity by
 * hand and giving it the next item id instead of running a transaction.
 */
#pragma once
#include <string>
#include <vector>

#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/stash/TransactionTools.h"

namespace game {

// In a braced list the degree comes before the roll, so a lone number after the id sets the
// degree.
struct HiredTrait {
    std::string id;
    int degree = 0;
    float roll = 1.5f;
};

/// A governor whom the player has.
inline GameMetaStateEntity& Hire(Contexts& contexts, const std::string& letter, const std::vector<HiredTrait>& traits,
                                 int level = 1) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    const int id = TransactionTools::GetNextItemId(meta);
    GameMetaStateEntity& governor = *meta.CreateEntity();
    governor.AddTxProductId("Gov." + letter + ".Rnd.1");
    // The seed follows from the item id, so governors with different ids get different seeds: id 7
    // gives 1007.
    governor.AddTxSeed(1000 + id);
    governor.AddLevel(level);
    governor.AddResourceTable({});
    OrderedMap<std::string, float> rolls;
    OrderedMap<std::string, int> degrees;
    for (const HiredTrait& trait : traits) {
        // Both maps get the same keys. If an id is listed twice, its last roll and degree stay.
        rolls[trait.id] = trait.roll;
        degrees[trait.id] = trait.degree;
    }
    governor.AddGovernorTraits(rolls, degrees);
    governor.AddItemId(id);
    return governor;
}

/// A tool for traits, or anything else of the stash.
inline GameMetaStateEntity& Give(Contexts& contexts, const std::string& productId) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    // Drawn from the same sequence as the ids of governors, since both are items of one stash.
    const int id = TransactionTools::GetNextItemId(meta);
    GameMetaStateEntity& item = *meta.CreateEntity();
    item.AddTxProductId(productId);
    item.AddItemId(id);
    return item;
}

}  // namespace game
