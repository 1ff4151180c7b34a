// The player marks tiles with flags and goes from one to the next.
#include "engine/ui/Registered.h"
#include "engine/ui/Toggle.h"
#include "game/entities/CellStateChangeGroupObserver.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/RenderContext.h"
#include "game/map/CameraController.h"
#include "game/map/CellViewSystem.h"
#include "game/map/HexCell3D.h"
#include "game/rules/frame/System.h"
#include "game/widgets/SelectedCellObserverView.h"

namespace game {
namespace {

constexpr auto kMarkable = GameMatcher::AllOf(GameMatcher::Terrain, GameMatcher::Position, GameMatcher::CellState);

bool IsMarked(const GameEntity& cell) {
    return CellStateTools::HasAllCellStateFlags(cell, CellStates::HasCellBookmark);
}

std::vector<GameEntity*> FindMarked(Contexts& contexts) {
    std::vector<GameEntity*> marked;
    for (GameEntity* cell : contexts.game->GetGroup(kMarkable)->GetEntities()) {
        if (IsMarked(*cell)) marked.push_back(cell);
    }
    return marked;
}

}  // namespace

/// Sets and clears the selected cell's bookmark.
class ToggleCellBookmarkFlagButton final : public SelectedCellView {
public:
    void OnCreated() override {
        Listen(toggle_->Changed(), [this](bool isOn) {
            GameEntity* cell = SelectedCell();
            if (!cell || isOn == IsMarked(*cell)) return;
            if (isOn) {
                CellStateTools::AddCellStateFlags(*cell, CellStates::HasCellBookmark);
            } else {
                CellStateTools::RemoveCellStateFlags(*cell, CellStates::HasCellBookmark);
            }
            ContextsExt::NotePlayersAct(Contexts::sharedInstance());
        });
    }

private:
    void Show(GameEntity* cell) override { toggle_->SetOn(cell && IsMarked(*cell)); }
    engine::Ref<engine::Toggle> toggle_{this};
};
const engine::Registered<ToggleCellBookmarkFlagButton> kToggleCellBookmarkFlagButton{"ToggleCellBookmarkFlagButton"};

/// Goes to the next bookmarked cell. It is there while there are any.
class CycleThroughBookmarkFlagsButton final : public engine::View {
public:
    void OnStarted() override {
        Contexts& contexts = Contexts::sharedInstance();
        observer_.UpdateGroupObservation(contexts.game->GetGroup(kMarkable));
        Keep(observer_.OnChanged.Subscribe([this](auto&&...) { ShowIfUseful(); }));
        Listen(button_->Clicked(), [this] { GoOn(); });
        ShowIfUseful();
    }

private:
    void ShowIfUseful() { Object().SetActive(!FindMarked(Contexts::sharedInstance()).empty()); }

    void GoOn() {
        Contexts& contexts = Contexts::sharedInstance();
        const std::vector<GameEntity*> marked = FindMarked(contexts);
        if (marked.empty()) return;
        current_ = (current_ + 1) % marked.size();
        GameEntity& cell = *marked[current_];
        if (CameraController* camera = CameraController::Instance()) camera->ZoomToCell(cell, true);
        contexts.input->ReplaceSelectedGridCell(GridEntityExt::GetCellPosition(cell));
    }

    engine::Ref<engine::Button> button_{this};
    CellStateChangeGroupObserver observer_{CellStates::HasCellBookmark};
    size_t current_ = 0;
};
const engine::Registered<CycleThroughBookmarkFlagsButton> kCycleThroughBookmarkFlagsButton{
    "CycleThroughBookmarkFlagsButton"};

/// A flag stands on every bookmarked cell.
class RenderCellBookmarkSystem : public IInitializeSystem, public ITearDownSystem {
public:
    explicit RenderCellBookmarkSystem(Contexts& contexts) : contexts_(contexts) {}

    void Initialize() override {
        observer_.UpdateGroupObservation(contexts_.game->GetGroup(kMarkable));
        listening_[0] = observer_.OnChanged.Subscribe([this](GameEntity& cell, auto&&...) { Show(cell); });
        listening_[1] = contexts_.render->GetGroup(RenderMatcher::TerrainRenderGrid)->Listen(GroupEvent::Added, [this] {
            for (const GameEntity* cell : FindMarked(contexts_)) Show(*cell);
        });
    }
    void TearDown() override {
        listening_ = {};
        observer_.UpdateGroupObservation(nullptr);
    }

private:
    void Show(const GameEntity& cell) {
        if (HexCell3D* view = FindView(contexts_, GridEntityExt::GetCellPosition(cell)))
            view->ShowBookmarkFlag(IsMarked(cell));
    }

    Contexts& contexts_;
    CellStateChangeGroupObserver observer_{CellStates::HasCellBookmark};
    std::array<engine::Subscription, 2> listening_;
};
SYSTEM(RenderCellBookmarkSystem)

}  // namespace game
