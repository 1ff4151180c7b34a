#pragma once
#include <string>
#include <string_view>

#include "engine/ui/View.h"

namespace game {

/// Gives a button or toggle the name by which quests point at it and wait for its press:
/// `claim: MainButton("Claim") + TutorialUiTarget(BTN_CLAIMLAND)`. Several may bear the same name, as the two places of
/// the main screen do; the one that appeared last counts, and one on an open page before those on others.
class TutorialUiTarget final : public engine::View {
public:
    /// For views that report presses themselves: `+ TutorialUiTarget(BTN_COLLECT, manual=on)`
    bool ManualEventTrigger = false;

    /// None while no target of that tag can be seen.
    static TutorialUiTarget* Find(std::string_view uiTag);

    /// Whether the groups around it let touches come.
    bool IsReached() const;
    const std::string& UiTag() const { return uiTag_; }
    void SetUiTag(std::string newTag);
    /// The press that quests wait for.
    void ManualClickHandler() const;

    void OnCreated() override;
    void OnEnabled() override;
    void OnDisabled() override;

private:
    std::string uiTag_;
};

}  // namespace game
