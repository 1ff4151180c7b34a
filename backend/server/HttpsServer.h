#pragma once
#include <condition_variable>
#include <map>
#include <memory>
#include <mutex>

#include "backend/server/Connection.h"
#include "backend/server/ServerKey.h"
#include "game/uplink/Backend.h"

namespace httplib {
class SSLServer;
}

namespace backend {

/// A save takes many times its size while it is read: only so many are at once, and no address has all turns.
class Turns {
public:
    void Begin(const std::string& address);  // waits
    void End(const std::string& address);

private:
    static constexpr int kMost = 4;

    std::mutex mutex_;
    std::condition_variable changed_;
    int all_ = 0;
    std::map<std::string, int> own_;
};

/// Hands what comes over HTTPS on to a backend: the same texts, with the credentials in a header of their own.
class HttpsServer {
public:
    HttpsServer(const ServerKey& key, game::Backend backend, Connection::Patience patience = {});
    ~HttpsServer();

    /// Answers the port, for 0 any that is free. Throws when it is taken.
    int Open(int port);
    /// Serves until it is stopped, from any thread. Requests that are there by then are answered.
    void Serve();
    void Stop();  // does nothing before it serves

private:
    static constexpr int kMostConnections = 1100;  // at a time

    const game::Backend backend_;
    Connection::All connections_;
    Turns answers_;
    std::unique_ptr<httplib::SSLServer> server_;
    int socket_ = -1;  // the server's own
};

}  // namespace backend
