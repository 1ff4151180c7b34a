#pragma once
#include <memory>
#include <string>

#include "engine/time/Routine.h"
#include "game/lib/SceneSingleton.h"
#include "game/uplink/Background.h"
#include "game/uplink/Messages.h"

namespace game {

class Contexts;
class UnpackedSave;

/// Sees to it that the running game and the one that the backend keeps are the same: where another machine has played
/// on, its game takes the place of this one, which the backend keeps beside it. A save that cannot be read changes
/// nothing.
class ServerSaves final : public SceneSingleton<ServerSaves> {
public:
    void OnCreated() override;

    /// On every login.
    void CheckForSavegameConflict(const LoginResponseData& login);
    /// `dueToError`: the backend could not make sense of this game's log.
    void ForceDownloadServerSave(bool dueToError);

    /// The running game makes way for that of another machine.
    static void TellWhoseGameRuns(const std::string& device, bool isOwnKept);

private:
    void OnDownloadedSavegame(const Request& request, const RequestError& error, bool dueToError);
    void Unpack(std::shared_ptr<const LoadGameResponseData> answer);
    engine::Routine Replace(std::shared_ptr<const LoadGameResponseData> answer, std::shared_ptr<UnpackedSave> save);
    engine::Routine ForceReset();

    Background background_;
    engine::RoutineId replacing_;
    int downloads_ = 0;
    bool isKeptBeside_ = false;  // the running game, until the other one has taken its place
};

}  // namespace game
