#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <typeinfo>

#include "engine/scene/SceneObject.h"

namespace engine {

/// All loaded scenes and the order in which a frame calls their objects.
class Scenes {
public:
    /// A scene is a name and a function that fills it. The order of registration gives the index; a name that is known
    /// keeps its own.
    static void Register(std::string name, std::function<void(SceneObject& root)> build);

    enum class Mode { Alone, OnTop };
    /// At once; during a frame at its end, when no component is at work. The scene's objects hear OnCreated when all of
    /// them stand. Alone destroys all other scenes before.
    static void Load(std::string_view name, Mode mode = Mode::Alone);
    static void Load(int index, Mode mode = Mode::Alone);
    /// Loads in one of the next frames, so that what shows the waiting is drawn; wait for it with Finished.
    static RoutineId LoadOverFrames(std::string_view name, Mode mode = Mode::Alone);
    /// The object outlives every scene load.
    static void Keep(SceneObject& object);

    /// By name, or by path from an object of any depth, in all loaded scenes; only active objects.
    static SceneObject* Find(std::string_view path);
    /// The first component of that class on an active object.
    template <class T>
    static T* FindFirst() {
        T* found = nullptr;
        ForEachRoot([&](SceneObject& root) {
            if (!found) found = root.GetInChildren<T>();
        });
        return found;
    }
    template <class T>
    static int Count() {
        int count = 0;
        ForEachRoot([&](SceneObject& root) { root.ForEachInChildren<T>([&](T&) { ++count; }); });
        return count;
    }
    /// The root of a scene is an object like others; the scene's own objects are its children.
    static void ForEachRoot(const std::function<void(SceneObject&)>& visit);

    /// Classes with a lower order are called earlier in a frame; without one the order is 0.
    template <class T>
    static void SetFrameOrder(int order) {
        SetFrameOrder(typeid(T), order);
    }

    // The steps of a frame, in this order (engine/Frame.h calls them).
    static void BeginFrame();
    static void RunFixedSteps();
    static void RunFrameHooks();
    static void RunRoutines();
    static void RunLateHooks();
    static void RunEndOfFrame();
    /// Ends what was destroyed in this frame, then loads the scenes that were asked for.
    static void DestroyDoomed();

    static void TellPaused(bool paused);
    static void TellFocus(bool focused);
    static void TellQuit();
    /// From TellQuit until everything is unloaded: who is gone by now must not be made again.
    static bool IsQuitting();
    /// Destroys every object of every scene, the kept ones too.
    static void UnloadAll();

private:
    static void SetFrameOrder(const std::type_info& type, int order);
};

}  // namespace engine
