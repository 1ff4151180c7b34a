#pragma once

namespace game {

class GameEntity;
class ViewModelContext;
class ViewModelEntity;

/// What the interface knows of a cell stands on an entity of its own, the cell's view model. It ends with the cell.
namespace ViewModelTools {

/// The functions below answer for this context from now on.
void CreateIndex(ViewModelContext& context);

/// None for a cell that has never had one.
ViewModelEntity* GetViewModel(const GameEntity& cell);
ViewModelEntity& EnsureViewModel(GameEntity& cell);

}  // namespace ViewModelTools
}  // namespace game
