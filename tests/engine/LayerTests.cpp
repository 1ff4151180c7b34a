#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <string>

namespace {

// Each uses those before it.
constexpr std::string_view kLayers[] = {
    "engine/",        "game/lib/",     "game/entities/", "game/content/", "game/rules/", "game/saves/", "game/uplink/",
    "game/services/", "game/widgets/", "game/map/",      "game/screens/", "game/app/",   "game/"};

/// Of the rules, those for carts know what the economy has found out, and not the other way round.
constexpr std::string_view kEconomy = "game/rules/economy/", kCarts = "game/rules/transport/";

/// The backend stands beside the screens: it uses what they use, and only the program itself knows it.
constexpr std::string_view kBackend = "backend/", kHighestForBackend = "game/uplink/";

/// The number of layers for a file that belongs to none.
size_t LayerOf(std::string_view file) {
    if (file.starts_with(kBackend)) file = kHighestForBackend;
    return static_cast<size_t>(std::ranges::find_if(kLayers, [&](auto layer) { return file.starts_with(layer); }) -
                               std::begin(kLayers));
}

TEST(LayerTests, NoFileIncludesALayerAboveItsOwn) {
    int includes = 0;
    for (const char* top : {"engine", "game", "backend"}) {
        for (const auto& entry : std::filesystem::recursive_directory_iterator(top)) {
            const std::string file = entry.path().string();
            if (!file.ends_with(".h") && !file.ends_with(".cpp")) continue;
            std::ifstream source(file);
            for (std::string line; std::getline(source, line);) {
                if (!line.starts_with("#include \"")) continue;
                const std::string included = line.substr(10, line.rfind('"') - 10);
                EXPECT_LE(LayerOf(included), LayerOf(file)) << file << " includes " << included;
                EXPECT_FALSE(file.starts_with(kEconomy) && included.starts_with(kCarts))
                    << file << " includes " << included;
                const bool mayKnowBackend = file.starts_with(kBackend) || file == "game/main.cpp";
                EXPECT_TRUE(mayKnowBackend || !included.starts_with(kBackend)) << file << " includes " << included;
                ++includes;
            }
        }
    }
    EXPECT_GT(includes, 100);
}

}  // namespace
