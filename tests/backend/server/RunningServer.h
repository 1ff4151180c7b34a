/*
 * Lets an HttpsServer serve on a background thread. Start() builds the server, opens its port and
 * sets the thread going, and Stop(), which the destructor calls too, ends the serving.
 */
#pragma once
#include <optional>

#include "backend/server/HttpsServer.h"
#include "engine/base/Thread.h"

namespace backend {

/// A server on a thread of its own, under the same address for as long as the object lives.
class RunningServer {
public:
    RunningServer(const std::filesystem::path& folder, game::Backend backend,
                  Connection::Limits limits = {.places = 50})
        : key_(folder / "server.pem"), backend_(std::move(backend)), limits_(limits) {
        Start();
    }
    ~RunningServer() { Stop(); }

    int Port() const { return port_; }
    std::string Address() const { return "https://127.0.0.1:" + std::to_string(port_) + '#' + key_.Pin(); }
    void Start() {
        server_ = std::make_unique<HttpsServer>(key_, backend_, limits_);
        // The first start passes 0 and keeps the port it gets, so a later Start() asks for that
        // one again.
        port_ = server_->Open(port_);
        thread_.emplace("Server", [this](const std::stop_token&) { server_->Serve(); });
    }
    void Stop() {
        // The thread calls through server_, so it has to end before the server is destroyed.
        if (thread_) server_->Stop();
        thread_.reset();
        server_.reset();
    }

private:
    const ServerKey key_;
    const game::Backend backend_;
    const Connection::Limits limits_;
    int port_ = 0;
    std::unique_ptr<HttpsServer> server_;
    std::optional<engine::Thread> thread_;
};

}  // namespace backend
