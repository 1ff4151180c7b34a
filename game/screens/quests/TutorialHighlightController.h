#pragma once
#include <optional>
#include <string>

#include "engine/ui/Box.h"
#include "engine/ui/Canvas.h"
#include "game/lib/SceneSingleton.h"
#include "game/screens/quests/TutorialInputBlocker.h"
#include "game/screens/quests/TutorialMessage.h"
#include "game/widgets/ViewInterfaces.h"

namespace game {

/// Points at one cell of the map or at one part of the interface, and keeps touches from everything else. It stands
/// over the interface; only the settings and what they lead to cover it.
class TutorialHighlightController final : public SceneSingleton<TutorialHighlightController, engine::View>,
                                          public TutorialHighlight {
public:
    /// The cell stays the only one to take taps, also after StopHighlight.
    void HighlightCell(const std::string& cellTag, bool moveCam);
    /// Points at the target as soon as one of that tag appears, and follows it.
    void HighlightUi(const std::string& tag, bool block, bool darken);
    void StopHighlight();
    /// Nothing points at anything or speaks any more.
    void Silence();
    /// Nothing is left of what quests have shown, hidden or blocked.
    void Clear();

    bool IsHighLightingSomething() const override { return blocker_->IsBlocking(); }
    bool IsBeingRead() const override { return message_->IsFullscreen() && !TutorialInputBlocker::GivesWay(); }

    void OnCreated() override;
    void OnStarted() override;
    void OnLateFrame() override;

private:
    void FollowTarget();
    static void BringIntoView(const engine::RectTransform& target);
    /// Opens the panel that the target may be in, or closes one that hides the buttons of the main screen: panels open
    /// and close by themselves while the player reads a message or looks at the settings.
    void SearchTarget();
    void UncoverTarget(const engine::Rect& place);
    void LeaveOtherTile();
    void FollowCell();
    /// In pixels.
    void PointAt(const engine::Rect& place);
    void PointAtNothing();
    /// What sheets and counters leave of the screen, with room for the arrow above the cell and what stands there.
    engine::Rect FreePart() const;
    float PixelsPerUnit() const { return Transform().FindCanvas()->Scale(); }

    engine::Ref<engine::CanvasGroup> group_{this};
    engine::Ref<TutorialInputBlocker> blocker_{this};
    engine::Ref<TutorialMessage> message_{this};
    engine::Ref<engine::RectTransform> frame_{this, "frame"}, arrow_{this, "arrow"};
    engine::Ref<engine::Box> shade_{this, "frame/shade"};

    std::string uiTag_;
    bool blocks_ = false;
    engine::Handle<engine::SceneObject> target_;
    engine::Handle<HexCell3D> cell_;
    double nextLook_ = 0;  // whether the cell is in sight, or how to find the target
};

}  // namespace game
