#include "game/screens/start/CrashUiView.h"

#include "engine/scene/Scenes.h"
#include "game/saves/SavePreloader.h"

namespace game {

void CrashUiView::OnCreated() {
    Listen(ok->Clicked(), [] { engine::Scenes::Load(0); });
    const auto replaceSave = [](bool withBackup) {
        SaveGameTools::ReplaceDamaged(withBackup);
        engine::Scenes::Load(0);
    };
    Listen(backup->Clicked(), [replaceSave] { replaceSave(true); });
    Listen(newGame->Clicked(), [replaceSave] { replaceSave(false); });
}

void CrashUiView::SetText(const std::string& message) {
    text->SetText(message);
    const bool isAllDamaged = SavePreloader::Instance()->IsAllDamaged();
    ok->Object().SetActive(!isAllDamaged);
    backup->Object().SetActive(isAllDamaged && SaveGameTools::HasOtherBackup());
    newGame->Object().SetActive(isAllDamaged);
}

const engine::Registered<CrashUiView, UiViewBehaviour> kCrashUiView{"CrashUiView"};

}  // namespace game
