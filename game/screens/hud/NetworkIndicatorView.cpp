#include "engine/ui/Registered.h"
#include "engine/ui/View.h"
#include "game/uplink/Uplink.h"

namespace game {

/// A sign over the map while something waits for the backend.
class NetworkIndicatorView final : public engine::View {
public:
    void OnCreated() override {
        sign_->SetActive(false);
        CallRepeatedly(0.1f, 1, [this] { sign_->SetActive(Uplink::Instance()->ShouldShowNetworkActivityIndicator()); });
    }

private:
    engine::Ref<engine::SceneObject> sign_{this, "sign"};
};
const engine::Registered<NetworkIndicatorView> kNetworkIndicatorView{"NetworkIndicatorView"};

}  // namespace game
