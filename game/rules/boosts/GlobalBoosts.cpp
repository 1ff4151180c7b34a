// The boosts of the whole realm. What research, maps, prestige and purchases bring stays for ever: these boosts are
// made anew whenever their cause changes, and so they need not be saved. Film boosts have a state of their own.

#include <algorithm>
#include <array>
#include <cmath>

#include "game/content/Advancement.h"
#include "game/content/BalanceTools.h"
#include "game/content/TimedBoosts.h"
#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/boosts/BoostIds.h"
#include "game/rules/frame/System.h"
#include "game/rules/prestige/RunPrestige.h"
#include "game/rules/stash/Items.h"

namespace game {
namespace {

using Buildings = std::vector<BuildingType>;

// An empty list is read as no filter by the code that sums the boosts.
const Buildings kAllBuildings;

// Compares whole ids and answers null when there is none. Callers use it to avoid making a second
// boost with the same id.
GameEntity* FindBoost(GameContext& game, std::string_view id) {
    const auto boosts = game.GetGroup(GameMatcher::BoostId)->GetEntities();
    const auto found =
        std::ranges::find_if(boosts, [id](const GameEntity* boost) { return boost->boostId().Data == id; });
    return found == boosts.end() ? nullptr : *found;
}

// Takes a test instead of an id because the ids of one kind can end differently, such as "Iap_2"
// and "Iap_3"; the old one has to go without its exact id being known.
void DestroyBoosts(GameContext& game, bool (*isOfKind)(const std::string& id)) {
    for (GameEntity* boost : game.GetGroup(GameMatcher::BoostId)->GetEntities()) {
        if (isOfKind(boost->boostId().Data)) game.DestroyEntity(boost);
    }
}

// Made active at once, without waiting for ActivateGlobalBoostsSystem, which would come to the
// same result for a global boost that has neither terrain nor a state. The caller still has to add
// the effect.
GameEntity& CreateActiveBoost(GameContext& game, std::string id) {
    GameEntity& boost = *game.CreateEntity();
    boost.AddBoostId(std::move(id));
    boost.isGlobalBoost(true);
    boost.isBoostActive(true);
    return boost;
}

}  // namespace

/// Prestige itself multiplies all that is made and carried.
class UpdatePrestigeProductionBoostSystem : public ReactiveSystem<GameMetaStateEntity> {
public:
    explicit UpdatePrestigeProductionBoostSystem(Contexts& contexts)
        : ReactiveSystem(
              contexts.gameMetaState->CreateCollector(GameMetaStateMatcher::Prestige, GroupEvent::AddedOrRemoved)),
          contexts_(contexts) {}

private:
    bool Filter(GameMetaStateEntity&) override { return true; }

    void React(std::span<GameMetaStateEntity* const>) override {
        GameMetaStateContext& meta = *contexts_.gameMetaState;
        // Having no prestige counts as a prestige of 0.
        const double multiplier =
            BalanceTools::ComputePrestigeProductionBoost(meta.hasPrestige() ? meta.prestige().Value : 0);
        // The flag belongs to a single entity of the context. It must be set before that entity is
        // fetched below, and when it is cleared there is no entity left to fill.
        contexts_.game->isPrestigeProductionBoost(multiplier > 0);
        if (multiplier <= 0) return;
        GameEntity& boost = *contexts_.game->prestigeProductionBoostEntity();
        // This boost gets no id, so AttachBoostEffectForBoostIdSystem passes it by and its effects
        // are set here. BoostFactors knows it by its flag for the same reason.
        boost.ReplaceProductionBoost(multiplier, kAllBuildings, ResourceType::Count);
        boost.ReplaceCartCapacityBoost(multiplier, kAllBuildings, ResourceType::Count);
        // Being global without a state of its own, it is made active by
        // ActivateGlobalBoostsSystem.
        boost.isGlobalBoost(true);
    }

    Contexts& contexts_;
};
SYSTEM(UpdatePrestigeProductionBoostSystem)

/// Every world has the two film boosts, from its beginning on.
class CreateGlobalAdBoostsSystem : public ReactiveSystem<GameEntity> {
public:
    explicit CreateGlobalAdBoostsSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(GameMatcher::TerrainData)), game_(*contexts.game) {}

private:
    bool Filter(GameEntity& world) override { return world.isEnabled(); }

    void React(std::span<GameEntity* const>) override {
        for (const TimedBoosts::BoostInfo& info : TimedBoosts::FixedBoosts()) {
            // A world that already has the boost keeps it, together with the state it is in.
            if (info.Type != TimedBoosts::Type::Ad || FindBoost(game_, info.Id)) continue;
            GameEntity& boost = *game_.CreateEntity();
            boost.isGlobalBoost(true);
            // Having a state keeps ActivateGlobalBoostsSystem away, so the boost does not count
            // merely because it exists.
            boost.AddFsmData(FsmData_FsmState::Init, FsmData_FsmType::Boost);
            // The id is also what brings the effect: AttachBoostEffectForBoostIdSystem looks up
            // the multipliers by it.
            boost.AddBoostId(info.Id);
        }
    }

    GameContext& game_;
};
SYSTEM(CreateGlobalAdBoostsSystem)

/// Gives the boosts that run for a while what their definitions say.
class AttachBoostEffectForBoostIdSystem : public ReactiveSystem<GameEntity> {
public:
    explicit AttachBoostEffectForBoostIdSystem(Contexts& contexts)
        : ReactiveSystem(contexts.game->CreateCollector(GameMatcher::BoostId)) {}

private:
    bool Filter(GameEntity& boost) override { return boost.hasBoostId(); }

    void React(std::span<GameEntity* const> boosts) override {
        for (GameEntity* boost : boosts) {
            const TimedBoosts::BoostInfo* const info = TimedBoosts::GetBoostInfo(boost->boostId().Data);
            // Boosts made elsewhere, such as those for technologies, have ids too. What has no
            // definition here keeps the effects that its maker gave it.
            if (!info) continue;
            // A multiplier of 0 in the definition means that the boost lacks that effect. The four
            // are tested one by one, so a boost can have several, and Replace also serves when the
            // component is already there.
            if (info->ProductionMultiplier > 0)
                boost->ReplaceProductionBoost(info->ProductionMultiplier, info->Buildings, info->Resources);
            if (info->AutoCollectorMultiplier > 0) boost->ReplaceAutoCartAmountBoost(info->AutoCollectorMultiplier);
            if (info->CartSpeedMultiplier > 0) boost->ReplaceResourceCollectorSpeedBoost(info->CartSpeedMultiplier);
            if (info->CartCapacityMultiplier > 0)
                boost->ReplaceCartCapacityBoost(info->CartCapacityMultiplier, info->Buildings, info->Resources);
        }
    }
};
SYSTEM(AttachBoostEffectForBoostIdSystem)

/// Upgrades that the player consumed for good: production of each category, then carts for each.
class CreateBoostsForPermaUpgradeSystem : public ReactiveSystem<GameMetaStateEntity> {
public:
    explicit CreateBoostsForPermaUpgradeSystem(Contexts& contexts)
        : ReactiveSystem(ConsumedItems(*contexts.gameMetaState)), contexts_(contexts) {}

private:
    // The levels are computed from several sorts of entities, so a change in any of these three
    // groups has to start the computation again.
    static std::unique_ptr<Collector<GameMetaStateEntity>> ConsumedItems(GameMetaStateContext& meta) {
        using M = GameMetaStateMatcher;
        constexpr GroupEvent kAny = GroupEvent::AddedOrRemoved;
        return std::make_unique<Collector<GameMetaStateEntity>>(std::vector<Trigger<GameMetaStateEntity>>{
            {meta.GetGroup(M::AllOf(M::ItemConsumed, M::TxProductId, M::ItemId)), kAny},
            {meta.GetGroup(M::TxCp), kAny},
            {meta.GetGroup(M::Resets), kAny}});
    }

    // React reads the levels from the whole context, so it does not matter which entity changed.
    bool Filter(GameMetaStateEntity&) override { return true; }

    void React(std::span<GameMetaStateEntity* const>) override {
        // Runs parallel to the levels: places 0 to 2 are production and 3 to 5 are carts. The
        // beginnings "PuP" and "PuT" are what BoostIds::IsPermaUpgradeBoost looks for, so the ids
        // cannot be changed here alone.
        static constexpr std::array kBoostIds = {"PuPF", "PuPM", "PuPS", "PuTF", "PuTM", "PuTS"};
        const std::array<int, 6> levels =
            TransactionTools::GetCurrentPermaUpgradeLevels(*contexts_.gameMetaState, false);
        // The cache gets all six levels, also those of 0, for which no boost is made below.
        contexts_.cache->ReplacePermaUpgradeCache({levels.begin(), levels.end()});
        for (size_t i = 0; i < levels.size(); ++i) {
            if (levels[i] <= 0) continue;
            // The boost of an earlier run is used again and its factor replaced. Creating one each
            // time would multiply the same upgrade repeatedly.
            GameEntity* boost = FindBoost(*contexts_.game, kBoostIds[i]);
            if (!boost) boost = &CreateActiveBoost(*contexts_.game, kBoostIds[i]);
            const float factor = BalanceTools::PermanentUpgradeEconomyBoostFactor(levels[i]);
            // Relies on the categories being the first three values of ResourceType, in the order
            // of the ids. Place 4, for example, is the carts of category 4 % 3 = 1.
            const auto category = static_cast<ResourceType>(i % 3);
            if (i < 3) {
                boost->ReplaceProductionBoost(factor, kAllBuildings, category);
            } else {
                boost->ReplaceCartCapacityBoost(factor, kAllBuildings, category);
            }
        }
    }

    Contexts& contexts_;
};
SYSTEM(CreateBoostsForPermaUpgradeSystem)

/// A global boost without a state of its own always counts; on a cell, while the player owns that.
class ActivateGlobalBoostsSystem : public ReactiveSystem<GameEntity> {
public:
    // The second trigger sees boosts that become global or cease to be; the first sees land that
    // changes hands while its boost stays global.
    explicit ActivateGlobalBoostsSystem(Contexts& contexts)
        : ReactiveSystem(std::make_unique<Collector<GameEntity>>(std::vector<Trigger<GameEntity>>{
              {contexts.game->GetGroup(GameMatcher::AllOf(GameMatcher::PlayerOwned, GameMatcher::GlobalBoost)),
               GroupEvent::AddedOrRemoved},
              {contexts.game->GetGroup(GameMatcher::GlobalBoost), GroupEvent::AddedOrRemoved}})) {}

private:
    // A boost with a state of its own must not be switched on from here, or a film boost would
    // count without a film.
    bool Filter(GameEntity& boost) override { return boost.isEnabled() && !boost.hasFsmData(); }

    void React(std::span<GameEntity* const> boosts) override {
        // A boost with terrain is itself a cell of the map and stays inactive until the player
        // owns it. One without terrain needs only to be global. One that has just lost the
        // GlobalBoost flag is switched off.
        for (GameEntity* boost : boosts)
            boost->isBoostActive(boost->isGlobalBoost() && (!boost->hasTerrain() || boost->isPlayerOwned()));
    }
};
SYSTEM(ActivateGlobalBoostsSystem)

/// From level 2 on, a building's technology multiplies what buildings of the type make or carry.
class CreateBoostsFromTechLevelSystem : public ReactiveSystem<GameMetaStateEntity> {
public:
    // The collector wakes for every level in the meta state, also of things that are no
    // technologies; Filter sorts those out. The group then gives all technologies that have a
    // level, not only the changed ones.
    explicit CreateBoostsFromTechLevelSystem(Contexts& contexts)
        : ReactiveSystem(
              contexts.gameMetaState->CreateCollector(GameMetaStateMatcher::Level, GroupEvent::AddedOrRemoved)),
          contexts_(contexts),
          technologies_(contexts.gameMetaState->GetGroup(
              GameMetaStateMatcher::AllOf(GameMetaStateMatcher::TechStateInfo, GameMetaStateMatcher::Level))) {}

private:
    // One that was forgotten holds nothing any more.
    bool Filter(GameMetaStateEntity& state) override { return state.hasTechStateInfo() || !state.isEnabled(); }

    void React(std::span<GameMetaStateEntity* const>) override {
        // All of them are removed and made again, so nothing remains of a technology that was
        // forgotten or has fallen back to level 1. It also allows CreateBoost to add without
        // looking for an older boost of the same id.
        DestroyBoosts(*contexts_.game, BoostIds::IsTechBoost);
        for (const GameMetaStateEntity* state : technologies_->GetEntities()) {
            const std::string& id = state->techStateInfo().Id;
            // An id that is not in the tech tree is passed over.
            const TechtreeEntry* const tech = BalanceTools::Data().Techtree.Data.Find(id);
            if (tech && state->level().Data > 1) CreateBoost(id, *tech, state->level().Data);
        }
    }

    void CreateBoost(const std::string& id, const TechtreeEntry& tech, int level) {
        const double multiplier = BalanceTools::GetTechBoostMultiplier(level);
        const bool raisesProduction = tech.Type == TechType::Generator || tech.Type == TechType::Refinery;
        const bool raisesTransport = tech.Type == TechType::Transport || tech.Type == TechType::Connector;
        // Leaves before an entity is created, so that technologies of other types, such as those
        // for neighbours, do not get a boost without effect.
        if (!raisesProduction && !raisesTransport) return;
        // The beginning must agree with BoostIds::IsTechBoost, by which the next run finds the
        // boost to destroy it.
        GameEntity& boost = CreateActiveBoost(*contexts_.game, "Tech_" + id);
        if (raisesProduction) {
            // Limited to the technology's own building, so it ends up among the sums for buildings
            // and not in the one for everything.
            boost.AddProductionBoost(multiplier, {tech.Building}, ResourceType::Count);
        } else {
            boost.AddCartCapacityBoost(multiplier, {tech.Building}, ResourceType::Count);
        }
    }

    Contexts& contexts_;
    Group<GameMetaStateEntity>* technologies_;
};
SYSTEM(CreateBoostsFromTechLevelSystem)

/// Doublers are items that the player owns for good.
class CreateBoostsFromIapSystem : public ReactiveSystem<GameMetaStateEntity> {
public:
    explicit CreateBoostsFromIapSystem(Contexts& contexts)
        : ReactiveSystem(contexts.gameMetaState->CreateCollector(
              GameMetaStateMatcher::AllOf(GameMetaStateMatcher::TxProductId, GameMetaStateMatcher::ItemId),
              GroupEvent::AddedOrRemoved)),
          contexts_(contexts) {}

private:
    static constexpr const char* kDoubler = "Misc.PermaX2";

    /// From 1, without any.
    int Multiplier() const {
        const auto& bearers = contexts_.gameMetaState->GetEntitiesWithTxProductId(kDoubler);  // the purchase is one too
        // Doublers add up instead of multiplying: one gives 2, two give 3 and not 4. Only bearers
        // of the product id that are items are counted, which leaves out the purchase.
        return 1 + static_cast<int>(std::ranges::count_if(
                       bearers, [](const GameMetaStateEntity* item) { return item->hasItemId(); }));
    }

    bool Filter(GameMetaStateEntity& item) override {
        // An entity that has lost its product id may have been a doubler, so it has to pass as
        // well.
        return !item.hasTxProductId() || item.txProductId().Data == kDoubler;
    }

    void React(std::span<GameMetaStateEntity* const>) override {
        // Comes before the early return, so that the boost also goes when the last doubler does.
        DestroyBoosts(*contexts_.game, BoostIds::IsIapBoost);
        const int multiplier = Multiplier();
        if (multiplier < 2) return;
        // The number in the id changes with the doublers owned, which is why the old boost is
        // found by the beginning of its id.
        GameEntity& boost = CreateActiveBoost(*contexts_.game, "Iap_" + std::to_string(multiplier));
        boost.AddProductionBoost(multiplier, kAllBuildings, ResourceType::Count);
        boost.AddCartCapacityBoost(multiplier, kAllBuildings, ResourceType::Count);
    }

    Contexts& contexts_;
};
SYSTEM(CreateBoostsFromIapSystem)

/// For the land that was ever owned on all maps.
class CreateBoostsFromMapProgressSystem : public ReactiveSystem<GameMetaStateEntity> {
public:
    explicit CreateBoostsFromMapProgressSystem(Contexts& contexts)
        : ReactiveSystem(contexts.gameMetaState->CreateCollector(GameMetaStateMatcher::MapCampaignState,
                                                                 GroupEvent::AddedOrRemoved)),
          contexts_(contexts) {}

private:
    bool Filter(GameMetaStateEntity&) override { return true; }

    void React(std::span<GameMetaStateEntity* const>) override {
        // Done before the check for a campaign, so that no boost is left behind when the campaign
        // state is gone.
        DestroyBoosts(*contexts_.game, BoostIds::IsMapBoost);
        if (!contexts_.gameMetaState->hasMapCampaignState()) return;
        double multiplier = 1;
        const size_t maps = contexts_.gameMetaState->mapCampaignState().Data.size();
        // The bonuses of the maps multiply: 1.1 and 1.2 give 1.32. A campaign without maps gives a
        // boost of 1, which changes nothing.
        for (size_t map = 0; map < maps; ++map) multiplier *= BalanceTools::MapBonus(contexts_, static_cast<int>(map));
        // Only the carts gain from this, so BoostFactors::OfProduction answers 1 for MapProgress
        // as far as this boost goes.
        CreateActiveBoost(*contexts_.game, "MapB_")
            .AddCartCapacityBoost(multiplier, kAllBuildings, ResourceType::Count);
    }

    Contexts& contexts_;
};
SYSTEM(CreateBoostsFromMapProgressSystem)

}  // namespace game
