#include "game/rules/timeaway/Slices.h"

#include <algorithm>
#include <cmath>

#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/lib/MathTools.h"
#include "game/rules/boosts/BoostIds.h"
#include "game/rules/villages/NeutralVillageQuestTools.h"

namespace game {
namespace {

constexpr double kLongestFirst = 1800, kLast = 900;

/// The earliest of many ends. Those that fall into the same stretch of time as the earliest come to pass together, at
/// the latest of them.
class NextEnd {
public:
    explicit NextEnd(double latest) : stretch_(latest), left_(latest) {}
    void Add(double left, double stretchLength) {
        const double stretch = std::max(stretchLength, MathTools::Round(left, stretchLength));
        if (stretch == stretch_) {
            left_ = std::max(left_, left);
        } else if (left < left_) {
            stretch_ = stretch;
            left_ = left;
        }
    }
    /// Just after it.
    double Seconds() const { return left_ + 1; }

private:
    double stretch_, left_;
};

double GetTimeUntilNextBoostEnds(GameContext& game, double timeLeft, float clock) {
    NextEnd end(timeLeft);
    for (const GameEntity* boost :
         game.GetGroup(GameMatcher::AllOf(GameMatcher::FsmData, GameMatcher::Timestamp))->GetEntities()) {
        const FsmData& fsm = boost->fsmData();
        const bool isRunning = fsm.State == FsmData_FsmState::Active || fsm.State == FsmData_FsmState::Cooldown;
        if (fsm.Type != FsmData_FsmType::Boost || !isRunning) continue;
        const bool isAdBoost = boost->hasBoostId() && BoostIds::IsAdBoost(boost->boostId().Data);
        const Timestamp& timer = boost->timestamp();
        end.Add(std::max(timer.Time - (clock + timer.Offset), 1.0f), isAdBoost ? 300 : 60);
    }
    return end.Seconds();
}

double GetTimeUntilNextQuestEnds(Contexts& contexts, double timeLeft, double secondsPassed) {
    NextEnd end(timeLeft);
    for (const GameEntity* center :
         contexts.game->GetGroup(GameMatcher::AllOf(GameMatcher::Building, GameMatcher::ResourceCollectorHome))
             ->GetEntities()) {
        if (!NeutralVillageQuestTools::IsQuestActive(*center)) continue;
        const double left =
            std::min(NeutralVillageQuestTools::GetQuestTimeNeededWithCurrentRateSeconds(contexts, *center),
                     NeutralVillageQuestTools::GetQuestFailTimeLeftSeconds(contexts, *center) - secondsPassed);
        if (left != 0) end.Add(std::max(left, 1.0), 60);
    }
    return end.Seconds();
}

}  // namespace

double Slices::First(Contexts& contexts, double secondsAway, float clock) {
    const double untilBoost = GetTimeUntilNextBoostEnds(*contexts.game, secondsAway, clock) + 1;
    const double untilQuest = GetTimeUntilNextQuestEnds(contexts, untilBoost, 0);
    return std::min(std::ceil(std::min(untilBoost, untilQuest)), kLongestFirst);
}

double Slices::Next(Contexts& contexts, double secondsLeft, double secondsPassed, float clock) {
    const double untilBoost = GetTimeUntilNextBoostEnds(*contexts.game, secondsLeft, clock);
    const double length = std::ceil(GetTimeUntilNextQuestEnds(contexts, untilBoost, secondsPassed));
    const double untilLast = secondsLeft - kLast;
    return untilLast >= 1 ? std::min(length, untilLast) : length;
}

}  // namespace game
