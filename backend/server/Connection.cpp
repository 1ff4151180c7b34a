#include "backend/server/Connection.h"

#include <algorithm>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <utility>

#include "backend/service/Service.h"

namespace backend {
namespace {

using std::chrono::steady_clock;

constexpr size_t kLongestHeaders = size_t{64} << 10;
constexpr size_t kMostWeight = size_t{512} << 20;
constexpr size_t kPlace = size_t{256} << 10;  // what a connection weighs by itself, with its thread
constexpr int kMostWorking = 4;               // a save takes many times its size while it is read
constexpr auto kMoment = std::chrono::milliseconds(250);

uint32_t AddressOf(int socket) {
    sockaddr_in peer{};
    socklen_t size = sizeof peer;
    getpeername(socket, reinterpret_cast<sockaddr*>(&peer), &size);
    return peer.sin_addr.s_addr;
}

}  // namespace

void Connection::All::Expect() {
    {
        const std::lock_guard lock(mutex_);
        ++expected_;
    }
    MakeRoom();
}

void Connection::All::Welcome() {
    const std::lock_guard lock(mutex_);
    --expected_;
}

void Connection::All::MakeRoom() {
    const std::lock_guard lock(mutex_);
    const auto held = [](const Connection* connection) { return connection->weight_ > 0; };
    const auto places = static_cast<size_t>(std::ranges::count_if(open_, held)) + expected_;
    for (size_t more = places; more > limits_.places && DropSlowest(steady_clock::now() - kMoment); --more) continue;
}

void Connection::All::End() {
    isOver_ = true;
    const std::lock_guard lock(mutex_);
    for (const Connection* connection : open_) {
        // Wakes the thread that waits for more.
        if (connection->step_ < Step::Waiting) shutdown(connection->socket_, SHUT_RD);
    }
}

void Connection::All::Weigh(Connection& connection, size_t weight) {
    Address& address = addresses_[connection.address_];
    address.weight += weight - connection.weight_;
    weight_ += weight - connection.weight_;
    connection.weight_ = weight;
    if (address.weight == 0 && address.working == 0) addresses_.erase(connection.address_);
}

/// Its thread finds out at the next byte, or at its turn.
void Connection::All::Drop(Connection& connection) {
    Weigh(connection, 0);
    shutdown(connection.socket_, SHUT_RDWR);
    if (connection.step_ == Step::Waiting) connection.turn_.release();
}

/// Of the address that holds most. Answers whether there was one.
bool Connection::All::DropSlowest(Time begunBefore) {
    const auto now = steady_clock::now();
    const auto rank = [&](const Connection* connection) {
        const std::chrono::duration<double> age = now - connection->begun_;
        const bool mayLeave =
            connection->weight_ > 0 && connection->step_ != Step::Working && connection->begun_ <= begunBefore;
        return mayLeave ? std::pair(addresses_.at(connection->address_).weight,
                                    age.count() / static_cast<double>(1000 + connection->bytes_))
                        : std::pair(size_t{0}, 0.0);
    };
    const auto slowest = std::ranges::max_element(open_, {}, rank);
    if (slowest == open_.end() || rank(*slowest).first == 0) return false;
    Drop(**slowest);
    return true;
}

/// To those first whose address has fewest. One turn is always left to others.
void Connection::All::GiveTurns() {
    while (working_ < kMostWorking) {
        const auto rank = [&](const Connection* connection) {
            const bool isWaiting = connection->step_ == Step::Waiting && connection->weight_ > 0;
            const int own = isWaiting ? addresses_.at(connection->address_).working : kMostWorking;
            return std::pair(own, connection->end_.load());
        };
        const auto next = std::ranges::min_element(open_, {}, rank);
        if (next == open_.end() || rank(*next).first >= kMostWorking - 1) return;
        (*next)->step_ = Step::Working;
        ++addresses_.at((*next)->address_).working;
        ++working_;
        (*next)->turn_.release();
    }
}

Connection::Connection(All& all, int socket) : all_(all), socket_(socket), address_(AddressOf(socket)) {
    Begin(Step::Headers, all_.limits_.headers);
    const std::lock_guard lock(all_.mutex_);
    all_.open_.insert(this);
    all_.Weigh(*this, kPlace);
}

Connection::~Connection() {
    const std::lock_guard lock(all_.mutex_);
    EndWork();
    all_.Weigh(*this, 0);
    all_.open_.erase(this);
}

void Connection::Begin(Step step, std::chrono::milliseconds patience) {
    step_ = step;
    end_ = steady_clock::now() + patience;
}

void Connection::BeginBody() { Begin(Step::Body, all_.limits_.body); }

bool Connection::BeginWork() {
    {
        const std::lock_guard lock(all_.mutex_);
        if (weight_ == 0) return false;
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
    --all_.addresses_.at(address_).working;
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
    if (weight_ > 0) all_.Weigh(*this, weight_ + bytes);
    while (all_.weight_ > kMostWeight && all_.DropSlowest(steady_clock::now())) continue;
}

bool Connection::MayWrite() const { return steady_clock::now() < end_.load(); }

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
    Hold(bytes);
    const size_t most = kLongestHeaders + (step_ == Step::Headers ? 0 : Service::kLargestBody);
    if (bytes_ > most || weight_ == 0) isOver_ = true;
    return !isOver_;
}

}  // namespace backend
