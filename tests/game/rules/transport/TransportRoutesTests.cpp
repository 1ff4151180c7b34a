/*
 * Checks which transport arrows are found for a selected place. The fixture lays one flow from a
 * farm over a bridge to a store, and Of publishes the network as the current economy result before
 * it asks for the routes of a cell. Tests change the network or the buildings between calls, and
 * each call of Of works on a fresh copy.
 */
#include "game/entities/ResourceCollectorsContext.h"
#include "game/rules/economy/network/EconomyResult.h"
#include "game/rules/transport/TransportRoutes.h"
#include "tests/game/rules/transport/Flows.h"

namespace game {

// Stands beside the type, outside the unnamed namespace, so that the matchers find it by argument
// lookup. Source, destination, mode and depth count; the third value of the expected routes below
// is not compared.
bool operator==(const TransportRoute& a, const TransportRoute& b) {
    return a.Source == b.Source && a.Dest == b.Dest && a.Mode == b.Mode && a.Depth == b.Depth;
}
void PrintTo(const TransportRoute& route, std::ostream* out) {
    *out << "(" << route.Source.x << "," << route.Source.y << ") to (" << route.Dest.x << "," << route.Dest.y
         << ") mode " << static_cast<int>(route.Mode) << " depth " << route.Depth;
}

namespace {

using enum TransportMode;
using testing::UnorderedElementsAre;
constexpr HexCoord kFarm{3, 0}, kBridge{1, 0}, kStore{-2, 0};

/// A farm behind a bridge and a store.
class TransportRoutes : public Flows {
protected:
    TransportRoutes() {
        Build(kFarm, BuildingType::Farm).ReplaceResourceProducer({{ResourceType::Food, 10}}, 1);
        Build(kBridge, BuildingType::Bridge);
        Build(kStore, BuildingType::FoodStore);
        Flow({kFarm, kStore, 2});
        // Has to follow Flow, which creates the nodes. With room for 100 and a flow of 2, no place
        // is full unless a test makes it so.
        for (EconomyNetworkNode& node : network.Buildings) node.MaxIngress = 100;
    }
    std::vector<TransportRoute> Of(HexCoord place) {
        auto result = std::make_shared<EconomyResult>();
        // Takes a copy, so a change to the network shows only after the next call of Of.
        result->WithoutBacklog = network;
        contexts.resourceCollectors->ReplaceResourceTransportEconomyResult(result);
        return FindTransportRoutes(contexts, At(place));
    }
    /// Makes the farm keep goods that nobody fetches.
    void LimitTheFarm() {
        EconomyNetworkNode& farm = network.Buildings[NodeOf(kFarm)];
        // The numbers fit together: 10 can be made, 2 leave, and 8 are left over.
        farm.MaxProduction = 10;
        farm.Resources.push_back({.Type = ResourceType::Food, .Egress = 2, .SurplusBottleneck = 8});
    }
};

TEST_F(TransportRoutes, AreTheSameFromBothEnds) {
    // Depth counts the hops from the source: 0 from farm to bridge, 1 from bridge to store.
    const TransportRoute toBridge{kFarm, kBridge, 2, NormalTransport, 0}, toStore{kBridge, kStore, 2, NormalTransport, 1};
    EXPECT_THAT(Of(kFarm), testing::ElementsAre(toStore, toBridge)) << "the longest first";
    EXPECT_THAT(Of(kStore), UnorderedElementsAre(toBridge, toStore));
    EXPECT_THAT(Of(kBridge), UnorderedElementsAre(toBridge, toStore));
    // The flow is still in the network, but a place that is not the player's shows no routes.
    At(kStore).isPlayerOwned(false);
    EXPECT_TRUE(Of(kStore).empty());
}

TEST_F(TransportRoutes, WarnWhereGoodsAreHeldUp) {
    LimitTheFarm();
    const auto warnings = [this](HexCoord full) {
        EconomyNetworkNode& node = network.Buildings[NodeOf(full)];
        // Makes this one place full. The warning is then expected on the link that leads into it,
        // not on the other one.
        node.TotalIngress = node.MaxIngress;
        std::vector<HexCoord> ends;
        for (const TransportRoute& route : Of(kStore)) {
            if (route.Mode == InsufficientTransport) ends.push_back(route.Dest);
        }
        // Undone before returning, or the next call would find two full places.
        node.TotalIngress = 0;
        return ends;
    };
    EXPECT_THAT(warnings(kBridge), UnorderedElementsAre(kBridge));
    EXPECT_THAT(warnings(kStore), UnorderedElementsAre(kStore));
}

TEST_F(TransportRoutes, ShowOneArrowForAllGoodsBetweenTwoPlaces) {
    Build({-3, 1}, BuildingType::Farm);
    Flow({{-3, 1}, kStore, 1});
    // Same two ends but another resource, so there are two flows in the network and still one
    // arrow.
    Flow({{-3, 1}, kStore, 1, ResourceType::Grains});
    EXPECT_THAT(Of({-3, 1}), UnorderedElementsAre(TransportRoute{{-3, 1}, kStore, 1, NormalTransport, 0}));
}

TEST_F(TransportRoutes, LeadFromPostToPostAndShowTheLinksOfVillages) {
    const HexCoord post{0, 2}, village{-3, 2}, mill{1, 2};
    Build(post, BuildingType::TradingPost);
    Build(village, BuildingType::VillageCenter);
    // The grid position of the mill names its village. That alone makes the link, without any
    // flow.
    Build(mill, BuildingType::Farm).ReplaceGridPosition(village);
    const TransportRoute link{village, mill, 1, BoostLink, 0};
    EXPECT_THAT(Of(mill), UnorderedElementsAre(link));
    EXPECT_THAT(Of(village), UnorderedElementsAre(link));
    Flow({mill, village, 1});
    // The goods run from mill to post to village, while the link points from village to mill, so
    // all three arrows are shown.
    EXPECT_THAT(Of(mill), UnorderedElementsAre(link, TransportRoute{mill, post, 1, NormalTransport, 0},
                                               TransportRoute{post, village, 1, NormalTransport, 1}));
}

}  // namespace
}  // namespace game
