/*
 * Turns entities into saved values, then into text, then into entities again, and checks what
 * survives. Save asks each entity of a context for its saved form and writes those that have one;
 * Load parses the text and creates one entity per saved value in the given context. A component
 * that clashes with one already loaded is dropped and the rest of its entity kept, while an
 * unknown class or a reference to nothing makes the parse throw.
 */
#include <gmock/gmock.h>

#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/SavedEntity.h"
#include "game/entities/framework/Errors.h"
#include "game/lib/StringSerializationApi.h"

namespace game {
namespace {

using StringSerializationApi::Deserialize;
using StringSerializationApi::Serialize;
using Saved = std::vector<SavedEntity>;

class SavedEntities : public testing::Test {
protected:
    template <class E>
    static std::string Save(const Context<E>& context) {
        Saved saved;
        for (E* entity : context.GetEntities()) {
            // An entity may have no saved form, and then leaves no empty place in the list.
            if (auto one = SavedEntity::Of(*entity, E::Info())) saved.push_back(*one);
        }
        return Serialize(saved, true);
    }
    template <class E>
    static void Load(std::string_view text, Context<E>& context) {
        for (const SavedEntity& saved : Deserialize<Saved>(text)) saved.CreateIn(context);
    }

    GameContext game;
    GameMetaStateContext meta;
};

TEST_F(SavedEntities, ComeBackAsTheyWere) {
    // All three are consumed, and that component is written in full once, as $id 2; the other two
    // only refer to it. ItemLinkRuntime does not appear in the text at all.
    for (int id : {1, 2, 3}) {
        GameMetaStateEntity* item = meta.CreateEntity();
        item->AddItemId(id);
        item->isItemConsumed(true);
        item->AddItemLinkRuntime(nullptr);
    }
    // This component keeps its entity out of saves, so five entities give a text with four
    // entries.
    meta.CreateEntity()->AddGovernorEphemeral(1, 2, 3, 4, 5);
    meta.SetPrestige(2.5);
    const std::string text = Save(meta);
    EXPECT_EQ(text, R"([[{"$type":"Code.Features.ItemConsumed","$id":"2"},{"Value":1,"$type":"Code.Features.ItemId"}],)"
                    R"([{"$ref":"2"},{"Value":2,"$type":"Code.Features.ItemId"}],)"
                    R"([{"$ref":"2"},{"Value":3,"$type":"Code.Features.ItemId"}],)"
                    R"([{"Value":2.5,"$type":"Code.Features.PrestigeComponent"}]])");

    GameMetaStateContext loaded;
    Load(text, loaded);
    EXPECT_TRUE(loaded.GetEntityWithItemId(3)->isItemConsumed());
    EXPECT_EQ(loaded.prestige().Value, 2.5);
    // Saving what was loaded must give the same text, which also covers the order of entities and
    // the shared component.
    EXPECT_EQ(Save(loaded), text);
}

TEST_F(SavedEntities, OwnTheirValues) {
    GameEntity* cell = game.CreateEntity();
    cell->AddResourceTable({{ResourceType::Wood, 5}});
    const SavedEntity saved = *SavedEntity::Of(*cell, GameEntity::Info());
    // Changes the amount in place, so a saved value that still pointed to the cell's component
    // would show 7.
    cell->resourceTable().Amount.SetResource(ResourceType::Wood, 7);
    EXPECT_EQ(saved.CreateIn(game)->resourceTable().Amount[ResourceType::Wood], 5);
}

TEST_F(SavedEntities, TakeWhatAnotherEntityIsInTheSameMemory) {
    GameEntity *cell = game.CreateEntity(), *other = game.CreateEntity();
    cell->AddLevel(3);
    cell->AddResourceTable({{ResourceType::Wood, 5}});
    other->AddLevel(4);
    other->isWaiting(true);
    SavedEntity saved = *SavedEntity::Of(*cell, GameEntity::Info());
    // Made before Take overwrites saved. If the two shared their memory, the copy would change as
    // well, and the last check would find that it no longer matches cell.
    const SavedEntity copy = saved;
    ASSERT_TRUE(saved.Take(*other, GameEntity::Info()));
    EXPECT_EQ(Serialize(Saved{saved}, true), Serialize(Saved{*SavedEntity::Of(*other, GameEntity::Info())}, true));
    EXPECT_EQ(Serialize(Saved{copy}, true), Serialize(Saved{*SavedEntity::Of(*cell, GameEntity::Info())}, true));
}

TEST_F(SavedEntities, RetiredComponentsBecomePresentOnes) {
    // Each retired name becomes a present component, and the boosts also get the global mark. View
    // has no schema, yet it must not stop the first entity from loading.
    Load(
        R"([[{"$type":"Code.Features.GlobalProductionBoost","Multiplier":2,"BuildingType":"Farm","ResourceType":"Food"},
              {"$type":"Code.Features.View","Go":null}],
             [{"$type":"Code.Features.AdditionalLandBuyCost","Amount":{"R":[{"T":"Wood","V":3}]}}],
             [{"$type":"Code.Features.GlobalCartCapacityBoost","Multiplier":1.5,"BuildingType":"Farm"}],
             [{"$type":"Code.Features.GlobalPrestigeBoost","Multiplier":4}]])",
        game);
    const auto entities = game.GetEntities();
    // Entity 1 is left out because it comes from a land cost, not from a boost.
    for (const int boost : {0, 2, 3}) EXPECT_TRUE(entities[boost]->isGlobalBoost());
    EXPECT_EQ(entities[0]->productionBoost().BuildingType, std::vector{BuildingType::Farm});
    EXPECT_EQ(entities[0]->productionBoost().ResourceType, ResourceType::Food);
    EXPECT_EQ(entities[1]->resourceCost().Amount[ResourceType::Wood], 3);
    EXPECT_EQ(entities[2]->cartCapacityBoost().BuildingType, std::vector{BuildingType::Farm});
    EXPECT_EQ(entities[2]->cartCapacityBoost().ResourceType, ResourceType::Count) << "of all goods";
    EXPECT_EQ(entities[3]->prestigeBoost().Multiplier, 4);
}

TEST_F(SavedEntities, DamagedSavesKeepWhatIsWhole) {
    // Item id 7 and prestige can each be held by one entity only. The first holder keeps its
    // value, and the later one is still created with its other component: the asset "a" and the
    // land of 3.
    Load(R"([[{"$type":"Code.Features.ItemId","Value":7}],
             [{"$type":"Code.Features.ItemId","Value":7},{"$type":"Code.Features.AssetIdComponent","Id":"a"}],
             [{"$type":"Code.Features.PrestigeComponent","Value":1}],
             [{"$type":"Code.Features.PrestigeComponent","Value":2},{"$type":"Code.Features.MaxLand","Value":3}]])",
         meta);
    EXPECT_EQ(meta.GetEntityWithItemId(7), meta.GetEntities()[0]);
    EXPECT_EQ(meta.GetEntities()[1]->assetId().Id, "a");
    EXPECT_EQ(meta.prestige().Value, 1);
    EXPECT_EQ(meta.maxLand().Value, 3);

    // A listener's exception has to come out of Load, unlike the clashes above, which it swallows.
    const auto listening = meta.GetGroup(GameMetaStateMatcher::GemDelta)->OnEntityAdded.Subscribe([](auto&&...) {
        throw EntityIndexException("a fault", "");
    });
    EXPECT_THROW(Load(R"([[{"$type":"Code.Features.GemDelta","Value":7}]])", meta), EntityIndexException)
        << "what others throw is no damage";

    meta.DestroyEntity(meta.GetEntities()[1]);
    EXPECT_NE(meta.GetEntityWithItemId(7), nullptr) << "the refused key was never the second one's";
}

TEST_F(SavedEntities, UnknownClassesAreRefused) {
    // In order: a class that is no component, a value without a class, a reference without a
    // target, and a reference to 2 where the only id given is 1.
    for (const char* text :
         {R"([[{"$type":"System.Diagnostics.Process"}]])", R"([[{"Value":7}]])", R"([[{"$ref":"1"}]])",
          R"([[{"$type":"Code.Features.ItemConsumed","$id":"1"},{"$ref":"2"}]])"}) {
        EXPECT_THROW(Deserialize<Saved>(text), engine::JsonError) << text;
    }
    EXPECT_THROW(Load(R"([[{"$type":"Code.Features.Building","Data":"Farm"}]])", meta), std::runtime_error)
        << "of the other context";
}

}  // namespace
}  // namespace game
