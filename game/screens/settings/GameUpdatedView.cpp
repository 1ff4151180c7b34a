#include "game/uplink/Uplink.h"
#include "game/widgets/UiViewBehaviour.h"

namespace game {

/// Asks the player to fetch the newest version. One that the backend insists on cannot be put off.
class GameUpdatedView final : public UiViewBehaviour {
public:
    void OnCreated() override {
        Listen(cancelButton_->Clicked(), [this] { Hide(); });
    }
    void OnPreShow() override {
        UiViewBehaviour::OnPreShow();
        cancelButton_->Object().SetActive(!Uplink::Instance()->ServerReportedUpdateRequired());
    }
    bool OnBackButtonPressed() override { return cancelButton_->Object().IsActiveSelf(); }

private:
    Ref<Button> cancelButton_{this, "cancel"};
};
const engine::Registered<GameUpdatedView, UiViewBehaviour> kGameUpdatedView{"GameUpdatedView"};

}  // namespace game
