#include "game/content/BalanceTools.h"
#include "game/content/BuildingCosts.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/rules/frame/System.h"

namespace game {

/// Each map has its own growth of the price of land.
class AdjustSettlementCostPowerToMapId : public ReactiveSystem<GameEntity>,
                                         public IInitializeSystem,
                                         public ITearDownSystem {
public:
    explicit AdjustSettlementCostPowerToMapId(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(GameMatcher::MapVersion, GroupEvent::AddedOrRemoved)),
          game_(*contexts.game) {}

    void Initialize() override {
        contentChanged_ = BalanceTools::BalanceDataChanged.Subscribe([this](int) { Adjust(); });
    }
    void TearDown() override { contentChanged_.End(); }

private:
    bool Filter(GameEntity&) override { return true; }
    void React(std::span<GameEntity* const>) override { Adjust(); }
    void Adjust() { BalanceTools::SetSettlementCostScale(GameContextExt::GetCurrentMapId(game_)); }

    GameContext& game_;
    engine::Subscription contentChanged_;
};
SYSTEM(AdjustSettlementCostPowerToMapId)

}  // namespace game
