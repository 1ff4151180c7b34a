#include <gtest/gtest.h>

#include "engine/storage/Files.h"
#include "engine/storage/Resources.h"

namespace engine {
namespace {

TEST(ResourcesTests, OnlyFilesOfTheFolderAreFound) {
    const std::filesystem::path outside = Files::DataFolder();
    Files::Write(outside / "secret.txt", "secret");
    Files::Write(outside / "assets/maps/Map1.txt", "one");
    Resources::SetFolder(outside / "assets");

    EXPECT_EQ(Resources::Text("maps/Map1.txt"), "one");
    for (const std::string& name : {std::string("maps/map1.txt"), std::string("maps"), std::string("../secret.txt"),
                                    (outside / "secret.txt").string(), std::string()})
        EXPECT_FALSE(Resources::Text(name)) << name;
    Resources::SetFolder("assets");
}

}  // namespace
}  // namespace engine
