#include "engine/audio/Audio.h"
#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/NumberExt.h"
#include "game/lib/Text.h"
#include "game/rules/frame/System.h"
#include "game/rules/prestige/PrestigeExtension.h"
#include "game/rules/prestige/RunPrestige.h"
#include "game/widgets/Res.h"
#include "game/widgets/UiController.h"
#include "game/widgets/ViewInterfaces.h"

namespace game {

/// Tells the player what the reset has brought.
class GameResettedView final : public UiViewBehaviour, public ShowsReset {
public:
    void SetDataBeforeShow(const ResetGameEvent&) override {}

    void OnPreShow() override {
        constexpr int kLastMapWithNext = 4;
        UiViewBehaviour::OnPreShow();
        engine::Audio::Play("after_reset_jingle");
        Contexts& contexts = Contexts::sharedInstance();
        const double prestige = PrestigeExtension::GetCurrentPrestige(*contexts.gameMetaState);
        status_->SetText(
            T("ResetScreen/After/NewPrestige", NumberExt::ToIdleNum(prestige), Format("{0:.##}", prestige / 10 + 1)));

        const int mapId = GameContextExt::GetCurrentMapId(*contexts.game);
        const bool isFarthest = mapId <= kLastMapWithNext &&
                                mapId == GameMetaStateContextsExt::GetHighestPlayedMapId(*contexts.gameMetaState);
        nextMap_->SetActive(isFarthest);
        if (!isFarthest) return;
        const double gate = BalanceTools::CurrentMapEndPrestige(contexts);
        hint_->SetText(prestige >= gate ? T("ResetScreen/After/NextMapIsOpen")
                                        : T("ResetScreen/After/NextMap",
                                            NumberExt::ToIdleNumShort(gate) + std::string(Res::PrestigeToRichText())));
    }

private:
    Ref<Label> status_{this, "status"}, hint_{this, "hint"};
    Ref<SceneObject> nextMap_{this, "nextMap"};
};
const engine::Registered<GameResettedView, UiViewBehaviour> kGameResettedView{"GameResettedView"};

/// A second or two after the reset, when its event goes.
class ShowGameResettedViewSystem : public IInitializeSystem, public ITearDownSystem {
public:
    explicit ShowGameResettedViewSystem(Contexts& contexts) : events_(*contexts.gameEvents) {}
    void Initialize() override {
        over_ = events_.GetGroup(GameEventsMatcher::ResetGameEvent)
                    ->Listen(GroupEvent::Removed, [](GameEventsEntity&, int, void* component) {
                        if (UiController* controller = UiController::Instance())
                            controller->ShowGameResettedView(*static_cast<const ResetGameEvent*>(component));
                    });
    }
    void TearDown() override { over_.End(); }

private:
    GameEventsContext& events_;
    engine::Subscription over_;
};
SYSTEM(ShowGameResettedViewSystem)

/// The player's prestige on the main screen, with what a reset would add.
class PrestigeView final : public engine::View {
public:
    void OnCreated() override {
        Contexts& contexts = Contexts::sharedInstance();
        Keep(contexts.gameMetaState->GetGroup(GameMetaStateMatcher::Prestige)->Listen(GroupEvent::Added, [this] {
            Show();
        }));
        Keep(contexts.viewModel->GetGroup(ViewModelMatcher::PrestigeGainedOnReset)->Listen(GroupEvent::Added, [this] {
            Show();
        }));
        Show();
    }

private:
    void Show() {
        const Contexts& contexts = Contexts::sharedInstance();
        if (!contexts.gameMetaState->hasPrestige()) return label_->SetText("0");
        ViewModelContext& models = *contexts.viewModel;
        const double gain = models.hasPrestigeGainedOnReset() ? models.prestigeGainedOnReset().Total : 0;
        label_->SetText(NumberExt::ToIdleNum(contexts.gameMetaState->prestige().Value) + "\n<size=-1>+" +
                        NumberExt::ToIdleNum(gain) + "/R");
    }
    engine::Ref<engine::Label> label_{this};
};
const engine::Registered<PrestigeView> kPrestigeView{"PrestigeView"};

}  // namespace game
