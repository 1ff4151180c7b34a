#pragma once
#include <algorithm>

/// How many of something a benchmark measures. The tests run each of them once, in builds with the sanitizers, only to
/// see that it starts: there it is a thirtieth.
constexpr int FullSize(int amount) {
#ifdef __SANITIZE_ADDRESS__
    return std::max(amount / 30, 1);
#else
    return amount;
#endif
}
