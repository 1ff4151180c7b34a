#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Handle.h"
#include "engine/base/Math.h"
#include "engine/scene/Component.h"

namespace engine {

struct Blueprint;
class ComponentWalk;

/// A named node of the scene: a place, ordered children and components. It belongs to its parent, a root object to its
/// scene; everybody else keeps a Handle.
class SceneObject final : public Tracked {
public:
    /// A new object without a parent lies below the root of the current scene.
    static SceneObject* Create(std::string name, SceneObject* parent = nullptr);

    const std::string& Name() const { return name_; }
    /// The names from the scene's root to here, for messages.
    std::string Path() const;
    void SetName(std::string name) { name_ = std::move(name); }
    /// The part of a template that it was built from, if any; see Template::Copy.
    const Blueprint* Origin() const { return origin_; }
    void SetOrigin(const Blueprint* origin) { origin_ = origin; }
    /// Which cameras and rays see it.
    const std::string& Layer() const { return layer_; }
    void SetLayer(std::string layer) { layer_ = std::move(layer); }

    /// The object's own switch; it is active when all its parents are too.
    void SetActive(bool active);
    bool IsActiveSelf() const { return activeSelf_; }
    bool IsActive() const { return active_; }
    /// What nobody sees may rest: it is not active, and its own switch stays as it is.
    void Rest(bool rests);
    bool IsResting() const { return rests_; }

    // The tree.
    SceneObject* Parent() const { return parent_; }
    bool IsAtOrBelow(const SceneObject& top) const;
    enum class Keep { LocalPlacement, WorldPlacement };
    /// The object becomes the last child. Without a parent it lies below the root of its scene.
    void SetParent(SceneObject* parent, Keep keep = Keep::WorldPlacement);
    int ChildCount() const { return static_cast<int>(children_.size()); }
    SceneObject* Child(int index) const { return children_[static_cast<size_t>(index)].get(); }
    int SiblingIndex() const;
    void SetSiblingIndex(int index);
    void SetAsFirstSibling() { SetSiblingIndex(0); }
    void SetAsLastSibling();
    /// A path of names from here, "BorderRoot/BorderPrototype"; inactive objects are found too.
    SceneObject* Find(std::string_view path) const;

    // The place.
    Vector3 LocalPosition() const { return localPosition_; }
    Quaternion LocalRotation() const { return localRotation_; }
    Vector3 LocalScale() const { return localScale_; }
    void SetLocalPosition(Vector3 position);
    void SetLocalRotation(Quaternion rotation);
    void SetLocalScale(Vector3 scale);
    Vector3 Position() const;
    void SetPosition(Vector3 position);
    Quaternion Rotation() const;
    void SetRotation(Quaternion rotation);
    /// Axis by axis, without the shear of turned parents.
    Vector3 WorldScale() const;
    const Matrix4& LocalToWorld() const;
    /// Another number after every change of the world placement, for a reader that reads the placement each time.
    uint32_t PlacementVersion() const { return placementVersion_; }

    // Components.
    template <class T, class... Args>
    T* Add(Args&&... args) {
        T* added = new T(std::forward<Args>(args)...);
        Adopt(std::unique_ptr<Component>(added), HooksOf<T>());
        return added;
    }
    /// The first component that is a T.
    template <class T>
    T* Get() const {
        for (const auto& component : components_)
            if (T* found = dynamic_cast<T*>(component.get())) return found;
        return nullptr;
    }
    /// Here, then upwards.
    template <class T>
    T* GetInParents() const {
        for (const SceneObject* object = this; object; object = object->parent_)
            if (T* found = object->Get<T>()) return found;
        return nullptr;
    }
    /// Here, then downwards, parents before children.
    template <class T>
    T* GetInChildren(bool includeInactive = false) const {
        if (!includeInactive && !active_) return nullptr;
        if (T* found = Get<T>()) return found;
        for (const auto& child : children_)
            if (T* found = child->template GetInChildren<T>(includeInactive)) return found;
        return nullptr;
    }
    template <class T, class Visit>
    void ForEachInChildren(Visit&& visit, bool includeInactive = false) const {
        if (!includeInactive && !active_) return;
        for (const auto& component : components_)
            if (T* found = dynamic_cast<T*>(component.get())) visit(*found);
        for (size_t i = 0; i < children_.size(); ++i)
            children_[i]->template ForEachInChildren<T>(visit, includeInactive);
    }
    const std::vector<std::unique_ptr<Component>>& Components() const { return components_; }

    /// From here on the object and all below it are disabled, out of the tree and none for every handle.
    /// They hear OnDestroyed at the end of the frame.
    void Destroy();
    /// The same, and OnDestroyed at once. The memory stays until the end of the frame, so a component may do this to
    /// itself.
    void DestroyNow();
    bool IsDestroyed() const { return destroyed_; }

    ~SceneObject();

private:
    friend class Component;
    friend class World;

    SceneObject() = default;
    void Adopt(std::unique_ptr<Component> component, uint16_t hooks);
    void UpdateActive();
    void SetActiveBelow(bool active, ComponentWalk& affected);
    void MarkMoved();
    /// Takes the object out of its parent's children, or the scene out of the loaded ones.
    std::unique_ptr<SceneObject> Leave();
    void TellChildrenChanged();
    void CollectBelow(uint16_t hook, ComponentWalk& found);
    void DestroyThen(bool tellNow);
    void ForgetBelow();
    void TellDestroyed();

    enum Hook : uint16_t {
        kStarted = 1,
        kFrame = 2,
        kFixedStep = 4,
        kLateFrame = 8,
        kPaused = 16,
        kFocus = 32,
        kQuit = 64,
        kParentChanged = 128,
        kChildrenChanged = 256
    };
    /// The hooks that a class overrides; for the others there is no call and no cost.
    template <class T>
    static constexpr uint16_t HooksOf() {
        uint16_t hooks = 0;
        if constexpr (!std::is_same_v<decltype(&T::OnStarted), void (Component::*)()>) hooks |= kStarted;
        if constexpr (!std::is_same_v<decltype(&T::OnFrame), void (Component::*)()>) hooks |= kFrame;
        if constexpr (!std::is_same_v<decltype(&T::OnFixedStep), void (Component::*)()>) hooks |= kFixedStep;
        if constexpr (!std::is_same_v<decltype(&T::OnLateFrame), void (Component::*)()>) hooks |= kLateFrame;
        if constexpr (!std::is_same_v<decltype(&T::OnPaused), void (Component::*)(bool)>) hooks |= kPaused;
        if constexpr (!std::is_same_v<decltype(&T::OnFocus), void (Component::*)(bool)>) hooks |= kFocus;
        if constexpr (!std::is_same_v<decltype(&T::OnQuit), void (Component::*)()>) hooks |= kQuit;
        if constexpr (!std::is_same_v<decltype(&T::OnParentChanged), void (Component::*)()>) hooks |= kParentChanged;
        if constexpr (!std::is_same_v<decltype(&T::OnChildrenChanged), void (Component::*)()>)
            hooks |= kChildrenChanged;
        return hooks;
    }

    std::string name_, layer_ = "Default";
    const Blueprint* origin_ = nullptr;
    SceneObject* parent_ = nullptr;
    std::vector<std::unique_ptr<SceneObject>> children_;
    std::vector<std::unique_ptr<Component>> components_;
    bool activeSelf_ = true, active_ = true, rests_ = false, destroyed_ = false;
    Vector3 localPosition_, localScale_{1, 1, 1};
    Quaternion localRotation_;
    mutable Matrix4 localToWorld_;
    uint32_t placementVersion_ = 0;
    mutable bool placementDirty_ = true;
};

}  // namespace engine
