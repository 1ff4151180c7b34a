#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/time/DateTime.h"
#include "game/entities/GameMetaStateComponents.h"

// What the game and its backend tell each other. One call carries one RequestBundle and is answered by one
// ResponseBundle.

namespace game {

enum class RequestType : int32_t {
    GetTime = 0,
    Login = 1,
    SaveGame = 2,
    LoadGame = 3,
    GetSlotList = 5,
    DeleteSaveSlot = 6,
    CopySaveSlot = 7,
    RenameSaveSlot = 8,
    ErrorSave = 9,
};
template <>
struct EnumNames<RequestType> {
    static constexpr bool isFlags = false;
    static constexpr EnumEntry<RequestType> entries[] = {
        {RequestType::GetTime, "GetTime"},           {RequestType::Login, "Login"},
        {RequestType::SaveGame, "SaveGame"},         {RequestType::LoadGame, "LoadGame"},
        {RequestType::GetSlotList, "GetSlotList"},   {RequestType::DeleteSaveSlot, "DeleteSaveSlot"},
        {RequestType::CopySaveSlot, "CopySaveSlot"}, {RequestType::RenameSaveSlot, "RenameSaveSlot"},
        {RequestType::ErrorSave, "ErrorSave"},
    };
};

/// Requests without anything to say, such as LoadGame, have this payload itself.
struct RequestData {
    virtual ~RequestData() = default;
    void Describe(Schema& d);
};

struct LoginRequestData : RequestData {
    std::string AppVersion;
    engine::DateTimeOffset SentTimestamp;  // never written: it tells which answers come too late

    void Describe(Schema& d);
};

struct SaveGameRequestData : RequestData {
    std::string SaveGame;
    int Land = 0;
    double Prestige = 0;
    std::string DeviceName, DeviceId;
    std::string LastSaveVersionId;        // of the last save that the backend has confirmed
    std::optional<std::string> SaveName;  // none keeps the name of the slot
    std::string RequestId;                // the running game
    std::string Country;
    std::optional<engine::DateTimeOffset> AdCookieConsentDate;
    std::optional<std::string> AdCookieConsentType;
    int AdCookieConsentAppVersion = 0;

    void Describe(Schema& d);
};

/// A slot is named by its password.
struct SaveSlotRequestData : RequestData {
    std::string Pw;
    std::optional<std::string> NewName;

    void Describe(Schema& d);
};

enum class ErrorSaveRequestData_Type : int32_t {
    FFTooLong = 0,
    LPError = 1,
    TooLong = 2,
    LoadStuck = 3,
    FFDidntFinish = 4,
    GovernorEasy = 5,
    GovernorHard = 6,
    CartSchedError = 7,
};
template <>
struct EnumNames<ErrorSaveRequestData_Type> {
    using Type = ErrorSaveRequestData_Type;
    static constexpr bool isFlags = false;
    static constexpr EnumEntry<Type> entries[] = {
        {Type::FFTooLong, "FFTooLong"},
        {Type::LPError, "LPError"},
        {Type::TooLong, "TooLong"},
        {Type::LoadStuck, "LoadStuck"},
        {Type::FFDidntFinish, "FFDidntFinish"},
        {Type::GovernorEasy, "GovernorEasy"},
        {Type::GovernorHard, "GovernorHard"},
        {Type::CartSchedError, "CartSchedError"},
    };
};

/// A problem report with the game as it was.
struct ErrorSaveRequestData : RequestData {
    using Type = ErrorSaveRequestData_Type;

    SaveGameRequestData SaveGameData;
    Type ErrorType{};
    std::string Reason;
    double Data1 = 0, Data2 = 0;  // what they mean depends on the type
    std::string Messages;
    engine::DateTimeOffset TimeOfError;
    std::optional<OrderedMap<std::string, AnyValue>> Data;

    void Describe(Schema& d);
};

struct ResponseData {
    virtual ~ResponseData() = default;
    void Describe(Schema& d);
};

struct LoginResponseData : ResponseData {
    std::string SaveGameVersionCode, SaveGameDeviceName;
    engine::DateTimeOffset SaveGameTime;
    std::optional<engine::DateTimeOffset> SaveGameStart;
    std::string SaveGamePrestige;
    std::string SaveGameDeviceId;  // empty when the backend has no save
    int LatestGameVersion = 0;
    int DiscordPresence = 0;
    bool UpdateRequired = false;

    void Describe(Schema& d);
};

struct SaveGameResponseData : ResponseData {
    bool OutOfSyncError = false;  // refused, and the next ones say why
    bool SavegameMissing = false;
    std::string ReplacementPw;  // for a missing save; may be empty
    bool ClientTooOld = false;
    bool CheckpointFail = false;
    std::string OtherDevice;
    std::string VersionCode;
    engine::DateTimeOffset ConflictedSaveTime;
    std::optional<TxCp> Checkpoint;

    void Describe(Schema& d);
};

enum class LoadGameResponseData_ErrorCode : int32_t { NotFound = 0 };
template <>
struct EnumNames<LoadGameResponseData_ErrorCode> {
    static constexpr bool isFlags = false;
    static constexpr EnumEntry<LoadGameResponseData_ErrorCode> entries[] = {
        {LoadGameResponseData_ErrorCode::NotFound, "NotFound"},
    };
};

struct LoadGameResponseData : ResponseData {
    using ErrorCode = LoadGameResponseData_ErrorCode;

    std::optional<ErrorCode> Error;
    std::string SaveGame, Prestige, DeviceName, VersionId, DeviceId;
    engine::DateTimeOffset Time;
    std::optional<TxCp> ReapplyCheckpoint;

    void Describe(Schema& d);
};

/// Entry i of every list tells of slot i. There are as many slots as times; the other lists may be shorter.
struct SlotListResponseData : ResponseData {
    std::vector<std::string> SaveGameDeviceName;
    std::vector<engine::DateTimeOffset> SaveGameTime;
    std::vector<std::string> SaveGamePrestige, SaveGameName;
    std::vector<std::string> Pw;
    std::vector<bool> Editable;
    std::vector<std::optional<int>> Gems;

    void Describe(Schema& d);
};

struct SaveSlotResponseData : ResponseData {
    std::string NewPw;

    void Describe(Schema& d);
};

/// Why a request has no answer; without a message there is no error.
struct RequestError {
    std::string message;  // may hold what the backend sent, and so secrets
    std::string summary;  // the same for logs, reports and analytics

    explicit operator bool() const { return !message.empty(); }
    /// Nobody waits for the answer any more.
    static RequestError Discarded() { return {"Discarded.", "Discarded."}; }
    bool IsDiscarded() const { return message == "Discarded."; }
};

struct Request {
    using Callback = std::function<void(const Request& request, const RequestError& error)>;

    RequestType Type{};
    int Id = 0;  // from 1 on with every start of the game, over all bundles
    std::shared_ptr<RequestData> Payload;

    // Known to the game alone, and never written.
    std::shared_ptr<ResponseData> Response;
    Callback Done;

    void Describe(Schema& d);
};

struct RequestBundle {
    int Id = 0;  // from 1 on with every start of the game
    std::string SaveId, Pw;
    int Version = 0;  // of the game, as in its saves
    std::vector<Request> Requests;

    void Describe(Schema& d);
};

struct Response {
    int Id = 0;  // of its request
    std::shared_ptr<ResponseData> Payload;

    void Describe(Schema& d);
};

struct ResponseBundle {
    int Id = 0;  // of the RequestBundle; 0 in an answer that could not be read
    std::string Version;
    engine::DateTimeOffset ServerTime;
    std::optional<std::vector<Response>> Responses;  // in the order of the requests

    void Describe(Schema& d);
};

/// What every body of the backend's function looks like: {"D": "..."}.
struct JsonEnvelope {
    std::string D;

    void Describe(Schema& d);
};

namespace Messages {

/// Any thread may use these.
std::string Pack(const RequestBundle& bundle);
std::string Pack(const ResponseBundle& bundle);
/// The whole body of a call: an envelope around a packed bundle.
std::string Envelope(std::string_view packed);
/// What is no bundle, or one of more than `longest` bytes, or of eight times as many in memory, throws a std::exception
/// that quotes nothing of the text.
RequestBundle UnpackRequests(std::string_view packed, size_t longest = size_t{64} << 20);
ResponseBundle UnpackResponses(std::string_view packed);

}  // namespace Messages
}  // namespace game
