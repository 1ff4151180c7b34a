#include <gmock/gmock.h>

#include "game/lib/BuildingTypeTools.h"

using testing::ElementsAreArray;

namespace game {
namespace {

using enum BuildingType;
using namespace BuildingTypeTools;

TEST(BuildingTypeTools, FactsOfEachKind) {
    EXPECT_EQ(GetResourceGroup(Stockpile), ResourceType::Wood);
    EXPECT_EQ(GetResourceGroup(Shaman), ResourceType::Science);
    EXPECT_EQ(GetResourceGroup(TunnelSouthEastNorthWest), ResourceType::Count);
    EXPECT_FALSE(IsLandConnector(Portal));
    EXPECT_EQ(GetLandConnectorDirection(TunnelSouthWestNorthEast), HexCoord::SouthWest);
    EXPECT_THROW(GetLandConnectorDirection(Portal), std::invalid_argument);

    const std::pair<BuildingType, BuildingType> variants[] = {
        {Guildhall, Guildhall},     {BridgeSouthWestNorthEast, Bridge}, {TunnelSouthEastNorthWest, Tunnel},
        {Portal, Portal},           {BanditSmall, Settlement},          {Collectible, Settlement},
        {TradingPost, TradingPost},
    };
    for (const auto& [variant, base] : variants) EXPECT_EQ(RemapBuildingVariants(variant), base);
}

TEST(BuildingTypeTools, NamesCountOneAndMany) {
    EXPECT_EQ(GetName(BridgeSouthWestNorthEast), "Bridge");
    EXPECT_EQ(BuildingDesc::Description(Farm), "The farm grows food for your population.");
    EXPECT_EQ(BuildingDesc::Description(Village), "");
    EXPECT_EQ(GetName(Bakery, true), "Bakeries");
    EXPECT_EQ(GetName(BanditLarge), "Bandit Fort");
}

TEST(BuildingTypeIter, OrdersByCastleLevel) {
    BuildingTypeIter::Setup([](BuildingType type) {
        switch (type) {
            case FoodStore:
                return 2;
            case Woodcutter:
                return 4;
            case Stockpile:
                return 7;
            case University:
                return 15;
            default:
                return -1;
        }
    });
    const auto& types = BuildingTypeIter::Types();
    ASSERT_EQ(types.size(), std::size(EnumNames<BuildingType>::entries) - 3) << "two towers and Count are no buildings";
    EXPECT_THAT(std::vector(types.begin(), types.begin() + 13),
                ElementsAreArray({Foodgatherer, FoodStore, Woodcutter, Sawmill, Stockpile, Shaman, Library, University,
                                  Settlement, Farm, Village, UnlockShrine, Hunter}));
    EXPECT_GT(BuildingTypeIter::BuildTypeSorter(University, Library), 0);
}

}  // namespace
}  // namespace game
