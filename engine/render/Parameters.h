#pragma once
#include <string_view>
#include <vector>

#include "engine/base/Math.h"

namespace engine {

/// Names a value that shaders read, "_Color" for one. Equal names give equal ids; make them once and keep them.
class ParameterId {
public:
    explicit ParameterId(std::string_view name);
    friend bool operator==(ParameterId, ParameterId) = default;

private:
    int index_;
};

/// Named values for a shader: those of a material, of one renderer, or of all shaders.
class ParameterBlock {
public:
    struct Entry {
        ParameterId id;
        Vector4 value;
    };

    void Set(ParameterId id, Vector4 value);
    void Set(ParameterId id, float value) { Set(id, Vector4{value, 0, 0, 0}); }
    void Set(ParameterId id, Color color) { Set(id, Vector4{color.r, color.g, color.b, color.a}); }
    Vector4 Get(ParameterId id, Vector4 otherwise = {}) const;
    void Clear() { entries_.clear(); }
    const std::vector<Entry>& Entries() const { return entries_; }

private:
    std::vector<Entry> entries_;
};

}  // namespace engine
