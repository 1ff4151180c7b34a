/*
 * Shows queued messages one at a time. EnqueueMessage opens the window if it is closed; each click
 * on ok or cancel then leads to ShowNext, which fills it from the front of the queue or hides it
 * when the queue is empty. OnFrame feeds in announcements and reports whether something is being
 * read.
 */
#include "game/widgets/GenericMessagePopup.h"

#include "engine/ui/Registered.h"
#include "game/lib/Notices.h"

namespace game {

void GenericMessagePopup::OnCreated() {
    SceneSingleton::OnCreated();
    Listen(ok_->Clicked(), [this] { Confirm(); });
    Listen(cancel_->Clicked(), [this] { ShowNext(); });
    mainView_->SetActive(false);
}

/// The rules leave here what the player must have read.
void GenericMessagePopup::OnFrame() {
    while (auto announcement = Notices::TakeAnnouncement()) {
        EnqueueMessage(std::move(announcement->title), std::move(announcement->text));
    }
    Notices::SetIsReading(IsShowingSomething());
}

void GenericMessagePopup::EnqueueMessage(std::string title, std::string message, std::function<void()> okCallBack) {
    queue_.push_back({std::move(title), std::move(message), std::move(okCallBack)});
    if (!mainView_->IsActiveSelf()) ShowNext();
}

/// What the message asked for comes before the next one, which it may have brought itself.
void GenericMessagePopup::Confirm() {
    // Called through a copy, which stays whole even if onOk_ is replaced during the call.
    if (const auto call = onOk_) call();
    ShowNext();
}

void GenericMessagePopup::ShowNext() {
    // Dropped first, so that a closed window keeps no callback of an answered message.
    onOk_ = {};
    if (queue_.empty()) return mainView_->SetActive(false);
    Msg next = std::move(queue_.front());
    queue_.pop_front();
    title_->SetText(next.Title);
    message_->SetText(next.Message);
    cancel_->Object().SetActive(next.OkCallBack != nullptr);
    onOk_ = std::move(next.OkCallBack);
    ok_->ShowAnew();
    mainView_->SetActive(true);
}

const engine::Registered<GenericMessagePopup> kGenericMessagePopup{"GenericMessagePopup"};

}  // namespace game
