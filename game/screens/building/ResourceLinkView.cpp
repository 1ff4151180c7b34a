#include "engine/ui/Label.h"
#include "game/entities/Contexts.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/Text.h"
#include "game/widgets/UiViewBehaviour.h"

namespace game {

/// While it is shown the map tells with whom the selected building exchanges goods.
class ResourceLinkView final : public UiViewBehaviour {
public:
    void OnPreShow() override {
        UiViewBehaviour::OnPreShow();
        ViewModelContext& models = *Contexts::sharedInstance().viewModel;
        partners_ = models.GetGroup(ViewModelMatcher::SelectedGridCellResourceLinkInfo)
                        ->Listen(GroupEvent::Added, [this] { ShowText(); });
        models.ReplaceGameUiMode(GameUiMode_Mode::Link);
    }
    void OnPostHide() override {
        partners_.End();
        UiViewBehaviour::OnPostHide();
        Contexts::sharedInstance().viewModel->ReplaceGameUiMode(GameUiMode_Mode::Normal);
    }

private:
    void ShowText() {
        const auto& partners = Contexts::sharedInstance().viewModel->selectedGridCellResourceLinkInfo().Partners;
        text_->SetText(T(partners.empty() ? "Label/LinkMode/Alone" : "Label/LinkMode"));
    }

    Ref<Label> text_{this, "text"};
    engine::Subscription partners_;
};
const engine::Registered<ResourceLinkView, UiViewBehaviour> kResourceLinkView{"ResourceLinkView"};

}  // namespace game
