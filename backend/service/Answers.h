#pragma once
#include <memory>
#include <string>

#include "backend/service/Guesses.h"
#include "backend/service/Slots.h"
#include "game/uplink/Messages.h"

namespace backend {

class Upload;

/// The answers to one bundle of a player who has proven his identity.
///
/// The saves of a SaveId are for the identity of that name, and for those who have shown the password of one of them.
/// Everybody else finds nothing there but what he began himself, and nobody else sees that.
class Answers {
public:
    /// `size` is that of the bundle on its way.
    Answers(Store& store, Guesses& guesses, std::string identity, const game::RequestBundle& bundle, size_t size,
            engine::DateTimeOffset now, bool isRoomShort = false)
        : store_(store),
          guesses_(guesses),
          identity_(std::move(identity)),
          bundle_(bundle),
          now_(now),
          isRoomShort_(isRoomShort),
          roomForReports_(2 * size) {}

    /// A request that is wrong or cannot be met gets an answer that says nothing.
    std::shared_ptr<game::ResponseData> To(const game::Request& request);

private:
    using Answer = std::shared_ptr<game::ResponseData>;

    Answer Make(const game::Request& request);
    Answer Login();
    Answer SaveGame(game::SaveGameRequestData data);
    Answer Decide(Store::Tables& tables, const game::SaveGameRequestData& data, const std::string& save,
                  Upload& upload);
    Answer LoadGame();
    Answer ListSlots();
    Answer DeleteSlot(const game::SaveSlotRequestData& data);
    Answer CopySlot(const game::SaveSlotRequestData& data);
    Answer RenameSlot(const game::SaveSlotRequestData& data);
    template <class Change>
    Answer ChangeSlot(const std::string& password, Change change);
    Answer TakeReport(game::ErrorSaveRequestData report);

    /// Whose saves he may use under the SaveId: all of its player's, or his own.
    const std::string& Maker(Store::Tables& tables);
    bool LetIn(Store::Tables& tables);
    /// None for what he may not use.
    std::optional<Slot> Find(Store::Tables& tables, const std::string& password);

    Store& store_;
    Guesses& guesses_;  // used in transactions alone
    const std::string identity_;
    const game::RequestBundle& bundle_;
    const engine::DateTimeOffset now_;
    const bool isRoomShort_;
    std::string maker_;  // asked once: a bundle shows one password
    size_t roomForReports_, roomForSaves_ = size_t{8} << 20;
    bool hasFailed_ = false;
};

}  // namespace backend
