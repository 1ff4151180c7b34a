#include "game/rules/devtools/KingdomGovernors.h"

#include <algorithm>

#include "game/content/BalanceTools.h"
#include "game/content/Production.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/governors/GovernorClassExt.h"
#include "game/rules/governors/GovernorGeneration.h"
#include "game/rules/governors/GovernorRules.h"
#include "game/rules/governors/GovernorTime.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/governors/GovernorTransactions.h"
#include "game/rules/research/TechStateTools.h"

namespace game {
namespace {

constexpr int kClasses = 3, kTiers = BalanceData::GOV_MAX_TIER + 1, kDegrees = BalanceData::GOV_TRAIT_MAX_DEGREE + 1;
constexpr int kOfEachTier = 3;  // as many as a merge needs

/// The next seed's governor of that class.
GameMetaStateEntity& Roll(GameMetaStateContext& meta, int mapId, GovernorClass wanted, int& seed) {
    for (;;) {
        GameMetaStateEntity& governor = *GovernorTools::CreateGovernorEntityFromSeed(meta, mapId, mapId, ++seed);
        if (TxProductIdExt::GetGovernorClass(governor.txProductId().Data) == wanted) return governor;
        meta.DestroyEntity(&governor);
    }
}

/// Teaches him what others of his class know, until he has reached the tier.
void RaiseTo(int tier, GovernorTraits& traits, GovernorClass governorClass) {
    for (const auto& [id, trait] : BalanceTools::Data().GovernorTraits) {
        if (traits.GetTier() >= tier) return;
        if (!GovernorClassExt::IsClassMatch(governorClass, GovernorClassExt::GetTraitClass(id))) continue;
        if (traits.Roll.contains(id)) continue;
        traits.Roll[id] = ToTraitRoll(double{trait.GetMedian()}, trait.GetMin(), trait.GetMax());
        traits.Degree[id] = 0;
    }
}

/// What a governor learns from, and how high the academy stands for it; 0 while it would empty the stores.
struct Course {
    ResourceType category = ResourceType::Food;
    int academyLevel = 0;
};

/// An academy takes in as many goods as its level allows, the best first: a few of what the kingdom makes plenty of
/// leave the others to the stores.
Course BestCourse(const EntityRange<GameEventsEntity>& planned) {
    constexpr double kShare = 0.02;
    OrderedMap<ResourceType, double> made;
    for (const GameEventsEntity* event : planned) {
        const BuildEvent& built = event->buildEvent();
        const ResourceType product = BalanceTools::ProducedResource(built.Type);
        if (product == ResourceType::Count || BalanceTools::IsConverter(built.Type)) continue;
        made[ResourceTools::GetCategory(product)] +=
            BalanceTools::BuildingProductionPerSecondWithLocalBoosts(built.Type, built.NewLevel)[product];
    }
    const std::vector<double>& intake = BalanceTools::Data().AcaIntake;
    for (const auto& [category, amount] : made) {
        const auto tooMuch = std::ranges::upper_bound(intake, amount * kShare);
        if (tooMuch != intake.begin()) return {category, static_cast<int>(tooMuch - intake.begin())};
    }
    return {};
}

}  // namespace

void Kingdom::WinGovernors(Contexts& contexts, const OrderedMap<HexCoord, BuildingType>& buildings) {
    // Governors come from the villages of a campaign; balance data that was changed by hand has none.
    if (BalanceTools::Data().MapCampaign.Maps.empty()) return;
    GameMetaStateContext& meta = *contexts.gameMetaState;
    GovernorTime::MaybeInitializeGovernorTimeAnchorToServerTime(contexts);
    const int mapId = std::max(0, GameContextExt::GetCurrentMapId(*contexts.game));
    std::vector<GameMetaStateEntity*> governors;
    int seed = 0;
    for (int i = 0; i < kClasses * kTiers * kOfEachTier; ++i) {
        const auto governorClass = static_cast<GovernorClass>(i % kClasses);
        const int tier = i / kClasses % kTiers;
        GameMetaStateEntity& governor = Roll(meta, mapId, governorClass, seed);
        GovernorTraits& traits = governor.governorTraits();
        RaiseTo(tier, traits, governorClass);
        for (auto& [id, degree] : traits.Degree) degree = 0;
        traits.Degree.begin()->second = (tier + i / (kClasses * kTiers)) % kDegrees;
        governor.AddLevel(1 + i % std::max(1, BalanceTools::GovernorMaxLevel()));
        governor.AddGovernorEphemeral(0, 0, mapId, 1, BalanceTools::Data().DataVersion);
        governors.push_back(TransactionTools::MakeGovernorPermanent(meta, governor, true));
    }

    // The simplest ones work: what they do for one building, the others can keep up with.
    size_t used = 0;
    const auto next = [&]() -> GameMetaStateEntity& { return *governors.at(used++); };
    GameEntity& castle = *GridEntityExt::GetCastleCell(*contexts.game);
    for (int slot = 0; slot < TechStateTools::GetCastleGovernorSlots(contexts); ++slot)
        GovernorTools::DeployGovernor(contexts, next(), castle, slot);
    for (const auto& [place, kind] : buildings) {
        GameEntity& cell = *GridEntityExt::GetGridEntity(*contexts.game, place);
        if (kind == BuildingType::VillageCenter) GovernorTools::DeployGovernor(contexts, next(), cell, 0);
    }

    const EntityRange<GameEventsEntity> planned =
        contexts.gameEvents->GetGroup(GameEventsMatcher::BuildEvent)->GetEntities();
    const Course course = BestCourse(planned);
    const auto academy = std::ranges::find(planned, BuildingType::Academy,
                                           [](const GameEventsEntity* event) { return event->buildEvent().Type; });
    if (academy == planned.end()) return;
    BuildEvent& built = (*academy)->buildEvent();
    built.NewLevel = std::clamp(course.academyLevel, 1, built.NewLevel);
    const auto pupil =
        std::find_if(governors.begin() + used, governors.end(), [&](const GameMetaStateEntity* governor) {
            return GovernorTools::GetGovernorResourceType(*governor) == course.category;
        });
    if (course.academyLevel > 0 && pupil != governors.end())
        GovernorTools::StartTraining(contexts, **pupil, *GridEntityExt::GetGridEntity(*contexts.game, built.Position));
}

}  // namespace game
