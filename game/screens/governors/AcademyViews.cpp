// What the panel of an academy shows of the governor whom it trains.
#include <cmath>

#include "engine/ui/Registered.h"
#include "game/content/BalanceTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/NumberExt.h"
#include "game/lib/Text.h"
#include "game/lib/TimeSpanExt.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/governors/GovernorRules.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/governors/GovernorViewContextExt.h"
#include "game/rules/research/ResearchProgress.h"
#include "game/screens/governors/GovernorItemView.h"
#include "game/widgets/ProgressBarWithPreview.h"
#include "game/widgets/Res.h"
#include "game/widgets/SelectedCellObserverView.h"
#include "game/widgets/UiController.h"

namespace game {
namespace {

GameEntity* SelectedCell() { return GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance()); }

GameMetaStateEntity* Trainee() {
    const GameEntity* const academy = SelectedCell();
    return academy ? GovernorTools::GetGovernorInTraining(Contexts::sharedInstance(), *academy) : nullptr;
}

void ChooseTrainee(const GameEntity& academy) {
    GovernorViewContextExt::SetAcademySelectionMode(GridEntityExt::GetCellPosition(academy));
    UiController::Instance()->ShowGovernorInventoryView();
}

std::string LevelName(int level) { return T("Label/Lvl") + " " + std::to_string(level); }

}  // namespace

/// The governor in training. A tap chooses another one.
class SelectedAcademyGovernorButtonView final : public engine::View {
public:
    void OnCreated() override {
        Listen(button_->Clicked(), [] {
            if (const GameEntity* academy = SelectedCell()) ChooseTrainee(*academy);
        });
    }
    void OnEnabled() override {
        CallRepeatedly(0.2f, 0.2f, [this] {
            if (shown_ != Trainee()) Show();
        });
        Show();
    }
    void OnDisabled() override { CancelCalls(); }

private:
    void Show() {
        GameMetaStateEntity* const trainee = Trainee();
        shown_ = trainee;
        free_->SetActive(!trainee);
        card_->SetData(GovernorItemView::ViewMode::Normal, trainee);
    }

    engine::Ref<engine::Button> button_{this};
    engine::Ref<GovernorItemView> card_{this, "card"};
    engine::Ref<engine::SceneObject> free_{this, "free"};
    EntityRef<GameMetaStateEntity> shown_;
};
const engine::Registered<SelectedAcademyGovernorButtonView> kAcademyGovernor{"SelectedAcademyGovernorButtonView"};

/// How far he is on the way to his next level. It is written anew only when something has changed.
class SelectedAcademyGovernorLevelProgressView final : public engine::View {
public:
    void OnEnabled() override { dirty_ = true; }

    void OnFrame() override {
        GameMetaStateEntity* const governor = Trainee();
        const bool isActive = governor && GovernorTools::IsTrainingActive(SelectedCell());
        const int level = governor ? governor->level().Data : 0;
        const ResourceList paid = governor ? governor->resourceTable().Amount : ResourceList();
        const double gain =
            isActive ? EconomyUtils::GetResourceSurplusPerSecond(*SelectedCell(), Contexts::sharedInstance(),
                                                                 GovernorTools::GetGovernorResourceType(*governor))
                     : 0;
        const bool isSame = governor_ == governor && level == level_ && isActive == isActive_ &&
                            !EconomyUtils::IsDifferent(paid, paid_) && std::abs(gain - gain_) <= 1e-7;
        if (isSame && !std::exchange(dirty_, false)) return;
        dirty_ = false;
        governor_ = governor;
        level_ = level;
        isActive_ = isActive;
        paid_ = paid.Copy();
        gain_ = gain;
        progress_->SetActive(governor);  // without one the table below says so
        if (governor) ShowTraining(*governor);
    }

private:
    using Text = engine::Ref<engine::Label>;

    void ShowTraining(const GameMetaStateEntity& governor) {
        const ResourceType category = GovernorTools::GetGovernorResourceType(governor);
        const ResourceList cost = BalanceTools::GovernorLevelupCost(governor);
        currentLevel_->SetText(LevelName(level_));
        nextLevel_->SetText(LevelName(level_ + 1));
        resourceAmount_->SetText(NumberExt::ToIdleNumShort(paid_[category]) + " / " +
                                 NumberExt::ToIdleNumShort(cost[category]) + Res::ResTypeToRichText(category));
        const float share = ResearchProgress::GetResearchPercentCompleted(cost, paid_);
        bar_->SetData(share);

        std::string text = NumberExt::ToIdleNumShort(std::nearbyint(share * 10'000) / 100) + "%";
        const double eta = EconomyUtils::GetResourcePayTimeleftSeconds(cost, paid_, gain_, category);
        if (isActive_ && std::isfinite(eta) && eta > 0) {
            text += " ";
            TimeSpanExtension::AppendEtaString(text, std::nearbyint(eta), true);
        }
        text_->SetText(text);
    }

    engine::Ref<engine::SceneObject> progress_{this, "progress"};
    Text text_{this, "progress/text"}, currentLevel_{this, "progress/currentLevel"},
        nextLevel_{this, "progress/nextLevel"}, resourceAmount_{this, "progress/resourceAmount"};
    engine::Ref<ProgressBarWithPreview> bar_{this, "progress/bar"};
    EntityRef<GameMetaStateEntity> governor_;
    ResourceList paid_;
    double gain_ = 0;
    int level_ = 0;
    bool isActive_ = false, dirty_ = true;
};
const engine::Registered<SelectedAcademyGovernorLevelProgressView> kLevelProgress{
    "SelectedAcademyGovernorLevelProgressView"};

/// Lets the training rest and go on, where there is an academy. Without a governor it asks for one.
class AcademyPauseButton final : public SelectedCellView {
public:
    void OnCreated() override {
        Listen(button_->Clicked(), [this] { Press(); });
    }
    void OnEnabled() override {
        SelectedCellView::OnEnabled();
        CallRepeatedly(1, 1, [this] { UpdateButtonText(); });
    }
    void OnDisabled() override {
        SelectedCellView::OnDisabled();
        CancelCalls();
    }

private:
    void Show(GameEntity* cell) override {
        button_->Object().SetActive(GridEntityExt::GetBuildingType(cell) == BuildingType::Academy);
        UpdateButtonText();
    }
    void Press() {
        GameEntity* const academy = SelectedCell();
        if (!academy) return;
        Contexts& contexts = Contexts::sharedInstance();
        GameMetaStateEntity* const governor = Trainee();
        if (!governor) {
            ChooseTrainee(*academy);
        } else if (GovernorTools::IsTrainingActive(academy)) {
            GovernorTools::PauseTraining(contexts, *academy);
            ContextsExt::NotePlayersAct(contexts);
        } else {
            GovernorTools::StartTraining(contexts, *governor, *academy);
        }
        button_->ShowAnew();
        UpdateButtonText();
    }
    void UpdateButtonText() {
        const GameEntity* const academy = SelectedCell();
        if (academy) icon_->SetSprite(Trainee() && GovernorTools::IsTrainingActive(academy) ? "pause" : "play");
    }

    engine::Ref<engine::Button> button_{this, "pauseTraining"};
    engine::Ref<engine::Picture> icon_{this, "pauseTraining/sign"};
};
const engine::Registered<AcademyPauseButton> kAcademyPauseButton{"AcademyPauseButton"};

/// What only academies show.
class ShowHideAcademyAddonView final : public SelectedCellView {
private:
    void Show(GameEntity* cell) override {
        target_->SetActive(GridEntityExt::GetBuildingType(cell) == BuildingType::Academy);
    }

    engine::Ref<engine::SceneObject> target_{this, "academy"};
};
const engine::Registered<ShowHideAcademyAddonView> kShowHideAcademyAddonView{"ShowHideAcademyAddonView"};

}  // namespace game
