#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/storage/Preferences.h"
#include "game/lib/Logger.h"
#include "game/lib/StringSerializationApi.h"
#include "game/uplink/AwsUplink.h"
#include "game/uplink/UplinkKeys.h"

namespace game {
namespace {

/// Each conflict that is kept costs a round more.
constexpr int kMostRounds = 4;
constexpr int kMostMerges = 10;     // while the program runs
constexpr float kLongestWait = 60;  // after a sync that failed

bool IsSaveRecord(const std::string& key) { return key == UplinkKeys::kSaveId || key == UplinkKeys::kSavePw; }

/// None for what is no answer. What it was is not told: it holds secrets.
std::optional<DatasetResponse> Read(const BackendReply& reply) {
    try {
        if (reply.status != BackendReply::kOk) return {};
        return StringSerializationApi::Deserialize<DatasetResponse>(reply.body);
    } catch (const std::exception&) {
        return {};
    }
}

}  // namespace

void AwsUplink::EnqueueSync() {
    if (state_ != InitState::NeedSync && state_ != InitState::Syncing && state_ != InitState::Ready) return;
    SetState(InitState::Syncing);
    syncRounds_ = 0;
    ExecuteOrEnqueueAction({UplinkKeys::kSyncAction, &AwsUplink::SyncAsync});
}

void AwsUplink::SyncAsync() {
    Call(
        "Sync", BackendPaths::kDataset,
        [changes = playerInfo_->Changes()] { return StringSerializationApi::Serialize(changes, true); },
        [this, run = run_](const BackendReply& reply) {
            // The answer to somebody who has signed out meanwhile.
            run == run_ ? OnSyncAnswer(reply) : EndAction();
        });
}

void AwsUplink::OnSyncAnswer(const BackendReply& reply) {
    const auto response = Read(reply);
    if (!response) return OnSyncFailure(reply);
    OnAnswer();
    Resolve(playerInfo_->Apply(*response));
    if (playerInfo_->HasChanges() && ++syncRounds_ < kMostRounds) return SyncAsync();
    OnSyncSuccess();
    if (std::exchange(isSyncLogWanted_, false)) Logger::Exception(std::runtime_error("Sync Log"));
    if (!response->Merged.empty()) Merge(response->Merged);
    EndAction();
}

void AwsUplink::Resolve(const std::vector<SyncedDataset::Conflict>& conflicts) {
    if (conflicts.empty()) return;
    Logger::Debug("OnSyncConflict");
    engine::Preferences& secrets = engine::Preferences::Secrets();
    const auto isAboutSaveId = [](const auto& conflict) { return conflict.remote.Key == UplinkKeys::kSaveId; };
    const auto isEmptySave = [](const auto& conflict) {
        return IsSaveRecord(conflict.remote.Key) && conflict.remote.Value.empty();
    };
    const bool isSaveIdDisputed = std::ranges::any_of(conflicts, isAboutSaveId);
    const bool isRemoteEmpty = std::ranges::any_of(conflicts, isEmptySave);
    const bool isBackendNew = secrets.GetInt(UplinkKeys::kOwnSaveWins) == 1;
    const bool isPasswordChanged = secrets.GetInt(UplinkKeys::kPasswordChanged) == 1;
    for (const SyncedDataset::Conflict& conflict : conflicts) {
        const bool isNewer = isPasswordChanged && conflict.remote.Key == UplinkKeys::kSavePw && !isSaveIdDisputed &&
                             conflict.remote.DeviceTime != engine::DateTimeOffset() &&
                             conflict.local.DeviceTime > conflict.remote.DeviceTime;
        const char* const why = isNewer         ? "Using local value, because savePwChangedLocallyOnRequest"
                                : isRemoteEmpty ? "Using local value, because remote is empty"
                                : isBackendNew  ? "Using local value, because the backend is another one"
                                                : nullptr;
        Logger::Debug(conflict.remote.Key + ": " + (why ? why : "Resolving with remote record"));
        playerInfo_->Resolve(conflict, why != nullptr);
        if (!isNewer) isSyncLogWanted_ = true;
    }
    secrets.Delete(UplinkKeys::kPasswordChanged);
}

void AwsUplink::OnSyncSuccess() {
    Logger::Debug("Successfully synced for dataset: " + playerInfo_->Name());
    engine::Preferences& secrets = engine::Preferences::Secrets();
    secrets.SetString(UplinkKeys::kLastSync, std::to_string(engine::Clock::Main().Now().ToUnixSeconds()));
    secrets.Delete(UplinkKeys::kSyncOwed);
    secrets.Delete(UplinkKeys::kOwnSaveWins);
    secrets.Delete(UplinkKeys::kPasswordChanged);
    const bool isRefusedCallWaiting = std::ranges::any_of(invokes_, &InvokeData::refused);
    if (!isRefusedCallWaiting) ResetAuthErrors();
    if (state_ == InitState::Syncing) SetState(InitState::Ready);

    const std::string id = playerInfo_->Get(UplinkKeys::kSaveId), password = playerInfo_->Get(UplinkKeys::kSavePw);
    if (!id.empty() && !password.empty()) {
        if (id == saveId_ && password == savePw_) return;
        Logger::Debug("Save ID changed from " + saveId_ + " to " + id);
        AdoptSave(id, password);
        Logger::Debug("Save Id is now:" + saveId_);
        SaveIdChanged.Raise();
    } else if (saveId_.empty()) {
        Logger::Debug("Syncsuccess: No saveid local or remote. Creating new one..");
        const bool isExpected = IsSaveAwaited();
        CreateSaveId();
        if (!isExpected) Logger::Exception(std::runtime_error("No saveid for user " + userId_));
        SetState(InitState::NeedSync);
    }
}

void AwsUplink::OnSyncFailure(const BackendReply& failure) {
    OnNoAnswer();
    nextSync_ = engine::Clock::Main().Time() + std::min(kLongestWait, std::ldexp(0.5f, std::min(silences_, 10)));
    if (state_ != InitState::Syncing) {
        Logger::Debug("Sync Failure: But ignoring this since current state is " + NameOf(state_));
        return EndAction();
    }
    const std::string kind = "status " + std::to_string(failure.status);
    if (failure.status == BackendReply::kNotAuthorized || failure.status == BackendReply::kNotFound) {
        Logger::Debug("Sync Failure: Reacting to " + kind);
        HandleAuthError();
        Logger::Exception(std::runtime_error("AuthorizationLostDuringSync, " + kind));
        return EndAction();
    }
    if (HandleExpiredCredentials(failure)) return Logger::Debug("Sync failed: Credentials expired");
    Logger::Debug("Sync failed for dataset : " + playerInfo_->Name() + ", " + kind);
    if (failure.status != BackendReply::kNoAnswer) Logger::Exception(std::runtime_error("Sync failed, " + kind));
    SetState(InitState::NeedSync);
    EndAction();
}

/// Datasets that the player had under other identities.
void AwsUplink::Merge(const std::vector<std::string>& names) {
    isSyncLogWanted_ = true;
    for (const std::string& name : names) {
        if (++merges_ > kMostMerges) return;  // the next start goes on
        Logger::Debug("Sync: Requesting remote for merge " + name);
        Call(
            "Merge", BackendPaths::kDataset,
            [name] { return StringSerializationApi::Serialize(DatasetRequest{.Name = name, .Changed = {}}, true); },
            [this, name, run = run_](const BackendReply& reply) {
                if (run == run_) OnMergeAnswer(name, reply);
            });
    }
}

void AwsUplink::OnMergeAnswer(const std::string& name, const BackendReply& reply) {
    const auto merged = Read(reply);
    if (!merged) return;  // the next sync names it again
    const engine::DateTimeOffset unknown;
    if (merged->Created != unknown && playerInfo_->Created() != unknown && merged->Created < playerInfo_->Created()) {
        for (const DatasetRecord& record : merged->Records) {
            if (IsSaveRecord(record.Key) && record.Value.empty()) continue;
            Logger::Debug("Sync: Using remote record because its older");
            playerInfo_->Put(record.Key, record.Value);
        }
    }
    Logger::Debug("Sync: Requesting delete of to-merge " + name);
    Call(
        "Merge", BackendPaths::kDataset,
        [name] {
            return StringSerializationApi::Serialize(DatasetRequest{.Name = name, .Changed = {}, .Delete = true}, true);
        },
        [this](const BackendReply&) { EnqueueSync(); });
}

}  // namespace game
