#pragma once
#include <span>
#include <string>
#include <string_view>

namespace game {

class Schema;

/// What the framework knows of a component class. Flags have no instances, and so no functions.
struct ComponentInfo {
    std::string_view name;
    std::string_view className;  // its type tag in saves
    void* (*make)() = nullptr;
    void (*destroy)(void* component) = nullptr;
    std::string (*text)(const void* component) = nullptr;  // none: the name
    const Schema& (*schema)() = nullptr;                   // how it stands in saves; none: it does not
    bool keepsEntityOutOfSaves = false;
};

template <class T>
constexpr ComponentInfo InfoOf(std::string_view name, std::string_view className) {
    return {name, className, [] { return static_cast<void*>(new T{}); },
            [](void* component) { delete static_cast<T*>(component); }};
}
constexpr ComponentInfo FlagInfo(std::string_view name, std::string_view className) { return {name, className}; }
constexpr ComponentInfo SavedAs(const Schema& (*schema)(), ComponentInfo info) { return info.schema = schema, info; }
constexpr ComponentInfo KeepsEntityOutOfSaves(ComponentInfo info) { return info.keepsEntityOutOfSaves = true, info; }

/// A context and its components in index order.
struct ContextInfo {
    std::string_view name;
    std::span<const ComponentInfo> components;

    /// -1 when the context has no such component.
    int FindClass(std::string_view className) const {
        for (size_t i = 0; i < components.size(); ++i) {
            if (components[i].className == className) return static_cast<int>(i);
        }
        return -1;
    }
};

}  // namespace game
