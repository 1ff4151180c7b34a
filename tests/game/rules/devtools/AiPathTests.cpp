#include <gtest/gtest.h>

#include "engine/storage/Files.h"
#include "game/rules/devtools/AiPath.h"

namespace game {
namespace {

/// The designers' programs run in the project's folder; the test has one of its own.
TEST(AiPath, ComesBackAsItWasSaved) {
    const auto before = std::filesystem::current_path();
    const auto folder = engine::Files::DataFolder() / "project";
    std::filesystem::create_directories(folder);
    std::filesystem::current_path(folder);
    EXPECT_TRUE(AiPathExt::SavePathData({{"coast first", 12.5, {{7, {1.5f, -2}}, {3, {0, 4}}}}, {}}));
    const std::vector<AiPath> paths = AiPathExt::LoadPathData();
    std::filesystem::current_path(before);

    ASSERT_EQ(paths.size(), 2u);
    EXPECT_EQ(paths[0].Note, "coast first");
    EXPECT_EQ(paths[0].MinPrestige, 12.5);
    ASSERT_EQ(paths[0].Path.size(), 2u);
    EXPECT_EQ(paths[0].Path[0].ShrineId, 7);
    EXPECT_EQ(paths[0].Path[0].Position, (engine::Vector2{1.5f, -2}));
    EXPECT_TRUE(paths[1].Path.empty());
}

}  // namespace
}  // namespace game
