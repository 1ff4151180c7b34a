#include "game/screens/start/CrashUiView.h"

#include "engine/scene/Scenes.h"
#include "game/saves/SavePreloader.h"
#include "game/uplink/AwsUplink.h"

namespace game {

void CrashUiView::OnCreated() {
    Listen(ok_->Clicked(), [] { engine::Scenes::Load(0); });
    Listen(backup_->Clicked(), [this] { StartRoutine(Play(SaveGameTools::OlderSave())); });
    Listen(newGame_->Clicked(), [this] { StartRoutine(Play("")); });
}

void CrashUiView::OnPreShow() {
    UiViewBehaviour::OnPreShow();
    isAllDamaged_ = SavePreloader::Instance()->IsAllDamaged();
    const bool isOkInVain = isAllDamaged_ || SaveGameTools::Breaks() > 1;
    const bool hasOlder = isOkInVain && !SaveGameTools::OlderSave().empty();
    ok_->Object().SetActive(!isAllDamaged_);
    backup_->Object().SetActive(hasOlder);
    newGame_->Object().SetActive(isAllDamaged_ || (isOkInVain && !hasOlder));
}

/// The backend may have the save that breaks, and would bring it back: the older one goes on in another slot. What is
/// only damaged here is whole there.
engine::Routine CrashUiView::Play(std::string save) {
    if (!isAllDamaged_) {
        co_await engine::Until([] { return AwsUplink::Instance()->CanChangePassword(); });
        AwsUplink::Instance()->ChangeSavegamePassword();
    }
    SaveGameTools::ReplaceNewest(std::move(save));
    engine::Scenes::Load(0);
}

const engine::Registered<CrashUiView, UiViewBehaviour> kCrashUiView{"CrashUiView"};

}  // namespace game
