#include "game/rules/research/TechStateTools.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <stdexcept>

#include "game/content/BalanceTools.h"
#include "game/content/ContentVersions.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/rules/building/ContentUnlockTools.h"

namespace game {

namespace {

GameMetaStateEntity* StateOf(Contexts& contexts, const std::string& techId) {
    return contexts.gameMetaState->GetEntityWithTechStateInfo(techId);
}

int LevelOf(const GameMetaStateEntity* state) { return state && state->hasLevel() ? state->level().Data : 0; }

GameMetaStateEntity* CreateState(Contexts& contexts, const std::string& techId, int level) {
    GameMetaStateEntity* const state = contexts.gameMetaState->CreateEntity();
    state->AddTechStateInfo(techId, ResourceList{}.Copy());
    state->AddLevel(level);
    return state;
}

/// The first version of the content that has the building.
int FirstVersionWith(BuildingType type) {
    constexpr int kNever = std::numeric_limits<int>::max();
    switch (type) {
        case BuildingType::Village:
        case BuildingType::SpiceFarm:
        case BuildingType::SaltMine:
        case BuildingType::Distillery:
        case BuildingType::CuringShop:
        case BuildingType::Tavern:
        case BuildingType::CoalMine:
        case BuildingType::MasonShop:
        case BuildingType::IronMine:
        case BuildingType::EngineeringHall:
        case BuildingType::Smelter:
        case BuildingType::Blacksmith:
        case BuildingType::Apothecary:
        case BuildingType::AlchemistTower:
        case BuildingType::Laboratory:
        case BuildingType::DyeWorks:
        case BuildingType::Scriptorium:
        case BuildingType::Guildhall:
        case BuildingType::Portal:
        case BuildingType::WhalingPort:
            return kNever;
        case BuildingType::FishermanHut:
        case BuildingType::Quarry:
        case BuildingType::Bookbinder:
            return 9;
        case BuildingType::Kiln:
        case BuildingType::SquidFisher:
            return 11;
        case BuildingType::Bridge:
            return 12;
        case BuildingType::HerbalistHut:
        case BuildingType::OutcastHovel:
            return 13;
        case BuildingType::Bakery:
            return 14;
        case BuildingType::Castle:
        case BuildingType::Academy:
        case BuildingType::VillageCenter:
            return 15;
        case BuildingType::ButcherShop:
        case BuildingType::Carpentry:
        case BuildingType::MangroveFarm:
        case BuildingType::VolcanoOutpost:
        case BuildingType::Tunnel:
        case BuildingType::TradingPost:
            return 22;
        default:
            return 0;
    }
}

}  // namespace

GameMetaStateEntity* TechStateTools::GetActiveResearch(GameMetaStateContext& meta) {
    return meta
        .GetGroup(
            GameMetaStateMatcher::AllOf(GameMetaStateMatcher::TechResearchActive, GameMetaStateMatcher::TechStateInfo))
        ->GetSingleEntity();
}

bool TechStateTools::IsTechResearchActive(GameMetaStateContext& meta) { return GetActiveResearch(meta) != nullptr; }

const TechtreeEntry* TechStateTools::GetActiveResearchTechTreeEntry(GameMetaStateContext& meta) {
    const GameMetaStateEntity* const active = GetActiveResearch(meta);
    return active ? GetTech(active->techStateInfo().Id) : nullptr;
}

bool TechStateTools::IsActiveResearch(GameMetaStateContext& meta, const std::string& techId) {
    const GameMetaStateEntity* const active = GetActiveResearch(meta);
    return active && active->techStateInfo().Id == techId;
}

const TechtreeEntry* TechStateTools::GetTech(const std::string& techId) {
    return BalanceTools::Data().Techtree.Data.Find(techId);
}

int TechStateTools::GetCurrentLevel(Contexts& contexts, const std::string& techId) {
    return GetTech(techId) ? LevelOf(StateOf(contexts, techId)) : 0;
}

int TechStateTools::GetMaxLevel(const std::string& techId) {
    const TechtreeEntry* const tech = GetTech(techId);
    if (!tech || tech->Cost.empty()) return 0;
    if (tech->Cost.size() > 1) return static_cast<int>(tech->Cost.size());
    return std::max(static_cast<int>(BalanceTools::Data().TechtreeBasicUpgradeData.Data.size()) - 1, 0);
}

bool TechStateTools::IsComplete(Contexts& contexts, const std::string& techId) {
    return GetCurrentLevel(contexts, techId) >= GetMaxLevel(techId);
}

bool TechStateTools::IsUnlocked(Contexts& contexts, const std::string& techId, bool checkCastle) {
    if (checkCastle && IsTechUnlockedFromCastle(techId) > GetCastleLevel(contexts)) return false;
    return GetCurrentLevel(contexts, techId) > 0;
}

int TechStateTools::GetCastleLevel(Contexts& contexts) {
    const GameEntity* const castle =
        contexts.game->hasTerrainEntityGrid() ? GridEntityExt::GetCastleCell(*contexts.game) : nullptr;
    return castle && castle->hasLevel() ? castle->level().Data : 0;
}

int TechStateTools::IsTechUnlockedFromCastle(const std::string& techId) {
    const TechtreeEntry* const tech = GetTech(techId);
    if (!tech) return -1;
    const int level = CastleUnlocks::GetLevelForBuildingUnlock(tech->Building);
    return level != -1 ? level : CastleUnlocks::GetLevelForTerrainUnlock(tech->Terrain);
}

bool TechStateTools::HasMissingDependencies(Contexts& contexts, const std::string& techId) {
    const TechtreeEntry* const tech = GetTech(techId);
    if (!tech) return false;
    for (size_t i = 0; i < tech->Prereq.size(); ++i) {
        const GameMetaStateEntity* const state = StateOf(contexts, tech->Prereq[i]);
        const int needed = i < tech->PrereqLvl.size() ? tech->PrereqLvl[i] : 1;
        if (!state || !state->hasLevel() || state->level().Data < needed) return true;
    }
    return false;
}

bool TechStateTools::IsNotImplementedYet(Contexts& contexts, const std::string& techId) {
    const TechtreeEntry* const tech = GetTech(techId);
    if (!tech) return false;
    using namespace ContentVersionManager;
    const int version = BalanceTools::Data().DataVersion;
    const bool hasAdjacency = version >= FIRST_CONTENT_VERSION_WITH_ADJACENCY_RESEARCH && tech->Tier <= 5;
    if (tech->Type == TechType::Adjacency && !hasAdjacency) return true;
    const bool isDone = version < FIRST_CONTENT_VERSION_WITH_FREE_TILES && GetCurrentLevel(contexts, techId) > 0;
    if (tech->Type == TechType::TileUnlock && isDone) return true;
    return IsBuildingNotImplementedYet(tech->Building);
}

bool TechStateTools::IsBuildingNotImplementedYet(BuildingType type) {
    return std::abs(BalanceTools::Data().DataVersion) < FirstVersionWith(type);
}

std::string TechStateTools::FindTechIdForBuilding(BuildingType type) {
    for (const auto& [id, tech] : BalanceTools::Data().Techtree.Data) {
        const bool unlocks =
            tech.Type != TechType::Invalid && tech.Type != TechType::TileUnlock && tech.Type != TechType::Adjacency;
        if (unlocks && tech.Building == type) return id;
    }
    return {};
}

std::string TechStateTools::FindTechIdForTerrain(TerrainType terrain) {
    for (const auto& [id, tech] : BalanceTools::Data().Techtree.Data) {
        if (tech.Type == TechType::TileUnlock && tech.Terrain == terrain) return id;
    }
    return {};
}

std::string TechStateTools::Terrain2TechId(TerrainType terrain) {
    switch (terrain) {
        case TerrainType::Grassland:
        case TerrainType::Forest:
        case TerrainType::Mountain:
        case TerrainType::Water:
        case TerrainType::Swamp:
            return "Tech." + ToString(terrain) + "Settlement";
        default:
            return {};
    }
}

void TechStateTools::StartResearch(Contexts& contexts, const std::string& techId) {
    PauseResearch(contexts);
    GameMetaStateEntity* state = StateOf(contexts, techId);
    if (!state) state = CreateState(contexts, techId, 0);
    state->isTechResearchActive(true);
    contexts.gameMetaState->ReplaceTechResearchLastActive(techId);
    ContextsExt::NotePlayersAct(contexts);
}

void TechStateTools::PauseResearch(Contexts& contexts) {
    if (GameMetaStateEntity* const active = GetActiveResearch(*contexts.gameMetaState))
        active->isTechResearchActive(false);
}

bool TechStateTools::UnlockTechImmediate(Contexts& contexts, const std::string& techId) {
    if (StateOf(contexts, techId)) return false;
    CreateState(contexts, techId, 1);
    ProcessUnlock(contexts, techId);
    return true;
}

bool TechStateTools::LevelupTechImmediate(Contexts& contexts, const std::string& techId) {
    GameMetaStateEntity* const state = StateOf(contexts, techId);
    if (!state) return false;
    state->ReplaceLevel(LevelOf(state) + 1);
    state->ReplaceTechStateInfo(state->techStateInfo());
    ProcessUnlock(contexts, techId);
    return true;
}

void TechStateTools::UnlockOrLevelupTechImmediate(Contexts& contexts, const std::string& techId) {
    if (!UnlockTechImmediate(contexts, techId)) LevelupTechImmediate(contexts, techId);
}

void TechStateTools::ResetTech(Contexts& contexts, const std::string& techId) {
    if (GameMetaStateEntity* const state = StateOf(contexts, techId)) contexts.gameMetaState->DestroyEntity(state);
}

void TechStateTools::ProcessUnlock(Contexts& contexts, const std::string& techId) {
    const TechtreeEntry* const tech = GetTech(techId);
    if (!tech) return;
    const BuildingType building = tech->Building;
    switch (tech->Type) {
        case TechType::Invalid:
        case TechType::Adjacency:
            return;
        case TechType::TileUnlock:
            return ContentUnlockTools::UnlockTerrain(contexts, tech->Terrain);
        case TechType::Infrastructure:
            if (building == BuildingType::Castle) return;
            [[fallthrough]];
        case TechType::Generator:
        case TechType::Transport:
        case TechType::Refinery:
            return ContentUnlockTools::UnlockBuilding(contexts, building);
        case TechType::Connector:
            if (building != BuildingType::Bridge && building != BuildingType::Tunnel) return;
            for (int direction = 0; direction < 3; ++direction) {  // the base and its two variants follow each other
                const auto type = static_cast<BuildingType>(static_cast<int>(building) + direction);
                ContentUnlockTools::UnlockBuilding(contexts, type);
            }
            return;
    }
    throw std::out_of_range("A technology of an unknown type: " + techId);
}

void TechStateTools::ProcessAllUnlocks(Contexts& contexts) {
    for (const GameMetaStateEntity* state :
         contexts.gameMetaState->GetGroup(GameMetaStateMatcher::TechStateInfo)->GetEntities()) {
        const std::string id = state->techStateInfo().Id;
        if (IsUnlocked(contexts, id, false) && IsTechUnlockedFromCastle(id) == -1) ProcessUnlock(contexts, id);
    }
}

void TechStateTools::RecordResearchFinished(Contexts& contexts, const std::string& techId, int newLevel) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    OrderedMap<std::string, std::vector<int>> finished;
    if (meta.hasTechResearchFinishedQueue()) finished = meta.techResearchFinishedQueue().Data;
    finished[techId].push_back(newLevel);
    meta.ReplaceTechResearchFinishedQueue(std::move(finished));
}

void TechStateTools::ClearResearchFinishedQueue(Contexts& contexts) {
    if (contexts.gameMetaState->hasTechResearchFinishedQueue())
        contexts.gameMetaState->ReplaceTechResearchFinishedQueue({});
}

bool TechStateTools::HasFinishedResearchInQueue(Contexts& contexts) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    if (!meta.hasTechResearchFinishedQueue()) return false;
    return std::ranges::any_of(meta.techResearchFinishedQueue().Data,
                               [](const auto& tech) { return !tech.second.empty(); });
}

}  // namespace game
