#include "engine/text/Fonts.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include <array>
#include <cstdlib>
#include <filesystem>
#include <hb-ot.h>
#include <hb.h>
#include <map>
#include <string>
#include <unordered_map>

#include "engine/base/Log.h"
#include "engine/base/Unicode.h"

namespace engine::Fonts {
namespace {

namespace fs = std::filesystem;

/// In the order of `FontFace`.
constexpr std::array<std::string_view, 7> kFiles = {
    "Lato-Bold.ttf",       "Lato-Black.ttf",       "Lato-BoldItalic.ttf",       "Lato-BlackItalic.ttf",
    "DejaVuSans-Bold.ttf", "NotoSansCJK-Bold.ttc", "DroidSansFallbackFull.ttf",
};
constexpr size_t kFirstFallback = static_cast<size_t>(FontFace::Fallback);

/// Signs that the typeface lacks but knows in another shape.
constexpr std::pair<char32_t, char32_t> kSameMeaning[] = {{U'➜', U'→'}, {U'➔', U'→'}, {U'\u2011', U'-'}, {U'⇒', U'→'}};

struct WordHash {
    using is_transparent = void;
    size_t operator()(std::string_view word) const { return std::hash<std::string_view>()(word); }
};
using WordMap = std::unordered_map<std::string, std::shared_ptr<const ShapedWord>, WordHash, std::equal_to<>>;

struct Font {
    hb_blob_t* bytes = nullptr;
    hb_font_t* shaper = nullptr;
    FT_Face drawer = nullptr;
    float unitsPerEm = 1;
    WordMap words;
    size_t wordLimit = 4096;
};

std::vector<fs::path> FontFolders() {
    const auto setting = [](const char* name, std::string otherwise) {
        const char* value = std::getenv(name);
        return value && *value ? std::string(value) : std::move(otherwise);
    };
    std::vector<fs::path> folders{fs::path(setting("XDG_DATA_HOME", setting("HOME", "") + "/.local/share")) / "fonts"};
    // The usual two even where the setting leaves them out: our fonts are there.
    const std::string shared = setting("XDG_DATA_DIRS", "") + ":/usr/local/share:/usr/share";
    for (size_t begin = 0; begin <= shared.size();) {
        const size_t end = std::min(shared.find(':', begin), shared.size());
        const fs::path folder = fs::path(shared.substr(begin, end - begin)) / "fonts";
        if (end > begin && std::ranges::find(folders, folder) == folders.end()) folders.push_back(folder);
        begin = end + 1;
    }
    return folders;
}

/// The files that carry our names, in the order of the folders.
std::multimap<std::string, fs::path> FindFiles() {
    std::multimap<std::string, fs::path> found;
    for (const fs::path& folder : FontFolders()) {
        std::error_code error;
        for (fs::recursive_directory_iterator file(folder, fs::directory_options::skip_permission_denied, error), end;
             !error && file != end; file.increment(error)) {
            const std::string name = file->path().filename().string();
            if (std::ranges::find(kFiles, name) != kFiles.end()) found.emplace(name, file->path());
        }
    }
    return found;
}

bool Load(Font& font, const fs::path& file) {
    hb_blob_t* bytes = hb_blob_create_from_file_or_fail(file.c_str());
    unsigned size = 0;
    const char* data = bytes ? hb_blob_get_data(bytes, &size) : nullptr;
    if (!data || FT_New_Memory_Face(Library(), reinterpret_cast<const FT_Byte*>(data), size, 0, &font.drawer) != 0 ||
        !FT_IS_SCALABLE(font.drawer)) {
        Log::Error("The font " + file.string() + " cannot be read.");
        if (font.drawer) FT_Done_Face(font.drawer);
        font.drawer = nullptr;
        hb_blob_destroy(bytes);
        return false;
    }
    hb_face_t* face = hb_face_create(bytes, 0);
    font.shaper = hb_font_create(face);
    font.unitsPerEm = static_cast<float>(hb_face_get_upem(face));
    hb_face_destroy(face);
    font.bytes = bytes;
    return true;
}

std::array<Font, kFiles.size()> LoadAll() {
    std::array<Font, kFiles.size()> fonts;
    const auto files = FindFiles();
    for (size_t i = 0; i < kFiles.size(); ++i) {
        const auto [first, last] = files.equal_range(std::string(kFiles[i]));
        for (auto file = first; file != last && !fonts[i].shaper; ++file) Load(fonts[i], file->second);
        if (fonts[i].shaper || i >= kFirstFallback) continue;
        Log::Error("There is no usable " + std::string(kFiles[i]) +
                   " (package fonts-lato); another font or boxes stand in for it.");
    }
    return fonts;
}

std::array<Font, kFiles.size()>& All() {
    static auto& fonts = *new std::array(LoadAll());  // stays until the program ends, as drawers point into it
    return fonts;
}

/// The face itself, or the one that stands in for it.
FontFace Present(FontFace face) { return All()[static_cast<size_t>(face)].shaper ? face : FontFace::Bold; }

ShapedWord ShapeWith(FontFace face, std::string_view word) {
    const Font& font = All()[static_cast<size_t>(face)];
    static hb_buffer_t* const buffer = hb_buffer_create();
    hb_buffer_clear_contents(buffer);
    hb_buffer_add_utf8(buffer, word.data(), static_cast<int>(word.size()), 0, static_cast<int>(word.size()));
    hb_buffer_guess_segment_properties(buffer);
    hb_shape(font.shaper, buffer, nullptr, 0);

    unsigned count = 0;
    const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer, &count);
    const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer, &count);
    ShapedWord shaped;
    shaped.face = face;
    shaped.glyphs.reserve(count);
    for (unsigned i = 0; i < count; ++i) {
        const auto length = [&](hb_position_t units) { return static_cast<float>(units) / font.unitsPerEm; };
        shaped.glyphs.push_back({glyphs[i].codepoint, glyphs[i].cluster, length(places[i].x_advance),
                                 length(places[i].x_offset), length(places[i].y_offset)});
        shaped.width += shaped.glyphs.back().advance;
    }
    return shaped;
}

bool IsComplete(const ShapedWord& word) {
    return std::ranges::none_of(word.glyphs, [](const ShapedWord::Glyph& glyph) { return glyph.glyph == 0; });
}

std::string WithKnownSigns(std::string_view word) {
    std::string result;
    while (!word.empty()) {
        const char32_t sign = TakeCharacter(word);
        const auto* same = std::ranges::find(kSameMeaning, sign, &std::pair<char32_t, char32_t>::first);
        AppendCharacter(result, same == std::end(kSameMeaning) ? sign : same->second);
    }
    return result;
}

/// One box for each character.
ShapedWord Boxes(std::string_view word) {
    ShapedWord shaped;
    for (std::string_view rest = word; !rest.empty();) {
        const auto source = static_cast<uint32_t>(word.size() - rest.size());
        const bool blank = TakeCharacter(rest) == ' ';
        shaped.glyphs.push_back({blank ? 1u : 0u, source, blank ? 0.25f : 0.6f, 0, 0});
        shaped.width += shaped.glyphs.back().advance;
    }
    return shaped;
}

ShapedWord ShapeAnew(FontFace face, std::string_view word) {
    const bool present = All()[static_cast<size_t>(face)].shaper;
    ShapedWord shaped = present ? ShapeWith(face, word) : Boxes(word);
    if (present) {
        if (IsComplete(shaped)) return shaped;
        ShapedWord known = ShapeWith(face, WithKnownSigns(word));
        if (IsComplete(known)) return known;
    }
    for (size_t i = kFirstFallback; i < kFiles.size(); ++i) {
        if (!All()[i].shaper) continue;
        ShapedWord other = ShapeWith(static_cast<FontFace>(i), word);
        if (IsComplete(other)) return other;
    }
    return shaped;
}

}  // namespace

std::shared_ptr<const ShapedWord> Shape(FontFace face, std::string_view word) {
    face = Present(face);
    Font& font = All()[static_cast<size_t>(face)];
    if (const auto known = font.words.find(word); known != font.words.end()) return known->second;

    if (font.words.size() >= font.wordLimit) {
        std::erase_if(font.words, [](const auto& entry) { return entry.second.use_count() == 1; });
        font.wordLimit = std::max<size_t>(4096, font.words.size() * 2);
    }
    auto shaped = std::make_shared<const ShapedWord>(ShapeAnew(face, word));
    font.words.emplace(word, shaped);
    return shaped;
}

FT_LibraryRec_* Library() {
    static const FT_Library library = [] {
        FT_Library made = nullptr;
        if (FT_Init_FreeType(&made) != 0) throw std::runtime_error("FreeType does not start.");
        return made;
    }();
    return library;
}

FT_FaceRec_* Drawable(FontFace face) { return All()[static_cast<size_t>(face)].drawer; }

}  // namespace engine::Fonts
