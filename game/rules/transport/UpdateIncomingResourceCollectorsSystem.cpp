#include <unordered_map>

#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/rules/frame/System.h"

namespace game {

/// Counts the carts on their way to each cell.
class UpdateIncomingResourceCollectorsSystem : public ReactiveSystem<GameEntity>,
                                               public IInitializeSystem,
                                               public ITearDownSystem {
public:
    explicit UpdateIncomingResourceCollectorsSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(
              GameMatcher::AllOf(GameMatcher::ResourceCollector, GameMatcher::GridMoverDestination),
              GroupEvent::AddedOrRemoved)),
          contexts_(contexts) {}

    void Initialize() override { contexts_.resourceCollectors->ReplaceIncomingResourceCollectors({}, {}); }
    void TearDown() override { destinations_.clear(); }

private:
    /// A cart that has arrived or is gone must be counted out.
    bool Filter(GameEntity&) override { return true; }

    void React(std::span<GameEntity* const> carts) override {
        IncomingResourceCollectors& incoming = contexts_.resourceCollectors->incomingResourceCollectors();
        for (const GameEntity* cart : carts) {
            if (const auto counted = destinations_.find(cart); counted != destinations_.end()) {
                --incoming.IncomingScheduled[counted->second];
                destinations_.erase(counted);
            }
            if (!cart->isEnabled() || !cart->hasResourceCollector() || !cart->hasGridMoverDestination()) continue;
            const HexCoord destination = cart->gridMoverDestination().Destination;
            ++incoming.IncomingScheduled[destination];
            destinations_[cart] = destination;
        }
        contexts_.resourceCollectors->ReplaceIncomingResourceCollectors(incoming);
    }

    Contexts& contexts_;
    /// Where each cart is counted. The collector holds a cart until its end has been counted too.
    std::unordered_map<const GameEntity*, HexCoord> destinations_;
};
SYSTEM(UpdateIncomingResourceCollectorsSystem)

}  // namespace game
