#include <cmath>

#include "engine/time/Clock.h"
#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/NumberExt.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/economy/network/EconomyResult.h"
#include "game/widgets/EnumValue.h"
#include "game/widgets/Res.h"

namespace game {
namespace {

/// What producers of a category are to send beyond what they make.
double Overcommitted(Contexts& contexts, ResourceType category) {
    double amount = 0;
    for (const auto& [cell, rest] :
         contexts.resourceCollectors->resourceTransportUncommitted().AmountPerSecondPerProducer) {
        const GameEntity* producer = rest < 0 ? GridEntityExt::GetGridEntitySafe(*contexts.game, cell) : nullptr;
        if (producer && ResourceTools::GetCategory(EconomyUtils::GetProducedResource(*producer)) == category)
            amount -= rest;
    }
    return amount;
}

}  // namespace

/// Shows under a category's counter how its rate has changed, for three seconds. Further changes in that time add up.
class EconomyDeltaPopupView final : public engine::View {
public:
    ResourceType Type = ResourceType::Food;

    void OnStarted() override {
        Keep(Contexts::sharedInstance()
                 .resourceCollectors->GetGroup(ResourceCollectorsMatcher::ResourceTransportCommitment)
                 ->Listen(GroupEvent::Added, [this] { framesLeft_ = kFramesToSettle; }));
        // Another land has rates of its own.
        Keep(Contexts::sharedInstance().game->GetGroup(GameMatcher::MapVersion)->Listen(GroupEvent::Added, [this] {
            baseline_.reset();
        }));
    }

    void OnFrame() override {
        Contexts& contexts = Contexts::sharedInstance();
        const float now = engine::Clock::Main().Time();
        const bool isOver = pill_->IsActiveSelf() && now - showingSince_ > kShownFor;
        if (isOver) pill_->SetActive(false);
        if ((!isOver && framesLeft_ < 0) || !IsKnown(contexts)) return;
        if (isOver) baseline_ = NetTransport(contexts);
        if (framesLeft_ < 0 || framesLeft_-- > 0) return;
        Check(contexts, now);
    }

private:
    static constexpr int kFramesToSettle = 3;
    static constexpr float kShownFor = 3;

    static bool IsKnown(const Contexts& contexts) {
        return contexts.resourceCollectors->hasResourceTransportUncommitted() &&
               contexts.resourceCollectors->hasTotalTransportByType() && contexts.viewModel->hasTotalProduction() &&
               contexts.game->hasTerrainEntityGrid() && !IsOfTimeAway(*contexts.resourceCollectors);
    }
    /// Such a result has no rates of the running game; one that has follows at once.
    static bool IsOfTimeAway(ResourceCollectorsContext& carts) {
        if (!carts.hasResourceTransportEconomyResult()) return false;
        const EconomyResult& last = *carts.resourceTransportEconomyResult().Data;
        return last.WithoutBacklog.Buildings.empty() && !last.WithBacklog.Buildings.empty();
    }

    double NetTransport(Contexts& contexts) const {
        return contexts.resourceCollectors->totalTransportByType().Current[Type] - Overcommitted(contexts, Type);
    }

    void Check(Contexts& contexts, float now) {
        const double net = NetTransport(contexts);
        if (!baseline_) {
            baseline_ = net;
            return;
        }
        const double change = net - *baseline_;
        const double rate = contexts.resourceCollectors->totalTransportByType().Current[Type];
        const bool isNoticeable = rate > 0 ? std::abs(change / rate) > 0.001 : std::abs(change) > 0.01;
        if (!isNoticeable) return;
        showingSince_ = now;
        delta_->SetText((change > 0 ? "<color=good>+" : "<color=bad>") + NumberExt::ToIdleNumShort(change) +
                        Res::ResTypeToRichText(Type) + "/s");
        pill_->SetActive(true);
    }

    engine::Ref<engine::SceneObject> pill_{this, "pill"};
    engine::Ref<engine::Label> delta_{this, "delta"};
    std::optional<double> baseline_;  // the rate when the last popup closed; none before the first solve
    int framesLeft_ = -1;             // until the next check
    float showingSince_ = 0;
};
const engine::Registered<EconomyDeltaPopupView> kEconomyDeltaPopupView{"EconomyDeltaPopupView",
                                                                       {{"good", &EconomyDeltaPopupView::Type}}};

}  // namespace game
