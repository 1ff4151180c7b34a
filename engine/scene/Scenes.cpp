#include "engine/scene/Scenes.h"

#include "engine/base/Log.h"
#include "engine/scene/World.h"
#include "engine/time/Clock.h"
#include "engine/time/DelayedCalls.h"
#include "engine/time/Routines.h"

namespace engine {
namespace {

/// None when there is no such scene.
std::optional<size_t> RecipeNamed(std::string_view name) {
    const auto& recipes = World::Get().recipes;
    const auto found = std::ranges::find(recipes, name, &World::Recipe::name);
    if (found != recipes.end()) return static_cast<size_t>(found - recipes.begin());
    Log::Error("There is no scene " + std::string(name));
    return {};
}

Routine LoadLater(size_t recipe, Scenes::Mode mode) {
    co_await NextFrame();
    World::Get().Load(recipe, mode);
    co_await NextFrame();
}

SceneObject* FindActive(const SceneObject& above, std::string_view first, std::string_view rest) {
    for (int i = 0; i < above.ChildCount(); ++i) {
        SceneObject* child = above.Child(i);
        if (!child->IsActive()) continue;
        if (child->Name() == first) {
            SceneObject* found = rest.empty() ? child : child->Find(rest);
            if (found && found->IsActive()) return found;
        }
        if (SceneObject* found = FindActive(*child, first, rest)) return found;
    }
    return nullptr;
}

}  // namespace

void Scenes::Register(std::string name, std::function<void(SceneObject& root)> build) {
    auto& recipes = World::Get().recipes;
    const auto known = std::ranges::find(recipes, name, &World::Recipe::name);
    if (known != recipes.end()) {
        known->build = std::move(build);
    } else {
        recipes.push_back({std::move(name), std::move(build)});
    }
}

void Scenes::Load(std::string_view name, Mode mode) {
    if (const auto recipe = RecipeNamed(name)) World::Get().Load(*recipe, mode);
}

void Scenes::Load(int index, Mode mode) {
    const auto recipe = static_cast<size_t>(index);
    if (recipe < World::Get().recipes.size()) {
        World::Get().Load(recipe, mode);
    } else {
        Log::Error("There is no scene " + std::to_string(index));
    }
}

RoutineId Scenes::LoadOverFrames(std::string_view name, Mode mode) {
    const auto recipe = RecipeNamed(name);
    return recipe ? Routines::Start(LoadLater(*recipe, mode)) : RoutineId{};
}

void Scenes::Keep(SceneObject& object) { object.SetParent(&World::Get().KeptRoot()); }

SceneObject* Scenes::Find(std::string_view path) {
    const size_t slash = path.find('/');
    const std::string_view first = path.substr(0, slash);
    const std::string_view rest = slash == path.npos ? std::string_view{} : path.substr(slash + 1);
    SceneObject* found = nullptr;
    ForEachRoot([&](SceneObject& root) {
        if (!found) found = FindActive(root, first, rest);
    });
    return found;
}

void Scenes::ForEachRoot(const std::function<void(SceneObject&)>& visit) {
    World& world = World::Get();
    for (size_t i = 0; i < world.roots.size(); ++i) visit(*world.roots[i]);
    if (world.keptRoot) visit(*world.keptRoot);
}

void Scenes::SetFrameOrder(const std::type_info& type, int order) { World::Get().frameOrders[type] = order; }

void Scenes::BeginFrame() { World::Get().inFrame = true; }

void Scenes::RunFixedSteps() {
    World& world = World::Get();
    for (world.fixedTime += Clock::Main().Delta(); world.fixedTime >= Clock::kFixedStep;
         world.fixedTime -= Clock::kFixedStep)
        world.RunStep<&Component::OnFixedStep>(World::kFixedStep, "OnFixedStep");
}

void Scenes::RunFrameHooks() { World::Get().RunStep<&Component::OnFrame>(World::kFrame, "OnFrame"); }

void Scenes::RunRoutines() {
    DelayedCalls::Run();
    Routines::RunFrame();
}

void Scenes::RunLateHooks() { World::Get().RunStep<&Component::OnLateFrame>(World::kLateFrame, "OnLateFrame"); }

void Scenes::RunEndOfFrame() { Routines::RunEndOfFrame(); }

void Scenes::DestroyDoomed() { World::Get().DestroyDoomed(); }

void Scenes::TellPaused(bool paused) {
    if (!paused) Clock::Main().CatchUp();
    World::Get().TellPaused(paused);
}

void Scenes::TellFocus(bool focused) { World::Get().TellFocus(focused); }

void Scenes::TellQuit() { World::Get().TellQuit(); }

bool Scenes::IsQuitting() { return World::Get().isQuitting; }

void Scenes::UnloadAll() { World::Get().UnloadAll(); }

}  // namespace engine
