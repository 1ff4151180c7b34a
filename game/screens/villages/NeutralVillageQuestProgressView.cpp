#include "game/screens/villages/NeutralVillageQuestProgressView.h"

#include <algorithm>
#include <cmath>

#include "engine/time/Routine.h"
#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/lib/NumberExt.h"
#include "game/lib/ResourceTools.h"
#include "game/lib/Text.h"
#include "game/lib/TimeSpanExt.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/villages/NeutralVillageQuestTools.h"
#include "game/rules/villages/VillageOffers.h"
#include "game/rules/villages/VillageRules.h"
#include "game/rules/villages/VillageTools.h"
#include "game/screens/governors/GovernorAssetProvider.h"
#include "game/widgets/Res.h"

namespace game {

using namespace NeutralVillageQuestTools;

void NeutralVillageQuestProgressView::OnCreated() {
    for (size_t i = 0; i < segments_.size(); ++i) {
        Listen(segments_[i]->GetToggle()->Changed(), [this, i](bool isOn) {
            if (isOn) SetSegmentForEtaAndCostPreview(i);
        });
    }
}

void NeutralVillageQuestProgressView::OnStarted() {
    Keep(Contexts::sharedInstance()
             .resourceCollectors->GetGroup(ResourceCollectorsMatcher::ResourceTransportEconomyResult)
             ->Listen(GroupEvent::Added, [this](auto&&...) { dirty_ = true; }));
}

void NeutralVillageQuestProgressView::OnLateFrame() {
    if (std::exchange(dirty_, false)) UpdateBar(Contexts::sharedInstance());
}

void NeutralVillageQuestProgressView::SelectSegment(size_t index) {
    engine::Toggle& toggle = *segments_[index]->GetToggle();
    if (toggle.IsOn()) return SetSegmentForEtaAndCostPreview(index);
    toggle.SetOn(true);
}

void NeutralVillageQuestProgressView::SetSegmentForEtaAndCostPreview(size_t index) {
    etaTargetSegment_ = index;
    dirty_ = true;
}

void NeutralVillageQuestProgressView::UpdateBar(Contexts& contexts) {
    GameEntity* const center = GridEntityExt::GetSelectedCellEntity(contexts);
    const GameMetaStateEntity* const governor = center ? GetEphemeralGovernor(contexts, *center) : nullptr;
    if (!governor) return;
    GameMetaStateContext& meta = *contexts.gameMetaState;
    const int mapId = GameContextExt::GetCurrentMapId(*contexts.game);
    const ResourceType category = GovernorTools::GetGovernorResourceType(*governor);
    const double demand = QuestResourceDemandForGovernor(meta, mapId, *FindSlot(contexts, *center),
                                                         GameContextExt::GetGameTime(*contexts.game));
    const auto tiles = static_cast<size_t>(
        std::clamp(BalanceTools::NeutralVillageCenterTileCount(mapId, *center), 1, static_cast<int>(segments_.size())));
    const bool isLooted = IsGovernorLooted(contexts, *center);
    ShowSegments(static_cast<size_t>(VillageTools::VillageTilesUsed(contexts, *center)), tiles, isLooted, *governor);
    if (center != lastShown_.Get()) ShowNewVillage(*center, tiles);

    ResourceList delivered;
    if (GovernorQuestState::I* const quest = GetQuestState(contexts, *center); quest && center->hasResourceTable()) {
        delivered.CopyFrom(center->resourceTable().Amount);
        ResourceTools::SummarizeVirtualInPlace(delivered);
        quest->LastPaid.CopyFrom(delivered);
    }
    const bool isLast = etaTargetSegment_ + 1 >= segments_.size();
    const int tilesUntilThere = static_cast<int>(etaTargetSegment_) + 1;
    name_->SetText(!isLast    ? T("Label/QuestClaimALandStep", Plural{tilesUntilThere}, tilesUntilThere)
                   : isLooted ? T("Label/QuestClaimCenterNoGovStep")
                              : T("Label/QuestClaimCenterAndGovStep"));
    const double cost = isLast ? demand : demand / static_cast<double>(tiles) * tilesUntilThere;
    const float share = QuestPercentDone(contexts, *center);
    const std::string& sign = Res::ResTypeToRichText(category);
    std::string eta, amounts;
    if (share < 1)
        amounts = sign + " " + NumberExt::ToIdleNumShort(delivered[category]) + " / " + NumberExt::ToIdleNumShort(cost);
    if (IsQuestActive(*center) && contexts.resourceCollectors->hasResourceTransportEconomyResult()) {
        const double gain = EconomyUtils::GetResourceSurplusPerSecond(*center, contexts, category);
        const double left = EconomyUtils::GetResourcePayTimeleftSeconds({{category, cost}}, delivered, gain, category);
        if (std::isinf(left)) {
            eta = "<color=#FF581C>" + T("Label/NoQuestConsumption", sign);
        } else if (left > 0) {
            TimeSpanExtension::AppendEtaString(eta, std::nearbyint(left), true);
        }
        if (gain != 0) amounts += "\n<size=-4><color=good>(+" + NumberExt::ToIdleNumShort(gain) + " " + sign + "/s)";
    } else if (share >= 1) {
        eta = T("Label/QuestCompleted");
    }
    resourceAmount_->SetText(amounts);
    text_->SetText(eta);
    time_->SetActive(!eta.empty());
    slider_->SetProgress(share, true);
}

void NeutralVillageQuestProgressView::ShowNewVillage(const GameEntity& center, size_t tiles) {
    lastShown_ = const_cast<GameEntity*>(&center);
    Contexts& contexts = Contexts::sharedInstance();
    const GovernorQuestState::I* const quest = GetQuestState(contexts, center);
    // As it was when the player looked last: what has come since moves the bar.
    slider_->SetProgress(quest ? EconomyUtils::CanPayPercent(quest->Cost, quest->LastPaid) : 0, false);
    SelectSegment(segments_.size() - 1);
    if (going_) StopRoutine(going_);
    going_ = StartRoutine(GoThroughSegments(tiles - 1));
}

engine::Routine NeutralVillageQuestProgressView::GoThroughSegments(size_t last) {
    constexpr float kEach = 0.2f;
    for (size_t i = 0; i < last; ++i) {
        SelectSegment(i);
        co_await engine::Seconds(kEach);
    }
    SelectSegment(segments_.size() - 1);
}

void NeutralVillageQuestProgressView::ShowSegments(size_t used, size_t tiles, bool isLooted,
                                                   const GameMetaStateEntity& governor) {
    for (size_t i = 0; i + 1 < segments_.size(); ++i) {
        segments_[i]->Object().SetActive(i + 1 < tiles);
        i < used ? segments_[i]->MakeGrey() : segments_[i]->MakeGreen();
    }
    segments_[segments_.size() - 1]->SetIcon(isLooted ? "village"
                                                      : GovernorAssetProvider::Instance()->FaceOf(governor));
}

const engine::Registered<NeutralVillageQuestProgressView> kNeutralVillageQuestProgressView{
    "NeutralVillageQuestProgressView"};

}  // namespace game
