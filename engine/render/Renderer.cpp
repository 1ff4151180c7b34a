/*
 * Decides whether a frame is drawn and draws it: shadow map, meshes and the World pass, then the
 * Map and Screen passes on the resolved picture. Draw and DrawChanges raise Prepares and go on to
 * DrawFrame by way of DrawIntoWindow, while TakePicture reads the frame back instead. Look runs
 * apart from them and must come first in a frame, since the list of meshes rests on what it found.
 * Touch, the setters and KeepPicture only leave notes that the next DrawChanges takes up.
 */
#include "engine/render/Renderer.h"

#include <algorithm>
#include <cmath>
#include <epoxy/gl.h>
#include <optional>

#include "engine/base/Guard.h"
#include "engine/device/Window.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "engine/render/MeshList.h"
#include "engine/render/RenderTarget.h"
#include "engine/render/Scenery.h"
#include "engine/render/ShadowMap.h"
#include "engine/scene/SceneObject.h"
#include "engine/time/Clock.h"

namespace engine {
namespace {

constexpr float kHighest = 1.8f, kLowest = -1.65f;  // between these heights lies all that throws or takes shadows

/// What is turned on the screen reaches out of it on either side, in pixels.
constexpr float kScreenDepth = 10'000;

// Seconds that must lie between two drawn frames when the change or the pace is calm: at most 15
// frames a second, or one.
constexpr double kCalmInterval = 1.0 / 15, kRareInterval = 1;

// Indexed by Pass, so the length must match that enum.
std::array<Event<const PassView&>, 3> passes;
int wantedSamples = 4;
float worldScale = 1;
bool isTouched = true, isTouchedCalmly = false;  // since the last frame that DrawChanges drew
int64_t nextPicture = 0;                         // the frame from which on the window's picture changes again

/// Where the ray comes to this height, or as far as there is something to see.
Vector3 MeetHeight(const Ray& ray, float height, float farthest) {
    // From height 10 with a direction of -0.5 downwards, height 0 is (0 - 10) / -0.5 = 20 away. A
    // ray that points away gives a negative distance and a level one infinity or NaN; all of these
    // fail the test and end at the farthest point.
    const float distance = (height - ray.origin.y) / ray.direction.y;
    return ray.At(distance > 0 && distance < farthest ? distance : farthest);
}

/// The part of the world whose shadows are in view.
ShadowBox BoxInView(const Camera& camera, float farthest) {
    std::array<Vector3, 8> corners;
    // The two bits of i pick the corners of the view: 0 is lower left, 1 lower right, 2 upper
    // left, 3 upper right. Each gives one point at either height.
    for (size_t i = 0; i < 4; ++i) {
        const Ray ray = camera.ViewportRay({i & 1 ? 1.0f : 0.0f, i & 2 ? 1.0f : 0.0f});
        corners[i] = MeetHeight(ray, kHighest, farthest);
        corners[i + 4] = MeetHeight(ray, kLowest, farthest);
    }
    return ShadowBox(corners);
}

// Set in full before each pass, because a drawer may leave other state behind. With depth writing
// off, blended things are hidden by meshes but do not hide each other.
void SetUpFor(Pass pass) {
    glDisable(GL_CULL_FACE);
    glDisable(GL_SCISSOR_TEST);
    glEnable(GL_BLEND);
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    glDepthMask(GL_FALSE);
    (pass == Pass::World ? glEnable : glDisable)(GL_DEPTH_TEST);
}

void RunPass(Pass pass, const PassView& view) {
    SetUpFor(pass);
    Guarded("drawing", [&] { passes[static_cast<size_t>(pass)].Raise(view); });
}

/// Without a graphics card the processor draws, at a few frames a second. Then what moves is drawn more simply, and
/// rarely while the player uses other programs.
bool DrawsOnProcessor() {
    if (!Window::Main().CanDraw()) return false;
    const std::string_view driver = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    return driver.find("llvmpipe") != driver.npos || driver.find("softpipe") != driver.npos;
}

void DrawWorld(const Camera& camera, RenderTarget& target, const PassView& pass, ShadowQuality quality) {
    const Vector3 focus = MeetHeight(camera.ViewportRay({0.5f, 0.5f}), 0, 100);
    const float distance = (focus - camera.Object().Position()).Length(), hazeEnd = Light::Main().hazeEnd;
    // With the focus 60 away and the haze ending at 40, sight is 1.5 and shadows are sought up to
    // 60 + 40 * 1.5 = 120. A nearer focus keeps it at 1.
    const float sight = std::max(distance / hazeEnd, 1.0f);
    const ShadowBox shadows = BoxInView(camera, distance + hazeEnd * sight);
    static MeshList list;
    list.Clear();
    Scenery::Main().List(shadows, list);
    list.Upload();

    WorldView view{pass.toClip, focus, sight};
    DrawShadowMap(shadows, list, view, quality);
    // Begin binds the target and sets its viewport, so it has to follow the shadow map, whatever
    // that left bound.
    target.Begin(Light::Main().haze);
    SetUpFor(Pass::World);
    // SetUpFor has just turned depth writing off, but meshes must hide each other and what the
    // pass draws later. RunPass turns it off again.
    glDepthMask(GL_TRUE);
    list.Draw(view);
    RunPass(Pass::World, {pass.width, pass.height, pass.toClip, focus, sight});
}

/// In a smaller picture first, when the player wants it so.
void DrawWorldInto(RenderTarget& target, const PassView& view, const Camera& camera, bool simply) {
    const ShadowQuality quality = simply ? ShadowQuality::Rough : ShadowQuality::Fine;
    if (worldScale == 1) {
        DrawWorld(camera, target, view, quality);
        return target.Resolve();
    }
    static RenderTarget coarse;
    PassView small = view;
    // At a scale of 0.5 a width of 1001 becomes 501. At least one pixel is left, however small the
    // window.
    small.width = std::max(1, static_cast<int>(std::lround(static_cast<float>(view.width) * worldScale)));
    small.height = std::max(1, static_cast<int>(std::lround(static_cast<float>(view.height) * worldScale)));
    coarse.Prepare(small.width, small.height, simply ? 0 : wantedSamples);
    DrawWorld(camera, coarse, small, quality);
    coarse.Resolve();
    // Leaves the full-sized target bound with its own viewport, so the later passes are drawn in
    // the window's resolution.
    target.Take(coarse);
}

/// Where the frame is looked at from, and how large it is.
struct View {
    int width = 0, height = 0;
    Matrix4 toClip;
    friend bool operator==(const View&, const View&) = default;

    static View Now() {
        const Camera* camera = Camera::Main();
        // The identity stands for having no camera, so gaining or losing one usually counts as a
        // change of view.
        return {Window::Main().Width(), Window::Main().Height(), camera ? camera->WorldToClip() : Matrix4()};
    }
};

RenderTarget& DrawFrame(bool simply) {
    static RenderTarget target;
    PassView view{std::max(Window::Main().Width(), 1), std::max(Window::Main().Height(), 1)};
    target.Prepare(view.width, view.height, simply ? 0 : wantedSamples);
    if (const Camera* camera = Camera::Main()) {
        view.toClip = camera->WorldToClip();
        DrawWorldInto(target, view, *camera, simply);
    } else {
        target.Begin(Light::Main().haze);
        target.Resolve();
    }
    if (Camera::Main()) RunPass(Pass::Map, view);
    view.toClip = Matrix4::Orthographic(0, static_cast<float>(view.width), 0, static_cast<float>(view.height),
                                        -kScreenDepth, kScreenDepth);
    RunPass(Pass::Screen, view);
    return target;
}

void DrawIntoWindow() {
    if (!Window::Main().CanDraw()) return;
    const RenderTarget& frame = DrawFrame(DrawsOnProcessor());
    if (!Window::Main().IsSeen()) return;
    frame.CopyToWindow();
    Window::Main().Present();
}

void Prepare() {
    Guarded("preparing a frame", [] { Renderer::Prepares().Raise(); });
}

}  // namespace

Subscription Renderer::Join(Pass pass, Drawer drawer) {
    return passes[static_cast<size_t>(pass)].Subscribe(std::move(drawer));
}

Event<const Frustum&>& Renderer::Looked() {
    static Event<const Frustum&> looked;
    return looked;
}

void Renderer::Look() {
    const Camera* camera = Camera::Main();
    if (!camera) return Scenery::Main().Look(nullptr);
    const Frustum frustum(camera->WorldToClip());
    Guarded("culling", [&] { Looked().Raise(frustum); });
    Scenery::Main().Look(&frustum);  // as the listeners have left it
}

void Renderer::Draw() {
    if (Clock::Main().Frame() < nextPicture) return;
    Prepare();
    DrawIntoWindow();
}

void Renderer::DrawChanges(Pace pace) {
    static View drawn;
    static double drawnAt = 0;
    if (Clock::Main().Frame() < nextPicture) return;
    Prepare();
    const View view = View::Now();
    // TakeChange comes first and is called even when isTouched is already set. Were it skipped,
    // its flag would stay up and cause one more frame.
    isTouched |= Scenery::Main().TakeChange() || view != drawn;

    const double now = Clock::Main().RealTimeSinceStart();
    const bool isSmooth = isTouched && pace == Pace::Smooth;
    const double interval = pace == Pace::Calm && DrawsOnProcessor() ? kRareInterval : kCalmInterval;
    // A smooth change at a smooth pace is drawn at once. Other changes wait for the interval, and
    // their flags stay set until then, so none is lost.
    if (!isSmooth && (!(isTouched || isTouchedCalmly) || now - drawnAt < interval)) return;
    // Cleared before drawing, so that a Touch from within a drawer counts for the next frame.
    isTouched = isTouchedCalmly = false;
    drawn = view;
    drawnAt = now;
    DrawIntoWindow();
}

void Renderer::Touch(Pace pace) { (pace == Pace::Smooth ? isTouched : isTouchedCalmly) = true; }

void Renderer::KeepPicture(int frames) {
    // Called in frame 100 with 3, it skips 100, 101 and 102; frame 103 is drawn again, and the
    // Touch makes sure that DrawChanges does so too.
    nextPicture = Clock::Main().Frame() + frames;
    Touch();
}

Event<>& Renderer::Prepares() {
    static Event<> prepares;
    return prepares;
}

// Ignores KeepPicture and draws finely even on the processor. The touched flags stay as they are,
// so the window still gets its own frame.
Image Renderer::TakePicture() {
    if (!Window::Main().CanDraw()) return {};
    Prepare();
    return DrawFrame(false).Read();
}

void Renderer::SetScale(float scale) {
    worldScale = std::clamp(scale, 0.25f, 1.0f);
    Touch();
}
float Renderer::Scale() { return worldScale; }

void Renderer::SetSamples(int samples) {
    wantedSamples = samples;
    Touch();
}
int Renderer::Samples() { return wantedSamples; }

}  // namespace engine
