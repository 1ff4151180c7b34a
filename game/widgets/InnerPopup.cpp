/*
 * Opening activates the view and then starts each Entrance in it; closing tells only the view's
 * own Entrance to leave, then deactivates. Either does nothing when repeated.
 */
#include "game/widgets/InnerPopup.h"

#include "engine/ui/Entrance.h"

namespace game {

void InnerPopup::OnCreated() {
    Listen(close_->Clicked(), [this] { Close(); });
}

void InnerPopup::Open() {
    if (Object().IsActiveSelf()) return;
    Object().SetActive(true);
    Object().ForEachInChildren<engine::Entrance>([](engine::Entrance& entrance) { entrance.Come(); });
}

void InnerPopup::Close() {
    if (!Object().IsActiveSelf()) return;
    if (auto* entrance = Object().Get<engine::Entrance>()) entrance->Leave();
    Object().SetActive(false);
}

}  // namespace game
