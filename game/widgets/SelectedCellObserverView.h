#pragma once
#include "engine/ui/View.h"
#include "game/entities/EntityChangeObserver.h"
#include "game/entities/GameContext.h"

namespace game {

/// A part of a panel that follows the selected cell. While it is active it is told of every component of the cell that
/// is selected, at once and at each change; a derived class only says what it makes of one.
///
/// Most parts show everything anew whatever has changed: these derive from SelectedCellView.
class SelectedCellObserverView : public engine::View {
public:
    SelectedCellObserverView();
    ~SelectedCellObserverView() override;

    void OnEnabled() override;
    void OnDisabled() override;

protected:
    /// Follows the selection also while the object is inactive. For constructors.
    bool alwaysObserveSelection = false;

    /// The component as it is now; one that was removed, as it was. Without a selected cell both are none, and the
    /// index is -1.
    virtual void HandleChange(GameEntity* cell, int index, void* component) = 0;
    /// After all components of a cell have been told, with that cell twice; after another cell was selected once more,
    /// with the one before it.
    virtual void OnSelectionChanged(GameEntity* /*previous*/, GameEntity* /*current*/) {}

    /// None while nothing is selected or the part is inactive.
    GameEntity* SelectedCell() const { return selected_.Get(); }

private:
    void Follow();
    void Replay(GameEntity* cell);

    EntityChangeObserver<GameEntity> observer_;
    engine::Subscription changes_, selection_;
    EntityRef<GameEntity> selected_;
    bool isActive_ = false;
};

/// Shows the selected cell anew at most once a frame, after all changes of that frame.
class SelectedCellView : public SelectedCellObserverView {
public:
    void OnLateFrame() override {
        if (!std::exchange(isStale_, false)) return;
        Show(SelectedCell());
    }

protected:
    /// None when nothing is selected.
    virtual void Show(GameEntity* cell) = 0;
    void ShowSoon() { isStale_ = true; }

    void HandleChange(GameEntity*, int, void*) override { ShowSoon(); }

private:
    bool isStale_ = false;
};

}  // namespace game
