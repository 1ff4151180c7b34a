#pragma once
#include <vector>

#include "game/entities/ViewModelContext.h"
#include "game/lib/HexCoord.h"
#include "game/widgets/UiViewBehaviour.h"

namespace game {

class Contexts;

/// The player picks one of some cells. Only these can be tapped until it closes.
class PickCellView : public UiViewBehaviour {
public:
    void OnCreated() override;
    /// Whoever offers nothing after this closes at once.
    void OnPreShow() override;
    void OnPostShow() override;
    void OnPostHide() override;

protected:
    PickCellView();

    void Offer(const std::vector<HexCoord>& cells, GameUiMode_Mode mode);
    /// The selected cell may be another one by now.
    virtual void Pick() = 0;

    Contexts& contexts_;

private:
    void HideByItself();

    engine::Ref<engine::Button> cancel_{this, "cancel"};
    bool isOffering_ = false, isHiddenFromOutside_ = true;
    engine::Subscription selected_, deselected_;
};

}  // namespace game
