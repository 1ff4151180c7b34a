#include "backend/service/Answers.h"

#include <algorithm>

#include "backend/service/Texts.h"
#include "backend/service/Upload.h"
#include "engine/base/Log.h"
#include "game/lib/AppVersion.h"
#include "game/lib/StringSerializationApi.h"
#include "game/lib/Text.h"

namespace backend {
namespace {

using game::RequestType;
using game::SaveGameRequestData;
using game::SaveGameResponseData;

constexpr int kMostReports = 20;
constexpr size_t kLongestCheckpoint = 100'000;  // several times as much as any game's
constexpr size_t kManySlots = 20;

/// Names and ids are stored, and shown to others.
void MakePlain(SaveGameRequestData& data) {
    for (std::string* text :
         {&data.DeviceName, &data.DeviceId, &data.LastSaveVersionId, &data.RequestId, &data.Country})
        *text = Plain(*text);
    for (std::optional<std::string>* text : {&data.SaveName, &data.AdCookieConsentType})
        if (*text) *text = Plain(**text);
}

std::string ToText(double number) { return game::Format("{0}", number); }

std::shared_ptr<SaveGameResponseData> OutOfSync() {
    auto answer = std::make_shared<SaveGameResponseData>();
    answer->OutOfSyncError = true;
    return answer;
}

/// The game may go on with another slot, if one is named.
std::shared_ptr<SaveGameResponseData> Missing(const Slot& replacement = {}) {
    auto answer = OutOfSync();
    answer->SavegameMissing = true;
    answer->ReplacementPw = replacement.Pw;
    answer->OtherDevice = replacement.Upload.DeviceName;
    return answer;
}

std::shared_ptr<SaveGameResponseData> Taken(const Slot& slot) {
    auto answer = std::make_shared<SaveGameResponseData>();
    answer->VersionCode = slot.Version;
    answer->Checkpoint = slot.Checkpoint;
    return answer;
}

template <class Data>
const Data& PayloadOf(const game::Request& request) {
    const auto* const data = dynamic_cast<const Data*>(request.Payload.get());
    if (!data) throw std::invalid_argument("its payload is of another kind");
    return *data;
}

}  // namespace

std::shared_ptr<game::ResponseData> Answers::To(const game::Request& request) {
    try {
        if (Answer answer = Make(request)) return answer;
    } catch (const std::exception& failure) {
        if (!std::exchange(hasFailed_, true))
            engine::Log::Error("The backend cannot answer " + std::string(game::NameOf(request.Type)) + ": " +
                               Plain(failure.what(), kLongestLine));
    }
    return std::make_shared<game::ResponseData>();
}

Answers::Answer Answers::Make(const game::Request& request) {
    using game::SaveSlotRequestData;
    switch (request.Type) {
        case RequestType::Login:
            return Login();
        case RequestType::SaveGame:
            return SaveGame(PayloadOf<SaveGameRequestData>(request));
        case RequestType::LoadGame:
            return LoadGame();
        case RequestType::GetSlotList:
            return ListSlots();
        case RequestType::DeleteSaveSlot:
            return DeleteSlot(PayloadOf<SaveSlotRequestData>(request));
        case RequestType::CopySaveSlot:
            return CopySlot(PayloadOf<SaveSlotRequestData>(request));
        case RequestType::RenameSaveSlot:
            return RenameSlot(PayloadOf<SaveSlotRequestData>(request));
        case RequestType::ErrorSave:
            return TakeReport(PayloadOf<game::ErrorSaveRequestData>(request));
        case RequestType::GetTime:
            break;
    }
    return nullptr;
}

const std::string& Answers::Maker(Store::Tables& tables) {
    if (maker_.empty()) maker_ = LetIn(tables) ? bundle_.SaveId : identity_;
    return maker_;
}

bool Answers::LetIn(Store::Tables& tables) {
    const std::string& saveId = bundle_.SaveId;
    Slots slots(tables);
    if (identity_ == saveId) {
        // What this machine has begun under another key is its player's, too.
        if (const auto own = slots.Find(saveId, bundle_.Pw); own && own->Maker != saveId)
            slots.Join(saveId, own->Maker);
        return true;
    }
    if (slots.HasJoined(saveId, identity_)) return true;
    if (!slots.HasSaves(saveId) || guesses_.MustWait(saveId, now_)) return false;
    const std::optional<Slot> shown = slots.Find(saveId, bundle_.Pw);
    if (!shown) guesses_.CountFailure(saveId, now_);
    if (!shown || shown->Maker != saveId) return false;  // strangers may have begun theirs to let others in
    slots.Join(saveId, identity_);
    return true;
}

std::optional<Slot> Answers::Find(Store::Tables& tables, const std::string& password) {
    return Slots(tables).Find(bundle_.SaveId, password, Maker(tables));
}

Answers::Answer Answers::Login() {
    auto answer = std::make_shared<game::LoginResponseData>();
    answer->LatestGameVersion = game::kAppPackageVersion;
    const auto slot = store_.Do([&](Store::Tables& tables) { return Find(tables, bundle_.Pw); });
    if (!slot) return answer;
    answer->SaveGameVersionCode = slot->Version;
    answer->SaveGameDeviceName = slot->Upload.DeviceName;
    answer->SaveGameDeviceId = slot->Upload.DeviceId;
    answer->SaveGameTime = slot->Time;
    answer->SaveGameStart = slot->SaveStart;
    answer->SaveGamePrestige = ToText(slot->Upload.Prestige);
    return answer;
}

Answers::Answer Answers::SaveGame(SaveGameRequestData data) {
    isSaveLost_ = true;  // the disk may be full, or the game later than this backend
    MakePlain(data);
    Upload upload(data.SaveGame);
    const std::string save = Stored(std::exchange(data.SaveGame, {}));
    Answer answer = store_.Do([&](Store::Tables& tables) { return Decide(tables, data, save, upload); });
    isSaveLost_ = !answer;
    return answer;
}

/// Whether the save is taken. One that is not must never be lost, nor take the place of a later one.
Answers::Answer Answers::Decide(Store::Tables& tables, const SaveGameRequestData& data, const std::string& save,
                                Upload& upload) {
    Slots slots(tables);
    const std::string& maker = Maker(tables);
    const std::optional<Slot> stored = Find(tables, bundle_.Pw);
    const bool isTaken = maker != bundle_.SaveId && slots.HasSaves(bundle_.SaveId);
    if (!stored && (isTaken || slots.Find(bundle_.SaveId, bundle_.Pw))) return Missing();
    // Told that his save is missing, the game would load another one.
    if (!stored && isRoomShort_ && (!tables.Knows(identity_) || slots.List(bundle_.SaveId, maker).size() >= kManySlots))
        return nullptr;
    const bool isClientTooOld = stored && stored->AppVersion > bundle_.Version;
    if (!upload.IsLogSound()) {
        if (!stored) throw std::invalid_argument("its log cannot be one");
        auto answer = OutOfSync();
        (isClientTooOld ? answer->ClientTooOld : answer->CheckpointFail) = true;
        return answer;
    }

    Slot next{.SaveId = bundle_.SaveId, .Pw = bundle_.Pw, .Maker = maker, .Time = now_, .Upload = data};
    next.Version = NextVersion(now_, {data.LastSaveVersionId, stored ? stored->Version : ""});
    upload.Describe(next);
    SlotFacts facts{.Secret = tables.Sign("seeds/" + bundle_.SaveId + '/' + bundle_.Pw),
                    .ServerTime = now_.ToUnixSeconds()};
    if (stored) {
        if (!next.Upload.SaveName) next.Upload.SaveName = stored->Upload.SaveName;
        facts.HighestCheckpointId = stored->HighestCheckpointId;
        const bool isNext = data.LastSaveVersionId == stored->Version;
        // The game has not heard of what is stored, or somebody on the way sends a call twice.
        const bool isAgain = !isNext && data.LastSaveVersionId == stored->Upload.LastSaveVersionId &&
                             data.DeviceId == stored->Upload.DeviceId;
        if (isAgain && save == slots.SaveOf(*stored)) return Taken(*stored);
        // Another backend has taken this game since.
        const bool wasElsewhere = data.LastSaveVersionId > stored->Version;
        const bool follows = isNext || wasElsewhere || (isAgain && next.Reached >= stored->Reached);
        if (!follows || isClientTooOld) {
            if (!next.IsWithin(*stored)) slots.Keep(next, save);
            auto answer = OutOfSync();
            answer->ClientTooOld = isClientTooOld;
            answer->OtherDevice = stored->Upload.DeviceName;
            answer->ConflictedSaveTime = stored->Time;
            return answer;
        }
        // A game whose last answer was lost brings all that is stored; one from a copied folder may never have had it.
        const bool isMissing = isAgain && !stored->IsWithin(next);
        if (wasElsewhere || isMissing || !next.IsOfRun(*stored)) slots.Keep(*stored, slots.SaveOf(*stored));
    } else if (!data.LastSaveVersionId.empty() && slots.WasDeleted(bundle_.SaveId, bundle_.Pw)) {
        for (const std::string& about : slots.List(bundle_.SaveId, maker)) {
            const Slot other = Slot::From(about);
            if (!other.IsEditable) continue;
            slots.Keep(next, save);
            return Missing(other);
        }
    }
    next.Checkpoint = upload.MakeCheckpoint(facts);
    next.HighestCheckpointId = next.Checkpoint->CpId;
    if (game::StringSerializationApi::Serialize(*next.Checkpoint, true).size() > kLongestCheckpoint)
        throw std::invalid_argument("its log is no game's");
    slots.Put(next, save);
    return Taken(next);
}

/// The running game gives way to what is loaded, and has been sent before to be kept.
Answers::Answer Answers::LoadGame() {
    if (isSaveLost_) return nullptr;
    auto answer = std::make_shared<game::LoadGameResponseData>();
    const auto slot = store_.Do([&](Store::Tables& tables) {
        auto found = Find(tables, bundle_.Pw);
        if (found) answer->SaveGame = Slots(tables).SaveOf(*found);
        return found;
    });
    answer->SaveGame = Restored(std::move(answer->SaveGame));
    if (answer->SaveGame.size() > roomForSaves_) return nullptr;
    roomForSaves_ -= answer->SaveGame.size();
    if (!slot) {
        answer->Error = game::LoadGameResponseData::ErrorCode::NotFound;
        return answer;
    }
    answer->Prestige = ToText(slot->Upload.Prestige);
    answer->DeviceName = slot->Upload.DeviceName;
    answer->DeviceId = slot->Upload.DeviceId;
    answer->VersionId = slot->Version;
    answer->Time = slot->Time;
    answer->ReapplyCheckpoint = slot->Checkpoint;
    return answer;
}

Answers::Answer Answers::ListSlots() {
    auto answer = std::make_shared<game::SlotListResponseData>();
    const std::vector<std::string> slots =
        store_.Do([&](Store::Tables& tables) { return Slots(tables).List(bundle_.SaveId, Maker(tables)); });
    for (const std::string& about : slots) {
        const Slot slot = Slot::From(about);
        answer->SaveGameDeviceName.push_back(slot.Upload.DeviceName);
        answer->SaveGameTime.push_back(slot.Time);
        answer->SaveGamePrestige.push_back(ToText(slot.Upload.Prestige));
        answer->SaveGameName.push_back(slot.Upload.SaveName.value_or(""));
        answer->Pw.push_back(slot.Pw);
        answer->Editable.push_back(slot.IsEditable);
        answer->Gems.push_back(slot.Gems);
    }
    return answer;
}

Answers::Answer Answers::DeleteSlot(const game::SaveSlotRequestData& data) {
    return ChangeSlot(data.Pw, [&](Slots& slots, const Slot& slot) {
        if (slot.IsEditable && slot.Pw != bundle_.Pw) slots.Delete(slot);
        return slot.Pw;
    });
}

Answers::Answer Answers::CopySlot(const game::SaveSlotRequestData& data) {
    return ChangeSlot(data.Pw, [&](Slots& slots, Slot slot) {
        if (isRoomShort_ || slots.List(slot.SaveId, slot.Maker).size() >= kManySlots) return std::string();
        const std::string save = slots.SaveOf(slot);
        slot.Pw = slots.NewPassword(slot.SaveId);
        slot.IsEditable = true;
        slots.Put(slot, save);
        return slot.Pw;
    });
}

Answers::Answer Answers::RenameSlot(const game::SaveSlotRequestData& data) {
    return ChangeSlot(data.Pw, [&](Slots& slots, Slot slot) {
        slot.Upload.SaveName = Plain(data.NewName.value_or(""));
        if (slot.IsEditable) slots.Describe(slot);
        return slot.Pw;
    });
}

/// `change(slots, slot)` answers the password of the slot that came out of it.
template <class Change>
Answers::Answer Answers::ChangeSlot(const std::string& password, Change change) {
    auto answer = std::make_shared<game::SaveSlotResponseData>();
    answer->NewPw = store_.Do([&](Store::Tables& tables) {
        const std::optional<Slot> slot = Find(tables, password);
        Slots slots(tables);
        return slot ? change(slots, *slot) : std::string();
    });
    return answer;
}

/// The reports of a bundle take about as much of the disk as the bundle did on its way.
Answers::Answer Answers::TakeReport(game::ErrorSaveRequestData report) {
    MakePlain(report.SaveGameData);
    const std::string about = Stored(game::StringSerializationApi::Serialize(report, true));
    if (isRoomShort_ || about.size() > roomForReports_) return nullptr;
    roomForReports_ -= about.size();
    return store_.Do([&](Store::Tables& tables) -> Answer {
        tables.Run("INSERT INTO report (identity, about) VALUES (?, ?)", identity_, about);
        tables.Run(
            "DELETE FROM report WHERE id IN (SELECT id FROM report WHERE identity = ? ORDER BY id DESC LIMIT -1 OFFSET "
            "?)",
            identity_, kMostReports);
        return nullptr;
    });
}

}  // namespace backend
