#pragma once
#include <atomic>
#include <chrono>
#include <filesystem>
#include <functional>
#include <string>

#include "backend/service/Guesses.h"
#include "backend/service/Store.h"
#include "game/uplink/Backend.h"

namespace backend {

struct Settings {
    std::filesystem::path file;
    std::function<engine::DateTimeOffset()> now;  // on any thread
    std::string country = "DE";                   // of all players, in two letters
    std::string newKey = {};                      // of a new file; a run that is to be repeated chooses it
    double credentialSeconds = 3600, tokenSeconds = 24 * 3600;
    Database::Readers readers = Database::Readers::None;
    /// On the disk, for a server that anybody can reach. Without it nobody is refused.
    std::function<std::filesystem::space_info()> space = {};
    std::chrono::milliseconds longestWork = std::chrono::seconds(2);  // for one call; see `Service::kAlwaysAnswered`
};

/// The backend: it knows its players by their secrets, keeps their saves, and confirms what they own. The game calls it
/// directly, or a server hands on what other machines send. Any number of threads call it at once, and whatever they
/// send gets an answer.
class Service {
public:
    explicit Service(Settings settings)
        : settings_(std::move(settings)), store_(settings_.file, settings_.newKey, settings_.readers) {}

    game::BackendReply operator()(const game::BackendRequest& request);
    /// Opens the file, as the first call does otherwise. Throws when it cannot be used.
    void Open();

    static constexpr size_t kLargestBody = size_t{4} << 20;
    /// Requests of one call, however long they take. No game sends more that belong together, such as a save that is to
    /// be kept and the load that follows it.
    static constexpr size_t kAlwaysAnswered = 3;

private:
    game::BackendReply Identify(const std::string& body);
    game::BackendReply Admit(const std::string& body);
    game::BackendReply Sync(const std::string& identity, const std::string& body);
    game::BackendReply Answer(const std::string& identity, const std::string& body);
    /// Whether what is left of the disk is for those who have something here. Says so in the log, once an hour.
    bool IsRoomShort();

    const Settings settings_;
    Store store_;
    Guesses guesses_;  // guarded by the store
    std::atomic<int64_t> toldInHour_ = 0;
};

}  // namespace backend
