#pragma once
#include <deque>

#include "engine/render/Particles.h"
#include "engine/ui/RectTransform.h"
#include "game/lib/SceneSingleton.h"

namespace game {

/// Sparks that fly from a point of the interface to a place of the world. Its first child has the particles; four of
/// them can be on their way, and a fifth takes the oldest.
class SpeedupLaserEffect final : public SceneSingleton<SpeedupLaserEffect> {
public:
    engine::Handle<engine::RectTransform> LaserStartPoint;

    void OnStarted() override;
    void Go(engine::Vector3 goal);

private:
    std::deque<engine::Particles*> children_;  // they live as long as the effect
};

}  // namespace game
