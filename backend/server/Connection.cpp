#include "backend/server/Connection.h"

#include <poll.h>
#include <sys/socket.h>
#include <utility>

#include "backend/service/Service.h"

namespace backend {
namespace {

constexpr size_t kLongestHeaders = size_t{64} << 10;
/// When all requests together hold more, only those that hold little themselves go on.
constexpr size_t kMuch = size_t{256} << 20, kLittle = size_t{256} << 10;

}  // namespace

void Connection::All::End() {
    isOver_ = true;
    const std::lock_guard lock(mutex_);
    for (const Connection* connection : open_) {
        // Wakes the thread that waits for more.
        if (connection->step_ != Step::Answer) shutdown(connection->socket_, SHUT_RD);
    }
}

Connection::Connection(All& all, int socket) : all_(all), socket_(socket) {
    BeginRequest();
    const std::lock_guard lock(all_.mutex_);
    all_.open_.insert(this);
}

Connection::~Connection() {
    all_.bytes_ -= bytes_;
    const std::lock_guard lock(all_.mutex_);
    all_.open_.erase(this);
}

void Connection::Begin(Step step, std::chrono::milliseconds patience) {
    step_ = step;
    end_ = std::chrono::steady_clock::now() + patience;
}

void Connection::BeginRequest() {
    all_.bytes_ -= std::exchange(bytes_, 0);
    Begin(Step::Headers, all_.patience_.headers);
}
void Connection::BeginBody() { Begin(Step::Body, all_.patience_.body); }
void Connection::BeginAnswer() { Begin(Step::Answer, all_.patience_.answer); }

bool Connection::MayWrite() const { return std::chrono::steady_clock::now() < end_; }

bool Connection::HasLeft() const {
    pollfd socket{.fd = socket_, .events = POLLRDHUP, .revents = 0};
    return poll(&socket, 1, 0) > 0;
}

bool Connection::MayRead() {
    if (step_ == Step::Answer) BeginRequest();
    if (all_.isOver_ || !MayWrite()) isOver_ = true;
    return !isOver_;
}

bool Connection::HasRead(size_t bytes) {
    bytes_ += bytes;
    const size_t together = all_.bytes_ += bytes;
    const size_t most = kLongestHeaders + (step_ == Step::Headers ? 0 : Service::kLargestBody);
    if (bytes_ > most || (together > kMuch && bytes_ > kLittle)) isOver_ = true;
    return !isOver_;
}

}  // namespace backend
