#include "game/screens/land/MultiClaim.h"

#include "engine/ui/Canvas.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Selectable.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/ViewModelContext.h"

namespace game {
namespace {

using Mode = GameUiMode_Mode;

}  // namespace

void MultiClaim::Stop(ViewModelContext& models) {
    if (ViewModelContextExt::IsMultiClaimActive(models))
        models.ReplaceGameUiMode(ViewModelContextExt::GetUiMode(models) & ~Mode::MultiClaim);
}

/// Lets each tap on the map claim a tile, for players who can pay for many. The panel makes room for the map meanwhile.
class MultiClaimButtonController final : public engine::View {
public:
    void OnCreated() override {
        Listen(start_->Clicked(), [this] {
            ViewModelContext& models = *Contexts::sharedInstance().viewModel;
            if (ViewModelContextExt::GetUiMode(models) == Mode::Claim)
                models.ReplaceGameUiMode(Mode::Claim | Mode::MultiClaim);
            Update();
        });
        Listen(cancel_->Clicked(), [this] {
            Contexts& contexts = Contexts::sharedInstance();
            MultiClaim::Stop(*contexts.viewModel);
            Update();
            // It may have been claimed as well: then it has another panel now.
            if (contexts.input->hasSelectedGridCell())
                contexts.input->ReplaceSelectedGridCell(contexts.input->selectedGridCell().CellPos);
        });
    }
    void OnEnabled() override { Update(); }

private:
    void Update() {
        constexpr int kWorthIt = 5;
        ViewModelContext& models = *Contexts::sharedInstance().viewModel;
        if (!models.hasNextSettlementCost()) MultiClaim::Stop(models);
        const bool isActive = ViewModelContextExt::IsMultiClaimActive(models);
        panel_->SetAlpha(isActive ? 0 : 1);
        panel_->SetBlocksTouches(!isActive);
        panel_->SetInteractable(!isActive);
        cancel_->Object().SetActive(isActive);
        start_->Object().SetActive(!isActive && models.hasNextSettlementCost() &&
                                   models.nextSettlementCost().BuyableLandAmount >= kWorthIt);
    }

    engine::Ref<engine::CanvasGroup> panel_{this};
    engine::Ref<engine::Button> start_{this, "several"}, cancel_{this, "stop"};
};
const engine::Registered<MultiClaimButtonController> kMultiClaimButtonController{"MultiClaimButtonController"};

}  // namespace game
