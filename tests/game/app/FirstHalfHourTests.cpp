#include <cmath>
#include <map>
#include <sstream>

#include "engine/input/InputScript.h"
#include "game/content/BalanceTools.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/Text.h"
#include "game/rules/devtools/Kingdom.h"
#include "game/rules/prestige/RunPrestige.h"
#include "game/widgets/UiController.h"
#include "tests/game/Realm.h"
#include "tests/game/app/WholeGame.h"

namespace game {
namespace {

/// The designers' own numbers, without the game's formulas.
class Tables {
public:
    Tables() {
        for (const auto& row : Read("assets/balance/first-costs.csv"))
            firstPrices_[{row.at("kind"), std::stoi(row.at("existing"))}] =
                row.at("Food").empty() ? 0 : std::stod(row.at("Food"));
        for (const auto& row : Read("assets/balance/research.csv"))
            if (row.at("type") == "TileUnlock") freeLand_[row.at("terrain")] = std::stoi(row.at("amount_unlock"));
        for (const auto& row : Read("assets/balance/buildings.csv")) {
            if (!row.at("per_second").empty()) rates_[row.at("kind")] = std::stod(row.at("per_second"));
            prices_[{row.at("kind"), row.at("cost")}].push_back(
                {std::stoi(row.at("start_level")), std::stod(row.at("base_cost")), std::stod(row.at("amount_power")),
                 std::stod(row.at("levelup_power"))});
        }
    }

    /// Of a new building, with so many there already.
    double PriceOfNew(const std::string& kind, const std::string& good, int existing) const {
        const auto first = firstPrices_.find({kind, existing});
        if (first != firstPrices_.end()) return good == "Food" ? first->second : 0;
        const auto curve = prices_.find({kind, good});
        if (curve == prices_.end() || curve->second.front().start > 1) return 0;
        return curve->second.front().base * std::pow(curve->second.front().forEach, existing);
    }
    double PriceOfLevel(const std::string& kind, const std::string& good, int level) const {
        const auto curve = prices_.find({kind, good});
        if (curve == prices_.end()) return 0;
        const Segment* now = nullptr;
        for (const Segment& segment : curve->second)
            if (segment.start <= level) now = &segment;
        const bool isMilestone = kind != "Castle" && (level == 10 || level == 25 || level == 50);
        return now ? now->base * std::pow(now->growth, level + 1 - curve->second.front().start) *
                         (isMilestone ? 5.4 : 1)
                   : 0;
    }
    /// Tiles of a terrain that cost nothing.
    int FreeLand(const std::string& terrain) const { return freeLand_.at(terrain); }
    double Rate(const std::string& kind, int level) const {
        return rates_.at(kind) * level * std::pow(2, (level >= 10) + (level >= 25) + (level >= 50));
    }

private:
    struct Segment {
        int start;
        double base, forEach, growth;
    };
    /// Each row by the names of the columns.
    static std::vector<std::map<std::string, std::string>> Read(const std::string& file) {
        std::istringstream text(engine::Files::Read(file).value());
        std::vector<std::map<std::string, std::string>> rows;
        std::string columns;
        std::getline(text, columns);
        for (std::string line; std::getline(text, line);) {
            std::istringstream names(columns), cells(line);
            rows.emplace_back();
            for (std::string name; std::getline(names, name, ',');) std::getline(cells, rows.back()[name], ',');
        }
        return rows;
    }
    std::map<std::pair<std::string, int>, double> firstPrices_;
    std::map<std::pair<std::string, std::string>, std::vector<Segment>> prices_;
    std::map<std::string, double> rates_;
    std::map<std::string, int> freeLand_;
};

/// What was asked for something, and what has left the stores for it.
struct Purchase {
    HexCoord place;
    std::string kind;
    TerrainType terrain;
    int level, existing;  // of the kind; of land, tiles with that terrain
    ResourceList price, paid;
    bool isAutomation;
};

class Ledger {
public:
    explicit Ledger(Contexts& contexts) : game_(*contexts.game) {
        listening_[0] =
            game_.GetGroup(GameMatcher::Construction)->OnEntityAdded.Subscribe([this](GameEntity& cell, auto&&...) {
                Enter(cell);
            });
        listening_[1] = contexts.gameEvents->GetGroup(GameEventsMatcher::ResourceTransferEvent)
                            ->OnEntityAdded.Subscribe([this](GameEventsEntity& event, auto&&...) {
                                const ResourceTransferEvent& way = event.resourceTransferEvent();
                                if (!event.hasResourceSpentEvent()) return;
                                ResourceList& paid = Last(way.Destination)->paid;
                                paid.SetResource(way.Type, paid[way.Type] + way.Amount);
                            });
    }
    std::vector<Purchase> purchases;

private:
    void Enter(const GameEntity& cell) {
        const Construction& work = cell.construction();
        const HexCoord place = GridEntityExt::GetCellPosition(cell);
        const Purchase* last = Last(place);
        const bool isKnown = last && last->kind == ToString(work.Type) && last->level == work.Level &&
                             last->isAutomation == work.TurnOnAutomation;
        if (isKnown) return;  // a part of it was paid
        int existing = 0;
        for (const GameEntity* other : game_.GetGroup(GameMatcher::PlayerOwned)->GetEntities()) {
            existing += work.Type == BuildingType::Settlement ? other->terrain().Type == cell.terrain().Type
                                                              : GridEntityExt::GetBuildingType(other) == work.Type;
        }
        purchases.push_back({place, ToString(work.Type), cell.terrain().Type, work.Level, existing,
                             work.ResourcesNeeded.Copy(), ResourceTools::CreateResourceList(), work.TurnOnAutomation});
    }
    Purchase* Last(HexCoord place) {
        for (size_t i = purchases.size(); i-- > 0;)
            if (purchases[i].place == place) return &purchases[i];
        return nullptr;
    }

    GameContext& game_;
    std::array<engine::Subscription, 2> listening_;
};

class PlayedByTaps : public WholeGame {
protected:
    PlayedByTaps() : WholeGame("first-half-hour") {
        Kingdom::Wanted().tiles = 0;  // behind the tutorial
        Begin();
    }
    ~PlayedByTaps() override { Kingdom::Wanted() = {}; }
    static void Play(const std::string& file, const std::function<void()>& eachFrame = [] {}) {
        engine::InputScript script(engine::Files::Read(file).value());
        while (!script.IsDone()) {
            eachFrame();
            script.Step(1.0f / 60);
            engine::RunFrame(1.0 / 60);
        }
        ASSERT_EQ(script.Problem(), "");
    }
    const NoExceptions noExceptions;
};

TEST_F(PlayedByTaps, InTheFirstHalfHourPricesAndRatesAreThoseOfTheTables) {
    const double begin = engine::Clock::Main().RealTimeSinceStart();
    Contexts& contexts = Contexts::sharedInstance();
    Ledger ledger(contexts);
    Play("tests/scripts/first-half-hour.txt");
    EXPECT_GE(engine::Clock::Main().RealTimeSinceStart() - begin, 1800);

    const Tables tables;
    int boughtLand = 0;
    std::string bought;
    for (const Purchase& one : ledger.purchases) {
        if (one.isAutomation) continue;
        bought += one.kind + " " + std::to_string(one.level) + ", ";
        const bool isLand = one.kind == "Settlement";
        const bool isGift = isLand && one.existing < tables.FreeLand(ToString(one.terrain));
        const int existing = isLand && !isGift ? boughtLand++ : one.existing;
        for (const ResourceType good : {ResourceType::Food, ResourceType::Wood, ResourceType::Science}) {
            const double price = isGift          ? 0
                                 : one.level > 1 ? tables.PriceOfLevel(one.kind, ToString(good), one.level)
                                                 : tables.PriceOfNew(one.kind, ToString(good), existing);
            EXPECT_NEAR(one.price[good], price, price * 1e-5) << bought << ToString(good);
            EXPECT_NEAR(one.paid[good], price, price * 1e-5 + 0.01) << bought << ToString(good);
        }
    }
    EXPECT_EQ(bought,
              "Settlement 1, Foodgatherer 1, Foodgatherer 2, Settlement 1, FoodStore 1, Settlement 1, Foodgatherer 1, "
              "FoodStore 1, Castle 2, Castle 3, Settlement 1, ");

    const auto producers = contexts.game->GetGroup(GameMatcher::ResourceProducer)->GetEntities();
    EXPECT_GT(producers.size(), 0);
    for (const GameEntity* cell : producers) {
        const std::string kind = ToString(cell->building().Data);
        const double rate = tables.Rate(kind, cell->level().Data);
        EXPECT_NEAR(cell->resourceProducer().AmountPerSecond.Sum(), rate, rate * 1e-5) << kind;
    }
}

/// "DailyReward 40, ConsumeItem Lc.Green.1, "
std::string StoryOf(GameMetaStateContext& meta) {
    std::map<int, std::string> entries;
    for (const GameMetaStateEntity* entry : meta.GetGroup(GameMetaStateMatcher::Tx)->GetEntities()) {
        std::string& text = entries[entry->tx().Id] = ToString(entry->tx().Type);
        if (entry->hasGemDelta()) text += Format(" {0}", entry->gemDelta().Value);
        if (!entry->hasTxItemsConsumed()) continue;
        for (const int id : entry->txItemsConsumed().Ids)
            text += " " + meta.GetEntityWithItemId(id)->txProductId().Data;
    }
    std::string story;
    for (const auto& [id, text] : entries) story += text + ", ";
    return story;
}

TEST_F(PlayedByTaps, OnTheSecondDayGiftsAreUsedOnceAndGemsPayForOneChest) {
    Play("tests/scripts/second-day.txt");
    GameMetaStateContext& meta = *Contexts::sharedInstance().gameMetaState;
    EXPECT_EQ(StoryOf(meta),
              "DailyReward 40, ConsumeItem Lc.Green.1, ConsumeItem Tb.Prd.All.1, ConsumeItem Cof.Food.1, "
              "Gem2Item -40, ConsumeItem Lc.Green.1, DailyReward 5, ");
    EXPECT_EQ(Contexts::sharedInstance().viewModel->gemTotal().Value, 5);
}

TEST_F(PlayedByTaps, AResetAddsWhatTheRunIsWorthToThePrestige) {
    Contexts& contexts = Contexts::sharedInstance();
    Kingdom::Found(contexts, 40);
    for (int i = 0; i < 120; ++i) engine::RunFrame(1.0 / 60);
    const double before = contexts.gameMetaState->prestige().Value;
    engine::InputScript::SetShow([](std::string_view view) { return UiController::Instance()->ShowByName(view); });
    double worth = 0;
    Play("tests/scripts/reset.txt", [&] {
        if (contexts.gameMetaState->prestige().Value == before)
            worth = BalanceTools::ComputePrestigeGainedOnReset(contexts).Total;
    });
    EXPECT_GT(worth, 0);
    EXPECT_NEAR(contexts.gameMetaState->prestige().Value - before, worth, 0.01 * worth);
}

}  // namespace
}  // namespace game
