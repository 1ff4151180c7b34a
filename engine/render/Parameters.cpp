/*
 * Numbers parameter names and keeps values by those numbers, both in short lists that are searched
 * from the front.
 */
#include "engine/render/Parameters.h"

#include <algorithm>
#include <string>

namespace engine {

ParameterId::ParameterId(std::string_view name) {
    static std::vector<std::string> names;
    const auto known = std::find(names.begin(), names.end(), name);
    // For a new name this is the list's length, the very place it is then given: the third name
    // gets 2.
    index_ = static_cast<int>(known - names.begin());
    if (known == names.end()) names.emplace_back(name);
}

void ParameterBlock::Set(ParameterId id, Vector4 value) {
    for (Entry& entry : entries_)
        if (entry.id == id) {
            entry.value = value;
            return;
        }
    entries_.push_back({id, value});
}

Vector4 ParameterBlock::Get(ParameterId id, Vector4 otherwise) const {
    for (const Entry& entry : entries_)
        if (entry.id == id) return entry.value;
    return otherwise;
}

}  // namespace engine
