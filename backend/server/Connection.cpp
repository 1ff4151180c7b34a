#include "backend/server/Connection.h"

#include <algorithm>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <thread>
#include <utility>

#include "backend/service/Service.h"

namespace backend {
namespace {

using std::chrono::steady_clock;

constexpr size_t kLongestHeaders = size_t{64} << 10;
constexpr size_t kMostWeight = size_t{512} << 20;
constexpr size_t kPlace = size_t{256} << 10;  // what a connection weighs by itself, with its thread
constexpr size_t kHeader = 120;               // what a header takes, though five bytes may bring it
constexpr int kMostWorking = 4;               // a save takes many times its size while it is read
constexpr size_t kFew = 3;                    // connections, as a game may have
constexpr auto kMoment = std::chrono::milliseconds(250);
// When the server ends: how long it listens while nobody says anything, and how long those of an address with many wait
// for a turn.
constexpr auto kSilence = std::chrono::seconds(2), kLastTurns = std::chrono::seconds(20);

uint32_t IpOf(int socket) {
    sockaddr_in peer{};
    socklen_t size = sizeof peer;
    getpeername(socket, reinterpret_cast<sockaddr*>(&peer), &size);
    return peer.sin_addr.s_addr;
}

}  // namespace

void Connection::All::Expect() {
    ++expected_;
    MakeRoom();
}

void Connection::All::MakeRoom() {
    const std::lock_guard lock(mutex_);
    const auto places = static_cast<size_t>(std::ranges::count(open_, false, &Connection::IsDropped)) + expected_;
    for (size_t more = places; more > limits_.places && DropSlowest(steady_clock::now() - kMoment); --more) continue;
}

void Connection::All::End() {
    const Time begin = steady_clock::now();
    const auto isAnybodyAsking = [this, begin] {
        const std::lock_guard lock(mutex_);
        if (steady_clock::now() > std::min(std::max(begin, lastHeard_) + kSilence, begin + limits_.headers))
            return false;
        return expected_ > 0 || std::ranges::any_of(open_, [](const Connection* each) {
                   return each->step_ < Step::Waiting && !each->IsDropped();
               });
    };
    while (isAnybodyAsking()) std::this_thread::sleep_for(kMoment / 10);

    isOver_ = true;
    const std::lock_guard lock(mutex_);
    for (const Connection* connection : open_) {
        // Wakes the thread that waits for more.
        if (connection->step_ < Step::Waiting) shutdown(connection->socket_, SHUT_RD);
    }
}

void Connection::All::Weigh(Connection& connection, size_t weight) {
    for (size_t* sum : {&weight_, &connection.address_->weight}) *sum += weight - connection.weight_;
    connection.weight_ = weight;
}

/// Of the address that holds most. Answers whether there was one.
bool Connection::All::DropSlowest(Time begunBefore) {
    const auto rank = [now = steady_clock::now()](const Connection& connection) {
        const std::chrono::duration<double> age = now - connection.begun_;
        return std::pair(connection.address_->weight, age.count() / static_cast<double>(1000 + connection.bytes_));
    };
    Connection* slowest = nullptr;
    for (Connection* each : open_) {
        const bool mayLeave = !each->IsDropped() && each->step_ != Step::Working && each->begun_ <= begunBefore;
        if (mayLeave && (!slowest || rank(*each) > rank(*slowest))) slowest = each;
    }
    if (!slowest) return false;
    Drop(*slowest);
    return true;
}

void Connection::All::Drop(Connection& connection) {
    Weigh(connection, 0);
    // Its thread finds out at the next byte, or at its turn.
    shutdown(connection.socket_, SHUT_RDWR);
    if (connection.step_ == Step::Waiting) connection.turn_.release();
}

/// The addresses take turns, however many connections each has. The last turn is for those that have few.
void Connection::All::GiveTurns() {
    const auto rank = [](const Connection& connection) {
        return std::pair(connection.address_->lastTurn, connection.end_);
    };
    while (working_ < kMostWorking) {
        Connection* next = nullptr;
        for (Connection* each : open_) {
            const bool mayWork = each->step_ == Step::Waiting && !each->IsDropped() &&
                                 (working_ < kMostWorking - 1 || each->address_->open <= kFew);
            if (mayWork && (!next || rank(*each) < rank(*next))) next = each;
        }
        if (!next) return;
        if (isOver_ && next->address_->open > kFew && next->end_ < steady_clock::now() - kLastTurns) {
            Drop(*next);  // nobody holds up the end by asking much
            continue;
        }
        next->step_ = Step::Working;
        next->address_->lastTurn = ++turns_;
        ++working_;
        next->turn_.release();
    }
}

Connection::Connection(All& all, int socket) : all_(all), socket_(socket), ip_(IpOf(socket)) {
    Begin(Step::Headers, all_.limits_.headers);
    const std::lock_guard lock(all_.mutex_);
    address_ = &all_.addresses_[ip_];
    ++address_->open;
    all_.open_.insert(this);
    all_.Weigh(*this, kPlace);
}

Connection::~Connection() {
    const std::lock_guard lock(all_.mutex_);
    EndWork();
    all_.Weigh(*this, 0);
    all_.open_.erase(this);
    if (--address_->open == 0) all_.addresses_.erase(ip_);
}

void Connection::Begin(Step step, std::chrono::milliseconds patience) {
    step_ = step;
    end_ = steady_clock::now() + patience;
}

void Connection::BeginBody(size_t headers) {
    const std::lock_guard lock(all_.mutex_);
    Begin(Step::Body, all_.limits_.body);
    if (!IsDropped()) all_.Weigh(*this, kPlace + bytes_ + headers * kHeader);
}

bool Connection::BeginWork() {
    {
        const std::lock_guard lock(all_.mutex_);
        if (IsDropped()) return false;
        Begin(Step::Waiting, {});
        all_.GiveTurns();
    }
    turn_.acquire();
    return step_ == Step::Working && !HasLeft();
}

void Connection::EndWork() {
    if (step_ != Step::Working) return;
    step_ = Step::Answer;
    --all_.working_;
    all_.GiveTurns();
}

void Connection::BeginAnswer(size_t size) {
    const std::lock_guard lock(all_.mutex_);
    EndWork();
    Begin(Step::Answer, all_.limits_.answer);
    Hold(size);
}

/// When all hold too much, the address with most gives way.
void Connection::Hold(size_t bytes) {
    if (!IsDropped()) all_.Weigh(*this, weight_ + bytes);
    while (all_.weight_ > kMostWeight && all_.DropSlowest(steady_clock::now())) continue;
}

bool Connection::MayWrite() const { return steady_clock::now() < end_; }

bool Connection::HasLeft() const {
    pollfd socket{.fd = socket_, .events = POLLRDHUP, .revents = 0};
    return poll(&socket, 1, 0) > 0;
}

bool Connection::MayRead() {
    if (all_.isOver_ || !MayWrite()) isOver_ = true;
    return !isOver_;
}

bool Connection::HasRead(size_t bytes) {
    const std::lock_guard lock(all_.mutex_);
    bytes_ += bytes;
    all_.lastHeard_ = steady_clock::now();
    Hold(step_ == Step::Headers ? bytes * kHeader / 5 : bytes);  // until it is known how many headers they are
    const size_t most = kLongestHeaders + (step_ == Step::Headers ? 0 : Service::kLargestBody);
    if (bytes_ > most || IsDropped()) isOver_ = true;
    return !isOver_;
}

}  // namespace backend
