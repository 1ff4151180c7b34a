#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <httplib.h>
#include <netinet/in.h>
#include <sched.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/storage/Files.h"
#include "tests/backend/server/RunningServer.h"

namespace backend {
namespace {

class HttpsServerThreadTests : public testing::Test {
protected:
    static game::BackendReply SayHere(const game::BackendRequest&) { return {game::BackendReply::kOk, "here"}; }
    static std::unique_ptr<httplib::SSLClient> Connect(const RunningServer& server) { return Connect(server.Port()); }
    static std::unique_ptr<httplib::SSLClient> Connect(int port) {
        auto client = std::make_unique<httplib::SSLClient>("127.0.0.1", port);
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
    RunningServer server(folder, SayHere, {.places = 20});
    std::vector<int> silent;
    for (int i = 0; i < 100; ++i) silent.push_back(ConnectSilently(server));
    const auto answer = Connect(server)->Get("/");
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer->body, "here");

    server.Stop();
    char byte;
    EXPECT_EQ(read(silent.back(), &byte, 1), 0) << "a server that ends waits for nobody long";
    for (const int connection : silent) close(connection);
}

TEST_F(HttpsServerThreadTests, NoAddressHasAllTurnsAndWhoHasLeftGetsNone) {
    engine::ResetEvent go{engine::ResetEvent::Kind::Manual};
    std::atomic<int> heavy = 0;
    const RunningServer server(folder, [&](const game::BackendRequest& request) {
        if (request.path == "/heavy") ++heavy, go.Wait();
        return SayHere(request);
    });
    {
        std::vector<std::jthread> calls;
        for (int i = 0; i < 8; ++i) {
            calls.emplace_back([&] {
                const auto client = Connect(server);
                client->set_interface("127.0.0.2");
                client->set_read_timeout(1);
                EXPECT_FALSE(client->Get("/heavy"));
            });
        }
        while (heavy < 3) usleep(1000);
        EXPECT_TRUE(Connect(server)->Get("/"));
    }
    go.Set();
    EXPECT_TRUE(Connect(server)->Get("/"));
    EXPECT_EQ(heavy, 3);
}

TEST_F(HttpsServerThreadTests, AddressesTakeTurnsHoweverManyCallsEachHas) {
    engine::ResetEvent go{engine::ResetEvent::Kind::Manual};
    std::atomic<int> held = 0, ofMany = 0;
    const RunningServer server(folder, [&](const game::BackendRequest& request) {
        if (request.path == "/held") ++held, go.Wait();
        if (request.path == "/many") usleep(500'000), ++ofMany;
        return SayHere(request);
    });
    std::vector<std::jthread> calls;
    const auto call = [&](const char* address, const char* path, int count) {
        for (int i = 0; i < count; ++i) {
            calls.emplace_back([&server, address, path] {
                const auto client = Connect(server);
                client->set_interface(address);
                EXPECT_TRUE(client->Get(path));
            });
        }
    };
    call("127.0.0.2", "/held", 3);
    while (held < 3) usleep(1000);
    constexpr int kMany = 3;
    call("127.0.0.3", "/many", kMany);
    while (ofMany == 0) usleep(1000);
    EXPECT_TRUE(Connect(server)->Get("/"));
    EXPECT_LT(ofMany, kMany);
    go.Set();
}

TEST_F(HttpsServerThreadTests, AConnectionIsForOneRequestAndOneAnswer) {
    std::vector<std::string> paths;
    RunningServer server(folder, [&paths](const game::BackendRequest& request) {
        paths.emplace_back(request.path);
        return SayHere(request);
    });
    const auto client = Connect(server);
    client->set_keep_alive(true);
    httplib::Request request;
    request.method = "GET";
    request.path = "/first";
    request.body = "GET /second HTTP/1.1\r\nHost: a\r\n\r\n";
    EXPECT_TRUE(client->send(request));
    const auto parts = Connect(server)->Get("/", {{"Range", "bytes=0-,0-,0-"}});
    EXPECT_EQ(parts->status, 416);
    server.Stop();
    EXPECT_EQ(paths, std::vector<std::string>{"/first"});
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

TEST_F(HttpsServerThreadTests, WhoIsStillAskingMayFinishBeforeTheEnd) {
    RunningServer server(folder, SayHere);
    engine::ResetEvent asking{engine::ResetEvent::Kind::Manual};
    const std::jthread end([&] { asking.Wait(), server.Stop(); });
    const auto send = [&asking](size_t, size_t, httplib::DataSink& sink) {
        asking.Set();
        return usleep(200'000), sink.write("a", 1);
    };
    EXPECT_TRUE(Connect(server)->Put("/", 2, send, "text/plain"));
}

TEST_F(HttpsServerThreadTests, FewThreadsServeAsWellWhenTwoServersShareThem) {
    if (getuid() != 0 && std::system("unshare --user true") != 0) GTEST_SKIP() << "nobody else may limit threads here";
    const ServerKey key(folder / "server.pem");
    const auto serveWithFewThreads = [&] {
        // Nobody else's threads count then, and root would have no limit.
        if ((getuid() == 0 ? setuid(50'000 + getpid() % 10'000) : unshare(CLONE_NEWUSER)) != 0) _exit(2);
        const rlimit threads{40, 40};
        setrlimit(RLIMIT_NPROC, &threads);
        alarm(100);  // else it would wait for ever
        HttpsServer first(key, SayHere), second(key, SayHere);
        const int ports[] = {first.Open(0), second.Open(0)};
        const std::jthread one([&] { first.Serve(); }), other([&] { second.Serve(); });
        _exit(Connect(ports[0])->Get("/") && Connect(ports[1])->Get("/") ? 0 : 1);
    };
    EXPECT_EXIT(serveWithFewThreads(), testing::ExitedWithCode(0), "");
}

TEST_F(HttpsServerThreadTests, WhatWouldKeepTheLibraryBusyIsRefused) {
    const RunningServer server(folder, SayHere);
    const std::string form = "multipart/form-data; boundary=b";
    EXPECT_EQ(Connect(server)->Put("/", "--b\r\n" + std::string(1000, 'a'), form)->status, 415);
    EXPECT_EQ(Connect(server)->Get('/' + std::string(8000, 'a'))->status, 414);
}

TEST_F(HttpsServerThreadTests, HeadersWeighWhatTheyTakeAndCutOffNobodyBehindAProxy) {
    Connection::All all({});
    std::vector<std::unique_ptr<Connection>> open(1000);  // from one address
    const auto countCutOff = [&] { return std::ranges::count_if(open, [](auto& each) { return !each->HasRead(0); }); };
    for (auto& player : open) {
        player = std::make_unique<Connection>(all, -1);
        player->HasRead(17'000);  // with the headers comes the first of the body
        player->BeginBody(10);
        player->HasRead(200'000);
    }
    EXPECT_EQ(countCutOff(), 0);
    for (auto& each : open) each = std::make_unique<Connection>(all, -1);
    for (auto& each : open) each->HasRead(60'000);
    EXPECT_GT(countCutOff(), 500) << "short ones would take more than a gigabyte";
}

TEST_F(HttpsServerThreadTests, WhoSendsAByteNowAndThenIsCutOff) {
    using std::chrono::milliseconds;
    const RunningServer server(folder, SayHere, {.body = milliseconds(300), .places = 50});
    EXPECT_TRUE(SendSlowly(server, 1));
    EXPECT_FALSE(SendSlowly(server, 50));

    const RunningServer other(folder, SayHere, {.headers = milliseconds(0), .places = 50});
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
    HttpsServer second(ServerKey(folder / "server.pem"), SayHere, {.places = 50});
    EXPECT_THROW(second.Open(server.Port()), std::runtime_error);
    EXPECT_TRUE(Connect(server)->Get("/"));
}

}  // namespace
}  // namespace backend
