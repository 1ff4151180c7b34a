#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/time/Routine.h"
#include "game/lib/Enums.h"
#include "game/lib/ResourceList.h"

namespace game {

class Contexts;
class QuestContext;
class QuestEntity;

/// Builds quests. A whole quest reads as one chain, from its first step to its last:
///
///     QuestExtension::CreateQuest(*contexts.quest, "EXPLAIN_WATER")
///         .CreateStep("1", true)
///             .EnterCondsBegin().TerrainTypeIsPlayerOwned(TerrainType::Water).EnterCondsEnd()
///         .CreateNext("2").ExclusiveUntilQuestComplete()
///         .ActionPopupMessage([] { return T("Tutorial/WaterBridge"); })
///         .ActionQuestComplete();
///
/// A step waits for its conditions, runs its actions in their order and lets the next step wait. Any one of the
/// conditions is enough; And() joins several. A step without conditions fires as soon as its turn comes, so conditions
/// are added before what follows them. Each kind of action or condition fits once into a step, or once for each tag.
///
/// The handles live as long as the chain is written. Nothing here runs a quest.
namespace QuestExtension {

/// Asked whenever the text is shown.
using Text = std::function<std::string()>;

class StepHelper;
class CondHelper;

class QuestHelper {
public:
    QuestHelper(QuestContext& context, QuestEntity& quest) : Context(&context), Quest(&quest) {}

    /// An active step waits from the start.
    StepHelper CreateStep(const std::string& stepId, bool active = false) const;

    QuestContext* Context;
    QuestEntity* Quest;
};

class StepHelper {
public:
    StepHelper(const QuestHelper& quest, QuestEntity& step, std::string id)
        : Quest(quest), Step(&step), Id(std::move(id)) {}

    // What comes after this step.
    StepHelper SetNext(const std::string& nextStepId) const;
    StepHelper CreateNext(const std::string& nextStepId) const;

    // Conditions: of this step, or of a new one behind it that is called as this one and "_X".
    CondHelper EnterCondsBegin() const;
    CondHelper ExitCondsBegin() const;
    StepHelper NoConditions() const;
    bool HasConditions() const;

    StepHelper ActionCustomCode(engine::Routine lambda) const;
    StepHelper ActionForbidBuildOnHex(const std::string& tag, bool forbid) const;
    StepHelper ActionHideUi(const std::string& tag) const;
    StepHelper ActionUnhideUiAction(const std::string& tag) const;
    StepHelper ActionHighlightHex(const std::string& tag, bool moveCamera = false) const;
    StepHelper ActionHighlightOff() const;
    StepHelper ActionHighlightUi(const std::string& tag, bool blockRest = true, bool darken = false) const;
    StepHelper ActionQuestComplete() const;
    /// None lifts every restriction; an empty list blocks all cells.
    StepHelper ActionRestrictCellInput(std::optional<std::vector<std::string>> tagList) const;
    StepHelper ActionSendAnalyticsEvent(const std::string& eventName) const;
    StepHelper ActionSetState(State_States newState) const;
    StepHelper ActionSetUiMode(GameUiMode_Mode mode) const;
    StepHelper ActionShowMessage(Text message,
                                 ShowMessageAction_Locations location = ShowMessageAction_Locations::Upper,
                                 std::optional<ResourceList> resourceTarget = {}, float delay = 0) const;
    StepHelper ActionHideMessage() const;
    StepHelper ActionSupressSaveGame(const std::string& reason) const;
    StepHelper ActionAllowSaveGame(const std::string& reason) const;
    StepHelper ActionZoomToHex(const std::string& tag) const;

    // Several steps at once. Each answers the last of them.

    /// From here on no other such quest runs, until this one has gone.
    StepHelper ExclusiveUntilQuestComplete() const;
    /// A message over the whole screen, and the step that hides it when it was confirmed.
    StepHelper ActionPopupMessage(Text message, float delay = 0) const;
    /// The cell stays the only one to take taps.
    StepHelper ComboTapHexInputWhitelistStays(const std::string& tag, bool moveCamera, Text message) const;
    StepHelper ComboTapButton(const std::string& tag, Text message, bool darken = false,
                              ShowMessageAction_Locations location = ShowMessageAction_Locations::Lower) const;
    StepHelper ComboTapButtonKeepHighlightAndMessage(const std::string& tag, Text message) const;

    QuestHelper Quest;
    QuestEntity* Step;
    std::string Id;  // without the quest's

private:
    QuestEntity& AddActionHelper(const std::string& localId) const;
};

/// The conditions of a step.
class CondHelper {
public:
    explicit CondHelper(const StepHelper& step) : Step(step) {}

    StepHelper EnterCondsEnd() const { return Step; }
    StepHelper ExitCondsEnd() const;

    /// Joins the conditions up to AndEnd. With `once` they must hold at the moment when the step's turn comes.
    CondHelper And(bool once = false) const;
    CondHelper AndEnd() const;

    CondHelper AnyTileHasBuilding(BuildingType buildingType) const;
    CondHelper BuildingStorageFull(const std::string& tileTag) const;
    CondHelper BuildingStorageNotEmpty(const std::string& tileTag) const;
    CondHelper BuildingTypeUnlocked(BuildingType type) const;
    CondHelper ExclusiveLockClear() const;
    /// Exactly that many.
    CondHelper HasAmountBuildingsFull(BuildingType buildingType, int amount, int level) const;
    CondHelper HasAmountBuildingsWithCollectionAutomation(BuildingType buildingType, int amount) const;
    CondHelper HasAmountBuildingsWithLevel(BuildingType buildingType, int amount, int level) const;
    CondHelper HasGovernor(int amount) const;
    CondHelper HasLandAmount(int amount) const;
    /// Never holds: no system looks at this condition yet.
    CondHelper HasResearch(const std::string& techId, int minLevel) const;
    CondHelper PlayerIsGainingPrestige() const;
    CondHelper QuestComplete(const std::string& questId) const;
    CondHelper QuestHasState(const std::string& questId, State_States state) const;
    CondHelper ResourceAmountReached(const ResourceList& minAmount) const;
    CondHelper TerrainTypeIsPlayerOwned(TerrainType terrain) const;
    CondHelper TileHasBuilding(const std::string& tileTag, BuildingType buildingType) const;
    CondHelper TileHasCollectionAutomation(const std::string& tileTag) const;
    CondHelper TileHasLevel(const std::string& tileTag, int level) const;
    CondHelper TileHasNoConstruction(const std::string& tileTag) const;
    CondHelper TileHasNoTimer(const std::string& tileTag) const;
    CondHelper TileIsPlayerOwned(const std::string& tileTag) const;
    CondHelper TileWithTagSelected(const std::string& tag) const;
    CondHelper UiButtonClickable(const std::string& tag) const;
    CondHelper UiButtonPressed(const std::string& tag) const;
    CondHelper UiScreenActive(UiScreenActiveCondition_Screen mode) const;

    StepHelper Step;

private:
    QuestEntity& AddConditionHelper(const std::string& localId) const;
    const std::string& GetConditionIdBase() const;

    std::vector<QuestEntity*> openAnds_;  // the innermost last
};

/// `restartOnFail` builds the quest again after a button that it waited for has gone. Whether the quest is there or
/// complete already is for the caller to ask.
QuestHelper CreateQuest(QuestContext& context, const std::string& questId, std::function<void()> restartOnFail = {});

/// A goal with a reward. It appears once all quests before it are complete; empty ids count for nothing. `conditions`
/// adds what the player has to reach. Does nothing when the quest is there or complete already.
void CreateGuideQuest(Contexts& contexts, const std::string& questId, const std::vector<std::string>& prevIds,
                      Text shortDesc, Text longDesc, const std::string& icon,
                      const std::function<CondHelper(CondHelper)>& conditions, std::optional<ResourceList> reward = {});

/// Also gives back the exclusive lock that the quest holds.
void DestroyQuestAndAllSubItems(Contexts& contexts, QuestEntity& quest);

}  // namespace QuestExtension
}  // namespace game
