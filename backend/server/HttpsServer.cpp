#include "backend/server/HttpsServer.h"

#include <httplib.h>

#include "backend/service/Service.h"

namespace backend {
namespace {

/// What the library would read without end, or unpack without looking how much comes out.
int RefusalOf(const httplib::Request& request) {
    if (request.has_header("Content-Encoding") || request.has_header("Transfer-Encoding")) return 415;
    if (request.method != "GET" && !request.has_header("Content-Length")) return 411;
    return 0;
}

/// A save takes many times its size while it is read: only so many are at once.
class Turn {
public:
    explicit Turn(std::counting_semaphore<>& turns) : turns_(turns) { turns_.acquire(); }
    ~Turn() { turns_.release(); }
    Turn(const Turn&) = delete;
    Turn& operator=(const Turn&) = delete;

private:
    std::counting_semaphore<>& turns_;
};

/// Of the connection that this thread serves. The library bounds each step alone: who sends a byte now and then would
/// hold the thread for ever.
thread_local std::chrono::steady_clock::time_point patienceEnds;

long LookAtTheTime(BIO* connection, int step, const char*, size_t, int, long, int result, size_t*) {
    if (step != BIO_CB_READ && step != BIO_CB_WRITE) return result;
    if (std::chrono::steady_clock::now() < patienceEnds) return result;
    BIO_clear_retry_flags(connection);
    return -1;
}

void OnHandshake(const SSL* client, int state, int) {
    BIO* const connection = SSL_get_rbio(client);
    if (state != SSL_CB_HANDSHAKE_START || BIO_get_callback_ex(connection)) return;
    const void* const patience = SSL_CTX_get_app_data(SSL_get_SSL_CTX(client));
    patienceEnds = std::chrono::steady_clock::now() + *static_cast<const std::chrono::milliseconds*>(patience);
    BIO_set_callback_ex(connection, LookAtTheTime);
}

std::string CredentialsOf(const httplib::Request& request) {
    constexpr std::string_view kScheme = "Bearer ";
    const std::string header = request.get_header_value("Authorization");
    return header.starts_with(kScheme) ? header.substr(kScheme.size()) : "";
}

}  // namespace

HttpsServer::HttpsServer(const ServerKey& key, game::Backend backend, std::chrono::milliseconds patience)
    : backend_(std::move(backend)),
      patience_(patience),
      server_(std::make_unique<httplib::SSLServer>(key.Certificate(), key.PrivateKey())) {
    if (!server_->is_valid()) throw std::runtime_error("The server cannot use its key");
    SSL_CTX_set_app_data(server_->ssl_context(), const_cast<std::chrono::milliseconds*>(&patience_));
    SSL_CTX_set_info_callback(server_->ssl_context(), OnHandshake);
    // Each one keeps a thread for as long as it sends.
    server_->new_task_queue = [] { return new httplib::ThreadPool(kMostConnections); };
    server_->set_tcp_nodelay(true);  // else each answer waits 45 ms
    server_->set_keep_alive_timeout(1);
    server_->set_payload_max_length(Service::kLargestBody);
    server_->set_pre_routing_handler([](const httplib::Request& request, httplib::Response& response) {
        response.status = RefusalOf(request);
        if (response.status == 0) return response.status = -1, httplib::Server::HandlerResponse::Unhandled;
        response.set_header("Connection", "close");
        return httplib::Server::HandlerResponse::Handled;
    });
    const auto handler = [this](const httplib::Request& request, httplib::Response& response) {
        const Turn turn(answers_);
        const game::BackendReply reply =
            backend_({.path = request.path, .credentials = CredentialsOf(request), .body = request.body, .stop = {}});
        response.status = reply.status;
        response.set_content(reply.body, "application/json");
        patienceEnds = std::chrono::steady_clock::now() + patience_;
    };
    server_->Get(".*", handler);
    server_->Put(".*", handler);
}

HttpsServer::~HttpsServer() = default;

int HttpsServer::Open(int port) {
    const int opened = port == 0                                ? server_->bind_to_any_port("0.0.0.0")
                       : server_->bind_to_port("0.0.0.0", port) ? port
                                                                : -1;
    if (opened <= 0) throw std::runtime_error("The port " + std::to_string(port) + " cannot be used");
    return opened;
}

void HttpsServer::Serve() { server_->listen_after_bind(); }
void HttpsServer::Stop() { server_->stop(); }

}  // namespace backend
