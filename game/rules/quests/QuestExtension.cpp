#include "game/rules/quests/QuestExtension.h"

#include <algorithm>
#include <stdexcept>

#include "game/entities/Contexts.h"
#include "game/entities/QuestContext.h"
#include "game/lib/EnumNames.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"

namespace game::QuestExtension {
namespace {

using Place = ShowMessageAction_Locations;

std::string OneOf(std::string_view kind, std::string_view tag) {
    return std::string(kind).append("<").append(tag).append(">");
}

}  // namespace

// Quests and steps

QuestHelper CreateQuest(QuestContext& context, const std::string& questId, std::function<void()> restartOnFail) {
    QuestEntity* quest = context.CreateEntity();
    quest->AddQuestId(questId);
    quest->AddQuest({});
    if (restartOnFail) quest->AddRestartOnFail(std::move(restartOnFail));
    return {context, *quest};
}

StepHelper QuestHelper::CreateStep(const std::string& stepId, bool active) const {
    if (!Quest->hasQuestId() || !Quest->hasQuest()) throw std::logic_error("Not a quest");
    const std::string fullId = Quest->questId().Value + "." + stepId;
    QuestEntity* step = Context->CreateEntity();
    step->AddQuestIdRef(Quest->questId().Value);
    step->isStep(true);
    step->AddStepId(fullId);
    step->AddStepActivationActions({});
    step->isListening(active);
    Quest->quest().StepIds.push_back(fullId);
    return {*this, *step, stepId};
}

StepHelper StepHelper::SetNext(const std::string& nextStepId) const {
    NoConditions();
    if (!Step->hasStepNext()) Step->AddStepNext({});
    Step->stepNext().StepIds.push_back(Quest.Quest->questId().Value + "." + nextStepId);
    return *this;
}

StepHelper StepHelper::CreateNext(const std::string& nextStepId) const {
    SetNext(nextStepId);
    return Quest.CreateStep(nextStepId);
}

CondHelper StepHelper::EnterCondsBegin() const { return CondHelper(*this); }
CondHelper StepHelper::ExitCondsBegin() const { return CreateNext(Id + "_X").EnterCondsBegin(); }
StepHelper CondHelper::ExitCondsEnd() const { return Step.NoConditions(); }

bool StepHelper::HasConditions() const {
    return std::ranges::any_of(Quest.Context->GetEntitiesWithStepIdRef(Step->stepId().Value),
                               [](const QuestEntity* part) { return part->hasConditionId(); });
}

StepHelper StepHelper::NoConditions() const {
    if (HasConditions()) return *this;
    QuestEntity* condition = Quest.Context->CreateEntity();
    condition->AddQuestIdRef(Quest.Quest->questId().Value);
    condition->AddStepIdRef(Step->stepId().Value);
    condition->AddConditionId(Step->stepId().Value + ".NOCOND");
    condition->isConditionFulfilled(true);
    return *this;
}

// Actions

QuestEntity& StepHelper::AddActionHelper(const std::string& localId) const {
    if (!Step->hasStepId() || !Step->isStep()) throw std::logic_error("Not a step");
    const std::string id = Step->stepId().Value + "." + localId;
    QuestEntity* action = Quest.Context->CreateEntity();
    action->AddQuestIdRef(Quest.Quest->questId().Value);
    action->AddStepIdRef(Step->stepId().Value);
    action->AddActionId(id);
    action->isStepAction(true);
    Step->stepActivationActions().ActionIds.push_back(id);
    return *action;
}

StepHelper StepHelper::ActionCustomCode(engine::Routine lambda) const {
    NoConditions();
    AddActionHelper("CustomCode").AddCustomCodeAction(std::move(lambda));
    return *this;
}

StepHelper StepHelper::ActionForbidBuildOnHex(const std::string& tag, bool forbid) const {
    AddActionHelper(OneOf("FORBIDHEX", tag)).AddForbidBuildOnHexAction(tag, !forbid);
    return *this;
}

StepHelper StepHelper::ActionHideUi(const std::string& tag) const {
    AddActionHelper(OneOf("HIDEUI", tag)).AddHideUiAction(tag, true);
    return *this;
}

StepHelper StepHelper::ActionUnhideUiAction(const std::string& tag) const {
    AddActionHelper(OneOf("UNHIDEUI", tag)).AddHideUiAction(tag, false);
    return *this;
}

StepHelper StepHelper::ActionHighlightHex(const std::string& tag, bool moveCamera) const {
    AddActionHelper(OneOf("HIGHLIGHTHEX", tag)).AddHighlightHexAction(tag, moveCamera);
    return *this;
}

StepHelper StepHelper::ActionHighlightOff() const {
    AddActionHelper("HIGHLIGHTOFF").isHighlightOffAction(true);
    return *this;
}

StepHelper StepHelper::ActionHighlightUi(const std::string& tag, bool blockRest, bool darken) const {
    AddActionHelper(OneOf("HIGHLIGHTUI", tag)).AddHighlightUiAction(tag, blockRest, darken);
    return *this;
}

StepHelper StepHelper::ActionQuestComplete() const {
    NoConditions();
    AddActionHelper("QUESTCOMPLETE").isQuestCompleteAction(true);
    return *this;
}

StepHelper StepHelper::ActionRestrictCellInput(std::optional<std::vector<std::string>> tagList) const {
    AddActionHelper("RESTRICTCELLINPUT").AddRestrictCellInputAction(std::move(tagList));
    return *this;
}

StepHelper StepHelper::ActionSendAnalyticsEvent(const std::string& eventName) const {
    AddActionHelper(OneOf("ANALYTICS", eventName)).AddSendAnalyticsEventAction(eventName);
    return *this;
}

StepHelper StepHelper::ActionSetState(State_States newState) const {
    AddActionHelper(OneOf("SETSTATE", NameOf(newState))).AddSetStateAction(newState);
    return *this;
}

StepHelper StepHelper::ActionSetUiMode(GameUiMode_Mode mode) const {
    AddActionHelper("SETUIMODE").AddSetUiModeAction(mode);
    return *this;
}

StepHelper StepHelper::ActionShowMessage(Text message, Place location, std::optional<ResourceList> resourceTarget,
                                         float delay) const {
    QuestEntity& action = AddActionHelper(message ? "SHOMSG" : "HIDEMSG");
    action.AddShowMessageAction(std::move(message), location, delay, std::move(resourceTarget));
    return *this;
}

StepHelper StepHelper::ActionHideMessage() const { return ActionShowMessage({}); }

StepHelper StepHelper::ActionSupressSaveGame(const std::string& reason) const {
    AddActionHelper("SUPRESSSAVE").AddSuppressSaveAction(reason, true);
    return *this;
}

StepHelper StepHelper::ActionAllowSaveGame(const std::string& reason) const {
    AddActionHelper("SUPRESSSAVE").AddSuppressSaveAction(reason, false);
    return *this;
}

StepHelper StepHelper::ActionZoomToHex(const std::string& tag) const {
    AddActionHelper(OneOf("HIGHLIGHTHEX", tag)).AddZoomToHexAction(tag);
    return *this;
}

// Several steps at once

StepHelper StepHelper::ExclusiveUntilQuestComplete() const {
    const StepHelper step = CreateNext("X").EnterCondsBegin().ExclusiveLockClear().EnterCondsEnd();
    step.AddActionHelper("EXCLUSIVE").AddExclusiveLockAction(Quest.Quest->questId().Value);
    return step;
}

StepHelper StepHelper::ActionPopupMessage(Text message, float delay) const {
    return ActionShowMessage(std::move(message), Place::Fullscreen, {}, delay)
        .ExitCondsBegin()
        .UiButtonPressed("BTN_TUTORIALMESSAGE_OK")
        .ExitCondsEnd()
        .ActionHideMessage();
}

StepHelper StepHelper::ComboTapHexInputWhitelistStays(const std::string& tag, bool moveCamera, Text message) const {
    return ActionHighlightHex(tag, moveCamera)
        .ActionShowMessage(std::move(message), Place::Upper)
        .ExitCondsBegin()
        .TileWithTagSelected(tag)
        .ExitCondsEnd()
        .ActionHighlightOff()
        .ActionHideMessage();
}

StepHelper StepHelper::ComboTapButton(const std::string& tag, Text message, bool darken, Place location) const {
    return ActionHighlightUi(tag, true, darken)
        .ActionShowMessage(std::move(message), location)
        .ExitCondsBegin()
        .UiButtonPressed(tag)
        .ExitCondsEnd()
        .ActionHighlightOff()
        .ActionHideMessage();
}

StepHelper StepHelper::ComboTapButtonKeepHighlightAndMessage(const std::string& tag, Text message) const {
    return ActionHighlightUi(tag)
        .ActionShowMessage(std::move(message), Place::Lower)
        .ExitCondsBegin()
        .UiButtonPressed(tag)
        .ExitCondsEnd();
}

// Conditions

const std::string& CondHelper::GetConditionIdBase() const {
    return openAnds_.empty() ? Step.Step->stepId().Value : openAnds_.back()->conditionId().Value;
}

QuestEntity& CondHelper::AddConditionHelper(const std::string& localId) const {
    const std::string id = GetConditionIdBase() + "." + localId;
    QuestEntity* condition = Step.Quest.Context->CreateEntity();
    condition->AddQuestIdRef(Step.Quest.Quest->questId().Value);
    condition->AddStepIdRef(Step.Step->stepId().Value);
    condition->AddConditionId(id);
    if (openAnds_.empty()) return *condition;
    condition->AddParentCondition(GetConditionIdBase());
    openAnds_.back()->subconditions().Value.push_back(id);
    return *condition;
}

/// Always one of the step's own conditions, also inside another.
CondHelper CondHelper::And(bool once) const {
    QuestEntity* node = Step.Quest.Context->CreateEntity();
    node->AddQuestIdRef(Step.Quest.Quest->questId().Value);
    node->AddStepIdRef(Step.Step->stepId().Value);
    node->AddConditionId(GetConditionIdBase() + ".AND" + std::to_string(node->creationIndex()));
    node->isAndCondition(true);
    node->AddSubconditions({});
    node->isOnceCondition(once);
    CondHelper inside = *this;
    inside.openAnds_.push_back(node);
    return inside;
}

CondHelper CondHelper::AndEnd() const {
    CondHelper outside = *this;
    outside.openAnds_.pop_back();
    return outside;
}

CondHelper CondHelper::AnyTileHasBuilding(BuildingType buildingType) const {
    AddConditionHelper("ANYTILEHASBUILDING").AddAnyTileHasBuildingCondition(buildingType);
    return *this;
}

CondHelper CondHelper::BuildingStorageFull(const std::string& tileTag) const {
    AddConditionHelper("STORAGEFULL").AddBuildingStorageFullCondition(tileTag);
    return *this;
}

CondHelper CondHelper::BuildingStorageNotEmpty(const std::string& tileTag) const {
    AddConditionHelper("STORAGENOTEMPTY").AddBuildingStorageNotEmptyCondition(tileTag);
    return *this;
}

CondHelper CondHelper::BuildingTypeUnlocked(BuildingType type) const {
    AddConditionHelper("BUILDTYPEUNLOCKED").AddBuildingTypeUnlockedCondition(type);
    return *this;
}

CondHelper CondHelper::ExclusiveLockClear() const {
    AddConditionHelper("EXCLUSIVECLEAR").isExclusiveLockClearCondition(true);
    return *this;
}

CondHelper CondHelper::HasAmountBuildingsFull(BuildingType buildingType, int amount, int level) const {
    if (amount == 0) throw std::invalid_argument("Doesn't work for 0");
    AddConditionHelper("HASBUILDINGSAMOUNTFull").AddHasAmountBuildingsFullCondition(buildingType, amount, level);
    return *this;
}

CondHelper CondHelper::HasAmountBuildingsWithCollectionAutomation(BuildingType buildingType, int amount) const {
    AddConditionHelper("HASBUILDINGSAMOUNTCOLAUTO")
        .AddHasAmountBuildingsWithCollectionAutomationCondition(buildingType, amount);
    return *this;
}

CondHelper CondHelper::HasAmountBuildingsWithLevel(BuildingType buildingType, int amount, int level) const {
    AddConditionHelper("HASBUILDINGSAMOUNTWITHLEVEL")
        .AddHasAmountBuildingsWithLevelCondition(buildingType, amount, level);
    return *this;
}

CondHelper CondHelper::HasGovernor(int amount) const {
    AddConditionHelper("HASGOV").AddHasGovernorCondition(amount);
    return *this;
}

CondHelper CondHelper::HasLandAmount(int amount) const {
    AddConditionHelper("HASBUILDINGSAMOUNTWITHLEVEL").AddHasLandAmountCondition(amount);
    return *this;
}

CondHelper CondHelper::HasResearch(const std::string& techId, int minLevel) const {
    AddConditionHelper("HASTECH" + techId + "." + std::to_string(minLevel)).AddHasResearchCondition(techId, minLevel);
    return *this;
}

CondHelper CondHelper::PlayerIsGainingPrestige() const {
    AddConditionHelper("PLAYERISGAININGPRESTIGE").isPlayerIsGainingPrestigeCondition(true);
    return *this;
}

CondHelper CondHelper::QuestComplete(const std::string& questId) const {
    AddConditionHelper(OneOf("QuestComplete", questId)).AddQuestCompleteCondition(questId);
    return *this;
}

CondHelper CondHelper::QuestHasState(const std::string& questId, State_States state) const {
    const std::string id = OneOf("QuestHasState", questId + std::string(NameOf(state)));
    AddConditionHelper(id).AddQuestHasStateCondition(questId, state);
    return *this;
}

CondHelper CondHelper::ResourceAmountReached(const ResourceList& minAmount) const {
    AddConditionHelper("RESOURCESREACHED").AddResourceAmountReachedCondition(minAmount.Copy());
    return *this;
}

CondHelper CondHelper::TerrainTypeIsPlayerOwned(TerrainType terrain) const {
    AddConditionHelper("TERRAINTYPEISPLAYEROWNED").AddTerrainTypeIsPlayerOwnedCondition(terrain);
    return *this;
}

CondHelper CondHelper::TileHasBuilding(const std::string& tileTag, BuildingType buildingType) const {
    AddConditionHelper("TILEHASBUILDING").AddTileHasBuildingCondition(tileTag, buildingType);
    return *this;
}

CondHelper CondHelper::TileHasCollectionAutomation(const std::string& tileTag) const {
    AddConditionHelper("TILEHASCOLAUTO").AddTileHasCollectionAutomationCondition(tileTag);
    return *this;
}

CondHelper CondHelper::TileHasLevel(const std::string& tileTag, int level) const {
    AddConditionHelper("TILEHASLEVEL").AddTileHasLevelCondition(tileTag, level);
    return *this;
}

CondHelper CondHelper::TileHasNoConstruction(const std::string& tileTag) const {
    AddConditionHelper("TILEHASNOCONSTRUCTION").AddTileHasNoConstructionCondition(tileTag);
    return *this;
}

CondHelper CondHelper::TileHasNoTimer(const std::string& tileTag) const {
    AddConditionHelper("TILEHASNOTIMER").AddTileHasNoTimerCondition(tileTag);
    return *this;
}

CondHelper CondHelper::TileIsPlayerOwned(const std::string& tileTag) const {
    AddConditionHelper("TILEISPLAYEROWNED").AddTileIsPlayerOwnedCondition(tileTag);
    return *this;
}

CondHelper CondHelper::TileWithTagSelected(const std::string& tag) const {
    AddConditionHelper(OneOf("TILESEL", tag)).AddTileTagSelectedCondition(tag);
    return *this;
}

CondHelper CondHelper::UiButtonClickable(const std::string& tag) const {
    AddConditionHelper(OneOf("UIBTNCLICKABLE", tag)).AddUiButtonClickableCondition(tag);
    return *this;
}

CondHelper CondHelper::UiButtonPressed(const std::string& tag) const {
    AddConditionHelper(OneOf("BUTTONPRESSED", tag)).AddUiButtonPressedCondition(tag);
    return *this;
}

CondHelper CondHelper::UiScreenActive(UiScreenActiveCondition_Screen mode) const {
    AddConditionHelper(OneOf("UIACTIVE", NameOf(mode))).AddUiScreenActiveCondition(mode);
    return *this;
}

// Whole quests

void CreateGuideQuest(Contexts& contexts, const std::string& questId, const std::vector<std::string>& prevIds,
                      Text shortDesc, Text longDesc, const std::string& icon,
                      const std::function<CondHelper(CondHelper)>& conditions, std::optional<ResourceList> reward) {
    QuestContext& context = *contexts.quest;
    if (CreateNewQuestsSystem::IsQuestComplete(contexts, questId) || context.GetEntityWithQuestId(questId)) return;

    const QuestHelper quest = CreateQuest(context, questId);
    quest.Quest->AddState(State_States::Hidden);
    quest.Quest->AddIcon(icon);
    if (!longDesc) longDesc = [] { return std::string(); };
    quest.Quest->AddDescription(std::move(shortDesc), std::move(longDesc));
    quest.Quest->isGuideQuest(true);
    if (reward) quest.Quest->AddReward(0, std::move(*reward));

    const StepHelper first = quest.CreateStep("1", true);
    const auto isId = [](const std::string& id) { return !id.empty(); };
    if (std::ranges::any_of(prevIds, isId)) {
        const CondHelper all = first.EnterCondsBegin().And();
        for (const std::string& id : prevIds)
            if (isId(id)) all.QuestComplete(id);
    }
    const CondHelper goal = first.ActionSetState(State_States::Available)
                                .ExitCondsBegin()
                                .QuestHasState(questId, State_States::Active)
                                .ExitCondsEnd()
                                .ExitCondsBegin();
    conditions(goal)
        .ExitCondsEnd()
        .ActionSetState(State_States::Finished)
        .ExitCondsBegin()
        .QuestHasState(questId, State_States::Collected)
        .ExitCondsEnd()
        .ActionQuestComplete();
}

void DestroyQuestAndAllSubItems(Contexts& contexts, QuestEntity& quest) {
    QuestContext& context = *contexts.quest;
    const std::string id = quest.questId().Value;
    for (QuestEntity* part : context.GetEntitiesWithQuestIdRef(id).GetEntities()) context.DestroyEntity(part);
    if (context.hasExclusiveLock() && context.exclusiveLock().Owner == id) context.RemoveExclusiveLock();
    context.DestroyEntity(&quest);
}

}  // namespace game::QuestExtension
