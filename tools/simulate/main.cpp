// Plays the economy by the game's own rules and prints when things come: an hour at the start, then four times ten
// minutes a day. Usage: simulate [DAYS]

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

/// Nothing new for so long would lose the player: an hour of the first day's play, later two weeks.
constexpr double kLongestGap = 14 * simulate::kDay;

void PlayDays(simulate::Realm& realm, double days) {
    using simulate::kDay;
    simulate::Player player(realm);
    realm.PlayOpening(90);
    player.Play(kFirstSession - realm.clock);
    constexpr double kPause = kDay * 2 / 3 / kSessionsADay;
    for (double day = 0; day < days; ++day) {
        for (int i = 1; i <= kSessionsADay; ++i) {
            const double start = day * kDay + i * kPause;
            if (start <= realm.clock) continue;
            realm.Wait(start - realm.clock, false);
            player.Play(kSession);
        }
        realm.Wait(std::max(0.0, (day + 1) * kDay - realm.clock), false);
    }
}

/// Days would say little of time that comes in sessions.
std::string ShowPlayed(double seconds) {
    return seconds < 2 * 3600 ? simulate::ShowTime(seconds) : std::to_string(std::lround(seconds / 3600)) + " h";
}

/// The promises of the first day. Answers what is broken.
std::string FindBrokenPromise(const std::vector<simulate::Realm::Event>& events, double end) {
    double last = 0;
    int inFirstHour = 0;
    for (const auto& event : events) {
        if (event.clock < kFirstSession) ++inFirstHour;
        if (event.clock - last > kLongestGap) return "nothing new before " + simulate::ShowTime(event.clock);
        last = event.clock;
    }
    if (end - last > kLongestGap) return "nothing new after " + simulate::ShowTime(last);
    if (inFirstHour < 15) return "only " + std::to_string(inFirstHour) + " new things in the first hour";
    return {};
}

}  // namespace

int main(int count, char** arguments) {
    const double days = count > 1 ? std::atof(arguments[1]) : 30;
    try {
        if (!game::GameData::LoadSpecificBalanceDataVersion(25)) throw std::runtime_error("no balance data");
        simulate::Realm realm;
        PlayDays(realm, days);
        std::puts("| when | played | what |\n|---|---|---|");
        for (const auto& [clock, played, text] : realm.events) {
            std::printf("| %s | %s | %s |\n", simulate::ShowTime(clock).c_str(), ShowPlayed(played).c_str(),
                        text.c_str());
        }
        const std::string broken = FindBrokenPromise(realm.events, realm.clock);
        if (!broken.empty()) throw std::runtime_error(broken);
        return 0;
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
