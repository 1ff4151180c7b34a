#pragma once
#include <vector>

#include "engine/render/WorldGraphic.h"

namespace engine {

/// How particles look and move. Colour and size go over from the first to the second value during each one's life.
struct ParticleStyle {
    float perSecond = 30, seconds = 0.6f;
    float speed = 0.3f;  // in any direction
    float weight = 0;    // how much faster they fall with each second
    float size = 0.12f, endSize = 0.02f;
    Color color = Color::Hex(0xFFE37A), endColor = Color::Hex(0xFFB02E, 0);
};

/// Lets soft dots fly off its object. They stay behind where the object moves on.
class Particles final : public WorldGraphic {
public:
    ParticleStyle style;

    void Play() { isPlaying_ = true; }
    /// No more come; those that fly end as usual.
    void Stop() { isPlaying_ = false; }
    bool IsPlaying() const { return isPlaying_; }
    int Count() const { return static_cast<int>(particles_.size()); }

    void OnFrame() override;

protected:
    void AddTo(PaintBatch& batch, const Camera& camera) override;

private:
    struct Particle {
        Vector3 position, velocity;
        float age = 0;
    };

    bool isPlaying_ = true;
    float due_ = 0;  // particles that should have come by now
    std::vector<Particle> particles_;
    std::vector<PaintVertex> vertices_;
};

}  // namespace engine
