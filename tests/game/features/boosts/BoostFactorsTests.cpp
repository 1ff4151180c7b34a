/*
 * Sets up a farm on which the kinds of production boost act all at once, then checks that the
 * factors named one by one combine to what the farm really makes. Items, prestige, research,
 * castle level and boost entities are put in place first, and frames are played so that the game
 * takes them in. The factors are multiplied, except for those of the two governors, which are
 * first added to each other.
 */
#include "game/content/Production.h"
#include "game/features/boosts/BoostActivation.h"
#include "game/features/boosts/BoostFactors.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

using BoostFactors::Kind;

/// Every kind of boost runs at once. What the panel names, kind by kind, comes to what production uses.
TEST(BoostFactorsTest, ThePanelNamesWhatProductionUses) {
    Realm realm;
    Contexts& contexts = realm.contexts;
    GameMetaStateContext& meta = *contexts.gameMetaState;
    meta.ReplacePrestige(30);
    realm.Research(12);
    realm.Castle().ReplaceLevel(20);
    for (const HexCoord place : {HexCoord{1, 0}, HexCoord{2, 0}, HexCoord{0, 1}}) {
        realm.Shape(place, TerrainType::Grassland);
        contexts.gameEvents->CreateEntity()->AddBuildEvent(BuildingType::Farm, place, 7, true);
    }
    realm.PlayFrames(2);

    const auto own = [&](int id, const char* product) -> GameMetaStateEntity& {
        GameMetaStateEntity& item = *meta.CreateEntity();
        item.AddItemId(id);
        item.AddTxProductId(product);
        return item;
    };
    own(1, "Misc.PermaX2");
    std::string upgrade;
    for (const auto& [id, item] : BalanceTools::Data().ItemDefinitions) {
        const auto* info = dynamic_cast<const ItemInfoPermaUpgrade*>(item.get());
        // The loop goes on after a match, so the last fitting definition is the one used.
        if (info && info->Type == ResourceUpgradeType::FP) upgrade = id;
    }
    own(2, upgrade.c_str()).isItemConsumed(true);
    GameMetaStateEntity& entry = *meta.CreateEntity();
    entry.AddTx(1, Tx_TxType{});
    // Names the upgrade by its item id, the 2 given above.
    entry.AddTxItemsConsumed({2});

    const auto boost = [&](const char* id, double multiplier, ResourceType resource) -> GameEntity& {
        GameEntity& made = *contexts.game->CreateEntity();
        made.AddProductionBoost(multiplier, {}, resource);
        // The shrine below passes an empty id and so gets no BoostId component at all.
        if (*id) made.AddBoostId(id);
        made.isBoostActive(true);
        return made;
    };
    boost("Tb.1", 2, ResourceType::Food).isGlobalBoost(true);
    boost("Tb.2", 3, ResourceType::Count).isGlobalBoost(true);
    // Both governors stand at (1, 0), on the farm that is measured below.
    boost("GovB_C", 1.5, ResourceType::Count).AddGridPosition({1, 0});
    boost("GovB_V", 1.2, ResourceType::Count).AddGridPosition({1, 0});
    GameEntity& shrine = boost("", 1.25, ResourceType::Food);
    shrine.isGlobalBoost(true);
    shrine.AddClaimLandEffect({}, {});
    for (GameEntity* other : contexts.game->GetGroup(GameMatcher::FsmData)->GetEntities()) {
        // Reads the id of each entity in the group, so all of them must have a BoostId.
        const std::string id = other->boostId().Data;
        if (id == "AdProductionBoost1" || id == "ProductionBoostShort1") BoostActivation::Request(contexts, *other);
    }
    realm.PlayFrames(3);

    const GameEntity& farm = realm.Cell({1, 0});
    double factor = 1, governors = 0;
    for (int i = 0; i < static_cast<int>(Kind::Count); ++i) {
        const auto kind = static_cast<Kind>(i);
        const double named = BoostFactors::OfProduction(contexts, farm, kind);
        // A kind that the setup missed would give 1 and slip through the product unseen, so each
        // one but MapProgress must be above 1.
        EXPECT_EQ(named > 1, kind != Kind::MapProgress) << i;  // that is for carts
        if (kind == Kind::CastleGovernor || kind == Kind::VillageGovernor) {
            // Added, not multiplied: factors of 1.5 and 1.2 give 2.7 here, where a product would
            // give 1.8.
            governors += named;
        } else {
            factor *= named;
        }
    }
    // Takes the same 7 as the build events, or the two sides could not be compared.
    const double bare = BalanceTools::BuildingProductionPerSecondWithLocalBoosts(BuildingType::Farm, 7).Sum();
    // Comparing the ratio to 1 makes the tolerance relative: one part in a million, however much
    // the farm makes.
    EXPECT_NEAR(farm.resourceProducer().AmountPerSecond.Sum() / (bare * factor * governors), 1, 1e-6);
}

}  // namespace
}  // namespace game
