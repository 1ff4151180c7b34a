// Covers over parts of the interface that must wait.

#include "engine/ui/Registered.h"
#include "engine/ui/View.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/stash/Purchases.h"
#include "game/saves/GameSaveSystem.h"
#include "game/uplink/AwsUplink.h"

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
        Cover(false);
    }
    void OnFrame() override {
        if (std::exchange(isDirty_, false)) Refresh();
    }

private:
    void Refresh() {
        const bool isBusy = TransactionTools::HasUnconfirmedChest(*Contexts::sharedInstance().gameMetaState);
        if (isBusy != busy_->IsActiveSelf()) Cover(isBusy);
    }

    void Cover(bool isBusy) {
        constexpr float kPatience = 10;
        busy_->SetActive(isBusy);
        text_->SetActive(false);
        CancelCalls();
        if (isBusy) CallRepeatedly(kPatience, kPatience, [this] { StillWaits(); });
    }

    /// The answer has failed, or did not know of what the player did meanwhile. The next one comes with the next save,
    /// which could be minutes away.
    void StillWaits() {
        text_->SetActive(true);
        if (AwsUplink::DeviceIsOnline()) GameSaveSystem::RequestManualSave(Contexts::sharedInstance());
    }

    engine::Ref<engine::SceneObject> busy_{this, "busy"}, text_{this, "busy/notice/text"};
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
