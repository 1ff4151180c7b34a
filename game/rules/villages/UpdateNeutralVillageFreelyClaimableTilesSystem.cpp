#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/entities/ViewModelTools.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/frame/System.h"
#include "game/rules/villages/NeutralVillageQuestTools.h"
#include "game/rules/villages/VillageDeliveries.h"
#include "game/rules/villages/VillageTools.h"

namespace game {

/// Looks at what a neutral village has been brought: how many of its tiles that gives, and whether it is enough. Carts
/// come no more then.
class UpdateNeutralVillageFreelyClaimableTilesSystem : public ReactiveSystem<GameEntity> {
public:
    explicit UpdateNeutralVillageFreelyClaimableTilesSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(
              GameMatcher::AllOf(GameMatcher::Building, GameMatcher::ResourceTable).NoneOf(GameMatcher::PlayerOwned))),
          contexts_(contexts) {}

private:
    bool Filter(GameEntity& cell) override { return cell.isEnabled() && GameRules::IsNeutralVillageCenter(&cell); }

    void React(std::span<GameEntity* const> centers) override {
        if (contexts_.gameEvents->GetGroup(GameEventsMatcher::TimeLeapEvent)->count() > 0) return;
        for (GameEntity* center : centers) {
            ViewModelTools::EnsureViewModel(*contexts_.viewModel, *center)
                .ReplaceNeutralVillageFreelyClaimableTiles(VillageTools::VillageCenterFreeTiles(contexts_, center));
            if (NeutralVillageQuestTools::IsQuestComplete(contexts_, *center))
                NeutralVillageQuestTools::StopQuest(contexts_, *center);
        }
    }

    Contexts& contexts_;
};
SYSTEM(UpdateNeutralVillageFreelyClaimableTilesSystem)

}  // namespace game
