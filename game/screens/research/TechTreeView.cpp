#include "engine/input/Gestures.h"
#include "game/entities/Contexts.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/NumberExt.h"
#include "game/screens/research/ResearchFinishedPopupView.h"
#include "game/screens/research/ResearchPopupView.h"
#include "game/screens/research/TechTreePage.h"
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
        auto* flicks = pages_->Add<engine::FlickGesture>();
        flicks->direction = engine::FlickGesture::Direction::Horizontal;
        Listen(flicks->flicked, [this](engine::Vector2 stroke) { TurnPage(stroke.x < 0 ? 1 : -1); });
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

    /// Nothing happens at either end.
    void TurnPage(int step) {
        const int pages = static_cast<int>(categoryToggles_.size());
        for (int i = 0; i < pages; ++i) {
            if (!categoryToggles_[static_cast<size_t>(i)]->IsOn()) continue;
            const int next = i + step;
            if (next >= 0 && next < pages) categoryToggles_[static_cast<size_t>(next)]->SetOn(true);
            return;
        }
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
