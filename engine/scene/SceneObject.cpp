#include "engine/scene/SceneObject.h"

#include "engine/base/Log.h"
#include "engine/scene/World.h"

namespace engine {
namespace {

/// Scale by scale; a parent that is flat in one direction leaves that direction alone.
Vector3 Divided(Vector3 a, Vector3 b) {
    const auto part = [](float x, float y) { return y == 0 ? x : x / y; };
    return {part(a.x, b.x), part(a.y, b.y), part(a.z, b.z)};
}

}  // namespace

SceneObject* SceneObject::Create(std::string name, SceneObject* parent) {
    if (!parent) parent = &World::Get().CurrentRoot();
    std::unique_ptr<SceneObject> object(new SceneObject);
    object->name_ = std::move(name);
    object->parent_ = parent;
    object->active_ = parent->active_;
    parent->children_.push_back(std::move(object));
    SceneObject* created = parent->children_.back().get();
    parent->TellChildrenChanged();
    return created;
}

SceneObject::~SceneObject() = default;

std::string SceneObject::Path() const { return parent_ ? parent_->Path() + "/" + name_ : name_; }

// Being active

void SceneObject::SetActive(bool active) {
    if (rests_ && active != activeSelf_) Rest(false);  // whoever watches hears of the change
    activeSelf_ = active;
    UpdateActive();
}

void SceneObject::Rest(bool rests) {
    rests_ = rests;
    UpdateActive();
}

void SceneObject::UpdateActive() {
    const bool active = activeSelf_ && !rests_ && !destroyed_ && (!parent_ || parent_->active_);
    if (active == active_) return;
    ComponentWalk affected;
    SetActiveBelow(active, affected);
    if (active) {
        affected.ForEach([](Component& component) {
            if (component.object_->active_) component.Create();
        });
    } else {
        affected.ForEach([](Component& component) {
            if (!component.object_->active_) component.StopAllRoutines();
        });
    }
    affected.ForEach([](Component& component) { component.UpdateTold(); });
}

void SceneObject::SetActiveBelow(bool active, ComponentWalk& affected) {
    active_ = active;
    for (const auto& component : components_) affected.Add(*component);
    for (const auto& child : children_)
        if (child->activeSelf_ && !child->rests_) child->SetActiveBelow(active, affected);
}

// The tree

bool SceneObject::IsAtOrBelow(const SceneObject& top) const {
    const SceneObject* above = this;
    while (above && above != &top) above = above->Parent();
    return above;
}

void SceneObject::SetParent(SceneObject* parent, Keep keep) {
    if (!parent) {
        parent = this;
        while (parent->parent_) parent = parent->parent_;
    }
    if (parent == parent_ || destroyed_) return;
    for (const SceneObject* above = parent; above; above = above->parent_) {
        if (above != this) continue;
        Log::Error(Path() + " cannot become a child of its own part " + parent->Path());
        return;
    }

    const Vector3 position = Position(), scale = WorldScale();
    const Quaternion rotation = Rotation();
    SceneObject* before = parent_;
    std::unique_ptr<SceneObject> self = Leave();
    parent_ = parent;
    parent->children_.push_back(std::move(self));
    MarkMoved();
    if (keep == Keep::WorldPlacement) {
        SetPosition(position);
        SetRotation(rotation);
        SetLocalScale(Divided(scale, parent->WorldScale()));
    }

    UpdateActive();
    before->TellChildrenChanged();
    parent->TellChildrenChanged();
    ComponentWalk listeners;
    CollectBelow(kParentChanged, listeners);
    listeners.ForEach([](Component& component) {
        World::Get().Tell(component, "OnParentChanged", [](Component& c) { c.OnParentChanged(); });
    });
}

std::unique_ptr<SceneObject> SceneObject::Leave() {
    World& world = World::Get();
    if (this == world.keptRoot.get()) return std::move(world.keptRoot);
    auto& siblings = parent_ ? parent_->children_ : world.roots;
    const auto place = std::ranges::find(siblings, this, &std::unique_ptr<SceneObject>::get);
    std::unique_ptr<SceneObject> self = std::move(*place);
    siblings.erase(place);
    return self;
}

int SceneObject::SiblingIndex() const {
    if (!parent_) return 0;
    const auto& siblings = parent_->children_;
    return static_cast<int>(std::ranges::find(siblings, this, &std::unique_ptr<SceneObject>::get) - siblings.begin());
}

void SceneObject::SetSiblingIndex(int index) {
    if (!parent_ || destroyed_) return;
    const auto begin = parent_->children_.begin();
    const int from = SiblingIndex(), to = std::clamp(index, 0, parent_->ChildCount() - 1);
    if (from == to) return;
    if (from < to) {
        std::rotate(begin + from, begin + from + 1, begin + to + 1);
    } else {
        std::rotate(begin + to, begin + from, begin + from + 1);
    }
    parent_->TellChildrenChanged();
}

void SceneObject::SetAsLastSibling() {
    if (parent_) SetSiblingIndex(parent_->ChildCount() - 1);
}

SceneObject* SceneObject::Find(std::string_view path) const {
    const size_t slash = path.find('/');
    for (const auto& child : children_) {
        if (child->name_ != path.substr(0, slash)) continue;
        if (slash == path.npos) return child.get();
        if (SceneObject* found = child->Find(path.substr(slash + 1))) return found;
    }
    return nullptr;
}

void SceneObject::CollectBelow(uint16_t hook, ComponentWalk& found) {
    for (const auto& component : components_)
        if (component->hooks_ & hook) found.Add(*component);
    for (const auto& child : children_) child->CollectBelow(hook, found);
}

void SceneObject::TellChildrenChanged() {
    for (size_t i = 0; i < components_.size(); ++i)
        if (components_[i]->hooks_ & kChildrenChanged)
            World::Get().Tell(*components_[i], "OnChildrenChanged", [](Component& c) { c.OnChildrenChanged(); });
}

// The place

void SceneObject::SetLocalPosition(Vector3 position) {
    localPosition_ = position;
    MarkMoved();
}

void SceneObject::SetLocalRotation(Quaternion rotation) {
    localRotation_ = rotation;
    MarkMoved();
}

void SceneObject::SetLocalScale(Vector3 scale) {
    localScale_ = scale;
    MarkMoved();
}

void SceneObject::MarkMoved() {
    if (placementDirty_) return;  // then all below is dirty too, and nobody has read it since
    placementDirty_ = true;
    ++placementVersion_;
    for (const auto& child : children_) child->MarkMoved();
}

const Matrix4& SceneObject::LocalToWorld() const {
    if (placementDirty_) {
        localToWorld_ = Matrix4::Placement(localPosition_, localRotation_, localScale_);
        if (parent_) localToWorld_ = parent_->LocalToWorld() * localToWorld_;
        placementDirty_ = false;
    }
    return localToWorld_;
}

Vector3 SceneObject::Position() const {
    const Matrix4& matrix = LocalToWorld();
    return {matrix.m[12], matrix.m[13], matrix.m[14]};
}

void SceneObject::SetPosition(Vector3 position) {
    SetLocalPosition(parent_ ? parent_->LocalToWorld().Inverse().TransformPoint(position) : position);
}

Quaternion SceneObject::Rotation() const { return parent_ ? parent_->Rotation() * localRotation_ : localRotation_; }

void SceneObject::SetRotation(Quaternion rotation) {
    SetLocalRotation(parent_ ? parent_->Rotation().Inverse() * rotation : rotation);
}

Vector3 SceneObject::WorldScale() const {
    if (!parent_) return localScale_;
    const Vector3 above = parent_->WorldScale();
    return {above.x * localScale_.x, above.y * localScale_.y, above.z * localScale_.z};
}

// Components

void SceneObject::Adopt(std::unique_ptr<Component> component, uint16_t hooks) {
    component->object_ = this;
    component->hooks_ = hooks;
    components_.push_back(std::move(component));
    if (!active_) return;
    Component& added = *components_.back();
    added.Create();
    added.UpdateTold();
}

// The end

void SceneObject::Destroy() { DestroyThen(false); }
void SceneObject::DestroyNow() { DestroyThen(true); }

void SceneObject::DestroyThen(bool tellNow) {
    if (destroyed_) return;
    destroyed_ = true;
    UpdateActive();
    std::unique_ptr<SceneObject> self = Leave();
    if (tellNow) TellDestroyed();
    ForgetBelow();
    World::Get().Bury(std::move(self), tellNow);
    if (parent_) parent_->TellChildrenChanged();
}

void SceneObject::ForgetBelow() {
    destroyed_ = true;
    Forget();
    for (const auto& component : components_) {
        component->Forget();
        component->CancelCalls();
        component->subscriptions_.clear();
    }
    for (const auto& child : children_) child->ForgetBelow();
}

void SceneObject::TellDestroyed() {
    for (size_t i = 0; i < components_.size(); ++i)
        if (components_[i]->created_)
            World::Get().Tell(*components_[i], "OnDestroyed", [](Component& c) { c.OnDestroyed(); });
    for (size_t i = 0; i < children_.size(); ++i) children_[i]->TellDestroyed();
}

}  // namespace engine
