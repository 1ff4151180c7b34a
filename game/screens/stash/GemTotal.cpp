// The gems that the player has, as counters show them.

#include <cmath>

#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/frame/System.h"
#include "game/rules/frame/UpdatingSystem.h"
#include "game/rules/stash/TransactionTools.h"

namespace game {

/// Counts them only when the log has changed.
class UpdateGemTotalViewModelSystem final : public UpdatingSystem {
public:
    explicit UpdateGemTotalViewModelSystem(Contexts& contexts) : contexts_(contexts) {}

    // Puts a total of zero in place, so that one exists before the first count.
    void Initialize() override {
        UpdatingSystem::Initialize();
        contexts_.viewModel->ReplaceGemTotal(0);
    }

private:
    void Watch() override {
        // Removed entries mark the total as well, since it is counted anew from those that are
        // there.
        Keep(contexts_.gameMetaState->GetGroup(GameMetaStateMatcher::GemDelta)
                 ->Listen(GroupEvent::AddedOrRemoved, Marking()));
    }
    void Update() override {
        contexts_.viewModel->ReplaceGemTotal(TransactionTools::GetGemTotal(*contexts_.gameMetaState));
    }

    Contexts& contexts_;
};
SYSTEM(UpdateGemTotalViewModelSystem)

/// What was spent is gone at once; what was won counts up.
class GemTotalView final : public engine::View {
public:
    void OnCreated() override {
        ViewModelContext& viewModel = *Contexts::sharedInstance().viewModel;
        // Comes before the early return, so a view that is made before there is a total still
        // hears of the first one.
        Listen(viewModel.GetGroup(ViewModelMatcher::GemTotal)->OnEntityAdded, [this](auto&&...) { OnGemsUpdated(); });
        if (!viewModel.hasGemTotal()) return text_->SetText("");
        // The first number is shown at once, without counting up.
        gemsTarget_ = viewModel.gemTotal().Value;
        Show(static_cast<float>(gemsTarget_));
    }
    /// A count that was interrupted is not taken up again.
    void OnEnabled() override {
        if (gemsShown_ != static_cast<float>(gemsTarget_)) Show(static_cast<float>(gemsTarget_));
    }

private:
    void OnGemsUpdated() {
        gemsTarget_ = Contexts::sharedInstance().viewModel->gemTotal().Value;
        // Ends a count that still runs, or two of them would change gemsShown_. The new one goes
        // on from the number on show.
        StopAllRoutines();
        // An inactive object gets the final number directly, and so does a total that fell or
        // stayed the same.
        if (gemsShown_ < static_cast<float>(gemsTarget_) && IsActiveAndEnabled()) {
            StartRoutine(CountUp());
        } else {
            Show(static_cast<float>(gemsTarget_));
        }
    }

    // Waits, then adds 30 percent of what is left at each step: from 0 to 100 it shows 0, 30, 51,
    // 66.
    engine::Routine CountUp() {
        co_await engine::Seconds(0.8f);
        while (static_cast<float>(gemsTarget_) - gemsShown_ > 1) {
            Show(gemsShown_);
            co_await engine::Seconds(0.1f);
            gemsShown_ += (static_cast<float>(gemsTarget_) - gemsShown_) * 0.3f;
        }
        // The steps grow ever smaller and do not reach the target, so the last gem is set
        // outright.
        Show(static_cast<float>(gemsTarget_));
    }

    // Only the text is rounded. The fraction stays in gemsShown_ for the next step.
    void Show(float gems) {
        gemsShown_ = gems;
        text_->SetText(std::to_string(std::lrint(gems)));
    }

    engine::Ref<engine::Label> text_{this};
    int gemsTarget_ = 0;
    float gemsShown_ = 0;  // on its way to the target
};
const engine::Registered<GemTotalView> kGemTotalView{"GemTotalView"};

}  // namespace game
