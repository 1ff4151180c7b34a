#pragma once
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>

namespace game {

class Schema;

/// A component of which only its index in the context tells the class.
template <class T>
const T& As(const void* component) {
    return *static_cast<const T*>(component);
}

/// What the framework knows of a component class. Flags have no instances, and so no functions for them.
struct ComponentInfo {
    using Text = std::string (*)(const void* component);
    using SchemaOfIt = const Schema& (*)();

    std::string_view name;
    std::string_view className;  // its type tag in saves
    void* (*make)() = nullptr;
    void (*destroy)(void* component) = nullptr;
    void (*copy)(const void* from, void* to) = nullptr;  // none for classes that cannot be copied
    Text text = nullptr;                                 // none: the name
    SchemaOfIt schema = nullptr;                         // how it stands in saves; none: it does not
    bool isUnique = false;
    bool keepsEntityOutOfSaves = false;

    constexpr ComponentInfo Unique() const { return Changed(&ComponentInfo::isUnique, true); }
    constexpr ComponentInfo KeepsEntityOutOfSaves() const {
        return Changed(&ComponentInfo::keepsEntityOutOfSaves, true);
    }
    constexpr ComponentInfo ReadsAs(Text function) const { return Changed(&ComponentInfo::text, function); }
    constexpr ComponentInfo SavedAs(SchemaOfIt function) const { return Changed(&ComponentInfo::schema, function); }

private:
    template <class Value>
    constexpr ComponentInfo Changed(Value ComponentInfo::*member, Value value) const {
        ComponentInfo changed = *this;
        changed.*member = value;
        return changed;
    }
};

/// A context and its components in index order.
class ContextInfo {
public:
    ContextInfo(std::string_view context, std::span<const ComponentInfo> all);

    const std::string_view name;
    const std::span<const ComponentInfo> components;

    /// -1 when the context has no such component.
    int FindClass(std::string_view className) const;

private:
    std::unordered_map<std::string_view, size_t> classes_;
};

}  // namespace game
