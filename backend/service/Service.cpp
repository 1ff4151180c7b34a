#include "backend/service/Service.h"

#include <algorithm>

#include "backend/service/Answers.h"
#include "backend/service/Texts.h"
#include "backend/service/Tickets.h"
#include "engine/base/Log.h"
#include "game/lib/AppVersion.h"
#include "game/lib/Logger.h"
#include "game/lib/StringSerializationApi.h"

namespace backend {
namespace {

using engine::TimeSpan;
using game::BackendReply;
using game::StringSerializationApi::Deserialize;
using game::StringSerializationApi::Serialize;
namespace Paths = game::BackendPaths;

constexpr size_t kLongestBundle = size_t{8} << 20, kMostRequests = 100;
constexpr size_t kMostRecords = 100, kLongestRecord = 4096;
constexpr int64_t kMostDatasets = 10;
constexpr uintmax_t kEnoughRoom = uintmax_t{1} << 30, kEnoughPart = 20;

const BackendReply kRefused{BackendReply::kNotAuthorized, "The player is not known"};

struct Country {
    std::string country;

    void Describe(game::Schema& d) { d("country", country); }
};

/// Takes each change that knows the last one, and counts it.
void Merge(const game::DatasetRecord& change, std::vector<game::DatasetRecord>& records) {
    auto own = std::ranges::find(records, change.Key, &game::DatasetRecord::Key);
    if (change.Key.size() + change.Value.size() > kLongestRecord) return;
    if (own == records.end()) {
        if (change.SyncCount != 0 || records.size() >= kMostRecords) return;
        own = records.insert(own, game::DatasetRecord{});
    }
    if (own->SyncCount != change.SyncCount) return;
    *own = change;
    ++own->SyncCount;
}

game::RequestBundle Unpack(const std::string& packed) {
    try {
        game::RequestBundle bundle = game::Messages::UnpackRequests(packed, kLongestBundle);
        for (std::string* id : {&bundle.SaveId, &bundle.Pw}) *id = Plain(*id);
        if (bundle.Requests.size() <= kMostRequests) return bundle;
    } catch (const std::exception&) {
    }
    throw engine::JsonError("D", "no bundle");
}

}  // namespace

BackendReply Service::operator()(const game::BackendRequest& request) {
    if (request.body.size() > kLargestBody) return {413, "The request is too large"};
    const game::Logger::Silence silence;  // one line a call is enough, and the service writes it itself
    try {
        if (request.path == Paths::kCountry) return {BackendReply::kOk, Serialize(Country{settings_.country}, true)};
        if (request.path == Paths::kIdentity) return Identify(request.body);
        if (request.path == Paths::kCredentials) return Admit(request.body);
        if (request.path != Paths::kDataset && request.path != Paths::kFunction)
            return {BackendReply::kNotFound, "There is no such path"};

        const auto caller = store_.Do([&](auto& tables) { return Ticket::Read(tables, request.credentials); });
        if (!caller || caller->use != Ticket::Use::Calls) return kRefused;
        if (caller->end <= settings_.now()) return {BackendReply::kExpired, std::string(BackendReply::kExpiredText)};
        return request.path == Paths::kDataset ? Sync(caller->identity, request.body)
                                               : Answer(caller->identity, request.body);
    } catch (const engine::JsonError&) {  // not told: it may quote the request
        return {BackendReply::kInvalidParameter, "The request cannot be read"};
    } catch (const std::exception& failure) {
        engine::Log::Error("The backend has failed: " + Plain(failure.what(), kLongestLine));
        return {500, "The backend has failed"};
    }
}

void Service::Open() {
    try {
        store_.Do([](const Store::Tables&) { return true; });
    } catch (const std::exception& problem) {  // SQLite does not say which of its files it means
        throw std::runtime_error(settings_.file.string() + "* cannot be used: " + problem.what());
    }
}

/// A key is as good as any other: it needs no earlier meeting.
BackendReply Service::Identify(const std::string& body) {
    const std::string secret = Deserialize<game::CustomIdentityRequest>(body).GServerAuthCode;
    if (!game::Identity::IsSecret(secret)) return {BackendReply::kOk, R"({"error":"invalid_grant"})"};
    const Ticket token{Ticket::Use::Identity, game::Identity::Of(secret),
                       settings_.now() + TimeSpan::FromSeconds(settings_.tokenSeconds)};
    const std::string text = store_.Do([&](auto& tables) { return token.Write(tables); });
    const std::string answer = Serialize(game::CustomIdentityResponse{token.identity, text}, true);
    return {BackendReply::kOk, Serialize(game::JsonEnvelope{answer}, true)};
}

BackendReply Service::Admit(const std::string& body) {
    const auto request = Deserialize<game::CredentialsRequest>(body);
    const engine::DateTimeOffset now = settings_.now();
    const Ticket ticket{Ticket::Use::Calls, request.IdentityId,
                        now + TimeSpan::FromSeconds(settings_.credentialSeconds)};
    const std::string credentials = store_.Do([&](auto& tables) -> std::string {
        const auto token = Ticket::Read(tables, request.Proof);
        const bool isProven =
            token ? token->use == Ticket::Use::Identity && token->end > now && token->identity == request.IdentityId
                  : game::Identity::IsSecret(request.Proof) && game::Identity::Of(request.Proof) == request.IdentityId;
        return isProven ? ticket.Write(tables) : "";
    });
    if (credentials.empty()) return kRefused;
    return {BackendReply::kOk, Serialize(game::CredentialsResponse{credentials, ticket.end, now}, true)};
}

bool Service::IsRoomShort() {
    if (!settings_.space) return false;
    const std::filesystem::space_info space = settings_.space();
    if (space.available >= std::min(kEnoughRoom, space.capacity / kEnoughPart)) return false;
    const int64_t hour = settings_.now().ToUnixSeconds() / 3600;
    if (toldInHour_.exchange(hour) != hour) {
        engine::Log::Error("The disk is nearly full, with " + std::to_string(space.available >> 20) +
                           " MB left: no new players, copies and reports are taken");
    }
    return true;
}

BackendReply Service::Sync(const std::string& identity, const std::string& body) {
    auto request = Deserialize<game::DatasetRequest>(body);
    request.Name = Plain(request.Name);
    const bool isRoomShort = IsRoomShort();
    const game::DatasetResponse dataset = store_.Do([&](Store::Tables& tables) {
        game::DatasetResponse own{.Records = {}, .Created = settings_.now(), .Merged = {}};
        if (auto found =
                tables.Run("SELECT about FROM dataset WHERE identity = ? AND name = ?", identity, request.Name);
            found.Next()) {
            own = Deserialize<game::DatasetResponse>(found.Text(0));
        } else {
            auto all = tables.Run("SELECT count(*) FROM dataset WHERE identity = ?", identity);
            const bool isFull = all.Next() && all.Number(0) >= kMostDatasets;
            if (isFull || (isRoomShort && !tables.Knows(identity))) return own;  // his game offers the changes again
        }
        for (const game::DatasetRecord& change : request.Changed) Merge(change, own.Records);
        if (request.Delete) {
            tables.Run("DELETE FROM dataset WHERE identity = ? AND name = ?", identity, request.Name);
            return game::DatasetResponse{};
        }
        if (!request.Changed.empty()) {
            tables.Run("INSERT OR REPLACE INTO dataset VALUES (?, ?, ?)", identity, request.Name, Serialize(own, true));
        }
        return own;
    });
    return {BackendReply::kOk, Serialize(dataset, true)};
}

BackendReply Service::Answer(const std::string& identity, const std::string& body) {
    const std::string packed = body.empty() ? "" : Deserialize<game::JsonEnvelope>(body).D;
    if (packed.empty()) return {BackendReply::kOk, "{}"};  // the game only wakes a backend that may sleep
    const auto latest = std::chrono::steady_clock::now() + settings_.longestWork;
    const game::RequestBundle bundle = Unpack(packed);

    Answers answers(store_, guesses_, identity, bundle, packed.size(), settings_.now(), IsRoomShort());
    game::ResponseBundle reply{.Id = bundle.Id,
                               .Version = std::string(game::kAppVersion),
                               .ServerTime = settings_.now(),
                               .Responses = std::vector<game::Response>()};
    for (const game::Request& request : bundle.Requests) {
        const bool isLate =  // others wait
            reply.Responses->size() >= kAlwaysAnswered && std::chrono::steady_clock::now() >= latest;
        reply.Responses->push_back({request.Id, isLate ? std::make_shared<game::ResponseData>() : answers.To(request)});
    }
    return {BackendReply::kOk, game::Messages::Envelope(game::Messages::Pack(reply))};
}

}  // namespace backend
