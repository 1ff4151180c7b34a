#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/entities/framework/Errors.h"

namespace game {
namespace {

TEST(EntityErrors, NameTheEntityAndTheRemedy) {
    GameMetaStateContext meta;
    ViewModelContext viewModel;
    GameMetaStateEntity* item = meta.CreateEntity();
    GameMetaStateEntity* other = meta.CreateEntity();
    GameMetaStateEntity* gone = meta.CreateEntity();
    item->AddItemId(7);
    item->AddMaxLand(1);
    other->AddMaxLand(2);
    meta.DestroyEntity(gone);
    other->Retain(&viewModel, "Stash");
    viewModel.SetPrestigeGainedOnReset(1, 2, 3, 4, 5, 6, 7);

    const std::pair<std::function<void()>, const char*> errors[] = {
        {[&] { item->AddItemId(8); },
         "Cannot add component 'ItemId' to E0(*3)(ItemId_7, MaxLand)!\nEntity already has a component at index 13!\n"
         "You should check if an entity already has the component before adding it or use entity.ReplaceComponent()."},
        {[&] { other->itemId(); },
         "Cannot get component 'ItemId' from E1(*2)(MaxLand)!\nEntity does not have a component at index 13!\n"
         "You should check if an entity has the component before getting it."},
        {[&] { other->RemoveItemId(); },
         "Cannot remove component 'ItemId' from E1(*2)(MaxLand)!\nEntity does not have a component at index 13!\n"
         "You should check if an entity has the component before removing it."},
        {[&] { gone->ReplaceItemId(8); },
         "Cannot replace component 'ItemId' on E2(*0)()!\nEntity is not enabled!\n"
         "The entity has already been destroyed. You cannot modify destroyed entities."},
        {[&] { other->AddItemId(7); },
         "Entity for key '7' already exists!\nOnly one entity for a primary key is allowed."},
        {[&] { meta.maxLand(); },
         "Cannot get the single entity from Group(AllOf(MaxLand))!\nGroup contains 2 entities:\n"
         "E0(*4)(ItemId_7, MaxLand)\nE1(*3)(MaxLand)"},
        {[&] { other->Retain(&viewModel, "Stash"); },
         "'Stash' cannot retain E1(*3)(MaxLand)!\nEntity is already retained by this object!\n"
         "The entity must be released by this object first."},
        {[&] { other->Release(&meta, "Quest"); },
         "'Quest' cannot release E1(*3)(MaxLand)!\nEntity is not retained by this object!\n"
         "An entity can only be released from objects that retain it."},
        {[&] { meta.RemovePrestige(); },
         "'GameMetaState' cannot destroy !\nContext does not contain entity!\n"
         "Did you call context.DestroyEntity() on a wrong context?"},
        {[&] { viewModel.SetPrestigeGainedOnReset(1, 2, 3, 4, 5, 6, 7); },
         "Could not set PrestigeGainedOnReset!\nViewModel already has an entity with "
         "Code.Features.PrestigeGainedOnResetComponent!\nYou should check if the context already has a "
         "prestigeGainedOnResetEntity before setting it or use context.ReplacePrestigeGainedOnReset()."},
        {[&] { meta.GetEntityIndex("Nothing"); },
         "Cannot get EntityIndex 'Nothing' from context 'GameMetaState'!\nNo EntityIndex with this name has been "
         "added."}};
    for (const auto& [act, text] : errors) {
        try {
            act();
            ADD_FAILURE() << "no error: " << text;
        } catch (const TavrelException& error) {
            EXPECT_STREQ(error.what(), text);
        }
    }
    EXPECT_EQ(item->itemId().Value, 7) << "nothing has changed";
    EXPECT_FALSE(other->hasItemId());
    EXPECT_EQ(meta.count(), 2);
    other->Release(&viewModel, "Stash");
    EXPECT_EQ(other->retainCount(), 2);
}

TEST(EntityRef, AnswersNoneOnceTheEntityHasGone) {
    GameContext game;
    GameEntity* cell = game.CreateEntity();
    const EntityRef<GameEntity> ref = cell;
    EXPECT_EQ(ref.Get(), cell);
    game.DestroyEntity(cell);
    EXPECT_FALSE(ref);
    EXPECT_FALSE(EntityRef<GameEntity>(cell)) << "made of a destroyed entity";
    EXPECT_EQ(game.CreateEntity(), cell) << "the object is used again";
    EXPECT_FALSE(ref);
    EXPECT_NE(ref, cell);
}

TEST(EntityRef, TellsDestroyedEntitiesApart) {
    GameContext game;
    GameEntity *first = game.CreateEntity(), *second = game.CreateEntity();
    first->Retain();
    second->Retain();
    const EntityRef<GameEntity> before = first;
    game.DestroyEntity(first);
    game.DestroyEntity(second);
    EXPECT_EQ(before, EntityRef<GameEntity>(first));
    EXPECT_NE(before, EntityRef<GameEntity>(second));
    EXPECT_EQ(before, first);
    EXPECT_EQ(before, nullptr);
    first->Release();
    second->Release();
}

TEST(Components, GoWhenReplacedByNone) {
    GameContext game;
    GameEntity* cell = game.CreateEntity();
    cell->ReplaceComponent(GameComponentsLookup::Level, nullptr);
    EXPECT_FALSE(cell->hasLevel());
    cell->AddLevel(3);
    cell->ReplaceComponent(GameComponentsLookup::Level, nullptr);
    EXPECT_FALSE(cell->hasLevel());
    EXPECT_EQ(game.GetGroup(GameMatcher::Level)->count(), 0);
}

/// What the generator says of tables with these lines.
std::string FaultsOf(const std::string& lines) {
    const auto table = std::filesystem::temp_directory_path() / ("Faulty" + std::to_string(getpid()) + ".components");
    std::ofstream(table) << "context " << table.stem().string() << "\n" << lines;
    const std::string command = "python3 tools/component_tables.py game/lib/enums.txt " + table.string() + " 2>&1";
    std::string said;
    FILE* output = popen(command.c_str(), "r");
    for (int c = fgetc(output); c != EOF; c = fgetc(output)) said += static_cast<char>(c);
    pclose(output);
    std::filesystem::remove(table);
    const size_t place = said.find(table.string());
    return place == std::string::npos ? said : said.substr(place + table.string().size());
}

TEST(ComponentTables, FaultsAreNamedWithTheirLine) {
    EXPECT_EQ(FaultsOf("component Level  class Code.Level\n    int Data\n"), "");
    EXPECT_EQ(FaultsOf("component Level  class Code.Level\n    integer Data\n"), ":3: unknown type integer\n");
    EXPECT_EQ(FaultsOf("component Level  class Code.Level\n"), ":2: flags, and only they, have no members\n");
    EXPECT_EQ(FaultsOf("flag B  class Code.B\nflag A  class Code.A\n"), ":3: not in the order of the class names\n");
    EXPECT_EQ(FaultsOf("component Level  class Code.Level\n    TerrainType Type  default Moon\n"),
              ":3: unknown default\n");
    EXPECT_EQ(FaultsOf("component Level  clas Code.Level\n    int Data\n").substr(0, 36),
              ":2: 'clas Code.Level' cannot stand h");
}

}  // namespace
}  // namespace game
