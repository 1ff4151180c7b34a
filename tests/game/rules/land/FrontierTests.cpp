/*
 * Checks how the lock state of land follows from what the player owns next to it, and how land is
 * counted for its price. Each test lays a strip of terrain from the castle eastwards, claims cells
 * through build events or changes them by hand, and plays some frames before it reads the states.
 * Cells are named by their steps from the castle, so the strip's first entry is East(1).
 */
#include "game/entities/CacheContext.h"
#include "game/entities/CellStateTools.h"
#include "game/lib/Spiral.h"
#include "game/rules/land/UsedLandCache.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

using enum TerrainType;

/// A strip of land in the ocean that leads east from the castle.
class Frontier : public testing::Test {
protected:
    Frontier() {
        // The spiral begins at its centre, so subspan(1) spares the castle. The ocean is unhidden
        // because hidden cells are not unlocked.
        for (const HexCoord step : GridExt::Spiral(8).subspan(1))
            if (GridEntityExt::GetGridEntitySafe(*realm.contexts.game, step)) realm.Shape(step, Ocean).isHidden(false);
    }
    void Lay(std::initializer_list<TerrainType> strip) {
        HexCoord place = HexCoord::East;
        for (const TerrainType terrain : strip) {
            realm.Shape(place, terrain);
            place = place + HexCoord::East;
        }
    }
    // The claim goes through an event, which takes effect only while frames are played; reading a
    // state before that would show the old one.
    void Claim(int steps, BuildingType type = BuildingType::Settlement) {
        realm.contexts.gameEvents->CreateEntity()->AddBuildEvent(type, HexCoord::East * steps, 1, false);
        realm.PlayFrames(4);
    }
    GameEntity& East(int steps) { return realm.Cell(HexCoord::East * steps); }
    LockStates State(int steps) { return East(steps).lockState().Value; }
    /// One more level.
    void Research(const char* tech) {
        TechStateTools::UnlockOrLevelupTechImmediate(realm.contexts, tech);
        realm.PlayFrames(4);
    }

    Realm realm;
};

TEST_F(Frontier, BridgesPromiseTheLandBehindWater) {
    Lay({Grassland, Water, Grassland, Water});
    Claim(1);
    EXPECT_EQ(State(2), LockStates::Unlockable);
    EXPECT_EQ(East(2).lockState().MissingConnectorPos, HexCoord::East);
    EXPECT_EQ(realm.Cell({0, 1}).lockState().Value, LockStates::Locked) << "ocean";
    EXPECT_EQ(State(3), LockStates::Locked);
    // The water itself is claimed here without a bridge, which is enough for the cell behind it to
    // show that a bridge could help.
    Claim(2);
    EXPECT_EQ(State(3), LockStates::LockedBridgeCouldReach);
    Research("Tech.BridgeBuilding");
    EXPECT_EQ(State(3), LockStates::UnlockableWithBridge);
    // For land behind water this is the water cell that lacks the bridge, while for cell 2 above
    // it was the owned neighbour.
    EXPECT_EQ(East(3).lockState().MissingConnectorPos, HexCoord::East * 2);

    Claim(4);  // whatever happens on its far side, the bridge could still be built
    EXPECT_EQ(State(3), LockStates::UnlockableWithBridge);
    Claim(2, BuildingType::Bridge);
    EXPECT_EQ(State(3), LockStates::Unlockable);
}

TEST_F(Frontier, LandThatIsGivenUpTakesItsNeighboursAlong) {
    Lay({Grassland, Grassland});
    Claim(1);
    EXPECT_EQ(State(2), LockStates::Unlockable);
    // The cell is given up by hand: it loses its building and owner and gets a lock state again.
    // It still borders the castle and stays unlockable, but cell 2 has no other owned neighbour
    // and must fall back to locked.
    East(1).RemoveBuilding();
    East(1).isPlayerOwned(false);
    East(1).AddLockState(LockStates::Unlockable, {});
    realm.PlayFrames(2);
    EXPECT_EQ(State(2), LockStates::Locked);
    EXPECT_EQ(State(1), LockStates::Unlockable);
}

TEST_F(Frontier, HiddenLandWaitsForALaterLook) {
    Lay({Mountain, Grassland});
    East(2).isHidden(true);
    Claim(1, BuildingType::Tunnel);
    EXPECT_FALSE(East(2).isHidden()) << "the tunnel's other end is known";
    EXPECT_EQ(State(2), LockStates::Unlockable);
    // The cell is put back by hand to hidden and locked, to show that playing frames alone does
    // not unlock it.
    East(2).isHidden(true);
    East(2).ReplaceLockState(LockStates::Locked, {});
    realm.PlayFrames(2);
    EXPECT_EQ(State(2), LockStates::Locked);
    East(2).isHidden(false);
    // The same tunnel is set once more, as a change beside the cell that is now visible.
    East(1).ReplaceBuilding(BuildingType::Tunnel);
    realm.PlayFrames(2);
    EXPECT_EQ(State(2), LockStates::Unlockable);
}

TEST_F(Frontier, LandIsCountedForItsPrice) {
    const auto used = [this](TerrainType type) {
        return UsedLandCacheExt::GetUsedLandExceptVillage(realm.contexts, type);
    };
    // The result of Find is dereferenced, so the cache must hold an entry for each terrain asked
    // for here, even when its count is 0.
    const auto free = [this](TerrainType type) { return *realm.contexts.cache->freelandCache().Data.Find(type); };
    Lay({Forest, Forest, Forest});
    EXPECT_EQ(used(Forest), 0);
    Claim(1);
    EXPECT_EQ(used(Forest), 1);
    // No frame is played from here to the last count of used land, so these counts must be right
    // immediately after each change.
    East(2).AddConstruction(East(2).CreateConstruction());
    EXPECT_EQ(used(Forest), 2) << "it is being claimed";
    East(2).RemoveConstruction();
    EXPECT_EQ(used(Forest), 1);
    CellStateTools::AddCellStateFlags(East(1), CellStates::AffectedByVillage);
    EXPECT_EQ(used(Forest), 0) << "the village's tiles are its own";

    EXPECT_EQ(free(Forest), 0);
    Research("Tech.ForestSettlement");
    EXPECT_GT(free(Forest), 0);
    EXPECT_EQ(free(Ocean), 0);
}

}  // namespace
}  // namespace game
