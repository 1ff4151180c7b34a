#pragma once
#include <memory>
#include <span>
#include <vector>

#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/map/HexCell3D.h"
#include "game/rules/frame/System.h"

namespace game {

/// The view of the cell at a place of the map; none outside of it, and while no map is shown.
HexCell3D* FindView(Contexts& contexts, HexCoord place);

/// Brings the views of changed cells up to date.
class CellViewSystem : public ReactiveSystem<GameEntity> {
protected:
    template <class... Matchers>
    CellViewSystem(Contexts& contexts, const Matchers&... matchers)
        : ReactiveSystem(std::make_unique<Collector<GameEntity>>(
              std::vector<Trigger<GameEntity>>{{contexts.game->GetGroup(matchers), GroupEvent::AddedOrRemoved}...})),
          contexts_(contexts) {}

    virtual void Show(const GameEntity& cell, HexCell3D& view) = 0;

private:
    bool Filter(GameEntity& cell) override;
    void React(std::span<GameEntity* const> cells) override;

    Contexts& contexts_;
};

}  // namespace game
