#include "game/uplink/Messages.h"

#include "game/lib/CompressionUtil.h"
#include "game/lib/Logger.h"
#include "game/lib/StringSerializationApi.h"

namespace game {

void RequestData::Describe(Schema& d) {
    d.Class("Code.Uplink.RequestData");
    d.Subclasses<RequestData, LoginRequestData, SaveGameRequestData, SaveSlotRequestData, ErrorSaveRequestData>();
}

void LoginRequestData::Describe(Schema& d) {
    d.Class("Code.Uplink.LoginRequestData");
    d("AppVersion", AppVersion);
}

void SaveGameRequestData::Describe(Schema& d) {
    d.Class("Code.Uplink.SaveGameRequestData");
    d("SaveGame", SaveGame);
    d("Land", Land);
    d("Prestige", Prestige);
    d("DeviceName", DeviceName);
    d("DeviceId", DeviceId);
    d("LastSaveVersionId", LastSaveVersionId);
    d("SaveName", SaveName);
    d("RequestId", RequestId);
    d("Cnt", Country);
    d("ACCD", AdCookieConsentDate);
    d("ACCT", AdCookieConsentType);
    d("ACCV", AdCookieConsentAppVersion);
}

void SaveSlotRequestData::Describe(Schema& d) {
    d.Class("Code.Uplink.SaveSlotRequestData");
    d("Pw", Pw);
    d("NewName", NewName);
}

void ErrorSaveRequestData::Describe(Schema& d) {
    d.Class("Code.Uplink.ErrorSaveRequestData");
    d("SaveGameData", SaveGameData);
    d("ErrorType", ErrorType);
    d("Reason", Reason);
    d("Data1", Data1);
    d("Data2", Data2);
    d("Messages", Messages);
    d("TimeOfError", TimeOfError);
    d("Data", Data);
}

void ResponseData::Describe(Schema& d) {
    d.Class("Code.Uplink.ResponseData");
    d.Subclasses<ResponseData, LoginResponseData, SaveGameResponseData, LoadGameResponseData, SlotListResponseData,
                 SaveSlotResponseData>();
}

void LoginResponseData::Describe(Schema& d) {
    d.Class("Code.Uplink.LoginResponseData");
    d("SaveGameVersionCode", SaveGameVersionCode);
    d("SaveGameDeviceName", SaveGameDeviceName);
    d("SaveGameTime", SaveGameTime);
    d("SaveGameStart", SaveGameStart);
    d("SaveGamePrestige", SaveGamePrestige);
    d("SaveGameDeviceId", SaveGameDeviceId);
    d("LatestGameVersion", LatestGameVersion);
    d("DP", DiscordPresence);
    d("UpdateRequired", UpdateRequired);
}

void SaveGameResponseData::Describe(Schema& d) {
    d.Class("Code.Uplink.SaveGameResponseData");
    d("OutOfSyncError", OutOfSyncError);
    d("SavegameMissing", SavegameMissing);
    d("ReplacementPw", ReplacementPw);
    d("ClientTooOld", ClientTooOld);
    d("CheckpointFail", CheckpointFail);
    d("OtherDevice", OtherDevice);
    d("VersionCode", VersionCode);
    d("ConflictedSaveTime", ConflictedSaveTime);
    d("Checkpoint", Checkpoint);
}

void LoadGameResponseData::Describe(Schema& d) {
    d.Class("Code.Uplink.LoadGameResponseData");
    d("Error", Error);
    d("SaveGame", SaveGame);
    d("Prestige", Prestige);
    d("DeviceName", DeviceName);
    d("VersionId", VersionId);
    d("DeviceId", DeviceId);
    d("Time", Time);
    d("ReapplyCheckpoint", ReapplyCheckpoint);
}

void SlotListResponseData::Describe(Schema& d) {
    d.Class("Code.Uplink.SlotListResponseData");
    d("SaveGameDeviceName", SaveGameDeviceName);
    d("SaveGameTime", SaveGameTime);
    d("SaveGamePrestige", SaveGamePrestige);
    d("SaveGameName", SaveGameName);
    d("Pw", Pw);
    d("Editable", Editable);
    d("Gems", Gems);
}

void SaveSlotResponseData::Describe(Schema& d) {
    d.Class("Code.Uplink.SaveSlotResponseData");
    d("NewPw", NewPw);
}

void Request::Describe(Schema& d) {
    d("Type", Type);
    d("Id", Id);
    d("Payload", Payload);
}

void RequestBundle::Describe(Schema& d) {
    d("Id", Id);
    d("SaveId", SaveId);
    d("Pw", Pw);
    d("Version", Version);
    d("Requests", Requests);
}

void Response::Describe(Schema& d) {
    d("Id", Id);
    d("Payload", Payload);
}

void ResponseBundle::Describe(Schema& d) {
    d("Id", Id);
    d("Version", Version);
    d("ServerTime", ServerTime);
    d("Responses", Responses);
}

void JsonEnvelope::Describe(Schema& d) { d("D", D); }

std::string Messages::Pack(const RequestBundle& bundle) {
    try {
        return CompressionUtil::CompressToBase64(StringSerializationApi::Serialize(bundle, true));
    } catch (const std::exception& fault) {
        Logger::Error(std::string("Messages.cpp cannot write a request: ") + fault.what());
        throw;
    }
}

std::string Messages::Pack(const ResponseBundle& bundle) {
    return CompressionUtil::CompressToBase64(StringSerializationApi::Serialize(bundle, true));
}

std::string Messages::Envelope(std::string_view packed) { return "{\"D\": \"" + std::string(packed) + "\"}"; }

RequestBundle Messages::UnpackRequests(std::string_view packed, size_t longest) {
    return StringSerializationApi::Deserialize<RequestBundle>(CompressionUtil::DecompressFromBase64(packed, longest),
                                                              8 * longest);
}

ResponseBundle Messages::UnpackResponses(std::string_view packed) {
    return StringSerializationApi::Deserialize<ResponseBundle>(CompressionUtil::DecompressFromBase64(packed));
}

}  // namespace game
