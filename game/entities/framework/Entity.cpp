#include "game/entities/framework/Entity.h"

#include <algorithm>

#include "game/entities/framework/ContextBase.h"
#include "game/entities/framework/Errors.h"

namespace game {

void Entity::AddComponent(int index, void* component) {
    if (!enabled_) FailDisabled("add", "to", index);
    if (held_.Has(index)) {
        Fail<EntityAlreadyHasComponentException>(
            "add", "to", index, "Entity already has a component at index " + std::to_string(index) + "!",
            "You should check if an entity already has the component before adding it or use "
            "entity.ReplaceComponent().");
    }
    context_->RequireFreeKey(*this, index, component);

    components_.insert(components_.begin() + held_.CountBelow(index), component);
    held_.Add(index);
    const Telling telling(*this);
    context_->UpdateGroups(*this, index, component);
    if (events_) events_->added.Raise(*this, index, component);
}

void Entity::ReplaceComponent(int index, void* component) {
    if (!enabled_) FailDisabled("replace", "on", index);
    if (!component && !context_->IsFlag(index)) {
        if (held_.Has(index)) TakeAway(index);
        return;
    }
    if (!held_.Has(index)) return AddComponent(index, component);
    context_->RequireFreeKey(*this, index, component);

    void* const previous = std::exchange(components_[held_.CountBelow(index)], component);
    const Telling telling(*this);
    context_->UpdateGroupsReplaced(*this, index, previous, component);
    if (events_) events_->replaced.Raise(*this, index, previous, component);
    if (previous != component) context_->GiveBackComponent(index, previous);
}

void Entity::RemoveComponent(int index) {
    if (!enabled_) FailDisabled("remove", "from", index);
    if (!held_.Has(index)) FailMissing("remove", "from", index);
    TakeAway(index);
}

void Entity::TakeAway(int index) {
    const auto place = components_.begin() + held_.CountBelow(index);
    void* const previous = *place;
    components_.erase(place);
    held_.Remove(index);
    const Telling telling(*this);
    context_->UpdateGroups(*this, index, previous);
    if (events_) events_->removed.Raise(*this, index, previous);
    context_->GiveBackComponent(index, previous);
}

void Entity::RemoveAllComponents() {
    for (int index : ComponentMask(held_)) {
        if (held_.Has(index)) TakeAway(index);
    }
}

void* Entity::CreateComponent(int index) { return context_->TakeComponent(index); }

Entity::EventList& Entity::Events() {
    if (!events_) events_ = std::make_unique<EventList>();
    return *events_;
}

void Entity::Destroy() {
    enabled_ = false;
    RemoveAllComponents();
    if (!events_) return;
    events_->added.Clear();
    events_->replaced.Clear();
    events_->removed.Clear();
}

void Entity::Retain(const void* owner, std::string_view ownerName) {
    std::vector<const void*>& owners = Events().owners;
    if (std::ranges::find(owners, owner) != owners.end()) {
        throw EntityIsAlreadyRetainedByOwnerException("'" + std::string(ownerName) + "' cannot retain " + ToString() +
                                                          "!\nEntity is already retained by this object!",
                                                      "The entity must be released by this object first.");
    }
    owners.push_back(owner);
    Retain();
}

void Entity::Release(const void* owner, std::string_view ownerName) {
    if (!events_ || std::erase(events_->owners, owner) == 0) {
        throw EntityIsNotRetainedByOwnerException("'" + std::string(ownerName) + "' cannot release " + ToString() +
                                                      "!\nEntity is not retained by this object!",
                                                  "An entity can only be released from objects that retain it.");
    }
    Release();
}

void Entity::OnLastRelease() {
    if (enabled_) {
        throw EntityIsNotDestroyedException(
            "Cannot release " + ToString() + "!\nEntity is not destroyed yet!",
            "Did you manually call entity.Release(context) yourself? If so, please don't :)");
    }
    if (events_) {
        events_->released.Raise(*this);
        events_->released.Clear();
    }
    context_->ReuseEntity(*this);
}

std::string Entity::ToString() const {
    std::string text = "E" + std::to_string(creationIndex_) + "(*" + std::to_string(retainCount_) + ")(";
    const char* separator = "";
    for (int index : held_) {
        const ComponentInfo& info = context_->contextInfo().components[index];
        text += separator;
        text += info.text ? info.text(GetComponent(index)) : std::string(info.name);
        separator = ", ";
    }
    return text + ")";
}

template <class Error>
void Entity::Fail(const char* action, const char* preposition, int index, const std::string& reason,
                  const std::string& hint) const {
    throw Error("Cannot " + std::string(action) + " component '" +
                    std::string(context_->contextInfo().components[index].name) + "' " + preposition + " " +
                    ToString() + "!\n" + reason,
                hint);
}

void Entity::FailDisabled(const char* action, const char* preposition, int index) const {
    Fail<EntityIsNotEnabledException>(action, preposition, index, "Entity is not enabled!",
                                      "The entity has already been destroyed. You cannot modify destroyed entities.");
}

void Entity::FailMissing(const char* action, const char* preposition, int index) const {
    const std::string doing = action == std::string_view("get") ? "getting" : "removing";
    Fail<EntityDoesNotHaveComponentException>(
        action, preposition, index, "Entity does not have a component at index " + std::to_string(index) + "!",
        "You should check if an entity has the component before " + doing + " it.");
}

}  // namespace game
