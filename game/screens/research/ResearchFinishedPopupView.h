#pragma once
#include "engine/ui/Label.h"
#include "game/widgets/InnerPopup.h"

namespace game {

/// The levels that were finished since the player last looked. Closed, it has been read.
class ResearchFinishedPopupView final : public InnerPopup {
public:
    /// Nothing happens when there are none.
    void Show();
    void OnDisabled() override;

private:
    engine::Ref<engine::Label> description_{this, "description"};
    bool showing_ = false;
};

}  // namespace game
