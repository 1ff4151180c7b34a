#pragma once
#include <array>
#include <memory>
#include <unordered_map>
#include <vector>

#include "game/entities/GameContext.h"
#include "game/entities/framework/ComponentMask.h"

namespace game {

class Contexts;

/// Lets the solver's contexts follow a game. After an Update they hold the same land, buildings and boosts; carts and
/// timers are left out, since they change all the time and decide no flow. Between updates only the names of changed
/// components are noted, so the copy belongs to whoever solves with it.
class StateCopySyncer {
public:
    StateCopySyncer(Contexts& source, Contexts& copy);
    StateCopySyncer(const StateCopySyncer&) = delete;
    StateCopySyncer& operator=(const StateCopySyncer&) = delete;

    /// Copies what has changed since the last time.
    void Update();

private:
    struct Mirrored {
        GameEntity* source;
        GameEntity* copy;
        ComponentMask changed;
        std::array<engine::Subscription, 3> listening;
    };

    void Add(GameEntity& source);
    void MarkChanged(Mirrored& mirrored, int index);
    void MarkGone(const GameEntity& source);
    void CopyChanges(Mirrored& mirrored);
    void CopyOtherContexts();
    void UpdateGrids();

    Contexts& source_;
    Contexts& copy_;
    std::unordered_map<const GameEntity*, std::unique_ptr<Mirrored>> mirrored_;
    std::vector<EntityRef<GameEntity>> created_;
    std::vector<Mirrored*> changed_;  // none in the place of one that has gone
    std::vector<GameEntity*> gone_;   // of the copy
    int pathCacheVersion_ = 0;
    bool cellsChanged_ = false;
    std::array<engine::Subscription, 2> listening_;
};

}  // namespace game
