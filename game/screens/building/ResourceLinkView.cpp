#include "game/entities/Contexts.h"
#include "game/entities/ViewModelContext.h"
#include "game/widgets/UiViewBehaviour.h"

namespace game {

/// While it is shown the map tells with whom the selected building exchanges goods.
class ResourceLinkView final : public UiViewBehaviour {
public:
    void OnPreShow() override {
        UiViewBehaviour::OnPreShow();
        Contexts::sharedInstance().viewModel->ReplaceGameUiMode(GameUiMode_Mode::Link);
    }
    void OnPostHide() override {
        UiViewBehaviour::OnPostHide();
        Contexts::sharedInstance().viewModel->ReplaceGameUiMode(GameUiMode_Mode::Normal);
    }
};
const engine::Registered<ResourceLinkView, UiViewBehaviour> kResourceLinkView{"ResourceLinkView"};

}  // namespace game
