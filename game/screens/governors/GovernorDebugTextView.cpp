#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "engine/ui/View.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/Text.h"
#include "game/rules/governors/GovernorTime.h"
#include "game/rules/villages/VillageOffers.h"

namespace game {

/// For developers: the seed of the governor whom the selected village offers, and what the governor clock says.
class GovernorDebugTextView final : public engine::View {
public:
    void OnFrame() override {
        Contexts& contexts = Contexts::sharedInstance();
        const bool isShown = contexts.appState->isDungeonMaster();
        const GameEntity* const cell = isShown ? GridEntityExt::GetSelectedCellEntity(contexts) : nullptr;
        text_->SetText(cell ? TextFor(contexts, *cell) : "");
    }

private:
    static std::string TextFor(Contexts& contexts, const GameEntity& cell) {
        const GameMetaStateEntity* const governor = NeutralVillageQuestTools::GetEphemeralGovernor(contexts, cell);
        const auto at = GovernorTime::GetGovernorGameTimeDto(contexts).Local();
        return Format("{0}\n{1:0000}-{2:00}-{3:00} {4:00}:{5:00}:{6:00}",
                      governor ? std::to_string(governor->txSeed().Seed) : "", at.year, at.month, at.day, at.hour,
                      at.minute, at.second);
    }

    engine::Ref<engine::Label> text_{this};
};
const engine::Registered<GovernorDebugTextView> kGovernorDebugTextView{"GovernorDebugTextView"};

}  // namespace game
