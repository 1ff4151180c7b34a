#pragma once
#include <deque>
#include <functional>
#include <string>

#include "engine/ui/Label.h"
#include "engine/ui/Selectable.h"
#include "game/lib/SceneSingleton.h"

namespace game {

/// Tells the player something over everything else, one message after another. A message with something to do is a
/// question, which can also be answered with no.
class GenericMessagePopup final : public SceneSingleton<GenericMessagePopup, engine::View> {
public:
    void EnqueueMessage(std::string title, std::string message, std::function<void()> okCallBack = {});
    bool IsShowingSomething() const { return !queue_.empty() || mainView_->IsActive(); }

    void OnCreated() override;
    void OnFrame() override;

private:
    struct Msg {
        std::string Title, Message;
        std::function<void()> OkCallBack;
    };
    void ShowNext();
    void Confirm();

    engine::Ref<engine::SceneObject> mainView_{this, "mainView"};
    engine::Ref<engine::Label> title_{this, "title"}, message_{this, "message"};
    engine::Ref<engine::Button> ok_{this, "ok"}, cancel_{this, "cancel"};
    std::deque<Msg> queue_;
    std::function<void()> onOk_;  // of the message that is shown
};

}  // namespace game
