#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "game/lib/Enums.h"
#include "game/lib/OrderedMap.h"
#include "game/lib/ResourceList.h"
#include "game/lib/Schema.h"
#include "game/lib/StringSerializationApi.h"

namespace game {
namespace {

using engine::JsonError;
using StringSerializationApi::Deserialize;
using testing::ThrowsMessage;

template <class T>
std::string Compact(const T& value) {
    return StringSerializationApi::Serialize(value, true);
}

/// One member of every kind that can be stored.
struct Everything {
    int Number = 7;
    double Amount = 0.5;
    std::string Name;
    BuildingType Building = BuildingType::Farm;
    CellStates States{};
    std::vector<bool> Flags;
    std::optional<HexCoord> Cell;
    OrderedMap<ResourceType, int> ByEnum;
    OrderedMap<std::string, float> ByText;
    OrderedMap<HexCoord, std::vector<int>> ByCell;
    std::pair<int, int> Pair;
    std::tuple<TerrainType, int> Tuple;
    engine::TimeSpan Span;

    void Describe(Schema& d) {
        d("N", Number);
        d("Amount", Amount);
        d("Name", Name);
        d("Building", Building);
        d("States", States);
        d("Flags", Flags);
        d("Cell", Cell);
        d("ByEnum", ByEnum);
        d("ByText", ByText);
        d("ByCell", ByCell);
        d("Pair", Pair);
        d("Tuple", Tuple);
        d("Span", Span);
    }
};

TEST(Schema, WritesAndReadsEveryKindOfMember) {
    Everything all;
    all.Name = "a \"b\"";
    all.States = CellStates::HasCellBookmark | CellStates::IngressStalled;
    all.Flags = {true, false};
    all.Cell = HexCoord{3, -2};
    all.ByEnum[ResourceType::Wood] = 2;
    all.ByEnum[ResourceType::Food] = 1;
    all.ByText["x"] = 0.1f;
    all.ByCell[{1, 2}] = {5, 6};
    all.Pair = {8, 9};
    all.Tuple = {TerrainType::Forest, 4};
    all.Span = engine::TimeSpan::FromSeconds(90061.5);

    const std::string text = Compact(all);
    EXPECT_EQ(text,
              R"({"N":7,"Amount":0.5,"Name":"a \"b\"","Building":"Farm","States":"IngressStalled,HasCellBookmark",)"
              R"("Flags":[true,false],"Cell":{"x":3,"y":-2},"ByEnum":{"Wood":2,"Food":1},"ByText":{"x":0.1},)"
              R"("ByCell":[{"Key":{"x":1,"y":2},"Value":[5,6]}],"Pair":{"Key":8,"Value":9},)"
              R"("Tuple":{"Item1":"Forest","Item2":4},"Span":"1.01:01:01.5000000"})");
    EXPECT_EQ(Compact(Deserialize<Everything>(text)), text);
}

TEST(Schema, MissingKeysKeepTheDefaultAndUnknownOnesArePassedOver) {
    const auto read =
        Deserialize<Everything>(R"({"New":[{}],"Building":2,"Name":null,"ByEnum":null,"States":"","$id":"0"})");
    EXPECT_EQ(read.Number, 7);
    EXPECT_EQ(read.Building, BuildingType::Woodcutter);
    EXPECT_FALSE(read.Cell);
}

TEST(Schema, TypeConfusedTextsNameThePlace) {
    const struct {
        const char *text, *error;
    } kCases[] = {
        {"[]", "the text: expected Object but got Array"},
        {R"({"N":"x"})", "N: expected Int64 but got String"},
        {R"({"N":4294967296})", "N: the number is out of range"},
        {R"({"Building":"Palace"})", "Building: unknown name of an enumeration"},
        {R"({"Building":9999})", "Building: unknown number of an enumeration"},
        {R"({"States":"IngressStalled,"})", "none"},
        {R"({"States":"IngressStalled,Sad"})", "States: unknown name of an enumeration"},
        {R"({"ByEnum":{"Wood":1,"Gold":2}})", "ByEnum.Gold: unknown name of an enumeration"},
        {R"({"ByCell":[{"Key":{"x":1,"y":2}}]})", "ByCell[0]: has no key \"Value\""},
        {R"({"ByCell":[{"Key":{"y":1}}]})",
         "ByCell[0].Key: HexCoordConverter requires a <x> key in the data {\"y\":1}"},
        {R"({"Cell":{"x":3.5,"y":1}})", "Cell.x: HexCoordConverter expected Int64 but got Double in 3.5"},
        {R"({"Span":"1:2"})", "Span: expected a time span"},
    };
    for (const auto& [text, error] : kCases) {
        std::string message = "none";
        try {
            Deserialize<Everything>(text);
        } catch (const JsonError& caught) {
            message = caught.what();
        }
        EXPECT_EQ(message, error) << text;
    }
    EXPECT_EQ(Deserialize<HexCoord>(R"({"x":3})"), (HexCoord{3, 0}));
}

struct TableV1 {
    std::vector<double> Amount;
    void Describe(Schema& d) { d("Amount", Amount); }
};

struct Table {
    ResourceList Amount;
    std::vector<BuildingType> Buildings;
    int checks = 0;
    void Check() { ++checks; }
    void Describe(Schema& d);
};

void FromV1(const TableV1& old, Table& now) { now.Amount.FromOldList(old.Amount); }

void Table::Describe(Schema& d) {
    d.Version("2").Old("1", &FromV1).AfterReading(&Table::Check);
    d("Amount", Amount).Required();
    d.ListOrOne("Buildings", Buildings);
}

TEST(Schema, ReadsOlderVersions) {
    const std::string now = R"({"Amount":{"R":[{"T":"Wood","V":12.5}],"$version":"1"},"Buildings":[],"$version":"2"})";
    EXPECT_EQ(Compact(Deserialize<Table>(now)), now);
    EXPECT_EQ(Compact(Deserialize<Table>(R"({"Amount":[0.0,12.5],"$version":"1"})")), now);

    EXPECT_EQ(Deserialize<Table>(R"({"Amount":[],"$version":"1"})").checks, 1);

    const auto old = Deserialize<Table>(R"({"Amount":{"R":null},"Buildings":"Castle"})");
    EXPECT_EQ(old.Buildings, std::vector{BuildingType::Castle});

    EXPECT_THAT([] { Deserialize<Table>(R"({"Buildings":[]})"); },
                ThrowsMessage<JsonError>("the text: has no key \"Amount\""));
    EXPECT_THAT([] { Deserialize<Table>(R"({"Amount":{},"$version":"3"})"); },
                ThrowsMessage<JsonError>("$version: unknown version"));
}

struct Item {
    virtual ~Item() = default;
    std::string Id;
    void Describe(Schema& d);
};
struct Coffer : Item {
    float Factor = 1;
    void Describe(Schema& d) {
        Item::Describe(d);
        d.Class("Code.Coffer");
        d("Factor", Factor);
    }
};
struct Reroll : Item {
    void Describe(Schema& d) {
        Item::Describe(d);
        d.Class("Code.Reroll");
    }
};
void Item::Describe(Schema& d) {
    d.Class("Code.Item").Subclasses<Item, Coffer, Reroll>();
    d("Id", Id);
}

TEST(Schema, TheTagChoosesAmongDeclaredSubclasses) {
    using Items = OrderedMap<std::string, std::shared_ptr<const Item>>;
    const std::string text = R"({"b":{"Id":"b","Factor":2.5,"$type":"Code.Coffer"},"a":{"Id":"a"},"c":null})";
    const auto items = Deserialize<Items>(text);
    EXPECT_EQ(dynamic_cast<const Coffer&>(*items.at("b")).Factor, 2.5f);
    EXPECT_EQ(Compact(items), text);

    EXPECT_THROW(Deserialize<Items>(R"({"b":{"$type":"Code.Everything"}})"), JsonError);
    EXPECT_THROW(Deserialize<std::shared_ptr<Coffer>>(R"({"$type":"Code.Reroll"})"), JsonError);
}

TEST(Schema, ValuesOfAnyPlainTypeNameIt) {
    using Any = std::variant<bool, int32_t, double, std::string>;
    const OrderedMap<std::string, Any> values{{"price", 2.5}, {"n", 7}, {"s", std::string("x")}};
    const std::string text =
        R"({"price":{"$content":2.5,"$type":"System.Double"},"n":{"$content":7,"$type":"System.Int32"},)"
        R"("s":{"$content":"x","$type":"System.String"}})";
    EXPECT_EQ(Compact(values), text);
    EXPECT_EQ((Deserialize<OrderedMap<std::string, Any>>(text)), values);
    EXPECT_THROW(Deserialize<Any>(R"({"$content":2.5,"$type":"System.Single"})"), JsonError);
}

struct Node {
    std::shared_ptr<Node> Left, Right;
    std::shared_ptr<std::vector<int>> List;
    void Describe(Schema& d) {
        d("L", Left);
        d("R", Right);
        d("List", List);
    }
};

TEST(Schema, SharedObjectsStayShared) {
    const auto leaf = std::make_shared<Node>();
    leaf->List = std::make_shared<std::vector<int>>(2, 7);
    const Node root{leaf, leaf, leaf->List};

    const std::string text = Compact(root);
    EXPECT_EQ(
        text,
        R"({"L":{"L":null,"R":null,"List":{"$content":[7,7],"$id":"2"},"$id":"1"},"R":{"$ref":"1"},"List":{"$ref":"2"}})");
    for (const bool compressed : {true, false}) {
        const auto read = Deserialize<Node>(StringSerializationApi::Serialize(root, compressed));
        EXPECT_EQ(read.Left, read.Right);
        EXPECT_EQ(read.List, read.Left->List);
        EXPECT_EQ(Compact(read), text);
    }

    // What is stored by value gets the values.
    const auto lists = Deserialize<std::vector<std::vector<int>>>(R"([{"$content":[1,2],"$id":"0"},{"$ref":"0"}])");
    EXPECT_EQ(lists[1], (std::vector{1, 2}));
}

struct Tree {
    std::vector<Tree> Children;
    void Describe(Schema& d) { d("Children", Children); }
};

TEST(Schema, HostileReferencesAreErrors) {
    for (const char* text :
         {R"({"L":{"$ref":"7"}})", R"({"L":{"$ref":"1"},"R":{"$id":"1"}})", R"({"L":{"$ref":"1"},"$id":"1"})",
          R"({"L":{"$ref":1},"$id":1})", R"({"L":{"$id":"1"},"List":{"$ref":"1"}})"}) {
        EXPECT_THROW(Deserialize<Node>(text), JsonError) << text;
    }
    const auto self = std::make_shared<Node>();
    self->Left = self;
    EXPECT_THROW(Compact(self), std::logic_error);
    self->Left.reset();

    // Each one holds the one before it, or holds it twice: small texts that would fill the stack, or any memory.
    for (const auto& [count, times] : {std::pair{5000, 1}, {60, 2}}) {
        std::string text = R"([{"$id":"0"})";
        for (int i = 1; i < count; ++i) {
            const std::string before = R"({"$ref":")" + std::to_string(i - 1) + R"("})";
            text += R"(,{"Children":[)" + before + (times == 2 ? ',' + before : "") + R"(],"$id":")" +
                    std::to_string(i) + R"("})";
        }
        EXPECT_THROW(Deserialize<std::vector<Tree>>(text + ']'), JsonError);
    }
}

}  // namespace
}  // namespace game
