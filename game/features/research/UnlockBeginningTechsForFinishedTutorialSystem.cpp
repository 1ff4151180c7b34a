#include "game/app/System.h"
#include "game/features/quests/CreateNewQuestsSystem.h"
#include "game/features/research/TechStateTools.h"

namespace game {

/// Nobody has to research what the tutorial teaches, nor the castle.
class UnlockBeginningTechsForFinishedTutorialSystem : public IInitializeSystem {
public:
    explicit UnlockBeginningTechsForFinishedTutorialSystem(Contexts& contexts) : contexts_(contexts) {}

    void Initialize() override {
        if (CreateNewQuestsSystem::IsTutorialComplete(contexts_)) {
            for (const char* id : {"Tech.Foodgatherer", "Tech.FoodStore", "Tech.GrasslandSettlement"})
                TechStateTools::UnlockTechImmediate(contexts_, id);
        }
        if (!TechStateTools::IsUnlocked(contexts_, "Tech.Castle", false))
            TechStateTools::UnlockTechImmediate(contexts_, "Tech.Castle");
    }

private:
    Contexts& contexts_;
};
SYSTEM(UnlockBeginningTechsForFinishedTutorialSystem)

}  // namespace game
