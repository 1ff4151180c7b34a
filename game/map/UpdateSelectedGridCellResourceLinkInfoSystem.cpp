#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/frame/System.h"
#include "game/rules/frame/UpdatingSystem.h"
#include "game/rules/transport/TransportRoutes.h"

namespace game {

/// To whom the selected building could send goods, and with whom it exchanges them: known only while the player asks.
class UpdateSelectedGridCellResourceLinkInfoSystem : public UpdatingSystem {
public:
    explicit UpdateSelectedGridCellResourceLinkInfoSystem(Contexts& contexts) : contexts_(contexts) {}

private:
    void Watch() override {
        Keep(contexts_.input->GetGroup(InputMatcher::SelectedGridCell)->Listen(GroupEvent::AddedOrRemoved, Marking()));
        Keep(contexts_.resourceCollectors->GetGroup(ResourceCollectorsMatcher::ResourceTransportEconomyResult)
                 ->Listen(GroupEvent::Added, Marking()));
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
        OrderedSet<EntityRef<GameEntity>> targets, partners;
        if (GameEntity* const selected = GridEntityExt::GetSelectedCellEntity(contexts_)) {
            for (GameEntity* building : contexts_.game->GetGroup(GameMatcher::Building)->GetEntities()) {
                if (!building->isHidden() && GameRules::CanSendResourcesFromTo(*selected, *building))
                    targets.insert(building);
            }
            for (const TransportRoute& route : FindTransportRoutes(contexts_, *selected)) {
                for (const HexCoord end : {route.Source, route.Dest}) {
                    GameEntity* building = GridEntityExt::GetGridEntitySafe(*contexts_.game, end);
                    if (building && targets.contains(building)) partners.insert(building);
                }
            }
        }
        contexts_.viewModel->ReplaceSelectedGridCellResourceLinkInfo(std::move(targets), std::move(partners));
    }

    Contexts& contexts_;
};
SYSTEM(UpdateSelectedGridCellResourceLinkInfoSystem)

}  // namespace game
