#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/prestige/RunPrestige.h"

namespace game {

/// How many tiles the player owns, and with how many the map's bonus grows.
class LandView final : public engine::View {
public:
    void OnStarted() override {
        Keep(Contexts::sharedInstance()
                 .viewModel->GetGroup(ViewModelMatcher::PrestigeGainedOnReset)
                 ->Listen(GroupEvent::Added, [this] { Show(); }));
        Show();
    }

private:
    void Show() {
        Contexts& contexts = Contexts::sharedInstance();
        const int owned =
            contexts.viewModel->hasPrestigeGainedOnReset() ? contexts.viewModel->prestigeGainedOnReset().LandCount : 0;
        const int next = BalanceTools::MapBonusTileCountNext(contexts, GameContextExt::GetCurrentMapId(*contexts.game));
        if (shown_ == std::pair(owned, next)) return;
        shown_ = {owned, next};
        std::string text = std::to_string(owned);
        if (next > owned) text += " <size=-6><color=grey>/ " + std::to_string(next);
        text_->SetText(text);
    }

    engine::Ref<engine::Label> text_{this, "text"};
    std::pair<int, int> shown_{-1, 0};
};
const engine::Registered<LandView> kLandView{"LandView"};

}  // namespace game
