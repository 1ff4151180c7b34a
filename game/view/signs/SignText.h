#pragma once
#include <string_view>

#include "engine/text/TextLayout.h"
#include "game/view/signs/MapSign.h"

namespace game {

/// Lines of text, white with a dark edge.
class SignText final : public MapSign {
public:
    void SetText(std::string_view text);

protected:
    void Paint(engine::Painter& painter) override;

private:
    engine::TextLayout layout_;
};

}  // namespace game
