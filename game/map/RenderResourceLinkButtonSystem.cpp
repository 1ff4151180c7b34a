#include <algorithm>

#include "engine/time/Clock.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Selectable.h"
#include "engine/ui/Template.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/RenderContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/map/CellViewSystem.h"
#include "game/rules/frame/System.h"
#include "game/widgets/UiController.h"

namespace game {

/// Stands over a building. A tap on it leaves the links for the building's own panel.
class ResourceLinkButtonView final : public engine::View {
public:
    void SetData(HexCoord cellPos) { cellPos_ = cellPos; }
    void OnCreated() override {
        Listen(button_->Clicked(), [this] {
            if (UiController* ui = UiController::Instance()) ui->HideCurrent();
            Contexts::sharedInstance().input->CreateEntity()->AddGridTouchInput(
                cellPos_, engine::Clock::Main().RealTimeSinceStart());
        });
    }

private:
    engine::Ref<engine::Button> button_{this, "button"};
    HexCoord cellPos_ = HexCoord::Invalid;
};
const engine::Registered<ResourceLinkButtonView> kResourceLinkButtonView{"ResourceLinkButtonView"};

/// A button over each building but the selected one. Those that exchange goods with it stand out.
class RenderResourceLinkButtonSystem : public ReactiveSystem<ViewModelEntity>,
                                       public IInitializeSystem,
                                       public ITearDownSystem {
public:
    explicit RenderResourceLinkButtonSystem(Contexts& contexts)
        : ReactiveSystem(contexts.viewModel->CreateCollector(ViewModelMatcher::SelectedGridCellResourceLinkInfo,
                                                             GroupEvent::AddedOrRemoved)),
          contexts_(contexts) {}

    void Initialize() override {
        root_ = engine::SceneObject::Create("ResourceLinkButtonRoot");
        // All go in the very frame in which the links close, before the signs look for room among them.
        links_ = contexts_.viewModel->GetGroup(ViewModelMatcher::SelectedGridCellResourceLinkInfo)
                     ->Listen(GroupEvent::AddedOrRemoved, [this] {
                         if (root_) root_->SetActive(contexts_.viewModel->hasSelectedGridCellResourceLinkInfo());
                     });
    }
    void TearDown() override {
        links_.End();
        if (root_) root_->Destroy();
        buttons_.clear();
    }

private:
    struct CellButton {
        EntityRef<GameEntity> cell;
        bool isPartner = false;
        engine::Handle<ResourceLinkButtonView> view;
    };

    bool Filter(ViewModelEntity&) override { return true; }

    void React(std::span<ViewModelEntity* const>) override {
        if (!contexts_.render->hasTerrainMap()) return;
        const bool isLinking = contexts_.viewModel->hasSelectedGridCellResourceLinkInfo();
        const SelectedGridCellResourceLinkInfo links =
            isLinking ? contexts_.viewModel->selectedGridCellResourceLinkInfo() : SelectedGridCellResourceLinkInfo();
        std::erase_if(buttons_, [&](const CellButton& button) {
            if (button.cell && links.ViableTargets.contains(button.cell) &&
                links.Partners.contains(button.cell) == button.isPartner)
                return false;
            if (button.view) button.view->Object().Destroy();
            return true;
        });
        for (const EntityRef<GameEntity>& cell : links.ViableTargets) {
            if (cell && std::ranges::find(buttons_, cell, &CellButton::cell) == buttons_.end())
                Add(*cell, links.Partners.contains(cell));
        }
    }

    void Add(GameEntity& cell, bool isPartner) {
        const HexCoord place = GridEntityExt::GetCellPosition(cell);
        auto* view = engine::Template::Instantiate<ResourceLinkButtonView>(
            isPartner ? "PartnerLinkButton" : "ResourceLinkButton", root_.Get());
        // Wild land lies lower than the player's.
        const HexCell3D* tile = FindView(contexts_, place);
        view->Object().SetLocalPosition(tile ? tile->Object().Position() : GridExt::GetWorldPosition(place, contexts_));
        view->SetData(place);
        buttons_.push_back({&cell, isPartner, view});
    }

    Contexts& contexts_;
    engine::Handle<engine::SceneObject> root_;
    engine::Subscription links_;
    std::vector<CellButton> buttons_;
};
SYSTEM(RenderResourceLinkButtonSystem)

}  // namespace game
