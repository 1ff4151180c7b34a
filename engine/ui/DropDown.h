#pragma once
#include <string>
#include <vector>

#include "engine/ui/Label.h"
#include "engine/ui/Selectable.h"

namespace engine {

/// One of several texts. A click opens the child called "list", where a copy of the button "option" stands for each; a
/// touch elsewhere closes it. The list hangs below, or stands above where the window ends.
class DropDown final : public Button {
public:
    const std::vector<std::string>& Options() const { return options_; }
    void SetOptions(std::vector<std::string> options);
    int Value() const { return value_; }
    /// Tells only a real change.
    void SetValue(int index);
    Event<int>& Changed() { return changed_; }
    bool IsOpen() const { return list_ && list_->Object().IsActiveSelf(); }
    void SetOpen(bool open);

    void OnEnabled() override;
    void OnDisabled() override;

private:
    void PlaceList(bool above);

    Ref<Label> label_{this, "text"};
    Ref<RectTransform> list_{this, "list"};
    Ref<Button> option_{this, "list/option"};
    std::vector<Handle<Button>> rows_;
    std::vector<std::string> options_;
    Event<int> changed_;
    Subscription click_, touchElsewhere_;
    int value_ = 0;
};

}  // namespace engine
