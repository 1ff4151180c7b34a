#include "engine/net/CommandServer.h"

#include <httplib.h>

#include "engine/base/Workers.h"

namespace engine {
namespace {

constexpr size_t kLargestCommand = 1 << 26;
constexpr int kMostConnections = 256;

/// The status with which a call is refused, or 0. A page of another origin has its own in "Origin", and one that lets a
/// name of its own lead here has that in "Host".
int RefusalOf(const httplib::Request& request, int port, const std::string& token) {
    const std::string host = request.get_header_value("Host"), origin = request.get_header_value("Origin");
    const auto isOurs = [port](std::string_view place) {
        const std::string end = ":" + std::to_string(port);
        return place == "127.0.0.1" + end || place == "localhost" + end;
    };
    if (!isOurs(host) || (!origin.empty() && origin != "http://" + host)) return 403;
    // The library would unpack or read them without end.
    if (request.has_header("Content-Encoding") || request.has_header("Transfer-Encoding")) return 415;
    if (request.is_multipart_form_data()) return 415;
    if (request.method != "GET" && !request.has_header("Content-Length")) return 411;
    const std::string shown =
        request.method == "GET" ? request.get_param_value("token") : request.get_header_value("X-Token");
    return shown == token ? 0 : 401;
}

}  // namespace

CommandServer CommandServer::Open(const std::string& token, std::string page, Command command) {
    const auto server = std::make_shared<httplib::Server>();
    const int port = server->bind_to_any_port("127.0.0.1");
    if (port <= 0) throw std::runtime_error("No port is free for the console");
    server->set_payload_max_length(kLargestCommand);
    // Other users of the machine reach the port, too: whoever keeps silent keeps a thread, and not for long.
    server->new_task_queue = [] { return new httplib::ThreadPool(kMostConnections); };
    server->set_read_timeout(1);
    server->set_keep_alive_timeout(1);
    server->set_tcp_nodelay(true);
    server->set_pre_routing_handler([port, token](const httplib::Request& request, httplib::Response& response) {
        const int refusal = RefusalOf(request, port, token);
        if (refusal == 0) return httplib::Server::HandlerResponse::Unhandled;
        response.status = refusal;
        response.set_header("Connection", "close");
        return httplib::Server::HandlerResponse::Handled;
    });
    server->Get("/", [page = std::move(page)](const httplib::Request&, httplib::Response& response) {
        response.set_header("Referrer-Policy", "no-referrer");
        response.set_content(page, "text/html; charset=utf-8");
    });
    Workers::Start("console", [server, command = std::move(command)](const std::stop_token& stop) {
        // Piece by piece: read as a whole, what comes as a form may have no more than 8 KB.
        server->Post("/command",
                     [&](const httplib::Request&, httplib::Response& response, const httplib::ContentReader& read) {
                         std::string line;
                         const bool isWhole = read([&line](const char* bytes, size_t count) {
                             line.append(bytes, count);
                             return true;
                         });
                         if (isWhole) response.set_content(command(line, stop), "text/plain; charset=utf-8");
                     });
        const std::stop_callback end(stop, [&server] { server->stop(); });
        if (!stop.stop_requested()) server->listen_after_bind();
    });
    return {port, "http://127.0.0.1:" + std::to_string(port) + "/?token=" + token};
}

}  // namespace engine
