#include "game/screens/building/GlobalResourceTargetProgressSliderView.h"

#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/entities/ViewModelContext.h"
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
    if (models.hasTotalAvailableResources())
        bar_->SetSize(EconomyUtils::CanPayPercent(target_, models.totalAvailableResources().NormalizedAmount));
}

const engine::Registered<GlobalResourceTargetProgressSliderView> kTargetProgressView{
    "GlobalResourceTargetProgressSliderView"};

}  // namespace game
