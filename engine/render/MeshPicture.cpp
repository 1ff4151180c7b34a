#include "engine/render/MeshPicture.h"

#include <epoxy/gl.h>

#include "engine/device/Window.h"
#include "engine/render/MeshList.h"
#include "engine/render/RenderTarget.h"
#include "engine/render/ShadowMap.h"

namespace engine {
namespace {

constexpr float kPitch = 42;       // degrees
constexpr float kWidth = 1.75f;    // of a tile with a thin margin
constexpr float kLowest = -0.34f;  // where its flank is cut off

}  // namespace

Image DrawMeshPicture(const Mesh& mesh, int width, int height) {
    if (!Window::Main().CanDraw()) return {};

    // The view moves so that the tile's southern corner touches the lower edge.
    const Quaternion down = Quaternion::AroundAxis({1, 0, 0}, kPitch);
    const float lowest = (down.Inverse() * Vector3{0, kLowest, -1}).y;
    const float top = lowest + kWidth * static_cast<float>(height) / static_cast<float>(width);
    WorldView view{Matrix4::Orthographic(-kWidth / 2, kWidth / 2, lowest, top, -10, 10) *
                   Matrix4::Placement({}, down, {1, 1, -1}).Inverse()};
    view.hasHaze = false;
    view.lowestShown = kLowest;

    static MeshList list;
    list.Clear();
    MeshInstance instance;
    instance.Place({});
    list.Add(mesh, instance, true, true);
    list.Upload();
    DrawShadowMap(ShadowBox(mesh.Box().Corners()), list, view);

    static RenderTarget target;
    target.Prepare(width, height, 4);
    target.Begin({0, 0, 0, 0});
    list.Draw(view);
    target.Resolve();
    return target.Read();
}

}  // namespace engine
