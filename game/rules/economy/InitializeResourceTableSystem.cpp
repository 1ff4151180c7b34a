/*
 * Marks castle and stores as global providers and gives a stock table to the building types that
 * goods are brought to, as soon as a cell has both building and terrain. The mark is written for
 * each cell that comes through, true or false, so that it follows the type now standing there.
 * Collectors, academies and village centers get the table without the mark.
 */
#include "game/content/Production.h"
#include "game/content/Transport.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/frame/System.h"

namespace game {

/// Buildings that goods are brought to have a stock from the start. The castle and the stores pay for everything.
class InitializeResourceTableSystem : public ReactiveSystem<GameEntity> {
public:
    explicit InitializeResourceTableSystem(Contexts& contexts)
        : ReactiveSystem(
              contexts.game->CreateCollector(GameMatcher::AllOf(GameMatcher::Building, GameMatcher::Terrain))) {}

private:
    bool Filter(GameEntity& cell) override { return cell.hasBuilding(); }

    void React(std::span<GameEntity* const> cells) override {
        using enum BuildingType;
        for (GameEntity* cell : cells) {
            const BuildingType type = cell->building().Data;
            const bool isStore = type == Castle || BalanceTools::IsGlobalResourceProvider(type);
            cell->isGlobalResourceProvider(isStore);
            const bool takesGoods =
                isStore || BalanceTools::IsCollectorBuilding(type) || type == Academy || type == VillageCenter;
            // A table that is already there stays, with the goods in it;
            // RecomputeResourceProductionSystem and RecomputeResourceStorageSystem may have added
            // it first.
            if (takesGoods && !cell->hasResourceTable()) cell->AddResourceTable(ResourceTools::CreateResourceList());
        }
    }
};
SYSTEM(InitializeResourceTableSystem)

}  // namespace game
