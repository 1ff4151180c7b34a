#include <gmock/gmock.h>

#include "engine/base/Log.h"
#include "engine/paint/Atlas.h"
#include "engine/ui/Interface.h"
#include "game/lib/EnumNames.h"
#include "game/widgets/ProducedResourceText.h"
#include "game/widgets/Res.h"
#include "tests/game/World.h"

namespace game {
namespace {

TEST(ResTests, EverythingThatIsShownHasAPicture) {
    int errors = 0;
    const auto hook = engine::Log::Hook([&](const auto& entry) { errors += entry.level == engine::LogLevel::Error; });
    for (const auto& [type, name] : EnumNames<ResourceType>::entries) {
        if (type == ResourceType::Count) continue;
        EXPECT_EQ(Res::ResTypeToSprite(type), name);
        EXPECT_EQ(Res::ResTypeToRichText(type), "<sprite name=\"" + std::string(name) + "\">");
    }
    for (const auto& [type, name] : EnumNames<TerrainType>::entries)
        if (type < TerrainType::Void) {
            EXPECT_EQ(Res::TerrainTypeToSprite(type), name);
        }
    EXPECT_EQ(errors, 0);
    EXPECT_EQ(Res::ResTypeToRichText(ResourceType::Count), "[COUNT]");

    EXPECT_EQ(Res::BuildingTypeToSprite(BuildingType::Hunter), "Forest_Hunter");
    EXPECT_EQ(Res::BuildingTypeToSprite(BuildingType::Distillery), "") << "a building of old saves";
    EXPECT_EQ(errors, 0);

    // What is missing is told each time: somebody may add it.
    Res::TerrainTypeToSprite(TerrainType::Void);
    EXPECT_EQ(Res::TerrainTypeToSprite(TerrainType::Void), "");
    EXPECT_EQ(errors, 2);

    for (const auto& sprite :
         {Res::GetCartSprite(), Res::GetPlusIconSprite(), Res::GetProductionSprite(), Res::GetRefinementSprite(),
          std::string("premium"), std::string("prestige"), std::string("land")})
        EXPECT_TRUE(engine::Interface::Atlas().HasPicture(sprite)) << sprite;
}

TEST(ResTests, TextsShowTheFirstProductThatCounts) {
    using enum ResourceType;
    EXPECT_EQ(EconomyUtils::GetProducedResourceRichText({{Wine, 0.005}, {Fish, 2}}), Res::ResTypeToRichText(Fish));
    EXPECT_EQ(EconomyUtils::GetProducedResourceRichText({{Wine, 0.01}}), "");
    EXPECT_EQ(EconomyUtils::GetProducedResourceRichText(World().Castle()), "");
}

}  // namespace
}  // namespace game
