/*
 * Opens the upgrade panel over a running kingdom and compares what it shows with what the economy
 * has worked out. The setup founds the kingdom and plays until its transport network has a first
 * solution, since many tests read the nodes of that network. A test then opens the panel, selects
 * a building and lets realm and interface take turns until the panel has followed. Other tests
 * leave the panel out and read the view models, boost factors or cart counts directly. Much is
 * checked in loops over one building of each type, and some loops count their cases so that they
 * cannot pass by skipping everything.
 */
#include <cstdlib>
#include <filesystem>

#include "engine/render/Renderer.h"
#include "engine/ui/Label.h"
#include "engine/ui/Pages.h"
#include "engine/ui/Selectable.h"
#include "game/content/Production.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/Localisation.h"
#include "game/lib/NumberExt.h"
#include "game/rules/boosts/BoostFactors.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/economy/network/EconomyResult.h"
#include "game/screens/building/BuildingStats.h"
#include "game/widgets/UiViewBehaviour.h"
#include "tests/Allocations.h"
#include "tests/engine/ui/Misplaced.h"
#include "tests/game/screens/RealmFixture.h"

namespace game {
namespace {

using engine::Label;
using engine::SceneObject;
using engine::Window;
using testing::HasSubstr;
using testing::StartsWith;

/// The panel over a kingdom whose goods flow.
class PanelPages : public RealmFixture {
protected:
    PanelPages() : RealmFixture(4) {}

    void SetUp() override {
        RealmFixture::SetUp();
        contexts->appState->isForceImmediateSystemExecution(true);
        contexts->gameMetaState->ReplaceQuestCompletedState({"NQ_END"});
        Kingdom::Found(*contexts, 150);
        realm->FillTheStores();
        // The network counts as solved once the food store has a node in it. The kingdom must
        // contain such a store, as the search result is used directly.
        const auto isSolved = [this] {
            const std::vector<GameEntity*> buildings = Buildings();
            const GameEntity& store = **std::ranges::find_if(buildings, [](const GameEntity* building) {
                return building->building().Data == BuildingType::FoodStore;
            });
            return EconomyNetworkNodeExtension::GetNode(store, *contexts) != nullptr;
        };
        realm->Play(1);
        // Plays on in steps of 0.2 until there is a solution, but for 100 steps at most, so the
        // setup ends in any case.
        for (int i = 0; i < 100 && !isSolved(); ++i) realm->Play(0.2f);
    }

    // Has to come before Select or Part are used on the panel, which is null until then. The view
    // is prepared while it is not yet set active.
    void Open() {
        panel = engine::Template::Instantiate("UpgradeView", canvas);
        panel->Get<UiViewBehaviour>()->OnPreShow();
        panel->SetActive(true);
    }
    void Select(const GameEntity& cell) {
        contexts->input->ReplaceSelectedGridCell(GridEntityExt::GetCellPosition(cell));
        Wait();
    }
    // The realm goes first in each round, so the interface frame after it can show the new models.
    // Several rounds let a change pass through that needs more than one frame.
    void Wait() {
        for (int i = 0; i < 4; ++i) {
            realm->PlayFrames(1);
            engine::RunFrame();
        }
    }
    /// The first of that name, however deep.
    static SceneObject* Part(SceneObject* object, std::string_view name) {
        SceneObject* found = nullptr;
        object->ForEachInChildren<engine::RectTransform>([&](const auto& rect) {
            // The walk goes on after a hit, so the test for an earlier find keeps the first one.
            // Without a match the result is null.
            if (!found && rect.Object().Name() == name) found = &rect.Object();
        });
        return found;
    }

    /// One of each kind.
    std::vector<GameEntity*> Buildings() {
        OrderedMap<BuildingType, GameEntity*> found;
        for (GameEntity* cell : GameContextExt::GetTotalLandGroup(*contexts->game)->GetEntities()) {
            // A later cell of the same type replaces the earlier one. Settlements are left out, so
            // Of cannot find them either.
            if (cell->building().Data != BuildingType::Settlement) found[cell->building().Data] = cell;
        }
        std::vector<GameEntity*> buildings;
        for (const auto& [type, cell] : found) buildings.push_back(cell);
        return buildings;
    }

    // The type must be present in the kingdom, as the search result is used without a check.
    GameEntity& Of(BuildingType type) {
        const auto buildings = Buildings();
        return **std::ranges::find_if(buildings, [&](GameEntity* cell) { return cell->building().Data == type; });
    }

    SceneObject* panel = nullptr;
};

/// With WAINWRIGHT_PICTURES=FOLDER the pictures are kept, for the eye.
TEST_F(PanelPages, FitIntoAnyWindow) {
    // Null if the variable is not set; then the layout is checked but no picture is saved.
    const char* folder = std::getenv("WAINWRIGHT_PICTURES");
    Localisation::Main().SetCurrent("de");  // has the longer words
    // A level of four digits puts longer numbers into the texts that have to fit.
    Of(BuildingType::Bakery).ReplaceLevel(3990);
    Open();
    auto* pages = panel->GetInChildren<engine::Pages>();
    for (const GameEntity* building : Buildings()) {
        using enum BuildingType;
        const BuildingType type = building->building().Data;
        if (type != Bakery && type != FoodStore && type != VillageCenter) continue;
        Select(*building);
        for (int page = 0; page < pages->Object().ChildCount(); ++page) {
            // Tabs and pages share their index. A page whose tab is hidden for this building
            // cannot be opened by the player and is skipped.
            if (!panel->Find("body/content/tabs")->Child(page)->IsActiveSelf()) continue;
            if (page == 3) {
                // This must come before the page is shown, because the mark has to be there while
                // another tab is open.
                EXPECT_TRUE(Part(Part(panel, "EdictMark"), "dot")) << "although the tab is not open";
            }
            pages->Show(page);
            Wait();
            for (const auto& [width, height] : {std::pair(1600, 900), std::pair(480, 800), std::pair(720, 1280)}) {
                Window::Main().Resize(width, height);
                // The layout needs some frames to settle after the new size; measuring at once
                // could find parts in their old places.
                for (int i = 0; i < 3; ++i) engine::RunFrame();
                // The width alone tells the three windows apart, so "Bakery-0-480" names one case,
                // in messages as well as for the picture file.
                const std::string name = ToString(type) + "-" + std::to_string(page) + "-" + std::to_string(width);
                EXPECT_THAT(engine::Misplaced(*panel), testing::ElementsAre()) << name;
                EXPECT_THAT(engine::CutOff(*panel), testing::ElementsAre()) << name;
                if (folder) SavePng(engine::Renderer::TakePicture(), std::filesystem::path(folder) / (name + ".png"));
            }
        }
    }
    // The language is shared by the whole program, so it is set back for the tests that follow.
    Localisation::Main().SetCurrent("en");
}

TEST_F(PanelPages, TellWhatTheEconomySays) {
    GameEntity& woodcutter = Of(BuildingType::Woodcutter);
    woodcutter.ReplaceLevel(woodcutter.level().Data + 1000);  // more than all carts can take
    realm->Play(2);
    Open();
    int producers = 0, growing = 0;
    for (const GameEntity* building : Buildings()) {
        SCOPED_TRACE(ToString(building->building().Data));
        const std::vector<BuildingStat> stats = GetBuildingStats(*contexts, *building);
        if (!building->hasResourceProducer()) continue;
        const double output = building->resourceProducer().AmountPerSecond.MaxVal().V;
        // The last of the stats is the output, and it must agree with the greatest amount per
        // second of the producer.
        EXPECT_THAT(stats.back().value, StartsWith(NumberExt::ToIdleNum(output) + " "));

        Select(*building);
        panel->GetInChildren<engine::Pages>()->Show(0);
        Wait();
        const double stock = building->resourceTable().Amount[EconomyUtils::GetProducedResource(*building)];
        EXPECT_THAT(Part(Part(panel, "collect"), "label")->Get<Label>()->Text(),
                    HasSubstr("\n" + NumberExt::ToIdleNum(stock) + " / "))
            << "what it uses up cannot be collected";
        EXPECT_EQ(Part(panel, "pretext")->Get<Label>()->Text(), "Producing");
        panel->GetInChildren<engine::Pages>()->Show(1);
        engine::RunFrame();
        const EconomyNetworkNode* node = EconomyNetworkNodeExtension::GetNode(*building, *contexts);
        // A building outside the network has no links to compare, so only the checks above apply
        // to it.
        if (!node) continue;  // no cart comes as far as there
        ++producers;
        if (building->hasResourceConverter()) {
            EXPECT_EQ(Part(Part(panel, "stores"), "carts")->Get<Label>()->Text(), "x1");
        }
        // The network also holds links that carry nothing. They do not count as assigned.
        const auto links = std::ranges::count_if(node->Sinks, [](const SinkLink& link) { return link.Amount > 0; });
        EXPECT_THAT(Part(Part(panel, "TransportPage"), "text")->Get<Label>()->Text(),
                    StartsWith(std::to_string(links) + " assigned"));

        const ResourceType product = EconomyUtils::GetProducedResource(*building);
        const bool isFetched = links > 0 && !building->hasResourceConverter();
        // The stock can only be seen to grow where carts fetch the goods, nothing is converted and
        // there is room left. A full store stays as it is whatever the carts take.
        if (!isFetched || EconomyUtils::ComputeOutputStorageFullness(*building) == 1) continue;
        const double taken =
            EconomyNetworkNodeExtension::GetNodeWithbacklog(*building, *contexts)->GetEgressForResource(product);
        // One percent is allowed for rounding. Of an output of 10, carts that take 9.8 let the
        // stock grow, while 9.95 counts as all of it.
        const bool grows = taken < 0.99 * output;
        growing += grows;
        const std::string stored = Part(Part(panel, "TransportPage"), "stock")->Get<Label>()->Text();
        // The warning must be there exactly when the stock grows, so a needless one fails as well
        // as a missing one.
        EXPECT_EQ(stored.find("error_transport") != std::string::npos, grows) << taken << " of " << output << " taken";
    }
    // The loop skips many buildings. These two make sure that enough of them were compared, and at
    // least one with a growing stock.
    EXPECT_GT(growing, 0);
    EXPECT_GT(producers, 5);

    const GameEntity& castle = realm->Castle();
    Select(castle);
    EXPECT_TRUE(panel->Find("body/content/tabs")->Child(2)->IsActiveSelf());
    EXPECT_THAT(GetBuildingStats(*contexts, castle).back().value, StartsWith("0 ")) << "it has no carts";
}

/// Its goods belong to the village that boosts it from afar.
TEST_F(PanelPages, CollectNothingOnATradeRoute) {
    GameEntity& hut = Of(BuildingType::Foodgatherer);
    const ResourceType product = EconomyUtils::GetProducedResource(hut);
    const auto stock = [&](double amount) {
        // The amount is changed in place, and the replacement below announces it.
        hut.resourceTable().Amount.SetResource(product, amount);
        hut.ReplaceResourceTable(hut.resourceTable());
    };
    Open();
    Select(hut);
    const auto canCollect = [&](int page) {
        panel->GetInChildren<engine::Pages>()->Show(page);
        engine::RunFrame();
        // The search starts at the page and not at the panel, as both pages have a part of this
        // name and the first would be found each time.
        engine::SceneObject* shown = panel->GetInChildren<engine::Pages>()->Object().Child(page);
        return Part(shown, "collect")->Get<engine::Button>()->IsInteractable();
    };
    // Tells what is left of 5 goods after an order to collect them. A result of 5 or more means
    // that nothing was taken.
    const auto stored = [&] {
        stock(5);
        contexts->input->CreateEntity()->AddCollectInputCommand(GridEntityExt::GetCellPosition(hut));
        realm->PlayFrames(1);
        return hut.resourceTable().Amount[product];
    };
    hut.isResourceProducerAutoStart(false);
    // The hut must start without the boost of a village, so that the first round can show the
    // normal case.
    CellStateTools::RemoveCellStateFlags(hut, CellStates::AffectedByVillage);
    realm->Castle().resourceTable().Amount.Clear();  // there is room
    for (const bool isBoosted : {false, true}) {
        // Moving the hut is what makes the difference in the second round. It is not moved back,
        // so the round without the boost has to come first.
        if (isBoosted) hut.ReplaceGridPosition(HexCoord{3, 3});
        stock(5);
        for (const int page : {0, 1}) EXPECT_EQ(canCollect(page), !isBoosted) << page;
        EXPECT_EQ(stored() >= 5, isBoosted);
    }
}

TEST_F(PanelPages, ShowThatACycleIsTooShortToBeSeen) {
    GameEntity& hut = Of(BuildingType::Foodgatherer);
    Open();
    Select(hut);
    // The two times lie on either side of the limit: 0.35 seconds still count as too short, 0.36
    // do not.
    for (const auto& [seconds, isFast] : {std::pair(0.35f, true), {0.36f, false}}) {
        hut.resourceProducer().CycleTime = seconds;
        engine::RunFrame();
        EXPECT_EQ(Part(panel, "cycle")->Find("fast")->IsActiveSelf(), isFast) << seconds;
    }
}

/// What is missing of a price comes in at the rates that the counters show, and not sooner.
TEST_F(PanelPages, TellWhenAnUpgradeCanBePaid) {
    contexts->viewModel->isSelectedGridCellBuildInfoRequired(true);
    contexts->viewModel->ReplaceGameUiMode(GameUiMode_Mode::Upgrade);
    ResourceList rates;
    // A copy is needed because the next step changes the list in place, and the counters must keep
    // their own values.
    rates.CopyFrom(contexts->resourceCollectors->totalTransportByType().Current);
    ResourceTools::SummarizeVirtualInPlace(rates);
    // Empties all global stores and puts the income of that time into the castle alone, so the
    // castle holds all there is to pay with. A rate of 3 gives 297 after 99 seconds.
    const auto stockAfter = [&](double seconds) {
        for (GameEntity* store : contexts->game->GetGroup(GameMatcher::GlobalResourceProvider)->GetEntities()) {
            store->resourceTable().Amount.Clear();
            if (GridEntityExt::IsCastle(store)) {
                for (const auto& [type, rate] : rates) store->resourceTable().Amount.SetResource(type, rate * seconds);
            }
            store->ReplaceResourceTable(store->resourceTable());
        }
    };
    int promises = 0;
    for (const GameEntity* building : Buildings()) {
        // With empty stores the time found below covers the whole price and not just a missing
        // rest.
        stockAfter(0);
        contexts->input->ReplaceSelectedGridCell(GridEntityExt::GetCellPosition(*building));
        realm->PlayFrames(3);
        const ViewModelEntity* model =
            contexts->viewModel->GetGroup(ViewModelMatcher::SelectedGridCellBuildInfo)->GetSingleEntity();
        ASSERT_TRUE(model) << ToString(building->building().Data);
        const SelectedGridCellBuildInfo& info = model->selectedGridCellBuildInfo();
        // Written this way the test also skips a time that is not a number. Such buildings promise
        // nothing that could be checked.
        if (!(info.Eta > 0)) continue;
        ++promises;
        // Price and time are copied before the stock changes, since the model may be worked out
        // anew from it.
        const ResourceList cost = info.BuildCost.Copy();
        const double seconds = info.Eta;
        stockAfter(seconds * 0.99);
        EXPECT_FALSE(EconomyUtils::CanPayFromGlobal(*contexts->game, cost)) << ToString(info.Type);
        // The margin above the promised time is much smaller than the one below and only makes up
        // for rounding. For a price of 300 at a rate of 3 the time is 100 seconds: 99 bring 297,
        // too little, and 100.01 bring 300.03.
        stockAfter(seconds * 1.0001);
        EXPECT_TRUE(EconomyUtils::CanPayFromGlobal(*contexts->game, cost)) << ToString(info.Type);
    }
    // Buildings without a time are skipped, so this keeps the test from passing on a handful of
    // cases.
    EXPECT_GT(promises, 20);
}

TEST_F(PanelPages, AllocateNothingWhileNothingChanges) {
    Open();
    for (const GameEntity* building : Buildings()) {
        using enum BuildingType;
        const BuildingType type = building->building().Data;
        if (type != Bakery && type != FoodStore && type != University && type != VillageCenter) continue;
        Select(*building);
        // The selection may allocate while the panel fills. These frames let it come to rest
        // before a single one is measured.
        for (int i = 0; i < 30; ++i) engine::RunFrame();
        EXPECT_LE(CountAllocations([] { engine::RunFrame(); }), 0) << ToString(building->building().Data);
    }
}

/// Boosters from the stash add up, and a building that a boost names twice has it twice.
TEST_F(PanelPages, CountBoostsAsTheEconomyDoes) {
    GameEntity& castle = realm->Castle();
    // An empty list of buildings means that the boost is not limited to certain ones.
    const auto boost = [&](const char* id, double multiplier, std::vector<BuildingType> buildings) {
        GameEntity* entity = contexts->game->CreateEntity();
        entity->AddBoostId(id);
        entity->AddCartCapacityBoost(multiplier, std::move(buildings), ResourceType::Count);
        entity->isGlobalBoost(true);
        entity->isBoostActive(true);
    };
    using BoostFactors::Kind;
    boost("Tb1", 2, {});
    boost("Tb2", 3, {});
    boost("Iap_x", 3, {BuildingType::Castle, BuildingType::Castle});
    // The two boosters are added, 2 + 3 = 5, and not multiplied to 6.
    EXPECT_EQ(BoostFactors::OfTransport(*contexts, castle, Kind::Boosters), 5);
    // The castle is named twice, so the factor of 3 works twice: 3 * 3 = 9.
    EXPECT_EQ(BoostFactors::OfTransport(*contexts, castle, Kind::Doubler), 9);
    boost("Tb3", 4, {BuildingType::Castle});
    // A booster that is limited to buildings is reported and left out, so the sum is still 5 and
    // not 9.
    EXPECT_EQ(BoostFactors::OfTransport(*contexts, castle, Kind::Boosters), 5);
    EXPECT_THAT(errors, testing::ElementsAre(HasSubstr("Booster cant have building filter")));
    // The expected error is removed, so that it is not taken for an unexpected one later.
    errors.clear();
}

TEST_F(PanelPages, CountCartsOnTheirWay) {
    const HexCoord first(1, 0), second(0, 1);
    const auto countAt = [&](HexCoord cell) {
        // A cell that no cart is heading for may have no entry, which counts as zero.
        return contexts->resourceCollectors->incomingResourceCollectors().IncomingScheduled.ValueOr(cell, 0);
    };
    // Carts of the kingdom may already be under way to these cells, so only the difference to the
    // start is compared.
    const int before = countAt(first), beforeSecond = countAt(second);
    GameEntity* cart = contexts->game->CreateEntity();
    cart->ReplaceResourceCollector(cart->CreateResourceCollector());
    const auto sendTo = [&](HexCoord cell) {
        GridMoverDestination& order = cart->CreateGridMoverDestination();
        order.Destination = cell;
        cart->ReplaceGridMoverDestination(order);
        realm->PlayFrames(1);
    };
    sendTo(first);
    EXPECT_EQ(countAt(first), before + 1);
    // The same cart gets a new order. It must leave the count of the first cell as it enters that
    // of the second, or it would be counted twice.
    sendTo(second);
    EXPECT_EQ(countAt(first), before);
    EXPECT_EQ(countAt(second), beforeSecond + 1);
    // A cart that is gone arrives nowhere, so its place in the count must be given back too.
    contexts->game->DestroyEntity(cart);
    realm->PlayFrames(1);
    EXPECT_EQ(countAt(second), beforeSecond);
}

TEST_F(PanelPages, LinkABuildingToAllOthersAndMarkThoseThatItExchangesGoodsWith) {
    GameEntity& bakery = Of(BuildingType::Bakery);
    contexts->input->ReplaceSelectedGridCell(GridEntityExt::GetCellPosition(bakery));
    contexts->viewModel->ReplaceGameUiMode(GameUiMode_Mode::Link);
    realm->PlayFrames(1);
    // Both names refer to sets inside the view model, so they may be used only until the mode
    // changes at the end.
    const auto& [all, linked] = contexts->viewModel->selectedGridCellResourceLinkInfo();
    const auto isLinked = [&](const auto& link, const EconomyNetwork& network) {
        // A link knows its other end only by its index in the list of the network, so node and
        // network must belong to the same solution.
        GameEntity* other = network.Buildings.at(static_cast<size_t>(link.Building)).Entity.Get();
        return linked.contains(EntityRef<GameEntity>(other));
    };
    const EconomyNetwork& network = contexts->resourceCollectors->resourceTransportEconomyResult().Data->WithoutBacklog;
    const EconomyNetworkNode& node = *EconomyNetworkNodeExtension::GetNode(bakery, *contexts);
    // Checks one direction only: a link that carries goods must be marked, while one that carries
    // none may be marked or not.
    for (const SourceLink& link : node.Sources) EXPECT_TRUE(!(link.Amount > 0) || isLinked(link, network));
    for (const SinkLink& link : node.Sinks) EXPECT_TRUE(!(link.Amount > 0) || isLinked(link, network));
    EXPECT_GT(linked.size(), 1);
    for (GameEntity* building : Buildings()) {
        const EntityRef<GameEntity> other(building);
        // The bakery itself is the one building that must be missing, as it is not linked to
        // itself.
        EXPECT_EQ(all.contains(other), building != &bakery) << ToString(building->building().Data);
        EXPECT_TRUE(all.contains(other) || !linked.contains(other));
    }
    // If everything were marked, the checks above would still pass; this one demands a real
    // choice.
    EXPECT_LT(linked.size(), all.size());
    contexts->viewModel->ReplaceGameUiMode(GameUiMode_Mode::Normal);
    // No frame is played in between: leaving the link mode must drop the info at once.
    EXPECT_FALSE(contexts->viewModel->hasSelectedGridCellResourceLinkInfo());
}

}  // namespace
}  // namespace game
