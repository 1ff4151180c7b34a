#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameMetaStateContext.h"

namespace game {
namespace {

GameMetaStateContext& Meta() { return *Contexts::sharedInstance().gameMetaState; }

}  // namespace

/// Tells how many items or governors have come since the player last looked at them.
class NewItemInStashBadge final : public engine::View {
public:
    bool governors = false;

    void OnEnabled() override {
        const auto look = [this] {
            CancelCalls();
            CallLater(0.1f, [this] { UpdateBadge(); });
        };
        listening_[0] = Meta().GetGroup(GameMetaStateMatcher::ItemId)->Listen(GroupEvent::Added, look);
        listening_[1] = Meta().GetGroup(GameMetaStateMatcher::ShopState)->Listen(GroupEvent::Added, look);
        UpdateBadge();
    }
    void OnDisabled() override {
        CancelCalls();
        listening_ = {};
    }

private:
    void UpdateBadge() {
        int lastSeen = 0, newest = -1, count = 0;
        if (Meta().hasShopState()) {
            const ShopState& seen = Meta().shopState();
            lastSeen = governors ? seen.LastGovernorSeen : seen.LastItemSeen;
        }
        for (const GameMetaStateEntity* item : Meta().GetGroup(GameMetaStateMatcher::ItemId)->GetEntities()) {
            const int id = item->itemId().Value;
            if (id <= lastSeen || item->isItemConsumed() || !IsShown(*item)) continue;
            newest = std::max(newest, id);
            ++count;
        }
        const bool isNews = newest > lastTriggeredItem_;
        lastTriggeredItem_ = newest;
        number_->SetText(std::to_string(count));
        // It comes in anew for each new item.
        if (isNews || count == 0) badge_->SetActive(false);
        badge_->SetActive(count > 0);
    }

    /// On the page that the badge speaks of.
    bool IsShown(const GameMetaStateEntity& item) const {
        if (governors) return GameMetaStateEntityExt::IsGovernor(item) && !item.hasGovernorEphemeral();
        return GameMetaStateEntityExt::IsInventoryItem(item) &&
               TxProductIdExt::GetIdType(GameMetaStateEntityExt::GetProductId(item)) != ProductIdType::Misc;
    }

    engine::Ref<engine::SceneObject> badge_{this, "badge"};
    engine::Ref<engine::Label> number_{this, "badge/label"};
    std::array<engine::Subscription, 2> listening_;
    int lastTriggeredItem_ = -1;
};
const engine::Registered<NewItemInStashBadge> kNewItemInStashBadge{"NewItemInStashBadge",
                                                                   {{"governors", &NewItemInStashBadge::governors}}};

}  // namespace game
