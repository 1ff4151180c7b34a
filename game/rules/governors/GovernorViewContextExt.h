#pragma once
#include <string>

#include "game/lib/Enums.h"
#include "game/lib/HexCoord.h"

namespace game {

class GameMetaStateEntity;

/// What the governor screens are open for: to browse, or to choose a governor for something. Without a word they serve
/// to browse.
namespace GovernorViewContextExt {

using ViewMode = GovernorViewContext_ViewMode;

ViewMode GetMode();
/// The building or village that a governor is chosen for; Invalid for none.
HexCoord GetTargetPosition();
/// The one that a merge improves, if any.
GameMetaStateEntity* GetTargetGovernor();
/// The trait that a merge raises; empty for none.
std::string GetTargetTrait();
/// The building's slot, or the donor's in a merge; -1 for none.
int GetTargetSlot();

// Each takes the place of whatever held before.
void SetAcademySelectionMode(HexCoord academy);
void SetDeploySelectionMode(HexCoord home, int slot);
void SetNeutralVillageGovernorPreviewMode(HexCoord village);
void SetGovernorMergeSelectMode(GameMetaStateEntity* target, int slot);
void SetTierMergeSelectMode(GameMetaStateEntity* target, int slot, const std::string& traitId);
void ClearMode();

// Whether the governor is a donor of the merge that is being prepared.
bool IsPreselectedInActiveTraitAddMerge(const GameMetaStateEntity* governor);
bool IsPreselectedInActiveTraitUpgradeMerge(const GameMetaStateEntity* governor);

// Take a donor into the merge that is being prepared. One that does not go with the others begins it anew.
/// `traitId` is the one that the player would like to pass on.
void AddToOrReplaceActiveTraitAddMerge(GameMetaStateEntity& governor, const std::string& traitId);
void AddToOrReplaceActiveTraitUpgradeMerge(GameMetaStateEntity& governor);

// The picked donors pass on what they know, and are gone. Without two of them, or while the game is being saved,
// nothing happens.
void ExecuteTraitAddMerge(GameMetaStateEntity& target);
void ExecuteTraitUpgradeMerge(GameMetaStateEntity& target, const std::string& traitId);

}  // namespace GovernorViewContextExt
}  // namespace game
