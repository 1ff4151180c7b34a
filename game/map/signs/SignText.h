#pragma once
#include <string_view>

#include "engine/text/TextLayout.h"
#include "game/map/signs/MapSign.h"

namespace game {

/// Lines of text, white with a dark edge. They are in nobody's way: they come when they are told that there is room.
class SignText final : public MapSign {
public:
    SignText() { Vanish(); }
    void SetText(std::string_view text);

protected:
    void Paint(engine::Painter& painter) override;

private:
    engine::TextLayout layout_;
};

}  // namespace game
