#pragma once
#include <gmock/gmock.h>
#include <map>
#include <mutex>
#include <vector>

#include "engine/Frame.h"
#include "engine/scene/Scenes.h"
#include "engine/storage/Encoding.h"
#include "engine/storage/Preferences.h"
#include "game/lib/MainThreadDispatcherSingleton.h"
#include "game/lib/StringSerializationApi.h"
#include "game/uplink/AccountHandler.h"
#include "game/uplink/BackendChoice.h"
#include "game/uplink/SignInService.h"
#include "game/uplink/Uplink.h"

namespace game {

/// As much of a backend as the client needs: identities, datasets, and answers that the test gives.
class SmallBackend {
public:
    using Answer = std::function<BackendReply(const RequestBundle&)>;
    using Making = std::function<std::shared_ptr<ResponseData>(const Request&)>;

    static BackendReply Packed(const ResponseBundle& bundle) {
        return {200, Messages::Envelope(Messages::Pack(bundle))};
    }
    /// Answers every request with what is made for it; a login finds no save.
    static ResponseBundle AnswerTo(const RequestBundle& bundle, const Making& make = {}) {
        ResponseBundle answer{.Id = bundle.Id, .Version = "test", .ServerTime = Time(), .Responses = {{}}};
        for (const Request& request : bundle.Requests) {
            std::shared_ptr<ResponseData> data = make ? make(request) : nullptr;
            if (!data && request.Type == RequestType::Login) data = std::make_shared<LoginResponseData>();
            if (!data) data = std::make_shared<ResponseData>();
            answer.Responses->push_back({request.Id, std::move(data)});
        }
        return answer;
    }
    static engine::DateTimeOffset Time() { return engine::DateTimeOffset::FromUnixSeconds(1'900'000'000); }

    BackendReply operator()(const BackendRequest& request) {
        Answer answer;
        Making make;
        RequestBundle bundle;
        {
            const std::lock_guard lock(mutex);
            paths.emplace_back(request.path);
            if (const auto fault = faults.find(std::string(request.path));
                fault != faults.end() && !fault->second.empty()) {
                const BackendReply reply = fault->second.front();
                fault->second.erase(fault->second.begin());
                return reply;
            }
            if (request.path == BackendPaths::kCountry) return {200, "{\"country\":\"" + country + "\"}"};
            if (request.path == BackendPaths::kIdentity) return Identify(request.body);
            if (request.path == BackendPaths::kCredentials) return Admit(request.body);
            if (request.path == BackendPaths::kDataset) return Sync(request.credentials, request.body);
            if (request.body.size() < 10) return {200, "{}"};
            bundle = Messages::UnpackRequests(StringSerializationApi::Deserialize<JsonEnvelope>(request.body).D);
            bundles.push_back(bundle);
            make = usualAnswer;
            answer = answers.empty() ? Answer() : answers.front();
            if (!answers.empty()) answers.erase(answers.begin());
        }
        return answer ? answer(bundle) : Packed(AnswerTo(bundle, make));
    }
    int Count(std::string_view path) {
        const std::lock_guard lock(mutex);
        return static_cast<int>(std::ranges::count(paths, path));
    }

    std::atomic<int64_t> now = 0;  // the test's clock, in Unix seconds
    std::mutex mutex;
    std::vector<std::string> paths;
    std::map<std::string, std::vector<BackendReply>> faults;               // by path: what the next calls get
    std::vector<RequestBundle> bundles;                                    // that have come
    std::vector<Answer> answers;                                           // to the next bundles
    Making usualAnswer;                                                    // to each request of the others
    std::map<std::string, std::map<std::string, DatasetRecord>> datasets;  // by identity
    std::vector<std::string> merged;                                       // that every sync names
    std::string country = "DE";
    double credentialsHold = 3600, tokenHolds = 24 * 3600;

private:
    BackendReply Identify(const std::string& body) {
        const auto code = StringSerializationApi::Deserialize<CustomIdentityRequest>(body).GServerAuthCode;
        const int64_t end = now.load() + static_cast<int64_t>(tokenHolds);
        const std::string token = "h." + engine::ToBase64("{\"exp\":" + std::to_string(end) + "}") + ".s";
        const std::string answer =
            StringSerializationApi::Serialize(CustomIdentityResponse{Identity::Of(code), token}, true);
        return {200, StringSerializationApi::Serialize(JsonEnvelope{answer}, true)};
    }
    BackendReply Admit(const std::string& body) {
        const auto request = StringSerializationApi::Deserialize<CredentialsRequest>(body);
        const bool isToken = request.Proof.starts_with("h.");
        if (!isToken && Identity::Of(request.Proof) != request.IdentityId) return {401, "no"};
        const auto time = engine::DateTimeOffset::FromUnixSeconds(now);
        return {200, StringSerializationApi::Serialize(
                         CredentialsResponse{request.IdentityId, time + engine::TimeSpan::FromSeconds(credentialsHold),
                                             time},
                         true)};
    }
    BackendReply Sync(const std::string& identity, const std::string& body) {
        const auto request = StringSerializationApi::Deserialize<DatasetRequest>(body);
        auto& records = datasets[identity];
        for (const DatasetRecord& record : request.Changed) {
            DatasetRecord& own = records[record.Key];
            if (own.SyncCount != record.SyncCount) continue;
            own = record;
            ++own.SyncCount;
        }
        DatasetResponse response{.Records = {}, .Merged = merged};
        for (const auto& [key, record] : records) response.Records.push_back(record);
        return {200, StringSerializationApi::Serialize(response, true)};
    }
};

/// The client with a backend of its own, on a clock that the test drives.
class UplinkFixture : public testing::Test {
protected:
    UplinkFixture() {
        engine::Clock::Main().DriveByHand(engine::DateTimeOffset::FromUnixSeconds(1'800'000'000));
        Background::AnswersInTheNextFrame() = true;
        engine::Preferences::Main().Open(folder_ / "preferences");
        engine::Preferences::Secrets().Open(folder_ / "secrets");
        usualSignIn_ = std::exchange(SignInService::Current(), std::make_unique<Service>(*this));
        BackendChoice::SetBuiltIn([this](const BackendRequest& request) { return backend(request); });
    }
    ~UplinkFixture() override {
        EndGame();
        SignInService::Current() = std::move(usualSignIn_);
        BackendChoice::SetBuiltIn({});
        engine::Preferences::Main().Open({});
        engine::Preferences::Secrets().Open({});
        std::filesystem::remove_all(folder_);
    }
    /// The secrets outlast it.
    void StartGame() {
        MainThreadDispatcherSingleton::EnsureInstance();
        AccountHandler::Instance()->Setup();
        Uplink::Instance()->RequestTransmissionAllowed = true;
    }
    /// Loses what was not saved.
    void ReopenPreferences() { engine::Preferences::Main().Open(folder_ / "preferences"); }
    void ReopenSecrets() { engine::Preferences::Secrets().Open(folder_ / "secrets"); }
    static void EndGame() { engine::Scenes::UnloadAll(); }
    void Pass(double seconds) {
        for (; seconds > 0; seconds -= 0.25) {
            backend.now = engine::Clock::Main().Now().ToUnixSeconds();
            engine::RunFrame(0.25);
        }
    }
    static AwsUplink& Link() { return *AwsUplink::Instance(); }
    static Uplink& Queue() { return *Uplink::Instance(); }
    /// Asks for something, and notes what comes of it: "" for an answer.
    void Ask(RequestType type, const std::string& name) {
        Queue().Queue().AddRequest(type, std::make_shared<RequestData>(),
                                   [this, name](const Request&, const RequestError& error) {
                                       outcomes.push_back(name + ":" + error.message);
                                   });
    }

    SmallBackend backend;
    std::vector<std::string> outcomes;
    std::string key;             // with which the player signs in; without one he cannot
    std::string refusal = "no";  // what he is told then
    int renewals = 0;            // of the code

private:
    struct Service final : SignInService {
        explicit Service(UplinkFixture& owner) : test(owner) {}
        void Authenticate(bool, Result result) override {
            signedIn = !test.key.empty();
            result(signedIn, signedIn ? "" : test.refusal);
        }
        void SignOut() override { signedIn = false; }
        void Forget() override { test.key.clear(); }
        bool IsSignedIn() const override { return signedIn; }
        std::string UserId() const override { return {}; }
        std::string ServerAuthCode() const override { return test.key; }
        void RenewServerAuthCode(std::function<void()> done) override {
            ++test.renewals;
            done();
        }
        UplinkFixture& test;
        bool signedIn = false;
    };
    std::unique_ptr<SignInService> usualSignIn_;
    const std::filesystem::path folder_ =
        engine::Files::DataFolder() / testing::UnitTest::GetInstance()->current_test_info()->name();
};

}  // namespace game
