#pragma once
#include "engine/ui/Bars.h"
#include "engine/ui/Label.h"
#include "game/entities/GameContext.h"

namespace game {

/// Counts down the timer of an entity: in a text, as a bar, or both.
class EntityTimeRemainingView final : public engine::View {
public:
    bool invertedProgress = false;  // the bar empties
    bool showSeconds = false;       // also while more than an hour is left

    /// None stops the clock.
    void SetObservationTarget(GameEntity* entity);

    void OnStarted() override;
    void OnEnabled() override { Tick(); }

private:
    void Tick();
    void ShowTime(float timeLeft);

    engine::Ref<engine::Label> text_{this, "text", engine::kOptional};
    engine::Ref<engine::ScrollBar> fillImage_{this, "bar", engine::kOptional};
    EntityRef<GameEntity> entity_;
    int shown_ = -1;  // seconds, or minutes where seconds are not shown
};

}  // namespace game
