/*
 * Reads the answers that the input context holds about the selected cell while a whole realm runs.
 * The helpers change one circumstance, such as the screen, the stock or the building, and then
 * play some frames so that the systems can work out the answers anew. Of and CanDestroy merely
 * read, so a test that changes something by hand must play frames itself before asking.
 */
#include "game/entities/ViewModelContext.h"
#include "game/rules/building/BuildingPrices.h"
#include "tests/game/Realm.h"

namespace game {
namespace {

using enum BuildingType;
using State = IsBuildCommandExecutable_State;
using Mode = GameUiMode_Mode;

/// What the screens know of the selected cell: whether a building can be placed there, upgraded or torn down.
class CommandExecutability : public testing::Test {
protected:
    static constexpr HexCoord kLand{1, 0};

    CommandExecutability() {
        realm.Research(10);
        realm.FillTheStores();
        realm.Shape(kLand, TerrainType::Grassland);
        Enter(Mode::Claim);
        Afford(1e30);
        realm.contexts.input->ReplaceSelectedGridCell(kLand);
        realm.PlayFrames(3);
    }

    void Enter(Mode mode) {
        realm.contexts.viewModel->ReplaceGameUiMode(mode);
        realm.PlayFrames(3);
    }
    // Wood and science stay plentiful so that food alone decides. The stock and the total shown to
    // the player are set to the same amounts, so both tell the same story.
    void Afford(double food) {
        ResourceList stock{{ResourceType::Food, food}, {ResourceType::Wood, 1e30}, {ResourceType::Science, 1e30}};
        realm.Stock().CopyFrom(stock);
        realm.contexts.viewModel->ReplaceTotalAvailableResources(stock.Copy(), stock);
        realm.PlayFrames(3);
    }
    void Build(BuildingType type) {
        realm.Order(kLand, type);
        realm.Play(7);
    }
    State Of(BuildingType type) { return realm.contexts.input->isBuildCommandExecutable().IsExecutable[type]; }
    bool CanDestroy() { return realm.contexts.input->isIsDestroyCommandExecutable(); }

    Realm realm;
};

TEST_F(CommandExecutability, EachScreenAsksForWhatItOffers) {
    EXPECT_EQ(Of(Settlement), State::Executable);
    EXPECT_EQ(Of(Farm), State::NotAllowed);
    EXPECT_FALSE(CanDestroy());
    Build(Settlement);
    EXPECT_TRUE(CanDestroy());

    Enter(Mode::Upgrade);
    EXPECT_EQ(Of(Farm), State::Executable);
    EXPECT_EQ(Of(Woodcutter), State::InvalidTerrain);
    Enter(Mode::Claim | Mode::MultiClaim);
    EXPECT_EQ(Of(Settlement), State::NotAllowed);
    Enter(Mode::BuildLocationHighlight);
    EXPECT_EQ(Of(Farm), State::Executable);

    realm.contexts.input->ReplaceSelectedGridCell({0, 0});
    realm.PlayFrames(3);
    EXPECT_FALSE(CanDestroy()) << "the castle";
    // Farm was executable a moment ago; without a selected cell the old answer must not linger.
    realm.contexts.input->RemoveSelectedGridCell();
    realm.PlayFrames(3);
    EXPECT_EQ(Of(Farm), State::NotAllowed);
}

TEST_F(CommandExecutability, TheSelectedNumberOfLevelsMustBePaid) {
    const auto select = [this](int amount) {
        realm.contexts.input->ReplaceSelectedUpgradeAmount(amount);
        realm.PlayFrames(3);
        // Amount repeats the selection as it was made, even for the largest int, and is not cut
        // down to what can be paid.
        EXPECT_EQ(realm.contexts.input->isBuildCommandExecutable().Amount, amount);
    };
    Build(Settlement);
    Enter(Mode::Upgrade);
    const auto price = [this](BuildingType type, int level, int levels) {
        return BalanceTools::BuildCost(type, level, levels, realm.contexts)[ResourceType::Food];
    };
    // The food covers exactly one new building although ten levels are selected.
    Afford(price(Foodgatherer, 1, 1));
    select(10);
    EXPECT_EQ(Of(Foodgatherer), State::Executable) << "a new building is one level";
    Build(Foodgatherer);

    // This pays for level 2 alone. Ten selected levels are too many, but the largest int stands
    // for as many as can be paid, and one is enough for that.
    Afford(price(Foodgatherer, 2, 1));
    EXPECT_EQ(Of(Foodgatherer), State::Upgradable | State::NotEnoughResources);
    select(std::numeric_limits<int>::max());
    EXPECT_EQ(Of(Foodgatherer), State::Upgradable | State::Executable);
}

}  // namespace
}  // namespace game
