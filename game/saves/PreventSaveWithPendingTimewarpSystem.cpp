#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameEventsContext.h"
#include "game/lib/Logger.h"
#include "game/rules/frame/System.h"

namespace game {

/// Nothing is saved between a time leap and the moment when its result has been paid out.
class PreventSaveWithPendingTimewarpSystem : public IInitializeSystem, public IExecuteSystem, public ITearDownSystem {
public:
    explicit PreventSaveWithPendingTimewarpSystem(Contexts& contexts)
        : appState_(*contexts.appState),
          leaps_(contexts.gameEvents->GetGroup(GameEventsMatcher::AnyOf(GameEventsMatcher::TimeLeapEvent,
                                                                        GameEventsMatcher::ApplyFastforwardResultEvent,
                                                                        GameEventsMatcher::FastforwardResultEvent))) {}

    void Initialize() override {
        changes_ = leaps_->Listen(GroupEvent::AddedOrRemoved, [this] { Execute(); });
    }
    void Execute() override {
        const bool isPending = leaps_->count() > 0, isPrevented = static_cast<bool>(suppressor_);
        if (isPending == isPrevented) return;
        Logger::CrashlyticsLog(isPending ? "PSWPT: Created" : "PSWPT: Destroyed");
        if (isPending) {
            AppStateEntity* suppressor = appState_.CreateEntity();
            suppressor->AddSaveSuppressed("PendingTimewarp");
            suppressor_ = suppressor;
        } else {
            appState_.DestroyEntity(suppressor_.Get());
        }
    }
    void TearDown() override { changes_.End(); }

private:
    AppStateContext& appState_;
    Group<GameEventsEntity>* const leaps_;
    engine::Subscription changes_;
    EntityRef<AppStateEntity> suppressor_;
};
SYSTEM(PreventSaveWithPendingTimewarpSystem)

}  // namespace game
