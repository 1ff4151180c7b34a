// What stands in the world, as templates see it.
#include "engine/render/Camera.h"
#include "engine/render/Collider.h"
#include "engine/render/LineRenderer.h"
#include "engine/render/MeshLibrary.h"
#include "engine/render/Particles.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/ui/Registered.h"

namespace engine {
namespace {

/// A mesh by its name in the library.
struct MeshName {
    const Mesh* mesh = nullptr;
};
bool FromText(std::string_view text, MeshName& value) {
    value.mesh = MeshLibrary::Find(text);
    return value.mesh != nullptr;
}

const Registered<Camera> kCamera{"Camera", {{"view", &Camera::SetFieldOfView}}};
const Registered<MeshRenderer> kMesh{
    "Mesh", {{"mesh", [](MeshRenderer& renderer, MeshName name) { renderer.SetMesh(name.mesh); }}}};
const Registered<LineRenderer> kLine{"Line", {{"width", &LineRenderer::SetWidth}, {"color", &LineRenderer::SetColor}}};
const Registered<SpriteRenderer> kSprite{
    "Sprite",
    {{"picture", &SpriteRenderer::SetPicture},
     {"tint", &SpriteRenderer::SetTint},
     {"order", [](SpriteRenderer& sprite, int order) { sprite.SetSortingOrder(order); }}}};
const Registered<Particles> kParticles{
    "Particles",
    {{"rate", [](Particles& particles, float rate) { particles.style.perSecond = rate; }},
     {"seconds", [](Particles& particles, float seconds) { particles.style.seconds = seconds; }},
     {"speed", [](Particles& particles, float speed) { particles.style.speed = speed; }},
     {"weight", [](Particles& particles, float weight) { particles.style.weight = weight; }},
     {"size", [](Particles& particles, float size) { particles.style.size = size; }},
     {"color", [](Particles& particles, Color color) { particles.style.color = color; }},
     {"endColor", [](Particles& particles, Color color) { particles.style.endColor = color; }}}};
const Registered<Collider> kCollider{"Collider"};

}  // namespace
}  // namespace engine
