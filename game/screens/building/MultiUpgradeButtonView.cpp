#include "game/screens/building/MultiUpgradeButtonView.h"

#include <cmath>

#include "engine/ui/Box.h"
#include "engine/ui/Registered.h"
#include "game/content/BuildingCosts.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/Text.h"
#include "game/lib/TimeSpanExt.h"
#include "game/rules/building/BuildingPrices.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/screens/building/UpgradeTargets.h"
#include "game/screens/building/UpgradeTexts.h"
#include "game/widgets/Res.h"

namespace game {
namespace {

constexpr size_t kSlots = 4;

std::string_view SkinFor(const SelectedGridCellBuildInfo& info, int target) {
    return UpgradeTargets::HasNextTier(info) && target >= info.NextBoostLevel ? "next" : "go";
}

/// When it can be paid, and what it waits for.
std::string TimeText(const ResourceList& cost) {
    const EconomyUtils::Estimate estimate = EconomyUtils::ProductionTimeEstimate(Contexts::sharedInstance(), cost);
    if (!(estimate.seconds > 0) || !std::isfinite(estimate.seconds)) return "";
    std::string text = cost.Count() > 2 ? " <nobr>" : "<br>";
    text += TimeSpanExtension::ToNiceShortTimeStringClampedToYear(estimate.seconds);
    if (cost.Count() >= 2 && estimate.slowest != ResourceType::Count)
        text += " (" + Res::ResTypeToRichText(estimate.slowest) + ")";
    return text;
}

}  // namespace

void MultiUpgradeButtonView::OnCreated() {
    slots_.OnMade = [this](Slot& slot) {
        Listen(slot.button->Clicked(), [this, &slot] {
            slot.button->ShowAnew();  // with a further step, and its price
            ButtonClicked.Raise(slot.levels);
        });
    };
    Listen(max_->Clicked(), [this] { ButtonClicked.Raise(maxLevels_); });
}

void MultiUpgradeButtonView::Hide() {
    isOpen_ = false;
    Object().SetActive(false);
}

void MultiUpgradeButtonView::SetData(const SelectedGridCellBuildInfo& info) {
    if (!isOpen_) return;
    const int maxLevel = BalanceTools::GetMaxLevelForBuildingType(info.Type, Contexts::sharedInstance());
    if (info.Level >= maxLevel) return Hide();

    Object().SetActive(true);
    const std::vector<int> steps = UpgradeTargets::Choose(info.Type, info.Level, info.MaxUpgrade, maxLevel);
    for (size_t i = 0; i < kSlots; ++i) {
        Slot& slot = slots_.At(i);
        slot.button->Object().SetActive(i < steps.size());
        if (i < steps.size()) ShowTarget(slot, info, steps[i]);
    }
    ShowMax(info);
}

void MultiUpgradeButtonView::ShowTarget(Slot& slot, const SelectedGridCellBuildInfo& info, int levels) {
    const ResourceList cost = BalanceTools::UpgradeCost(info.Type, info.Level, levels);
    const bool canPay = info.MaxUpgrade >= levels;
    const int target = info.Level + levels;
    slot.levels = levels;
    slot.button->SetInteractable(canPay);
    slot.face->SetSkin(SkinFor(info, target));
    slot.target->SetText(canPay ? Format("➜{0}", target) : Format("➜{0}<size=-4>", target) + TimeText(cost));
    slot.cost->SetText(UpgradeTexts::Price(cost, info.ResourcesAvailable));
}

void MultiUpgradeButtonView::ShowMax(const SelectedGridCellBuildInfo& info) {
    if (info.Pos != std::exchange(lastCell_, info.Pos)) max_->ResetConfirm();
    maxLevels_ = info.MaxUpgrade;
    max_->Object().SetActive(maxLevels_ > 0);
    if (maxLevels_ <= 0) return;

    const ResourceList cost = BalanceTools::UpgradeCost(info.Type, info.Level, maxLevels_);
    const int target = info.Level + maxLevels_;
    maxTarget_->SetText(cost.Count() < 3 ? Format("➜{0}<br><size=-4>{1}", target, T("Label/Max"))
                                         : Format("➜{0}", target));
    maxCost_->SetText(UpgradeTexts::Price(cost, info.ResourcesAvailable));
    maxFace_->SetSkin(SkinFor(info, target));
    AppStateContext& app = *Contexts::sharedInstance().appState;
    max_->DisableConfirmation = app.hasSystemSettings() && app.systemSettings().SkipConfirmMaxUpgrade;
}

const engine::Registered<MultiUpgradeButtonView> kMultiUpgradeButtonView{"MultiUpgradeButtonView"};

}  // namespace game
