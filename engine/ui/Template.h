#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <type_traits>
#include <typeinfo>
#include <vector>

#include "engine/base/Event.h"
#include "engine/scene/SceneObject.h"

namespace engine {

/// Trees of scene objects as the files of `assets/templates` describe them; README.md there tells how.
///
/// A tree is built whole before anything in it is created, so a view finds all its fields filled in OnCreated. What is
/// wrong in a template is logged with its file and line, and a stand-in takes its place.
class Template {
public:
    static SceneObject* Instantiate(std::string_view name, SceneObject* parent = nullptr);
    /// Answers the component of that class on the new object.
    template <class T>
    static T* Instantiate(std::string_view name, SceneObject* parent = nullptr) {
        return Require<T>(*Instantiate(name, parent));
    }

    /// Builds an object of a template once more, as the template describes it, behind its last sibling. The copy is
    /// inactive when the given object is.
    static SceneObject* Copy(SceneObject& object, SceneObject* parent = nullptr);
    template <class T>
    static T* Copy(T& component, SceneObject* parent = nullptr) {
        return Require<T>(*Copy(component.Object(), parent));
    }

    /// All templates, in the order of the alphabet.
    static std::vector<std::string> Names();
    /// Takes templates from a text, as if it were the file of that name; what that said before is forgotten.
    static void Read(const std::string& file, std::string_view text);
    /// Reads the files anew that have changed since they were read.
    static void ReadChangedFiles();
    /// Raised after that. What was built before stays as it is.
    static Event<>& Changed();

private:
    /// A template that lacks the component is broken: that is logged, and the object gets one, so that the game goes
    /// on.
    template <class T>
    static T* Require(SceneObject& object) {
        T* found = object.Get<T>();
        if constexpr (std::is_default_constructible_v<T>) {
            if (!found) Repair(object, typeid(T), [&] { found = object.Add<T>(); });
        }
        return found;
    }
    static void Repair(SceneObject& object, const std::type_info& missing, const std::function<void()>& add);
};

}  // namespace engine
