#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/base/Math.h"
#include "engine/device/Image.h"
#include "engine/text/Fonts.h"

namespace engine {

/// The one texture of the interface. Glyphs and pictures are drawn into it when they are first asked for, at exactly
/// the size asked for. When it is full it starts anew and `Generation` rises: whatever was painted before is void and
/// must be painted again, so whoever keeps vertices compares the number before a frame is drawn.
class Atlas {
public:
    Atlas() = default;
    Atlas(const Atlas&) = delete;
    Atlas& operator=(const Atlas&) = delete;
    ~Atlas();

    /// A place in the texture and the pen's place relative to its lower left corner, all in pixels.
    struct Piece {
        Vector2 corner;  // upper left, with y down as in the texture
        Vector2 size;
        Vector2 pen;
    };

    /// `shift` moves the glyph to the right by quarters of a pixel. With an outline it is the line around the letter.
    const Piece& Glyph(FontFace face, uint32_t glyph, float size, int shift, float outline = 0);
    /// A pink sign stands in for a picture that is missing.
    const Piece& Picture(std::string_view name, int width, int height);

    bool HasPicture(std::string_view name) const;
    /// Only the proportion matters for drawn pictures.
    Vector2 PictureSize(std::string_view name) const;
    /// Adds or replaces a picture made of pixels, in premultiplied colours. It is scaled down with care; who has
    /// painted the old one paints again.
    void AddPicture(const std::string& name, Image image);

    /// Draws pictures that are neither in the files nor added, such as those of meshes.
    struct Source {
        std::function<bool(std::string_view name)> knows;
        std::function<Image(std::string_view name, int width, int height)> draw;
        Vector2 proportion;
    };
    void SetSource(Source source) { source_ = std::move(source); }

    int Generation() const { return generation_; }
    /// All of it; it grows downwards.
    const Image& Texture() const { return texture_; }
    /// Makes it the graphics card's current texture, with all that has been drawn so far.
    void Bind();

private:
    struct Shelf {
        int top, height, used;
    };

    const Piece& Store(uint64_t key, const Image& image, Vector2 pen);
    bool FindRoom(int width, int height, int& x, int& y);
    uint32_t IdOf(std::string_view name);
    bool IsFromSource(std::string_view name) const { return source_.knows && source_.knows(name); }
    Image Draw(std::string_view name, int width, int height) const;

    Image texture_;
    std::vector<Shelf> shelves_;
    int firstChangedRow_ = 0, endOfChangedRows_ = 0;  // since the last `Bind`
    unsigned boundTexture_ = 0;
    int boundHeight_ = 0;
    int generation_ = 0;
    std::unordered_map<uint64_t, Piece> pieces_;
    std::map<std::string, Image, std::less<>> images_;
    Source source_;
    std::map<std::string, uint32_t, std::less<>> ids_;
    uint32_t nextId_ = 0;
};

}  // namespace engine
