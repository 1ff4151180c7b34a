#include "game/rules/governors/GovernorGeneration.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <span>
#include <stdexcept>

#include "engine/time/Clock.h"
#include "game/content/BalanceTools.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Logger.h"
#include "game/lib/MathTools.h"
#include "game/lib/Random.h"
#include "game/rules/governors/GovernorRules.h"
#include "game/rules/governors/GovernorTime.h"
#include "game/rules/governors/GovernorTransactions.h"
#include "game/rules/villages/VillageOffers.h"

namespace game {
namespace {

constexpr int kPerMille = 1000;

/// What tells an offer from all others, in 30 bits. The backend has the same formula; it stands here alone.
int MixSeed(int64_t intervalStart, int slotId, int mapId, int64_t saveStart) {
    uint64_t mixed = 0;
    for (const int64_t part : {intervalStart, int64_t{slotId}, int64_t{mapId}, saveStart}) {
        mixed = (mixed ^ static_cast<uint64_t>(part)) * 0x9E3779B97F4A7C15;
        mixed ^= mixed >> 29;
    }
    return static_cast<int>(mixed >> 34);
}

/// The draws of one governor. Each begins where the one before has ended.
class Roll {
public:
    Roll(int mapId, int maxPlayedMap, MersenneTwister& random, GovernorTraits& traits)
        : mapId_(mapId), maxPlayedMap_(maxPlayedMap), random_(random), traits_(traits) {}

    /// Everything that the table always gives, and one of the others.
    void RollTraitsFromDropTable(const std::string& tableId);
    void RollAdditionalTraitsForHigherMaps(const std::string& tableId);
    void RollTraitDegrees();

private:
    using Entry = GovernorTraitSpawnEntry;

    /// None when the draw missed them all.
    const Entry* Pick(std::span<const Entry* const> weighted, float total);
    void RollTrait(const std::string& id);
    /// The degrees of as many traits as villages offer on all maps so far, the best first.
    std::vector<int> GenerateTraitDegreeDropPoolNew();

    const int mapId_, maxPlayedMap_;
    MersenneTwister& random_;
    GovernorTraits& traits_;
};

void Roll::RollTraitsFromDropTable(const std::string& tableId) {
    constexpr int kTries = 100;
    std::vector<const Entry*> weighted;
    double sum = 0;
    for (const Entry& entry : BalanceTools::Data().GovernorTraitSpawnTableData.at(tableId)) {
        if (entry.MinMap > maxPlayedMap_ + 1) continue;
        if (entry.Weight <= 0) {
            RollTrait(entry.TraitId);
        } else {
            weighted.push_back(&entry);
            sum += double{entry.Weight};
        }
    }
    if (weighted.empty()) return;
    for (int i = 0; i < kTries; ++i) {
        const Entry* const picked = Pick(weighted, static_cast<float>(sum));
        if (picked && !traits_.Roll.contains(picked->TraitId)) return RollTrait(picked->TraitId);
    }
    throw std::runtime_error("Failed to roll trait");
}

const Roll::Entry* Roll::Pick(std::span<const Entry* const> weighted, float total) {
    const float threshold = total * static_cast<float>(random_.NextDouble());
    float running = 0;
    for (const Entry* entry : weighted) {
        running += entry->Weight;
        if (running >= threshold) return entry;
    }
    return nullptr;
}

void Roll::RollTrait(const std::string& id) {
    if (id.starts_with("Dt.")) return RollTraitsFromDropTable(id);
    const GovernorTrait* const trait = BalanceTools::Data().GovernorTraits.Find(id);
    if (!trait) return Logger::Error("Unknown trait " + id);

    float min = trait->GetMin(), max = trait->GetMax();
    const float narrower = maxPlayedMap_ == 0 ? 2.0f : maxPlayedMap_ == 1 ? 1.5f : 1.0f;
    if (narrower > 1) {
        const float width = (max - min) / narrower;
        min = (min + max) * 0.5f - width * 0.5f;
        max = width + min;
    }
    const double roll = RandomExt::Gauss(random_, trait->GetMedian(), GovernorTrait::GetDeviation(min, max));
    traits_.Roll[id] = ToTraitRoll(roll, min, max);
    traits_.Degree[id] = 0;
}

void Roll::RollAdditionalTraitsForHigherMaps(const std::string& tableId) {
    constexpr int kChances[] = {50, 20, 8, 2};  // per mille for each map; the last holds for all further rounds
    for (size_t round = 0;; ++round) {
        const int chance = kChances[std::min(round, std::size(kChances) - 1)];
        if (random_.Next() % kPerMille <= kPerMille - chance * mapId_) return;
        if (traits_.GetTier() >= 3) return;
        RollTraitsFromDropTable(tableId);
        // The last one always stays.
        const int place = std::max(0, random_.Next() % static_cast<int>(traits_.Roll.size()) - 1);
        const std::string removed = std::next(traits_.Roll.begin(), place)->first;
        traits_.Roll.erase(removed);
        traits_.Degree.erase(removed);
    }
}

std::vector<int> Roll::GenerateTraitDegreeDropPoolNew() {
    const std::vector<MapCampaign::Entry>& maps = BalanceTools::Data().MapCampaign.Maps;
    std::vector<int> pool;
    for (int mapId = 0; mapId <= maxPlayedMap_ && mapId < static_cast<int>(maps.size()); ++mapId) {
        for (size_t i = 0; i < 2 * maps[static_cast<size_t>(mapId)].VillageId.size(); ++i)
            pool.push_back(GovernorTools::GetTraitDegreeFromRoll(mapId_, maxPlayedMap_, random_.NextDouble()));
    }
    std::ranges::sort(pool, std::greater{});
    return pool;
}

void Roll::RollTraitDegrees() {
    if (traits_.Degree.empty()) return;  // the content knows none of his traits
    const std::vector<int> pool = GenerateTraitDegreeDropPoolNew();
    const int mapsBehind = maxPlayedMap_ - mapId_;
    const double shift = MathTools::Round(RandomExt::GaussClamped(random_, -2 * mapsBehind, mapsBehind / 2));
    const int best = MathTools::Clamp(2 * mapsBehind + static_cast<int>(shift), 0, static_cast<int>(pool.size()) - 2);
    const bool isFirstWorse = random_.Next() % kPerMille < 900;

    int& first = traits_.Degree.begin()->second;
    int* last = &first;
    for (auto& [id, degree] : traits_.Degree) last = &degree;
    first = pool.at(static_cast<size_t>(best + isFirstWorse));
    *last = pool.at(static_cast<size_t>(best + !isFirstWorse));
}

}  // namespace

std::vector<std::string>& GovernorTools::Faces() {
    static std::vector<std::string> faces;
    return faces;
}

int GovernorTools::GetGovernorSeed(int64_t saveStart, int64_t governorTime, int mapId, int slotId,
                                   int64_t slotTimeOffset) {
    const int64_t interval = std::max(1, BalanceTools::Data().GovernorSpawnIntervalTimeSeconds);
    const int64_t time = governorTime + slotTimeOffset;
    return MixSeed(time - time % interval, slotId, mapId, saveStart);
}

int GovernorTools::GetGovernorSeed(GameMetaStateContext& meta, int mapId, int slotId, float inGameSeconds) {
    const int64_t start = meta.hasSaveGameInfo() ? meta.saveGameInfo().SaveStart.ToUnixSeconds() : 0;
    const int64_t now = GovernorTime::GetGovernorGameTimeSeconds(meta, inGameSeconds);
    return GetGovernorSeed(start, now, mapId, slotId, GovernorTime::GetSlotTimeOffset(meta, mapId, slotId, now));
}

std::optional<std::vector<int>> GovernorTools::GetAllCurrentSeeds(GameMetaStateContext& meta) {
    const BalanceData& data = BalanceTools::Data();
    if (!data.HasVillages()) return {};
    const auto interval = static_cast<float>(data.GovernorSpawnIntervalTimeSeconds);
    std::vector<int> seeds;
    for (size_t mapId = 0; mapId < data.MapCampaign.Maps.size(); ++mapId) {
        for (const auto& [center, slotId] : data.MapCampaign.Maps[mapId].VillageId) {
            for (const float time : {0.0f, interval, -interval})
                seeds.push_back(GetGovernorSeed(meta, static_cast<int>(mapId), slotId, time));
        }
    }
    return seeds;
}

GameMetaStateEntity* GovernorTools::CreateGovernorEntityFromSeed(GameMetaStateContext& meta, int mapId, int maxMapId,
                                                                 int seed) {
    MersenneTwister random(seed);
    const auto governorClass = static_cast<GovernorClass>(random.Next() % 3);
    const auto face = static_cast<size_t>(random.Next());  // drawn also where there are no pictures

    GovernorTraits traits;
    Roll roll(mapId, maxMapId, random, traits);
    roll.RollTraitsFromDropTable(GetDroptableId(governorClass));
    roll.RollAdditionalTraitsForHigherMaps(GetDroptableId(governorClass));
    roll.RollTraitDegrees();

    GameMetaStateEntity* const governor = meta.CreateEntity();
    governor->AddTxProductId(TxProductIdExt::CreateGovernorId(governorClass, maxMapId));
    governor->AddResourceTable(ResourceList{}.Copy());
    governor->AddTxSeed(seed);
    governor->AddGovernorTraits(std::move(traits.Roll), std::move(traits.Degree));
    if (!Faces().empty()) governor->AddAssetId(Faces()[face % Faces().size()]);
    return governor;
}

GameMetaStateEntity* GovernorTools::CreateGovDm(GameMetaStateContext& meta, int mapId, float inGameSeconds, int seed) {
    constexpr int kHighestMap = 10, kSlot = 1;
    if (seed == 0) seed = static_cast<int>(engine::Clock::Main().Now().utcTicks);
    GameMetaStateEntity& governor = *CreateGovernorEntityFromSeed(meta, mapId, kHighestMap, seed);
    governor.AddLevel(NeutralVillageQuestTools::GetLevelForSlot(meta, mapId, kSlot, inGameSeconds, seed));
    governor.AddGovernorEphemeral(0, 0, mapId, kSlot, BalanceTools::Data().DataVersion);
    return TransactionTools::MakeGovernorPermanent(meta, governor, true);
}

const std::string& GovernorTools::GetDroptableId(GovernorClass governorClass) {
    static const std::string kTables[] = {"Dt.FoodGov", "Dt.MatGov", "Dt.SciGov"};
    const auto place = static_cast<size_t>(governorClass);
    if (place >= std::size(kTables)) throw std::out_of_range("No governors of this class: _class");
    return kTables[place];
}

int GovernorTools::GetTraitDegreeFromRoll(int mapId, int maxPlayedMap, double roll) {
    const auto& thresholds = BalanceData::DEGREE_DROP_THRESHOLD_REVERSE;
    const auto reached = std::ranges::find_if(thresholds, [roll](double threshold) { return roll >= threshold; });
    if (reached == thresholds.end()) throw std::logic_error("Shouldn't get here.");
    const int degree = static_cast<int>(thresholds.end() - reached) - 1;
    if (maxPlayedMap == 0) return std::min(degree, 1);
    return maxPlayedMap >= 3 && mapId >= maxPlayedMap ? degree : std::min(degree, 2);
}

}  // namespace game
