#pragma once

namespace game {

/// The list of goals on the main screen, as quests see it that point at it.
class GuideQuestHint {
public:
    virtual void ShowArrow() = 0;

protected:
    ~GuideQuestHint() = default;
};

}  // namespace game
