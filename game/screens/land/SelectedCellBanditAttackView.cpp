#include <algorithm>

#include "engine/time/Clock.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Selectable.h"
#include "game/entities/Contexts.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/Text.h"
#include "game/lib/TimeSpanExt.h"
#include "game/rules/building/CellRules.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/land/Bandits.h"
#include "game/screens/building/UpgradeTexts.h"
#include "game/widgets/EnumValue.h"
#include "game/widgets/Res.h"
#include "game/widgets/SelectedCellObserverView.h"

namespace game {

/// One way to attack the selected camp, with its price and its chance. After a defeat a word of it fades away.
class SelectedCellBanditAttackView final : public SelectedCellView {
public:
    BanditAttackMode attackMode = BanditAttackMode::Outsmart;

    void OnCreated() override {
        Listen(button_->Clicked(), [this] { Attack(); });
    }
    void OnEnabled() override {
        SelectedCellView::OnEnabled();
        defeat_->SetAlpha(0);
        stocks_ = Contexts::sharedInstance()
                      .viewModel->GetGroup(ViewModelMatcher::TotalAvailableResources)
                      ->Listen(GroupEvent::Added, [this](auto&&...) { ShowSoon(); });
    }
    void OnDisabled() override {
        stocks_ = {};
        awaited_ = nullptr;
        SelectedCellView::OnDisabled();
    }
    void OnFrame() override {
        constexpr float kTimeToFade = 3;
        if (sinceDefeat_ >= kTimeToFade) return;
        sinceDefeat_ += engine::Clock::Main().Delta();
        defeat_->SetAlpha(std::clamp(1 - sinceDefeat_ / kTimeToFade, 0.0f, 1.0f));
    }

private:
    void Show(GameEntity* cell) override {
        TellOutcome(cell);
        const bool isCamp = cell && GridEntityExt::IsBandit(*cell);
        button_->SetInteractable(isCamp && CanAttack(*cell));
        if (!isCamp) return text_->SetText(T("Label/NoSelection"));
        if (!cell->hasConstruction()) text_->SetText(Describe(*cell));
    }

    /// The camp still stands after the fight.
    void TellOutcome(const GameEntity* cell) {
        if (!awaited_.Get()) return;
        if (awaited_.Get() == cell && cell->hasConstruction()) {
            hasBegun_ = true;
            return;
        }
        if (awaited_.Get() == cell && !hasBegun_) return;
        if (awaited_.Get() == cell && GridEntityExt::IsBandit(*cell)) {
            sinceDefeat_ = -1;  // to be read first
            engine::Tween::PunchRotation(&defeat_->Object(), {1.01f, 1.01f, 1}, 0.5f);
        }
        awaited_ = nullptr;
    }

    std::string Describe(const GameEntity& cell) const {
        Contexts& contexts = Contexts::sharedInstance();
        const ResourceList cost =
            BalanceTools::BanditBattleCost(contexts, cell.building().Data, attackMode).value_or(ResourceList{});
        constexpr double kTolerance = 0.01;
        std::string text =
            UpgradeTexts::Price(cost, contexts.viewModel->totalAvailableResources().NormalizedAmount, kTolerance);
        const EconomyUtils::Estimate estimate = EconomyUtils::ProductionTimeEstimate(contexts, cost);
        if (estimate.seconds > 0) {
            text += " ";
            TimeSpanExtension::AppendEtaString(text, estimate.seconds, true);
            if (estimate.slowest != ResourceType::Count) text += " (" + Res::ResTypeToRichText(estimate.slowest) + ")";
        }
        text += "\n" + T("Bandits/SuccessChance", BalanceTools::BanditSuccessChance(attackMode));
        if (!GridEntityExt::IsUnlockableWithoutConnector(cell))
            text += "\n<style=\"missingresource\">" + T("Label/TooFarFromBorder") + "</style>";
        return text;
    }

    bool CanAttack(const GameEntity& cell) const {
        return CanAttackBandits(Contexts::sharedInstance(), cell, attackMode);
    }

    void Attack() {
        GameEntity* cell = SelectedCell();
        if (!cell || !GridEntityExt::IsBandit(*cell) || !CanAttack(*cell)) return;
        Contexts::sharedInstance().input->CreateEntity()->AddAttackBanditInputCommand(
            GridEntityExt::GetCellPosition(*cell), attackMode);
        awaited_ = cell;
        hasBegun_ = false;
    }

    engine::Ref<engine::Button> button_{this};
    engine::Ref<engine::Label> text_{this, "text"};
    engine::Ref<engine::CanvasGroup> defeat_{this, "defeat"};
    engine::Subscription stocks_;
    EntityRef<GameEntity> awaited_;  // its fight is not over
    bool hasBegun_ = false;
    float sinceDefeat_ = 100;
};
const engine::Registered<SelectedCellBanditAttackView> kSelectedCellBanditAttackView{
    "SelectedCellBanditAttackView", {{"mode", &SelectedCellBanditAttackView::attackMode}}};

}  // namespace game
