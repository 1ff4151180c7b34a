#pragma once
#include <memory>
#include <stdexcept>

#include "engine/time/Clock.h"
#include "game/content/BalanceTools.h"
#include "game/content/GameData.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/building/BuildingPrices.h"
#include "game/rules/frame/SystemTree.h"
#include "game/rules/quests/PassedQuests.h"
#include "game/rules/research/TechStateTools.h"
#include "tests/game/Content.h"

namespace game {

/// A whole game on a map of the campaign, with the game's own content and all systems that the program has, but nothing to
/// see.
class World {
public:
    explicit World(int mapId = 0, bool useDebugSystems = false) {
        // The solver's results then come at the same frames in every run.
        engine::Clock::Main().DriveByHand(engine::DateTimeOffset::FromUnixSeconds(1'700'000'000));
        BalanceTools::InitForContext(contexts);
        contexts.gameMetaState->SetMapCampaignNext(mapId);
        PassedQuests::CompleteAllButGoals(contexts);
        systems_ = SystemTree::Create(contexts, {.loadSaveEnabled = false, .useDebugSystems = useDebugSystems});
        systems_->Initialize();
        Play(0.1f);
    }
    ~World() { systems_->TearDown(); }

    /// Lets the game clock run, in frames of a thirtieth of a second unless told otherwise.
    void Play(float seconds, float frame = 1.0f / 30) {
        for (float left = seconds; left > 0; left -= frame) {
            contexts.game->ReplaceCurrentTime(contexts.game->currentTime().Time + frame);
            sinceTick_ += frame;
            if (sinceTick_ >= 1) {
                sinceTick_ -= 1;
                contexts.gameEvents->CreateEntity()->AddTickEvent(1);
            }
            systems_->Execute();
            systems_->Cleanup();
        }
    }

    void PlayFrames(int count) {
        for (int i = 0; i < count; ++i) Play(1.0f / 30);
    }

    /// All technologies.
    void Research(int level) {
        for (const auto& [id, tech] : BalanceTools::Data().Techtree.Data) {
            for (int i = 0; i < level; ++i) TechStateTools::UnlockOrLevelupTechImmediate(contexts, id);
        }
    }
    void FillTheStores() {
        for (const ResourceType type : {ResourceType::Food, ResourceType::Wood, ResourceType::Science})
            Stock().SetResource(type, 1e30);
    }
    /// Land with nothing on it.
    GameEntity& Shape(HexCoord place, TerrainType terrain) {
        GameEntity& cell = Cell(place);
        if (cell.hasBuilding()) cell.RemoveBuilding();
        if (cell.hasRareResource()) cell.RemoveRareResource();
        contexts.game->terrainData().Data[place] = terrain;
        cell.ReplaceTerrain(terrain);
        return cell;
    }

    GameEntity& Cell(HexCoord place) { return *GridEntityExt::GetGridEntity(*contexts.game, place); }
    GameEntity& Castle() { return *GridEntityExt::GetCastleCell(*contexts.game); }
    ResourceList& Stock() { return Castle().resourceTable().Amount; }

    void Order(HexCoord place, BuildingType type, int amount = 1, bool forceReplace = false) {
        contexts.input->CreateEntity()->AddBuildInputCommand(place, type, amount, forceReplace, 0);
    }

    Feature& Systems() const { return *systems_; }

    Contexts contexts;

private:
    const GameContent content_;
    std::unique_ptr<Feature> systems_;
    float sinceTick_ = 0;
};

}  // namespace game
