#pragma once
#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "engine/input/Gestures.h"
#include "engine/render/Camera.h"
#include "engine/tween/Tween.h"
#include "engine/ui/View.h"
#include "game/lib/SceneSingleton.h"

namespace game {

class GameEntity;
class MyExplicitShape2;

/// Where a game begins to look from: the places of the camera and of its pivot, each below its parent.
class CameraPreset final : public engine::Component {
public:
    engine::Vector3 CamTransform{0, 14, -11.75f}, PivotTransform;
};

/// Moves the camera over the map. The pivot is the point of the ground that the camera looks at from its resting
/// height; drags pan it. Pinches and the wheel change the camera's height, and what lies under the fingers stays there.
/// The middle of the view stays near the map's land, unless a tile at its edge is to be seen beside a sheet.
class CameraController final : public SceneSingleton<CameraController, engine::View> {
public:
    float PanSpeed = 200;  // the gesture counts in world units divided by this
    float ZoomSpeed = 10;

    engine::SceneObject& Cam() const { return *cam_; }

    void ZoomToCastle(float time);
    void InstantZoomToCastle() { ZoomToCastle(0.1f); }
    /// Also brings the camera back to its resting height.
    void ZoomToPos(engine::Vector3 position, float time);
    /// With the offset the cell comes to stand a quarter below the upper edge, clear of panels, and the height stays.
    void ZoomToCell(const GameEntity& cell, bool vOffset);
    void ZoomToSelectedCellWithVOffset();
    /// Whether all of the cell is seen in a part of the screen.
    bool Shows(const GameEntity& cell, engine::Rect part) const;
    /// Whether a cell with its middle at that place of the screen would be.
    bool WouldShow(engine::Vector2 viewport, engine::Rect part) const;
    /// Brings the cell to the middle of a part of the screen, unless all of it is seen there already.
    void ShowWithin(const GameEntity& cell, engine::Rect part);
    /// The same for as long as something covers the rest of the screen.
    void StepAside(const GameEntity& cell, engine::Rect part);
    /// Ends the way back, wherever it has come to. Answers whether there was one.
    bool StayAside() { return wayBack_.Kill(); }
    /// Back to where it stood before it stepped aside, unless something else has moved it since. If a button has
    /// brought the player to a cell that he could not tap from there, the selected one stays where he can.
    void StepBack(const GameEntity* brought, const GameEntity* selected);
    /// Ends a move, wherever it has come to. Answers whether there was one.
    bool Halt() { return moveTween_.Kill(); }
    /// By itself, to some place.
    bool IsMoving() const { return moveTween_.IsPlaying(); }
    /// Rises while the player moves the map himself.
    int Moves() const { return moves_; }
    /// Goes once around what it looks at.
    void Orbit360(float time);

    /// Shakes whatever camera there is, and leaves it where it was.
    static void Shake(float strength, float time);

    /// The nearest place where the middle of the view may be.
    engine::Vector3 WithinLand(engine::Vector3 place);

    /// Listens to a gesture until it is unhooked.
    void Hook(engine::TransformGesture& gesture);
    void Unhook(const engine::TransformGesture& gesture);

    void OnCreated() override;
    void OnEnabled() override { Hook(*gesture_); }
    void OnDisabled() override { Unhook(*gesture_); }
    void OnStarted() override;
    void OnFrame() override;
    void OnFixedStep() override;

private:
    void Pan(engine::Vector3 change);
    void Zoom(float scale, engine::Vector2 pixel);
    void MovePivot(engine::Vector3 way);
    void MeasureLand();
    /// Lets a place of the ground be seen at a place of the view. The height stays.
    void MoveTo(engine::Vector3 position, engine::Vector2 viewport);
    /// The middle of the view, on the ground.
    engine::Vector3 LookedAt() const;
    bool ShowsTileAt(engine::Vector3 position, engine::Rect part) const;
    std::array<engine::Vector3, 4> EdgesOfTile(engine::Vector3 middle) const;
    engine::Vector3 AsSeenFromBack(const GameEntity& cell) const;
    void KeepInReach(const GameEntity& cell);
    engine::Routine ShowCastleOnceThereIsAMap();

    engine::Ref<engine::SceneObject> pivot_{this, "Pivot"}, cam_{this, "Pivot/WorldCam"};
    engine::Ref<CameraPreset> startGamePreset_{this};
    engine::TransformGesture* gesture_ = nullptr;
    std::vector<std::pair<const engine::TransformGesture*, engine::Subscription>> hooked_;
    engine::Vector3 camLocalBasePos_;
    engine::Vector3 panSpeed_;  // a sixtieth of a second's way
    bool isDragging_ = false;
    int moves_ = 0;
    engine::Tween moveTween_, heightTween_;
    engine::Tween wayBack_;                       // the move while it goes back
    std::optional<engine::Vector3> steppedFrom_;  // a place of the pivot

    std::shared_ptr<const MyExplicitShape2> measured_;  // the map whose land the limits hold
    // The view reaches this far on the smallest map too.
    static constexpr engine::Vector3 kLowestCorner{-30, 0, -28}, kHighestCorner{30, 0, 22};
    engine::Vector3 lowest_ = kLowestCorner, highest_ = kHighestCorner;
};

}  // namespace game
