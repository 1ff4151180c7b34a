#pragma once
#include <memory>
#include <optional>
#include <string>

#include "engine/time/Routine.h"
#include "game/lib/SceneSingleton.h"
#include "game/uplink/Background.h"
#include "game/uplink/Messages.h"

namespace game {

class Contexts;
class SaveGame;
class UnpackedSave;

/// Sees to it that the running game and the one that the backend keeps are the same: where another machine has played
/// on, its game takes the place of this one, which the backend keeps beside it when the player has acted in it. It asks
/// when the game starts, and whenever the player comes back to it. A save that cannot be read changes nothing.
class ServerSaves final : public SceneSingleton<ServerSaves> {
public:
    void OnCreated() override;
    void OnFocus(bool focused) override;

    /// On every login.
    void CheckForSavegameConflict(const LoginResponseData& login);
    /// `dueToError`: the backend could not make sense of this game's log.
    void ForceDownloadServerSave(bool dueToError);
    /// The backend has refused the running game, and keeps it beside the other one, with so many of the player's acts
    /// that it did not know.
    void NoteKept(int acts) { keptActs_ = acts; }

    /// The running game makes way for that of another machine.
    static void TellWhoseGameRuns(const std::string& device, bool isOwnKept);

private:
    void OnTouch();
    void AskWhoHasPlayed();
    void BringOwnBack();
    void KeepBeside();
    bool IsWorthKeeping(const LoadGameResponseData& other, const SaveGame& save) const;
    void OnDownloadedSavegame(const Request& request, const RequestError& error, bool dueToError);
    void Unpack(const std::shared_ptr<const LoadGameResponseData>& answer);
    engine::Routine Replace(std::shared_ptr<const LoadGameResponseData> answer, std::shared_ptr<UnpackedSave> save,
                            std::string slot);
    engine::Routine ForceReset();

    Background background_;
    engine::RoutineId replacing_;
    int downloads_ = 0;
    double lastTouch_ = 0;  // in real seconds since the start
    /// How many of the player's acts the backend keeps beside the game that is to take the place of the running one.
    std::optional<int> keptActs_;
    bool isToBeTold_ = false;
};

}  // namespace game
