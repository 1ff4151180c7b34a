#include "game/entities/Contexts.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/NumberExt.h"
#include "game/screens/research/ResearchFinishedPopupView.h"
#include "game/screens/research/ResearchPopupView.h"
#include "game/screens/research/TechTreePage.h"
#include "game/widgets/TabStrokes.h"
#include "game/widgets/UiController.h"
#include "game/widgets/UiViewBehaviour.h"

namespace game {

/// All of research on three pages. What was finished meanwhile is told first.
class TechTreeView final : public UiViewBehaviour {
public:
    void OnCreated() override {
        for (TechTreePage* page : {food_.Get(), material_.Get(), science_.Get()})
            Listen(page->Chosen, [this](const std::string& techId) { researchPopupView_->Show(techId); });
        auto* stocks = Contexts::sharedInstance().viewModel->GetGroup(ViewModelMatcher::TotalAvailableResources);
        Listen(stocks->OnEntityAdded, [this](auto&&...) {
            if (Object().IsActive()) ShowStock();
        });
        pages_->Add<TabStrokes>(std::vector(categoryToggles_.begin(), categoryToggles_.end()));
    }
    void OnPreShow() override {
        UiViewBehaviour::OnPreShow();
        ShowStock();
        researchPopupView_->Object().SetActive(false);
        researchFinishedPopupView_->Object().SetActive(false);
    }
    void OnPostShow() override {
        if (!UiController::Instance()->IsPrewarming()) researchFinishedPopupView_->Show();
    }

private:
    void ShowStock() {
        ViewModelContext& models = *Contexts::sharedInstance().viewModel;
        const bool isKnown = models.hasTotalAvailableResources();
        const double science = isKnown ? models.totalAvailableResources().NormalizedAmount[ResourceType::Science] : 0;
        stock_->SetText(NumberExt::ToIdleNumShort(science));
    }

    Ref<Label> stock_{this, "stock/label"};
    Ref<TechTreePage> food_{this, "food"}, material_{this, "material"}, science_{this, "science"};
    RefList<Toggle> categoryToggles_{this, "categories"};
    Ref<SceneObject> pages_{this, "pages"};
    Ref<ResearchPopupView> researchPopupView_{this, "researchPopup"};
    Ref<ResearchFinishedPopupView> researchFinishedPopupView_{this, "finishedPopup"};
};
const engine::Registered<TechTreeView, UiViewBehaviour> kTechTreeView{"TechTreeView"};

}  // namespace game
