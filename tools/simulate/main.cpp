// Plays the economy by the game's own rules and prints when things come: an hour at the start, then four times ten
// minutes a day. Others do the same at other hours, and the average of all is asked whether the first days keep their
// promises: one player alone may have a dull evening. Usage: simulate [DAYS]

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <iostream>
#include <limits>
#include <sys/wait.h>
#include <unistd.h>

#include "game/content/BalanceTools.h"
#include "game/content/ContentVersions.h"
#include "game/content/GameData.h"
#include "tools/simulate/Player.h"

namespace {

constexpr double kFirstSession = 3600, kSession = 600;
constexpr int kSessionsADay = 4;

// The start is in seconds on the realm's clock, and purchases is what the player's turn returned.
struct Session {
    double start;
    int purchases;
};

/// All sessions but the first begin so many seconds later.
std::vector<Session> PlayDays(simulate::Realm& realm, double days, double late) {
    using simulate::kDay;
    // One player serves all sessions of the realm. The scripted opening counts towards the first
    // hour, so Play gets only what is left of it.
    simulate::Player player(realm);
    realm.PlayOpening(90);
    std::vector<Session> sessions{{0, player.Play(kFirstSession - realm.clock)}};
    // 86400 * 2 / 3 / 4 = 14400 seconds: sessions begin 4, 8, 12 and 16 hours into the day,
    // shifted by late, and the rest of the day is a night without any.
    constexpr double kPause = kDay * 2 / 3 / kSessionsADay;
    // Days are played whole: 1.5 becomes two, and 0 leaves just the first session.
    for (double day = 0; day < days; ++day) {
        for (int i = 1; i <= kSessionsADay; ++i) {
            const double start = day * kDay + i * kPause + late;
            // A session whose time has already passed is dropped, as the wait before it would be
            // negative. If that is the first of a day, its gift is dropped too.
            if (start <= realm.clock) continue;
            realm.Wait(start - realm.clock, false);
            if (i == 1) realm.TakeGift();
            const double began = realm.clock;
            sessions.push_back({began, player.Play(kSession)});
        }
        // Brings the clock to the end of the day, or leaves it alone if the last session ran
        // beyond that.
        realm.Wait(std::max(0.0, (day + 1) * kDay - realm.clock), false);
    }
    return sessions;
}

/// Days would say little of time that comes in sessions.
std::string ShowPlayed(double seconds) {
    // Whole hours from two hours on: 9000 seconds are 2.5 hours and show as 3 h.
    return seconds < 2 * 3600 ? simulate::ShowTime(seconds) : std::to_string(std::lround(seconds / 3600)) + " h";
}

using Events = std::vector<simulate::Realm::Event>;

// The end is not part of the span, so an event on the border of two neighbouring spans counts in
// one of them only.
double CountEvents(const Events& events, double from, double to, std::string_view text = "") {
    return static_cast<double>(std::ranges::count_if(events, [&](const auto& event) {
        return event.clock >= from && event.clock < to && event.text.starts_with(text);
    }));
}
// Infinity if it never came. One such player makes the average infinite as well, which breaks a
// promise with a finite upper limit.
double DayOfFirst(const Events& events, std::string_view text) {
    const auto found = std::ranges::find_if(events, [&](const auto& event) { return event.text.starts_with(text); });
    return found == events.end() ? std::numeric_limits<double>::infinity() : found->clock / simulate::kDay;
}
/// Sessions of the first two weeks that bring nothing new, like the one before them.
double CountDullPairs(const Events& events, const std::vector<Session>& sessions) {
    // 56 sessions, the long first one among them.
    constexpr size_t kEarly = 14 * kSessionsADay;
    double count = 0;
    // Each span runs from one session to the next but one, so it holds two sessions and the pauses
    // after them. Spans overlap: three empty sessions in a row count as two pairs. The sum i + 2
    // stands on the left because size() - 2 would wrap around for a short list.
    for (size_t i = 0; i + 2 < std::min(sessions.size(), kEarly); ++i)
        count += CountEvents(events, sessions[i].start, sessions[i + 2].start) == 0;
    return count;
}
// The first session starts at 0, so there is at least one to take the minimum from.
double FewestPurchases(const std::vector<Session>& sessions) {
    int fewest = std::numeric_limits<int>::max();
    for (const Session& session : sessions)
        if (session.start < 7 * simulate::kDay) fewest = std::min(fewest, session.purchases);
    return fewest;
}
double LongestGap(const simulate::Realm& realm) {
    double longest = 0, last = 0;
    // exchange hands back the previous event's time while storing this one. Events after 1 and 4
    // days in a play of 6 days leave gaps of 1, 3 and 2, the last of them added below, and the
    // answer is 3.
    for (const auto& event : realm.events) longest = std::max(longest, event.clock - std::exchange(last, event.clock));
    return std::max(longest, realm.clock - last) / simulate::kDay;
}

// Both limits are themselves allowed. A measure must not capture anything, or it would not turn
// into a plain function pointer.
struct Promise {
    const char* what;
    double least, most;  // of the average player
    double (*measure)(const simulate::Realm& realm, const std::vector<Session>& sessions);
    double days = 0;  // until it can be judged
};
constexpr double kAny = std::numeric_limits<double>::infinity();
// The position here is also the index into Measures. The blank after "reset 1" keeps later resets
// such as the tenth from matching.
constexpr Promise kPromises[] = {
    {"new things in the first hour", 19, kAny,
     [](const auto& realm, const auto&) { return CountEvents(realm.events, 0, kFirstSession); }},
    {"new counts of land in the first hour", 5, kAny,
     [](const auto& realm, const auto&) { return CountEvents(realm.events, 0, kFirstSession, "land"); }},
    {"new things in the first two weeks", 115, kAny,
     [](const auto& realm, const auto&) { return CountEvents(realm.events, 0, 14 * simulate::kDay); }, 14},
    {"times that two sessions of the first two weeks bring nothing new", 0, 4,
     [](const auto& realm, const auto& sessions) { return CountDullPairs(realm.events, sessions); }},
    {"purchases in the poorest session of the first week", 11, kAny,
     [](const auto&, const auto& sessions) { return FewestPurchases(sessions); }},
    {"days until the first village", 0, 0.75,
     [](const auto& realm, const auto&) { return DayOfFirst(realm.events, "village"); }, 1},
    {"days until the first reset", 0.75, 1.2,
     [](const auto& realm, const auto&) { return DayOfFirst(realm.events, "reset 1 "); }, 3},
    {"days without anything new", 0, 5, [](const auto& realm, const auto&) { return LongestGap(realm); }},
};
using Measures = std::array<double, std::size(kPromises)>;

// The transform fills the whole array, as both have the size of kPromises.
Measures Play(simulate::Realm& realm, double days, double late) {
    const std::vector<Session> sessions = PlayDays(realm, days, late);
    Measures measures;
    std::ranges::transform(kPromises, measures.begin(),
                           [&](const Promise& promise) { return promise.measure(realm, sessions); });
    return measures;
}

/// Plays in a process of its own: all of a process play by the same prices, which change from map to map.
class OtherPlayer {
public:
    // The child plays inside the constructor and leaves by _exit on either path, so it never
    // returns into main to start further players or print the table.
    OtherPlayer(double days, double late) {
        int ends[2];
        if (pipe(ends) != 0 || (process_ = fork()) < 0) throw std::runtime_error("no further player");
        answer_ = ends[0];
        if (process_ == 0) {
            try {
                simulate::Realm realm;
                const Measures measures = Play(realm, days, late);
                // Eight doubles are 64 bytes, which an empty pipe takes at once, so the child can
                // end before anybody reads.
                _exit(write(ends[1], &measures, sizeof measures) == sizeof measures ? 0 : 1);
            } catch (const std::exception& error) {
                std::cerr << error.what() << '\n';
                _exit(1);
            }
        }
        // Were this end left open, read in Wait would block forever after a child that failed
        // without an answer. Closing it before the next fork also keeps it out of the later
        // children.
        close(ends[1]);
    }
    // Blocks until the child has answered, and may be called only once, since it closes the pipe.
    // Closing and waitpid come before the throw, so a failed player leaves neither a descriptor
    // nor a zombie behind.
    Measures Wait() const {
        Measures measures;
        const bool isThere = read(answer_, &measures, sizeof measures) == sizeof measures;
        close(answer_);
        waitpid(process_, nullptr, 0);
        if (!isThere) throw std::runtime_error("a player could not go on");
        return measures;
    }

private:
    pid_t process_ = 0;
    // The vector in main may copy players as it grows. There is no destructor that closes this, so
    // the copies it discards do no harm to the pipe.
    int answer_ = 0;
};

}  // namespace

int main(int count, char** arguments) {
    const double days = count > 1 ? std::atof(arguments[1]) : 30;
    try {
        // Loaded before the first fork, so that each child inherits the data.
        if (!game::GameData::LoadSpecificBalanceDataVersion(game::ContentVersionManager::LATEST_CONTENT_VERSION))
            throw std::runtime_error("no balance data");
        std::vector<OtherPlayer> others;
        // These fork before this process plays its own realm, which would change the prices they
        // inherit. At 5 hours late the last session begins at 21 hours, still within its day.
        for (const int hours : {-2, -1, 1, 2, 3, 4, 5}) others.emplace_back(days, hours * 3600);

        simulate::Realm realm;
        // Starts as this player's own measures, and the others are added once the table is
        // printed.
        Measures sum = Play(realm, days, 0);
        std::puts("| when | played | what |\n|---|---|---|");
        for (const auto& [clock, played, text] : realm.events) {
            std::printf("| %s | %s | %s |\n", simulate::ShowTime(clock).c_str(), ShowPlayed(played).c_str(),
                        text.c_str());
        }
        for (const OtherPlayer& other : others) std::ranges::transform(sum, other.Wait(), sum.begin(), std::plus());
        for (size_t i = 0; i < sum.size(); ++i) {
            const Promise& promise = kPromises[i];
            // Seven others and this one: a sum of 160 is an average of 20.
            const double average = sum[i] / static_cast<double>(others.size() + 1);
            // A short play skips what it cannot judge yet: 7 days say nothing about a promise for
            // 14. The first broken promise ends the program with status 1, after the table is out.
            if (days < promise.days || (average >= promise.least && average <= promise.most)) continue;
            throw std::runtime_error("on average " + std::to_string(average) + " " + promise.what);
        }
        return 0;
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
