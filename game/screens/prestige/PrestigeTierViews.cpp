#include "game/screens/prestige/PrestigeTierViews.h"

#include <algorithm>

#include "engine/ui/Registered.h"
#include "game/content/BalanceTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/lib/NumberExt.h"
#include "game/lib/ResourceTools.h"
#include "game/lib/Text.h"
#include "game/lib/TimeSpanExt.h"
#include "game/rules/economy/network/EconomyResult.h"

namespace game {
namespace {

/// As short as tells the two apart.
std::pair<std::string, std::string> FactorTexts(double current, double next) {
    for (const auto text : {NumberExt::ToIdleNumShort, NumberExt::ToIdleNum}) {
        const std::pair texts{text(current), text(next)};
        if (texts.first != texts.second || current >= next) return texts;
    }
    return {NumberExt::ToIdleNumHighDetail(current), NumberExt::ToIdleNumHighDetail(next)};
}

/// Universities, academies and village centres keep what they are brought.
double KeptPerSecond(Contexts& contexts, ResourceType category) {
    ResourceCollectorsContext& carts = *contexts.resourceCollectors;
    if (!carts.hasResourceTransportEconomyResult()) return 0;
    double kept = 0;
    for (const EconomyNetworkNode& building : carts.resourceTransportEconomyResult().Data->WithoutBacklog.Buildings) {
        const BuildingType type = building.BuildingType;
        if (type != BuildingType::University && type != BuildingType::Academy && type != BuildingType::VillageCenter)
            continue;
        for (const HandledResource& good : building.Resources) {
            if (ResourceTools::GetCategory(good.Type) == category)
                kept += ResourceTools::Categories().ValueOf(good.Type) * good.Surplus;
        }
    }
    return kept;
}

double GainPerSecond(Contexts& contexts, ResourceType category) {
    ResourceCollectorsContext& carts = *contexts.resourceCollectors;
    const double stored = carts.hasTotalTransportByType() ? carts.totalTransportByType().Current[category] : 0;
    return stored + KeptPerSecond(contexts, category);
}

std::string EtaText(double missing, double perSecond) {
    constexpr double kMonth = 30 * 86400;
    if (perSecond <= 0 || missing <= 0) return "";
    const double seconds = missing / perSecond;
    return seconds > kMonth ? "> 30 days" : TimeSpanExtension::ToNiceTimeString(engine::TimeSpan::FromSeconds(seconds));
}

}  // namespace

void PrestigeTierView::SetCurrent(double amount) {
    shown_ = target_ = amount;
    Draw(amount);
}

void PrestigeTierView::OnFrame() {
    constexpr double kShareOfWay = 0.05;
    if (shown_ == target_) return;
    const double way = target_ - shown_;
    shown_ = way > 1 ? shown_ + way * kShareOfWay : target_;
    Draw(shown_);
}

PrestigeTierView::Step PrestigeTierView::ShowFactors(const PrestigeResourceTiers& tiers, double amount) {
    const std::vector<double>& thresholds = tiers.Thresholds;
    const auto reached = static_cast<size_t>(std::ranges::upper_bound(thresholds, amount) - thresholds.begin());
    const size_t next = std::min(reached, thresholds.size() - 1);
    const double from = next == 0 ? 0 : thresholds[next - 1], to = thresholds[next];
    amount = std::min(amount, to);
    bar_->SetSize(static_cast<float>((amount - from) / (to - from)));

    const bool isLast = reached == thresholds.size();
    const auto texts = FactorTexts(reached == 0 ? 1 : tiers.Factors[reached - 1], tiers.Factors[next]);
    currentFactor_->SetText("x" + texts.first);
    nextFactor_->SetText(isLast ? "MAX" : "x" + texts.second);
    return {amount, to};
}

void PrestigeResourceTierView::SetCurrent(ResourceType category, double amount) {
    category_ = category;
    PrestigeTierView::SetCurrent(amount);
}

void PrestigeResourceTierView::Draw(double amount) {
    const auto* tiers = BalanceTools::Data().PrestigeResourceTiers.Find(category_);
    if (!tiers || tiers->Thresholds.empty()) return;
    const Step step = ShowFactors(*tiers, amount);
    amount_->SetText(NumberExt::ToIdleNumStable(step.amount) + " / " + NumberExt::ToIdleNumStable(step.next));
    eta_->SetText(EtaText(step.next - step.amount, GainPerSecond(Contexts::sharedInstance(), category_)));
}

void PrestigeLandTierView::Draw(double amount) {
    const int mapId = GameContextExt::GetCurrentMapId(*Contexts::sharedInstance().game);
    const auto& maps = BalanceTools::Data().PrestigeTileCountTiers;
    if (mapId < 0 || static_cast<size_t>(mapId) >= maps.size() || maps[static_cast<size_t>(mapId)].Thresholds.empty()) {
        amount_->SetText(T("ResetScreen/NotOnThisMap"));
        currentFactor_->SetText("x1");
        nextFactor_->SetText("x1");
        return bar_->SetSize(0);
    }
    const Step step = ShowFactors(maps[static_cast<size_t>(mapId)], amount);
    amount_->SetText(std::to_string(static_cast<int64_t>(step.amount)) + " / " +
                     std::to_string(static_cast<int64_t>(step.next)));
}

const engine::Registered<PrestigeResourceTierView> kPrestigeResourceTierView{"PrestigeResourceTierView"};
const engine::Registered<PrestigeLandTierView> kPrestigeLandTierView{"PrestigeLandTierView"};

}  // namespace game
