/*
 * Draws how far one technology is toward its next level. SetData and the entity listeners do no
 * drawing: they set dirty_, and OnFrame turns that flag into a single UpdateBar, so many changes
 * within a frame cost one redraw. UpdateBar reads the level, the cost and what is paid afresh from
 * the contexts, fills the labels and the bar, and leaves the main text to ShowProgress. An id
 * without a technology ends in ShowNothing instead.
 */
#include "game/screens/research/ResearchProgressView.h"

#include <cmath>

#include "engine/ui/Registered.h"
#include "game/content/Advancement.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/NumberExt.h"
#include "game/lib/Text.h"
#include "game/lib/TimeSpanExt.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/research/ResearchProgress.h"
#include "game/rules/research/TechStateTools.h"
#include "game/widgets/Res.h"

namespace game {
namespace {

// The labels are optional, so a layout may lack any of them; going through here spares the callers
// a null check.
void Set(const engine::Ref<engine::Label>& label, std::string_view text) {
    if (label) label->SetText(text);
}

std::string LevelName(int level) { return T("Label/Lvl") + " " + std::to_string(level); }

}  // namespace

void ResearchProgressView::SetData(const std::string& techId) {
    techId_ = techId;
    dirty_ = true;
}

void ResearchProgressView::OnStarted() {
    Contexts& contexts = Contexts::sharedInstance();
    const auto redraw = [this] { dirty_ = true; };
    // This fires for every technology's state, so the id is compared to keep other technologies
    // from causing redraws.
    Listen(contexts.gameMetaState->GetGroup(GameMetaStateMatcher::TechStateInfo)->OnEntityAdded,
           [this](const GameMetaStateEntity& state, int, void*) {
               if (state.techStateInfo().Id == techId_) dirty_ = true;
           });
    Keep(contexts.gameMetaState->GetGroup(GameMetaStateMatcher::TechResearchActive)
             ->Listen(GroupEvent::AddedOrRemoved, redraw));
    // showEta is read once here, so it must be set before the view starts; turned on later, the
    // time left would not follow changes in transport.
    if (!showEta) return;
    Keep(contexts.resourceCollectors->GetGroup(ResourceCollectorsMatcher::ResourceTransportEconomyResult)
             ->Listen(GroupEvent::Added, redraw));
}

void ResearchProgressView::OnFrame() {
    // The flag is cleared before drawing, so a change that arrives during UpdateBar is kept for
    // the next frame.
    if (std::exchange(dirty_, false)) UpdateBar();
}

void ResearchProgressView::ShowNothing() {
    for (const Text* label : {&currentLevel_, &nextLevel_, &resourceAmount_, &techName_, &uniConsumption_})
        Set(*label, "");
    Set(text_, T("Research/NoActiveResearch"));
    bar_->Reset();
}

void ResearchProgressView::UpdateBar() {
    Contexts& contexts = Contexts::sharedInstance();
    if (!TechStateTools::GetTech(techId_)) return ShowNothing();
    const GameMetaStateEntity* const entity = contexts.gameMetaState->GetEntityWithTechStateInfo(techId_);
    // Without an entity the state is null: both level labels stay blank and nothing counts as
    // paid.
    const TechStateInfo* const state = entity ? &entity->techStateInfo() : nullptr;
    const int level = TechStateTools::GetCurrentLevel(contexts, techId_);
    const bool isComplete = TechStateTools::IsComplete(contexts, techId_);
    Set(currentLevel_, state ? LevelName(level) : "");
    Set(nextLevel_, state && !isComplete ? LevelName(level + 1) : "");
    Set(techName_, ResearchProgress::GetCurrentResearchNameAndLevel(contexts));
    // Cleared up front because ShowProgress leaves this label alone when no time is shown, and the
    // old consumption would stay.
    Set(uniConsumption_, "");
    Set(resourceAmount_, "");
    // Must come before the cost is looked up, since a complete technology has no level + 1 to pay
    // for.
    if (isComplete) {
        Set(text_, "");
        return bar_->SetData(1);
    }

    const ResourceList cost = BalanceTools::GetResearchCost(techId_, level + 1);
    const ResourceList paid = state ? state->Paid : ResourceList{};
    if (!TechStateTools::IsNotImplementedYet(contexts, techId_)) {
        Set(resourceAmount_, NumberExt::ToIdleNumShort(paid[ResourceType::Science]) + " / " +
                                 NumberExt::ToIdleNumShort(cost[ResourceType::Science]) +
                                 Res::ResTypeToRichText(ResourceType::Science));
    }
    const float share = ResearchProgress::GetResearchPercentCompleted(cost, paid);
    ShowProgress(share, cost, paid);
    bar_->SetData(share);
}

void ResearchProgressView::ShowProgress(float share, const ResourceList& cost, const ResourceList& paid) {
    Contexts& contexts = Contexts::sharedInstance();
    // Rounds to two decimals of a percent: a share of 0.45678 becomes 4568 and then 45.68.
    std::string text = NumberExt::ToIdleNumShort(std::nearbyint(share * 10'000) / 100) + "%";
    // The rate is asked for only when the economy has a result and this very technology is being
    // researched; otherwise the percentage stands alone.
    const bool isTimed = showEta && TechStateTools::IsActiveResearch(*contexts.gameMetaState, techId_) &&
                         contexts.resourceCollectors->hasResourceTransportEconomyResult();
    if (!isTimed) return Set(text_, text);

    const auto [perSecond, universities] = ResearchProgress::GetResearchPerSecond(*contexts.resourceCollectors);
    const double left = EconomyUtils::GetResourcePayTimeleftSeconds(cost, paid, perSecond, ResourceType::Science);
    const std::string& science = Res::ResTypeToRichText(ResourceType::Science);
    std::string consumption;
    // Infinity means that no science flows in. It cannot be written as a time, so a message takes
    // its place; with 0 left neither is added.
    if (std::isinf(left)) {
        consumption = T("Research/NoUniversityConsuming", science);
    } else if (left > 0) {
        text += " ";
        TimeSpanExtension::AppendEtaString(text, std::nearbyint(left), true);
        consumption = T("Research/ActiveConsumption", BuildingTypeTools::GetName(BuildingType::University, true),
                        NumberExt::ToIdleNumShort(perSecond), science);
    }
    // With a label of its own the consumption goes there, even when empty; without one it becomes
    // a smaller second line of the main text.
    if (uniConsumption_) {
        uniConsumption_->SetText(consumption);
    } else if (!consumption.empty()) {
        text += "\n<size=-2>" + consumption;
    }
    Set(text_, text);
}

const engine::Registered<ResearchProgressView> kResearchProgressView{"ResearchProgressView",
                                                                     {{"showEta", &ResearchProgressView::showEta}}};

}  // namespace game
