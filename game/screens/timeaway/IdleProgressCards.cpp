#include "game/screens/timeaway/IdleProgressCards.h"

#include <algorithm>
#include <cmath>

#include "engine/time/Clock.h"
#include "engine/ui/Registered.h"
#include "game/content/Advancement.h"
#include "game/content/Techtree.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/ResourceTools.h"
#include "game/lib/Text.h"
#include "game/lib/TimeSpanExt.h"
#include "game/rules/building/BuildingPrices.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/research/ResearchProgress.h"
#include "game/rules/research/TechStateTools.h"
#include "game/rules/villages/NeutralVillageQuestTools.h"
#include "game/rules/villages/VillageOffers.h"
#include "game/screens/research/TechTreeEntryView.h"
#include "game/widgets/Res.h"

namespace game {
namespace {

/// One level after another is paid from a stock.
struct Levels {
    int steps = 1;      // from the level now to the first that is not paid
    ResourceList cost;  // of that one; empty after the last level
    ResourceList rest;  // for it
};
template <class CostOf>
Levels PayLevels(const ResourceList& stock, int level, int highest, const CostOf& costOf) {
    Levels levels{.rest = stock.Copy()};
    for (; level + levels.steps <= highest; ++levels.steps) {
        levels.cost = costOf(level + levels.steps);
        const bool isLast = level + levels.steps == highest || levels.cost.IsEmpty();
        if (isLast || !EconomyUtils::CanPayCostWithRes(levels.cost, levels.rest)) break;
        levels.rest.SubtractResources(levels.cost);
    }
    return levels;
}

ResourceList Sum(const ResourceList& a, const ResourceList& b) {
    ResourceList sum = a.Copy();
    sum.AddResources(b);
    ResourceTools::SummarizeVirtualInPlace(sum);
    return sum;
}

std::string Percent(float share) { return NumberExt::ToIdleNumShort(std::nearbyint(share * 10'000) / 100) + "% "; }

}  // namespace

// One row

void IdleProgressResultCardContentView::SetGain(CardType type, const ResourceList& gain, bool is2X, HexCoord cell) {
    cardType_ = type;
    cellPosition_ = cell;
    gain_ = gain.Copy();
    if (std::exchange(isFirstData_, false)) currentDisplayedGain_ = ResourceTools::CreateResourceList();
    x2Indicator_->SetActive(is2X);

    const bool isStorage = type == CardType::Storage, isOne = isStorage || type == CardType::University;
    governor_->Object().SetActive(!isOne);
    icon_->Object().SetActive(isOne);
    subGainText_->Object().SetActive(isStorage);
    newLandAmountText_->Object().SetActive(isStorage);
    subIconText_->SetText("");
    nextRefresh_ = 0;
}

void IdleProgressResultCardContentView::OnFrame() {
    constexpr float kInterval = 0.5f;
    const float now = engine::Clock::Main().Time();
    const bool isCounting = CountUp();
    if (!isCounting && now < nextRefresh_) return;
    nextRefresh_ = now + kInterval;
    ShowGain();
    Refresh();
}

/// Answers whether an amount has changed.
bool IdleProgressResultCardContentView::CountUp() {
    bool isCounting = false;
    for (const auto& [type, target] : gain_) {
        const double shown = currentDisplayedGain_[type];
        if (shown == target || !ResourceTools::IsCategory(type)) continue;
        const double next = shown + (target - shown) * 0.05;
        currentDisplayedGain_.SetResource(type, std::abs((next - target) / target) < 0.01 ? target : next);
        isCounting = true;
    }
    return isCounting;
}

void IdleProgressResultCardContentView::ShowGain() {
    std::string text;
    for (const auto& [type, amount] : currentDisplayedGain_) {
        if (!text.empty()) text += "     ";
        text += (amount >= 0 ? "+" : "") + NumberExt::ToIdleNumShort(amount) + Res::ResTypeToRichText(type);
    }
    gainText_->SetText(text);
}

void IdleProgressResultCardContentView::Refresh() {
    Progress progress;
    switch (cardType_) {
        case CardType::Storage:
            progress = RefreshStorage();
            break;
        case CardType::University:
            progress = RefreshUniversity();
            break;
        case CardType::Academy:
            progress = RefreshAcademy();
            break;
        case CardType::Village:
            progress = RefreshVillage();
            break;
    }
    std::string text = Percent(progress.then);
    if (progress.eta > 0 && std::isfinite(progress.eta))
        TimeSpanExtension::AppendEtaString(text, std::nearbyint(progress.eta), true);
    if (!progress.below.empty()) text += "<br><size=-2>" + progress.below;
    progressbarText_->SetText(text);
    progress_->SetDataAnimatePreview(progress.now, progress.then);
}

/// How many tiles the food buys, and how far the next one is.
IdleProgressResultCardContentView::Progress IdleProgressResultCardContentView::RefreshStorage() {
    Contexts& contexts = Contexts::sharedInstance();
    ViewModelContext& models = *contexts.viewModel;
    icon_->SetSprite("land");
    if (!models.hasTotalAvailableResources() || !models.hasNextSettlementCost()) return {};

    ResourceList rest = Sum(models.totalAvailableResources().NormalizedAmount, currentDisplayedGain_);
    const auto [tiles, food] = EconomyUtils::CanBuyLandAmount(contexts, rest[ResourceType::Food]);
    rest.AddResource(ResourceType::Food, -food);
    ResourceList cost = BalanceTools::CoreBuildCost(BuildingType::Settlement,
                                                    tiles + BalanceTools::CostRelevantSettlementAmount(contexts))
                            .Copy();
    Progress progress;
    progress.then = EconomyUtils::CanPayPercent(cost, rest);
    if (tiles == 0) progress.now = EconomyUtils::CanPayPercent(models.nextSettlementCost().BuildCost, rest);
    cost.SubtractResources(currentDisplayedGain_);
    cost.AddResource(ResourceType::Food, food);
    progress.eta = EconomyUtils::ProductionTimeEstimate(contexts, cost).seconds;

    const std::string land(Res::LandHexToRichText());
    const std::string claimable =
        tiles > 0 ? T("Label/ClaimableLand", "<alpha=#77>", "<alpha=#ff>", tiles, land) + " " : "";
    newLandAmountText_->SetText(Format("+{0}", tiles));
    subGainText_->SetText(claimable + T("Label/Next") + " " + land + ":");
    return progress;
}

IdleProgressResultCardContentView::Progress IdleProgressResultCardContentView::RefreshUniversity() {
    Contexts& contexts = Contexts::sharedInstance();
    const GameMetaStateEntity* const research = TechStateTools::GetActiveResearch(*contexts.gameMetaState);
    const TechtreeEntry* const tech = research ? TechStateTools::GetTech(research->techStateInfo().Id) : nullptr;
    icon_->SetSprite(tech ? TechTreeEntryView::GetTechIcon(*tech) : "");
    if (!tech) return {};

    const std::string& id = research->techStateInfo().Id;
    const ResourceList& paid = research->techStateInfo().Paid;
    const int level = TechStateTools::GetCurrentLevel(contexts, id);
    const Levels levels = PayLevels(Sum(paid, currentDisplayedGain_), level, TechStateTools::GetMaxLevel(id),
                                    [&id](int next) { return BalanceTools::GetResearchCost(id, next); });
    ShowLevels(tech->Name(id) + "<br>", level, levels.steps);
    if (levels.cost.IsEmpty()) return {1, 1};

    Progress progress;
    if (levels.steps < 2) progress.now = ResearchProgress::GetResearchPercentCompleted(levels.cost, paid);
    progress.then = ResearchProgress::GetResearchPercentCompleted(levels.cost, levels.rest);
    progress.eta = EconomyUtils::GetResourcePayTimeleftSeconds(
        levels.cost, levels.rest, ResearchProgress::GetResearchPerSecond(*contexts.resourceCollectors).perSecond,
        ResourceType::Science);
    if (!TechStateTools::IsNotImplementedYet(contexts, id)) {
        const double cost = levels.cost[ResourceType::Science];
        progress.below = NumberExt::ToIdleNumShort(std::min(levels.rest[ResourceType::Science], cost)) + " / " +
                         NumberExt::ToIdleNumShort(cost) + Res::ResTypeToRichText(ResourceType::Science);
    }
    return progress;
}

IdleProgressResultCardContentView::Progress IdleProgressResultCardContentView::RefreshAcademy() {
    Contexts& contexts = Contexts::sharedInstance();
    const GameEntity* const academy = GridEntityExt::GetGridEntitySafe(*contexts.game, cellPosition_);
    GameMetaStateEntity* const governor =
        academy ? GovernorTools::GetGovernorInTraining(contexts, *academy) : nullptr;
    if (!governor || !governor->hasLevel() || !governor->hasTxProductId()) return {};

    const GovernorClass kind = TxProductIdExt::GetGovernorClass(governor->txProductId().Data);
    const int level = governor->level().Data;
    const ResourceList& paid = governor->resourceTable().Amount;
    const Levels levels = PayLevels(Sum(paid, currentDisplayedGain_), level, BalanceTools::GovernorMaxLevel(),
                                    [kind](int next) { return BalanceTools::GovernorLevelupCost(kind, next); });
    governor_->SetData(GovernorItemView::ViewMode::WelcomeBackAcademyProgress, governor);
    ShowLevels("", level, levels.steps);
    if (levels.cost.IsEmpty()) return {1, 1};

    const ResourceType category = levels.cost.begin()->T;
    Progress progress;
    if (levels.steps < 2) progress.now = EconomyUtils::CanPayPercent(levels.cost, Sum(paid, {}));
    progress.then = EconomyUtils::CanPayPercent(levels.cost, levels.rest);
    progress.eta = EconomyUtils::GetResourcePayTimeleftSeconds(
        levels.cost, levels.rest, EconomyUtils::GetResourceSurplusPerSecond(*academy, contexts, category), category);
    return progress;
}

IdleProgressResultCardContentView::Progress IdleProgressResultCardContentView::RefreshVillage() {
    Contexts& contexts = Contexts::sharedInstance();
    const GameEntity* const center = GridEntityExt::GetGridEntitySafe(*contexts.game, cellPosition_);
    if (!center || !center->hasResourceTable()) return {};
    governor_->SetData(GovernorItemView::ViewMode::NeutralVillagePreview,
                       NeutralVillageQuestTools::IsGovernorLooted(contexts, *center)
                           ? nullptr
                           : NeutralVillageQuestTools::GetEphemeralGovernor(contexts, *center));
    const ResourceList demand = NeutralVillageQuestTools::GetQuestDemand(contexts, *center);
    if (demand.IsEmpty()) return {};

    const ResourceType category = demand.begin()->T;
    const ResourceList preview = Sum(center->resourceTable().Amount, currentDisplayedGain_);
    return {NeutralVillageQuestTools::QuestPercentDone(contexts, *center), EconomyUtils::CanPayPercent(demand, preview),
            EconomyUtils::GetResourcePayTimeleftSeconds(
                demand, preview, EconomyUtils::GetResourceSurplusPerSecond(*center, contexts, category), category)};
}

void IdleProgressResultCardContentView::ShowLevels(const std::string& name, int level, int steps) {
    const std::string word = T("Label/Lvl");
    subIconText_->SetText(Format("<alpha=#77>{0}{1} {2} ➜ <alpha=#ff>{3} {4}", name, word, level, word, level + steps));
}

// One card

void IdleProgressResultCardView::SetStorageGained(const ResourceList& gain, bool is2X) {
    SetOne("WelcomeBack/Progress/StorageGained", CardType::Storage, gain, is2X);
}
void IdleProgressResultCardView::SetResearchGained(const ResourceList& gain, bool is2X) {
    SetOne("WelcomeBack/Progress/University", CardType::University, gain, is2X);
}
void IdleProgressResultCardView::SetGovernorProgress(const OrderedMap<HexCoord, ResourceList>& gains, bool is2X) {
    SetMany("WelcomeBack/Progress/Academy", CardType::Academy, gains, is2X);
}
void IdleProgressResultCardView::SetNeutralVillageProgress(const OrderedMap<HexCoord, ResourceList>& gains, bool is2X) {
    SetMany("WelcomeBack/Progress/Village", CardType::Village, gains, is2X);
}

void IdleProgressResultCardView::SetOne(std::string_view headline, CardType type, const ResourceList& gain, bool is2X) {
    SetMany(headline, type, {{HexCoord::Invalid, gain}}, is2X);
}

void IdleProgressResultCardView::SetMany(std::string_view headline, CardType type,
                                         const OrderedMap<HexCoord, ResourceList>& gains, bool is2X) {
    headline_->SetText(T(headline));
    rows_.Show(gains, [&](IdleProgressResultCardContentView& row, const auto& gain) {
        row.SetGain(type, gain.second, is2X, gain.first);
    });
}

void IdleProgressResultCardView::Reset() {
    for (size_t i = 0; i < rows_.Count(); ++i) rows_.At(i).Reset();
}

// All cards

IdleProgressResultCardView& FastForwardResultViewLayouter::Slot(size_t index) const {
    if (firstCards_.size() != 2 || secondCards_.size() != 2) throw std::runtime_error("Setup problem");
    return *(index < 2 ? firstCards_[index] : secondCards_[index - 2]);
}

void FastForwardResultViewLayouter::SetData(const IdleProgress& progress, bool is2X) {
    const auto hasGains = [](const OrderedMap<HexCoord, ResourceList>& gains) {
        return std::ranges::any_of(gains, [](const auto& gain) { return !gain.second.IsEmpty(); });
    };
    const bool hasStorage = !progress.storage.IsEmpty(), hasResearch = !progress.research.IsEmpty();
    const bool hasAcademies = hasGains(progress.academies), hasVillages = hasGains(progress.villages);
    const int count = hasStorage + hasResearch + hasAcademies + hasVillages;

    Slot(3).SetStorageGained(progress.storage, is2X);
    for (const size_t slot : {0, 1, 2}) Slot(slot).Object().SetActive(false);
    firstRow_->SetActive(count > 2);
    size_t next = count > 2 ? 0 : 2;
    const auto take = [&]() -> IdleProgressResultCardView& {
        IdleProgressResultCardView& card = Slot(next++);
        card.Object().SetActive(true);
        return card;
    };
    if (hasResearch) take().SetResearchGained(progress.research, is2X);
    if (hasAcademies) take().SetGovernorProgress(progress.academies, is2X);
    if (hasVillages) take().SetNeutralVillageProgress(progress.villages, is2X);
}

void FastForwardResultViewLayouter::Reset() {
    for (const size_t slot : {0, 1, 2, 3}) Slot(slot).Reset();
}

const engine::Registered<IdleProgressResultCardContentView> kRow{"IdleProgressResultCardContentView"};
const engine::Registered<IdleProgressResultCardView> kCard{"IdleProgressResultCardView"};
const engine::Registered<FastForwardResultViewLayouter> kLayouter{"FastForwardResultViewLayouter"};

}  // namespace game
