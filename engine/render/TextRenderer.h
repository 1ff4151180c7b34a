#pragma once
#include <string_view>

#include "engine/render/PaintedGraphic.h"
#include "engine/text/TextLayout.h"

namespace engine {

/// Shows lines of text in the world, white with a dark edge, around its object. Its sizes are those of the interface,
/// so the object's scale says how large they come out.
class TextRenderer final : public PaintedGraphic {
public:
    TextRenderer() : PaintedGraphic(2) {}

    void SetText(std::string_view text);

protected:
    void Paint(Painter& painter) override;

private:
    TextLayout layout_;
};

}  // namespace engine
