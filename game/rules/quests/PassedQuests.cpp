#include "game/rules/quests/PassedQuests.h"

#include <algorithm>
#include <limits>

#include "game/content/CastleUnlocks.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/rules/quests/QuestScripts.h"

namespace game {
namespace {

using enum BuildingType;

/// How far a player has come.
class Progress {
public:
    explicit Progress(Contexts& contexts) : contexts_(contexts) {}

    bool HasReset() const { return contexts_.gameMetaState->hasResets() && contexts_.gameMetaState->resets().Value > 0; }
    bool Owns(int amount, BuildingType type, int level = 1) const {
        return Count([=](const GameEntity& cell) {
                   return cell.building().Data == type && (!cell.hasLevel() || cell.level().Data >= level);
               }) >= amount;
    }
    bool OwnsLand(int amount) const {
        return Count([](const GameEntity&) { return true; }) >= amount;
    }
    bool Owns(TerrainType terrain) const {
        return Count([=](const GameEntity& cell) { return cell.hasTerrain() && cell.terrain().Type == terrain; }) > 0;
    }
    int CastleLevel() const {
        const GameEntity* castle = GridEntityExt::GetCastleCell(*contexts_.game);
        return castle && castle->hasLevel() ? castle->level().Data : 0;
    }

private:
    template <class Test>
    int Count(Test&& test) const {
        const auto owned =
            contexts_.game->GetGroup(GameMatcher::AllOf(GameMatcher::Building, GameMatcher::PlayerOwned))->GetEntities();
        return static_cast<int>(std::count_if(owned.begin(), owned.end(), [&](GameEntity* cell) { return test(*cell); }));
    }
    Contexts& contexts_;
};

/// All quests but the goals and the castle's popups, and when a player knows what they tell.
const struct {
    const char* id;
    bool (*isKnown)(const Progress& player);
} kQuests[] = {
    {"NQQ_1", [](const Progress&) { return true; }},
    {"NQ_END", [](const Progress&) { return true; }},
    {"NQ_DISABLE_HUD", [](const Progress&) { return true; }},
    {"EXPLAIN_WOODCUTTER", [](const Progress& player) { return player.Owns(1, Woodcutter); }},
    {"EXPLAIN_FOODSTORE", [](const Progress& player) { return player.Owns(1, FoodStore, 2); }},
    {"INTRODUCE_RESET", [](const Progress& player) { return player.HasReset() || player.OwnsLand(10); }},
    {"EXPLAIN_REFINERIES", [](const Progress& player) { return player.Owns(1, Winery); }},
    {"EQUIP_GOV", [](const Progress&) { return false; }},
    {"EXPLAIN_WATER", [](const Progress& player) { return player.Owns(TerrainType::Water); }},
    {"EXPLAIN_MOUNTAIN", [](const Progress& player) { return player.Owns(TerrainType::Mountain); }},
    {"EXPLAIN_DELETE", [](const Progress& player) { return player.OwnsLand(20); }},
    {"DTAP", [](const Progress& player) { return player.Owns(3, Foodgatherer, 50); }},
    {"XPLN_MNCOL", [](const Progress& player) { return player.OwnsLand(9); }},
    {"XPLN_MNCOL2", [](const Progress& player) { return player.OwnsLand(9); }},
    {"XPLN_BKMRK", [](const Progress& player) { return player.OwnsLand(9); }},
    {"ENBL_NOTIFY", [](const Progress&) { return false; }},
    {"UPINFO_0_10", [](const Progress&) { return true; }},
    {"WATCH_VID", [](const Progress& player) { return player.OwnsLand(7); }},
};

void AddCastlePopups(std::vector<std::string>& ids, int castleLevel) {
    for (const CastleUnlocks::Unlock& unlock : CastleUnlocks::Unlocks()) {
        std::string id = QuestScripts::CastlePopupId(unlock);
        if (unlock.Level <= castleLevel && !id.empty()) ids.push_back(std::move(id));
    }
}

}  // namespace

void PassedQuests::CompleteAllButGoals(Contexts& contexts) {
    std::vector<std::string> ids;
    for (const auto& quest : kQuests) ids.push_back(quest.id);
    AddCastlePopups(ids, std::numeric_limits<int>::max());
    contexts.gameMetaState->ReplaceQuestCompletedState(std::move(ids));
}

void PassedQuests::CompleteThoseOfOldSaves(Contexts& contexts) {
    static const std::vector<std::string> kOldMarks{"NQ_END", "NQ_DISABLE_HUD", "UPINFO_0_10"};
    GameMetaStateContext& meta = *contexts.gameMetaState;
    if (meta.questCompletedState().CompletedQuests != kOldMarks) return;
    const Progress player(contexts);
    std::vector<std::string> ids;
    for (const auto& quest : kQuests)
        if (quest.isKnown(player)) ids.push_back(quest.id);
    AddCastlePopups(ids, player.CastleLevel());
    meta.ReplaceQuestCompletedState(std::move(ids));
}

}  // namespace game
