// The saves that the developers' menu loads.
#include "engine/storage/Resources.h"
#include "game/entities/ContextsExt.h"
#include "game/lib/CompressionUtil.h"
#include "game/saves/SaveText.h"
#include "tests/game/saves/StoredGame.h"

namespace game {
namespace {

struct Case {
    const char* name;
    int mapId, leastTiles;
};

class DeveloperSaves : public Saves, public testing::WithParamInterface<Case> {};

TEST_P(DeveloperSaves, AreWholeAndCanBePlayed) {
    const NoExceptions noExceptions;
    const auto& [name, mapId, leastTiles] = GetParam();
    const auto text = engine::Resources::Text("saves/" + std::string(name) + ".txt");
    ASSERT_TRUE(text) << name;
    const std::string save = CompressionUtil::CompressToBase64(*text);
    EXPECT_FALSE(SaveText::Unpack(save).tampered);

    StoredGame game;
    game.contexts.gameEvents->CreateEntity()->AddLoadCustomGameEvent(save, "OVERRIDE", engine::Clock::Main().Now(), {},
                                                                     {});
    game.Play(30);
    EXPECT_EQ(GameContextExt::GetCurrentMapId(*game.contexts.game), mapId);
    EXPECT_GE(GameContextExt::GetTotalLandAmount(*game.contexts.game), leastTiles);
}

INSTANTIATE_TEST_SUITE_P(All, DeveloperSaves,
                         testing::Values(Case{"oldsave", 0, 20}, Case{"governorsave", 1, 100},
                                         Case{"biginfeasible", 3, 150}, Case{"premap6", 4, 100},
                                         Case{"map6save", 5, 60}, Case{"randomsave", 2, 50}),
                         [](const auto& info) { return info.param.name; });

}  // namespace
}  // namespace game
