#include "game/content/Production.h"
#include "game/rules/boosts/BoostActivation.h"
#include "game/rules/boosts/BoostFactors.h"
#include "game/rules/economy/TransportCapacity.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

using BoostFactors::Kind;

/// Every kind of boost runs at once. What the panels name, kind by kind, comes to what production and carts use.
TEST(BoostFactorsTest, ThePanelsNameWhatTheBuildingsUse) {
    constexpr HexCoord kFarm{1, 0}, kStore{0, -1};
    constexpr int kLevel = 7;
    Realm realm;
    Contexts& contexts = realm.contexts;
    GameMetaStateContext& meta = *contexts.gameMetaState;
    meta.ReplacePrestige(30);
    meta.ReplaceMapCampaignState({150});
    realm.Research(12);
    realm.Castle().ReplaceLevel(20);
    for (const HexCoord place : {kFarm, HexCoord{2, 0}, HexCoord{0, 1}, kStore}) {
        realm.Shape(place, TerrainType::Grassland);
        const BuildingType type = place == kStore ? BuildingType::FoodStore : BuildingType::Farm;
        contexts.gameEvents->CreateEntity()->AddBuildEvent(type, place, kLevel, true);
    }
    realm.PlayFrames(2);

    const auto own = [&](int id, const std::string& product) -> GameMetaStateEntity& {
        GameMetaStateEntity& item = *meta.CreateEntity();
        item.AddItemId(id);
        item.AddTxProductId(product);
        return item;
    };
    own(1, "Misc.PermaX2");
    std::vector<int> upgrades;
    for (const auto& [id, item] : BalanceTools::Data().ItemDefinitions) {
        const auto* info = dynamic_cast<const ItemInfoPermaUpgrade*>(item.get());
        if (!info || (info->Type != ResourceUpgradeType::FP && info->Type != ResourceUpgradeType::FT)) continue;
        upgrades.push_back(static_cast<int>(upgrades.size()) + 2);
        own(upgrades.back(), id).isItemConsumed(true);
    }
    GameMetaStateEntity& entry = *meta.CreateEntity();
    entry.AddTx(1, Tx_TxType{});
    entry.AddTxItemsConsumed(upgrades);

    const auto boost = [&](const char* id, double multiplier, ResourceType resource) -> GameEntity& {
        GameEntity& made = *contexts.game->CreateEntity();
        made.AddProductionBoost(multiplier, {}, resource);
        made.AddCartCapacityBoost(multiplier, {}, resource);
        if (*id) made.AddBoostId(id);
        made.isBoostActive(true);
        return made;
    };
    boost("Tb.1", 2, ResourceType::Food).isGlobalBoost(true);
    boost("Tb.2", 3, ResourceType::Count).isGlobalBoost(true);
    for (const HexCoord place : {kFarm, kStore}) {
        boost("GovB_C", 1.5, ResourceType::Count).AddGridPosition(place);
        boost("GovB_V", 1.2, ResourceType::Count).AddGridPosition(place);
    }
    GameEntity& shrine = boost("", 1.25, ResourceType::Food);
    shrine.isGlobalBoost(true);
    shrine.AddClaimLandEffect({}, {});
    for (GameEntity* other : contexts.game->GetGroup(GameMatcher::BoostId)->GetEntities()) {
        const std::string id = other->boostId().Data;
        if (id.starts_with("Ad") || id == "ProductionBoostShort1" || id == "TransportBoostAuto1")
            BoostActivation::Request(contexts, *other);
    }
    realm.PlayFrames(3);

    const GameEntity &farm = realm.Cell(kFarm), &store = realm.Cell(kStore);
    const struct {
        const GameEntity& building;
        double (*factorOf)(Contexts&, const GameEntity&, Kind);
        Kind none;  // is for the other
        double used;
    } cases[] = {
        {farm, BoostFactors::OfProduction, Kind::MapProgress,
         farm.resourceProducer().AmountPerSecond.Sum() /
             BalanceTools::BuildingProductionPerSecondWithLocalBoosts(BuildingType::Farm, kLevel).Sum()},
        {store, BoostFactors::OfTransport, Kind::Neighbours,
         BalanceTools::ResourceCollectorCapacity(&store, BuildingType::FoodStore, kLevel, &contexts) /
             BalanceTools::ResourceCollectorCapacity(nullptr, BuildingType::FoodStore, kLevel, nullptr)},
    };
    for (const auto& [building, factorOf, none, used] : cases) {
        double factor = 1, governors = 0;
        for (int i = 0; i < static_cast<int>(Kind::Count); ++i) {
            const auto kind = static_cast<Kind>(i);
            const double named = factorOf(contexts, building, kind);
            EXPECT_EQ(named > 1, kind != none) << i;
            const bool isGovernors = kind == Kind::CastleGovernor || kind == Kind::VillageGovernor;
            isGovernors ? governors += named : factor *= named;
        }
        EXPECT_NEAR(used / (factor * governors), 1, 1e-6);
    }
}

}  // namespace
}  // namespace game
