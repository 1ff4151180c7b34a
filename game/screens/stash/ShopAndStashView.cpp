#include "engine/ui/Box.h"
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
        for (size_t i = 0; i < tabs.size(); ++i) {
            Listen(tabs[i]->Changed(), [this, i](bool isOn) {
                pages[i]->SetActive(isOn);
                if (isOn) ShowTitle(*tabs[i]);
            });
        }
    }
    void OnPreShow() override {
        UiViewBehaviour::OnPreShow();
        TransactionTools::CheckBoostExpirations(Contexts::sharedInstance());
        const auto open = std::ranges::find_if(tabs, [](const auto& tab) { return tab->IsOn(); });
        if (open == tabs.end()) return OpenPage(StashPage::Stash);
        ShowTitle(**open);  // the language may have changed
    }
    /// An opened chest closes before the view does.
    bool OnBackButtonPressed() override {
        if (!chest->IsOpen()) return UiViewBehaviour::OnBackButtonPressed();
        chest->Close();
        return false;
    }
    void OpenPage(StashPage page) override { tabs[static_cast<size_t>(page)]->SetOn(true); }

private:
    void ShowTitle(const Toggle& tab) {
        title->SetText(tab.Object().Find("label")->Get<Label>()->Text());
        icon->SetSprite(tab.Object().Find("sign")->Get<Picture>()->Sprite());
    }

    RefList<Toggle> tabs{this, "tabs"};
    RefList<SceneObject> pages{this, "pages"};
    Ref<OpenChestAnimationView> chest{this, "chest"};
    Ref<Label> title{this, "header/Column/title"};
    Ref<Picture> icon{this, "header/icon"};
};
const engine::Registered<ShopAndStashView, UiViewBehaviour> kShopAndStashView{"ShopAndStashView"};

}  // namespace game
