/*
 * Fulfils quest conditions from the state of cells, along two paths. A condition that begins to
 * listen can be tested at once against the cells as they are, and later changes of cells are
 * collected and tested against the listening conditions. The shared template does both; a concrete
 * system supplies the component, what to watch and a test. Whether the component has a TileTag
 * decides at compile time if a condition is about tagged cells or about any that are watched.
 */
#include <algorithm>
#include <functional>

#include "game/entities/CellStateTools.h"
#include "game/entities/GameContext.h"
#include "game/rules/quests/ConditionSystem.h"

// Conditions about single cells: those with the condition's tag, or any of the player's.

namespace game {
namespace {

/// When a condition that begins to listen holds at once. With Every it also does when there is no such cell.
enum class AtFirst { Never, ForAny, ForEvery };

/// `Wanted` is the accessor of the condition's component.
template <auto Wanted>
class CellConditionSystem : public ReactiveSystem<GameEntity> {
public:
    // Pairs the changed cells with the listening conditions, since several conditions may be about
    // the same cell and one without a tag is about whichever cell comes.
    void React(std::span<GameEntity* const> cells) override {
        for (const GameEntity* cell : cells) {
            for (QuestEntity* condition : listening_->GetEntities()) {
                if (!IsAbout(*condition, *cell)) continue;
                const bool holds = test_(*cell, std::invoke(Wanted, *condition));
                // Without clears_ a failed test writes nothing, so what was fulfilled earlier
                // stays so. With it, a level that is now 2 where 3 is wanted sets the condition
                // back to false.
                if (holds || clears_) condition->isConditionFulfilled(holds);
            }
        }
    }

protected:
    using Component = std::remove_cvref_t<std::invoke_result_t<decltype(Wanted), QuestEntity&>>;
    using Test = bool (*)(const GameEntity& cell, const Component& wanted);
    // True if the condition's component has a TileTag member. Filter, IsAbout and HoldsAtFirst all
    // turn on it, so adding or removing that member in a component changes which cells its system
    // looks at.
    static constexpr bool kHasTag = requires(Component c) { c.TileTag; };

    // What sets one system apart from another. By default it reacts to cells that enter the
    // watched group, is content with one passing cell at first, and keeps a condition fulfilled.
    struct Kind {
        Matcher<QuestEntity> condition;
        Matcher<GameEntity> watched;
        GroupEvent event = GroupEvent::Added;
        AtFirst atFirst = AtFirst::ForAny;
        bool clears = false;  // as soon as the cell no longer passes the test
    };

    // The test is a plain function pointer, so the lambdas of the concrete systems cannot capture
    // anything. All they know comes from the cell and the wanted component.
    CellConditionSystem(Contexts& contexts, const Kind& kind, Test test)
        : ReactiveSystem(contexts.game->CreateCollector(kind.watched, kind.event)),
          game_(*contexts.game),
          listening_(contexts.quest->GetGroup(QuestMatcher::AllOf(kind.condition, QuestMatcher::Listening))),
          watched_(contexts.game->GetGroup(kind.watched)),
          test_(test),
          clears_(kind.clears) {
        // With no subscription such a condition ignores what is already there and waits for a
        // later change.
        if (kind.atFirst == AtFirst::Never) return;
        firstCheck_ = listening_->Listen(GroupEvent::Added, [this, first = kind.atFirst](QuestEntity& c, int, void*) {
            // This writes only true. A condition that does not hold yet is left as it is, and
            // React may fulfil it later.
            if (HoldsAtFirst(c, first)) c.isConditionFulfilled(true);
        });
    }

private:
    // Changes are dropped while nobody listens, as the first check looks at the current state
    // anyway. Between being collected and being handled a cell may have been destroyed or have
    // lost its tag, and IsAbout reads the tag without asking whether it is there.
    bool Filter(GameEntity& cell) override {
        return listening_->count() > 0 && cell.isEnabled() && (!kHasTag || cell.hasQuestTag());
    }

    bool IsAbout(const QuestEntity& condition, const GameEntity& cell) const {
        if constexpr (kHasTag) {
            return std::invoke(Wanted, condition).TileTag == cell.questTag().Value;
        } else {
            return true;
        }
    }

    // Tagged cells are looked up by tag and not in the watched group. For a condition that waits
    // for something to go, the cells that pass are just those outside that group. The test must
    // therefore check by itself that a component is present before it reads it.
    bool HoldsAtFirst(const QuestEntity& condition, AtFirst first) const {
        const Component& wanted = std::invoke(Wanted, condition);
        const auto passes = [&](const GameEntity* cell) { return test_(*cell, wanted); };
        if constexpr (kHasTag) {
            const EntitySet<GameEntity>& cells = game_.GetEntitiesWithQuestTag(wanted.TileTag);
            // If two cells share the tag and one of them passes, ForAny holds and ForEvery does
            // not.
            return first == AtFirst::ForEvery ? std::ranges::all_of(cells, passes) : std::ranges::any_of(cells, passes);
        } else {
            // Without a tag the candidates are the watched cells, and one that passes is enough
            // whatever `first` says.
            return std::ranges::any_of(watched_->GetEntities(), passes);
        }
    }

    const GameContext& game_;
    Group<QuestEntity>* const listening_;
    Group<GameEntity>* const watched_;
    const Test test_;
    const bool clears_;
    // Declared last, so it is destroyed before the members that its callback reads.
    engine::Subscription firstCheck_;
};

// Looks at each resource by itself and treats up to 0.01 as nothing. Two resources of 0.008 each
// do not add up to goods, while a single one of 0.02 does.
bool HoldsGoods(const GameEntity& cell) {
    constexpr double kNothing = 0.01;
    return cell.hasResourceTable() &&
           std::ranges::any_of(cell.resourceTable().Amount,
                               [](const ResourceList::Rse& entry) { return entry.V > kNothing; });
}

}  // namespace

// The condition names no tile, so one watched cell with the building fulfils it. It stays
// fulfilled when that building is gone later.
class AnyTileHasBuildingConditionSystem : public CellConditionSystem<&QuestEntity::anyTileHasBuildingCondition> {
public:
    explicit AnyTileHasBuildingConditionSystem(Contexts& contexts)
        : CellConditionSystem(contexts,
                              {.condition = QuestMatcher::AnyTileHasBuildingCondition,
                               .watched = GameMatcher::AllOf(GameMatcher::Building, GameMatcher::PlayerOwned)},
                              [](const GameEntity& cell, const AnyTileHasBuildingCondition& wanted) {
                                  return cell.hasBuilding() && cell.building().Data == wanted.BuildingType;
                              }) {}
};
SYSTEM(AnyTileHasBuildingConditionSystem)

class TerrainTypeIsPlayerOwnedConditionSystem
    : public CellConditionSystem<&QuestEntity::terrainTypeIsPlayerOwnedCondition> {
public:
    explicit TerrainTypeIsPlayerOwnedConditionSystem(Contexts& contexts)
        : CellConditionSystem(contexts,
                              {.condition = QuestMatcher::TerrainTypeIsPlayerOwnedCondition,
                               .watched = GameMatcher::AllOf(GameMatcher::PlayerOwned, GameMatcher::Terrain)},
                              [](const GameEntity& cell, const TerrainTypeIsPlayerOwnedCondition& wanted) {
                                  // Checked again although the watched group asks for both,
                                  // because a collected cell may have changed before it is
                                  // handled.
                                  return cell.isPlayerOwned() && cell.hasTerrain() &&
                                         cell.terrain().Type == wanted.Type;
                              }) {}
};
SYSTEM(TerrainTypeIsPlayerOwnedConditionSystem)

class BuildingStorageFullConditionSystem : public CellConditionSystem<&QuestEntity::buildingStorageFullCondition> {
public:
    // A storage that is already full when the condition begins to listen does not count by itself.
    // The cell must be reported again with the flag set.
    explicit BuildingStorageFullConditionSystem(Contexts& contexts)
        : CellConditionSystem(contexts,
                              {.condition = QuestMatcher::BuildingStorageFullCondition,
                               .watched = GameMatcher::AllOf(GameMatcher::CellState, GameMatcher::Building,
                                                             GameMatcher::Terrain, GameMatcher::QuestTag),
                               .atFirst = AtFirst::Never},
                              [](const GameEntity& cell, const BuildingStorageFullCondition&) {
                                  return cell.hasBuilding() &&
                                         CellStateTools::HasAllCellStateFlags(cell, CellStates::OutputStorageFull);
                              }) {}
};
SYSTEM(BuildingStorageFullConditionSystem)

class BuildingStorageNotEmptyConditionSystem
    : public CellConditionSystem<&QuestEntity::buildingStorageNotEmptyCondition> {
public:
    // Goods that lie in the storage when the condition begins to listen fulfil it at once, unlike
    // the condition for a full storage. It stays fulfilled after they are collected.
    explicit BuildingStorageNotEmptyConditionSystem(Contexts& contexts)
        : CellConditionSystem(
              contexts,
              {.condition = QuestMatcher::BuildingStorageNotEmptyCondition,
               .watched = GameMatcher::AllOf(GameMatcher::ResourceTable, GameMatcher::Building, GameMatcher::Terrain,
                                             GameMatcher::QuestTag)},
              [](const GameEntity& cell, const BuildingStorageNotEmptyCondition&) { return HoldsGoods(cell); }) {}
};
SYSTEM(BuildingStorageNotEmptyConditionSystem)

class TileHasBuildingConditionSystem : public CellConditionSystem<&QuestEntity::tileHasBuildingCondition> {
public:
    // Since it clears, a tagged tile that is reported with another building takes the fulfilment
    // back.
    explicit TileHasBuildingConditionSystem(Contexts& contexts)
        : CellConditionSystem(contexts,
                              {.condition = QuestMatcher::TileHasBuildingCondition,
                               .watched = GameMatcher::AllOf(GameMatcher::Building, GameMatcher::QuestTag),
                               .clears = true},
                              [](const GameEntity& cell, const TileHasBuildingCondition& wanted) {
                                  return cell.hasBuilding() && cell.building().Data == wanted.BuildingType;
                              }) {}
};
SYSTEM(TileHasBuildingConditionSystem)

class TileHasCollectionAutomationConditionSystem
    : public CellConditionSystem<&QuestEntity::tileHasCollectionAutomationCondition> {
public:
    explicit TileHasCollectionAutomationConditionSystem(Contexts& contexts)
        : CellConditionSystem(
              contexts,
              {.condition = QuestMatcher::TileHasCollectionAutomationCondition,
               .watched = GameMatcher::AllOf(GameMatcher::ResourceCollectorTarget, GameMatcher::QuestTag)},
              [](const GameEntity& cell, const TileHasCollectionAutomationCondition&) {
                  // The first check also gets tagged cells that are no collector target, so the
                  // flag has to be asked for here.
                  return cell.isResourceCollectorTarget();
              }) {}
};
SYSTEM(TileHasCollectionAutomationConditionSystem)

class TileHasLevelConditionSystem : public CellConditionSystem<&QuestEntity::tileHasLevelCondition> {
public:
    explicit TileHasLevelConditionSystem(Contexts& contexts)
        : CellConditionSystem(contexts,
                              {.condition = QuestMatcher::TileHasLevelCondition,
                               .watched = GameMatcher::AllOf(GameMatcher::Level, GameMatcher::QuestTag),
                               .clears = true},
                              [](const GameEntity& cell, const TileHasLevelCondition& wanted) {
                                  // Higher levels pass too: with 3 wanted, 3 and 5 hold and 2 does
                                  // not. A tagged cell without a level fails instead of being
                                  // read.
                                  return cell.hasLevel() && cell.level().Data >= wanted.Level;
                              }) {}
};
SYSTEM(TileHasLevelConditionSystem)

class TileIsPlayerOwnedConditionSystem : public CellConditionSystem<&QuestEntity::tileIsPlayerOwnedCondition> {
public:
    // The first check fulfils this at once if a cell with the tag is already owned.
    explicit TileIsPlayerOwnedConditionSystem(Contexts& contexts)
        : CellConditionSystem(
              contexts,
              {.condition = QuestMatcher::TileIsPlayerOwnedCondition,
               .watched = GameMatcher::AllOf(GameMatcher::PlayerOwned, GameMatcher::QuestTag),
               .clears = true},
              [](const GameEntity& cell, const TileIsPlayerOwnedCondition&) { return cell.isPlayerOwned(); }) {}
};
SYSTEM(TileIsPlayerOwnedConditionSystem)

class TileHasNoConstructionConditionSystem : public CellConditionSystem<&QuestEntity::tileHasNoConstructionCondition> {
public:
    // The end of a construction shows as the cell leaving the watched group, hence the Removed
    // event. A cell that left it by losing its tag is dropped by Filter. At first no cell with the
    // tag may be under construction.
    explicit TileHasNoConstructionConditionSystem(Contexts& contexts)
        : CellConditionSystem(
              contexts,
              {.condition = QuestMatcher::TileHasNoConstructionCondition,
               .watched = GameMatcher::AllOf(GameMatcher::Construction, GameMatcher::QuestTag),
               .event = GroupEvent::Removed,
               .atFirst = AtFirst::ForEvery},
              [](const GameEntity& cell, const TileHasNoConstructionCondition&) { return !cell.hasConstruction(); }) {}
};
SYSTEM(TileHasNoConstructionConditionSystem)

class TileHasNoTimerConditionSystem : public CellConditionSystem<&QuestEntity::tileHasNoTimerCondition> {
public:
    explicit TileHasNoTimerConditionSystem(Contexts& contexts)
        : CellConditionSystem(contexts,
                              {.condition = QuestMatcher::TileHasNoTimerCondition,
                               .watched = GameMatcher::AllOf(GameMatcher::Waiting, GameMatcher::QuestTag),
                               .event = GroupEvent::Removed,
                               .atFirst = AtFirst::ForEvery},
                              [](const GameEntity& cell, const TileHasNoTimerCondition&) {
                                  // The system wakes when Waiting goes, but a cell that still has
                                  // a timestamp at that moment does not pass. Both must be gone.
                                  return !cell.isWaiting() && !cell.hasTimestamp();
                              }) {}
};
SYSTEM(TileHasNoTimerConditionSystem)

}  // namespace game
