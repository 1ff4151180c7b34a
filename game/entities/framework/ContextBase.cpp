#include "game/entities/framework/ContextBase.h"

#include "game/entities/framework/Errors.h"

namespace game {

ContextInfo::ContextInfo(std::string_view context, std::span<const ComponentInfo> all)
    : name(context), components(all) {
    for (const ComponentInfo& component : all) classes_.emplace(component.className, classes_.size());
}

int ContextInfo::FindClass(std::string_view className) const {
    const auto found = classes_.find(className);
    return found == classes_.end() ? -1 : static_cast<int>(found->second);
}

ContextBase::ContextBase(const ContextInfo& info)
    : info_(info), pools_(info.components.size()), life_(std::make_shared<char>()) {}

ContextBase::~ContextBase() {
    for (size_t i = 0; i < pools_.size(); ++i) {
        for (void* component : pools_[i].all) info_.components[i].destroy(component);
    }
}

void ContextBase::AddEntityIndex(std::unique_ptr<AbstractEntityIndex> index) {
    for (const auto& other : indices_) {
        if (other->name() != index->name()) continue;
        throw ContextEntityIndexDoesAlreadyExistException(
            "Cannot add EntityIndex '" + index->name() + "' to context '" + ToString() + "'!",
            "An EntityIndex with this name has already been added.");
    }
    if (index->IsPrimary()) pools_[index->component()].primary = index.get();
    indices_.push_back(std::move(index));
}

void ContextBase::Keep(engine::Subscription listening) { kept_.push_back(std::move(listening)); }

void* ContextBase::TakeComponent(int index) {
    Pool& pool = pools_[index];
    if (pool.spare.empty()) return pool.all.emplace_back(info_.components[index].make());
    void* component = pool.spare.back();
    pool.spare.pop_back();
    return component;
}

AbstractEntityIndex& ContextBase::GetEntityIndex(std::string_view name) const {
    for (const auto& index : indices_) {
        if (index->name() == name) return *index;
    }
    throw ContextEntityIndexDoesNotExistException(
        "Cannot get EntityIndex '" + std::string(name) + "' from context '" + ToString() + "'!",
        "No EntityIndex with this name has been added.");
}

}  // namespace game
