#include "tools/simulate/Player.h"

#include <algorithm>
#include <limits>

#include "game/content/Automation.h"
#include "game/content/BalanceTools.h"
#include "game/content/BuildingCosts.h"
#include "game/rules/building/GameRules.h"

namespace simulate {

using namespace game;
using enum BuildingType;

namespace {
constexpr double kNever = std::numeric_limits<double>::infinity();
}

int Player::Play(double seconds) {
    int count = 0;
    const double end = realm_.clock + seconds;
    double lookedAround = -kNever;
    while (realm_.clock < end) {
        if (realm_.clock - lookedAround > 300) {
            lookedAround = realm_.clock;
            realm_.VisitVillages();
            realm_.MaybeReset();
        }
        const double left = end - realm_.clock;
        FindOffers();
        std::erase_if(offers_, [&](const Offer& offer) { return SecondsUntil(offer.cost) >= 900; });
        std::ranges::stable_sort(offers_, std::greater(), &Offer::score);
        const double good = offers_.empty() ? 0 : offers_.front().score * (left > 60 ? 0.2 : 0.01);

        // While the player saves for the best thing that is close, only trifles are bought.
        const Offer* saving = nullptr;
        const Offer* bought = nullptr;
        double soonest = 60;
        for (const Offer& offer : offers_) {
            if (offer.score < good) break;
            const double wait = SecondsUntil(offer.cost);
            soonest = std::min(soonest, std::max(wait, 1.0));
            bool isTrifle = true;
            for (size_t i = 0; i < 3 && saving; ++i)
                isTrifle &= offer.cost[i] == 0 || saving->cost[i] == 0 || offer.cost[i] <= 0.05 * saving->cost[i];
            if (wait <= 0 && isTrifle) {
                bought = &offer;
                break;
            }
            if (!saving && wait < std::min(300.0, left)) saving = &offer;
        }
        if (bought) {
            Do(*bought);
            ++count;
            realm_.Wait(1.5, true);
        } else {
            realm_.Wait(std::clamp(std::min(soonest, left), 1.0, 30.0), true);
        }
    }
    return count;
}

double Player::SecondsUntil(const Amounts& cost) const {
    double worst = 0;
    for (size_t i = 0; i < 3; ++i) {
        if (cost[i] > realm_.stock[i]) worst = std::max(worst, (cost[i] - realm_.stock[i]) / realm_.income[i]);
    }
    return worst;
}

/// Of one category's income, weighed by how much hangs on it; a first source counts as a doubling.
double Player::Growth(size_t category, double flow) const {
    const double now = realm_.income[category];
    return realm_.weight[category] * (now > 0 ? (flow - now) / now : flow > 0 ? 1 : 0);
}

void Player::Add(double gain, const Amounts& full, Offer offer) {
    if (!(gain > 0)) return;
    double seconds = 1;  // savings count as ten minutes' worth
    for (size_t i = 0; i < 3; ++i) seconds += full[i] / (realm_.income[i] + realm_.stock[i] / 600 + 1e-9);
    offer.score = gain / seconds;
    offers_.push_back(offer);
}

void Player::FindOffers() {
    offers_.clear();
    if (realm_.castle < realm_.CastleCap()) {
        const Amounts cost = GetKind(Castle).UpgradeCost(realm_.castle, 1);
        Add(realm_.castle < 21 ? 3 : 0.2, cost, {0, cost, Act::Castle});
    }
    for (const auto& [type, levels] : realm_.buildings) OfferUpgrade(type, levels);
    for (const Kind& kind : Kinds()) OfferBuilding(kind);
    OfferLand();
}

/// Every tile counts for the next reset, also an empty one.
void Player::OfferLand() {
    for (const Kind& kind : Kinds()) {
        if (kind.type != Foodgatherer && kind.type != Woodcutter) continue;
        if (realm_.empty[kind.terrain] > 0 || !realm_.CanClaim(kind.terrain)) continue;
        const Amounts cost = realm_.ClaimCost(kind.terrain);
        Add(1.0 / realm_.Lands(), cost, {0, cost, Act::Claim, kind.type});
    }
}

void Player::OfferUpgrade(BuildingType type, const std::vector<int>& levels) {
    const Kind& kind = GetKind(type);
    const int level = levels.front();
    if (const auto waiting = realm_.manual.find(type); waiting != realm_.manual.end() && waiting->second > 0) {
        const Amounts cost = ToAmounts(BalanceTools::BuildingProductionAutomationPrice(type));
        const double flow = realm_.Flow(kind.category, type, kind.output[static_cast<size_t>(level)]);
        Add(Growth(kind.category, flow) + 0.05, cost, {0, cost, Act::Automate, type});
    }
    const auto alone = realm_.unfetched.find(type);
    const BuildingType store = std::array{FoodStore, Stockpile, Library}[kind.category];
    if (alone != realm_.unfetched.end() && alone->second > 0 && realm_.buildings.contains(store) &&
        BalanceTools::BuildingCollectionAutomationVisible(levels.back())) {
        const int fetched = static_cast<int>(levels.size()) - alone->second;
        const Amounts cost = ToAmounts(BalanceTools::BuildingCollectionAutomationCost(type, fetched));
        Add(realm_.weight[kind.category] / static_cast<double>(levels.size()) + 0.05, cost,
            {0, cost, Act::Fetch, type});
    }
    if (type == University) {
        const TechtreeEntry& tech = BalanceTools::Data().Techtree.Data.at("Tech.University");
        const int cap = tech.LevelUnlock[static_cast<size_t>(std::max(realm_.Level("Tech.University"), 1) - 1)];
        if (level >= cap) return;
        const Amounts cost = kind.UpgradeCost(level, 1);
        const bool isCrowded = realm_.isResearching && realm_.income[2] > 0.7 * realm_.intake;
        return Add(isCrowded ? 0.3 : 0.01, cost, {0, cost, Act::Upgrade, type, 1});
    }
    // As many levels as a twentieth of the savings pays.
    Amounts trifle = realm_.stock;
    for (double& amount : trifle) amount *= 0.05;
    const int count = std::clamp(kind.LevelsFor(level, trifle), 1, 100);
    const auto now = static_cast<size_t>(level), then = static_cast<size_t>(std::min(level + count, kTopLevel));
    const Amounts cost = kind.UpgradeCost(level, count);
    if (kind.product != ResourceType::Count) {
        const double flow = realm_.Flow(kind.category, type, kind.output[then] - kind.output[now]);
        Add(Growth(kind.category, flow), cost, {0, cost, Act::Upgrade, type, count});
    } else if (kind.isStore) {
        const double more = (kind.capacity[then] - kind.capacity[now]) * realm_.Boost(type);
        const double flow = realm_.Flow(kind.category, Count, 0, more);
        Add(Growth(kind.category, flow) + 1e-3, cost, {0, cost, Act::Upgrade, type, count});
    }
}

void Player::OfferBuilding(const Kind& kind) {
    const bool produces = kind.product != ResourceType::Count;
    if (!realm_.IsUnlocked(kind.type) || !(produces || kind.isStore || kind.type == University)) return;
    const auto built = realm_.buildings.find(kind.type);
    const int count = built == realm_.buildings.end() ? 0 : static_cast<int>(built->second.size());
    const bool needsRareLand = GameRules::RareResourceForBuilding(kind.type) != ResourceType::Count;
    if (needsRareLand && count > realm_.Lands() / 15) return;

    // The level to which ten minutes of income raise it.
    Amounts budget;
    for (size_t i = 0; i < 3; ++i) budget[i] = realm_.income[i] * 600 + realm_.stock[i] * 0.3;
    const int level = kind.type == University ? 1 : std::max(1, 1 + kind.LevelsFor(1, budget));
    double gain = 0;
    if (kind.type == University) {
        gain = count < 1 ? 0.5 : count < 3 ? 0.02 : 0;
    } else if (produces) {
        gain = Growth(kind.category, realm_.Flow(kind.category, kind.type, kind.output[static_cast<size_t>(level)]));
        if (kind.type == Foodgatherer && count < 3) gain += 0.5;  // the goals ask for three
    } else {
        const double carts = kind.capacity[static_cast<size_t>(level)] * realm_.Boost(kind.type);
        gain = Growth(kind.category, realm_.Flow(kind.category, Count, 0, carts)) + (count == 0 ? 0.5 : 0);
    }

    const Amounts cost = ToAmounts(BalanceTools::CoreBuildCost(kind.type, count));
    const Amounts full = cost + kind.UpgradeCost(1, level - 1);
    if (realm_.empty[kind.terrain] > 0) {
        Add(gain, full, {0, cost, Act::Build, kind.type});
    } else {
        if (realm_.CanClaim(kind.terrain)) {
            const Amounts claim = realm_.ClaimCost(kind.terrain);
            Add(gain + 1.0 / realm_.Lands(), full + claim, {0, claim, Act::Claim, kind.type});
        }
        if (produces || count == 0) OfferReplacement(kind, gain, cost, full);
    }
}

/// In the place of the weakest producer on such land, for which a first store may also give up other goods.
void Player::OfferReplacement(const Kind& kind, double gain, const Amounts& cost, const Amounts& full) {
    double weakest = kNever;
    BuildingType old = Count;
    for (const auto& [type, levels] : realm_.buildings) {
        const Kind& other = GetKind(type);
        const bool isFit = other.product != ResourceType::Count && other.terrain == kind.terrain && levels.size() > 1 &&
                           type != kind.type && (kind.isStore || other.category == kind.category);
        if (!isFit) continue;
        const double worth = other.output[static_cast<size_t>(levels.front())] * realm_.Boost(type) * other.value;
        if (worth < weakest) {
            weakest = worth;
            old = type;
        }
    }
    if (old == Count) return;
    const size_t category = GetKind(old).category;
    const double loss = realm_.income[category] > 0 ? realm_.weight[category] * weakest / realm_.income[category] : 0;
    Add(gain - loss, full, {0, cost, Act::Replace, kind.type, 0, old});
}

void Player::Do(const Offer& offer) {
    for (size_t i = 0; i < 3; ++i) realm_.stock[i] = std::max(0.0, realm_.stock[i] - offer.cost[i]);
    switch (offer.act) {
        case Act::Castle:
            realm_.RaiseCastle();
            break;
        case Act::Claim: {
            const TerrainType terrain = GetKind(offer.kind).terrain;
            ++realm_.used[terrain];
            ++realm_.empty[terrain];
            if (realm_.Lands() < 20 || realm_.Lands() % 10 == 0) realm_.Note("land " + std::to_string(realm_.Lands()));
            break;
        }
        case Act::Upgrade:
            realm_.Upgrade(offer.kind, offer.levels);
            break;
        case Act::Automate:
            --realm_.manual[offer.kind];
            break;
        case Act::Fetch:
            --realm_.unfetched[offer.kind];
            break;
        case Act::Replace:
            realm_.GiveUp(offer.old);
            realm_.Build(offer.kind);
            break;
        case Act::Build:
            --realm_.empty[GetKind(offer.kind).terrain];
            realm_.Build(offer.kind);
            break;
    }
    realm_.Refresh();
    realm_.MeetGoals();
}

}  // namespace simulate
