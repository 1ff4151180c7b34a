#include "game/uplink/UploadFirst.h"

#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameEventsContext.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/saves/GameSaveSystem.h"
#include "game/uplink/SaveToCloudSystem.h"

namespace game {

void UploadFirst::Start(Contexts& contexts, std::function<void(const std::string& problem)> then) {
    Stop();
    if (!CreateNewQuestsSystem::IsTutorialComplete(contexts)) return then("");
    if (!contexts.appState->isCloudSaveUnderWay()) return Send(contexts, std::move(then));
    waiting_ = engine::Routines::Start(WaitForLast(contexts, std::move(then)));
}

void UploadFirst::Stop() {
    results_.End();
    engine::Routines::Stop(waiting_);
}

/// What is under way lacks what the player has done since.
engine::Routine UploadFirst::WaitForLast(Contexts& contexts, std::function<void(const std::string& problem)> then) {
    const auto isOver = [&contexts] { return !contexts.appState->isCloudSaveUnderWay(); };
    co_await engine::Until(isOver);
    Send(contexts, std::move(then));
}

void UploadFirst::Send(Contexts& contexts, std::function<void(const std::string& problem)> then) {
    using Result = SaveToCloudSystem::Result;
    results_ = contexts.gameEvents->GetGroup(GameEventsMatcher::ManualSaveResultEvent)
                   ->OnEntityAdded.Subscribe([this, then = std::move(then)](GameEventsEntity& event, auto&&...) {
                       const ManualSaveResultEvent& result = event.manualSaveResultEvent();
                       // A game that may not be sent yet is none that the backend could lose.
                       const bool isSafe = result.Result == (result.Ok ? Result::kSaved : Result::kTooSoon);
                       if ((result.Ok && !isSafe) || result.Result == Result::kDiscarded) return;  // more will come
                       const auto tell = then;
                       const std::string problem = isSafe ? "" : result.Result;
                       results_.End();
                       tell(problem);
                   });
    GameSaveSystem::RequestManualSave(contexts);
}

}  // namespace game
