#include "game/map/WorldSpaceArrow.h"

#include <cmath>

#include "engine/paint/Atlas.h"
#include "engine/time/Clock.h"
#include "engine/ui/Interface.h"
#include "engine/ui/Registered.h"

namespace game {

using engine::Vector3;

void WorldSpaceArrow::SetData(Vector3 source, Vector3 dest, float size, TransportMode mode, float alpha) {
    using enum TransportMode;
    source_ = source;
    dest_ = dest;
    size_ = 0.9f + 0.2f * engine::Clamp01(size);
    color_ = (mode == BoostLink ? Link : mode == InsufficientTransport ? Insufficient : Normal).WithAlpha(alpha);
    atlasGeneration_ = -1;
}

void WorldSpaceArrow::PaintStep() {
    atlasGeneration_ = engine::Interface::Atlas().Generation();
    step_.clear();
    engine::Painter painter(step_, engine::Interface::Atlas(), 96);
    painter.Picture({-0.2f * size_, -0.2f * size_, 0.4f * size_, 0.4f * size_}, "way", {.tint = color_});
}

void WorldSpaceArrow::AddTo(engine::PaintBatch& batch, const engine::Camera&) {
    constexpr float kStep = 0.36f, kFree = 0.45f, kBeside = 0.12f, kStepsPerSecond = 1.5f;
    if (atlasGeneration_ != engine::Interface::Atlas().Generation()) PaintStep();
    const Vector3 way = dest_ - source_, right = way.Normalized(), up = Cross(right, {0, 1, 0});
    const float length = way.Length() - 2 * kFree;
    const auto phase = static_cast<float>(std::fmod(engine::Clock::Main().PreciseTime() * kStepsPerSecond, 1));
    for (float at = phase * kStep; at < length; at += kStep) {
        const float edge = std::min({at, length - at, kStep}) / kStep;  // steps come and go softly
        batch.Add(step_, {source_ + right * (kFree + at) - up * kBeside, right, up, edge});
    }
}

const engine::Registered<WorldSpaceArrow> kWorldSpaceArrow{"WorldSpaceArrow",
                                                           {{"normal", &WorldSpaceArrow::Normal},
                                                            {"insufficient", &WorldSpaceArrow::Insufficient},
                                                            {"link", &WorldSpaceArrow::Link}}};

}  // namespace game
