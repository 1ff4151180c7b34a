#include <gmock/gmock.h>

#include "game/content/BalanceTools.h"
#include "game/content/GameData.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/Localisation.h"
#include "game/lib/Text.h"

namespace game {
namespace {

/// The game's own files, as it reads them.
TEST(ContentFiles, EveryVersionAndMapLoads) {
    const BalanceTools::Using before(BalanceTools::Share());
    for (const int version : {18, 22, -9, 25}) {
        EXPECT_TRUE(GameData::LoadSpecificBalanceDataVersion(version)) << version;
        EXPECT_EQ(BalanceTools::Data().DataVersion, version);
    }
    const std::vector<MapCampaign::Entry>& campaign = BalanceTools::Data().MapCampaign.Maps;
    ASSERT_EQ(campaign.size(), 6);  // the checksum holds
    const size_t tileIds = GameData::LoadMapTileTypeMap().TerrainType.size();
    for (int number = 1; number <= 6; ++number) {
        const MapResourceFileDataCompact map = GameData::LoadNewMap(number);
        EXPECT_EQ(map.BuildableTiles, campaign[static_cast<size_t>(number) - 1].BuildableTiles);
        EXPECT_LT(static_cast<size_t>(std::ranges::max(map.Map)), tileIds);
    }
    EXPECT_FALSE(GameData::InitialMap().Map.empty());
}

TEST(ContentFiles, AllThatHasANameHasItsText) {
    const BalanceTools::Using before(BalanceTools::Share());
    ASSERT_TRUE(GameData::LoadSpecificBalanceDataVersion(25));
    const BalanceData& data = BalanceTools::Data();
    for (const auto& [id, trait] : data.GovernorTraits) {
        EXPECT_TRUE(Localisation::Main().Has("Governor/TraitName/" + id)) << id;
    }
    for (const auto& [id, tech] : data.Techtree.Data) EXPECT_NO_THROW(tech.Name(id)) << id;
    for (const auto& [kind, costs] : data.BuildCostBaseTable) {
        EXPECT_NO_THROW(BuildingTypeTools::GetName(kind)) << NameOf(kind);
        EXPECT_NE(BuildingDesc::Description(BuildingTypeTools::RemapBuildingVariants(kind)), "") << NameOf(kind);
    }
    for (const auto& [category, values] : data.ResourceValueForCategoryTable)
        for (const auto& [good, value] : values)
            EXPECT_TRUE(Localisation::Main().Has("Resource/" + ToString(good))) << NameOf(good);
}

}  // namespace
}  // namespace game
