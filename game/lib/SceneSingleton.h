#pragma once
#include "engine/base/Handle.h"
#include "engine/base/Log.h"
#include "engine/base/TypeName.h"
#include "engine/scene/Scenes.h"

namespace game {

/// A component of which there is one in all loaded scenes: `class CameraPivot : public SceneSingleton<CameraPivot>`.
/// A view has `engine::View` as its base. Used by the main thread alone. What many files ask for is compiled once, see
/// the end of `UiController.h`.
template <class T, class Base = engine::Component>
class SceneSingleton : public Base {
public:
    /// The one object. Where no scene has it, it is made and outlives all scene loads. None while the program quits.
    static T* Instance();
    static void EnsureInstance() { Instance(); }

    /// The newest object is the instance. Classes with an OnCreated of their own call this one first.
    void OnCreated() override;

private:
    inline static engine::Handle<T> instance_;
};

template <class T, class Base>
T* SceneSingleton<T, Base>::Instance() {
    if (instance_) return instance_.Get();
    const std::string name = engine::TypeName(typeid(T));
    if (engine::Scenes::IsQuitting()) {
        engine::Log::Warning("[SceneSingleton] Instance '" + name +
                             "' already destroyed on application quit. Won't create again - returning null.");
        return nullptr;
    }
    if (engine::Scenes::Count<T>() > 1) {
        engine::Log::Error(
            "[SceneSingleton] Something went really wrong  - there should never be more than 1 singleton! Reopening "
            "the scene might fix it.");
    }
    instance_ = engine::Scenes::FindFirst<T>();
    if (!instance_) {
        engine::SceneObject* const object = engine::SceneObject::Create("(singleton) " + name);
        instance_ = object->template Add<T>();
        engine::Scenes::Keep(*object);
    }
    return instance_.Get();
}

template <class T, class Base>
void SceneSingleton<T, Base>::OnCreated() {
    if (instance_ && instance_ != static_cast<T*>(this)) {
        engine::Log::Error("Multiple singleton instances of " + engine::TypeName(typeid(T)));
    }
    instance_ = static_cast<T*>(this);
}

}  // namespace game
