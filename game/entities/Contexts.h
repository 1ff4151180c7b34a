#pragma once
#include <array>
#include <memory>

namespace game {

class ContextBase;
class AppStateContext;
class CacheContext;
class GameContext;
class GameEventsContext;
class GameMetaStateContext;
class InputContext;
class MapEditorContext;
class QuestContext;
class RenderContext;
class ResourceCollectorsContext;
class ViewModelContext;

/// The root of the game's state: one context of each kind. Include the header of the context that you use
/// (game/entities/GameContext.h). Several roots live side by side: the running game's, the solver's, scratch ones;
/// each belongs to one thread.
class Contexts {
public:
    Contexts();
    ~Contexts();

    const std::unique_ptr<AppStateContext> appState;
    const std::unique_ptr<CacheContext> cache;
    const std::unique_ptr<GameContext> game;
    const std::unique_ptr<GameEventsContext> gameEvents;
    const std::unique_ptr<GameMetaStateContext> gameMetaState;
    const std::unique_ptr<InputContext> input;
    const std::unique_ptr<MapEditorContext> mapEditor;
    const std::unique_ptr<QuestContext> quest;
    const std::unique_ptr<RenderContext> render;
    const std::unique_ptr<ResourceCollectorsContext> resourceCollectors;
    const std::unique_ptr<ViewModelContext> viewModel;

    /// In the order above.
    std::array<ContextBase*, 11> allContexts() const;
    /// Destroys all entities.
    void Reset();

    /// The running game's contexts. When none have been installed, new ones are made and stay until others are: whoever
    /// listens to them then hears nothing.
    static Contexts& sharedInstance();
    static void SetSharedInstance(std::shared_ptr<Contexts> contexts);
};

}  // namespace game
