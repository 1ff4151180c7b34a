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

/// An academy takes in as many goods as its level allows, the best first: a few leave the others to the stores.
void LimitTheAcademy(Contexts& contexts, ResourceType category) {
    constexpr double kShare = 0.02;
    const auto events = contexts.gameEvents->GetGroup(GameEventsMatcher::BuildEvent)->GetEntities();
    double made = 0;
    for (const GameEventsEntity* event : events) {
        const BuildEvent& built = event->buildEvent();
        const ResourceType product = BalanceTools::ProducedResource(built.Type);
        if (ResourceTools::GetCategory(product) != category || BalanceTools::IsConverter(built.Type)) continue;
        made += BalanceTools::BuildingProductionPerSecondWithLocalBoosts(built.Type, built.NewLevel)[product];
    }
    const std::vector<double>& intake = BalanceTools::Data().AcaIntake;
    const auto tooMuch = std::ranges::upper_bound(intake, made * kShare);
    const int highest = std::max(1, static_cast<int>(tooMuch - intake.begin()));
    for (GameEventsEntity* event : events) {
        BuildEvent& built = event->buildEvent();
        if (built.Type == BuildingType::Academy) built.NewLevel = std::min(built.NewLevel, highest);
    }
}

}  // namespace

void Kingdom::WinGovernors(Contexts& contexts, const OrderedMap<HexCoord, BuildingType>& buildings) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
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
    bool isLearning = false;
    for (const auto& [place, kind] : buildings) {
        GameEntity& cell = *GridEntityExt::GetGridEntity(*contexts.game, place);
        if (kind == BuildingType::VillageCenter) GovernorTools::DeployGovernor(contexts, next(), cell, 0);
        if (kind == BuildingType::Academy && !std::exchange(isLearning, true)) {
            GameMetaStateEntity& pupil = next();
            GovernorTools::StartTraining(contexts, pupil, cell);
            LimitTheAcademy(contexts, GovernorTools::GetGovernorResourceType(pupil));
        }
    }
}

}  // namespace game
