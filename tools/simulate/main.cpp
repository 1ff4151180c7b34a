// Plays the economy by the game's own rules and prints when things come: an hour at the start, then four times ten
// minutes a day. Usage: simulate [DAYS]

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <iostream>

#include "game/content/BalanceTools.h"
#include "game/content/GameData.h"
#include "tools/simulate/Player.h"

namespace {

constexpr double kFirstSession = 3600, kSession = 600;
constexpr int kSessionsADay = 4;

/// Nothing new for so long would lose the player.
constexpr double kLongestGap = 14 * simulate::kDay;

struct Session {
    double start;
    int purchases;
};

std::vector<Session> PlayDays(simulate::Realm& realm, double days) {
    using simulate::kDay;
    simulate::Player player(realm);
    realm.PlayOpening(90);
    std::vector<Session> sessions{{0, player.Play(kFirstSession - realm.clock)}};
    constexpr double kPause = kDay * 2 / 3 / kSessionsADay;
    for (double day = 0; day < days; ++day) {
        for (int i = 1; i <= kSessionsADay; ++i) {
            const double start = day * kDay + i * kPause;
            if (start <= realm.clock) continue;
            realm.Wait(start - realm.clock, false);
            if (i == 1) realm.TakeGift();
            const double began = realm.clock;
            sessions.push_back({began, player.Play(kSession)});
        }
        realm.Wait(std::max(0.0, (day + 1) * kDay - realm.clock), false);
    }
    return sessions;
}

/// Days would say little of time that comes in sessions.
std::string ShowPlayed(double seconds) {
    return seconds < 2 * 3600 ? simulate::ShowTime(seconds) : std::to_string(std::lround(seconds / 3600)) + " h";
}

bool HasEvent(const std::vector<simulate::Realm::Event>& events, double from, double to, std::string_view text = "") {
    return std::ranges::any_of(events, [&](const auto& event) {
        return event.clock >= from && event.clock < to && event.text.starts_with(text);
    });
}

/// Answers what is broken of what the first days promise, and of what holds for all.
std::string FindBrokenPromise(const simulate::Realm& realm, const std::vector<Session>& sessions) {
    using simulate::kDay;
    constexpr size_t kEarlySessions = 14 * kSessionsADay;
    constexpr int kLeastPurchases = 15;
    const auto& events = realm.events;
    const auto early = std::ranges::count_if(events, [](const auto& event) { return event.clock < kFirstSession; });
    if (early < 15) return "only " + std::to_string(early) + " new things in the first hour";
    if (!HasEvent(events, 0, kFirstSession, "land")) return "no land in the first hour";
    for (size_t i = 0; i + 2 < std::min(sessions.size(), kEarlySessions); ++i) {
        if (!HasEvent(events, sessions[i].start, sessions[i + 2].start))
            return "two sessions without anything new from " + simulate::ShowTime(sessions[i].start) + " on";
    }
    for (const Session& session : sessions) {
        if (session.start >= 7 * kDay || session.purchases >= kLeastPurchases) continue;
        return "only " + std::to_string(session.purchases) + " purchases in the session at " +
               simulate::ShowTime(session.start);
    }
    if (realm.clock >= kDay && !HasEvent(events, 0, kDay, "village")) return "no village on the first day";
    if (realm.clock >= 3 * kDay && !HasEvent(events, kDay, 3 * kDay, "reset 1 "))
        return "the first reset does not come on the second or third day";
    double last = 0;
    for (const auto& event : events) {
        if (event.clock - last > kLongestGap) return "nothing new before " + simulate::ShowTime(event.clock);
        last = event.clock;
    }
    return realm.clock - last > kLongestGap ? "nothing new after " + simulate::ShowTime(last) : "";
}

}  // namespace

int main(int count, char** arguments) {
    const double days = count > 1 ? std::atof(arguments[1]) : 30;
    try {
        if (!game::GameData::LoadSpecificBalanceDataVersion(25)) throw std::runtime_error("no balance data");
        simulate::Realm realm;
        const std::vector<Session> sessions = PlayDays(realm, days);
        std::puts("| when | played | what |\n|---|---|---|");
        for (const auto& [clock, played, text] : realm.events) {
            std::printf("| %s | %s | %s |\n", simulate::ShowTime(clock).c_str(), ShowPlayed(played).c_str(),
                        text.c_str());
        }
        const std::string broken = FindBrokenPromise(realm, sessions);
        if (!broken.empty()) throw std::runtime_error(broken);
        return 0;
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
