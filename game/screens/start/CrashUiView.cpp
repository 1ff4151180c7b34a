#include "game/screens/start/CrashUiView.h"

#include "engine/scene/Scenes.h"

namespace game {

void CrashUiView::OnCreated() {
    Listen(ok->Clicked(), [] { engine::Scenes::Load(0); });
}

const engine::Registered<CrashUiView, UiViewBehaviour> kCrashUiView{"CrashUiView"};

}  // namespace game
