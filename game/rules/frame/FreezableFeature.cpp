/*
 * Passes each call on to Feature, but leaves out Execute and Cleanup while frozen_ is set.
 * Handlers subscribed in Initialize keep that flag up to date until TearDown.
 */
#include "game/rules/frame/FreezableFeature.h"

#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"

namespace game {

void FreezableFeature::Initialize() {
    Feature::Initialize();
    // Ignores what the event brings and reads the state afresh, so one handler serves all three
    // events.
    const auto look = [this](auto&&...) { frozen_ = ContextsExt::IsFreezeSimForSaving(*contexts_.appState); };
    Group<AppStateEntity>* freeze = contexts_.appState->GetGroup(AppStateMatcher::FreezeSimForSaving);
    changes_ = {freeze->OnEntityAdded.Subscribe(look), freeze->OnEntityUpdated.Subscribe(look),
                freeze->OnEntityRemoved.Subscribe(look)};
}

void FreezableFeature::Execute() {
    if (!frozen_) Feature::Execute();
}

void FreezableFeature::Cleanup() {
    if (!frozen_) Feature::Cleanup();
}

void FreezableFeature::TearDown() {
    changes_ = {};
    frozen_ = false;  // nobody would hear of the end of that save
    Feature::TearDown();
}

}  // namespace game
