#include "game/app/CrashUiView.h"

#include "engine/scene/Scenes.h"
#include "engine/ui/Registered.h"

namespace game {

void CrashUiView::OnCreated() {
    Listen(ok->Clicked(), [] { engine::Scenes::Load(0); });
}

const engine::Registered<CrashUiView> kCrashUiView{"CrashUiView"};

}  // namespace game
