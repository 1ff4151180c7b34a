#include "game/uplink/SlotSwitch.h"

#include "engine/time/Routines.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Analytics.h"
#include "game/lib/Logger.h"
#include "game/lib/Text.h"
#include "game/saves/SaveText.h"
#include "game/uplink/PlayersGame.h"
#include "game/uplink/Uplink.h"

namespace game {
namespace {

/// While a sync runs the password cannot be changed. Whoever has changed it since wants another one.
engine::Routine PutBack(std::string before, std::string wanted) {
    const auto canChange = [] {
        const AwsUplink* const link = AwsUplink::Instance();
        return !link || link->CanChangePassword();
    };
    co_await engine::Until(canChange);
    AwsUplink* const link = AwsUplink::Instance();
    if (link && link->SavePw() == wanted) link->ChangeSavegamePassword(before);
}

std::string RuntimeId(Contexts& contexts) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    return meta.hasSaveGameRuntimeId() ? meta.saveGameRuntimeId().Id : "";
}

}  // namespace

void SlotSwitch::Start(Contexts& contexts, const std::string& password, const Then& then) {
    AwsUplink& link = *AwsUplink::Instance();
    const std::string own = own_.empty() ? link.SavePw() : own_;
    if (!link.ChangeSavegamePassword(password)) return then(T("SaveManager/TryAgain"));
    own_ = own;
    const int number = ++last_;
    Uplink::Instance()->DiscardTransmissions();
    const auto fail = [this, number, password, then](const std::string& why) {
        if (number != last_) return;
        Logger::Error("The other game is not loaded: " + why);
        engine::Routines::Start(PutBack(std::exchange(own_, ""), password));
        then(T("SaveManager/LoadFailed"));
    };
    Uplink::Instance()->Queue().AddRequest(
        RequestType::LoadGame, std::make_shared<RequestData>(),
        [this, &contexts, number, then, fail, alive = std::weak_ptr(alive_)](const Request& request,
                                                                             const RequestError& error) {
            if (alive.expired()) return;
            Analytics::LogEvent("SaveGameAction", "action", "LoadedSaveFromSlotList");
            const auto answer = std::dynamic_pointer_cast<const LoadGameResponseData>(request.Response);
            if (error || !answer || answer->SaveGame.empty()) return fail(error ? error.summary : "there is none");
            // It may be large, or damaged.
            background_.Start(
                "Other save", [answer](const std::stop_token&) { return SaveText::TryUnpack(answer->SaveGame); },
                [this, &contexts, number, answer, then, fail](const SaveText::Reading& reading) {
                    if (number != last_) return;  // the player has chosen again
                    if (!reading.save) return fail(reading.damage);
                    if (PlayersGame::IsOwnRunning(contexts)) PlayersGame::PutOwnAside(contexts);
                    const std::string running = RuntimeId(contexts);
                    contexts.gameEvents->CreateEntity()->AddLoadCustomGameEvent(
                        answer->SaveGame, answer->VersionId, answer->Time, answer->ReapplyCheckpoint, reading.save);
                    if (RuntimeId(contexts) == running) return fail("the running game has kept its place");
                    own_.clear();
                    PlayersGame::SaveLoaded(contexts, answer->DeviceId);
                    then("");
                });
        });
}

}  // namespace game
