#include "game/screens/research/ResearchFinishedPopupView.h"

#include "engine/ui/Registered.h"
#include "game/content/Techtree.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/research/TechStateTools.h"

namespace game {

void ResearchFinishedPopupView::Show() {
    Contexts& contexts = Contexts::sharedInstance();
    if (!TechStateTools::HasFinishedResearchInQueue(contexts)) return;
    std::string text;
    for (const auto& [id, levels] : contexts.gameMetaState->techResearchFinishedQueue().Data) {
        if (levels.empty()) continue;
        const TechtreeEntry* const tech = TechStateTools::GetTech(id);
        text += (tech ? tech->Name(id) : id) + ":    " + std::to_string(levels.front() - 1) + " -> " +
                std::to_string(levels.back()) + "\n";
    }
    description_->SetText(text);
    Open();
    showing_ = true;
}

void ResearchFinishedPopupView::OnDisabled() {
    if (std::exchange(showing_, false)) TechStateTools::ClearResearchFinishedQueue(Contexts::sharedInstance());
}

const engine::Registered<ResearchFinishedPopupView> kResearchFinishedPopupView{"ResearchFinishedPopupView"};

}  // namespace game
