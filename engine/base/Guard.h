#pragma once
#include <exception>
#include <string_view>

namespace engine {

/// Writes the exception as an entry of the level Exception. `where` names the callback that it left. The game hears of
/// it on the main thread only: whoever owns another thread hands over there what its work has thrown.
void LogException(std::string_view where, std::exception_ptr exception);

/// Runs a callback at the engine's edge: what it throws is logged, and the frame goes on. Answers whether it came
/// through.
template <class Callback>
bool Guarded(std::string_view where, Callback&& callback) {
    try {
        callback();
        return true;
    } catch (...) {
        LogException(where, std::current_exception());
        return false;
    }
}

}  // namespace engine
