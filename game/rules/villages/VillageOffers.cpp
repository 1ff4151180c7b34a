#include "game/rules/villages/VillageOffers.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "game/content/BalanceTools.h"
#include "game/content/ContentVersions.h"
#include "game/content/GameData.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/Random.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/governors/GovernorGeneration.h"
#include "game/rules/governors/GovernorTime.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/prestige/PrestigeExtension.h"
#include "game/rules/villages/NeutralVillageQuestTools.h"

namespace game {

using namespace NeutralVillageQuestTools;

// Slots

const int* NeutralVillageQuestTools::FindSlot(Contexts& contexts, const GameEntity& center) {
    if (!GameRules::IsNeutralVillageCenter(&center)) return nullptr;
    const MapCampaign::Entry* const map = BalanceTools::Data().GetMap(GameContextExt::GetCurrentMapId(*contexts.game));
    return map ? map->VillageId.Find(GridEntityExt::GetCellPosition(center)) : nullptr;
}

int NeutralVillageQuestTools::GetSlotIdFromPosition(int mapId, HexCoord position) {
    return BalanceTools::Data().MapCampaign.Maps.at(static_cast<size_t>(mapId)).VillageId.at(position);
}

HexCoord NeutralVillageQuestTools::GetPositionFromSlotId(int mapId, int slotId) {
    if (const MapCampaign::Entry* const map = BalanceTools::Data().GetMap(mapId)) {
        for (const auto& [position, id] : map->VillageId) {
            if (id == slotId) return position;
        }
    }
    return HexCoord::Invalid;
}

GovernorQuestState::I* NeutralVillageQuestTools::GetQuestState(GameMetaStateContext& meta, int mapId, int slotId) {
    if (!meta.hasGovernorQuestState()) return nullptr;
    auto& quests = meta.governorQuestState().StartedQuests;
    const auto quest =
        std::ranges::find_if(quests, [&](const auto& q) { return q.MapId == mapId && q.SlotId == slotId; });
    return quest == quests.end() ? nullptr : &*quest;
}

GovernorQuestState::I* NeutralVillageQuestTools::GetQuestState(Contexts& contexts, const GameEntity& center) {
    const int* const slot = FindSlot(contexts, center);
    if (!slot) return nullptr;
    return GetQuestState(*contexts.gameMetaState, GameContextExt::GetCurrentMapId(*contexts.game), *slot);
}

// Offers

namespace {

const std::string kFirstGovernor(FIRST_GOV_PRODUCT_ID);

/// Whoever waits on another map is made anew when somebody goes there.
void ForgetFirstGovernorOfOtherMaps(GameMetaStateContext& meta, int mapId) {
    for (GameMetaStateEntity* first : meta.GetEntitiesWithTxProductId(kFirstGovernor).GetEntities()) {
        if (first->hasGovernorEphemeral() && first->governorEphemeral().MapId != mapId) meta.DestroyEntity(first);
    }
}

GameMetaStateEntity* CreateFirstGovernor(GameMetaStateContext& meta, int seed) {
    GovernorTraits traits;
    for (const char* id : {"Trt.FGG.FoodProd", "Trt.FGG.FoodTrans"}) {
        traits.Roll[id] = BalanceTools::Data().GovernorTraits.at(id).GetMedian();
        traits.Degree[id] = 0;
    }
    GameMetaStateEntity* const governor = meta.CreateEntity();
    governor->AddTxProductId(kFirstGovernor);
    governor->AddResourceTable(ResourceList{}.Copy());
    governor->AddTxSeed(seed);
    governor->AddGovernorTraits(std::move(traits.Roll), std::move(traits.Degree));
    if (!GovernorTools::Faces().empty()) governor->AddAssetId(GovernorTools::Faces().front());
    return governor;
}

/// Whoever was left behind there is nowhere now.
void LeaveOnlyOffersAt(GameMetaStateContext& meta, HexCoord position) {
    for (GameMetaStateEntity* other : meta.GetEntitiesWithGridPosition(position).GetEntities()) {
        if (GameMetaStateEntityExt::IsGovernor(*other) && !other->hasGovernorEphemeral()) other->RemoveGridPosition();
    }
}

GameMetaStateEntity* CreateEphemeralGovernorForSlot(GameMetaStateContext& meta, int mapId, int slotId,
                                                    float inGameSeconds) {
    GovernorQuestState::I* const quest = GetQuestState(meta, mapId, slotId);
    if (!quest && GovernorTime::IsDuringGovernorUserOffsetShiftState(meta, inGameSeconds)) return nullptr;
    const int seed = quest ? quest->Seed : GovernorTools::GetGovernorSeed(meta, mapId, slotId, inGameSeconds);
    const int version = BalanceTools::Data().DataVersion;
    if (quest && quest->BVer == 0) quest->BVer = version;
    // He stays who he was when the deliveries began.
    std::optional<BalanceTools::Using> before;
    if (quest && quest->BVer != version) {
        if (auto old = GameData::Read(quest->BVer)) before.emplace(std::move(old));
    }

    if (slotId == 1) ForgetFirstGovernorOfOtherMaps(meta, mapId);
    const bool isFirst = slotId == 1 && !HasFirstGovernor(meta);
    GameMetaStateEntity* const governor =
        isFirst ? CreateFirstGovernor(meta, seed)
                : GovernorTools::CreateGovernorEntityFromSeed(
                      meta, mapId, GameMetaStateContextsExt::GetHighestPlayedMapId(meta), seed);
    const int64_t now = GovernorTime::GetGovernorGameTimeSeconds(meta, inGameSeconds);
    const int64_t from = quest ? quest->QuestStart : now;
    const int64_t until = quest ? quest->QuestEnd : now + GetSlotTimeLeft(meta, mapId, slotId, inGameSeconds);
    governor->AddGovernorEphemeral(until, from, mapId, slotId, BalanceTools::Data().DataVersion);
    governor->AddLevel(GetLevelForSlot(meta, mapId, slotId, inGameSeconds, seed));
    const HexCoord position = GetPositionFromSlotId(mapId, slotId);
    governor->AddGridPosition(position);
    LeaveOnlyOffersAt(meta, position);
    return governor;
}

}  // namespace

GameMetaStateEntity* GovernorTools::GetEphemeralGovernor(GameMetaStateContext& meta, int mapId, int slotId,
                                                         float inGameSeconds) {
    GameMetaStateEntity* const existing = GetExistingEphemeralGovernor(meta, mapId, slotId, inGameSeconds);
    return existing ? existing : CreateEphemeralGovernorForSlot(meta, mapId, slotId, inGameSeconds);
}

GameMetaStateEntity* GovernorTools::GetExistingEphemeralGovernor(GameMetaStateContext& meta, int mapId, int slotId,
                                                                 float inGameSeconds) {
    const auto offers = meta.GetGroup(GameMetaStateMatcher::GovernorEphemeral)->GetEntities();
    const auto found = std::ranges::find_if(offers, [&](const GameMetaStateEntity* governor) {
        const GovernorEphemeral& offer = governor->governorEphemeral();
        return offer.MapId == mapId && offer.VillageId == slotId;
    });
    if (found == offers.end()) return nullptr;
    GameMetaStateEntity* const governor = *found;
    const GovernorEphemeral& offer = governor->governorEphemeral();
    const int64_t now = GovernorTime::GetGovernorGameTimeSeconds(meta, inGameSeconds);
    if (now >= offer.CreationGovernorTime && now < offer.TermEndGovernorTimeSeconds) return governor;
    const GovernorQuestState::I* const quest = GetQuestState(meta, mapId, slotId);
    if (quest && quest->Seed == governor->txSeed().Seed) return governor;
    meta.DestroyEntity(governor);
    return nullptr;
}

GameMetaStateEntity* NeutralVillageQuestTools::GetEphemeralGovernor(Contexts& contexts, const GameEntity& center) {
    const int* const slot = FindSlot(contexts, center);
    if (!slot) return nullptr;
    return GovernorTools::GetEphemeralGovernor(*contexts.gameMetaState, GameContextExt::GetCurrentMapId(*contexts.game),
                                               *slot, GameContextExt::GetGameTime(*contexts.game));
}

bool NeutralVillageQuestTools::HasFirstGovernor(GameMetaStateContext& meta) {
    const auto& first = meta.GetEntitiesWithTxProductId(kFirstGovernor);
    return std::any_of(first.begin(), first.end(),
                       [](const GameMetaStateEntity* entity) { return entity->hasGovernorTraits(); });
}

ResourceType NeutralVillageQuestTools::QuestResourceType(GameMetaStateContext& meta, int mapId, int slotId,
                                                         float inGameSeconds) {
    const GameMetaStateEntity* const governor = GovernorTools::GetEphemeralGovernor(meta, mapId, slotId, inGameSeconds);
    return governor ? GovernorTools::GetGovernorResourceType(*governor) : ResourceType::Count;
}

// The price

std::pair<double, double> NeutralVillageQuestTools::UnscaledQuestResourceDemand(int mapId, int slotId,
                                                                                ResourceType type) {
    const BalanceData& data = BalanceTools::Data();
    const auto& maps = data.NeutralVillageData.NeutralVillageByMapTier;
    if (data.DataVersion < ContentVersionManager::FIRST_CONTENT_VERSION_WITH_VILLAGE_DEMANDS) return {};
    if (type > ResourceType::Science || mapId < 0 || mapId >= static_cast<int>(maps.size())) return {};
    const auto& village = maps[static_cast<size_t>(mapId)];
    if (slotId < 0 || slotId >= static_cast<int>(village.QuestDemandMapStart.size())) return {};
    const auto slot = static_cast<size_t>(slotId);
    return {village.QuestDemandMapStart[slot][type], village.QuestDemandSpread.at(slot)[type]};
}

double NeutralVillageQuestTools::ScaleQuestSlotPrice(int mapId, double prestige, double midPrestigePrice,
                                                     double spread) {
    const auto& maps = BalanceTools::Data().MapCampaign.Maps;
    const MapCampaign::Entry& map = maps.at(static_cast<size_t>(mapId));
    const double gate = map.PrestigeGate, base = double{map.PriceScale};
    const double next =
        static_cast<size_t>(mapId) + 1 < maps.size() ? maps[static_cast<size_t>(mapId) + 1].PrestigeGate : gate * 1e10;
    const auto log = [base](double value) { return std::log(value) / std::log(base); };
    const double low = log(std::max(1.0, gate)), high = log(next);
    const double middle = std::pow(base, (low + high) / 2);
    const double reached = std::max(gate, std::min(next, prestige));
    const double progress = std::min(1.0, std::max(0.0, log(reached) - low) / std::max(1.0, high - low));
    return std::max(1.0, reached) / std::max(1.0, middle) * midPrestigePrice * std::pow(base, progress * log(spread));
}

double NeutralVillageQuestTools::QuestResourceDemandForVillage(int mapId, int slotId, double prestige,
                                                               ResourceType type) {
    const auto [price, spread] = UnscaledQuestResourceDemand(mapId, slotId, type);
    return price > 0 ? ScaleQuestSlotPrice(mapId, prestige, price, spread) : 0;
}

double NeutralVillageQuestTools::GetValueAdjustFactor(const GameMetaStateEntity& governor) {
    constexpr int kValues[] = {0, 1, 5, 10, 20};
    int value = 0;
    for (const auto& [id, degree] : governor.governorTraits().Degree) value += kValues[std::clamp(degree, 0, 4)];

    MersenneTwister random(governor.txSeed().Seed);
    int steps;
    double last;
    int i = -1;
    do {
        steps = random.Next() % 23;
        last = random.NextDouble();
    } while (++i < steps);
    for (const double roll : {last, random.NextDouble()}) value -= roll > 0.95;
    return 1 + 0.1 * value;
}

double NeutralVillageQuestTools::QuestResourceDemandForGovernor(GameMetaStateContext& meta, int mapId, int slotId,
                                                                float inGameSeconds) {
    const GameMetaStateEntity* const governor = GovernorTools::GetEphemeralGovernor(meta, mapId, slotId, inGameSeconds);
    if (!governor) return 0;
    const ResourceType type = GovernorTools::GetGovernorResourceType(*governor);
    // Deliveries that were begun for somebody who wanted other goods begin anew.
    const GovernorQuestState::I* const quest = GetQuestState(meta, mapId, slotId);
    if (quest && quest->Cost[type] > 0) return quest->Cost[type];
    return QuestResourceDemandForVillage(mapId, slotId, PrestigeExtension::GetCurrentPrestige(meta), type) *
           GetValueAdjustFactor(*governor);
}

int NeutralVillageQuestTools::GetLevelForSlot(GameMetaStateContext& meta, int mapId, int slotId, float inGameSeconds,
                                              int seed) {
    const double demand = QuestResourceDemandForGovernor(meta, mapId, slotId, inGameSeconds);
    const auto& costs = BalanceTools::Data().GovernorTraitLevelCost;
    const auto dearer = std::ranges::find_if(costs, [demand](const auto& row) { return row.at(0) > demand; });
    if (dearer == costs.end()) return 1;
    int level = std::max(1, static_cast<int>(dearer - costs.begin()) - 1);
    MersenneTwister random(seed);
    while (level > 1 && random.NextDouble() > 0.9) --level;
    return level;
}

}  // namespace game
