/*
 * Answers the collect commands of a frame by moving a building's product from its own stock
 * towards the castle. Each command names a position; the cell there has to be a player-owned
 * producer with a stock and a limit, and the game rules must permit the collection. Whatever the
 * castle store call hands back becomes the cell's new stock, and a producer that had been full may
 * then need a new cart schedule.
 */
#include "game/entities/CellStateTools.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/economy/network/EconomyNetwork.h"
#include "game/rules/frame/InputCommandProcessor.h"

namespace game {

/// Brings what a building has made to the castle.
class CollectInputCommandProcessor : public InputCommandProcessor {
public:
    explicit CollectInputCommandProcessor(Contexts& contexts)
        : InputCommandProcessor(contexts, InputMatcher::CollectInputCommand) {}

private:
    void React(std::span<InputEntity* const> commands) override {
        for (const InputEntity* command : commands) {
            const HexCoord place = command->collectInputCommand().Pos;
            GameEntity* cell = GridEntityExt::GetGridEntitySafe(*contexts_.game, place);
            const bool isProducer = cell && cell->hasResourceTable() && cell->hasResourceProducer() &&
                                    cell->hasResourceLimitTable() && cell->isPlayerOwned();
            const ResourceType product = isProducer ? EconomyUtils::GetProducedResource(*cell) : ResourceType::Count;
            if (product == ResourceType::Count) continue;
            // A reference into the cell's component, so the write below changes the stock itself.
            ResourceList& stock = cell->resourceTable().Amount;
            if (!(stock[product] > 0)) return;  // the rest of this frame's commands go too
            if (!GameRules::CanCollectProduct(cell)) continue;
            // Read before the stock changes, because it is the state before the collection that
            // counts further down.
            const bool wasFull = CellStateTools::HasAllCellStateFlags(*cell, CellStates::OutputStorageFull);
            stock.SetResource(product, EconomyUtils::TryStoreInCastle(contexts_, stock[product], product, place));
            // The amount has already changed in place; passing the component back makes the change
            // go through the entity's replace call as well.
            cell->ReplaceResourceTable(cell->resourceTable());

            // It works again, and no cart has known of it so far.
            const EconomyNetworkNode* node = EconomyNetworkNodeExtension::GetNode(*cell, contexts_);
            if (wasFull && node && node->Sinks.empty())
                contexts_.resourceCollectors->isResourceCollectionScheduleDirty(true);
        }
    }
};
SYSTEM(CollectInputCommandProcessor)

}  // namespace game
