#pragma once
#include <cstdint>
#include <functional>
#include <string_view>

#include "engine/time/DateTime.h"

namespace game {

class GameMetaStateContext;
class GameMetaStateEntity;

/// Gems become items. Times are the governors' clock (GovernorTime.h), in Unix seconds.
namespace TransactionTools {

inline constexpr std::string_view DOUBLED_GOVCHEST_PROD_ID = "Lc.Govtools.Free.1";
/// Whoever owns it gets two of the above for one.
inline constexpr std::string_view SECOND_GOVCHEST_UNLOCK_PROD_ID = "Misc.2ndGovToolDrop";

/// Answers the new item's id, of two chests the second one's; 0 when there are too few gems or a chest rests.
/// The rest of other items is for the button to keep. A chest whose last purchase is unconfirmed is an error.
int BuyItemWithGems(GameMetaStateContext& meta, std::string_view productId, int64_t governorGameTime);
int BuyChestWithGems(GameMetaStateContext& meta, std::string_view productId, int64_t governorGameTime);

/// Until the product can be bought again; zero when it can.
engine::TimeSpan GetCooldownTimerForItem(GameMetaStateContext& meta, std::string_view productId,
                                         int64_t governorGameTime);
/// Whether a chest was bought that the backend does not know yet. The filter chooses among the purchases.
bool HasUnconfirmedChest(GameMetaStateContext& meta,
                         const std::function<bool(const GameMetaStateEntity& purchase)>& filter = {});
bool HasUnconfirmedChest(GameMetaStateContext& meta, std::string_view productId);

/// For developers. No entry tells of them.
void GiveGemsTest(GameMetaStateContext& meta, int amount);

}  // namespace TransactionTools
}  // namespace game
