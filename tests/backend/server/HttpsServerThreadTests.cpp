#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <httplib.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/storage/Files.h"
#include "tests/backend/server/RunningServer.h"

namespace backend {
namespace {

class HttpsServerThreadTests : public testing::Test {
protected:
    static game::BackendReply SayHere(const game::BackendRequest&) { return {game::BackendReply::kOk, "here"}; }
    static std::unique_ptr<httplib::SSLClient> Connect(const RunningServer& server) {
        auto client = std::make_unique<httplib::SSLClient>("127.0.0.1", server.Port());
        client->enable_server_certificate_verification(false);
        client->set_read_timeout(10);
        return client;
    }
    /// Says nothing.
    static int ConnectSilently(const RunningServer& server) {
        sockaddr_in place{};
        place.sin_family = AF_INET;
        place.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        place.sin_port = htons(static_cast<uint16_t>(server.Port()));
        const int connection = socket(AF_INET, SOCK_STREAM, 0);
        const timeval patience{.tv_sec = 3, .tv_usec = 0};
        setsockopt(connection, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
        EXPECT_EQ(connect(connection, reinterpret_cast<sockaddr*>(&place), sizeof place), 0);
        return connection;
    }
    /// Whether it was answered.
    static bool SendSlowly(const RunningServer& server, size_t bytes) {
        const auto send = [](size_t, size_t, httplib::DataSink& sink) { return usleep(20'000), sink.write("a", 1); };
        const auto answer = Connect(server)->Put("/", bytes, send, "text/plain");
        return answer && answer->status == 200;
    }

    const std::filesystem::path folder = engine::Files::DataFolder();
};

TEST_F(HttpsServerThreadTests, SilentClientsKeepNobodyAway) {
    RunningServer server(folder, SayHere);
    std::vector<int> silent;
    for (int i = 0; i < 300; ++i) silent.push_back(ConnectSilently(server));
    const auto answer = Connect(server)->Get("/");
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer->body, "here");

    server.Stop();
    char byte;
    EXPECT_EQ(read(silent.back(), &byte, 1), 0) << "a server that ends waits for nobody";
    for (const int connection : silent) close(connection);
}

TEST_F(HttpsServerThreadTests, WhoHasAskedIsAnsweredBeforeTheEnd) {
    engine::ResetEvent asked{engine::ResetEvent::Kind::Manual};
    RunningServer server(folder, [&asked](const game::BackendRequest& request) {
        asked.Set();
        usleep(200'000);
        return SayHere(request);
    });
    const std::jthread end([&] { asked.Wait(), server.Stop(); });
    EXPECT_TRUE(Connect(server)->Get("/"));
}

TEST_F(HttpsServerThreadTests, WhoSendsAByteNowAndThenIsCutOff) {
    using std::chrono::milliseconds;
    const RunningServer server(folder, SayHere, {.body = milliseconds(300)});
    EXPECT_TRUE(SendSlowly(server, 1));
    EXPECT_FALSE(SendSlowly(server, 50));

    const RunningServer other(folder, SayHere, {.headers = milliseconds(0)});
    EXPECT_FALSE(Connect(other)->Get("/"));
}

TEST_F(HttpsServerThreadTests, NobodySendsWithoutEnd) {
    const RunningServer server(folder, SayHere);
    const std::string piece(100'000, 'a');
    size_t sent = 0;
    const auto send = [&](size_t, size_t, httplib::DataSink& sink) {
        const bool isTaken = sink.write(piece.data(), piece.size());
        if (isTaken) sent += piece.size();
        return isTaken;
    };
    Connect(server)->Put("/", 500 * piece.size(), send, "text/plain");
    EXPECT_LT(sent, 100 * piece.size());
}

TEST_F(HttpsServerThreadTests, APortIsForOneServer) {
    const RunningServer server(folder, SayHere);
    HttpsServer second(ServerKey(folder / "server.pem"), SayHere);
    EXPECT_THROW(second.Open(server.Port()), std::runtime_error);
    EXPECT_TRUE(Connect(server)->Get("/"));
}

}  // namespace
}  // namespace backend
