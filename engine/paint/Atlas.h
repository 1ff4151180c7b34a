#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "engine/base/Math.h"
#include "engine/text/Fonts.h"

namespace engine {

/// The one texture of the interface. Glyphs and pictures are drawn into it when they are first asked for, at exactly
/// the size asked for. When it is full it starts anew and `Generation` rises: whatever was painted before is void and
/// must be painted again, so whoever keeps vertices compares the number before a frame is drawn.
class Atlas {
public:
    /// A place in the texture, with the offset of its lower left corner from the pen, in pixels.
    struct Piece {
        Vector2 uvMin, uvMax;
        Vector2 offset, size;
    };

    int Generation() const { return generation_; }

    /// Whether `assets/sprites` or `AddPicture` brought a picture of this name.
    static bool HasPicture(std::string_view name);
    /// Its own width and height; only their proportion matters for drawn pictures.
    static Vector2 PictureSize(std::string_view name);
    /// Adds or replaces a picture made of pixels: premultiplied RGBA, top row first.
    void AddPicture(std::string name, int width, int height, std::span<const uint32_t> pixels);

private:
    int generation_ = 0;
};

}  // namespace engine
