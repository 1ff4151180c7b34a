#include "engine/ui/Registered.h"

#include <map>
#include <typeindex>

namespace engine {
namespace {

struct Classes {
    std::map<std::string_view, std::vector<const ComponentClass*>> byName;
    std::map<std::type_index, const ComponentClass*> byType;
};

/// Made by whichever class is registered first.
Classes& All() {
    static Classes classes;
    return classes;
}

}  // namespace

ComponentClass::ComponentClass(std::string_view name, const std::type_info& type, const std::type_info& base,
                               Component* (*add)(SceneObject&))
    : name_(name), type_(type), base_(base), add_(add) {
    if (add) All().byName[name].push_back(this);
    All().byType[type] = this;
}

ComponentClass::~ComponentClass() {
    std::erase(All().byName[name_], this);
    All().byType.erase(type_);
}

void ComponentClass::Add(const Attribute& attribute) { attributes_.push_back(attribute); }

const ComponentClass* ComponentClass::Named(std::string_view name) {
    const auto found = All().byName.find(name);
    if (found == All().byName.end()) return nullptr;
    const ComponentClass* last = nullptr;
    for (const ComponentClass* one : found->second)
        if (!last || one->IsA(*last)) last = one;
    return last;
}

bool ComponentClass::IsA(const ComponentClass& other) const {
    for (const ComponentClass* one = this; one; one = one->BaseClass())
        if (one == &other) return true;
    return false;
}

const ComponentClass* ComponentClass::BaseClass() const {
    const auto found = All().byType.find(base_);
    return found == All().byType.end() ? nullptr : found->second;
}

const ComponentClass::Attribute* ComponentClass::Find(std::string_view attribute) const {
    for (const ComponentClass* one = this; one; one = one->BaseClass())
        for (const Attribute& own : one->attributes_)
            if (own.name == attribute) return &own;
    return nullptr;
}

const ComponentClass::Attribute* ComponentClass::At(size_t index) const {
    for (const ComponentClass* one = this; one; one = one->BaseClass()) {
        if (index < one->attributes_.size()) return &one->attributes_[index];
        index -= one->attributes_.size();
    }
    return nullptr;
}

}  // namespace engine
