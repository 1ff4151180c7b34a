#include "engine/audio/Audio.h"
#include "engine/ui/Bars.h"
#include "engine/ui/Box.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Rows.h"
#include "game/entities/Contexts.h"
#include "game/lib/Localisation.h"
#include "game/lib/NumberExt.h"
#include "game/lib/Text.h"
#include "game/screens/quests/Goals.h"
#include "game/screens/stash/FlyingUiResourceController.h"
#include "game/widgets/Res.h"
#include "game/widgets/UiViewBehaviour.h"

namespace game {

/// A goal with its reward, which the player collects here.
class GuideQuestOverViewUiEntry final : public engine::View {
public:
    void OnCreated() override {
        Listen(collectButton_->Clicked(), [this] { CollectButtonClicked(); });
    }

    void SetQuest(QuestEntity* quest) {
        quest_ = quest;
        const State_States state = quest->state().Value;
        const bool isOpen = state != State_States::Available, isFinished = state == State_States::Finished;
        card_->SetVariant(isFinished ? "done" : isOpen ? "" : "locked");
        collectButton_->SetInteractable(isFinished);
        collect_->SetActive(isFinished);
        description_->SetText(isOpen ? DescriptionOf(*quest) : T("GuideQuest/Hidden"));
        rewardText_->SetText(isOpen ? RewardOf(*quest) : "?");

        progress_->SetActive(isOpen);
        const bool counts = quest->hasProgress();
        scrollBar_->SetSize(counts ? Goals::ShareOf(*quest) : isFinished ? 1.0f : 0.0f);
        progressText_->Object().SetActive(counts);
        if (counts) progressText_->SetText(ProgressOf(quest->progress()));
    }

private:
    static std::string DescriptionOf(const QuestEntity& quest) {
        const std::string text = quest.description().Long ? quest.description().Long() : "";
        return text.empty() ? quest.description().Short() : text;
    }
    static std::string ProgressOf(const ProgressComponent& progress) {
        if (!progress.IsIdleNum) return Format("{0} / {1}", progress.Value, progress.MaxValue);
        return Format("{0} / {1}", NumberExt::ToIdleNum(progress.Value), NumberExt::ToIdleNum(progress.MaxValue));
    }
    /// The first good speaks for all.
    static std::string RewardOf(const QuestEntity& quest) {
        if (!quest.hasReward() || quest.reward().Resources.IsEmpty()) return T("GuideQuest/Finish");
        const auto& [good, amount] = *quest.reward().Resources.begin();
        if (good == ResourceType::Count) return T("GuideQuest/Finish");
        return NumberExt::ToIdleNum(amount) + " " + Res::ResTypeToRichText(good);
    }

    /// The payment follows in the quests' own systems.
    void CollectButtonClicked() {
        QuestEntity* quest = quest_.Get();
        if (!quest || !quest->hasState() || !Goals::IsFinished(*quest)) return;
        quest->ReplaceState(State_States::Collect);
        if (!quest->hasReward()) return;
        engine::Audio::Play("collect_reward");
        FlyingUiResourceController* flying = FlyingUiResourceController::Find();
        if (!flying) return;
        for (const auto& [good, amount] : quest->reward().Resources)
            if (amount > 0) flying->FlyResources(good, rewardText_->Transform());
    }

    EntityRef<QuestEntity> quest_;
    engine::Ref<engine::Box> card_{this};
    engine::Ref<engine::Label> description_{this, "text"}, progressText_{this, "count"}, rewardText_{this, "reward"};
    engine::Ref<engine::SceneObject> progress_{this, "progress"}, collect_{this, "collect/label"};
    engine::Ref<engine::ScrollBar> scrollBar_{this, "bar"};
    engine::Ref<engine::Button> collectButton_{this, "collect"};
};
const engine::Registered<GuideQuestOverViewUiEntry> kGuideQuestOverViewUiEntry{"GuideQuestOverViewUiEntry"};

/// All goals that the player knows of.
class GuideQuestOverviewUiView final : public UiViewBehaviour {
public:
    void OnCreated() override {
        Listen(Localisation::Main().onLanguageChanged, [this] { isDirty_ = true; });
    }
    void OnPreShow() override {
        UiViewBehaviour::OnPreShow();
        QuestContext& context = *Contexts::sharedInstance().quest;
        quests_ = context.GetGroup(QuestMatcher::AllOf(QuestMatcher::GuideQuest, QuestMatcher::State));
        const auto mark = [this] { isDirty_ = true; };
        listening_ = {quests_->Listen(GroupEvent::AddedOrRemoved, mark),
                      context.GetGroup(QuestMatcher::AllOf(QuestMatcher::GuideQuest, QuestMatcher::Progress))
                          ->Listen(GroupEvent::Added, mark)};
        ShowQuests();
    }
    void OnPostHide() override {
        UiViewBehaviour::OnPostHide();
        listening_ = {};
    }
    void OnFrame() override {
        if (std::exchange(isDirty_, false)) ShowQuests();
    }

private:
    void ShowQuests() {
        std::vector<QuestEntity*> known = Goals::InOrder(*quests_);
        std::erase_if(known, [](const QuestEntity* quest) { return quest->state().Value == State_States::Hidden; });
        rows_.Show(known, [](GuideQuestOverViewUiEntry& row, QuestEntity* quest) { row.SetQuest(quest); });
    }

    engine::Rows<GuideQuestOverViewUiEntry> rows_{this, "goal"};
    Group<QuestEntity>* quests_ = nullptr;
    std::array<engine::Subscription, 2> listening_;
    bool isDirty_ = false;
};
const engine::Registered<GuideQuestOverviewUiView, UiViewBehaviour> kGuideQuestOverviewUiView{
    "GuideQuestOverviewUiView"};

}  // namespace game
