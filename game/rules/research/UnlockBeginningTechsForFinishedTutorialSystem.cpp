#include "game/rules/frame/System.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/rules/research/TechStateTools.h"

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
