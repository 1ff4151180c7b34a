#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/base/Workers.h"
#include "engine/net/CommandServer.h"

namespace engine {
namespace {

int Begin(int port, const std::string& text) {
    sockaddr_in place{};
    place.sin_family = AF_INET;
    place.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    place.sin_port = htons(static_cast<uint16_t>(port));
    const int call = socket(AF_INET, SOCK_STREAM, 0);
    const timeval patience{.tv_sec = 10, .tv_usec = 0};
    setsockopt(call, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
    EXPECT_EQ(connect(call, reinterpret_cast<sockaddr*>(&place), sizeof place), 0);
    EXPECT_EQ(write(call, text.data(), text.size()), std::ssize(text));
    return call;
}

/// Answers everything that comes back.
std::string Send(int port, const std::string& text) {
    const int call = Begin(port, text);
    std::string answer;
    char bytes[4096];
    for (ssize_t count; (count = read(call, bytes, sizeof bytes)) > 0;)
        answer.append(bytes, static_cast<size_t>(count));
    close(call);
    return answer;
}

/// A page that the developer visits can make his browser call any port, but not with this token, and not unseen.
TEST(CommandServer, AnswersOnlyWhoKnowsTheToken) {
    const CommandServer server =
        CommandServer::Open("T0", "<p>page</p>", [](const std::string& line, const auto&) { return "ran " + line; });
    const std::string here = "Host: 127.0.0.1:" + std::to_string(server.Port()) + "\r\n";
    const auto call = [&](const std::string& line, const std::string& headers) {
        return Send(server.Port(),
                    line + " HTTP/1.1\r\nConnection: close\r\nContent-Length: 3\r\n" + headers + "\r\nabc");
    };
    struct Case {
        std::string line, headers, expected;
    };
    const Case cases[] = {
        {"POST /command", here + "X-Token: T0\r\n", "200"},
        {"GET /?token=T0", here, "200"},
        {"POST /command", here, "401"},
        {"GET /", here, "401"},
        {"GET /?token=T1", here, "401"},
        {"POST /command?token=T0", here, "401"},
        {"POST /command", "Host: my.example\r\nX-Token: T0\r\n", "403"},
        {"POST /command", here + "X-Token: T0\r\nOrigin: http://my.example\r\n", "403"},
        {"POST /command", here + "X-Token: T0\r\nContent-Encoding: gzip\r\n", "415"},
        {"POST /command", here + "X-Token: T0\r\nContent-Type: multipart/form-data; boundary=x\r\n", "415"},
    };
    for (const auto& [line, headers, expected] : cases)
        EXPECT_EQ(call(line, headers).substr(9, 3), expected) << line << "\n" << headers;
    EXPECT_TRUE(call(cases[0].line, cases[0].headers).ends_with("\r\n\r\nran abc"));

    std::vector<int> halves;
    for (int i = 0; i < 40; ++i) halves.push_back(Begin(server.Port(), "POST /command HTTP/1.1\r\n"));
    EXPECT_TRUE(call(cases[0].line, cases[0].headers).ends_with("ran abc")) << "others wait for the rest of theirs";
    for (const int half : halves) close(half);

    const std::string save(100'000, 'x');  // as programs send it that think of forms
    const std::string answer = Send(server.Port(), "POST /command HTTP/1.1\r\nConnection: close\r\n" + here +
                                                       "X-Token: T0\r\nContent-Type: application/x-www-form-urlencoded"
                                                       "\r\nContent-Length: 100000\r\n\r\n" +
                                                       save);
    EXPECT_TRUE(answer.ends_with("ran " + save)) << answer.substr(0, 100);
    EXPECT_TRUE(Workers::End(std::chrono::seconds(10)));
}

}  // namespace
}  // namespace engine
