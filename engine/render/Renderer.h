#pragma once
#include <functional>

#include "engine/base/Event.h"
#include "engine/base/Math.h"
#include "engine/device/Image.h"
#include "engine/render/Frustum.h"

namespace engine {

/// What a frame consists of, in drawing order.
enum class Pass {
    World,   // meshes, lines, sprites and particles: depth-tested and multisampled
    Map,     // canvases that stand in the world and are drawn over it
    Screen,  // canvases over the screen
};

/// What a pass is drawn for.
struct PassView {
    int width = 0, height = 0;  // of the picture, in pixels
    Matrix4 toClip;             // from the world; in Pass::Screen from pixels, with 0, 0 at the lower left
    Vector3 focus;              // what the camera looks at
    float sight = 0;            // how much farther off than usual the haze begins; 0 in passes without any
};

/// Draws the frames. Whoever has something to show joins one of the passes. A drawer finds the picture so far bound and
/// the whole of it as viewport, and blending on for premultiplied colours; the depth test is on only in Pass::World.
class Renderer {
public:
    using Drawer = std::function<void(const PassView&)>;
    static Subscription Join(Pass pass, Drawer drawer);

    /// Finds what the main camera sees and tells those who came into view or left it. Runs in every frame, drawn or
    /// not.
    static void Look();
    /// Raised by Look, with what the main camera sees; not without a camera.
    static Event<const Frustum&>& Looked();

    /// Draws the frame into the window.
    static void Draw();

    enum class Pace {
        Smooth,
        Calm,  // a few frames a second will do
    };
    /// Draws the frame only if it would look other than the last one, and at no higher pace than this.
    static void DrawChanges(Pace pace);
    /// Something looks other than before. Meshes and the camera need not say so.
    static void Touch(Pace pace = Pace::Smooth);
    /// The window keeps its picture for so many frames, this one included: what they would show is not meant to be seen.
    static void KeepPicture(int frames);
    /// Raised once before each frame that is drawn, and before DrawChanges decides whether to draw it.
    static Event<>& Prepares();

    /// Draws the frame and answers it as a picture, empty without a graphics context.
    static Image TakePicture();

    /// Samples a pixel that smooth the edges of the world: 0 or 4.
    static void SetSamples(int samples);
    static int Samples();
    /// How finely the world is drawn, from 0.25 to 1, in parts of the window's pixels. The interface stays fine.
    static void SetScale(float scale);
    static float Scale();
};

}  // namespace engine
