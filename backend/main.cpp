#include <cstdio>
#include <malloc.h>
#include <pthread.h>
#include <string>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

#include "backend/server/HttpsServer.h"
#include "backend/service/Service.h"
#include "engine/EndSignals.h"
#include "engine/Options.h"
#include "engine/base/Log.h"
#include "engine/storage/Files.h"
#include "engine/storage/Folders.h"
#include "engine/storage/Resources.h"
#include "engine/time/Clock.h"

namespace {

constexpr const char* kHelp = R"(Keeps the saves of Wainwright for all machines of its players.

--port N      where games find it, 8443 unless told otherwise
--data DIR    keeps the saves and its key there, in place of the folder that it was started in
--country CC  where its players are, in two letters
)";

struct Wishes {
    int port = 8443;
    std::string data = ".", country = "DE";
};

int ToPort(const std::string& text) {
    try {
        return engine::Options::ToNumber(text, 0, 65535);
    } catch (const std::invalid_argument& needed) {
        throw std::invalid_argument("--port needs " + std::string(needed.what()) + ", not \"" + text + '"');
    }
}

/// None when help is wanted.
std::optional<Wishes> Read(std::span<char*> arguments) {
    Wishes wishes;
    for (size_t i = 0; i < arguments.size(); i += 2) {
        const std::string_view name = arguments[i];
        if (name == "--help") return {};
        if (i + 1 == arguments.size() || !*arguments[i + 1])  // an empty one is a variable of the shell that is not set
            throw std::invalid_argument(std::string(name) + " needs a value; see --help");
        const char* const value = arguments[i + 1];
        if (name == "--port") {
            wishes.port = ToPort(value);
        } else if (name == "--data") {
            wishes.data = value;
        } else if (name == "--country") {
            wishes.country = value;
        } else {
            throw std::invalid_argument("There is no option " + std::string(name) + "; see --help");
        }
    }
    return wishes;
}

std::string HostName() {
    char name[256] = "";
    gethostname(name, sizeof name - 1);
    return name;
}

/// Whoever starts the program may allow it too little for a thousand connections.
void RaiseLimits() {
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    files.rlim_cur = files.rlim_max;
    setrlimit(RLIMIT_NOFILE, &files);

    constexpr size_t kStack = size_t{8} << 20;  // the library reads a long line in steps that nest
    pthread_attr_t threads{};
    pthread_attr_init(&threads);
    pthread_attr_setstacksize(&threads, kStack);
    pthread_setattr_default_np(&threads);
    pthread_attr_destroy(&threads);
}

void Serve(const Wishes& wishes) {
    std::filesystem::create_directories(wishes.data);
    engine::Files::SetDataFolder(wishes.data);
    engine::Folders::LockData();
    engine::Resources::SetFolder(engine::Folders::FindAssets());

    const auto keyFile = engine::Files::DataFolder() / "server.pem", saves = engine::Files::DataFolder() / "backend.db";
    if (std::filesystem::is_regular_file(saves) && !std::filesystem::exists(keyFile))
        engine::Log::Warning("A new " + keyFile.string() + " is made; games that knew this server take it for another");
    const backend::ServerKey key(keyFile);
    backend::Service service({.file = saves,
                              .now = [] { return engine::Clock::Main().Now(); },
                              .country = wishes.country,
                              .readers = backend::Database::Readers::Others,
                              .space =
                                  [] {
                                      std::error_code unknown;  // then all is as large as can be
                                      return std::filesystem::space(engine::Files::DataFolder(), unknown);
                                  }});
    service.Open();  // else games would come, and every call fail
    backend::HttpsServer server(key, [&service](const game::BackendRequest& request) { return service(request); });
    const int port = server.Open(wishes.port);
    printf("Games find this server with\n  --server 'https://%s:%d#%s'\n", HostName().c_str(), port, key.Pin().c_str());
    fflush(stdout);

    const std::jthread watch([&server](const std::stop_token& stop) {
        for (int looks = 1; !stop.stop_requested(); ++looks, usleep(100'000)) {
            if (engine::EndSignals::HaveCome()) server.Stop();
            if (looks % 50 == 0) malloc_trim(0);  // else what large calls have needed stays, and grows with each
        }
    });
    server.Serve();
}

}  // namespace

int main(int argumentCount, char** arguments) {
    engine::Log::OpenStreams();
    mallopt(M_ARENA_MAX, 4);  // else each of the many threads keeps what its largest call has needed
    RaiseLimits();
    engine::EndSignals::Heed();
    try {
        const auto wishes = Read({arguments + 1, arguments + argumentCount});
        wishes ? Serve(*wishes) : static_cast<void>(printf("%s", kHelp));
        return 0;
    } catch (const std::exception& error) {
        fprintf(stderr, "%s\n", error.what());
        return 2;
    }
}
