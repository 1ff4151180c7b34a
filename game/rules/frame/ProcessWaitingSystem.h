#pragma once
#include <limits>
#include <optional>

#include "game/entities/Systems.h"
#include "game/entities/framework/EntitySet.h"

namespace game {

class Contexts;
class GameEntity;

/// Ends the waits that are over: production cycles, boosts, pauses of carts. What a wait took too long is left on the
/// entity for its next one, so that chained waits do not drift.
///
/// A walk over all that wait takes some frames, a fifth of them in each. Walks begin 0.2 to 2 seconds of game time
/// apart.
class ProcessWaitingSystem : public IExecuteSystem {
public:
    explicit ProcessWaitingSystem(Contexts& contexts) : contexts_(contexts) {}
    void Execute() override;

    static void ProcessEntity(GameEntity& entity, float clock);

private:
    void WalkOn(float clock);

    Contexts& contexts_;
    float lastUpdate_ = std::numeric_limits<float>::lowest();  // when the walk began
    std::optional<EntityRange<GameEntity>> walk_;
    size_t next_ = 0;
};

}  // namespace game
