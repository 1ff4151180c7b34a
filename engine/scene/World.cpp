#include "engine/scene/World.h"

#include "engine/base/Guard.h"
#include "engine/base/TypeName.h"
#include "engine/time/Routines.h"

namespace engine {

World& World::Get() {
    static World& world = *new World;  // outlives every static object that could still hold a part of a scene
    return world;
}

std::unique_ptr<SceneObject> World::MakeRoot(std::string name) {
    std::unique_ptr<SceneObject> root(new SceneObject);
    root->SetName(std::move(name));
    return root;
}

SceneObject& World::CurrentRoot() {
    if (roots.empty()) roots.push_back(MakeRoot("Scene"));
    return *roots.front();
}

SceneObject& World::KeptRoot() {
    if (!keptRoot) keptRoot = MakeRoot("Kept");
    return *keptRoot;
}

void World::Load(size_t recipe, Scenes::Mode mode) {
    if (inFrame || busy_ > 0) {
        pendingLoads_.emplace_back(recipe, mode);
        return;
    }
    if (mode == Scenes::Mode::Alone) {
        while (!roots.empty()) roots.back()->Destroy();
        EndDoomed();
    }
    roots.push_back(MakeRoot(recipes[recipe].name));
    SceneObject& root = *roots.back();
    root.SetActive(false);
    Guarded("the making of the scene " + root.Name(), [&] { recipes[recipe].build(root); });
    root.SetActive(true);
}

void World::UnloadAll() {
    while (!roots.empty()) roots.back()->Destroy();
    if (keptRoot) keptRoot->Destroy();
    EndDoomed();
    Routines::StopAll(nullptr);  // those without an owner; one of them may be loading a scene
    pendingLoads_.clear();
    fixedTime = 0;
    isQuitting = false;
}

void World::LogFailure(const Component& component, const char* hook) {
    LogException(std::string(hook) + " of " + TypeName(typeid(component)) + " on " + component.Object().Path(),
                 std::current_exception());
}

template <class Call>
void World::TellAll(uint16_t hook, const char* name, Call&& call) {
    ComponentWalk listeners;
    Scenes::ForEachRoot([&](SceneObject& root) { root.CollectBelow(hook, listeners); });
    listeners.ForEach([&](Component& component) {
        if (component.told_) Tell(component, name, call);
    });
}

void World::TellPaused(bool paused) {
    TellAll(SceneObject::kPaused, "OnPaused", [paused](Component& c) { c.OnPaused(paused); });
}
void World::TellFocus(bool focused) {
    TellAll(SceneObject::kFocus, "OnFocus", [focused](Component& c) { c.OnFocus(focused); });
}
void World::TellQuit() {
    isQuitting = true;
    TellAll(SceneObject::kQuit, "OnQuit", [](Component& c) { c.OnQuit(); });
}

template <void (Component::*hook)()>
void World::RunStep(Step step, const char* name) {
    JoinQueued();
    ++busy_;
    for (const OrderedList& list : lists_[step]) {
        for (Component* component : list.components) {
            if (!component->told_) continue;
            try {
                (component->*hook)();
            } catch (...) {
                LogFailure(*component, name);
            }
        }
    }
    --busy_;
}
template void World::RunStep<&Component::OnFrame>(Step, const char*);
template void World::RunStep<&Component::OnFixedStep>(Step, const char*);
template void World::RunStep<&Component::OnLateFrame>(Step, const char*);

void World::Enqueue(Component& component) {
    constexpr uint16_t kSteppedHooks = SceneObject::kFrame | SceneObject::kFixedStep | SceneObject::kLateFrame;
    const bool needsStart = !component.started_ && (component.hooks_ & SceneObject::kStarted);
    const bool needsList = !component.listed_ && (component.hooks_ & kSteppedHooks);
    if (component.queued_ || !(needsStart || needsList)) return;
    component.queued_ = true;
    queued_.push_back(&component);
}

void World::JoinQueued() {
    for (size_t i = 0; i < queued_.size(); ++i) {
        Component& component = *queued_[i];
        component.queued_ = false;
        if (!component.told_) continue;
        if (!std::exchange(component.started_, true) && (component.hooks_ & SceneObject::kStarted))
            Tell(component, "OnStarted", [](Component& c) { c.OnStarted(); });
        if (component.listed_) continue;
        if (component.hooks_ & SceneObject::kFrame) AddToList(kFrame, component);
        if (component.hooks_ & SceneObject::kFixedStep) AddToList(kFixedStep, component);
        if (component.hooks_ & SceneObject::kLateFrame) AddToList(kLateFrame, component);
    }
    queued_.clear();
}

void World::AddToList(Step step, Component& component) {
    const auto known = frameOrders.find(typeid(component));
    const int order = known == frameOrders.end() ? 0 : known->second;
    auto list = std::ranges::lower_bound(lists_[step], order, {}, &OrderedList::order);
    if (list == lists_[step].end() || list->order != order) list = lists_[step].insert(list, {order, {}});
    list->components.push_back(&component);
    component.listed_ = true;
}

void World::SweepLists() {
    for (auto& lists : lists_) {
        for (OrderedList& list : lists) {
            std::erase_if(list.components, [](Component* component) {
                if (!component->told_) component->listed_ = false;
                return !component->told_;
            });
        }
    }
    std::erase_if(queued_, [](Component* component) {
        if (!component->told_) component->queued_ = false;
        return !component->told_;
    });
    listsAreStale_ = false;
}

void World::EndDoomed() {
    for (size_t i = 0; i < doomed_.size(); ++i) {  // some of them may destroy others
        SceneObject& object = *doomed_[i];
        object.TellDestroyed();
    }
    if (listsAreStale_) SweepLists();
    const auto doomed = std::exchange(doomed_, {});
    const auto dead = std::exchange(dead_, {});
}

void World::DestroyDoomed() {
    inFrame = false;
    EndDoomed();
    for (const auto& [recipe, mode] : std::exchange(pendingLoads_, {})) Load(recipe, mode);
}

}  // namespace engine
