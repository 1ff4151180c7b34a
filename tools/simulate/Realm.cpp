#include "tools/simulate/Realm.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <limits>
#include <stdexcept>

#include "game/content/Advancement.h"
#include "game/content/Automation.h"
#include "game/content/BalanceTools.h"
#include "game/content/BuildingCosts.h"
#include "game/content/CastleUnlocks.h"
#include "game/content/LevelTierBoosts.h"
#include "game/content/Prestige.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/quests/GuideQuests.h"
#include "game/rules/research/TechStateTools.h"

namespace simulate {

using namespace game;
using enum BuildingType;

namespace {

constexpr double kNever = std::numeric_limits<double>::infinity();

constexpr BuildingType kStores[] = {FoodStore, Stockpile, Library};

/// How much of the land around a realm is of each terrain.
double ShareOf(TerrainType terrain) {
    switch (terrain) {
        case TerrainType::Grassland:
            return 0.45;
        case TerrainType::Forest:
            return 0.25;
        case TerrainType::Water:
        case TerrainType::Mountain:
            return 0.12;
        default:
            return 0.1;
    }
}

const TechtreeEntry* FindTech(const std::string& id) { return BalanceTools::Data().Techtree.Data.Find(id); }

std::string FindTechId(const auto& fits) {
    for (const auto& [id, tech] : BalanceTools::Data().Techtree.Data)
        if (fits(tech)) return id;
    return {};
}
std::string TechOf(BuildingType kind) {
    return FindTechId(
        [&](const TechtreeEntry& tech) { return tech.Building == kind && tech.Type != TechType::Adjacency; });
}
std::string NeighboursOf(BuildingType kind) {
    return FindTechId(
        [&](const TechtreeEntry& tech) { return tech.Building == kind && tech.Type == TechType::Adjacency; });
}
std::string TechOf(TerrainType terrain) {
    return FindTechId(
        [&](const TechtreeEntry& tech) { return tech.Terrain == terrain && tech.Type == TechType::TileUnlock; });
}

}  // namespace

std::string ShowTime(double seconds) {
    char text[32];
    if (seconds < 60) {
        std::snprintf(text, sizeof text, "%.0f s", seconds);
    } else if (seconds < 3600) {
        std::snprintf(text, sizeof text, "%.0f min", std::floor(seconds / 60));
    } else if (seconds < 2 * kDay) {
        std::snprintf(text, sizeof text, "%.1f h", seconds / 3600);
    } else {
        std::snprintf(text, sizeof text, "%.1f days", seconds / kDay);
    }
    return text;
}

std::string ShowAmount(double amount) {
    char text[32];
    std::snprintf(text, sizeof text, amount < 1e5 ? "%.0f" : "%.1e", amount);
    return text;
}

Realm::Realm() {
    techs_ = {{"Tech.Castle", 1}, {"Tech.GrasslandSettlement", 1}, {"Tech.Foodgatherer", 1}};
    BeginRun();
}

void Realm::BeginRun() {
    BalanceTools::SetSettlementCostScale(map);
    started = clock;
    bestPace_ = 0;
    castle = 1;
    buildings.clear();
    manual.clear();
    unfetched.clear();
    used = {{TerrainType::Grassland, 1}};
    empty.clear();
    ResourceList start;
    BalanceTools::SetStartResources(start);
    stock = ToAmounts(start);
    collected = {};
    goals_.clear();
    villages_.BeginRun(map, prestige);
    Refresh();
}

void Realm::Note(const std::string& text) {
    if (seen_.insert(text).second) events.push_back({clock, played, text});
}

int Realm::Level(const std::string& tech) const {
    const auto found = techs_.find(tech);
    return found == techs_.end() ? 0 : found->second;
}

double Realm::Boost(BuildingType kind) const {
    const auto& levels = BalanceTools::Data().TechtreeBasicUpgradeData.Data;
    const auto level = static_cast<size_t>(std::max(Level(TechOf(kind)), 1));
    double boost = BalanceTools::ComputePrestigeProductionBoost(prestige) * levels[level].Multiplier;
    if (resets > 0) boost *= 1.1 + 0.8 * map;
    boost *= villages_.Boost(kind, castle, Lands());
    const int neighbours = Level(NeighboursOf(kind));
    const auto built = buildings.find(kind);
    const double count = built == buildings.end() ? 0 : static_cast<double>(built->second.size());
    if (neighbours > 0 && count > 1) {
        boost *= std::min(count - 1, 2.0) * BalanceTools::GetAdjacencyBoostMultiplier(neighbours);
    }
    return boost;
}

void Realm::Refresh() {
    boosts_.clear();
    output_.clear();
    carts_ = {};
    Amounts made{}, waiting{};
    for (const auto& [type, levels] : buildings) {
        const Kind& kind = GetKind(type);
        boosts_[type] = Boost(type);
        const auto byHand = manual.find(type), alone = unfetched.find(type);
        for (size_t i = byHand == manual.end() ? 0 : static_cast<size_t>(byHand->second); i < levels.size(); ++i) {
            const double output = kind.output[static_cast<size_t>(levels[i])];
            output_[type] += output;
            const double worth = output * boosts_[type] * kind.value;
            made[kind.category] += worth;
            if (alone != unfetched.end() && i < static_cast<size_t>(alone->second)) waiting[kind.category] += worth;
        }
        if (!kind.isStore) continue;
        for (const int level : levels)
            carts_[kind.category] += kind.capacity[static_cast<size_t>(level)] * boosts_[type];
    }
    intake = 0;
    const auto universities = buildings.find(University);
    if (isResearching && universities != buildings.end()) {
        const auto& perLevel = BalanceTools::Data().UniIntake;
        for (const int level : universities->second)
            intake += perLevel[static_cast<size_t>(level - 1)] * boosts_[University];
    }
    for (size_t category = 0; category < 3; ++category) {
        income[category] = Flow(category);
        fetched_[category] = made[category] > 0 ? 1 - waiting[category] / made[category] : 1;
    }

    // Behind the last castle level only the next reset counts: all goods, and the land that food buys.
    if (castle >= FindTech("Tech.Castle")->LevelUnlock.back()) {
        weight = {1, 0.5, 0.5};
        return;
    }
    // What the next castle level waits for counts most; food always buys land.
    const Amounts price = GetKind(Castle).UpgradeCost(castle, 1);
    Amounts seconds;
    for (size_t i = 0; i < 3; ++i) seconds[i] = price[i] / (income[i] + stock[i] / 3600 + 1e-6);
    const double sum = seconds[0] + seconds[1] + seconds[2];
    for (size_t i = 0; i < 3; ++i) weight[i] = std::max(i == 0 ? 0.5 : 0.05, sum > 0 ? seconds[i] / sum : 0);
}

double Realm::Flow(size_t category, BuildingType changed, double output, double carts) const {
    std::map<ResourceType, double> goods;
    for (const Kind& kind : Kinds()) {
        if (kind.product == ResourceType::Count || kind.category != category) continue;
        const auto present = output_.find(kind.type);
        double made = (present == output_.end() ? 0 : present->second) + (kind.type == changed ? output : 0);
        if (made <= 0) continue;
        const auto boost = boosts_.find(kind.type);
        made *= boost == boosts_.end() ? Boost(kind.type) : boost->second;
        double share = 1;
        for (const auto& [input, need] : kind.inputs) share = std::min(share, goods[input] / (need * made));
        made *= share;
        for (const auto& [input, need] : kind.inputs) goods[input] -= need * made;
        goods[kind.product] += made;
    }
    double room = carts_[category] + carts;
    if (room == 0) room = kNever;  // without a store the player collects by hand
    if (category == 2) room += intake;

    std::vector<std::pair<double, double>> byValue;
    for (const auto& [product, amount] : goods)
        byValue.emplace_back(ResourceTools::Categories().ValueOf(product), amount);
    std::ranges::sort(byValue, std::greater());
    double worth = 0;
    for (const auto& [value, amount] : byValue) {
        const double moved = std::min(amount, room);
        worth += moved * value;
        room -= moved;
    }
    return worth;
}

/// What a player gets who presses the button of the best manual producer: a cycle in four seconds.
std::pair<double, size_t> Realm::Tapping() const {
    std::pair<double, size_t> best{0, 0};
    for (const auto& [type, count] : manual) {
        if (count == 0) continue;
        const Kind& kind = GetKind(type);
        const auto level = static_cast<size_t>(buildings.at(type).front());
        const double worth =
            kind.output[level] * boosts_.at(type) * kind.value * std::max(kind.cycle[level], 0.35f) / 4;
        best = std::max(best, {worth, kind.category});
    }
    return best;
}

void Realm::Wait(double seconds, bool isPlaying) {
    const auto [taps, tapped] = isPlaying ? Tapping() : std::pair<double, size_t>{0, 0};
    Amounts gains;
    for (size_t i = 0; i < 3; ++i) {
        double gain = (income[i] + (taps > 0 && tapped == i ? taps : 0)) * seconds;
        if (!isPlaying) {  // what nobody fetches ends when the huts are full
            const double part = carts_[i] == 0 ? 0 : fetched_[i];
            gain = gain * part + std::min(gain, income[i] * 45) * (1 - part);
        }
        gains[i] = gain;
    }
    villages_.Deliver(clock, seconds, Lands(), gains);
    for (size_t i = 0; i < 3; ++i) {
        double gain = gains[i];
        collected[i] += gain;
        if (i == 2 && isResearching) {
            // A cartload is worth a few science; a quarter is kept for buildings and the castle.
            const double share = std::min(gain * 0.75, intake * seconds * 4);
            paid_ += share;
            gain -= share;
        }
        stock[i] += gain;
    }
    clock += seconds;
    if (isPlaying) played += seconds;
    FinishResearch();
}

double Realm::ResearchCost(const std::string& tech) const {
    return BalanceTools::GetResearchCost(tech, std::max(Level(tech) + 1, 1))[ResourceType::Science];
}

void Realm::FinishResearch() {
    while (isResearching && paid_ >= ResearchCost(research_)) {
        paid_ -= ResearchCost(research_);
        const int level = ++techs_[research_];
        if (level == 1) Note("research " + research_.substr(5));
        ChooseResearch();
        Refresh();
    }
}

/// The cheapest one that is open; something new counts three times as much as one more level.
void Realm::ChooseResearch() {
    isResearching = false;
    if (!buildings.contains(University)) return;
    double best = kNever;
    for (const auto& [id, tech] : BalanceTools::Data().Techtree.Data) {
        const int level = Level(id);
        const bool isDone = level >= TechStateTools::GetMaxLevel(id);
        bool isOpen = castle >= CastleUnlocks::GetLevelForBuildingUnlock(tech.Building);
        for (size_t i = 0; i < tech.Prereq.size(); ++i) isOpen &= Level(tech.Prereq[i]) >= tech.PrereqLvl[i];
        if (isDone || !isOpen) continue;
        const double cost = ResearchCost(id) / (level == 0 ? 3 : 1);
        if (cost >= best) continue;
        best = cost;
        research_ = id;
        isResearching = true;
    }
}

int Realm::BoughtLands() const {
    int sum = 0;
    for (const auto& [terrain, count] : used) sum += count;
    return sum;
}
int Realm::Lands() const { return BoughtLands() + villages_.Tiles(); }

void Realm::VisitVillages() {
    if (!villages_.Visit(clock, prestige, BoughtLands(), Level("Tech.BridgeBuilding") > 0, income)) return;
    const size_t count = villages_.Won();
    if (count < 10 || count % 10 == 0) Note("village " + std::to_string(count));
    std::vector<BuildingType> kinds;
    for (const auto& [type, levels] : buildings) kinds.push_back(type);
    villages_.Deploy(FindTech("Tech.Castle")->AmountUnlock[static_cast<size_t>(Level("Tech.Castle") - 1)], kinds);
    Refresh();
}

void Realm::TakeGift() {
    const auto& gifts = BalanceTools::Data().DailyRewardData;
    if (gifts_ >= gifts.size()) return;  // the list begins again
    const DailyRewardEntry& gift = gifts[gifts_++];
    if (gift.Boosts + gift.GreenChests + gift.BlueChests > 0) Note("gift of day " + std::to_string(gifts_));
}

int Realm::FreeTiles(TerrainType terrain) const {
    const std::string id = TechOf(terrain);
    const int level = Level(id);
    return level > 0 ? FindTech(id)->AmountUnlock[static_cast<size_t>(level - 1)] : 0;
}

Amounts Realm::ClaimCost(TerrainType terrain) const {
    const auto found = used.find(terrain);
    if (found == used.end() || found->second < FreeTiles(terrain)) {
        if (FreeTiles(terrain) > 0) return {};
    }
    int free = 0;
    for (const auto& [land, count] : used) free += std::min(FreeTiles(land), count);
    const int existing = BoughtLands() + BalanceTools::Data().GetMap(map)->Start - free;
    return ToAmounts(BalanceTools::CoreBuildCost(Settlement, existing));
}

bool Realm::CanClaim(TerrainType terrain) const {
    const bool isKnown = Level(TechOf(terrain)) > 0 && castle >= CastleUnlocks::GetLevelForTerrainUnlock(terrain);
    const auto found = used.find(terrain);
    return isKnown && (found == used.end() ? 0 : found->second) < 2 + ShareOf(terrain) * (BoughtLands() + 8);
}

int Realm::CastleCap() const {
    if (prestige < BalanceTools::MinPrestigeForCastleLevel10()) return 9;
    return FindTech("Tech.Castle")->LevelUnlock[static_cast<size_t>(Level("Tech.Castle") - 1)];
}

bool Realm::IsUnlocked(BuildingType kind) const {
    const int level = CastleUnlocks::GetLevelForBuildingUnlock(kind);
    return level > 0 ? castle >= level : kind == Foodgatherer || Level(TechOf(kind)) > 0;
}

void Realm::RaiseCastle() {
    ++castle;
    Note("castle " + std::to_string(castle));
    for (const CastleUnlocks::Unlock& unlock : CastleUnlocks::Unlocks()) {
        if (unlock.Level != castle) continue;
        const bool isTerrain = unlock.What == CastleUnlocks::Unlock::Kind::Terrain;
        const bool isBuilding = unlock.What == CastleUnlocks::Unlock::Kind::Building;
        if (isTerrain || isBuilding) techs_.emplace(isTerrain ? TechOf(unlock.Terrain) : TechOf(unlock.Building), 1);
    }
}

void Realm::Build(BuildingType type) {
    const Kind& kind = GetKind(type);
    std::vector<int>& levels = buildings[type];
    levels.insert(levels.begin(), 1);
    constexpr double kPrestigeForAutomation = 250;
    if (kind.product != ResourceType::Count && kind.inputs.empty() && prestige < kPrestigeForAutomation) {
        ++manual[type];
        ++unfetched[type];
    }
    Note("building " + ToString(type));
    if (type == University) ChooseResearch();
}

void Realm::GiveUp(BuildingType type) {
    std::vector<int>& levels = buildings[type];
    levels.erase(levels.begin());
    for (auto* waiting : {&manual, &unfetched}) {
        const auto count = waiting->find(type);
        if (count != waiting->end()) count->second = std::min(count->second, static_cast<int>(levels.size()));
    }
}

void Realm::Upgrade(BuildingType type, int levels) {
    std::vector<int>& all = buildings[type];
    const int before = all.front(), after = before + levels;
    all.erase(all.begin());
    all.insert(std::ranges::upper_bound(all, after), after);
    using LevelTierBoosts::GetNumberOfLevelTierBoosts;
    const bool isShown = type == Foodgatherer || type == FoodStore || type == Woodcutter || type == Stockpile;
    if (isShown && GetNumberOfLevelTierBoosts(type, after) > GetNumberOfLevelTierBoosts(type, before)) {
        Note(ToString(type) + " " + std::to_string(LevelTierBoosts::GetLastLevelTierBoostLevel(type, after)) +
             ": doubled");
    }
}

void Realm::MeetGoals() {
    static const std::vector<Goal> goals = AllGoals(true);
    if (prestige > kMostPrestigeWithGoals) return;
    for (const Goal& goal : goals) {
        const bool isThere = goal.when == Goal::InEveryRun || (goal.when == Goal::InTheFirstRun && resets == 0);
        if (!isThere || !IsMet(goal) || !goals_.insert(goal.id).second) continue;
        const auto category = static_cast<size_t>(ResourceTools::GetCategory(goal.reward.T));
        stock[category] += goal.reward.V;
        collected[category] += goal.reward.V;
    }
}

bool Realm::IsMet(const Goal& goal) const {
    switch (goal.what) {
        case Goal::Unlock:
            return false;  // earns nothing
        case Goal::OwnFourth:
            return Lands() >= 4;
        case Goal::OwnForest:
            return used.contains(TerrainType::Forest);
        case Goal::Build:
        case Goal::Automate:
            break;
    }
    if (goal.kind == Castle) return castle >= goal.level;
    const auto built = buildings.find(goal.kind);
    return built != buildings.end() &&
           std::ranges::count_if(built->second, [&](int level) { return level >= goal.level; }) >= goal.count;
}

double Realm::ResetGain() const {
    const ResourceList amounts{
        {ResourceType::Food, collected[0]}, {ResourceType::Wood, collected[1]}, {ResourceType::Science, collected[2]}};
    return BalanceTools::Data().PrestigePerLand * Lands() * BalanceTools::ComputeTotalPrestigeLandFactor(map, Lands()) *
           BalanceTools::ComputeTotalPrestigeResourceFactor(amounts);
}

bool Realm::MaybeReset() {
    constexpr int kLeastLand = 10;
    const double gain = ResetGain(), ratio = (prestige + gain + 10) / (prestige + 10), run = clock - started;
    const double pace = std::log(ratio) / (run + 0.3 * kDay);
    bestPace_ = std::max(bestPace_, pace);
    const double wanted = resets == 0 ? 3 : run < 7 * kDay ? 2 : 1.5;
    if (Lands() < kLeastLand || ratio < wanted || pace > 0.97 * bestPace_) return false;

    prestige += gain;
    ++resets;
    std::string text = "reset " + std::to_string(resets) + " after " + ShowTime(run) + ": " + std::to_string(Lands()) +
                       " land, +" + ShowAmount(gain) + ", prestige " + ShowAmount(prestige);
    while (const MapCampaign::Entry* next = BalanceTools::Data().GetMap(map + 1)) {
        if (prestige < next->PrestigeGate) break;
        ++map;
        text += "; on to map " + std::to_string(map + 1);
    }
    Note(text);
    BeginRun();
    PlayOpening(30);
    ChooseResearch();
    return true;
}

void Realm::PlayOpening(double seconds) {
    const Kind& hut = GetKind(Foodgatherer);
    const double batch = hut.output[1] * hut.cycle[1];
    const double automation = ToAmounts(BalanceTools::BuildingProductionAutomationPrice(Foodgatherer))[0];
    double food = stock[0];
    const auto pay = [&](double price, const char* what) {
        if (food + 0.01 < price)
            throw std::runtime_error(std::string("the opening would strand the player at ") + what);
        food -= price;
    };
    pay(ToAmounts(BalanceTools::CoreBuildCost(Foodgatherer, 0))[0], "the first hut");
    food += 2 * batch;
    for (int level = 1; level < 4; ++level) {
        pay(hut.UpgradeCost(level, 1)[0], "the first hut's upgrades");
        food += (level + 1) * batch;
    }
    pay(automation, "the first automation");
    if (!BalanceTools::CoreBuildCost(FoodStore, 0).IsEmpty())
        throw std::runtime_error("the first food store must be free");

    used[TerrainType::Grassland] = 3;
    buildings[Foodgatherer] = {4};
    unfetched[Foodgatherer] = 1;
    stock[0] = food;
    Refresh();
    const double castlePrice = GetKind(Castle).UpgradeCost(1, 1)[0];
    seconds += std::max(0.0, castlePrice - food) / (hut.output[4] * Boost(Foodgatherer));
    clock += seconds;
    played += seconds;
    stock[0] = std::max(food, castlePrice) - castlePrice;
    Note("building Foodgatherer");
    RaiseCastle();
    Build(FoodStore);
    Refresh();
    MeetGoals();
}

}  // namespace simulate
