#include "game/screens/developer/ResetLoop.h"

#include "engine/base/Random.h"
#include "engine/scene/SceneObject.h"
#include "engine/time/Routine.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/rules/prestige/GameReset.h"
#include "game/uplink/OverrideSave.h"
#include "game/uplink/Uplink.h"
#include "game/widgets/UiController.h"

namespace game {
namespace {

using M = GameEventsMatcher;

GameEventsContext& Events() { return *Contexts::sharedInstance().gameEvents; }
bool IsThere(const Matcher<GameEventsEntity>& matcher) { return Events().GetGroup(matcher)->count() > 0; }

/// Seconds, and up to one more.
float About(float seconds) { return seconds + static_cast<float>(engine::Random::Main().Below(1000)) / 1000; }

/// Lives as long as the game's scene.
class ResetLoopComponent final : public engine::Component {
public:
    void OnStarted() override { StartRoutine(Run()); }

private:
    engine::Routine Run() {
        while (true) {
            UiController::Instance()->HideCurrent();
            co_await engine::Until([] { return !IsThere(M::LoadCustomGameEvent); });
            GameReset::Begin(Contexts::sharedInstance());
            co_await engine::Seconds(About(1.5f));
            UiController::Instance()->HideCurrent();
            co_await engine::Until([] { return !IsThere(M::ResetGameEvent); });
            OverrideSave::LoadFromResources(Contexts::sharedInstance(), "governorsave");
            co_await engine::Until(
                [] { return Contexts::sharedInstance().resourceCollectors->hasResourceTransportEconomyResult(); });
            Uplink::Instance()->SendInitialLogin(true, 1800);
            co_await engine::Seconds(About(1.5f));
            for (GameEventsEntity* result : Events().GetGroup(M::FastforwardResultEvent)->GetEntities())
                result->isApplyFastforwardResultEvent(true);
            co_await engine::Seconds(About(0.5f));
        }
    }
};

}  // namespace

void ResetLoop::Start() { engine::SceneObject::Create("ResetLoop")->Add<ResetLoopComponent>(); }

}  // namespace game
