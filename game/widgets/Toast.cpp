#include "game/widgets/Toast.h"

#include "engine/ui/Entrance.h"
#include "engine/ui/Registered.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/lib/Notices.h"

namespace game {

void Toast::OnCreated() {
    SceneSingleton::OnCreated();
    pill->SetActive(false);
}

void Toast::OnFrame() {
    if (isShowing_ || Notices::Waiting().empty() || Contexts::sharedInstance().appState->isLoading()) return;
    StartRoutine(ShowNext());
}

engine::Routine Toast::ShowNext() {
    isShowing_ = true;
    text->SetText(Notices::Waiting().front().text);
    icon->SetSprite(Notices::Waiting().front().sprite);
    pill->SetActive(true);
    pill->Get<engine::Entrance>()->Come();
    co_await engine::RealSeconds(2.7f);
    Notices::Waiting().pop_front();
    pill->Get<engine::Entrance>()->Leave();
    pill->SetActive(false);
    isShowing_ = false;
}

const engine::Registered<Toast> kToast{"Toast"};

}  // namespace game
