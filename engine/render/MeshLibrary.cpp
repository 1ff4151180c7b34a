/*
 * Reads colours and parts from text files and builds meshes out of them on demand. Find first
 * loads the folder, then looks among the finished meshes and only on a miss builds one, which it
 * keeps under the full name asked for. Load cuts each line into words and gives them to a Reader,
 * which checks names at once, so a colour or part must be declared before the line that uses it.
 * Builder then walks through a part's items, follows those that use other parts and gathers all
 * their triangles in one list.
 */
#include "engine/render/MeshLibrary.h"

#include <algorithm>
#include <charconv>
#include <filesystem>
#include <map>
#include <memory>
#include <set>
#include <stdexcept>

#include "engine/base/Log.h"
#include "engine/render/Solids.h"
#include "engine/storage/Resources.h"

namespace engine {
namespace {

using Words = std::vector<std::string_view>;

/// One line of a part: a solid, or with no solid the use of another part.
struct Item {
    const SolidKind* solid = nullptr;
    std::string name;  // of the colour or the part
    std::array<float, kMostSolidNumbers> numbers{};
};

struct Part {
    std::vector<Item> items;
    std::string ground, category;  // of a tile
    bool IsTile() const { return !ground.empty(); }
};

// The transparent comparison lets a string_view be looked up without making a string of it.
template <class T>
using ByName = std::map<std::string, T, std::less<>>;

ByName<Color> colors;
ByName<Part> parts;
// Entries stay for good, and each mesh has its own allocation, so the pointers that Find hands out
// do not move when more are built.
ByName<std::unique_ptr<Mesh>> meshes;
std::set<std::string> loadedFiles;

const Item kStandIn{SolidKind::Find("ball"), "pink", {0, 0, 0, .2f, .4f}};

template <class T>
T* FindIn(ByName<T>& map, std::string_view name) {
    const auto found = map.find(name);
    return found == map.end() ? nullptr : &found->second;
}

// These names stand for colours that are known only when a mesh is built for some category.
bool IsCategoryColor(std::string_view name) { return name == "accent" || name == "trim"; }

std::runtime_error Unknown(std::string_view what, std::string_view name) {
    return std::runtime_error("there is no " + std::string(what) + " \"" + std::string(name) + "\"");
}

float ParseNumber(std::string_view word) {
    float value = 0;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
    // The end is compared so that "1.5x" fails, and the last test is there because from_chars also
    // accepts "inf" and "nan".
    if (error != std::errc() || end != word.data() + word.size() || !std::isfinite(value))
        throw std::runtime_error("\"" + std::string(word) + "\" is no number");
    return value;
}

Color ParseColor(std::string_view hex) {
    uint32_t value = 0;
    const auto [end, error] = std::from_chars(hex.data(), hex.data() + hex.size(), value, 16);
    // Six digits are required, so neither "FFF" nor "12345G" passes.
    if (error != std::errc() || end != hex.data() + hex.size() || hex.size() != 6)
        throw std::runtime_error("\"" + std::string(hex) + "\" is no colour");
    return Color::Hex(value);
}

/// Reads one file, line by line.
class Reader {
public:
    void ReadLine(const Words& words) {
        const std::string_view kind = words[0];
        if (kind == "colour") {
            if (words.size() != 3) throw std::runtime_error("a colour has a name and six digits");
            // A second line with the same name replaces the colour, but meshes that are already
            // built keep the old one.
            colors[std::string(words[1])] = ParseColor(words[2]);
        } else if (kind == "part" || kind == "tile") {
            part_ = &nameless_;  // what follows goes nowhere until the name is known to be good
            ReadHead(words);
        } else {
            ReadItem(words);
        }
    }

    // The ball goes into the part that is open. After a bad head that is the nameless one, which
    // is never built.
    void AddStandIn() { part_->items.push_back(kStandIn); }

private:
    void ReadHead(const Words& words) {
        const bool isTile = words[0] == "tile";
        // The keyword counts as a word: a part has exactly two, a tile three or four.
        if (words.size() < (isTile ? 3 : 2) || words.size() > (isTile ? 4 : 2))
            throw std::runtime_error("too few or too many words");
        if (parts.contains(words[1]))
            throw std::runtime_error("there is already a part \"" + std::string(words[1]) + "\"");
        Part part;
        if (isTile) {
            // A tile on "Forest" needs ForestTop, ForestLip and ForestSide, all declared earlier.
            for (const char* face : {"Top", "Lip", "Side"}) CheckColor(std::string(words[2]) + face);
            part.ground = words[2];
            if (words.size() == 4) part.category = words[3];
        }
        name_ = words[1];
        // The part is entered only after all checks, so a bad head leaves nothing under its name.
        part_ = &(parts[name_] = std::move(part));
    }

    void ReadItem(const Words& words) {
        const bool isUse = words[0] == "use";
        const SolidKind* solid = SolidKind::Find(words[0]);
        if (!solid && !isUse) throw Unknown("solid", words[0]);
        // A use takes a position, then perhaps a scale and a turn. With keyword and name that
        // makes five to seven words.
        const size_t fewest = isUse ? 3 : solid->fewestNumbers, most = isUse ? 5 : solid->mostNumbers;
        if (words.size() < fewest + 2 || words.size() > most + 2) throw std::runtime_error("too few or too many words");
        // A part can use only finished parts from before it and not itself. There are thus no
        // circles, and the recursion in Builder::AddPart ends.
        if (isUse && (words[1] == name_ || !parts.contains(words[1]))) throw Unknown("part", words[1]);
        if (!isUse && !IsCategoryColor(words[1])) CheckColor(words[1]);

        Item item{solid, std::string(words[1])};
        // The scale is 1 unless the line gives one; the zero from the array would shrink the part
        // to nothing.
        if (isUse) item.numbers[3] = 1;
        for (size_t i = 2; i < words.size(); ++i) item.numbers[i - 2] = ParseNumber(words[i]);
        part_->items.push_back(item);
    }

    static void CheckColor(std::string_view name) {
        if (!colors.contains(name)) throw Unknown("colour", name);
    }

    // Takes the items before the first head and after a bad one, so that part_ has a target at all
    // times.
    Part nameless_;
    Part* part_ = &nameless_;
    std::string name_;
};

Words Split(std::string_view line) {
    constexpr std::string_view kSpace = " \t\r";
    Words words;
    // Everything from a '#' on is a comment, which is why colours are written without one. If
    // there is none, find gives npos and the whole line stays.
    line = line.substr(0, line.find('#'));
    for (size_t from = line.find_first_not_of(kSpace); from != line.npos; from = line.find_first_not_of(kSpace, from)) {
        const size_t to = std::min(line.find_first_of(kSpace, from), line.size());
        words.push_back(line.substr(from, to - from));
        from = to;
    }
    return words;
}

/// Builds one mesh on its ground and in the colours of its category.
class Builder {
public:
    Builder(std::string_view ground, std::string_view category) : ground_(ground), category_(category) {}

    void AddGround(bool isPlainLand) {
        AppendGround(vertices_, GroundColor("Top"), GroundColor("Lip"), GroundColor("Side"));
        // A part named "groundForest", if there is one, decorates the tiles on that ground, but
        // not the plain tile "Forest".
        const Part* decoration = FindIn(parts, "ground" + ground_);
        if (decoration && !isPlainLand) AddPart(*decoration, {});
    }

    void AddPart(const Part& part, const Matrix4& place) {
        for (const Item& item : part.items) {
            const auto& n = item.numbers;
            if (item.solid) {
                item.solid->append(vertices_, n, PaintOf(item), place);
                continue;
            }
            const Quaternion turned = Quaternion::AroundAxis({0, 1, 0}, -n[4]);
            // The outer place stands on the left, so the used part is first placed within its user
            // and then moved along with it.
            AddPart(*FindIn(parts, item.name),
                    place * Matrix4::Placement({n[0], n[1], n[2]}, turned, {n[3], n[3], n[3]}));
        }
    }

    std::unique_ptr<Mesh> Finish() const { return std::make_unique<Mesh>(vertices_); }

private:
    Color GroundColor(std::string_view face) const { return *FindIn(colors, ground_ + std::string(face)); }

    Paint PaintOf(const Item& item) const {
        std::string name = item.name;
        // The category is that of the whole mesh, in used parts too: for "cart/food" an accent
        // becomes "foodRoof".
        if (name == "accent") name = category_ + "Roof";
        if (name == "trim") name = category_ + "Trim";
        const Color* color = FindIn(colors, name);
        // Category colours are not checked on reading, so one can be missing here; it then shows
        // as magenta.
        return {color ? *color : Color::Hex(0xFF00FF), name.starts_with("glow"), name == "foam" ? FadeOf(item) : 0};
    }

    /// Foam fades into the water, or into the paler water that it lies on, each strip in a turn of its own.
    uint32_t FadeOf(const Item& item) const {
        const Color* water = FindIn(colors, ground_ + (item.numbers[1] > 0 ? "Lip" : "Top"));
        if (!water) return 0;
        // The turn comes from the position, so it is the same in every build, and it lies between
        // 1 and 255. For x = 0.1 and z = 0.2 the sum is 1900.7, cut to 1900; the remainder is 115
        // and the turn 116.
        const auto turn = static_cast<uint32_t>(std::abs(item.numbers[0] * 9001 + item.numbers[2] * 5003)) % 255 + 1;
        return PackColor(water->WithAlpha(static_cast<float>(turn) / 255));
    }

    std::string ground_, category_;
    std::vector<MeshVertex> vertices_;
};

std::unique_ptr<Mesh> Build(std::string_view name) {
    std::string_view category;
    if (const size_t slash = name.find('/'); slash != name.npos) {
        category = name.substr(slash + 1);
        name = name.substr(0, slash);
    }
    // The whole name is tried first, so a part may have an underscore in its own name.
    const Part* part = FindIn(parts, name);
    std::string_view ground;
    if (!part) {
        // "Forest_Farm" splits at the first underscore into the ground "Forest" and the tile
        // "Farm". Without an underscore the ground is as long as the name, and nothing is found.
        ground = name.substr(0, name.find('_'));
        part = ground.size() < name.size() ? FindIn(parts, name.substr(ground.size() + 1)) : nullptr;
        if (!part || !part->IsTile() || !colors.contains(std::string(ground) + "Top")) return nullptr;
    } else if (part->IsTile()) {
        ground = part->ground;
    }

    // A category after the slash goes before the one that the tile names itself.
    Builder builder(ground, category.empty() ? part->category : category);
    if (part->IsTile()) builder.AddGround(name == ground);
    builder.AddPart(*part, {});
    return builder.Finish();
}

void LoadFolder() {
    static std::filesystem::path loaded;
    if (loaded == Resources::Folder()) return;
    loaded = Resources::Folder();
    // The set sorts the names; a directory is listed in no fixed order, and files may depend on
    // earlier ones.
    std::set<std::string> files;
    std::error_code missing;
    // With the error code, a missing folder gives an empty loop and no exception.
    for (const auto& entry : std::filesystem::directory_iterator(loaded / "meshes", missing))
        files.insert("meshes/" + entry.path().filename().string());
    for (const std::string& file : files) MeshLibrary::Load(file);
}

}  // namespace

void MeshLibrary::Load(const std::string& path) {
    // The path is noted before the file is opened, so one that does not exist is reported only
    // once.
    if (!loadedFiles.insert(path).second) return;
    const auto text = Resources::Text(path);
    if (!text) return Log::Error(path + ": there is no such file");

    Reader reader;
    int number = 0;
    // After the last line find gives npos; min makes that the size, and the 1 added ends the loop.
    for (size_t from = 0; from < text->size(); from = std::min(text->find('\n', from), text->size()) + 1) {
        ++number;
        const Words words = Split(std::string_view(*text).substr(from, text->find('\n', from) - from));
        if (words.empty()) continue;
        try {
            reader.ReadLine(words);
        } catch (const std::runtime_error& problem) {
            Log::Error(path + ":" + std::to_string(number) + ": " + problem.what());
            reader.AddStandIn();
        }
    }
}

const Mesh* MeshLibrary::Find(std::string_view name) {
    LoadFolder();
    if (const auto* known = FindIn(meshes, name)) return known->get();
    std::unique_ptr<Mesh> mesh = Build(name);
    // A failure is not kept, so the name can still be found after a later Load brings its part.
    return mesh ? (meshes[std::string(name)] = std::move(mesh)).get() : nullptr;
}

}  // namespace engine
