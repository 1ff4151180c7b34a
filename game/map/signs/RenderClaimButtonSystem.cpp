#include <cmath>
#include <limits>

#include "engine/ui/Registered.h"
#include "engine/ui/Skin.h"
#include "engine/ui/Template.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/NumberExt.h"
#include "game/lib/ObjectPool.h"
#include "game/lib/TimeSpanExt.h"
#include "game/map/signs/ClaimButtonView.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/frame/System.h"
#include "game/widgets/Res.h"

namespace game {

bool ClaimButtonView::HideEtaAndPrice = false;

void ClaimButtonView::SetData(const ActionableCellInfo& info) {
    const Kind kind = info.CanClearBandit ? Kind::Bandits : info.CanSettle ? Kind::Payable : Kind::TooDear;
    const std::string_view sign = info.CanClearBandit           ? "<sprite name=swords>"
                                  : info.CanClaimForFreeVillage ? "<sprite name=village>"
                                  : info.RequiresConnector      ? "<sprite name=bridge>"
                                                                : "";
    isFree_ = info.CanClaimForFreeVillage || info.CanClaimForFreeTech;
    cost_.CopyFrom(info.Cost);
    std::string price;
    if (!info.CanClaimForFreeVillage) {
        for (const auto& [type, amount] : cost_) {
            if (!(amount > 0)) continue;
            if (!price.empty()) price += "\n";
            price += Res::ResTypeToRichText(type) + NumberExt::ToIdleNumShort(amount);
        }
    }
    if (price.empty()) price = Res::ResTypeToRichText(ResourceType::Food) + "0";
    if (kind != kind_ || sign != sign_ || price != price_) {
        kind_ = kind;
        sign_ = sign;
        price_ = std::move(price);
        shownEta_ = -1;
        Repaint();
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
    if (std::exchange(hidesPrice_, HideEtaAndPrice) != HideEtaAndPrice) shownEta_ = -1;
    if (--framesToEstimate_ < 0) EstimateEta();
    const double left = targetEta_ - eta_;
    eta_ = std::abs(left) >= 1 ? eta_ + 0.1 * left : targetEta_;
    if (std::nearbyint(eta_) != shownEta_) ShowText();
}

void ClaimButtonView::ShowText() {
    static const engine::TextStyle style{
        .face = engine::FontFace::Black, .size = 26, .align = engine::TextAlign::Center, .wrap = false};
    shownEta_ = std::nearbyint(eta_);
    std::string text = sign_;
    if (HideEtaAndPrice) {
        if (text.empty()) text = "<sprite name=plus>";
    } else if (kind_ != Kind::Bandits) {
        text += price_;
        if (shownEta_ > 0) {
            text += "\n<size=-8>";
            TimeSpanExtension::AppendEtaString(text, shownEta_, true, TimeSpanExtension::ToNiceShortTimeString);
        }
    }
    if (text_.Set(text, style)) Repaint();
}

float ClaimButtonView::AlphaFor(const engine::Camera& camera) const {
    constexpr float kFarthest = 4.5f;
    if (kind_ == Kind::TooDear && (HideEtaAndPrice || DistanceFromMiddle(camera, Object().Position()) > kFarthest))
        return 0;
    return MapSign::AlphaFor(camera);
}

void ClaimButtonView::Paint(engine::Painter& painter) {
    constexpr float kPointer = 16, kPadding = 12, kLeastHeight = 52;
    text_.Fit({0, 0});
    const engine::Skin& skin = engine::Skin::Find(kind_ == Kind::Payable   ? "price"
                                                  : kind_ == Kind::Bandits ? "danger"
                                                                           : "hud");
    const engine::Vector2 size = text_.TextSize();
    const float width = size.x + 2 * kPadding, height = std::max(kLeastHeight, size.y + kPadding) + skin.lip;
    painter.Triangle({-kPointer, kPointer + 2}, {kPointer, kPointer + 2}, {0, 0}, skin.lipColor);
    skin.Paint(painter, {-width / 2, kPointer, width, height});
    painter.Text(text_, {0, kPointer + skin.lip + (height - skin.lip) / 2},
                 {.color = skin.content.value_or(engine::Color())});
}

const engine::Registered<ClaimButtonView> kClaimButtonView{
    "ClaimButtonView", {{"order", [](ClaimButtonView& button, int order) { button.SetSortingOrder(order); }}}};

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
            constexpr engine::Vector3 kOnSunkenLand{0, -0.65f, 0};
            button->Object().SetPosition(GridExt::GetWorldPosition(info.CellPos, contexts_) + kOnSunkenLand);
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
