#pragma once
#include <atomic>
#include <chrono>
#include <cstddef>
#include <cstdint>
#include <map>
#include <mutex>
#include <semaphore>
#include <set>

namespace backend {

/// Holds a connection's time and bytes. The library waits for each byte anew and takes lines of any length: whoever
/// sends a little now and then would keep a thread for ever, and whoever sends much would fill the memory.
///
/// What runs out is shared by address, so that nobody keeps others away: places, memory, and turns to be worked for.
class Connection {
    using Time = std::chrono::steady_clock::time_point;

public:
    struct Limits {
        /// How long each step of a request may take. The server's own work does not count.
        std::chrono::milliseconds headers = std::chrono::seconds(10), body = std::chrono::minutes(1),
                                  answer = std::chrono::minutes(1);
        size_t places = 1100;  // each one keeps a thread
    };

    /// Those of one server. Any thread.
    class All {
    public:
        explicit All(Limits limits) : limits_(limits) {}
        size_t Places() const { return limits_.places; }
        /// Before anybody comes.
        void LimitPlaces(size_t places) { limits_.places = places; }
        /// Somebody waits for a place, or has got it.
        void Expect();
        void Welcome() { --expected_; }
        /// When there are too many, those who say little leave: they have had a moment to say more.
        void MakeRoom();
        /// Whoever is asking may finish, while anybody speaks and in the time that headers have; then nothing more is
        /// read from any of them. Who has asked still gets his answer, unless his address asks so much that he waits
        /// for long.
        void End();

    private:
        friend class Connection;
        struct Address {
            size_t open = 0, weight = 0;  // its connections, and theirs together
            int64_t lastTurn = 0;
        };
        void Weigh(Connection& connection, size_t weight);
        bool DropSlowest(Time begunBefore);
        void Drop(Connection& connection);
        void GiveTurns();

        Limits limits_;
        std::atomic<bool> isOver_ = false;
        std::atomic<size_t> expected_ = 0;
        std::mutex mutex_;  // guards what follows, and what the connections say of themselves
        std::set<Connection*> open_;
        std::map<uint32_t, Address> addresses_;
        size_t weight_ = 0;
        int working_ = 0;
        int64_t turns_ = 0;  // that were given
        Time lastHeard_;     // from any of them
    };

    Connection(All& all, int socket);
    ~Connection();

    void BeginBody(size_t headers);  // that have come
    /// Waits until the server has time for this one. False when nobody waits for the answer any more.
    bool BeginWork();
    void BeginAnswer(size_t size);

    // Whether it may go on. Whoever may not read any more may still hear why.
    bool MayRead();
    bool HasRead(size_t bytes);
    bool MayWrite() const;

private:
    enum class Step { Headers, Body, Waiting, Working, Answer };
    void Begin(Step step, std::chrono::milliseconds patience);
    void EndWork();
    void Hold(size_t bytes);
    bool IsDropped() const { return weight_ == 0; }
    bool HasLeft() const;

    All& all_;
    const int socket_;
    const uint32_t ip_;
    const Time begun_ = std::chrono::steady_clock::now();
    All::Address* address_ = nullptr;
    Step step_{};
    Time end_;           // of the step; for one that waits, since when
    size_t bytes_ = 0;   // of the request
    size_t weight_ = 0;  // of what it holds
    std::binary_semaphore turn_{0};
    bool isOver_ = false;  // nothing more is read
};

}  // namespace backend
