#pragma once
#include "game/entities/ViewModelContext.h"
#include "game/widgets/SelectedCellObserverView.h"

namespace game {

/// A part of a panel that shows what the selected building could become. It is told at most once a frame, after all
/// changes of that frame, and not at all while nothing changes.
class SelectedCellBuildInfoObserverView : public SelectedCellObserverView {
public:
    void OnEnabled() override;
    void OnDisabled() override;
    void OnLateFrame() override;

protected:
    /// None while nothing is selected, or while nobody has worked it out yet.
    virtual void UpdateUi(const SelectedGridCellBuildInfo* info) = 0;

    /// What is known of the building that stands on the selected cell at this moment. A tap asks anew: the cell may
    /// have been lost or built over since the last frame.
    const SelectedGridCellBuildInfo* BuildInfo() const;

private:
    void HandleChange(GameEntity*, int, void*) final {}
    void OnSelectionChanged(GameEntity*, GameEntity*) final { isDirty_ = true; }
    void Bind(ViewModelEntity& entity);

    EntityRef<ViewModelEntity> buildInfo_;
    engine::Subscription infos_;
    bool isDirty_ = false;
};

}  // namespace game
