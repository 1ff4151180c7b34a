#pragma once
#include <functional>

#include "engine/ui/Canvas.h"

namespace engine {

class Atlas;
struct PassView;

/// All canvases together. An interface that does not change is neither laid out nor painted, and costs a glance at the
/// place of each thing on it.
class Interface {
public:
    /// What the canvases over the screen fill, and how much of it camera holes and gesture bars cover. The window sets
    /// the size itself.
    static void SetScreen(Vector2 pixels, Edges covered = {});
    static Vector2 ScreenSize();
    static Edges Covered();

    /// Lays out and paints what has changed. The application calls it once a frame, after everything else has run.
    static void Update();
    /// Everything that is drawn, in pixels over the screen and in world places in the world.
    static const PaintBatch& Batch(Canvas::Space space);
    /// With every picture and letter that the batches show.
    static engine::Atlas& Atlas();
    /// Draws one more batch of pictures and letters, inside a pass of the renderer.
    static void Draw(const PaintBatch& batch, const PassView& view);

    /// The topmost part under a pixel that takes touches; none where the map shows.
    static CanvasPart* Hit(Vector2 pixel);
    /// Has the last word on what is touched at a pixel, until it is taken away with an empty one.
    using TouchFilter = std::function<CanvasPart*(CanvasPart* hit, Vector2 pixel)>;
    static void SetTouchFilter(TouchFilter filter);

    /// How many graphics have been painted since the start.
    static int PaintedCount();
    static void CountPainted();

private:
    friend class Canvas;
    static void Enter(Canvas& canvas);
    static void Leave(Canvas& canvas);
    static void Sort();
    static CanvasPart* TopmostAt(Vector2 pixel);
};

/// Keeps its rectangle clear of what covers the screen.
class SafeArea final : public View {
public:
    void OnEnabled() override;
    void OnFrame() override;

private:
    void Fit();
    Edges covered_;
    float scale_ = 0;
};

}  // namespace engine
