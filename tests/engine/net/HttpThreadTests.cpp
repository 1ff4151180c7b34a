#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/base/Thread.h"
#include "engine/net/Http.h"

namespace engine {
namespace {

/// Takes one call, answers it with a text, or keeps silent without one.
class OneCall {
public:
    explicit OneCall(std::string answer) : answer_(std::move(answer)) {
        sockaddr_in place{};
        place.sin_family = AF_INET;
        place.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof place;
        EXPECT_EQ(bind(socket_, reinterpret_cast<sockaddr*>(&place), size), 0);
        EXPECT_EQ(listen(socket_, 1), 0);
        getsockname(socket_, reinterpret_cast<sockaddr*>(&place), &size);
        server.address = "http://127.0.0.1:" + std::to_string(ntohs(place.sin_port));
        thread_ = std::make_unique<Thread>("Server", [this](const std::stop_token&) { Serve(); });
    }
    ~OneCall() {
        shutdown(socket_, SHUT_RDWR);  // the call may never come
        thread_.reset();
        close(socket_);
    }
    /// After the answer.
    const std::string& Heard() {
        thread_.reset();
        return heard_;
    }

    Http::Server server;

private:
    void Serve() {
        const int call = accept(socket_, nullptr, nullptr);
        char bytes[4096];
        while (heard_.find("body") == std::string::npos) {
            const ssize_t count = read(call, bytes, sizeof bytes);
            if (count <= 0) break;
            heard_.append(bytes, static_cast<size_t>(count));
        }
        if (answer_.empty()) {
            while (read(call, bytes, sizeof bytes) > 0) {
            }
        } else {
            EXPECT_EQ(write(call, answer_.data(), answer_.size()), std::ssize(answer_));
        }
        close(call);
    }

    std::string answer_, heard_;
    const int socket_ = socket(AF_INET, SOCK_STREAM, 0);
    std::unique_ptr<Thread> thread_;
};

TEST(HttpThreadTests, TextsGoThereAndBack) {
    setenv("http_proxy", "http://127.0.0.1:1", 1);  // it could read them: they go past it
    OneCall call("HTTP/1.1 401 No\r\nContent-Length: 3\r\n\r\nbad");
    const Http::Reply reply = Http::Call(call.server, {.path = "/a/b", .authorization = "Bearer x", .body = "{body}"});
    EXPECT_EQ(reply.status, 401);
    EXPECT_EQ(reply.body, "bad");
    EXPECT_TRUE(call.Heard().starts_with("PUT /a/b HTTP/1.1\r\n")) << call.Heard();
    EXPECT_NE(call.Heard().find("\r\nAuthorization: Bearer x\r\n"), std::string::npos);
    EXPECT_TRUE(call.Heard().ends_with("\r\n\r\n{body}"));
}

TEST(HttpThreadTests, NobodyWaitsForASilentServerLongerThanHeWants) {
    OneCall call("");
    const Http::Reply reply = Http::Call(call.server, {.path = "/", .body = "body", .longestSeconds = 0.1});
    EXPECT_EQ(reply.status, 0);
    EXPECT_NE(reply.body, "");

    OneCall other("");
    std::stop_source stop;
    Thread stopper("Stop", [&stop](const std::stop_token&) { stop.request_stop(); });
    EXPECT_EQ(Http::Call(other.server, {.path = "/", .body = "body"}, stop.get_token()).status, 0);
}

TEST(HttpThreadTests, NothingIsSentWhereOthersCouldReadIt) {
    EXPECT_TRUE(Http::IsSafe({"https://example.org:8443", ""}));
    EXPECT_TRUE(Http::IsSafe({"http://localhost:80", ""}));
    EXPECT_TRUE(Http::IsSafe({"http://[::1]:80", ""}));
    for (const char* address : {"", "example.org", "http://example.org", "http://localhost@example.org",
                                "ftp://localhost", "http://127.0.0.1.example.org", "https://example.org/x"}) {
        EXPECT_FALSE(Http::IsSafe({address, ""})) << address;
        EXPECT_EQ(Http::Call({address, ""}, {.path = "/"}).status, 0);
    }
}

}  // namespace
}  // namespace engine
