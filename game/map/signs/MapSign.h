#pragma once
#include "engine/render/PaintedGraphic.h"
#include "game/lib/HexCoord.h"

namespace game {

class Contexts;

/// A flat sign that belongs to a cell, painted in units of the interface. All signs in the view are equally large; they
/// shrink as the camera rises above its resting height. One that has no room fades away.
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
    /// Whether a button or a panel cuts it.
    bool IsCut(const engine::Camera& camera);
    /// Whether it is seen at the pixel.
    bool IsAt(engine::Vector2 pixel, const engine::Camera& camera);

    /// It comes or goes within a moment.
    void SetRoom(bool hasRoom) { hasRoom_ = hasRoom; }
    bool HasRoom() const { return hasRoom_; }
    void Fade(float seconds);
    /// As if it had never had room.
    void Vanish();
    bool IsGone() const { return clarity_ == 0; }

protected:
    MapSign() : PaintedGraphic(2) {}

    float Clarity() const { return clarity_; }
    float AlphaFor(const engine::Camera&) const override { return IsPanelOpen ? 0 : clarity_; }
    engine::PaintPlace Place(const engine::Camera& camera) const override;

private:
    bool hasRoom_ = true;
    float clarity_ = 1;
};

}  // namespace game
