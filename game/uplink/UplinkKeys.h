#pragma once

/// Under which names the backend's link keeps its state among the secrets (engine::Preferences::Secrets).
namespace game::UplinkKeys {

// Also the names of the records that the backend keeps for all machines of the player.
inline constexpr const char *kSaveId = "SaveId", *kSavePw = "SavePw";
// The save that this machine had before the player signed in.
inline constexpr const char *kOwnSaveId = "Own.SaveId", *kOwnSavePw = "Own.SavePw";

inline constexpr const char* kOpening = "AwsUplink.CreateDataSet";
inline constexpr const char* kSyncOwed = "CognitoNSync";
inline constexpr const char* kLastSync = "AwsU.LastSync";  // Unix seconds as text
inline constexpr const char* kLastServer = "AwsU.LastServer";
inline constexpr const char* kOwnSaveWins = "AwsU.OwnSaveWins";  // over what a backend has that was chosen just now
inline constexpr const char* kPasswordChanged = "AwsU.PasswordChanged";  // by the player, and not yet synced
inline constexpr const char* kUploadedTo = "AwsU.UploadedTo";  // the server that took the last save of this slot
inline constexpr const char* kSignedInAt = "AwsU.SignedInAt";  // Unix seconds as text

inline constexpr const char* kSyncAction = "SyncAsync";

}  // namespace game::UplinkKeys
