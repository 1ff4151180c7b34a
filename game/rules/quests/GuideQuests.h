#pragma once
#include <string>
#include <vector>

#include "game/lib/ResourceList.h"
#include "game/rules/quests/QuestExtension.h"

namespace game {

/// A goal of the first hours: what is to be reached, and what that earns.
struct Goal {
    enum What {
        Build,      // so many buildings of the kind and level
        Automate,   // so many of the kind from which carts collect
        Unlock,     // the kind can be built. Nobody sees this goal; others wait for it
        OwnFourth,  // the fourth tile of land
        OwnForest
    };
    enum When { InEveryRun, InTheFirstRun, WithNewGuideQuests };

    std::string id;
    std::vector<std::string> after;  // appears when all of these are complete
    What what;
    int count;
    BuildingType kind;
    int level;
    ResourceList::Rse reward{};
    QuestExtension::Text text{};  // none: says what is to be built
    When when = InEveryRun;
};

/// Whoever has more prestige has no goals any more.
inline constexpr double kMostPrestigeWithGoals = 20000;

/// All of them. The player sees them in the order of their ids.
std::vector<Goal> AllGoals(bool isFirstPrestige);

}  // namespace game
