#include "game/entities/framework/ContextBase.h"

#include "game/entities/framework/Errors.h"

namespace game {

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

AbstractEntityIndex& ContextBase::GetEntityIndex(std::string_view name) const {
    for (const auto& index : indices_) {
        if (index->name() == name) return *index;
    }
    throw ContextEntityIndexDoesNotExistException(
        "Cannot get EntityIndex '" + std::string(name) + "' from context '" + ToString() + "'!",
        "No EntityIndex with this name has been added.");
}

}  // namespace game
