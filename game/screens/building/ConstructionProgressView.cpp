#include <vector>

#include "engine/tween/Tween.h"
#include "engine/ui/Bars.h"
#include "engine/ui/Registered.h"
#include "game/rules/building/ConstructionExtension.h"
#include "game/widgets/SelectedCellObserverView.h"

namespace game {

/// How much of the selected cell's construction has been paid. The bar takes one step after another, so that none is
/// missed; it may show only the constructions that automate the production, or the transport.
class ConstructionProgressView final : public SelectedCellObserverView {
public:
    bool onlyProductionAutomation = false, onlyTransportAutomation = false;

    void OnEnabled() override {
        Stop();
        SelectedCellObserverView::OnEnabled();
    }

private:
    void HandleChange(GameEntity* cell, int index, void*) override {
        if (!cell || shown_.Get() != cell) {
            Stop();
            shown_ = cell;
            if (cell && cell->hasConstruction()) bar_->SetSize(ConstructionExtension::Progress(cell->construction()));
        }
        if (!cell) return;
        const bool isAboutConstruction = index == GameComponentsLookup::Construction;
        if (cell->hasConstruction() ? IsLeftOut(cell->construction()) : isAboutConstruction) return GoTo(0);
        if (!isAboutConstruction) return;
        const float progress = ConstructionExtension::Progress(cell->construction());
        if (progress >= bar_->Size()) return GoTo(progress);
        Stop();
        bar_->SetSize(progress);
    }

    bool IsLeftOut(const Construction& construction) const {
        return (onlyProductionAutomation && !construction.TurnOnAutomation) ||
               (onlyTransportAutomation && !construction.TurnOnCollection);
    }

    void Stop() {
        goals_.clear();
        motion_.Kill();
        motion_ = {};
        bar_->SetSize(0);
    }
    void GoTo(float share) {
        goals_.push_back(share);
        if (!motion_.IsPlaying()) StartNext();
    }
    void StartNext() {
        while (!goals_.empty()) {
            const float goal = goals_.front();
            goals_.erase(goals_.begin());
            if (goal == 0) {
                bar_->SetSize(0);
                continue;
            }
            motion_ = engine::Tween::To(bar_.Get(), &engine::ScrollBar::Size, &engine::ScrollBar::SetSize, goal, 0.2f)
                          .Ease(engine::Ease::Linear)
                          .OnComplete([this] { StartNext(); });
            return;
        }
    }

    engine::Ref<engine::ScrollBar> bar_{this};
    EntityRef<GameEntity> shown_;
    std::vector<float> goals_;
    engine::Tween motion_;
};
const engine::Registered<ConstructionProgressView> kConstructionProgressView{
    "ConstructionProgressView",
    {{"onlyProduction", &ConstructionProgressView::onlyProductionAutomation},
     {"onlyTransport", &ConstructionProgressView::onlyTransportAutomation}}};

}  // namespace game
