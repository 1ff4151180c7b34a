#include "game/screens/building/SelectedCellEconomyView.h"

#include "game/entities/Contexts.h"
#include "game/entities/ResourceCollectorsContext.h"

namespace game {

void SelectedCellEconomyView::OnEnabled() {
    SelectedCellView::OnEnabled();
    results_ = Contexts::sharedInstance()
                   .resourceCollectors->GetGroup(ResourceCollectorsMatcher::ResourceTransportEconomyResult)
                   ->Listen(GroupEvent::Added, [this] { ShowSoon(); });
}

void SelectedCellEconomyView::OnDisabled() {
    results_.End();
    SelectedCellView::OnDisabled();
}

SelectedCellEconomyView::Outflow SelectedCellEconomyView::GetEconomyNode(const GameEntity& cell) {
    Contexts& contexts = Contexts::sharedInstance();
    const EconomyNetworkNode* const node = EconomyNetworkNodeExtension::GetNode(cell, contexts);
    if (!node || !node->DoesNodeNotHaveActiveSinks()) return {node, false};
    const EconomyNetworkNode* const withBacklog = EconomyNetworkNodeExtension::GetNodeWithbacklog(cell, contexts);
    return {withBacklog ? withBacklog : node, true};
}

}  // namespace game
