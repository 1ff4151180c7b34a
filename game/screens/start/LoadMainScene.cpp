#include "game/screens/start/LoadMainScene.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/device/Window.h"
#include "engine/scene/Scenes.h"
#include "engine/storage/Files.h"
#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"
#include "engine/ui/Registered.h"
#include "game/content/GameData.h"
#include "game/lib/Analytics.h"
#include "game/lib/AppVersion.h"
#include "game/lib/Logger.h"
#include "game/lib/MainThreadDispatcherSingleton.h"
#include "game/lib/Text.h"
#include "game/lib/TimeSpanExt.h"
#include "game/saves/BootFlags.h"
#include "game/saves/GameLoadSystem.h"
#include "game/saves/SaveGameTools.h"
#include "game/screens/start/Consent.h"
#include "game/services/OutsideServices.h"
#include "game/uplink/AccountHandler.h"
#include "game/uplink/BackendChoice.h"
#include "game/uplink/ProblemReports.h"
#include "game/uplink/SaveToCloudSystem.h"
#include "game/uplink/Uplink.h"

namespace game {

namespace {

bool isWatched = true;
engine::DateTimeOffset newestStart;  // of a loader; a crash view brings another one

/// Reports then tell after how long an exception came. It may be about the very texts that this needs.
void LogTime(const engine::Log::Entry& entry) {
    if (entry.level != engine::LogLevel::Exception) return;
    const engine::Clock& clock = engine::Clock::Main();
    const auto text = [](engine::TimeSpan time) {
        return TimeSpanExtension::ToNiceShortTimeString(std::max(time, engine::TimeSpan()));
    };
    try {
        Logger::Debug(Format("ProcessAge: {0} ReinitAge: {1} RTSinceStart: {2} TimeTime: {3}",
                             text(clock.Now() - LoadMainScene::ProcessStartTime()), text(clock.Now() - newestStart),
                             text(engine::TimeSpan::FromSeconds(clock.RealTimeSinceStart())),
                             text(engine::TimeSpan::FromSeconds(clock.PreciseTime()))));
    } catch (const std::exception&) {
        // Those who stop the game must still hear of the exception.
    }
}

/// The same whichever way up the window stands.
void LogResolution() {
    const auto [shorter, longer] = std::minmax({engine::Window::Main().Width(), engine::Window::Main().Height()});
    Logger::Debug(Format("Initial resolution {0}x{1}", shorter, longer));
}

/// The login waits until the game may send.
void OpenCloudLink() {
    if (AccountHandler::HasGPlayLoginAttempt()) Analytics::LogEvent("GooglePlayGotStuck");
    AccountHandler::Instance()->Setup();
    Uplink::Instance()->SendInitialLogin(false);
}

}  // namespace

const LoadMainScene::Job LoadMainScene::kJobs[] = {
    {.name = "terms screen", .run = &LoadMainScene::AskForTerms},
    {.name = "consent", .run = &LoadMainScene::CheckConsent},
    {.name = "unfinished save warning", .run = &LoadMainScene::TellOfUnfinishedSave},
    {.name = "damaged preferences", .run = &LoadMainScene::TellOfDamage},
    {.name = "save preload", .act = GameLoadSystem::PreloadMainSaveGame},
    {.name = "balance preload", .act = GameData::StartPreloadingBalanceData},
    {.name = "save backup", .act = SaveGameTools::BackupSave},
    {.name = "cloud link", .act = OpenCloudLink},
    {.name = "install attribution", .act = [] { TenjinController::Instance()->Init(); }},
    {.name = "remote messages", .act = RemoteMessageHandler::EnsureInstance},
    {.name = "last run", .run = &LoadMainScene::ReportLastRun},
    {.name = "game scene", .run = &LoadMainScene::LoadGame},
};

engine::DateTimeOffset LoadMainScene::ProcessStartTime() {
    static const engine::DateTimeOffset start = engine::Clock::Main().Now();
    return start;
}

void LoadMainScene::SetWatched(bool watched) { isWatched = watched; }

void LoadMainScene::OnCreated() {
    ProcessStartTime();
    newestStart = engine::Clock::Main().Now();
    MainThreadDispatcherSingleton::EnsureInstance();
    static const engine::Subscription ages = engine::Log::Hook(LogTime);
    LogResolution();
    Keep(engine::Log::Hook([this](const engine::Log::Entry& entry) {
        if (entry.level != engine::LogLevel::Exception) return;
        StopAllRoutines();
        versioninfo_->SetText(versioninfo_->Text() + "   <color=#dd2222>" + entry.text);
    }));
}

void LoadMainScene::OnStarted() {
    Listen(understood_->Clicked(), [this] { didntSaveWarning_->SetActive(false); });
    Listen(send_->Clicked(), [this] {
        isReportWanted_ = true;
        didntLoadWarning_->SetActive(false);
    });
    Listen(dontSend_->Clicked(), [this] { didntLoadWarning_->SetActive(false); });
    versioninfo_->SetText("Version " + std::string(kAppVersion));
    Analytics::LogEngineEvent("Load_MainSceneLoader_Awake");
    StartRoutine(RunJobs());
}

void LoadMainScene::OnQuit() { BootFlags::ClearUnfinishedLoadFlag(); }

engine::Routine LoadMainScene::RunJobs() {
    constexpr int kQuestions = 2;  // to the player; he answers them on a full disk, too
    const bool hasSpace = TestFreeSpace();
    const int count = hasSpace ? static_cast<int>(std::size(kJobs)) : kQuestions;
    for (int number = 1; number <= count; ++number) {
        const Job& job = kJobs[number - 1];
        engine::Log::Information(Format("InitJob {0}/{1}", number, count));
        text_->SetText(T("Label/Start/Step", number, count));
        progress_->SetSize(static_cast<float>(number) / static_cast<float>(count));
        co_await engine::NextFrame();

        Logger::CrashlyticsLog("InitJob_" + std::to_string(number) + " " + std::string(job.name));
        if (job.act) {
            try {
                job.act();
            } catch (const std::exception& exception) {
                Logger::Exception(exception);
            }
        } else {
            const engine::RoutineId running = StartRoutine((this->*job.run)());
            co_await engine::Finished(running);
        }
        MainThreadDispatcher::Main().ProcessQueue();
    }
    if (hasSpace) co_return;
    Analytics::LogException(std::runtime_error("Disk full"));
    text_->SetText("<style=missingresource>" + T("Label/Start/DiskFull"));
    progress_->SetSize(0);
}

engine::Routine LoadMainScene::AskForTerms() {
    if (Consent::AreTermsAnswered()) co_return;
    Consent::AskForTerms();
    co_await engine::Until(Consent::AreTermsAnswered);
}

engine::Routine LoadMainScene::CheckConsent() {
    Analytics::LogEvent("CMPCheck");
    if (!Consent::AreNotesAnswered()) Consent::AskForNotes();
    co_await engine::Until(Consent::AreNotesAnswered);
    Analytics::LogEvent("CMPDone");
}

engine::Routine LoadMainScene::TellOfUnfinishedSave() {
    co_await engine::NextFrame();
    if (!BootFlags::DidFinishSavingLastTime()) {
        const engine::RoutineId telling = StartRoutine(Explain(T("Label/UnfinishedSave")));
        co_await engine::Finished(telling);
    }
    BootFlags::ClearUnfinishedSaveFlag();
}

engine::Routine LoadMainScene::TellOfDamage() {
    if (!engine::Preferences::Main().WereDamaged()) co_return;
    const engine::RoutineId telling =
        StartRoutine(Explain(T("Label/DamagedPreferences", engine::Files::DataFolder().string())));
    co_await engine::Finished(telling);
}

/// Ends once the player has understood.
engine::Routine LoadMainScene::Explain(std::string what) {
    if (!isWatched) co_return engine::Log::Warning(what);
    explanation_->SetText(what);
    didntSaveWarning_->SetActive(true);
    co_await engine::Until([this] { return !didntSaveWarning_->IsActive(); });
}

/// A start or a time away that never came to its end is told before the same can happen again. The backend inside the
/// game has nobody who would read it; a server that cannot be reached hears of the time away later.
engine::Routine LoadMainScene::ReportLastRun() {
    const bool isHeard = !BackendChoice::IsBuiltIn() && AwsUplink::DeviceIsOnline();
    if (isHeard && !BootFlags::DidFinishLoadingLastTime() && !isWatched) {
        engine::Log::Warning(T("Label/UnfinishedLoad"));
    } else if (isHeard && !BootFlags::DidFinishLoadingLastTime()) {
        didntLoadWarning_->SetActive(true);
        co_await engine::Until([this] { return !didntLoadWarning_->IsActive(); });
        if (isReportWanted_) {
            const SaveToCloudSystem::Problem problem{
                .type = ErrorSaveRequestData::Type::LoadStuck,
                .reason = "Load Error",
                .json = SaveGameTools::GetSaveGameRaw(),
                .data2 = static_cast<double>(BootFlags::LastLoadAttempt().ToUnixSeconds())};
            const engine::RoutineId sending = StartRoutine(SendReport(SaveToCloudSystem::MakeReport(nullptr, problem)));
            co_await engine::Finished(sending);
        }
    }
    if (const auto leap = isHeard ? ProblemReports::GetPreLeapState() : nullptr) {
        const engine::RoutineId sending = StartRoutine(SendReport(leap));
        co_await engine::Finished(sending);
    }
    if (isHeard || BackendChoice::IsBuiltIn()) ProblemReports::ClearPreLeapState();
    BootFlags::ClearUnfinishedLoadFlag();
}

engine::Routine LoadMainScene::SendReport(std::shared_ptr<ErrorSaveRequestData> report) {
    constexpr float kLongestWait = 60;
    const float ends = engine::Clock::Main().Time() + kLongestWait;
    Uplink& uplink = *Uplink::Instance();
    isReportAnswered_ = false;
    uplink.RequestTransmissionAllowed = true;
    uplink.Queue().AddRequest(RequestType::ErrorSave, std::move(report),
                              [self = engine::Handle(this)](const Request&, const RequestError&) {
                                  if (self) self->isReportAnswered_ = true;
                              });
    while (!isReportAnswered_ && engine::Clock::Main().Time() < ends) {
        text_->SetText(T("Label/WaitingForServer", static_cast<int>(ends - engine::Clock::Main().Time())));
        co_await engine::NextFrame();
    }
    uplink.RequestTransmissionAllowed = false;
}

engine::Routine LoadMainScene::LoadGame() {
    Analytics::LogEvent("Load", "Name", "MainSceneLoader_PreloadFinished");
    Analytics::LogEngineEvent("Load_MainSceneLoader_PreloadFinished");
    text_->SetText(T("Label/Start/World"));
    userinfo_->SetText(AwsUplink::Instance()->GetUserIdForUi());
    co_await engine::NextFrame();
    BootFlags::SetLoadFlag();
    Analytics::LogEvent("Load", "Name", "MainScene_Pre");
    const engine::RoutineId loading = engine::Scenes::LoadOverFrames("Scene3D");
    co_await engine::Finished(loading);
}

bool LoadMainScene::TestFreeSpace() {
    std::string noise(512 * 1024, ' ');
    for (char& byte : noise) byte = static_cast<char>(engine::Random::Main().Below(256));
    // With this ending the next start clears it away where this one is broken off.
    const std::string name = "space" + std::to_string(engine::Random::Main().Below(1 << 30));
    const auto file = engine::Files::DataFolder() / (name + engine::Files::kUnfinished);
    const double began = engine::Clock::Main().RealTimeNow();
    const bool written = engine::Files::Write(file, noise);
    const auto needed = static_cast<int>((engine::Clock::Main().RealTimeNow() - began) * 1000);
    engine::Files::Delete(file);
    if (written) Logger::Debug(Format("Disk space test successful for {0}. Needed {1} ms", name, needed));
    return written;
}

const engine::Registered<LoadMainScene> kLoadMainScene{"LoadMainScene"};

}  // namespace game
