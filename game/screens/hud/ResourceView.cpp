#include "game/screens/hud/ResourceView.h"

#include <cmath>

#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/NumberExt.h"
#include "game/widgets/EnumValue.h"
#include "game/widgets/Res.h"

namespace game {

void ResourceView::OnStarted() {
    Contexts& contexts = Contexts::sharedInstance();
    const auto mark = [this] { isDirty_ = true; };
    Keep(contexts.resourceCollectors->GetGroup(ResourceCollectorsMatcher::TotalTransportByType)
             ->Listen(GroupEvent::Added, mark));
    Keep(contexts.viewModel->GetGroup(ViewModelMatcher::TotalAvailableResources)->Listen(GroupEvent::Added, mark));
    icon_->SetSprite(Res::ResTypeToSprite(Type));
    Refresh();
}

void ResourceView::OnFrame() {
    if (std::exchange(isDirty_, false)) Refresh();
}

void ResourceView::Refresh() {
    constexpr double kLeastRate = 0.01;
    Contexts& contexts = Contexts::sharedInstance();
    if (!contexts.viewModel->hasTotalAvailableResources()) return;
    written_.clear();
    written_ += NumberExt::ToIdleNum(contexts.viewModel->totalAvailableResources().NormalizedAmount[Type]);
    ResourceCollectorsContext& carts = *contexts.resourceCollectors;
    const double rate = carts.hasTotalTransportByType() ? carts.totalTransportByType().Current[Type] : 0;
    if (!carts.hasTotalTransportByType()) {
        written_ += "\n<size=78%><color=good>+0/s";
    } else if (std::abs(rate) > kLeastRate) {
        written_ += rate >= 0 ? "\n<size=78%><color=good>+" : "\n<size=78%><color=bad>";
        written_ += NumberExt::ToIdleNumShort(rate);
        written_ += "/s";
    }
    text_->SetText(written_);
}

const engine::Registered<ResourceView> kResourceView{"ResourceView", {{"good", &ResourceView::Type}}};
const engine::Registered<ResourcePanel> kResourcePanel{"ResourcePanel"};

}  // namespace game
