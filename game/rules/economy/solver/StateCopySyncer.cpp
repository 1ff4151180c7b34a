/*
 * Repeats the changes of one game in a second set of contexts. Events of the source only fill
 * three lists, of created, changed and gone entities; the copy itself is touched in Update alone.
 * Update works the lists off as gone, changed, created, and then brings the other contexts and the
 * grids up to date. The map mirrored_ pairs each followed entity with its copy and owns the record
 * that changed_ and the event handlers point to.
 */
#include "game/rules/economy/solver/StateCopySyncer.h"

#include <algorithm>

#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/land/PathCacheExt.h"
#include "game/rules/land/TerrainTools.h"
#include "game/rules/prestige/PrestigeExtension.h"
#include "game/rules/research/TechStateTools.h"

namespace game {
namespace {

using Lookup = GameComponentsLookup;

/// What saves hold, but for timers.
ComponentMask FollowedComponents() {
    ComponentMask followed;
    for (int index = 0; index < Lookup::TotalComponents; ++index) {
        if (GameEntity::Info().components[index].schema) followed.Add(index);
    }
    for (const int timer : {Lookup::CurrentTime, Lookup::Timestamp, Lookup::Waiting, Lookup::WaitTimeOvershoot})
        followed.Remove(timer);
    return followed;
}
// Add and MarkChanged both consult this mask, so the first copy and the later ones cover the same
// components.
const ComponentMask kFollowed = FollowedComponents();

bool IsCart(const GameEntity& entity) {
    return entity.hasFsmData() && entity.fsmData().Type == FsmData_FsmType::ResourceCollector;
}

// Goes by what the source holds now, not by what happened to it. One call therefore serves for a
// component that was added, replaced or removed, or all of these in turn.
void CopyComponent(const GameEntity& from, GameEntity& to, int index) {
    const ComponentInfo& info = GameEntity::Info().components[index];
    if (!from.HasComponent(index)) {
        if (to.HasComponent(index)) to.RemoveComponent(index);
    } else if (info.copy) {
        void* component = to.CreateComponent(index);
        info.copy(from.GetComponent(index), component);
        to.ReplaceComponent(index, component);
    } else if (!to.HasComponent(index)) {
        // A component without a copy function is matched by its presence only, so one that is
        // already there needs nothing.
        to.AddComponent(index, nullptr);
    }
}

}  // namespace

StateCopySyncer::StateCopySyncer(Contexts& source, Contexts& copy) : source_(source), copy_(copy) {
    // What exists already is queued like anything new, so the first Update copies the whole game.
    for (GameEntity* entity : source.game->GetEntities()) created_.push_back(entity);
    // The second event comes before the destruction, while MarkGone can still ask the entity for
    // its terrain.
    listening_ = {source.game->OnEntityCreated.Subscribe([this](GameEntity& entity) { created_.push_back(&entity); }),
                  source.game->OnEntityWillBeDestroyed.Subscribe([this](GameEntity& entity) { MarkGone(entity); })};
}

void StateCopySyncer::Update() {
    // An entity may have become a cart after it was mirrored, and then its copy has to go.
    // MarkGone puts null in its place in changed_ and leaves the size alone, so the loop stays
    // valid.
    for (size_t i = 0; i < changed_.size(); ++i) {
        if (changed_[i] && IsCart(*changed_[i]->source)) MarkGone(*changed_[i]->source);
    }
    for (GameEntity* entity : gone_) copy_.game->DestroyEntity(entity);
    gone_.clear();
    for (Mirrored* mirrored : changed_) {
        if (mirrored) CopyChanges(*mirrored);
    }
    changed_.clear();
    // Components are added after creation, so only now can a cart be told from the rest. The
    // reference is empty if the entity has already gone again.
    for (const EntityRef<GameEntity>& entity : created_) {
        if (entity && !IsCart(*entity)) Add(*entity);
    }
    created_.clear();
    CopyOtherContexts();
    // Comes last, because the grids are built from the copied entities.
    UpdateGrids();
}

void StateCopySyncer::Add(GameEntity& source) {
    auto& mirrored = mirrored_[&source];
    // Held by pointer so that its address survives a rehash of the map; the handlers below and
    // changed_ keep that address.
    mirrored = std::make_unique<Mirrored>(Mirrored{&source, copy_.game->CreateEntity()});
    for (const int index : source.GetComponentIndices()) {
        if (kFollowed.Has(index)) CopyComponent(source, *mirrored->copy, index);
    }
    cellsChanged_ |= source.hasTerrain();
    const auto mark = [this, it = mirrored.get()](Entity&, int index, auto&&...) { MarkChanged(*it, index); };
    mirrored->listening = {source.OnComponentAdded().Subscribe(mark), source.OnComponentReplaced().Subscribe(mark),
                           source.OnComponentRemoved().Subscribe(mark)};
}

void StateCopySyncer::MarkChanged(Mirrored& mirrored, int index) {
    if (!kFollowed.Has(index)) return;
    // An empty mask means that the record is not listed yet, so each one stands in changed_ once
    // at most.
    if (mirrored.changed.IsEmpty()) changed_.push_back(&mirrored);
    mirrored.changed.Add(index);
}

void StateCopySyncer::MarkGone(const GameEntity& source) {
    const auto found = mirrored_.find(&source);
    // Carts are not mirrored, nor are entities created since the last Update.
    if (found == mirrored_.end()) return;
    gone_.push_back(found->second->copy);
    cellsChanged_ |= source.hasTerrain();
    // The record is deleted on the next line, so its pointer must leave the list first.
    std::ranges::replace(changed_, found->second.get(), nullptr);
    mirrored_.erase(found);
}

void StateCopySyncer::CopyChanges(Mirrored& mirrored) {
    // Emptying the mask lets the next change list this record again.
    const ComponentMask changed = std::exchange(mirrored.changed, {});
    for (const int index : changed) CopyComponent(*mirrored.source, *mirrored.copy, index);
}

/// Of the other contexts the solver only needs to know how far the player is, and whether research wants science.
void StateCopySyncer::CopyOtherContexts() {
    GameMetaStateContext& meta = *copy_.gameMetaState;
    const double prestige = PrestigeExtension::GetCurrentPrestige(*source_.gameMetaState);
    if (!meta.hasPrestige() || meta.prestige().Value != prestige) meta.ReplacePrestige(prestige);

    const bool isResearching = TechStateTools::IsTechResearchActive(*source_.gameMetaState);
    GameMetaStateEntity* research = TechStateTools::GetActiveResearch(meta);
    if (isResearching && !research) {
        research = meta.CreateEntity();
        // Stands for whatever research is running; which one it is does not get copied.
        research->AddTechStateInfo("INVALID_COPY", {});
        research->isTechResearchActive(true);
    } else if (!isResearching && research) {
        meta.DestroyEntity(research);
    }
}

/// The copy has grids over its own cells, and ways over them.
void StateCopySyncer::UpdateGrids() {
    if (cellsChanged_ && copy_.game->hasTerrainData()) TerrainTools::CreateTerrainGridsFromEntities(*copy_.game);
    cellsChanged_ = false;

    if (copy_.cache->hasVillageToolsCache()) copy_.cache->villageToolsCache().ClosestVillageCenter.clear();
    CacheContext& cache = *source_.cache;
    const int version = cache.hasPathCacheVersion() ? cache.pathCacheVersion().Version : 0;
    // Stores the new version and compares the old one in one step: going from 3 to 4 clears the
    // paths once, and the next Update finds 4 and leaves them.
    if (std::exchange(pathCacheVersion_, version) != version) PathCacheExt::ClearPathCache(*copy_.cache);
}

}  // namespace game
