#pragma once
#include <atomic>
#include <chrono>
#include <cstddef>
#include <mutex>
#include <set>

namespace backend {

/// Holds a connection's time and bytes. The library waits for each byte anew and takes lines of any length: whoever
/// sends a little now and then would keep a thread for ever, and whoever sends much would fill the memory.
class Connection {
public:
    /// How long each step of a request may take. The server's own work does not count.
    struct Patience {
        std::chrono::milliseconds headers = std::chrono::seconds(10), body = std::chrono::minutes(1),
                                  answer = std::chrono::minutes(1);
    };

    /// Those of one server. Any thread.
    class All {
    public:
        explicit All(Patience patience) : patience_(patience) {}
        /// From now on nothing is read from any of them. Who has asked still gets his answer.
        void End();

    private:
        friend class Connection;
        const Patience patience_;
        std::atomic<bool> isOver_ = false;
        std::atomic<size_t> bytes_ = 0;
        std::mutex mutex_;
        std::set<const Connection*> open_;  // guarded by the mutex
    };

    Connection(All& all, int socket);
    ~Connection();

    void BeginBody();
    void BeginAnswer();  // also again, when the answer is ready

    // Whether it may go on. Whoever may not read any more may still hear why.
    bool MayRead();
    bool HasRead(size_t bytes);
    bool MayWrite() const;
    bool HasLeft() const;

private:
    enum class Step { Headers, Body, Answer };
    void Begin(Step step, std::chrono::milliseconds patience);
    void BeginRequest();

    All& all_;
    const int socket_;
    std::atomic<Step> step_{};
    std::chrono::steady_clock::time_point end_;  // of the step
    size_t bytes_ = 0;                           // of the request
    bool isOver_ = false;                        // nothing more is read
};

}  // namespace backend
