#include "game/screens/settings/UserReportingScript.h"

#include "engine/base/Workers.h"
#include "engine/device/OpenLink.h"
#include "engine/input/Input.h"
#include "engine/paint/Atlas.h"
#include "engine/render/Renderer.h"
#include "engine/storage/Files.h"
#include "engine/time/Clock.h"
#include "engine/time/DateText.h"
#include "engine/ui/Interface.h"
#include "engine/ui/Registered.h"
#include "game/content/BalanceTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/Analytics.h"
#include "game/lib/AppVersion.h"
#include "game/lib/CompressionUtil.h"
#include "game/lib/Logger.h"
#include "game/lib/Text.h"
#include "game/rules/analytics/AnalyticsParameters.h"
#include "game/rules/prestige/PrestigeExtension.h"
#include "game/saves/GameSaveSystem.h"
#include "game/saves/SaveGameTools.h"
#include "game/services/CrashReports.h"
#include "game/uplink/Uplink.h"
#include "game/widgets/UiController.h"

namespace game {
namespace {

constexpr const char* kThumbnail = "report thumbnail";

/// What cannot be had is left out: a report about a broken save is wanted most of all.
void Try(const char* what, const std::function<void()>& add) {
    try {
        add();
    } catch (const std::exception& exception) {
        Logger::Error(std::string("The report goes without ") + what);
        Logger::Exception(exception);
    }
}

void AddSaves(UserReport& report, Contexts& contexts) {
    const auto attach = [&report](const char* name, const std::string& text) {
        report.attachments.push_back({name, "save.base64", CompressionUtil::CompressToBase64(text)});
    };
    Try("the stored save", [&] { attach("Persisted Savegame", SaveGameTools::GetSaveGameRaw()); });
    Try("the running game",
        [&] { attach("RAM Savegame", GameSaveSystem::InstantSaveToJsonNoTamperProtection(contexts)); });
    report.attachments.push_back({"Log", "log.txt", CrashReports::LastLines()});
}

void AddFields(UserReport& report, Contexts& contexts) {
    const std::string saveId = AnalyticsParameters::SaveId();
    report.dimensions = {{"Platform.Version", Format("Linux.{0}", kAppVersion)}, {"saveid", saveId}};
    Try("its fields", [&] {
        GameContext& game = *contexts.game;
        report.fields = {
            {"saveid", saveId},
            {"mapid", std::to_string(GameContextExt::GetCurrentMapId(game))},
            {"bver", std::to_string(BalanceTools::Data().DataVersion)},
            {"prestige", AnalyticsParameters::ToText(PrestigeExtension::GetCurrentPrestige(*contexts.gameMetaState))},
            {"country", Uplink::Instance()->Country().Country()},
            {"localtime", engine::ToText(engine::Clock::Main().Now())},
        };
        const GameEntity* const selected = GridEntityExt::GetSelectedCellEntity(contexts);
        if (!selected) return;
        const HexCoord place = GridEntityExt::GetCellPosition(*selected);
        report.fields.emplace_back("Selection", Format("{0}, {1}", place.x, place.y));
    });
}

}  // namespace

void UserReportingScript::OnCreated() {
    SceneSingleton::OnCreated();
    Listen(send_->Clicked(), [this] { SubmitUserReport(); });
    Listen(cancel_->Clicked(), [this] { CancelUserReport(); });
    Listen(open_->Clicked(), [this] { engine::OpenFile(folder_); });
    Listen(done_->Clicked(), [this] { sent_->SetActive(false); });
    for (auto* field : {summary_.Get(), description_.Get()})
        Listen(field->Changed(), [this](auto&&...) { send_->SetInteractable(HasText()); });
    send_->SetInteractable(false);
}

UserReportingScript::State UserReportingScript::GetState() const {
    if (sending_.valid()) return State::SubmittingForm;
    if (current_) return IsInSilentMode ? State::Idle : State::ShowingForm;
    return isCreating_ ? State::CreatingUserReport : State::Idle;
}

void UserReportingScript::StartScreenshotCountdown() {
    if (counting_) StopRoutine(counting_);
    counting_ = StartRoutine(CountDown());
}

/// The picture is taken without the countdown in it.
engine::Routine UserReportingScript::CountDown() {
    constexpr int kSeconds = 7;
    countdown_->SetActive(true);
    for (int left = kSeconds; left > 0; --left) {
        countdownText_->SetText(T("Report/Countdown", left));
        co_await engine::RealSeconds(1);
    }
    countdown_->SetActive(false);
    co_await engine::NextFrame();
    CreateUserReport();
}

void UserReportingScript::CreateUserReport() {
    if (GetState() != State::Idle) return;
    isCreating_ = true;
    UserReport report;
    Try("a picture", [&] {
        const engine::Image picture = engine::Renderer::TakePicture();
        report.screenshot = UserReports::Shrunk(picture, 2048);
        report.thumbnail = UserReports::Shrunk(picture, 512);
        if (picture.width > 0) engine::Interface::Atlas().AddPicture(kThumbnail, report.thumbnail);
    });
    Contexts& contexts = Contexts::sharedInstance();
    AddSaves(report, contexts);
    AddFields(report, contexts);
    category_->SetOptions({T("Report/Bug"), T("Report/Idea"), T("Report/Other")});
    thumbnail_->SetSprite("");
    if (report.thumbnail.width > 0) thumbnail_->SetSprite(kThumbnail);
    current_ = std::move(report);
    isCreating_ = false;
    ShowState();
    if (IsInSilentMode) SubmitUserReport();
}

void UserReportingScript::SubmitUserReport() {
    if (sending_.valid() || !current_) return;
    if (!IsInSilentMode && !HasText()) return;

    UserReport& report = *current_;
    const std::string &summary = summary_->Text(), &description = description_->Text();
    const std::string& category = category_->Options()[static_cast<size_t>(category_->Value())];
    report.dimensions.emplace_back("Category", category);
    report.fields.emplace_back("Category", category);
    report.fields.emplace_back("Description", description);
    report.summary = summary.empty() ? description : summary;
    sending_ = engine::Workers::Start(
        "report", [report = std::move(report), folder = engine::Files::DataFolder()](const std::stop_token&) {
            return UserReports::Send(report, folder / "reports");
        });
    ShowState();
}

void UserReportingScript::CancelUserReport() {
    current_.reset();
    ClearForm();
    ShowState();
}

void UserReportingScript::ClearForm() {
    summary_->SetText("");
    description_->SetText("");
}

void UserReportingScript::OnFrame() {
    constexpr engine::Key kLeftShift{0x400000e1}, kLeftAlt{0x400000e2};
    using engine::Input;
    if (IsHotkeyEnabled && Input::WasPressed(engine::Key{'b'}) && Input::IsHeld(kLeftShift) && Input::IsHeld(kLeftAlt))
        CreateUserReport();
    if (sending_.valid() && sending_.wait_for(std::chrono::seconds(0)) == std::future_status::ready) FinishSubmission();
}

void UserReportingScript::FinishSubmission() {
    constexpr float kErrorSeconds = 10;
    try {
        folder_ = sending_.get();
        ClearForm();
        sent_->SetActive(!IsInSilentMode);
        Analytics::LogEvent("UserReportSent");
        Analytics::LogException(std::runtime_error(std::string(CrashReports::kUserReport)));
    } catch (const std::exception& exception) {
        Logger::Exception(exception);
        error_->SetActive(true);
        CallLater(kErrorSeconds, [this] { error_->SetActive(false); });
    }
    current_.reset();
    ShowState();
}

void UserReportingScript::ShowState() {
    form_->SetActive(GetState() == State::ShowingForm);
    submitting_->SetActive(GetState() == State::SubmittingForm && !IsInSilentMode);
}

const engine::Registered<UserReportingScript> kUserReportingScript{
    "UserReportingScript",
    {{"silent", &UserReportingScript::IsInSilentMode}, {"hotkey", &UserReportingScript::IsHotkeyEnabled}}};

/// In the settings, which make room for what the player wants to show.
class UserReportButton final : public engine::View {
public:
    void OnCreated() override {
        Listen(button_->Clicked(), [] {
            UiController::Instance()->HideCurrent();
            if (auto* reporting = engine::Scenes::FindFirst<UserReportingScript>())
                reporting->StartScreenshotCountdown();
        });
    }
    void OnEnabled() override {
        const auto* reporting = engine::Scenes::FindFirst<UserReportingScript>();
        button_->SetInteractable(reporting && reporting->GetState() == UserReportingScript::State::Idle);
    }

private:
    engine::Ref<engine::Button> button_{this};
};
const engine::Registered<UserReportButton> kUserReportButton{"UserReportButton"};

}  // namespace game
