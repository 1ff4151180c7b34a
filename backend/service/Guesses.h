#pragma once
#include <map>
#include <string>

#include "engine/time/DateTime.h"

namespace backend {

/// Lets those wait who show wrong passwords: a password has 32 bits, and whoever may try for ever finds it. Each
/// failure doubles the wait, for the one who tries and for the saves that he tries to reach.
class Guesses {
public:
    bool MustWait(const std::string& who, engine::DateTimeOffset now) const;
    void CountFailure(const std::string& who, engine::DateTimeOffset now);

private:
    struct Tally {
        int failures = 0;
        engine::DateTimeOffset last;

        engine::DateTimeOffset End() const;
    };
    std::map<std::string, Tally> tallies_;
};

}  // namespace backend
