#include "game/screens/building/GlobalResourceTargetProgressSliderView.h"

#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/NumberExt.h"
#include "game/rules/economy/EconomyUtils.h"

namespace game {

void GlobalResourceTargetProgressSliderView::SetData(const ResourceList& target) {
    target_.CopyFrom(target);
    Show();
}

void GlobalResourceTargetProgressSliderView::OnEnabled() {
    stocks_ = Contexts::sharedInstance()
                  .viewModel->GetGroup(ViewModelMatcher::TotalAvailableResources)
                  ->Listen(GroupEvent::Added, [this] { Show(); });
    Show();
}

void GlobalResourceTargetProgressSliderView::Show() {
    ViewModelContext& models = *Contexts::sharedInstance().viewModel;
    if (target_.Sum() == 0) return bar_->SetSize(1);
    if (!models.hasTotalAvailableResources()) return;
    const ResourceList& stock = models.totalAvailableResources().NormalizedAmount;
    bar_->SetSize(EconomyUtils::CanPayPercent(target_, stock));
    if (!amounts_) return;
    const auto& [type, amount] = *target_.begin();
    amounts_->SetText(NumberExt::ToIdleNumShort(stock[type]) + " / " + NumberExt::ToIdleNumShort(amount));
}

const engine::Registered<GlobalResourceTargetProgressSliderView> kTargetProgressView{
    "GlobalResourceTargetProgressSliderView"};

}  // namespace game
