#pragma once
#include <vector>

#include "engine/paint/PaintBatch.h"
#include "engine/scene/Component.h"
#include "game/features/transport/TransportRoutes.h"

namespace game {

/// The way of goods from one place to another: steps that lie on the land and run with the goods. All of them are drawn
/// in one go, over the map.
class WorldSpaceArrow final : public engine::Component {
public:
    engine::Color Normal, Insufficient, Link;

    /// `size` says how much flows, from 0 to 1.
    void SetData(engine::Vector3 source, engine::Vector3 dest, float size, TransportMode mode, float alpha);

    void OnEnabled() override;
    void OnDisabled() override;

private:
    friend class WorldSpaceArrows;
    void AddTo(engine::PaintBatch& batch);
    void PaintStep();

    engine::Vector3 source_, dest_;
    engine::Color color_;
    float size_ = 1;
    std::vector<engine::PaintVertex> step_;
    int atlasGeneration_ = -1;
};

}  // namespace game
