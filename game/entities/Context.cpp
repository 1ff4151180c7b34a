#include "game/entities/Context.h"

#include "game/entities/AbstractEntityIndex.h"

namespace game {

ContextBase::~ContextBase() {
    for (size_t i = 0; i < pools_.size(); ++i) {
        for (void* component : pools_[i].all) info_.components[i].destroy(component);
    }
}

void* ContextBase::TakeComponent(int index) {
    Pool& pool = pools_[index];
    if (pool.spare.empty()) return pool.all.emplace_back(info_.components[index].make());
    void* component = pool.spare.back();
    pool.spare.pop_back();
    return component;
}

void ContextBase::GiveBackComponent(int index, void* component) {
    if (component) pools_[index].spare.push_back(component);
}

void ContextBase::RequireFreeKey(const Entity& entity, int index, const void* component) const {
    if (const AbstractEntityIndex* unique = pools_[index].index) unique->RequireFreeKey(entity, component);
}

void ContextBase::AddEntityIndex(std::unique_ptr<AbstractEntityIndex> index) {
    for (const auto& other : indices_) {
        if (other->name() != index->name()) continue;
        throw ContextEntityIndexDoesAlreadyExistException(
            "Cannot add EntityIndex '" + index->name() + "' to context '" + ToString() + "'!",
            "An EntityIndex with this name has already been added.");
    }
    if (index->IsPrimary()) pools_[index->component()].index = index.get();
    indices_.push_back(std::move(index));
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
