/*
 * Pins the text that components are saved as, and what older texts turn into when read. Whole
 * strings are compared, so key names, their order and the version numbers all count. The last test
 * walks the component table of one context instead, writing and reading a fresh value through the
 * schemas it finds.
 */
#include <gtest/gtest.h>

#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/StringSerializationApi.h"

namespace game {
namespace {

using StringSerializationApi::Deserialize;

template <class T>
std::string Text(const T& value) {
    return StringSerializationApi::Serialize(value, true);
}

TEST(SaveForms, ComponentsStandUnderTheirKeysAndVersions) {
    EXPECT_EQ(Text(Level{3}), R"({"Data":3,"$version":"1"})");
    ResourceCollector cart;
    cart.Home = {1, 2};
    cart.JobList = {{{1, 2}}, {ResourceType::Wood}, {2.5}, 7};
    EXPECT_EQ(
        Text(cart),
        R"({"Home":{"x":1,"y":2},"SpawnId":0,"JL":{"Route":[{"x":1,"y":2}],"R":["Wood"],"A":[2.5],"V":7,)"
        R"("$version":"1"},"JLN":{"Route":[],"R":[],"A":[],"V":0,"$version":"1"},"CurrentGoal":0,"$version":"2"})");
    EXPECT_EQ(Text(MapCampaignState{{5, 6}}), R"({"Mx":[5,6],"$version":"1"})");
    EXPECT_EQ(Text(Mover{{{1, 2}}, 3}), R"({"$version":"1"})") << "members that are not saved";
}

TEST(SaveForms, OldComponentsBecomeWhatTheyAreNow) {
    // The older form is a plain list of amounts by position. The second place is Wood, and the
    // zero before it is not counted, so one resource remains.
    const auto table = Deserialize<ResourceTable>(R"({"Amount":[0.0,12.5],"$version":"1"})");
    EXPECT_EQ(table.Amount.Count(), 1);
    EXPECT_EQ(table.Amount[ResourceType::Wood], 12.5);
    // A single building name becomes a list of one, and a resource that the text does not name
    // becomes Count.
    const auto carts = Deserialize<CartCapacityBoost>(R"({"Multiplier":1.5,"BuildingType":"Farm","$version":"1"})");
    EXPECT_EQ(carts.BuildingType, std::vector{BuildingType::Farm});
    EXPECT_EQ(carts.ResourceType, ResourceType::Count);
    const auto history = Deserialize<QuickBuildHistory>(R"({"Data":{"Forest":["Hunter"]},"$version":"1"})");
    // The old key was a terrain alone; now it is a pair, filled up with Count.
    EXPECT_EQ(history.Data.at({TerrainType::Forest, ResourceType::Count}), std::vector{BuildingType::Hunter});
    const auto production = Deserialize<ProductionBoost>(R"({"Multiplier":2,"BuildingType":"Farm"})");
    EXPECT_EQ(production.BuildingType, std::vector{BuildingType::Farm});
}

TEST(SaveForms, EveryComponentOfASavedContextIsSavedOrSaysWhyNot) {
    const ContextInfo& info = GameMetaStateEntity::Info();
    int saved = 0;
    for (const ComponentInfo& component : info.components) {
        if (!component.schema) continue;
        EXPECT_EQ(component.schema().Class(), component.className);
        ++saved;
        if (!component.make) continue;
        // A void pointer cannot be deleted as such, so the component's own destroy function goes
        // along and frees the value even if a step below throws.
        const std::unique_ptr<void, void (*)(void*)> fresh(component.make(), component.destroy);
        RecordWriter writer(engine::JsonWriter::Layout::Compact);
        writer.WriteRecord(component.schema(), fresh.get(), true);
        const std::string text = writer.Finish();
        const engine::JsonDocument document(text);
        EXPECT_EQ(RecordReader::ClassOf(document.Root()), component.className);
        // Nothing is compared afterwards: it is enough that the text just written can be read back
        // without throwing.
        RecordReader(document).ReadRecord(document.Root(), component.schema(), fresh.get());
    }
    // Exactly three components have no schema, so one more unsaved component means changing this
    // number.
    EXPECT_EQ(saved, static_cast<int>(info.components.size()) - 3);
    EXPECT_TRUE(info.components[GameMetaStateComponentsLookup::GovernorEphemeral].keepsEntityOutOfSaves);
    EXPECT_FALSE(GameEntity::Info().components[GameComponentsLookup::View].schema);
}

}  // namespace
}  // namespace game
