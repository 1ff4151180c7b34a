#pragma once
#include "engine/ui/Canvas.h"
#include "game/screens/quests/TutorialMessage.h"

namespace game {

class HexCell3D;

/// Keeps touches from everything but what a quest points at. The settings stay open, with all that they lead to, and so
/// does whatever lies above the tutorial: its own messages, questions, errors.
///
/// While the player is led through the first steps this also holds between two targets, and while a message is still to
/// come: nobody can close a panel or choose a tab that the next step needs.
class TutorialInputBlocker final : public engine::View {
public:
    void BlockExcept(engine::SceneObject& target);
    void BlockExcept(HexCell3D& cell);
    /// Not even a target is free, only the settings.
    void BlockAll();
    void Stop();
    /// Whether somebody points at something. The first steps alone do not count.
    bool IsBlocking() const { return isBlocking_; }
    /// Whether the settings, or something that they led to or that opened by itself, stand above the tutorial.
    static bool GivesWay();
    /// How high the cell's building reaches in the world.
    static float RoofOf(const HexCell3D& cell);
    /// Where a cell or a part of the screen is seen, in pixels.
    static engine::Rect PixelsOf(const HexCell3D& cell);
    static engine::Rect PixelsOf(const engine::RectTransform& rect);

    void OnEnabled() override;
    void OnDisabled() override;

private:
    engine::CanvasPart* Filter(engine::CanvasPart* hit, engine::Vector2 pixel) const;
    bool IsAbove(const engine::CanvasPart& part) const;

    engine::Ref<engine::CanvasGroup> wall_{this};  // gets the touches that nobody else may have
    engine::Ref<TutorialMessage> message_{this};
    engine::Handle<engine::SceneObject> target_;
    engine::Handle<HexCell3D> cell_;
    bool isBlocking_ = false;
};

}  // namespace game
