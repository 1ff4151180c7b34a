#include "game/screens/research/ResearchPopupView.h"

#include <algorithm>

#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Text.h"
#include "game/rules/research/TechStateTools.h"
#include "game/screens/research/ResearchTexts.h"
#include "game/widgets/Res.h"

namespace game {

void ResearchPopupView::OnCreated() {
    InnerPopup::OnCreated();
    Listen(researchButton_->Clicked(), [this] { ResearchClicked(); });
}

void ResearchPopupView::OnStarted() {
    auto* states = Contexts::sharedInstance().gameMetaState->GetGroup(GameMetaStateMatcher::TechStateInfo);
    Listen(states->OnEntityAdded, [this](const GameMetaStateEntity& state, int, void*) {
        if (Object().IsActiveSelf() && state.techStateInfo().Id == techId_) UpdateContent();
    });
}

void ResearchPopupView::Show(const std::string& techId) {
    if (!TechStateTools::GetTech(techId)) return;
    techId_ = techId;
    UpdateContent();
    Open();
}

void ResearchPopupView::ResearchClicked() {
    Contexts& contexts = Contexts::sharedInstance();
    if (TechStateTools::IsActiveResearch(*contexts.gameMetaState, techId_)) {
        TechStateTools::PauseResearch(contexts);
        ContextsExt::NotePlayersAct(contexts);
    } else {
        TechStateTools::StartResearch(contexts, techId_);
    }
    researchButton_->ShowAnew();
    UpdateContent();
}

void ResearchPopupView::UpdateContent() {
    header_->SetText(ResearchTexts::Headline(techId_));
    const TerrainType terrain = ResearchTexts::GetTerrain(techId_);
    landTypeImage_->Object().SetActive(terrain != TerrainType::Count);
    if (terrain != TerrainType::Count) landTypeImage_->SetSprite(Res::TerrainTypeToSprite(terrain));
    description_->SetText(ResearchTexts::GetDescription(Contexts::sharedInstance(), techId_));
    UpdateButton();
    UpdateTable();
    researchProgressView_->SetData(techId_);
}

void ResearchPopupView::UpdateButton() {
    Contexts& contexts = Contexts::sharedInstance();
    const std::string obstacle = ResearchTexts::GetObstacle(contexts, techId_);
    const std::string message = obstacle.empty() ? ResearchTexts::GetSlowHint(contexts, techId_) : obstacle;
    errorGroup_->SetActive(!message.empty());
    errorText_->SetText(message);

    const bool isActive = TechStateTools::IsActiveResearch(*contexts.gameMetaState, techId_);
    const bool hasLevel = TechStateTools::GetCurrentLevel(contexts, techId_) >= 1;
    researchButton_->SetInteractable(obstacle.empty() && !TechStateTools::IsComplete(contexts, techId_));
    researchButtonText_->SetText(T(isActive ? "Button/Pause" : hasLevel ? "Button/Upgrade" : "Button/Research"));
}

void ResearchPopupView::UpdateTable() {
    Contexts& contexts = Contexts::sharedInstance();
    const ResearchTexts::Comparison table = ResearchTexts::Compare(contexts, techId_);
    const int level = TechStateTools::GetCurrentLevel(contexts, techId_);
    const auto levelName = [](int number) { return T("Label/Level") + " " + std::to_string(number); };
    table_->SetActive(!table.rows.empty());
    columnDesc_->SetText(table.rows);
    oldLvlHdr_->SetText(levelName(std::max(level, 1)));
    oldLvlVals_->SetText(table.current);
    newLvlHdr_->SetText(table.next.empty() ? "" : levelName(level + 1));
    newLvlVals_->SetText(table.next);
    resourceValueText_->Object().SetActive(!table.worth.empty());
    resourceValueText_->SetText(table.worth);
}

const engine::Registered<ResearchPopupView> kResearchPopupView{"ResearchPopupView"};

}  // namespace game
