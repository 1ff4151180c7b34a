#pragma once
#include <string_view>

#include "engine/base/Event.h"
#include "game/entities/ReactiveSystem.h"

namespace game {

class AppStateEntity;
class Contexts;

/// Builds all quests anew whenever a world has been set up: quests are not saved, only which of them the player has
/// behind him. Everybody asks here about that.
class CreateNewQuestsSystem final : public ReactiveSystem<AppStateEntity> {
public:
    explicit CreateNewQuestsSystem(Contexts& contexts);

    static bool IsTutorialComplete(Contexts& contexts) { return IsQuestComplete(contexts, "NQ_END"); }
    static bool IsFoodStore25Complete(Contexts& contexts) {
        return IsQuestComplete(contexts, "GQ_UpgradeFoodStore25");
    }
    static bool IsQuestComplete(Contexts& contexts, std::string_view questId);
    static void SetQuestComplete(Contexts& contexts, std::string_view questId);

    /// Adds the goals that are missing.
    static void CreateGuideQuests(Contexts& contexts);
    /// The goals of a run begin again in the next.
    static void ResetGuideQuests(Contexts& contexts);
    /// Shows the news of a large update once more. Answers false while they are being shown.
    static bool RestartVersionUpgradeInfoQuest(Contexts& contexts);
    /// For developers: completes everything but the goals, which begin again.
    static void EndQuests(Contexts& contexts, bool endQuestUi);

    // What quests ask of the interface when they do not end by themselves.
    /// Nothing points at anything or speaks any more.
    static inline engine::Event<> Silenced;
    /// Besides, all that was hidden is seen again. The quests of the new world hide some of it in two frames.
    static inline engine::Event<> Cleared;

private:
    bool Filter(AppStateEntity&) override { return true; }
    void React(std::span<AppStateEntity* const>) override;

    Contexts& contexts_;
};

}  // namespace game
