#include <algorithm>
#include <charconv>

#include "engine/text/TextPieces.h"
#include "engine/ui/Box.h"
#include "engine/ui/Rows.h"
#include "engine/ui/TextInput.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameEventsContext.h"
#include "game/lib/Analytics.h"
#include "game/lib/NumberExt.h"
#include "game/lib/Text.h"
#include "game/saves/SaveGameTools.h"
#include "game/uplink/HardReset.h"
#include "game/uplink/SaveToCloudSystem.h"
#include "game/uplink/SlotSwitch.h"
#include "game/uplink/Uplink.h"
#include "game/uplink/UploadFirst.h"
#include "game/widgets/DateText.h"
#include "game/widgets/GenericMessagePopup.h"
#include "game/widgets/Res.h"
#include "game/widgets/UiViewBehaviour.h"

namespace game {
namespace {

constexpr int kMostSlots = 3;  // that the player may use
constexpr int kLongestName = 64;
constexpr size_t kMostShown = 100;

struct SaveSlot {
    engine::DateTimeOffset time;
    std::string prestige, name, device, password;
    std::optional<int> gems;
    bool isEditable = false;
};

/// The backend's lists may be of unequal length.
std::vector<SaveSlot> SlotsOf(const SlotListResponseData& answer) {
    const auto at = [](const auto& list, size_t i) {
        return i < list.size() ? list[i] : typename std::decay_t<decltype(list)>::value_type{};
    };
    std::vector<SaveSlot> slots;
    for (size_t i = 0; i < answer.SaveGameTime.size() && slots.size() < kMostShown; ++i) {
        if (at(answer.Pw, i).empty()) continue;
        slots.push_back({answer.SaveGameTime[i], at(answer.SaveGamePrestige, i), at(answer.SaveGameName, i),
                         at(answer.SaveGameDeviceName, i), at(answer.Pw, i), at(answer.Gems, i),
                         at(answer.Editable, i)});
    }
    return slots;
}

/// A short number, or what else stands there.
std::string PrestigeText(const std::string& prestige) {
    double number = 0;
    const char* const end = prestige.data() + prestige.size();
    const bool isNumber = std::from_chars(prestige.data(), end, number).ptr == end && !prestige.empty();
    return isNumber ? NumberExt::ToIdleNumShort(number) : engine::Literal(prestige);
}

std::string InfoOf(const SaveSlot& slot) {
    std::string text = LocalDateText(slot.time) + " - " + PrestigeText(slot.prestige);
    text.append(Res::PrestigeToRichText()) += " - ";
    if (slot.gems) text.append(std::to_string(*slot.gems)).append(Res::PremiumToRichText()) += " - ";
    return text + engine::Literal(slot.device);
}

Contexts& Game() { return Contexts::sharedInstance(); }
bool IsDeveloper() { return Game().appState->isDungeonMaster(); }
bool IsRunning(const SaveSlot& slot) { return slot.password == AwsUplink::Instance()->SavePw(); }

}  // namespace

/// The player's saves. Before another game takes the place of the running one, that is brought to safety.
class SaveSlotListView final : public UiViewBehaviour {
public:
    void OnCreated() override {
        slots_.OnMade = [this](SlotRow& row) { ListenTo(row); };
        Listen(start_->Clicked(), [this] { StartNew(); });
        Keep(Game()
                 .gameEvents->GetGroup(GameEventsMatcher::ManualSaveResultEvent)
                 ->Listen(GroupEvent::Added, [this](GameEventsEntity& event, auto&&...) {
                     const bool isNews = event.manualSaveResultEvent().Result == SaveToCloudSystem::Result::kSaved;
                     if (isNews && Object().IsActive() && !loading_->IsActiveSelf()) RequestList();
                 }));
    }
    /// A save that is about to be loaded still is.
    void OnPreShow() override {
        UiViewBehaviour::OnPreShow();
        if (hardResetting_) saving_.Stop();
        hardResetting_ = false;
        RequestList();
    }

private:
    struct SlotRow : engine::View {
        Ref<engine::Box> card{this};
        Ref<Label> info{this, "info"}, name{this, "name"};
        Ref<SceneObject> renaming{this, "renaming"};
        Ref<engine::TextInput> newName{this, "newName"};
        Ref<Button> ok{this, "ok"}, load{this, "load"}, rename{this, "rename"}, copy{this, "copy"},
            remove{this, "delete"};
        SaveSlot slot;
    };

    void ListenTo(SlotRow& row) {
        row.newName->SetLimit(kLongestName);
        Listen(row.load->Clicked(), [this, &row] { LoadSave(row.slot); });
        Listen(row.rename->Clicked(), [&row] { SetRenaming(row, !row.renaming->IsActiveSelf()); });
        Listen(row.ok->Clicked(), [this, &row] { Change(RequestType::RenameSaveSlot, row.slot, row.newName->Text()); });
        Listen(row.newName->Submitted(),
               [this, &row](const std::string& name) { Change(RequestType::RenameSaveSlot, row.slot, name); });
        Listen(row.copy->Clicked(), [this, &row] { Change(RequestType::CopySaveSlot, row.slot); });
        Listen(row.remove->Clicked(), [this, &row] { AskToDelete(row.slot); });
    }
    static void SetRenaming(SlotRow& row, bool isRenaming) {
        row.renaming->SetActive(isRenaming);
        row.name->Object().SetActive(!isRenaming && !row.slot.name.empty());
        row.newName->SetText(row.slot.name);
    }

    void SetLoadState(const std::string& text) {
        loading_->SetActive(true);
        message_->SetText(text);
    }
    void EndLoadState() { loading_->SetActive(false); }

    void RequestList() {
        SetLoadState("");
        newGame_->SetActive(false);
        slots_.Show(std::vector<SaveSlot>(), [](auto&&...) {});
        Uplink::Instance()->SendGetSlotListRequest(
            [self = engine::Handle(this)](const SlotListResponseData* answer, const RequestError& error) {
                if (self && answer && !error) self->ShowSlots(SlotsOf(*answer));
            });
    }
    void ShowSlots(const std::vector<SaveSlot>& all) {
        const auto count = static_cast<int>(std::ranges::count(all, true, &SaveSlot::isEditable));
        if (count > 0) SaveGameTools::RememberHasOnlineSaveAlready(count);
        const bool isFree = count < kMostSlots || IsDeveloper();
        newGame_->SetActive(true);
        newGameText_->SetText(isFree ? engine::Literal("<" + T("SaveManager/Empty") + ">")
                                     : "<color=#cc2222>" + T("SaveManager/NoFreeSlots"));
        start_->SetInteractable(isFree);
        slots_.Show(all, [](SlotRow& row, const SaveSlot& slot) { Show(row, slot); });
        EndLoadState();
    }
    static void Show(SlotRow& row, const SaveSlot& slot) {
        row.slot = slot;
        std::string info = InfoOf(slot);
        if (IsRunning(slot)) {
            std::string active = T("Label/Active");
            active[0] = static_cast<char>(std::toupper(active[0]));
            info = "<color=#8CE63A>" + active + "!</color>\n" + info;
        }
        row.info->SetText(info);
        row.name->SetText(engine::Literal(slot.name));
        row.card->SetVariant(IsRunning(slot) ? "current" : "");
        SetRenaming(row, false);
        row.load->SetInteractable(slot.isEditable && !IsRunning(slot));
        row.remove->SetInteractable(slot.isEditable && !IsRunning(slot));
        row.rename->SetInteractable(slot.isEditable);
        row.copy->Object().SetActive(!slot.isEditable || IsDeveloper());
    }

    void Change(RequestType type, const SaveSlot& slot, std::optional<std::string> name = {}) {
        auto data = std::make_shared<SaveSlotRequestData>();
        data->Pw = slot.password;
        data->NewName = std::move(name);
        Uplink::Instance()->Queue().AddRequest(type, std::move(data));
        RequestList();
    }
    void AskToDelete(const SaveSlot& slot) {
        const std::string sure = T("Label/AreYouSure");
        const std::string name = slot.name.empty() ? "" : "\n" + engine::Literal(slot.name);
        GenericMessagePopup::Instance()->EnqueueMessage(
            sure, T("SaveManager/DeletingGame") + "\n" + InfoOf(slot) + name + "\n\n" + sure,
            [self = engine::Handle(this), slot] {
                if (self && !IsRunning(slot)) self->Change(RequestType::DeleteSaveSlot, slot);
            });
    }

    /// `act` follows once the running game is safe; a new choice takes the place of the last one.
    void AfterUpload(std::function<void()> act) {
        SetLoadState(T("SaveManager/Saving"));
        saving_.Start(Game(), [this, act = std::move(act)](const std::string& problem) {
            EndLoadState();
            if (problem.empty()) act();
        });
    }
    void LoadSave(const SaveSlot& slot) {
        hardResetting_ = false;
        Analytics::LogEvent("SaveGameAction", "action", "RequestSaveGameBeforeSlotSwitch");
        AfterUpload([this, password = slot.password] {
            SetLoadState(T("SaveManager/Loading"));
            switching_.Start(Game(), password, [this](const std::string& problem) { EndSwitch(problem); });
        });
    }
    void EndSwitch(const std::string& problem) {
        EndLoadState();
        problem.empty() ? RequestList() : Tell(problem);
    }
    void StartNew() {
        hardResetting_ = true;
        AfterUpload([this] {
            hardResetting_ = false;
            if (!HardReset::Wipe(Game())) Tell(T("SaveManager/TryAgain"));
        });
    }
    static void Tell(const std::string& problem) {
        GenericMessagePopup::Instance()->EnqueueMessage(T("SaveManager/Title"), problem);
    }

    Ref<SceneObject> loading_{this, "loading"}, newGame_{this, "newGame"};
    Ref<Label> message_{this, "loading/message"}, newGameText_{this, "newGame/text"};
    Ref<Button> start_{this, "start"};
    engine::Rows<SlotRow> slots_{this, "slot"};
    UploadFirst saving_;
    SlotSwitch switching_;
    bool hardResetting_ = false;  // once the running game is safe
};
const engine::Registered<SaveSlotListView, UiViewBehaviour> kSaveSlotListView{"SaveSlotListView"};

}  // namespace game
