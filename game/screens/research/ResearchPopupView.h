#pragma once
#include <string>

#include "engine/ui/Label.h"
#include "engine/ui/Picture.h"
#include "game/screens/research/ResearchProgressView.h"
#include "game/widgets/InnerPopup.h"

namespace game {

/// A technology: what it gives, what its next level brings, why it cannot be researched yet, and the button that starts
/// or pauses it. It follows the research while it is open.
class ResearchPopupView final : public InnerPopup {
public:
    void Show(const std::string& techId);

    void OnCreated() override;
    void OnStarted() override;

private:
    using Text = engine::Ref<engine::Label>;

    void UpdateContent();
    void UpdateButton();
    void UpdateTable();
    void ResearchClicked();

    Text header_{this, "title"}, description_{this, "description"};
    engine::Ref<engine::Picture> landTypeImage_{this, "land"};
    engine::Ref<engine::SceneObject> errorGroup_{this, "error"};
    Text errorText_{this, "error/text"};
    engine::Ref<engine::SceneObject> table_{this, "table"};
    Text columnDesc_{this, "rows"}, oldLvlHdr_{this, "oldLevel"}, oldLvlVals_{this, "old"};
    Text newLvlHdr_{this, "newLevel"}, newLvlVals_{this, "new"};
    Text resourceValueText_{this, "worth"};
    engine::Ref<engine::Button> researchButton_{this, "research"};
    Text researchButtonText_{this, "research/label"};
    engine::Ref<ResearchProgressView> researchProgressView_{this, "progress"};
    std::string techId_;
};

}  // namespace game
