// What the game tells when something changes in it. The events that belong to a single action are sent where that is.
#include "engine/base/Log.h"
#include "engine/time/Clock.h"
#include "game/content/BalanceTools.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/QuestContext.h"
#include "game/lib/AnalyticsServices.h"
#include "game/lib/DetailedException.h"
#include "game/lib/Logger.h"
#include "game/lib/Text.h"
#include "game/rules/analytics/AnalyticsParameters.h"
#include "game/rules/analytics/FrameRateReport.h"
#include "game/rules/analytics/ResetEvents.h"
#include "game/rules/analytics/TransactionEvents.h"
#include "game/rules/frame/System.h"

namespace game {
namespace {

using Analytics::LogEngineEvent;
using Analytics::LogEvent;
using Analytics::Parameters;
using AnalyticsParameters::ToText;

Parameters ToParameters(const OrderedMap<std::string, AnyValue>& data) {
    Parameters parameters;
    for (const auto& [key, value] : data)
        std::visit([&](const auto& known) { parameters[key] = Analytics::Value(known); }, value);
    return parameters;
}

}  // namespace

class AnalyticsSystem final : public ReactiveSystem<GameEventsEntity>,
                              public IInitializeSystem,
                              public ITearDownSystem {
public:
    explicit AnalyticsSystem(Contexts& contexts)
        : ReactiveSystem(contexts.gameEvents->CreateCollector(GameEventsMatcher::TickEvent)),
          contexts_(contexts),
          game_(*contexts.game),
          meta_(*contexts.gameMetaState),
          appState_(*contexts.appState) {}

    void Initialize() override;
    void TearDown() override { frameRate_.Report(FrameRateReport::When::Now); }

private:
    bool Filter(GameEventsEntity& tick) override { return tick.isEnabled(); }
    void React(std::span<GameEventsEntity* const>) override;

    template <class E, class Call>
    void On(Group<E>* group, Call call, GroupEvent event = GroupEvent::Added) {
        listening_.push_back(group->Listen(event, [call](E& entity, int, void*) { call(entity); }));
    }
    /// Not while a world is being made: nobody has played that.
    template <class E, class Call>
    void OnPlay(Group<E>* group, Call call) {
        On(group, [this, call](E& entity) {
            if (!appState_.isGameIsSettingUp()) call(entity);
        });
    }
    void ListenToQuests();
    void ListenToProgress();
    void ListenToLand();
    void ListenToEvents();
    void ListenForCrashReports();

    /// Nothing when nobody would hear it.
    Parameters State() {
        return Analytics::IsHeard() ? AnalyticsParameters::CreateStateParams(contexts_) : Parameters();
    }
    Parameters StateWith(std::string_view key, Analytics::Value value);
    void LogGameState();
    void TellLoadedSave();
    void SetScreenNameForCurrentMap() {
        Analytics::SetScreen(Format("Map_{0}", GameContextExt::GetCurrentMapId(game_)));
    }

    Contexts& contexts_;
    GameContext& game_;
    GameMetaStateContext& meta_;
    AppStateContext& appState_;
    FrameRateReport frameRate_;
    std::vector<engine::Subscription> listening_;
};
SYSTEM(AnalyticsSystem)

void AnalyticsSystem::Initialize() {
    try {
        Analytics::SetUserProperty("LandTotal", std::to_string(GameContextExt::GetTotalLandAmount(game_)));
        Analytics::SetUserId(AnalyticsParameters::SaveId());
        Analytics::SetCrashMetadata("saveid", AnalyticsParameters::SaveId());
        LogGameState();
        TellLoadedSave();
        ListenToQuests();
        ListenToEvents();
        ListenToProgress();
        ListenToLand();
        ListenForCrashReports();
        TransactionEvents::Listen(contexts_, listening_);
    } catch (const std::exception& exception) {
        Analytics::LogException(exception);
        engine::Log::Error(ExceptionExtensions::ToDetailedString(exception));
    }
}

void AnalyticsSystem::React(std::span<GameEventsEntity* const>) {
    frameRate_.Tick();
    if (std::exchange(isLoadTimeTold, true)) return;
    const double seconds = engine::Clock::Main().RealTimeSinceStart();
    LogEvent("Load", {{"Name", "MainScene_Post"}, {"TimeS", seconds}});
    engine::Log::Information(Format("Reported game load time: {0:0.##}", seconds));
}

Parameters AnalyticsSystem::StateWith(std::string_view key, Analytics::Value value) {
    Parameters state = State();
    state[std::string(key)] = std::move(value);
    return state;
}

void AnalyticsSystem::LogGameState() {
    Analytics::SetUserProperty("Prestige", ToText(meta_.hasPrestige() ? meta_.prestige().Value : 0));
    Analytics::SetUserProperty("MaxLand", std::to_string(meta_.hasMaxLand() ? meta_.maxLand().Value : 0));
    LogEvent("State", State());
    SetScreenNameForCurrentMap();
    LogEngineEvent("State", State());
}

void AnalyticsSystem::TellLoadedSave() {
    if (appState_.isDungeonMaster()) {
        Analytics::SetUserProperty("DungeonMaster", "true");
        LogEvent("DungeonMaster");
    }
    if (meta_.hasSaveGameInfo() && meta_.saveGameInfo().Dirty) {
        Analytics::SetUserProperty("Dirty", "true");
        Analytics::SetUserProperty("DirtyOnce", "true");
        LogEvent("Dirty", "Load", 1);
        LogEngineEvent("Dirty");
    }
    if (meta_.hasResets()) {
        Analytics::SetUserProperty("Resets", std::to_string(meta_.resets().Value));
        Analytics::SetCrashMetadata("resets", std::to_string(meta_.resets().Value));
    }
}

void AnalyticsSystem::ListenToQuests() {
    using M = QuestMatcher;
    QuestContext& quests = *contexts_.quest;
    OnPlay(quests.GetGroup(M::AllOf(M::QuestId, M::Complete)), [this](QuestEntity& quest) {
        if (quest.complete().Seen) return;
        LogEvent("QuestComplete", StateWith("Id", quest.questId().Value));
        LogEngineEvent("QuestComplete", {{"Id", quest.questId().Value}});
    });
    OnPlay(quests.GetGroup(M::AllOf(M::SendAnalyticsEventAction, M::Execute)),
           [](QuestEntity& action) { LogEvent("QuestEvent", "Id", action.sendAnalyticsEventAction().EventName); });
    OnPlay(quests.GetGroup(M::AllOf(M::SetStateAction, M::Execute)), [this](QuestEntity& action) {
        if (action.setStateAction().NewState == State_States::Finished && action.hasQuestIdRef())
            LogEvent("QuestFinished", StateWith("Id", action.questIdRef().Value));
    });
}

void AnalyticsSystem::ListenToEvents() {
    using M = GameEventsMatcher;
    GameEventsContext& events = *contexts_.gameEvents;
    On(events.GetGroup(M::TimeLeapEvent), [](GameEventsEntity& event) {
        Parameters parameters = ToParameters(event.timeLeapEvent().DebugInfo);
        if (!parameters.contains("SaveId")) parameters["SaveId"] = AnalyticsParameters::SaveId();
        LogEvent("LeapTime", parameters);
    });
    On(events.GetGroup(M::ResetGameEvent), [this](GameEventsEntity&) {
        LogResetEvents(contexts_);
        SetScreenNameForCurrentMap();
    });
    On(events.GetGroup(M::ResumeFromLocalNotificationEvent), [](GameEventsEntity& event) {
        LogEvent("ResumeFromLocalNotification", "Id", event.resumeFromLocalNotificationEvent().NotificationName);
    });
    On(events.GetGroup(M::AnalyticsEvent), [](GameEventsEntity& event) {
        const AnalyticsEvent& told = event.analyticsEvent();
        LogEvent(told.Name, ToParameters(told.Data));
        LogEngineEvent(told.Name, ToParameters(told.Data));
    });
    On(
        appState_.GetGroup(AppStateMatcher::AppSuspended),
        [this](AppStateEntity&) {
            SetScreenNameForCurrentMap();
            frameRate_.Resume();
        },
        GroupEvent::Removed);
    On(appState_.GetGroup(AppStateMatcher::DungeonMaster),
       [](AppStateEntity&) { Analytics::SetUserProperty("DungeonMaster", "true"); });
}

void AnalyticsSystem::ListenToProgress() {
    using M = GameMetaStateMatcher;
    On(meta_.GetGroup(M::TimeOfLastReset), [this](GameMetaStateEntity&) { LogGameState(); });
    On(meta_.GetGroup(M::Prestige), [this](GameMetaStateEntity& entity) {
        const double prestige = entity.prestige().Value;
        Analytics::SetUserProperty("Prestige", ToText(prestige));
        Analytics::SetCrashMetadata("Prestige", ToText(prestige));
        if (appState_.isGameIsSettingUp()) return;
        LogEvent("Prestige", "PrestigeS", ToText(prestige));
        LogEngineEvent("Prestige", {{"Prestige", prestige}});
    });
    OnPlay(meta_.GetGroup(M::MaxLand), [this](GameMetaStateEntity& entity) {
        constexpr int kMostTold = 200, kFirstWithoutName = 20;
        const int tiles = entity.maxLand().Value;
        if (tiles > kMostTold) return;
        LogGameState();
        if (tiles < kFirstWithoutName) LogEngineEvent("MaxLand_" + std::to_string(tiles));
        LogEvent("MaxLand", State());
    });
    // A technology that is new has no level yet that was reached.
    listening_.push_back(meta_.GetGroup(M::AllOf(M::TechStateInfo, M::Level))
                             ->OnEntityUpdated.Subscribe([this](GameMetaStateEntity& tech, int index, void*, void*) {
                                 const bool isLevel = index == GameMetaStateComponentsLookup::Level;
                                 if (!isLevel || tech.level().Data == 0 || appState_.isGameIsSettingUp()) return;
                                 Parameters parameters = StateWith("TechId", tech.techStateInfo().Id);
                                 parameters["TechLv"] = tech.level().Data;
                                 LogEvent("TechProgress", parameters);
                             }));
    OnPlay(meta_.GetGroup(M::MapCampaignState), [this](GameMetaStateEntity& entity) {
        const auto mapId = static_cast<size_t>(GameContextExt::GetCurrentMapId(game_));
        const std::vector<int>& tiles = entity.mapCampaignState().Data;
        if (mapId < tiles.size()) LogEvent("MapProgress", StateWith("MaxTiles", tiles[mapId]));
    });
}

void AnalyticsSystem::ListenToLand() {
    using M = GameMatcher;
    OnPlay(game_.GetGroup(M::AllOf(M::TrackingId, M::PlayerOwned)), [](GameEntity& cell) {
        LogEvent("TileClaimed", "Id", cell.trackingId().Id);
        LogEngineEvent("TileClaimed", {{"Id", cell.trackingId().Id}});
    });
    On(game_.GetGroup(M::PlayerOwned), [this](GameEntity&) {
        const int tiles = GameContextExt::GetTotalLandAmount(game_);
        Analytics::SetUserProperty("LandTotal", std::to_string(tiles));
        if (appState_.isGameIsSettingUp()) return;
        LogEvent("LandTotal", "Amount", tiles);
        LogEngineEvent("LandTotal", {{"Amount", tiles}});
    });
}

/// Who holds back saves, and which leaps of time are under way, is what a report is read for first.
void AnalyticsSystem::ListenForCrashReports() {
    const auto watch = [this](auto* group, const char* name, auto describe) {
        using Listener = typename std::remove_pointer_t<decltype(group)>::Listener;
        for (const auto& [event, sign] : {std::pair(GroupEvent::Added, '+'), std::pair(GroupEvent::Removed, '-')}) {
            listening_.push_back(group->Listen(event, Listener([=](auto& entity, int, void* component) {
                                                   Logger::CrashlyticsLog(sign + (name + describe(entity, component)));
                                               })));
        }
    };
    watch(appState_.GetGroup(AppStateMatcher::SaveSuppressed), "SaveSuppressed ",
          [](auto&, void* component) { return static_cast<SaveSuppressed*>(component)->Reason; });
    using M = GameEventsMatcher;
    watch(contexts_.gameEvents->GetGroup(
              M::AnyOf(M::TimeLeapEvent, M::ApplyFastforwardResultEvent, M::FastforwardResultEvent)),
          "SupressReason ", [](auto& entity, void*) { return entity.ToString(); });
}

}  // namespace game
