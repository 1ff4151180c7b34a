#pragma once
#include "engine/render/PaintedGraphic.h"
#include "game/lib/HexCoord.h"

namespace game {

class Contexts;

/// A flat sign that belongs to a cell, painted in units of the interface. All signs in the view are equally large; they
/// shrink as the camera rises above its resting height.
class MapSign : public engine::PaintedGraphic {
public:
    /// A panel lies over the map: only what calls for the player is still seen.
    static bool IsPanelOpen;

    /// Signs hang at the south corners of their cells, where no building stands.
    static engine::Vector3 PlaceAt(HexCoord cell, Contexts& contexts);

    /// From this height on the camera sees so many buildings that most signs would be in the way.
    static bool IsFarAway(const engine::Camera& camera);

    /// How far on the ground a place is from what the camera looks at.
    static float DistanceFromMiddle(const engine::Camera& camera, engine::Vector3 place);

    /// Whether the camera sees the other sign, and this one before or behind it.
    bool Touches(MapSign& other, const engine::Camera& camera);

protected:
    MapSign() : PaintedGraphic(2) {}

    float AlphaFor(const engine::Camera&) const override { return IsPanelOpen ? 0 : 1; }
    engine::PaintPlace Place(const engine::Camera& camera) const override;
};

}  // namespace game
