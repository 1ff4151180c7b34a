#include "game/widgets/UiViewBehaviour.h"

#include "engine/scene/Scenes.h"
#include "engine/ui/Entrance.h"
#include "game/entities/Contexts.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/widgets/UiController.h"
#include "game/widgets/ViewInterfaces.h"

namespace game {
namespace {

void ShowSettingsButton(bool shown) {
    const UiController* ui = UiController::Instance();
    if (ui && ui->SettingsButton) ui->SettingsButton->SetActive(shown);
}

}  // namespace

UiViewBehaviour::UiViewBehaviour() = default;
UiViewBehaviour::~UiViewBehaviour() = default;

void UiViewBehaviour::OnPreShow() {
    if (HideSettingsButton) ShowSettingsButton(false);
}

void UiViewBehaviour::OnPostHide() {
    if (HideSettingsButton) ShowSettingsButton(true);
}

bool UiViewBehaviour::OnBackButtonPressed() {
    const auto* tutorial = engine::Scenes::FindFirst<TutorialHighlight>();
    if (tutorial && tutorial->IsHighLightingSomething()) return false;
    return CreateNewQuestsSystem::IsTutorialComplete(Contexts::sharedInstance());
}

void UiViewBehaviour::Hide() {
    if (UiController* ui = UiController::Instance()) ui->HideView(this, nullptr, true);
}

void UiViewBehaviour::InternalPerformHide(UiViewBehaviour*) {
    if (auto* entrance = Object().Get<engine::Entrance>()) entrance->Leave();
    Object().SetActive(false);
}

void UiViewBehaviour::InternalPerformShow() {
    Object().SetActive(true);
    Object().ForEachInChildren<engine::Entrance>([](engine::Entrance& entrance) { entrance.Come(); });
}

void UiViewBehaviour::ListenToClose() {
    if (!close_) return;
    Listen(close_->Clicked(), [this] {
        if (UiController* ui = UiController::Instance()) ui->Close(*this);
    });
}

const engine::Registered<UiViewBehaviour> kUiViewBehaviour{
    "UiViewBehaviour", {{"hideSettingsButton", &UiViewBehaviour::HideSettingsButton}}};

}  // namespace game
