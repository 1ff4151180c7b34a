#pragma once
#include "game/lib/MainThreadDispatcher.h"
#include "game/lib/SceneSingleton.h"

namespace game {

/// Runs every frame what other threads handed to the main thread, whichever scene is loaded.
class MainThreadDispatcherSingleton : public SceneSingleton<MainThreadDispatcherSingleton> {
public:
    void OnCreated() override {
        SceneSingleton::OnCreated();
        MainThreadDispatcher::Main().InitFromMainThread();
    }
    void OnFrame() override {
        MainThreadDispatcher::Main().ProcessQueue();
        MainThreadDispatcher::Main().StartRoutines();
    }
};

}  // namespace game
