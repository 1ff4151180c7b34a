/*
 * Turns a rise in a building's level into events, one for each tier of level boosts crossed on the
 * way. The subscription made in Initialize hands the old and the new level to Compare, which asks
 * LevelTierBoosts how many tiers each of them is worth and announces the difference. The system
 * keeps no levels of its own.
 */
#include "game/content/LevelTierBoosts.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/rules/frame/System.h"

namespace game {

/// Tells of each tier that a building reaches when its level rises.
class CellBoostActivationDetectorSystem : public IInitializeSystem, public ITearDownSystem {
public:
    explicit CellBoostActivationDetectorSystem(Contexts& contexts) : contexts_(contexts) {}

    void Initialize() override {
        listening_ = contexts_.game->GetGroup(GameMatcher::AllOf(GameMatcher::Level, GameMatcher::Building))
                         ->OnEntityUpdated.Subscribe([this](GameEntity& cell, int index, void* before, void* now) {
                             // The group also reports changes of the Building component. Only this
                             // test makes the casts to Level below valid.
                             if (index != GameComponentsLookup::Level || !now) return;
                             // With no earlier level the count starts from level 0.
                             Compare(cell, before ? static_cast<Level*>(before)->Data : 0,
                                     static_cast<Level*>(now)->Data);
                         });
    }
    void TearDown() override { listening_ = {}; }

private:
    void Compare(GameEntity& cell, int before, int now) {
        const BuildingType type = cell.building().Data;
        const int reached = LevelTierBoosts::GetNumberOfLevelTierBoosts(type, now);
        // The number of tiers at the old level is also the index of the first new one. With 1 tier
        // before and 3 now, tiers 1 and 2 are announced. When the level falls or stays within its
        // tier, the loop does not run.
        for (int tier = LevelTierBoosts::GetNumberOfLevelTierBoosts(type, before); tier < reached; ++tier) {
            // The event carries the level at which the tier begins, which can be lower than the
            // level that the building has now.
            contexts_.gameEvents->CreateEntity()->AddBoostLevelChangedEvent(
                &cell, LevelTierBoosts::GetLevelOfLevelTierBoost(type, tier));
        }
    }

    Contexts& contexts_;
    engine::Subscription listening_;
};
SYSTEM(CellBoostActivationDetectorSystem)

}  // namespace game
