#pragma once
#include "game/rules/economy/network/EconomyNetwork.h"
#include "game/widgets/SelectedCellObserverView.h"

namespace game {

/// A part of a panel that shows what the economy makes of the selected building: it looks again at each new result.
class SelectedCellEconomyView : public SelectedCellView {
public:
    void OnEnabled() override;
    void OnDisabled() override;

protected:
    struct Outflow {
        const EconomyNetworkNode* node = nullptr;  // none as long as nobody knows
        bool isHeldBack = false;                   // nothing of what is made anew leaves
    };
    /// Where nothing leaves, the stock may still do: then it is the building's place in the network with backlog.
    static Outflow GetEconomyNode(const GameEntity& cell);

private:
    engine::Subscription results_;
};

}  // namespace game
