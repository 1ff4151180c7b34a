#pragma once
#include <memory>
#include <string>
#include <typeindex>
#include <unordered_map>
#include <vector>

#include "engine/scene/Scenes.h"

namespace engine {

/// What stands behind Scenes and SceneObject: the loaded scenes, the lists of components that a frame calls, and what
/// was destroyed but still has its memory. Only engine/scene uses it.
class World {
public:
    static World& Get();

    // Scenes.
    struct Recipe {
        std::string name;
        std::function<void(SceneObject& root)> build;
    };
    std::vector<Recipe> recipes;
    std::vector<std::unique_ptr<SceneObject>> roots;  // of the loaded scenes, the current one first
    std::unique_ptr<SceneObject> keptRoot;            // of what outlives its scene

    SceneObject& CurrentRoot();
    SceneObject& KeptRoot();
    void Load(size_t recipe, Scenes::Mode mode);
    void UnloadAll();

    // Hooks. Whatever they throw ends here.
    template <class Call>
    void Tell(Component& component, const char* hook, Call&& call) {
        ++busy_;
        try {
            call(component);
        } catch (...) {
            LogFailure(component, hook);
        }
        --busy_;
    }
    void TellPaused(bool paused);
    void TellFocus(bool focused);
    void TellQuit();
    bool isQuitting = false;

    // The frame.
    enum Step { kFrame, kFixedStep, kLateFrame, kSteps };
    template <void (Component::*hook)()>
    void RunStep(Step step, const char* name);
    double fixedTime = 0;  // game time that the fixed steps have yet to cover
    bool inFrame = false;
    std::unordered_map<std::type_index, int> frameOrders;

    /// The component joins the lists of the frame before the next step, and hears OnStarted then.
    void Enqueue(Component& component);
    void NoteDisabled(const Component& component) { listsAreStale_ |= component.listed_ || component.queued_; }

    /// Keeps what was destroyed until the end of the frame.
    void Bury(std::unique_ptr<SceneObject> object, bool told) { (told ? dead_ : doomed_).push_back(std::move(object)); }
    void DestroyDoomed();

private:
    friend class ComponentWalk;

    struct OrderedList {
        int order;
        std::vector<Component*> components;
    };

    static std::unique_ptr<SceneObject> MakeRoot(std::string name);
    static void LogFailure(const Component& component, const char* hook);  // called from a catch block
    template <class Call>
    void TellAll(uint16_t hook, const char* name, Call&& call);
    void JoinQueued();
    void AddToList(Step step, Component& component);
    void EndDoomed();
    void SweepLists();

    std::vector<OrderedList> lists_[kSteps];  // by rising order; who was disabled stays until the next sweep
    std::vector<Component*> queued_;
    bool listsAreStale_ = false;
    std::vector<std::unique_ptr<SceneObject>> doomed_, dead_;  // before and after OnDestroyed
    std::vector<std::pair<size_t, Scenes::Mode>> pendingLoads_;
    int busy_ = 0;  // how many hooks and steps are at work
    std::vector<Component*> walks_;
};

/// A list of components to be told something. Hooks may change the tree and start walks of their own meanwhile: all
/// lists share one array, and nothing that was destroyed loses its memory.
class ComponentWalk {
public:
    ComponentWalk() : begin_(World::Get().walks_.size()) {}
    ComponentWalk(const ComponentWalk&) = delete;
    ComponentWalk& operator=(const ComponentWalk&) = delete;
    ~ComponentWalk() { World::Get().walks_.resize(begin_); }

    void Add(Component& component) { World::Get().walks_.push_back(&component); }
    template <class Visit>
    void ForEach(Visit&& visit) const {
        const std::vector<Component*>& all = World::Get().walks_;
        const size_t end = all.size();
        for (size_t i = begin_; i < end; ++i) visit(*all[i]);
    }

private:
    size_t begin_;
};

}  // namespace engine
