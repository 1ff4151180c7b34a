#pragma once
#include <map>
#include <string>

#include "engine/time/DateTime.h"

namespace backend {

/// Lets those wait who show wrong passwords: a password has 32 bits, and whoever may try for ever finds it. Each
/// failure doubles the wait for the saves that somebody tries to reach. Who it was does not count: anybody may be as
/// many players as he likes.
class Guesses {
public:
    bool MustWait(const std::string& saveId, engine::DateTimeOffset now) const;
    void CountFailure(const std::string& saveId, engine::DateTimeOffset now);

private:
    struct Tally {
        int failures = 0;
        engine::DateTimeOffset last;

        engine::DateTimeOffset End() const;
    };
    std::map<std::string, Tally> tallies_;
    size_t sweepAt_ = 10'000;  // tallies; those that are over then go
};

}  // namespace backend
