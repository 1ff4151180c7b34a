#include "game/app/GameController.h"

#include <cmath>

#include "engine/base/Guard.h"
#include "engine/device/Background.h"
#include "engine/device/DeviceModel.h"
#include "engine/input/Input.h"
#include "engine/scene/Scenes.h"
#include "engine/storage/Files.h"
#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"
#include "engine/time/DateText.h"
#include "engine/ui/Registered.h"
#include "game/content/BalanceTools.h"
#include "game/content/GameData.h"
#include "game/content/RemoteConfigPolicy.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/QuestContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/Analytics.h"
#include "game/lib/AppVersion.h"
#include "game/lib/Logger.h"
#include "game/lib/MainThreadDispatcher.h"
#include "game/lib/Notices.h"
#include "game/lib/Text.h"
#include "game/rules/building/BuildingPrices.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/rules/frame/GameClock.h"
#include "game/rules/frame/SystemTree.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/saves/BootFlags.h"
#include "game/saves/GameSaveSystem.h"
#include "game/saves/SaveGameTools.h"
#include "game/services/DeveloperMode.h"
#include "game/services/RemoteDebugConsole.h"
#include "game/uplink/BackendChoice.h"
#include "game/uplink/SaveToCloudSystem.h"
#include "game/uplink/ServerSaves.h"
#include "game/uplink/Uplink.h"
#include "game/widgets/UiController.h"

namespace game {
namespace {
engine::Handle<GameController> instance;
constexpr float kServerTimeInterval = 30;
constexpr double kLongestClock = 24 * 3600;  // in seconds

/// What the command line asks for is a new game. One that is kept here goes on as it is.
void KeepStoredGame() {
    Kingdom::Wish& wish = Kingdom::Wanted();
    if ((wish.tiles < 0 && wish.mapId < 0) || !SaveGameTools::HasSaveGame()) return;
    engine::Log::Warning("The game in " + engine::Files::DataFolder().string() +
                         " goes on; --kingdom and --map need a folder without one");
    wish = {};
}

}  // namespace

GameController* GameController::Instance() { return instance.Get(); }

void GameController::OnCreated() {
    contexts_ = std::make_shared<Contexts>();
    // Before anything that can throw: after an exception nothing is saved.
    Keep(engine::Log::Hook([this](const engine::Log::Entry& entry) {
        if (entry.level == engine::LogLevel::Exception) HandleException(entry.text);
    }));
    engine::Log::Information(
        Format("Main Scene Load finished after: {0:0.##}", engine::Clock::Main().RealTimeSinceStart()));
    MainThreadDispatcher::Main().ProcessQueue();
    if (instance) engine::Log::Error("Multiple Gamecontroller Instances present");
    instance = this;
    Logger::CrashlyticsLog("GameController.Init");
    Analytics::LogEvent("Load", "Name", "GameController_Awake");
    Keep(BalanceTools::BalanceDataPreparing.Subscribe(RemoteConfigPolicies::Apply));
    SaveGameTools::ResetLastSaveTime();

    Contexts::SetSharedInstance(contexts_);
    BalanceTools::InitForContext(*contexts_);
    GameData::LoadLastOrLatestBalanceDataFromResources();

    contexts_->appState->SetDeviceInfo(engine::DeviceModel());

    KeepStoredGame();
    Kingdom::Prepare(*contexts_);
    idleTimeCalculator_ = std::make_unique<IdleTimeCalculator>([] { return engine::Clock::Main().Now(); },
                                                               [] { return engine::Clock::Main().RealTimeNow(); });
    contexts_->appState->SetNtpTimeHandler(idleTimeCalculator_.get());
    FollowServerTime();
    CallRepeatedly(kServerTimeInterval, kServerTimeInterval, [this] { AskForServerTime(); });
    systems_ = SystemTree::Create(*contexts_);
    // Who made the main thread wait says so for the length of the event.
    AppStateContext& appState = *contexts_->appState;
    Keep(appState.GetGroup(AppStateMatcher::MainThreadWasBusySignal)
             ->Listen(GroupEvent::Added, [this, &appState](AppStateEntity& signal, auto&&...) {
                 timeChecker_.IgnoreTimeJumpSeconds(signal.mainThreadWasBusySignal().Seconds);
                 appState.DestroyEntity(&signal);
             }));
    Logger::CrashlyticsLog("Systems Init");
    systems_->Initialize();
    if (DeveloperMode::IsOn()) RemoteDebugConsole::Init(*systems_);
    if (engine::Preferences::Main().GetInt("DM") == 1) contexts_->appState->isDungeonMaster(true);

    Object().Add<ServerSaves>();
    Uplink::Instance()->RequestTransmissionAllowed = true;

    Keep(contexts_->gameEvents->GetGroup(GameEventsMatcher::ApplyFastforwardResultEvent)
             ->OnEntityRemoved.Subscribe([this](auto&&...) {
                 const bool isNewest = Uplink::Instance()->ServerReportedCurrentPackageVersion() <= kAppPackageVersion;
                 StartRoutine(isNewest ? ShowWhatIsNew() : AskForUpdate());
             }));

    Logger::Debug("Localtime " + engine::ToText(engine::Clock::Main().Now()));
    contexts_->appState->isLoading(true);
    StartRoutine(StartGame());

    Group<GameEventsEntity>* const loaded = contexts_->gameEvents->GetGroup(GameEventsMatcher::GameLoadedEvent);
    const auto followLoad = [this] {
        StartWaitForNtpTimeThenLeap();
        Uplink::Instance()->SendInitialLogin(false);
    };
    if (loaded->count() > 0) followLoad();
    Keep(loaded->OnEntityAdded.Subscribe([followLoad](auto&&...) { followLoad(); }));
}

/// Plays the tree a few times before the first frame is seen, so that the world is complete then.
engine::Routine GameController::StartGame() {
    co_await engine::NextFrame();
    Logger::CrashlyticsLog("WaitAFrame.Execute");
    contexts_->appState->isForceImmediateSystemExecution(true);
    systems_->Execute();
    if (Kingdom::Wanted().tiles > 0) {
        Kingdom::Found(*contexts_, Kingdom::Wanted().tiles);
        Kingdom::GiveBelongings(*contexts_);
    }
    for (int i = 0; i < 3; ++i) systems_->Execute();
    contexts_->appState->isForceImmediateSystemExecution(false);
    Logger::CrashlyticsLog("WaitAFrame.Execute.Done");
    co_await engine::NextFrame();

    // The largest view is laid out once before the player opens it.
    UiController::Instance()->ShowGovernorInventoryView();
    UiController::Instance()->HideCurrent();

    contexts_->viewModel->ReplaceGameUiMode(GameUiMode_Mode::Normal);
    contexts_->appState->isLoading(false);
    Logger::CrashlyticsLog("WaitAFrame.StartTick");
    CallRepeatedly(kTickInterval, kTickInterval,
                   [this] { contexts_->gameEvents->CreateEntity()->AddTickEvent(kTickInterval); });
    timeChecker_.Reset();
    running_ = true;
    // What the player does from now on is saved when he leaves, however short ago the last save was.
    Keep(contexts_->appState->GetGroup(AppStateMatcher::PlayersLastAct)->Listen(GroupEvent::Added, [this] {
        lastSaveTime_ = kNever;
    }));
    OnGameStarted.Raise();
    BootFlags::ClearUnfinishedLoadFlag();
}

/// Once a day is enough, unless the backend insists.
engine::Routine GameController::AskForUpdate() {
    constexpr double kDay = 86400;
    const engine::DateTimeOffset now = engine::Clock::Main().Now();
    if (!Uplink::Instance()->ServerReportedUpdateRequired() && lastUpdateHint_ &&
        std::abs((now - *lastUpdateHint_).TotalSeconds()) <= kDay) {
        engine::Log::Information("Skipping update hint");
        co_return;
    }
    lastUpdateHint_ = now;
    co_await engine::Seconds(1);
    UiController::Instance()->ShowGameUpdatedView();
}

/// To players who come back to another version than they last read about.
engine::Routine GameController::ShowWhatIsNew() {
    const std::string known = engine::Preferences::Main().GetString("LastChangeLogVersion");
    if (known.empty() || known == kAppVersion) co_return;
    co_await engine::Seconds(0.2f);
    co_await engine::Until([this] {
        return contexts_->quest->GetGroup(QuestMatcher::ExclusiveLock)->count() == 0 &&
               CreateNewQuestsSystem::IsQuestComplete(*contexts_, "UPINFO_0_10");
    });
    co_await engine::Seconds(1);
    UiController::Instance()->ShowSettingsView();
}

void GameController::OnFrame() {
    if (hadAnException_) UiController::Instance()->ShowCrashUiView(exceptionMessage_);
    MainThreadDispatcher::Main().ProcessQueue();
    if (!IsRunning() || !contexts_->game->hasCurrentTime()) return;

    if (!ContextsExt::IsFreezeSimForSaving(*contexts_->appState)) AdvanceClock();
    systems_->Execute();
    systems_->Cleanup();
    LeaveOnBackKey();
}

bool GameController::SaveNow() {
    if (!GameSaveSystem::Save(*contexts_, GameSaveSystem::On::ThisThread)) return false;
    lastSaveTime_ = engine::Clock::Main().Time();
    Notices::Tell(T("Notification/GameSaved"));
    return true;
}

void GameController::SaveImmediate() {
    constexpr float kMinInterval = 5;
    const bool isRecent = engine::Clock::Main().Time() - lastSaveTime_ <= kMinInterval;
    if (!contexts_ || (isRecent && SaveGameTools::HasSaveGame())) return;
    BootFlags::SetSaving();
    SaveNow();
}

bool GameController::IsFinishing() {
    constexpr int kMostFarewells = 2;  // what was on its way already may lack his last act
    if (!IsRunning() || !AwsUplink::DeviceIsOnline()) return false;
    AppStateContext& appState = *contexts_->appState;
    if (farewells_ > 0 && appState.isCloudSaveUnderWay()) {
        lastSaveTime_ = kNever;  // the last save holds the answer, too
        return true;
    }
    if (farewells_ == kMostFarewells) return false;
    if (!SaveToCloudSystem::SendLastActs(*contexts_) && farewells_ == 0) SaveImmediate();
    ++farewells_;
    return appState.isCloudSaveUnderWay();
}

void GameController::LeaveOnBackKey() {
    if (!engine::Input::WasPressed(engine::Key::Back) || !UiController::Instance()->NoEscapeKeyHandlers()) return;
    SaveNow();
    engine::MoveToBackground();
}

void GameController::OnPaused(bool paused) {
    Logger::Debug(paused ? "GCtrl.Pause True" : "GCtrl.Pause False");
    contexts_->appState->isAppSuspended(paused);
    if (paused) return SaveImmediate();
    farewells_ = 0;
    AskForServerTime();
    Uplink::Instance()->SendInitialLogin(false);
    Logger::Debug("Localtime " + engine::ToText(engine::Clock::Main().Now()));
}

void GameController::OnFocus(bool focused) {
    engine::Log::Information(focused ? "GCtrl.Focus True" : "GCtrl.Focus False");
}

void GameController::OnQuit() {
    engine::Log::Information("GCtrl.Quit");
    BootFlags::ClearUnfinishedLoadFlag();
    if (!IsEditingMap()) SaveImmediate();
}

bool GameController::IsEditingMap() const {
    return ViewModelContextExt::GetUiMode(*contexts_->viewModel) == GameUiMode_Mode::MapEdit;
}

void GameController::AdvanceClock() {
    GameContext& game = *contexts_->game;
    // Others may have set the clock: a load, a time leap.
    if (static_cast<float>(time_) != game.currentTime().Time) time_ = game.currentTime().Time;
    if (time_ > kLongestClock) BeginClockAnew();
    time_ += engine::Clock::Main().Delta();
    game.ReplaceCurrentTime(static_cast<float>(time_));
}

/// After weeks without a time leap, the clock's steps would be so long that carts and short cycles lose by them. The
/// governors' clock can only follow while the trusted time is known.
void GameController::BeginClockAnew() {
    if (idleTimeCalculator_->GetState() != IdleTimeCalculator::State::TrustedAndCurrent) return;
    idleTimeCalculator_->NotePlayed(time_);
    GameClock::RewindTo0(*contexts_);
    time_ = 0;
}

void GameController::FollowServerTime() {
    Uplink& uplink = *Uplink::Instance();
    if (uplink.HasLastSeenServerTime()) OnlineOnServerTimeUpdated(uplink.ServerTimeNow());
    Keep(uplink.ServerTimeUpdated.Subscribe([this](engine::DateTimeOffset time) { OnlineOnServerTimeUpdated(time); }));
    AskForServerTime();
}

/// The one source of trusted time is the backend. The one inside the game goes by the device's clock, which is known at
/// once; a server tells its time with every answer.
void GameController::AskForServerTime() {
    if (BackendChoice::IsBuiltIn()) OnlineOnServerTimeUpdated(engine::Clock::Main().Now());
}

void GameController::OnlineOnServerTimeUpdated(engine::DateTimeOffset time) {
    idleTimeCalculator_->SetNewTimeFromTrustedSource(time);
}

void GameController::CheckForAndCreateTimeLeap() {
    if (hadAnException_ || !contexts_->game->hasCurrentTime()) return;
    if (!timeChecker_.DidHaveTimeJump()) return;
    // Nothing can be saved again until the player has taken what the time away has brought, and he may leave before.
    GameSaveSystem::Save(*contexts_, GameSaveSystem::On::ThisThread);
    timeChecker_.Reset();  // a disk that stalls is no second absence
    StartWaitForNtpTimeThenLeap();
}

void GameController::StartWaitForNtpTimeThenLeap() {
    AskForServerTime();
    if (leap_) StopRoutine(leap_);
    leap_ = StartRoutine(WaitForNtpTimeThenLeap());
}

/// Leaps once the trusted time is known, or without it after a while: what it then has to leave owed follows in a
/// second leap. The clock is never set back while a save is being written.
engine::Routine GameController::WaitForNtpTimeThenLeap() {
    constexpr float kLongestWait = 15;
    const float patienceEnds = engine::Clock::Main().Time() + kLongestWait;
    co_await engine::Until([this, patienceEnds] {
        return idleTimeCalculator_->GetNtpTime().IsTrusted || engine::Clock::Main().Time() >= patienceEnds;
    });
    const auto isTimeCurrent = [this] {
        return idleTimeCalculator_->GetState() == IdleTimeCalculator::State::TrustedAndCurrent;
    };
    const auto isNothingSaved = [this] { return !ContextsExt::IsFreezeSimForSaving(*contexts_->appState); };
    const bool isWithoutInternet = !isTimeCurrent();
    co_await engine::NextFrame();

    for (bool isFirst = true;; isFirst = false) {
        co_await engine::Until(isNothingSaved);
        bool limited = false;
        IdleTimeCalculator::Diagnostics diagnostics;
        const double owed = GenerateIdleRewardTimeAndResetGameTime(limited, diagnostics);
        if (std::abs(owed) < 1 && !(limited && isFirst)) co_return;
        if (limited && isFirst && isWithoutInternet) Uplink::Instance()->SendInitialLogin(false, 60);
        contexts_->gameEvents->CreateEntity()->AddTimeLeapEvent(static_cast<float>(owed), limited,
                                                                std::move(diagnostics));
        if (!isFirst || !limited || !isWithoutInternet) co_return;
        do {
            co_await engine::Seconds(1);
        } while (!isTimeCurrent());
    }
}

/// Whole seconds count as played; the calculator keeps the account in them.
double GameController::GenerateIdleRewardTimeAndResetGameTime(bool& limited,
                                                              IdleTimeCalculator::Diagnostics& diagnostics) {
    const double played = std::trunc(GameContextExt::GetGameTime(*contexts_->game));
    const double owed = idleTimeCalculator_->GenerateRewardDelta(limited, played, &diagnostics);
    GameClock::RewindTo0(*contexts_);
    return owed;
}

void GameController::HandleException(const std::string& text) {
    Logger::CrashlyticsLog("Exception: " + text);
    const bool isFirst = !std::exchange(hadAnException_, true);
    if (isFirst) contexts_->appState->CreateEntity()->AddSaveSuppressed("Exception");
    const auto tellsOf = [&](std::string_view exception) { return text.find(exception) != std::string::npos; };
    const bool isTooOld = tellsOf("ClientTooOldForSaveGameException") || tellsOf("Can't load savegame.");
    if (isFirst && !isTooOld) SaveGameTools::CountBreak();
    exceptionMessage_ = isTooOld ? T("Label/Error/ClientTooOldForSavegame")
                        : tellsOf("DamagedSaveException")
                            ? T("Label/Error/DamagedSave", engine::Files::DataFolder().string())
                            : T("Crash/Message");
}

void GameController::OnDestroyed() {
    Logger::Debug("GCtrl.Destroy");
    if (instance == this) instance = nullptr;
    if (!engine::Scenes::IsQuitting()) {
        Uplink::Instance()->RequestTransmissionAllowed = false;
        Uplink::Instance()->DiscardTransmissions();
    }
    if (systems_ && !IsEditingMap()) {
        engine::Guarded("the last save", [this] { SaveImmediate(); });
        engine::Guarded("the end of the game", [this] { systems_->TearDown(); });
    }
    RemoteDebugConsole::Forget();
    systems_.reset();
    if (contexts_) Contexts::SetSharedInstance(nullptr);
}

const engine::Registered<GameController> kGameController{"GameController"};

}  // namespace game
