#include "game/rules/boosts/BoostActivation.h"

#include <algorithm>

#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/lib/Analytics.h"
#include "game/rules/boosts/BoostIds.h"
#include "game/rules/frame/GameClock.h"
#include "game/rules/frame/InputCommandProcessor.h"

namespace game {
namespace {

constexpr float kHour = 3600;
constexpr float kPerFilm = 4 * kHour, kMostByFilms = 12 * kHour;
constexpr float kWorthAFilm = 60;

bool IsAdBoost(const GameEntity& boost) { return boost.hasBoostId() && BoostIds::IsAdBoost(boost.boostId().Data); }
bool IsInState(const GameEntity& boost, FsmData_FsmState state) {
    return boost.hasFsmData() && boost.fsmData().State == state;
}
bool IsRunning(const GameEntity& boost) { return IsInState(boost, FsmData_FsmState::Active) && boost.hasTimestamp(); }

/// None when it was destroyed meanwhile, or its place taken by another.
GameEntity* BoostOf(const RequestBoostActivationInputCommand& command) {
    GameEntity* const boost = command.BoostEntity.Get();
    return boost && boost->creationIndex() == command.BoostEntityCreationIndex ? boost : nullptr;
}

}  // namespace

void BoostActivation::Request(Contexts& contexts, GameEntity& boost) {
    contexts.input->CreateEntity()->AddRequestBoostActivationInputCommand(&boost, boost.creationIndex());
}

bool BoostActivation::IsPossible(Contexts& contexts, const GameEntity& boost) {
    if (IsInState(boost, FsmData_FsmState::Ready)) return true;
    if (!IsAdBoost(boost) || !IsRunning(boost) || !boost.isWaiting()) return false;
    return GameClock::TimeLeft(boost.timestamp(), contexts.game->currentTime()) < kMostByFilms - kWorthAFilm;
}

float BoostActivation::SecondsAddedByAd(float timeLeft) { return std::clamp(kMostByFilms - timeLeft, 0.0f, kPerFilm); }

float AdBoostHelper::GetNextAdBoostFinishedTimeSeconds(Contexts& contexts) {
    if (!contexts.game->hasCurrentTime()) return 0;
    float next = 0;
    const auto running = GameMatcher::AllOf(GameMatcher::GlobalBoost, GameMatcher::BoostId, GameMatcher::FsmData);
    for (const GameEntity* boost : contexts.game->GetGroup(running)->GetEntities()) {
        if (!IsAdBoost(*boost) || !IsRunning(*boost)) continue;
        const float left = GameClock::TimeLeft(boost->timestamp(), contexts.game->currentTime());
        next = next == 0 ? left : std::min(next, left);
    }
    return next;
}

/// Hands commands for boosts on to the game's events, where others see them too.
class RequestActivateBoostInputProcessor : public InputCommandProcessor {
public:
    explicit RequestActivateBoostInputProcessor(Contexts& contexts)
        : InputCommandProcessor(contexts, InputMatcher::RequestBoostActivationInputCommand) {}

private:
    void React(std::span<InputEntity* const> commands) override {
        for (const InputEntity* command : commands) {
            GameEntity* const boost = BoostOf(command->requestBoostActivationInputCommand());
            if (!boost) continue;
            contexts_.gameEvents->CreateEntity()->AddRequestBoostActivationInputCommand(boost, boost->creationIndex());
        }
    }
};
SYSTEM(RequestActivateBoostInputProcessor)

class ExecuteActivateBoostSystem : public ReactiveSystem<GameEventsEntity> {
public:
    explicit ExecuteActivateBoostSystem(Contexts& contexts)
        : ReactiveSystem(contexts.gameEvents->CreateCollector(GameEventsMatcher::RequestBoostActivationInputCommand)),
          game_(*contexts.game) {}

private:
    bool Filter(GameEventsEntity& event) override { return event.hasRequestBoostActivationInputCommand(); }

    void React(std::span<GameEventsEntity* const> events) override {
        for (const GameEventsEntity* event : events) {
            GameEntity* const boost = BoostOf(event->requestBoostActivationInputCommand());
            if (boost) Activate(*boost);
        }
    }

    void Activate(GameEntity& boost) {
        const bool isLonger = IsAdBoost(boost) && IsRunning(boost);
        if (!isLonger) boost.ReplaceFsmTransition(FsmData_FsmState::Active);
        if (!IsAdBoost(boost) || !IsRunning(boost) || !game_.hasCurrentTime()) return;

        float left = GameClock::TimeLeft(boost.timestamp(), game_.currentTime());
        const float before = isLonger ? left : 0;
        if (isLonger) left += BoostActivation::SecondsAddedByAd(left);
        // The timer runs against the most that films can bring, and so its progress shows how full it is.
        const float now = game_.currentTime().Time;
        boost.ReplaceTimestamp(now, kMostByFilms - left, now + kMostByFilms);
        Analytics::LogEvent("Ad_" + boost.boostId().Data + "_Applied", "minAdded", double{left - before} / 60);
    }

    GameContext& game_;
};
SYSTEM(ExecuteActivateBoostSystem)

}  // namespace game
