#pragma once
#include <vector>

#include "engine/render/WorldGraphic.h"
#include "game/rules/transport/TransportRoutes.h"

namespace game {

/// The way of goods from one place to another: steps that lie on the land and run with the goods, below all signs.
class WorldSpaceArrow final : public engine::WorldGraphic {
public:
    WorldSpaceArrow() { SetSortingOrder(1); }

    engine::Color Normal, Insufficient, Link;

    /// `size` says how much flows, from 0 to 1.
    void SetData(engine::Vector3 source, engine::Vector3 dest, float size, TransportMode mode, float alpha);

protected:
    void AddTo(engine::PaintBatch& batch, const engine::Camera& camera) override;

private:
    void PaintStep();

    engine::Vector3 source_, dest_;
    engine::Color color_;
    float size_ = 1;
    std::vector<engine::PaintVertex> step_;
    int atlasGeneration_ = -1;
};

}  // namespace game
