#pragma once
#include <functional>
#include <initializer_list>
#include <string_view>
#include <typeinfo>
#include <vector>

#include "engine/scene/SceneObject.h"
#include "engine/ui/Values.h"

namespace engine {

/// A class of components as templates see it.
class ComponentClass {
public:
    struct Attribute {
        std::string_view name;
        /// Answers whether the text is a value of the attribute. Whoever knows more of what is wrong throws a
        /// std::invalid_argument.
        std::function<bool(Component& component, std::string_view text)> set;
    };

    /// None when no class of that name is registered. A class that is registered under the name of its base takes the
    /// base's place in all templates.
    static const ComponentClass* Named(std::string_view name);

    std::string_view Name() const { return name_; }
    const std::vector<Attribute>& Attributes() const { return attributes_; }
    /// Also among those of the base class.
    const Attribute* Find(std::string_view attribute) const;
    /// Those that may be written without their names, in this order.
    const Attribute* At(size_t index) const;
    Component* AddTo(SceneObject& object) const { return add_(object); }

    ComponentClass(const ComponentClass&) = delete;
    ComponentClass& operator=(const ComponentClass&) = delete;

protected:
    ComponentClass(std::string_view name, const std::type_info& type, const std::type_info& base,
                   Component* (*add)(SceneObject&));
    ~ComponentClass();

    void Add(const Attribute& attribute);

private:
    const ComponentClass* BaseClass() const;
    bool IsA(const ComponentClass& other) const;

    std::string_view name_;
    std::vector<Attribute> attributes_;
    const std::type_info &type_, &base_;
    Component* (*add_)(SceneObject&);
};

namespace detail {
template <class Setter>
struct ValueOf : ValueOf<decltype(&Setter::operator())> {};
template <class Class, class Result, class Value>
struct ValueOf<Result (Class::*)(Value)> : std::decay<Value> {};
template <class Class, class Result, class Component, class Value>
struct ValueOf<Result (Class::*)(Component&, Value) const> : std::decay<Value> {};
}  // namespace detail

/// Makes a class of components known to templates. It stands beside the class's functions:
///
///     const Registered<HoldButton> kHoldButton{"HoldButton", {{"hold", &HoldButton::holdTime}}};
///     const Registered<ConfirmButton, Button> kConfirmButton{"ConfirmButton"};  // has the attributes of Button too
///
/// An attribute is a data member, a function that takes the value, or a lambda of the component and the value. The
/// first ones may be written without their names: `HoldButton(0.5)`. A class that cannot be made only gives its
/// attributes to others.
template <class T, class Base = void>
class Registered final : public ComponentClass {
public:
    struct Setter : Attribute {
        template <class Member>
        Setter(std::string_view attribute, Member member) {
            name = attribute;
            set = [member](Component& component, std::string_view text) {
                T& target = static_cast<T&>(component);
                if constexpr (std::is_member_object_pointer_v<Member>) {
                    return FromText(text, target.*member);
                } else {
                    typename detail::ValueOf<Member>::type value{};
                    if (!FromText(text, value)) return false;
                    std::invoke(member, target, std::move(value));
                    return true;
                }
            };
        }
    };

    explicit Registered(std::string_view name, std::initializer_list<Setter> attributes = {})
        : ComponentClass(name, typeid(T), typeid(Base), Adder()) {
        for (const Setter& attribute : attributes) Add(attribute);
    }

private:
    using Maker = Component* (*)(SceneObject&);
    static Maker Adder() {
        if constexpr (!std::is_default_constructible_v<T>) {
            return nullptr;
        } else {
            return [](SceneObject& object) -> Component* { return object.Add<T>(); };
        }
    }
};

}  // namespace engine
