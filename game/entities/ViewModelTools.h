#pragma once

namespace game {

class GameEntity;
class ViewModelContext;
class ViewModelEntity;

/// What the interface knows of a cell stands on an entity of its own, the cell's view model. It ends with the cell.
namespace ViewModelTools {

/// Once for each context; the functions below need it.
void CreateIndex(ViewModelContext& context);

/// None for a cell that has never had one.
ViewModelEntity* GetViewModel(const ViewModelContext& context, const GameEntity& cell);
ViewModelEntity& EnsureViewModel(ViewModelContext& context, GameEntity& cell);

}  // namespace ViewModelTools
}  // namespace game
