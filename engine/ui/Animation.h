#pragma once
#include <string_view>
#include <vector>

namespace engine {

struct TemplateText;

/// How an object moves over some time. Animations are data, the `animation` lines of template files: a track for each
/// property, with its value at some moments.
struct Animation {
    enum class Property { X, Y, Scale, Turn, Alpha };  // units, units, a factor, degrees, a factor
    struct Key {
        float time, value;
    };
    struct Track {
        Property property;
        std::vector<Key> keys;
        float At(float time) const;
    };

    std::vector<Track> tracks;
    float length = 0;
    bool loops = false;

    /// None when there is none of that name. It stays as it is until templates are read anew.
    static const Animation* Find(std::string_view name);
    /// Takes the animations of the template files.
    static void Define(const TemplateText& text);
};

}  // namespace engine
