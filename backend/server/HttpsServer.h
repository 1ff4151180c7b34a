#pragma once
#include <memory>

#include "backend/server/Connection.h"
#include "backend/server/ServerKey.h"
#include "game/uplink/Backend.h"

namespace httplib {
class SSLServer;
class TaskQueue;
}  // namespace httplib

namespace backend {

/// Hands what comes over HTTPS on to a backend: the same texts, with the credentials in a header of their own.
class HttpsServer {
public:
    HttpsServer(const ServerKey& key, game::Backend backend, Connection::Limits limits = {});
    ~HttpsServer();

    /// Answers the port, for 0 any that is free. Throws when it is taken.
    int Open(int port);
    /// Serves until it is stopped, from any thread. Whoever is asking by then is answered. Throws when the system gives
    /// it no more connections.
    void Serve();
    void Stop();  // does nothing before it serves

private:
    const game::Backend backend_;
    Connection::All connections_;
    std::unique_ptr<httplib::TaskQueue> places_;  // until it serves
    std::unique_ptr<httplib::SSLServer> server_;
    int socket_ = -1;  // the server's own
};

}  // namespace backend
