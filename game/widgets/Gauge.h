#pragma once
#include <algorithm>
#include <string_view>
#include <vector>

#include "engine/ui/Bars.h"
#include "engine/ui/Box.h"

namespace game {

/// Colours that stand for shares. Templates write where each begins: "good 0.9=warning 1=bad".
class ShareColors {
public:
    struct Step {
        float from = 0;
        engine::Color color;
    };
    std::vector<Step> steps = std::vector<Step>(1);

    engine::Color At(float share) const;
};
bool FromText(std::string_view text, ShareColors& colors);

/// A bar whose colour tells how things stand: `Bar + Gauge("good 0.9=warning")`.
class Gauge final : public engine::View {
public:
    ShareColors colors;

    void SetSize(float size, float colorShare);
    /// The same, in a fifth of a second.
    void MoveTo(float size, float colorShare);

private:
    engine::Ref<engine::ScrollBar> bar_{this};
    engine::Ref<engine::Box> fill_{this, "fill"};
};

}  // namespace game
