/*
 * Shows one technology as a box in the tree, with its name, icon, cost or obstacle, level,
 * progress and border. SetData picks the technology and draws at once if the box is active;
 * otherwise dirty_ keeps the work for OnEnabled. Changes to this technology or a prerequisite go
 * through SetData again, while changes to settings or to certain buildings only set dirty_. Draw
 * takes lock, cost and marks from GetState and finishes with the border, which is also refreshed
 * on its own when the active research changes.
 */
#include "game/screens/research/TechTreeEntryView.h"

#include <algorithm>

#include "engine/ui/Registered.h"
#include "game/content/Advancement.h"
#include "game/content/BalanceTools.h"
#include "game/content/Production.h"
#include "game/content/Techtree.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/NumberExt.h"
#include "game/lib/Text.h"
#include "game/rules/research/TechStateTools.h"
#include "game/screens/research/TechTreeLayout.h"
#include "game/widgets/Res.h"

namespace game {
namespace {

std::string Cost2String(const ResourceList& cost) {
    std::string text;
    for (const auto& [type, amount] : cost) {
        // Written as a negation so that an amount that is not a number is skipped along with zero
        // and negative ones.
        if (!(amount > 0)) continue;
        if (!text.empty()) text += "    ";
        text += Res::ResTypeToRichText(type) + NumberExt::ToIdleNum(amount);
    }
    return text;
}

std::string Missing(const std::string& text) { return "<sprite name=lock> <style=\"missingresource\">" + text; }

std::string_view SkinOf(TechSubTree subtree) {
    constexpr std::string_view kSkins[] = {"tech.food", "tech.material", "tech.science"};
    // A subtree beyond the table gets the last skin: an index of 5 is cut to 2.
    return kSkins[std::min(static_cast<size_t>(subtree), std::size(kSkins) - 1)];
}

}  // namespace

// An empty result means no icon, and Draw then hides the picture. Types that have icons for
// certain buildings only must therefore return empty for the rest.
std::string TechTreeEntryView::GetTechIcon(const TechtreeEntry& tech) {
    using enum BuildingType;
    const auto isOneOf = [&](std::initializer_list<BuildingType> types) {
        return std::ranges::find(types, tech.Building) != types.end();
    };
    switch (tech.Type) {
        case TechType::Generator:
        case TechType::Refinery:
        case TechType::Adjacency:
            return Res::ResTypeToSprite(BalanceTools::ProducedResource(tech.Building));
        case TechType::Transport:
            return Res::ResTypeToSprite(BalanceTools::CollectedResourceCategoryForBuildingType(tech.Building));
        case TechType::TileUnlock:
            return Res::TerrainTypeToSprite(tech.Terrain);
        case TechType::Infrastructure:
            if (tech.Building == University) return Res::ResTypeToSprite(ResourceType::Science);
            return isOneOf({Castle, Academy, VillageCenter, TradingPost}) ? Res::BuildingTypeToSprite(tech.Building)
                                                                          : "";
        case TechType::Connector:
            return isOneOf({Tunnel, Bridge}) ? Res::BuildingTypeToSprite(tech.Building) : "";
        default:
            return "";
    }
}

void TechTreeEntryView::OnStarted() {
    Contexts& contexts = Contexts::sharedInstance();
    GameMetaStateContext& meta = *contexts.gameMetaState;
    auto* states =
        meta.GetGroup(GameMetaStateMatcher::AllOf(GameMetaStateMatcher::Level, GameMetaStateMatcher::TechStateInfo));
    Keep(states->Listen(GroupEvent::AddedOrRemoved,
                        [this](const GameMetaStateEntity& state, int, void*) { TechInfoChanged(state); }));
    // Starting or pausing changes only the glow and the skin, so a full Draw is not needed.
    Keep(meta.GetGroup(GameMetaStateMatcher::TechResearchActive)->Listen(GroupEvent::AddedOrRemoved, [this] {
        UpdateActiveBorder();
    }));

    // What changes on the map is seen when the tree is opened again.
    Listen(contexts.appState->GetGroup(AppStateMatcher::SystemSettings)->OnEntityAdded,
           [this](auto&&...) { dirty_ = true; });
    Listen(contexts.game->GetGroup(GameMatcher::AllOf(GameMatcher::Building, GameMatcher::Level))->OnEntityAdded,
           [this](const GameEntity& cell, int, void*) {
               const BuildingType type = cell.building().Data;
               // Or-ing keeps a redraw that is already pending; a plain assignment would drop it
               // when some other building is placed next.
               dirty_ |= type == BuildingType::University || type == BuildingType::Castle;
           });
}

void TechTreeEntryView::OnEnabled() {
    if (std::exchange(dirty_, false)) Draw();
}

void TechTreeEntryView::TechInfoChanged(const GameMetaStateEntity& state) {
    // The group also reports removals, and by then the state may have lost the component that is
    // read below.
    if (!state.hasTechStateInfo()) return;
    const std::string& changed = state.techStateInfo().Id;
    const TechtreeEntry* const tech = TechStateTools::GetTech(techId_);
    // A prerequisite's new level can lift the lock on this box, so its changes count as well as
    // this technology's own.
    const bool isNeeded = tech && std::ranges::find(tech->Prereq, changed) != tech->Prereq.end();
    if (changed == techId_ || isNeeded) SetData(techId_);
}

void TechTreeEntryView::SetData(const std::string& techId) {
    techId_ = techId;
    // An inactive box is not drawn now; OnEnabled finds the flag and draws it when it appears.
    dirty_ = !Object().IsActive();
    if (!dirty_) Draw();
}

// The first reason that applies decides the text, so the order of the checks is the order of
// importance. The cost is looked up last, when a next level is known to exist.
TechTreeEntryView::State TechTreeEntryView::GetState() const {
    Contexts& contexts = Contexts::sharedInstance();
    const int castleLevel = TechStateTools::IsTechUnlockedFromCastle(techId_);
    const int level = TechStateTools::GetCurrentLevel(contexts, techId_);
    // Content to come locks the box only at level 0; a technology that already has levels keeps
    // its normal look and just shows the message.
    if (TechStateTools::IsNotImplementedYet(contexts, techId_)) return {Missing(T("Label/ComingSoon")), level == 0};
    if (castleLevel > TechStateTools::GetCastleLevel(contexts))
        return {Missing(T("Label/CastleUnlockReq", castleLevel)), true};
    if (TechStateTools::HasMissingDependencies(contexts, techId_)) return {Missing(T("Label/Locked")), true};
    if (TechStateTools::IsComplete(contexts, techId_)) return {};
    // At level 0 the box is marked new and shows the cost of level 1; at level 2 it is marked for
    // an upgrade and shows the cost of level 3.
    return {Cost2String(BalanceTools::GetResearchCost(techId_, level + 1)), false, level == 0, level > 0};
}

void TechTreeEntryView::Draw() {
    // The raw id is put in first, so an id without a technology still shows something; a known one
    // is overwritten with its name below.
    title_->SetText(techId_);
    const TechtreeEntry* const tech = TechStateTools::GetTech(techId_);
    if (!tech) return;
    const State state = GetState();
    // Has to be set before UpdateActiveBorder runs, which picks the skin from it, and it is kept
    // because that method is also called without Draw.
    isLocked_ = state.isLocked;
    cost_->SetText(state.cost);
    newMark_->SetActive(state.isNew);
    upgradeMark_->SetActive(state.canUpgrade);
    const GameMetaStateEntity* const entity =
        Contexts::sharedInstance().gameMetaState->GetEntityWithTechStateInfo(techId_);
    const bool hasLevel = entity && entity->hasLevel();
    levelMark_->SetActive(hasLevel);
    if (hasLevel) level_->SetText(T("Research/Level", entity->level().Data));
    title_->SetText(tech->Name(techId_));
    const std::string icon = GetTechIcon(*tech);
    icon_->SetSprite(icon);
    icon_->SetGrey(isLocked_);
    icon_->Object().SetActive(!icon.empty());
    ShowNeedsElsewhere(*tech);
    UpdateActiveBorder();
    // The bar appears once something has been paid toward the next level, so untouched
    // technologies stay without one.
    progress_->Object().SetActive(entity && !entity->techStateInfo().Paid.IsEmpty());
    progress_->SetData(techId_);
}

/// No line leads to other pages.
void TechTreeEntryView::ShowNeedsElsewhere(const TechtreeEntry& tech) {
    std::string text;
    for (const auto& [id, level] : TechTreeLayout::NeedsElsewhere(BalanceTools::Data().Techtree, tech)) {
        // Needs that are already met are left out, so the mark disappears when the last of them is
        // reached.
        if (TechStateTools::GetCurrentLevel(Contexts::sharedInstance(), id) >= level) continue;
        const std::string icon = GetTechIcon(*TechStateTools::GetTech(id));
        // The level follows the icon only when it is above 1: a need of level 3 shows the icon and
        // 3, a need of level 1 the icon alone.
        text += (text.empty() ? "" : " ") + ("<sprite name=" + icon + ">") + (level > 1 ? std::to_string(level) : "");
    }
    elsewhereMark_->SetActive(!text.empty());
    elsewhere_->SetText(text);
}

void TechTreeEntryView::UpdateActiveBorder() {
    const TechtreeEntry* const tech = TechStateTools::GetTech(techId_);
    if (!tech) return;
    const bool isActive = TechStateTools::IsActiveResearch(*Contexts::sharedInstance().gameMetaState, techId_);
    glow_->SetActive(isActive);
    // Being active outranks being locked, and the subtree's own skin is used when neither holds.
    box_->SetSkin(isActive ? "tech.active" : isLocked_ ? "tech.locked" : SkinOf(tech->Subtree));
}

const engine::Registered<TechTreeEntryView> kTechTreeEntryView{"TechTreeEntryView"};

}  // namespace game
