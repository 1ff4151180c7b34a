#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/rules/stash/Boosters.h"
#include "game/screens/stash/OpenChestAnimationView.h"
#include "game/widgets/UiViewBehaviour.h"
#include "game/widgets/ViewInterfaces.h"

namespace game {

/// One pop-up with three pages, of which only the open one is active. Its title is that of the page.
class ShopAndStashView final : public UiViewBehaviour, public HasStashPages {
public:
    void OnCreated() override {
        for (size_t i = 0; i < tabs_.size(); ++i) {
            Listen(tabs_[i]->Changed(), [this, i](bool isOn) {
                pages_[i]->SetActive(isOn);
                if (isOn) ShowTitle(*tabs_[i]);
            });
        }
    }
    void OnPreShow() override {
        UiViewBehaviour::OnPreShow();
        TransactionTools::CheckBoostExpirations(Contexts::sharedInstance());
        const auto open = std::ranges::find_if(tabs_, [](const auto& tab) { return tab->IsOn(); });
        if (open == tabs_.end()) return OpenPage(StashPage::Stash);
        ShowTitle(**open);  // the language may have changed
    }
    /// An opened chest closes before the view does.
    bool OnBackButtonPressed() override {
        if (!chest_->IsOpen()) return UiViewBehaviour::OnBackButtonPressed();
        chest_->Close();
        return false;
    }
    void OpenPage(StashPage page) override { tabs_[static_cast<size_t>(page)]->SetOn(true); }

private:
    void ShowTitle(const Toggle& tab) {
        title_->SetText(tab.Object().Find("label")->Get<Label>()->Text());
        icon_->SetSprite(tab.Object().Find("sign")->Get<Picture>()->Sprite());
    }

    RefList<Toggle> tabs_{this, "tabs"};
    RefList<SceneObject> pages_{this, "pages"};
    Ref<OpenChestAnimationView> chest_{this, "chest"};
    Ref<Label> title_{this, "header/Column/title"};
    Ref<Picture> icon_{this, "header/icon"};
};
const engine::Registered<ShopAndStashView, UiViewBehaviour> kShopAndStashView{"ShopAndStashView"};

}  // namespace game
