#pragma once
#include <chrono>
#include <memory>
#include <semaphore>

#include "backend/server/ServerKey.h"
#include "game/uplink/Backend.h"

namespace httplib {
class SSLServer;
}

namespace backend {

/// Hands what comes over HTTPS on to a backend: the same texts, with the credentials in a header of their own. Who
/// takes longer than `patience` to send a request, or to take the answer, is cut off.
class HttpsServer {
public:
    HttpsServer(const ServerKey& key, game::Backend backend,
                std::chrono::milliseconds patience = std::chrono::minutes(1));
    ~HttpsServer();

    /// Answers the port, for 0 any that is free. Throws when it is taken.
    int Open(int port);
    /// Serves until it is stopped, from any thread.
    void Serve();
    void Stop();

private:
    static constexpr int kMostConnections = 64, kMostAnswers = 4;  // at a time

    const game::Backend backend_;
    const std::chrono::milliseconds patience_;
    std::counting_semaphore<> answers_{kMostAnswers};
    std::unique_ptr<httplib::SSLServer> server_;
};

}  // namespace backend
