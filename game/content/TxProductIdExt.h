#pragma once
#include <string>
#include <string_view>

#include "game/lib/Enums.h"

namespace game {

enum class ProductIdType {
    DropTable,
    PermaUpgrade,
    TimedBooster,
    Coffer,
    LootChest,
    Governor,
    TraitReroll,
    TraitUproll,
    TraitRemove,
    Misc,
    Unknown
};

/// The ids of items, chests, drop tables and governors say what they are: "Tb.Prd.All.1", "Reroll.v1.2.F.AllT.3" (luck
/// 2, food, all traits, tier 3), "Remove.v1.1.S.2" or "Remove.v1.S.2", "Gov.M.Rnd.4" (made for the fourth map).
namespace TxProductIdExt {

inline constexpr std::string_view ALL_TRAIT_REROLL = ".AllT";

ProductIdType GetIdType(std::string_view id);
/// The digit at the end; -1 without one.
int GetTier(std::string_view id);

// An id that names no class is an error.
GovernorClass GetGovernorClass(std::string_view id);
/// The highest map that had been played when the governor was made; -1 for one that was not rolled.
int GetGovernorMaxMap(std::string_view id);
std::string CreateGovernorId(GovernorClass governorClass, int highestPlayedMap);

constexpr bool IsTraitRerollItem(ProductIdType type) {
    return type == ProductIdType::TraitReroll || type == ProductIdType::TraitUproll;
}
inline bool IsTraitRerollItem(std::string_view id) { return IsTraitRerollItem(GetIdType(id)); }
inline bool IsTraitRemoveItem(std::string_view id) { return GetIdType(id) == ProductIdType::TraitRemove; }
inline bool IsGentleHammer(std::string_view id) { return IsTraitRemoveItem(id) && GetTier(id) == 3; }

struct RerollParms {
    GovernorClass Class{};
    bool IsUproll = false, AllTraits = false;
    int Luck = 0;
};
/// Any other item is an error.
RerollParms GetRerollParmsFromProductId(std::string_view id);
int GetRerollLuck(std::string_view id);

// Under these ids it is kept how often items were applied.
std::string GetProductIdForReroll(const RerollParms& parms);
std::string GetProductIdForRemove(GovernorClass governorClass, bool gentle);

}  // namespace TxProductIdExt
}  // namespace game
