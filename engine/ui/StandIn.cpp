/*
 * Paints a loud block with an error message centred in it. The registration at the end makes it a
 * kind that templates can use, with "message" as its attribute; TemplateText.cpp puts such a line
 * where one could not be read.
 */
#include <string>

#include "engine/ui/Graphic.h"
#include "engine/ui/Layout.h"
#include "engine/ui/Registered.h"

namespace engine {

/// Stands where a template is broken, loudly, and says what is wrong.
class StandIn final : public Graphic, public LayoutItem {
public:
    void SetMessage(std::string message) { message_ = std::move(message); }

    void OnEnabled() override {
        Enter(Transform());
        Graphic::OnEnabled();
    }
    void OnDisabled() override {
        Leave(Transform());
        Graphic::OnDisabled();
    }
    Extent Measure(Axis axis, float) const override {
        return axis == Axis::Horizontal ? Extent{0, 400} : Extent{64, 64};
    }

private:
    void Paint(Painter& painter, Vector2 size) override {
        painter.Box({0, 0, size.x, size.y}, {.top = Color::Hex(0xFF3CC8), .radius = 8});
        TextLayout text;
        // Messages can be long, so the text may shrink from 22 down to 10 to fit the block.
        text.Set(message_, {.size = 22, .minSize = 10, .align = TextAlign::Center, .literal = true});
        text.Fit(size);
        painter.Text(text, {0, 0}, {.color = Color::Hex(0x2A1A1D)});
    }

    std::string message_;
};

const Registered<StandIn> kStandIn{"StandIn", {{"message", &StandIn::SetMessage}}};

}  // namespace engine
