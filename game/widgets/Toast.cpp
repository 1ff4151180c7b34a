#include "game/widgets/Toast.h"

#include <algorithm>
#include <deque>

#include "engine/ui/Entrance.h"
#include "engine/ui/Registered.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"

namespace game {
namespace {
struct Message {
    std::string text, sprite;
};
std::deque<Message> waiting;  // the first one may be shown already
}  // namespace

void Toast::Show(std::string text, std::string_view sprite) {
    if (std::ranges::find(waiting, text, &Message::text) != waiting.end()) return;
    waiting.push_back({std::move(text), std::string(sprite)});
}

void Toast::OnCreated() {
    SceneSingleton::OnCreated();
    pill->SetActive(false);
}

void Toast::OnFrame() {
    if (isShowing_ || waiting.empty() || Contexts::sharedInstance().appState->isLoading()) return;
    StartRoutine(ShowNext());
}

engine::Routine Toast::ShowNext() {
    isShowing_ = true;
    text->SetText(waiting.front().text);
    icon->SetSprite(waiting.front().sprite);
    pill->SetActive(true);
    pill->Get<engine::Entrance>()->Come();
    co_await engine::RealSeconds(2.7f);
    waiting.pop_front();
    pill->Get<engine::Entrance>()->Leave();
    pill->SetActive(false);
    isShowing_ = false;
}

const engine::Registered<Toast> kToast{"Toast"};

}  // namespace game
