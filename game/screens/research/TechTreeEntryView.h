#pragma once
#include <string>

#include "engine/ui/Box.h"
#include "engine/ui/Label.h"
#include "engine/ui/Picture.h"
#include "engine/ui/Selectable.h"
#include "game/screens/research/ResearchProgressView.h"

namespace game {

class GameMetaStateEntity;
struct TechtreeEntry;

/// A technology in the tree: open, running, done or locked, with the reason.
class TechTreeEntryView final : public engine::View {
public:
    void SetData(const std::string& techId);
    const std::string& TechId() const { return techId_; }
    engine::Event<>& Clicked() { return button_->Clicked(); }

    void OnStarted() override;
    void OnEnabled() override;

    /// Empty for none.
    static std::string GetTechIcon(const TechtreeEntry& tech);

private:
    /// What stands in place of the price, and whether its first or a further level can be researched.
    struct State {
        std::string cost;
        bool isLocked = false, isNew = false, canUpgrade = false;
    };
    State GetState() const;
    void TechInfoChanged(const GameMetaStateEntity& state);
    void Draw();
    void ShowNeedsElsewhere(const TechtreeEntry& tech);
    void UpdateActiveBorder();

    engine::Ref<engine::Button> button_{this};
    engine::Ref<engine::Box> box_{this};
    engine::Ref<engine::Picture> icon_{this, "icon"};
    engine::Ref<engine::Label> title_{this, "title"}, cost_{this, "cost"};
    engine::Ref<engine::Label> level_{this, "level/text"}, elsewhere_{this, "elsewhere/text"};
    engine::Ref<engine::SceneObject> levelMark_{this, "level"}, newMark_{this, "new"}, upgradeMark_{this, "upgrade"};
    engine::Ref<engine::SceneObject> glow_{this, "glow"};
    engine::Ref<engine::SceneObject> elsewhereMark_{this, "elsewhere"};
    engine::Ref<ResearchProgressView> progress_{this, "progress"};
    std::string techId_;
    bool isLocked_ = false, dirty_ = false;
};

}  // namespace game
