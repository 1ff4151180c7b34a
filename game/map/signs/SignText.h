#pragma once
#include <string_view>

#include "engine/text/TextLayout.h"
#include "game/map/signs/MapSign.h"

namespace game {

/// Lines of text, white with a dark edge. They are in nobody's way: they come when they are told that there is room.
class SignText final : public MapSign {
public:
    void SetText(std::string_view text);
    /// Comes or goes within a moment.
    void Fade(bool hasRoom, float seconds);
    /// As if it had never had room.
    void Vanish() { alpha_ = 0; }
    bool IsGone() const { return alpha_ == 0; }

protected:
    float AlphaFor(const engine::Camera& camera) const override { return alpha_ * MapSign::AlphaFor(camera); }
    void Paint(engine::Painter& painter) override;

private:
    engine::TextLayout layout_;
    float alpha_ = 0;
};

}  // namespace game
