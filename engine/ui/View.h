#pragma once
#include <string>
#include <string_view>
#include <typeinfo>
#include <vector>

#include "engine/base/Event.h"
#include "engine/scene/SceneObject.h"

namespace engine {

class RectTransform;
class View;

/// The name of a class without its namespaces, for messages.
std::string ClassName(const std::type_info& type);

/// A member of a view that names a part of the view's template.
class Field {
public:
    /// `name` outlives the field: a literal.
    Field(View* owner, std::string_view name, bool required);
    Field(const Field&) = delete;
    Field& operator=(const Field&) = delete;

    std::string_view Name() const { return name_; }
    bool IsRequired() const { return required_; }

    /// Takes what it needs from the object, or answers false.
    virtual bool Take(SceneObject& object) = 0;
    /// Adds to a stand-in what would have been taken, so that the view works on.
    virtual void TakeStandIn(SceneObject& object) = 0;
    /// What it looks for, as messages name it.
    virtual std::string Wanted() const = 0;

protected:
    ~Field() = default;

private:
    std::string_view name_;
    bool required_;
};

/// A component whose fields say which parts of its template they need. They are filled before the view is created:
///
///     class ClaimView : public View {
///         Ref<Label> headline_{this, "headline"};      // the object of that name below the view, and its component
///         Ref<Button> claim_{this, "foot/claim"};      // a path, where the name alone would not be clear
///         Ref<Picture> sign_{this, "sign", kOptional};  // may be missing
///         Ref<CanvasGroup> group_{this};               // on the view's own object
///         RefList<Toggle> tabs_{this, "tabs"};         // all of them directly below the object of that name
///     };
///
/// The nearest object of that name is taken, and one inside another view only when there is none outside. An optional
/// part is never looked for inside other views: a path says which one has it, as in "list/help".
class View : public Component {
public:
    View();
    ~View() override;

    /// The rectangle of the own object.
    RectTransform& Transform() const;

    /// Listens until the view is destroyed: `Listen(close->Clicked(), [this] { Hide(); });`
    template <class Event, class Call>
    void Listen(Event& event, Call&& call) {
        Keep(event.Subscribe(std::forward<Call>(call)));
    }

    const std::vector<Field*>& Fields() const { return fields_; }

private:
    friend class Field;
    std::vector<Field*> fields_;
    mutable RectTransform* rect_ = nullptr;
};

inline constexpr bool kOptional = false;

/// A scene object or a component of the view's template; none once that has been destroyed.
template <class T>
class Ref final : public Field {
public:
    explicit Ref(View* owner, std::string_view name = {}, bool required = true) : Field(owner, name, required) {}

    T* Get() const { return target_.Get(); }
    T* operator->() const { return Get(); }
    T& operator*() const { return *Get(); }
    explicit operator bool() const { return Get() != nullptr; }
    operator T*() const { return Get(); }

    bool Take(SceneObject& object) override;
    void TakeStandIn(SceneObject& object) override;
    std::string Wanted() const override;

private:
    Handle<T> target_;
};

template <class T>
bool Ref<T>::Take(SceneObject& object) {
    if constexpr (std::is_same_v<T, SceneObject>) {
        target_ = &object;
    } else {
        target_ = object.Get<T>();
    }
    return Get() != nullptr;
}

template <class T>
void Ref<T>::TakeStandIn(SceneObject& object) {
    if constexpr (std::is_same_v<T, SceneObject>) {
        target_ = &object;
    } else if constexpr (!std::is_abstract_v<T>) {
        target_ = object.Add<T>();
    }
}

template <class T>
std::string Ref<T>::Wanted() const {
    return ClassName(typeid(T));
}

// What most views need is compiled once, in View.cpp.
extern template class Ref<SceneObject>;
extern template class Ref<class Box>;
extern template class Ref<class Button>;
extern template class Ref<class CanvasGroup>;
extern template class Ref<class Label>;
extern template class Ref<class Picture>;
extern template class Ref<RectTransform>;
extern template class Ref<class ScrollBar>;
extern template class Ref<class ScrollView>;
extern template class Ref<class Toggle>;

/// All objects or components of one kind directly below an object, in their order.
template <class T>
class RefList final : public Field {
public:
    explicit RefList(View* owner, std::string_view name = {}, bool required = true) : Field(owner, name, required) {}

    size_t size() const { return targets_.size(); }
    bool empty() const { return targets_.empty(); }
    T* operator[](size_t index) const { return targets_[index].Get(); }
    auto begin() const { return targets_.begin(); }
    auto end() const { return targets_.end(); }

    bool Take(SceneObject& object) override {
        targets_.clear();
        for (int i = 0; i < object.ChildCount(); ++i) {
            if constexpr (std::is_same_v<T, SceneObject>) {
                targets_.push_back(object.Child(i));
            } else if (T* found = object.Child(i)->template Get<T>()) {
                targets_.push_back(found);
            }
        }
        return !targets_.empty();
    }
    void TakeStandIn(SceneObject&) override {}
    std::string Wanted() const override { return "list of " + ClassName(typeid(T)); }

private:
    std::vector<Handle<T>> targets_;
};

}  // namespace engine
