// Covers over parts of the interface that must wait.

#include "engine/ui/Registered.h"
#include "engine/ui/View.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/stash/Purchases.h"

namespace game {

/// As long as the backend has not confirmed the last chest that was bought. A text explains it when that takes long.
class ChestPurchaseBusyView final : public engine::View {
public:
    void OnEnabled() override {
        using Matcher = GameMetaStateMatcher;
        GameMetaStateContext& meta = *Contexts::sharedInstance().gameMetaState;
        const auto mark = [this] { isDirty_ = true; };
        listening_ = {meta.GetGroup(Matcher::Tx)->Listen(GroupEvent::AddedOrRemoved, mark),
                      meta.GetGroup(Matcher::TxCp)->Listen(GroupEvent::AddedOrRemoved, mark)};
        Refresh();
    }
    void OnDisabled() override {
        listening_ = {};
        CancelCalls();
    }
    void OnFrame() override {
        if (std::exchange(isDirty_, false)) Refresh();
    }

private:
    void Refresh() {
        constexpr float kPatience = 10;
        const bool isBusy = TransactionTools::HasUnconfirmedChest(*Contexts::sharedInstance().gameMetaState);
        busy_->SetActive(isBusy);
        text_->SetActive(false);
        if (isBusy) {
            CallLater(kPatience, [this] { text_->SetActive(true); });
        } else {
            CancelCalls();
        }
    }

    engine::Ref<engine::SceneObject> busy_{this, "busy"}, text_{this, "busy/text"};
    std::array<engine::Subscription, 2> listening_;
    bool isDirty_ = false;
};
const engine::Registered<ChestPurchaseBusyView> kChestPurchaseBusyView{"ChestPurchaseBusyView"};

/// While a save is being written. Nothing can be bought or used then.
class SaveGameBusyView final : public engine::View {
public:
    void OnCreated() override {
        Keep(Contexts::sharedInstance()
                 .appState->GetGroup(AppStateMatcher::FreezeSimForSaving)
                 ->Listen(GroupEvent::AddedOrRemoved, [this] { Refresh(); }));
    }
    void OnEnabled() override { Refresh(); }

private:
    void Refresh() { busy_->SetActive(ContextsExt::IsFreezeSimForSaving(*Contexts::sharedInstance().appState)); }

    engine::Ref<engine::SceneObject> busy_{this, "busy"};
};
const engine::Registered<SaveGameBusyView> kSaveGameBusyView{"SaveGameBusyView"};

}  // namespace game
