#include "game/entities/Contexts.h"

#include "game/entities/AppStateContext.h"
#include "game/entities/CacheContext.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/InputContext.h"
#include "game/entities/MapEditorContext.h"
#include "game/entities/QuestContext.h"
#include "game/entities/RenderContext.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/entities/ViewModelContext.h"

namespace game {

Contexts::Contexts()
    : appState(std::make_unique<AppStateContext>()),
      cache(std::make_unique<CacheContext>()),
      game(std::make_unique<GameContext>()),
      gameEvents(std::make_unique<GameEventsContext>()),
      gameMetaState(std::make_unique<GameMetaStateContext>()),
      input(std::make_unique<InputContext>()),
      mapEditor(std::make_unique<MapEditorContext>()),
      quest(std::make_unique<QuestContext>()),
      render(std::make_unique<RenderContext>()),
      resourceCollectors(std::make_unique<ResourceCollectorsContext>()),
      viewModel(std::make_unique<ViewModelContext>()) {}

Contexts::~Contexts() = default;

std::array<ContextBase*, 11> Contexts::allContexts() const {
    return {appState.get(),  cache.get(), game.get(),   gameEvents.get(),         gameMetaState.get(), input.get(),
            mapEditor.get(), quest.get(), render.get(), resourceCollectors.get(), viewModel.get()};
}

void Contexts::Reset() {
    for (ContextBase* context : allContexts()) context->Reset();
}

namespace {
std::shared_ptr<Contexts>& Installed() {
    static std::shared_ptr<Contexts> contexts;
    return contexts;
}
}  // namespace

Contexts& Contexts::sharedInstance() {
    if (!Installed()) Installed() = std::make_shared<Contexts>();
    return *Installed();
}

void Contexts::SetSharedInstance(std::shared_ptr<Contexts> contexts) { Installed() = std::move(contexts); }

}  // namespace game
