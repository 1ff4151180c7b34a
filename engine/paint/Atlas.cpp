#include "engine/paint/Atlas.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_GLYPH_H
#include FT_STROKER_H
#include <algorithm>
#include <cmath>
#include <epoxy/gl.h>

#include "engine/base/Log.h"
#include "engine/paint/OutlineFill.h"
#include "engine/paint/Pictures.h"

namespace engine {
namespace {

constexpr int kWidth = 2048, kFirstHeight = 512, kLargestHeight = 4096;
constexpr int kGap = 1;  // so that neighbours do not shine through
constexpr int kLargestPiece = 1024;

/// A glyph and where its pen stands relative to the image's lower left corner.
struct DrawnGlyph {
    Image image;
    Vector2 pen;
};

DrawnGlyph Draw(FT_Outline& outline) {
    FT_BBox box;
    FT_Outline_Get_CBox(&outline, &box);
    const FT_Pos left = box.xMin >> 6, bottom = box.yMin >> 6;
    const int width = static_cast<int>(std::min<FT_Pos>(((box.xMax + 63) >> 6) - left, kLargestPiece));
    const int height = static_cast<int>(std::min<FT_Pos>(((box.yMax + 63) >> 6) - bottom, kLargestPiece));
    DrawnGlyph drawn{{width, height, std::vector<uint32_t>(static_cast<size_t>(width) * height)},
                     {static_cast<float>(-left), static_cast<float>(-bottom)}};
    FT_Outline_Translate(&outline, -left * 64, -bottom * 64);
    FillOutline(outline, Color{}, drawn.image);
    return drawn;
}

DrawnGlyph DrawGlyph(FT_Face face, uint32_t index, float size, float shift, float outlineWidth) {
    FT_Set_Char_Size(face, std::lround(size * 64), 0, 72, 72);
    if (FT_Load_Glyph(face, index, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP) != 0) return {};
    if (face->glyph->format != FT_GLYPH_FORMAT_OUTLINE) return {};
    FT_Outline_Translate(&face->glyph->outline, std::lround(shift * 64), 0);
    if (outlineWidth <= 0) return Draw(face->glyph->outline);

    FT_Stroker stroker = nullptr;
    FT_Glyph glyph = nullptr;
    if (FT_Get_Glyph(face->glyph, &glyph) != 0 || FT_Stroker_New(Fonts::Library(), &stroker) != 0) return {};
    FT_Stroker_Set(stroker, std::lround(outlineWidth / 2 * 64), FT_STROKER_LINECAP_ROUND, FT_STROKER_LINEJOIN_ROUND, 0);
    FT_Glyph_Stroke(&glyph, stroker, true);
    DrawnGlyph drawn = Draw(reinterpret_cast<FT_OutlineGlyph>(glyph)->outline);
    FT_Stroker_Done(stroker);
    FT_Done_Glyph(glyph);
    return drawn;
}

/// What is shown where there is no font at all. Glyph 1 is the blank.
DrawnGlyph DrawBox(uint32_t glyph, float size) {
    const int width = glyph == 1 ? 0 : std::max(3, static_cast<int>(size * 0.5f));
    const int height = std::max(3, static_cast<int>(size * Fonts::kCapHeight));
    DrawnGlyph drawn{{width, height, std::vector<uint32_t>(static_cast<size_t>(width) * height, ~0u)}, {}};
    for (int y = 1; y < height - 1; ++y) {
        for (int x = 1; x < width - 1; ++x) drawn.image.pixels[static_cast<size_t>(y) * width + x] = 0;
    }
    return drawn;
}

/// Every new pixel is the mean of the old ones below it.
Image Scaled(const Image& image, int width, int height) {
    Image result{width, height, std::vector<uint32_t>(static_cast<size_t>(width) * height)};
    for (int y = 0; y < height; ++y) {
        const int top = y * image.height / height, bottom = std::max(top + 1, (y + 1) * image.height / height);
        for (int x = 0; x < width; ++x) {
            const int left = x * image.width / width, right = std::max(left + 1, (x + 1) * image.width / width);
            uint32_t sums[4] = {};
            for (int v = top; v < bottom; ++v) {
                for (int u = left; u < right; ++u) {
                    for (int c = 0; c < 4; ++c) sums[c] += image.At(u, v) >> (8 * c) & 255;
                }
            }
            const auto count = static_cast<uint32_t>((bottom - top) * (right - left));
            uint32_t& pixel = result.pixels[static_cast<size_t>(y) * width + x];
            for (int c = 0; c < 4; ++c) pixel |= (sums[c] + count / 2) / count << (8 * c);
        }
    }
    return result;
}

}  // namespace

Atlas::~Atlas() {
    if (boundTexture_ != 0) glDeleteTextures(1, &boundTexture_);
}

const Atlas::Piece& Atlas::Glyph(FontFace face, uint32_t glyph, float size, int shift, float outline) {
    size = std::min(size, static_cast<float>(kLargestPiece) / 2);
    const uint64_t key = static_cast<uint64_t>(face) << 58 | static_cast<uint64_t>(shift & 3) << 56 |
                         (static_cast<uint64_t>(outline * 16) & 0xFFF) << 44 |
                         (static_cast<uint64_t>(size * 64) & 0xFFFF) << 24 | (glyph & 0xFFFFFF);
    if (const auto known = pieces_.find(key); known != pieces_.end()) return known->second;
    const FT_Face drawable = Fonts::Drawable(face);
    const float part = static_cast<float>(shift) / 4;
    const DrawnGlyph drawn = drawable ? DrawGlyph(drawable, glyph, size, part, outline) : DrawBox(glyph, size);
    return Store(key, drawn.image, drawn.pen);
}

const Atlas::Piece& Atlas::Picture(std::string_view name, int width, int height) {
    width = std::clamp(width, 1, kLargestPiece);
    height = std::clamp(height, 1, kLargestPiece);
    const uint64_t key = 1ull << 63 | static_cast<uint64_t>(IdOf(name)) << 24 | static_cast<uint64_t>(width) << 12 |
                         static_cast<uint64_t>(height);
    if (const auto known = pieces_.find(key); known != pieces_.end()) return known->second;
    return Store(key, Draw(name, width, height), {});
}

Image Atlas::Draw(std::string_view name, int width, int height) const {
    if (const auto image = images_.find(name); image != images_.end()) return Scaled(image->second, width, height);
    if (const VectorPicture* drawing = Pictures::Find(name)) return drawing->Draw(width, height);
    if (!IsFromSource(name)) return Pictures::Missing().Draw(width, height);
    Image image = source_.draw(name, width, height);
    // Without a graphics card there is nothing to see.
    if (image.pixels.empty()) image = {width, height, std::vector<uint32_t>(static_cast<size_t>(width) * height)};
    return image;
}

bool Atlas::HasPicture(std::string_view name) const {
    return images_.contains(name) || Pictures::Find(name) || IsFromSource(name);
}

Vector2 Atlas::PictureSize(std::string_view name) const {
    if (const auto image = images_.find(name); image != images_.end()) {
        return {static_cast<float>(image->second.width), static_cast<float>(image->second.height)};
    }
    if (const VectorPicture* drawing = Pictures::Find(name)) return drawing->size;
    return IsFromSource(name) ? source_.proportion : Pictures::Missing().size;
}

void Atlas::AddPicture(const std::string& name, Image image) {
    if (image.width <= 0 || image.height <= 0) return;
    images_.insert_or_assign(name, std::move(image));
    ids_.erase(name);  // pieces of the old picture are not found any more
}

uint32_t Atlas::IdOf(std::string_view name) {
    if (const auto known = ids_.find(name); known != ids_.end()) return known->second;
    if (!HasPicture(name)) Log::Error("There is no picture \"" + std::string(name) + "\".");
    return ids_.emplace(name, nextId_++).first->second;
}

void Atlas::Bind() {
    if (boundTexture_ == 0) glGenTextures(1, &boundTexture_);
    glBindTexture(GL_TEXTURE_2D, boundTexture_);
    if (boundHeight_ != texture_.height) {
        boundHeight_ = texture_.height;
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, texture_.width, texture_.height, 0, GL_RGBA, GL_UNSIGNED_BYTE,
                     texture_.pixels.data());
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    } else if (firstChangedRow_ < endOfChangedRows_) {
        glTexSubImage2D(GL_TEXTURE_2D, 0, 0, firstChangedRow_, texture_.width, endOfChangedRows_ - firstChangedRow_,
                        GL_RGBA, GL_UNSIGNED_BYTE, &texture_.pixels[static_cast<size_t>(firstChangedRow_) * kWidth]);
    }
    firstChangedRow_ = endOfChangedRows_ = 0;
}

const Atlas::Piece& Atlas::Store(uint64_t key, const Image& image, Vector2 pen) {
    int x = 0, y = 0;
    if (!FindRoom(image.width + kGap, image.height + kGap, x, y)) {
        texture_.height = 0;
        texture_.pixels.clear();
        shelves_.clear();
        pieces_.clear();
        ++generation_;
        FindRoom(image.width + kGap, image.height + kGap, x, y);
    }
    for (int row = 0; row < image.height; ++row) {
        std::copy_n(image.pixels.begin() + static_cast<ptrdiff_t>(row) * image.width, image.width,
                    texture_.pixels.begin() + static_cast<ptrdiff_t>(y + row) * kWidth + x);
    }
    firstChangedRow_ = firstChangedRow_ == endOfChangedRows_ ? y : std::min(firstChangedRow_, y);
    endOfChangedRows_ = std::max(endOfChangedRows_, y + image.height);
    const Piece piece{{static_cast<float>(x), static_cast<float>(y)},
                      {static_cast<float>(image.width), static_cast<float>(image.height)},
                      pen};
    return pieces_.emplace(key, piece).first->second;
}

/// Pieces stand side by side on shelves, each about as high as what it holds.
bool Atlas::FindRoom(int width, int height, int& x, int& y) {
    const auto fits = [&](const Shelf& shelf) {
        return shelf.height >= height && shelf.height <= height + height / 4 + 2 && shelf.used + width <= kWidth;
    };
    auto shelf = std::ranges::find_if(shelves_, fits);
    if (shelf == shelves_.end()) {
        const int top = shelves_.empty() ? kGap : shelves_.back().top + shelves_.back().height;
        if (top + height > kLargestHeight) return false;
        if (top + height > texture_.height) {
            texture_.width = kWidth;
            texture_.height = std::max(kFirstHeight, texture_.height);
            while (texture_.height < top + height) texture_.height *= 2;
            texture_.pixels.resize(static_cast<size_t>(kWidth) * texture_.height);
        }
        shelves_.push_back({top, height, kGap});
        shelf = shelves_.end() - 1;
    }
    x = shelf->used;
    y = shelf->top;
    shelf->used += width;
    return true;
}

}  // namespace engine
