#pragma once
#include <string_view>

namespace game {

class Contexts;

/// Which quests the player has behind him.
class CreateNewQuestsSystem {
public:
    static bool IsTutorialComplete(Contexts& contexts) { return IsQuestComplete(contexts, "NQ_END"); }
    static bool IsQuestComplete(Contexts& contexts, std::string_view questId);
    /// The guide quests of a run begin again in the next.
    static void ResetGuideQuests(Contexts& contexts);
};

}  // namespace game
