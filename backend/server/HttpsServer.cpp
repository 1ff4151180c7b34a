#include "backend/server/HttpsServer.h"

#include <httplib.h>
#include <pthread.h>
#include <queue>
#include <sys/mman.h>

#include "backend/service/Service.h"
#include "engine/base/Log.h"

namespace backend {
namespace {

/// What the library would read without end, or unpack without looking how much comes out.
int RefusalOf(const httplib::Request& request) {
    if (request.has_header("Content-Encoding") || request.has_header("Transfer-Encoding")) return 415;
    if (request.method != "GET" && !request.has_header("Content-Length")) return 411;
    if (request.is_multipart_form_data()) return 415;  // one line of it can take a minute
    if (request.target.size() > 100) return 414;       // the library compares it in steps that nest, and stay so
    if (request.has_header("Range")) return 416;       // each of thousands of parts could be the whole answer
    return 0;
}

/// Gives back what the thread has used of its stack. The library needs megabytes of it to read one long line.
void ReleaseStack() {
    pthread_attr_t thread{};
    if (pthread_getattr_np(pthread_self(), &thread) != 0) return;
    void* lowest = nullptr;
    size_t size = 0;
    pthread_attr_getstack(&thread, &lowest, &size);
    pthread_attr_destroy(&thread);
    constexpr ptrdiff_t kInUse = 128 << 10;  // at most, here
    const ptrdiff_t below = static_cast<char*>(__builtin_frame_address(0)) - static_cast<char*>(lowest) - kInUse;
    if (below > 0) madvise(lowest, static_cast<size_t>(below), MADV_DONTNEED);
}

/// A thread for each connection, or for fewer where the system does not allow so many: the library's own would wait for
/// ever for one that it lacks.
class Places final : public httplib::TaskQueue {
public:
    explicit Places(Connection::All& all) : all_(all) {
        constexpr size_t kFewest = 8;
        for (size_t wanted = all.Places(); threads_.size() < wanted;) {
            try {
                threads_.emplace_back([this] { Work(); });
            } catch (const std::exception&) {
                wanted = threads_.size() / 2;  // others need threads as well, and memory
                EndThreads();
                if (wanted < kFewest) throw std::runtime_error("The system allows the server too few threads");
            }
        }
        if (threads_.size() == all.Places()) return;
        all.LimitPlaces(threads_.size());
        engine::Log::Warning("The system allows threads for " + std::to_string(threads_.size()) + " callers at once");
    }
    ~Places() override { EndThreads(); }

    void enqueue(std::function<void()> serve) override {
        all_.Expect();
        Add(std::move(serve));
    }
    void on_idle() override { all_.MakeRoom(); }
    void shutdown() override { all_.End(), EndThreads(); }

private:
    void Add(std::function<void()> serve) {
        const std::lock_guard lock(mutex_);
        waiting_.push(std::move(serve));
        hasMore_.notify_one();
    }
    std::function<void()> Next() {
        std::unique_lock lock(mutex_);
        hasMore_.wait(lock, [this] { return !waiting_.empty(); });
        std::function<void()> next = std::move(waiting_.front());
        waiting_.pop();
        return next;
    }
    void Work() {
        while (const std::function<void()> serve = Next()) {
            all_.Welcome();
            serve();
            ReleaseStack();
        }
    }
    /// Once all who wait are served.
    void EndThreads() {
        for (size_t i = 0; i < threads_.size(); ++i) Add({});
        threads_.clear();
    }

    Connection::All& all_;
    std::mutex mutex_;
    std::condition_variable hasMore_;
    std::queue<std::function<void()>> waiting_;  // guarded by the mutex; an empty one ends its thread
    std::vector<std::jthread> threads_;
};

Connection& ConnectionOf(BIO* stream) { return *reinterpret_cast<Connection*>(BIO_get_callback_arg(stream)); }
Connection& ConnectionOf(const httplib::Request& request) { return ConnectionOf(SSL_get_rbio(request.ssl)); }

/// Called before and after each step of the stream. -1 ends it.
long OnStream(BIO* stream, int step, const char*, size_t, int, long, int result, size_t* bytes) {
    Connection& connection = ConnectionOf(stream);
    const auto unless = [&](bool mayGoOn) {
        if (!mayGoOn) BIO_clear_retry_flags(stream);
        return mayGoOn ? result : -1;
    };
    switch (step) {
        case BIO_CB_READ:
            return unless(connection.MayRead());
        case BIO_CB_WRITE:
            return unless(connection.MayWrite());
        case BIO_CB_READ | BIO_CB_RETURN:
            return result > 0 ? unless(connection.HasRead(*bytes)) : result;
        case BIO_CB_FREE:
            delete &connection;
    }
    return result;
}

void OnHandshake(const SSL* client, int state, int) {
    BIO* const stream = SSL_get_rbio(client);
    if (state != SSL_CB_HANDSHAKE_START || BIO_get_callback_ex(stream)) return;
    auto& all = *static_cast<Connection::All*>(SSL_CTX_get_app_data(SSL_get_SSL_CTX(client)));
    BIO_set_callback_arg(stream, reinterpret_cast<char*>(new Connection(all, SSL_get_fd(client))));
    BIO_set_callback_ex(stream, OnStream);
}

std::string CredentialsOf(const httplib::Request& request) {
    constexpr std::string_view kScheme = "Bearer ";
    const std::string header = request.get_header_value("Authorization");
    return header.starts_with(kScheme) ? header.substr(kScheme.size()) : "";
}

}  // namespace

HttpsServer::HttpsServer(const ServerKey& key, game::Backend backend, Connection::Limits limits)
    : backend_(std::move(backend)),
      connections_(limits),
      places_(std::make_unique<Places>(connections_)),
      server_(std::make_unique<httplib::SSLServer>(key.Certificate(), key.PrivateKey())) {
    if (!server_->is_valid()) throw std::runtime_error("The server cannot use its key");
    SSL_CTX_set_app_data(server_->ssl_context(), &connections_);
    SSL_CTX_set1_groups_list(server_->ssl_context(), "X25519:P-256");  // others cost several times as much
    SSL_CTX_set_info_callback(server_->ssl_context(), OnHandshake);
    server_->new_task_queue = [this] { return places_.release(); };
    server_->set_idle_interval(0, 100'000);
    server_->set_socket_options([this](socket_t socket) {  // by itself the library shares its port with others
        const int yes = 1;
        setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
        socket_ = socket;
    });
    server_->set_tcp_nodelay(true);        // else each answer waits 45 ms
    server_->set_keep_alive_max_count(1);  // what a refused or unread body leaves behind would be the next request
    server_->set_payload_max_length(Service::kLargestBody);
    server_->set_pre_routing_handler([](const httplib::Request& request, httplib::Response& response) {
        ConnectionOf(request).BeginBody(request.headers.size());
        response.status = RefusalOf(request);
        if (response.status == 0) return response.status = -1, httplib::Server::HandlerResponse::Unhandled;
        response.set_header("Connection", "close");
        return httplib::Server::HandlerResponse::Handled;
    });
    server_->set_post_routing_handler([](const httplib::Request& request, const httplib::Response& response) {
        if (request.ssl) ConnectionOf(request).BeginAnswer(response.body.size());  // else there was no whole request
    });
    const auto handler = [this](const httplib::Request& request, httplib::Response& response) {
        if (!ConnectionOf(request).BeginWork()) return;  // by now his game may have sent a later save
        const game::BackendReply reply =
            backend_({.path = request.path, .credentials = CredentialsOf(request), .body = request.body, .stop = {}});
        response.status = reply.status;
        // JSON would be packed, as slowly as the caller likes.
        response.set_content(reply.body, "application/octet-stream");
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
    listen(socket_, SOMAXCONN);  // the library lets five wait; others would try again after a second
    return opened;
}

void HttpsServer::Serve() {
    if (!server_->listen_after_bind()) throw std::runtime_error("The server can take no more connections");
}
void HttpsServer::Stop() {
    connections_.End();  // the library would finish none that has only begun
    server_->stop();
}

}  // namespace backend
