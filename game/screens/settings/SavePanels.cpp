// What stands above and below the player's saves.
#include <algorithm>

#include "engine/text/TextPieces.h"
#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Selectable.h"
#include "engine/ui/View.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Analytics.h"
#include "game/lib/Text.h"
#include "game/rules/frame/TimeTools.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/saves/GameSaveSystem.h"
#include "game/saves/SaveGameInfoExt.h"
#include "game/uplink/HardReset.h"
#include "game/uplink/SaveToCloudSystem.h"
#include "game/uplink/Uplink.h"
#include "game/widgets/DateText.h"

namespace game {
namespace {

Contexts& Game() { return Contexts::sharedInstance(); }

}  // namespace

/// When the running game was last brought to the backend; the player may do so now. Not too often: each upload takes
/// the place of one to which he could go back.
class UploadSaveToCloudView final : public engine::View {
public:
    void OnCreated() override {
        Listen(send_->Clicked(), [this] { Send(); });
        Keep(Game()
                 .gameEvents->GetGroup(GameEventsMatcher::ManualSaveResultEvent)
                 ->Listen(GroupEvent::Added, [this](GameEventsEntity& event, auto&&...) {
                     const ManualSaveResultEvent& told = event.manualSaveResultEvent();
                     ShowResult(told.Ok, told.Result);
                     ShowState();
                 }));
    }
    void OnEnabled() override {
        result_->Object().SetActive(false);
        ShowState();
    }

private:
    void ShowState() {
        GameMetaStateContext& meta = *Game().gameMetaState;
        const auto last = meta.hasSaveGameInfo() ? meta.saveGameInfo().CloudSaveTime : engine::DateTimeOffset();
        const bool isKnown = last != engine::DateTimeOffset();
        state_->SetText(T("SaveManager/LastOnlineSave") + "\n<size=-4><color=#cccccc>" +
                        (isKnown ? LocalDateText(last) : T("Label/Never")));
        send_->SetInteractable(CreateNewQuestsSystem::IsTutorialComplete(Game()));
    }
    /// It may name a device.
    void ShowResult(bool isGood, const std::string& told) {
        const std::string text = engine::Literal(told);
        result_->Object().SetActive(true);
        result_->SetText(isGood ? "<color=#8CE63A>" + text : "<color=#FF9279>" + T("SaveManager/Error", text));
    }
    void Send() {
        if (!Game().appState->hasNtpTimeHandler()) return;
        if (!MaySend()) return ShowResult(false, SaveToCloudSystem::Result::kTooSoon);
        Analytics::LogEvent("SaveGameAction", "action", "OnlineSaveButtonClicked");
        GameSaveSystem::RequestManualSave(Game());
    }
    static bool MaySend() {
        constexpr int64_t kHour = 3600;
        AppStateContext& app = *Game().appState;
        const double sinceLast = engine::Clock::Main().RealTimeSinceStart() -
                                 (app.hasLastCloudSave() ? app.lastCloudSave().LastSaveEngineSecond : -1e9);
        if (sinceLast < SaveToCloudSystem::kSaveDelaySeconds) return false;
        GameMetaStateContext& meta = *Game().gameMetaState;
        if (!meta.hasSaveGameInfo()) return true;
        SaveGameInfo& info = meta.saveGameInfo();
        const auto now = ContextsExt::GetCheckedTime(Game()).value_or(engine::Clock::Main().Now());
        const auto isWithinHour = [seconds = now.ToUnixSeconds()](int64_t upload) {
            return std::abs(seconds - upload) < kHour;
        };
        const bool isHourOver = std::ranges::none_of(info.CloudSaveHistory, isWithinHour);
        return !SaveGameInfoExt::CheckAndPurgeCloudSaveFreqTooHigh(info, now) || isHourOver;
    }

    engine::Ref<engine::Label> state_{this, "state"}, result_{this, "result"};
    engine::Ref<engine::Button> send_{this, "send"};
};
const engine::Registered<UploadSaveToCloudView> kUploadSaveToCloudView{"UploadSaveToCloudView"};

/// Throws the running game away at the third press. Whoever hesitates begins to count anew.
class HardResetButtonView final : public engine::View {
public:
    void OnCreated() override {
        Listen(button_->Clicked(), [this] { Press(); });
    }
    void OnEnabled() override { Forget(); }
    void OnFrame() override {
        const bool hasHesitated = engine::Clock::Main().RealTimeSinceStart() - lastClick_ > kPatience;
        if (lastClick_ > 0 && hasHesitated) Forget();
    }

private:
    static constexpr double kPatience = 5;

    void Forget() {
        clickCount_ = 0;
        lastClick_ = 0;
        text_->SetText(T("SaveManager/DeleteEverything"));
    }
    void Press() {
        if (clickCount_ == 2 && HardReset::Wipe(Game())) return;
        lastClick_ = engine::Clock::Main().RealTimeSinceStart();
        if (!AwsUplink::Instance()->CanChangePassword()) return text_->SetText(T("SaveManager/TryAgain"));
        ++clickCount_;
        text_->SetText(clickCount_ == 1 ? T("SaveManager/YouSure") : T("SaveManager/ReallySure"));
        button_->ShowAnew();
    }

    engine::Ref<engine::Button> button_{this};
    engine::Ref<engine::Label> text_{this, "label"};
    int clickCount_ = 0;
    double lastClick_ = 0;  // real seconds since the start; 0 without one
};
const engine::Registered<HardResetButtonView> kHardResetButtonView{"HardResetButtonView"};

}  // namespace game
