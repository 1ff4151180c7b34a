/*
 * Checks which hidden cells come to light once the player owns a cell in the fog. The fixture
 * flattens and hides the land around the eye, Own hands over a cell and plays the frame in which
 * the fog lifts, and View turns the row to the east into a string. Terrain and buildings have to
 * be in place before Own.
 */
#include "game/lib/Spiral.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

using enum TerrainType;

/// Grassland under the fog. The player's first tile there is the eye.
class Fog : public testing::Test {
protected:
    static constexpr HexCoord kEye{4, 0};

    Fog() {
        for (const HexCoord step : GridExt::Spiral(10)) {
            // Zero holds the castle, four steps west of the eye, and keeps its shape; places off
            // the map have no cell to shape.
            if (!GridEntityExt::GetGridEntitySafe(*realm.contexts.game, kEye + step) || kEye + step == HexCoord::Zero)
                continue;
            realm.Shape(kEye + step, Grassland);
        }
        for (GameEntity* cell : realm.contexts.game->GetGroup(GameMatcher::Terrain)->GetEntities())
            cell->isHidden(true);
    }

    GameEntity& East(int steps) { return realm.Cell(kEye + HexCoord::East * steps); }
    void Own(GameEntity& cell) {
        cell.isPlayerOwned(true);
        realm.PlayFrames(1);
    }
    /// The cells east of the eye, the eye first: + can be seen.
    std::string View() {
        std::string view;
        for (int i = 0; i <= 5; ++i) view += East(i).isHidden() ? '.' : '+';
        return view;
    }

    Realm realm;
};

TEST_F(Fog, LiftsFourStepsFarUpToMountains) {
    Own(realm.Cell(kEye));
    int seen = 0;
    for (const GameEntity* cell : realm.contexts.game->GetGroup(GameMatcher::Terrain)->GetEntities())
        seen += !cell->isHidden();
    // A hexagon of radius 4 has 1 + 6 + 12 + 18 + 24 = 61 cells, the castle's among them.
    EXPECT_EQ(seen, 61);
    EXPECT_EQ(View(), "+++++.");
}

TEST_F(Fog, MountainsAndTunnelsOnALine) {
    // The mountain two steps off is seen itself but ends the view. Only a tunnel along the line
    // adds a cell, the one right behind it.
    const struct {
        TerrainType eye;
        BuildingType tunnel;
        const char* view;
    } cases[] = {
        {Grassland, BuildingType::Count, "+++..."},
        {Grassland, BuildingType::Tunnel, "++++.."},
        {Grassland, BuildingType::TunnelSouthEastNorthWest, "+++..."},
        {Mountain, BuildingType::Count, "+....."},
    };
    for (const auto& [eye, tunnel, view] : cases) {
        realm.Shape(kEye, eye);
        realm.Shape(kEye + HexCoord::East * 2, Mountain);
        if (tunnel != BuildingType::Count) East(2).AddBuilding(tunnel);
        Own(realm.Cell(kEye));
        EXPECT_EQ(View(), view);

        // Without this, cells revealed in one case would still count as seen in the next, and Own
        // would not change the flag.
        realm.Cell(kEye).isPlayerOwned(false);
        for (GameEntity* cell : realm.contexts.game->GetGroup(GameMatcher::Terrain)->GetEntities())
            cell->isHidden(true);
    }
}

TEST_F(Fog, ATunnelShowsItsOtherEnd) {
    realm.Shape(kEye, Mountain).AddBuilding(BuildingType::Tunnel);
    Own(realm.Cell(kEye));
    EXPECT_EQ(View(), "+.....") << "both ends are unknown";
    realm.Cell(kEye).isPlayerOwned(false);
    realm.Cell(kEye + HexCoord::West).isHidden(false);
    Own(realm.Cell(kEye));
    EXPECT_EQ(View(), "++....");
}

TEST_F(Fog, AVillageIsSeenAsAWhole) {
    // The centre and the hunter lie six and seven steps off, beyond the usual four, and are shown
    // although cell 5 before them stays dark.
    East(1).AddBuilding(BuildingType::Farm);
    East(6).AddBuilding(BuildingType::VillageCenter);
    East(7).AddBuilding(BuildingType::Hunter);
    Own(realm.Cell(kEye));
    EXPECT_EQ(View(), "+++++.");
    EXPECT_FALSE(East(6).isHidden());
    EXPECT_FALSE(East(7).isHidden());
    EXPECT_TRUE(East(8).isHidden()) << "plain land of the village";
}

}  // namespace
}  // namespace game
