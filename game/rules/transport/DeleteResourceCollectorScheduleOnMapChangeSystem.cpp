#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/rules/frame/System.h"

namespace game {

/// What was planned for one map means nothing on the next.
class DeleteResourceCollectorScheduleOnMapChangeSystem : public IInitializeSystem {
public:
    explicit DeleteResourceCollectorScheduleOnMapChangeSystem(Contexts& contexts) : contexts_(contexts) {}

    void Initialize() override {
        newMap_ = contexts_.game->GetGroup(GameMatcher::TerrainEntityGrid)->OnEntityAdded.Subscribe([this](auto&&...) {
            ResourceCollectorsContext& plans = *contexts_.resourceCollectors;
            for (ResourceCollectorsEntity* plan : plans.GetEntities()) plans.DestroyEntity(plan);
        });
    }

private:
    Contexts& contexts_;
    engine::Subscription newMap_;
};
SYSTEM(DeleteResourceCollectorScheduleOnMapChangeSystem)

}  // namespace game
