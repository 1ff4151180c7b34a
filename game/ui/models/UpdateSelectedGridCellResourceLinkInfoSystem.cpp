#include "game/app/System.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/ui/models/UpdatingSystem.h"

namespace game {

/// To which buildings the selected one could send its goods: known only while the player links buildings.
class UpdateSelectedGridCellResourceLinkInfoSystem : public UpdatingSystem {
public:
    explicit UpdateSelectedGridCellResourceLinkInfoSystem(Contexts& contexts) : contexts_(contexts) {}

private:
    void Watch() override {
        Keep(contexts_.input->GetGroup(InputMatcher::SelectedGridCell)->Listen(GroupEvent::AddedOrRemoved, Marking()));
        Keep(contexts_.viewModel->GetGroup(ViewModelMatcher::GameUiMode)->Listen(GroupEvent::Added, [this] {
            MarkDirty();
            if (!IsWanted() && contexts_.viewModel->hasSelectedGridCellResourceLinkInfo())
                contexts_.viewModel->RemoveSelectedGridCellResourceLinkInfo();
        }));
    }
    bool IsWanted() const override {
        return contexts_.viewModel->hasGameUiMode() && contexts_.viewModel->gameUiMode().Value == GameUiMode_Mode::Link;
    }

    void Update() override {
        OrderedSet<EntityRef<GameEntity>> targets;
        if (const GameEntity* const selected = GridEntityExt::GetSelectedCellEntity(contexts_)) {
            for (GameEntity* building : contexts_.game->GetGroup(GameMatcher::Building)->GetEntities()) {
                if (building != selected) targets.insert(building);
            }
        }
        contexts_.viewModel->ReplaceSelectedGridCellResourceLinkInfo(std::move(targets));
    }

    Contexts& contexts_;
};
SYSTEM(UpdateSelectedGridCellResourceLinkInfoSystem)

}  // namespace game
