#include "game/uplink/UploadFirst.h"

#include "game/entities/Contexts.h"
#include "game/entities/GameEventsContext.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/saves/GameSaveSystem.h"
#include "game/uplink/SaveToCloudSystem.h"

namespace game {

void UploadFirst::Start(Contexts& contexts, std::function<void(const std::string& problem)> then) {
    if (!CreateNewQuestsSystem::IsTutorialComplete(contexts)) return then("");
    using Result = SaveToCloudSystem::Result;
    results_ = contexts.gameEvents->GetGroup(GameEventsMatcher::ManualSaveResultEvent)
                   ->OnEntityAdded.Subscribe([this, then = std::move(then)](GameEventsEntity& event, auto&&...) {
                       const ManualSaveResultEvent& result = event.manualSaveResultEvent();
                       const bool isSaved = result.Ok && result.Result == Result::kSaved;
                       if ((result.Ok && !isSaved) || result.Result == Result::kDiscarded) return;  // more will come
                       const auto tell = then;
                       const std::string problem = isSaved ? "" : result.Result;
                       results_.End();
                       tell(problem);
                   });
    GameSaveSystem::RequestManualSave(contexts);
}

}  // namespace game
