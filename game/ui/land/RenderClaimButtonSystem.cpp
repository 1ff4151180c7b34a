#include <cmath>
#include <limits>

#include "engine/ui/Registered.h"
#include "engine/ui/Template.h"
#include "game/app/System.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ViewModelContext.h"
#include "game/features/economy/EconomyUtils.h"
#include "game/lib/NumberExt.h"
#include "game/lib/ObjectPool.h"
#include "game/lib/TimeSpanExt.h"
#include "game/ui/Res.h"
#include "game/ui/land/ClaimButtonView.h"

namespace game {

bool ClaimButtonView::HideEtaAndPrice = false;

void ClaimButtonView::SetData(const ActionableCellInfo& info) {
    const std::string_view sign = info.CanClearBandit      ? "warning"
                                  : !info.CanSettle        ? ""
                                  : info.RequiresConnector ? "build"
                                                           : "plus";
    sign_->Object().SetActive(!sign.empty());
    if (!sign.empty()) sign_->SetPicture(std::string(sign));

    isFree_ = info.CanClaimForFreeVillage || info.CanClaimForFreeTech;
    cost_.CopyFrom(info.Cost);
    std::string text;
    if (!info.CanClaimForFreeVillage) {
        for (const auto& [type, amount] : cost_) {
            if (!(amount > 0)) continue;
            if (!text.empty()) text += "\n";
            text += Res::ResTypeToRichText(type) + NumberExt::ToIdleNumShort(amount);
        }
    }
    if (text.empty()) text = Res::ResTypeToRichText(ResourceType::Food) + "0";
    if (text != text_) {
        text_ = std::move(text);
        shownEta_ = -1;
    }
    EstimateEta();
}

void ClaimButtonView::EstimateEta() {
    constexpr int kFramesBetween = 12;
    framesToEstimate_ = kFramesBetween;
    targetEta_ = 0;
    if (isFree_ || HideEtaAndPrice) return;
    const double eta = EconomyUtils::ProductionTimeEstimate(Contexts::sharedInstance(), cost_).seconds;
    if (!std::isfinite(eta) || eta <= 0) return;
    constexpr auto kYear = static_cast<double>(TimeSpanExtension::AYearInSeconds);
    targetEta_ = eta > kYear ? kYear + 100 : std::nearbyint(eta);  // easing ends above a year
}

void ClaimButtonView::OnFrame() {
    if (price_->Object().IsActiveSelf() == HideEtaAndPrice) price_->Object().SetActive(!HideEtaAndPrice);
    if (HideEtaAndPrice) return;
    if (--framesToEstimate_ < 0) EstimateEta();
    const double left = targetEta_ - eta_;
    eta_ = std::abs(left) >= 1 ? eta_ + 0.1 * left : targetEta_;
    if (std::nearbyint(eta_) != shownEta_) ShowText();
}

void ClaimButtonView::ShowText() {
    shownEta_ = std::nearbyint(eta_);
    std::string text = text_;
    if (shownEta_ > 0) {
        text += "\n<size=-8>";
        TimeSpanExtension::AppendEtaString(text, shownEta_, true);
    }
    price_->SetText(text);
}

const engine::Registered<ClaimButtonView> kClaimButtonView{"ClaimButtonView"};

/// Keeps a sign over each cell in view that could be claimed. Signs out of view wait on their cells.
class RenderClaimButtonSystem : public ReactiveSystem<ViewModelEntity>,
                                public IInitializeSystem,
                                public ITearDownSystem {
public:
    explicit RenderClaimButtonSystem(Contexts& contexts)
        : ReactiveSystem(contexts.viewModel->CreateCollector(
              ViewModelMatcher::AllOf(ViewModelMatcher::ActionableCellInfo, ViewModelMatcher::Visible),
              GroupEvent::AddedOrRemoved)),
          contexts_(contexts) {}

    void Initialize() override {
        root_ = engine::SceneObject::Create("ClaimButtonRoot");
        const auto follow = [this](auto&&...) {
            AppStateContext& app = *contexts_.appState;
            ClaimButtonView::HideEtaAndPrice = app.hasSystemSettings() && app.systemSettings().HideCellEtaAndPrice;
        };
        follow();
        listening_[0] =
            contexts_.appState->GetGroup(AppStateMatcher::SystemSettings)->Listen(GroupEvent::Added, follow);
        // Also when the cell's whole model goes.
        listening_[1] = contexts_.viewModel->GetGroup(ViewModelMatcher::ClaimButtonViewLink)
                            ->Listen(GroupEvent::Removed, [this](ViewModelEntity&, int, void* component) {
                                Return(static_cast<ClaimButtonViewLink*>(component)->View);
                            });
    }
    void TearDown() override {
        listening_ = {};
        pool_.Clear();
        if (root_) root_->Destroy();
    }

private:
    using Button = engine::Handle<ClaimButtonView>;

    bool Filter(ViewModelEntity&) override { return true; }

    void React(std::span<ViewModelEntity* const> models) override {
        if (!root_) return;
        for (ViewModelEntity* model : models) {
            const bool isWanted =
                model->isEnabled() && model->hasActionableCellInfo() && model->actionableCellInfo().AllowedToSettle;
            if (isWanted) {
                Show(*model);
            } else if (model->isEnabled() && model->hasClaimButtonViewLink()) {
                model->RemoveClaimButtonViewLink();
            }
        }
    }

    void Show(ViewModelEntity& model) {
        const ActionableCellInfo& info = model.actionableCellInfo();
        if (!model.hasClaimButtonViewLink()) {
            if (!model.isVisible()) return;
            const Button button = pool_.Get();
            button->Object().SetPosition(GridExt::GetWorldPosition(info.CellPos, contexts_));
            model.ReplaceClaimButtonViewLink(button);
        }
        const Button button = model.claimButtonViewLink().View;
        if (!button) return;
        if (model.isVisible()) button->SetData(info);
        button->Object().SetActive(model.isVisible());
    }

    void Return(const Button& button) {
        if (!button) return;
        button->Object().SetActive(false);
        pool_.Push(button);
    }

    Contexts& contexts_;
    engine::Handle<engine::SceneObject> root_;
    ObjectPool<Button> pool_{
        [this] { return Button(engine::Template::Instantiate<ClaimButtonView>("ClaimButton", root_.Get())); }};
    std::array<engine::Subscription, 2> listening_;
};
SYSTEM(RenderClaimButtonSystem)

}  // namespace game
