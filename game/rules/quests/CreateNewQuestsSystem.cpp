#include "game/rules/quests/CreateNewQuestsSystem.h"

#include <algorithm>
#include <set>

#include "engine/base/Log.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/QuestContext.h"
#include "game/rules/frame/System.h"
#include "game/rules/quests/PassedQuests.h"
#include "game/rules/quests/QuestExtension.h"
#include "game/rules/quests/QuestScripts.h"
#include "game/rules/quests/QuestTags.h"

namespace game {
namespace {

constexpr const char* kGoal = "GQ_";  // how the ids of goals begin

/// Saving was forbidden by quests that go now.
void AllowSaving(Contexts& contexts) {
    for (AppStateEntity* entity : contexts.appState->GetGroup(AppStateMatcher::SaveSuppressed)->GetEntities())
        if (contexts.quest->GetEntityWithQuestId(entity->saveSuppressed().Reason))
            contexts.appState->DestroyEntity(entity);
}

void FreeTheInterface(Contexts& contexts) {
    CreateNewQuestsSystem::Cleared.Raise();
    QuestTags::ClearWhitelist(contexts);
    if (contexts.input->hasRestrictBuildInput()) contexts.input->RemoveRestrictBuildInput();
}

/// One after the other, since others may still hold some of them.
void DestroyAll(QuestContext& quests) {
    for (QuestEntity* entity : quests.GetEntities())
        if (quests.HasEntity(entity)) quests.DestroyEntity(entity);
}

/// Names the cells that the quests speak of. Cells of a loaded game may still bear these names.
void TagCells(GameContext& game) {
    const std::pair<const char*, HexCoord> kTags[] = {
        {"FIRST_FOODSTORE", {-1, 1}},
        {"CASTLE", GridEntityExt::GetCastlePos(game)},
        {"FIRST", {-1, 0}},
        {"FOREST_TILE", {-1, 2}},
        {"4TH_TILE", {-2, 2}},
        {"4TH_TILE", {0, 2}},
        {"4TH_TILE", {-1, 3}},
    };
    for (const auto& [tag, place] : kTags) {
        const auto& tagged = game.GetEntitiesWithQuestTag(tag);
        for (GameEntity* cell : std::vector<GameEntity*>(tagged.begin(), tagged.end())) cell->RemoveQuestTag();
    }
    for (const auto& [tag, place] : kTags)
        if (GameEntity* cell = GridEntityExt::GetGridEntitySafe(game, place)) cell->ReplaceQuestTag(tag);
}

/// Lets quests go on where a save says that they were.
void ActivateSteps(Contexts& contexts) {
    if (!contexts.gameMetaState->hasQuestActiveStepState()) return;
    QuestContext& quests = *contexts.quest;
    std::set<std::string> met;
    const std::vector<std::string> active = contexts.gameMetaState->questActiveStepState().ActiveSteps;
    for (const std::string& id : active) {
        QuestEntity* step = quests.GetEntityWithStepId(id);
        if (!step) continue;
        const std::string quest = step->questIdRef().Value;
        if (!quests.GetEntityWithQuestId(quest)) {
            engine::Log::Error("Active step but no quest: " + id);
            continue;
        }
        if (met.insert(quest).second) {
            const auto& parts = quests.GetEntitiesWithQuestIdRef(quest);
            for (QuestEntity* part : std::vector<QuestEntity*>(parts.begin(), parts.end()))
                if (part->hasStepId()) part->isListening(false);
        }
        step->isListening(true);
    }
}

}  // namespace

CreateNewQuestsSystem::CreateNewQuestsSystem(Contexts& contexts)
    : ReactiveSystem(contexts.appState->CreateCollector(AppStateMatcher::GameIsSettingUp, GroupEvent::Removed)),
      contexts_(contexts) {}

void CreateNewQuestsSystem::React(std::span<AppStateEntity* const>) {
    constexpr int kLandForBoosts = 7;
    AllowSaving(contexts_);
    FreeTheInterface(contexts_);
    DestroyAll(*contexts_.quest);
    if (contexts_.appState->isQuestSystemDisabled() || !contexts_.game->hasTerrainEntityGrid() ||
        !contexts_.gameMetaState->hasQuestCompletedState()) {
        return;
    }
    contexts_.gameMetaState->ReplaceQuestVersion(1);
    PassedQuests::CompleteThoseOfOldSaves(contexts_);

    const std::string castleLevel2Quest = QuestScripts::CreateCastleUnlockPopupQuests(contexts_);
    QuestScripts::CreateTutorial(contexts_, castleLevel2Quest);
    QuestScripts::CreateExplanations(contexts_);
    QuestScripts::CreateGuideQuests(contexts_);
    QuestScripts::CreateVersionUpgradeInfoQuest(contexts_, false);
    QuestScripts::CreateAdHintQuest(contexts_, kLandForBoosts);
    TagCells(*contexts_.game);
    ActivateSteps(contexts_);
}

bool CreateNewQuestsSystem::IsQuestComplete(Contexts& contexts, std::string_view questId) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    return meta.hasQuestCompletedState() && std::ranges::find(meta.questCompletedState().CompletedQuests, questId) !=
                                                meta.questCompletedState().CompletedQuests.end();
}

void CreateNewQuestsSystem::SetQuestComplete(Contexts& contexts, std::string_view questId) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    if (!meta.hasQuestCompletedState() || IsQuestComplete(contexts, questId)) return;
    QuestCompletedState& state = meta.questCompletedState();
    state.CompletedQuests.emplace_back(questId);
    meta.ReplaceQuestCompletedState(state);
}

void CreateNewQuestsSystem::CreateGuideQuests(Contexts& contexts) { QuestScripts::CreateGuideQuests(contexts); }

void CreateNewQuestsSystem::ResetGuideQuests(Contexts& contexts) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    if (!meta.hasQuestCompletedState()) return;
    for (QuestEntity* quest : contexts.quest->GetGroup(QuestMatcher::QuestId)->GetEntities())
        if (quest->questId().Value.starts_with(kGoal)) QuestExtension::DestroyQuestAndAllSubItems(contexts, *quest);
    std::vector<std::string> completed = meta.questCompletedState().CompletedQuests;
    std::erase_if(completed, [](const std::string& id) { return id.starts_with(kGoal); });
    meta.ReplaceQuestCompletedState(std::move(completed));
}

bool CreateNewQuestsSystem::RestartVersionUpgradeInfoQuest(Contexts& contexts) {
    if (contexts.quest->GetEntityWithQuestId("UPINFO_0_10")) return false;
    QuestScripts::CreateVersionUpgradeInfoQuest(contexts, true);
    return true;
}

void CreateNewQuestsSystem::EndQuests(Contexts& contexts, bool endQuestUi) {
    // These two wait for others, and then show the buttons that are hidden.
    const auto staysOn = [](const std::string& id) {
        return id == "NQ_DISABLE_HUD" || id == "INTRODUCE_RESET_UNHIDE";
    };
    for (QuestEntity* quest : contexts.quest->GetGroup(QuestMatcher::QuestId)->GetEntities())
        if (!quest->hasComplete() && !staysOn(quest->questId().Value)) quest->AddComplete(false);
    if (endQuestUi) FreeTheInterface(contexts);
    AllowSaving(contexts);
    ResetGuideQuests(contexts);
    CreateGuideQuests(contexts);
}

SYSTEM(CreateNewQuestsSystem)

}  // namespace game
