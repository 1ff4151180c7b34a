/*
 * Ages, moves and drops the particles in each frame before new ones join, and paints each as a
 * soft dot that faces the camera.
 */
#include "engine/render/Particles.h"

#include "engine/base/Random.h"
#include "engine/render/Camera.h"
#include "engine/scene/SceneObject.h"
#include "engine/time/Clock.h"
#include "engine/ui/Interface.h"

namespace engine {

void Particles::OnFrame() {
    const float delta = Clock::Main().Delta();
    for (Particle& particle : particles_) {
        particle.age += delta;
        particle.velocity.y -= style.weight * delta;
        particle.position += particle.velocity * delta;
    }
    std::erase_if(particles_, [&](const Particle& particle) { return particle.age >= style.seconds; });

    // The fraction is carried over: at 30 a second and frames of 0.02 s, 0.6 becomes 1.2 in the
    // second frame, which gives one particle and leaves 0.2. Stopping drops the remainder.
    due_ = isPlaying_ ? due_ + style.perSecond * delta : 0;
    for (; due_ >= 1; --due_) {
        const auto any = [] { return Random::Main().Between(-1, 1); };
        particles_.push_back({Object().Position(), Vector3{any(), any(), any()}.Normalized() * style.speed});
    }
}

void Particles::AddTo(PaintBatch& batch, const Camera& camera) {
    const Quaternion facing = camera.Object().Rotation();
    for (const Particle& particle : particles_) {
        const float life = particle.age / style.seconds, size = Lerp(style.size, style.endSize, life);
        vertices_.clear();
        // A unit box around the origin; the axes of its place give it the size.
        Painter(vertices_, Interface::Atlas(), 1)
            .Box({-0.5f, -0.5f, 1, 1},
                 {.top = Lerp(style.color, style.endColor, life), .radius = 0.5f, .softness = 0.5f});
        batch.Add(vertices_, {particle.position, facing * Vector3{size, 0, 0}, facing * Vector3{0, size, 0}});
    }
}

}  // namespace engine
