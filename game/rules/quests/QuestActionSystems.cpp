#include <algorithm>

#include "engine/base/Log.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/rules/quests/QuestActionSystem.h"
#include "game/rules/quests/QuestTags.h"

// What steps do to the rules. These actions run once in a quest's life, however often their step fires.

namespace game {

/// Runs the code of a quest's own, one step a frame. It is not begun again.
class CustomCodeActionSystem : public IExecuteSystem {
public:
    explicit CustomCodeActionSystem(Contexts& contexts)
        : running_(
              contexts.quest->GetGroup(QuestMatcher::AllOf(QuestMatcher::CustomCodeAction, QuestMatcher::Execute))) {}

    void Execute() override {
        if (running_->count() == 0) return;
        for (QuestEntity* action : running_->GetEntities())
            if (action->isEnabled()) GoOn(*action);
    }

private:
    static void GoOn(QuestEntity& action) {
        const EntityRef<QuestEntity> self = &action;
        const engine::Routine::Coroutine code = action.customCodeAction().lambda.Release();
        engine::Routine routine(code);
        if (code) code.resume();
        if (!self) return;  // the code has ended its own quest
        const bool hasEnded = !code || code.done();
        if (hasEnded) action.isExecute(false);
        if (code && code.promise().failure) std::rethrow_exception(code.promise().failure);
        if (!hasEnded) action.customCodeAction().lambda = std::move(routine);
    }

    Group<QuestEntity>* const running_;
};
SYSTEM(CustomCodeActionSystem)

class ForbidBuildOnHexActionSystem : public QuestActionSystem {
public:
    explicit ForbidBuildOnHexActionSystem(Contexts& contexts)
        : QuestActionSystem(contexts, QuestMatcher::ForbidBuildOnHexAction) {}

private:
    void Run(QuestEntity& action) override {
        const ForbidBuildOnHexAction& order = action.forbidBuildOnHexAction();
        const GameEntity* cell = QuestTags::FindCell(contexts_, order.Tag);
        if (!cell) {
            engine::Log::Error("Invalid cell tag for forbidding: " + order.Tag);
        } else if (order.Allow) {
            Allow(GridEntityExt::GetCellPosition(*cell));
        } else {
            Forbid(GridEntityExt::GetCellPosition(*cell));
        }
    }

    void Forbid(HexCoord cell) {
        InputContext& input = *contexts_.input;
        std::vector<HexCoord> cells;
        if (input.hasRestrictBuildInput()) cells = input.restrictBuildInput().Restrictions;
        if (std::ranges::find(cells, cell) == cells.end()) cells.push_back(cell);
        input.ReplaceRestrictBuildInput(std::move(cells));
    }

    void Allow(HexCoord cell) {
        InputContext& input = *contexts_.input;
        if (!input.hasRestrictBuildInput()) return;
        std::vector<HexCoord> cells = input.restrictBuildInput().Restrictions;
        std::erase(cells, cell);
        if (cells.empty()) return input.RemoveRestrictBuildInput();
        input.ReplaceRestrictBuildInput(std::move(cells));
    }
};
SYSTEM(ForbidBuildOnHexActionSystem)

class RestrictCellInputActionSystem : public QuestActionSystem {
public:
    explicit RestrictCellInputActionSystem(Contexts& contexts)
        : QuestActionSystem(contexts, QuestMatcher::RestrictCellInputAction) {}

private:
    void Run(QuestEntity& action) override {
        const auto& tags = action.restrictCellInputAction().Tags;
        if (!tags) {
            QuestTags::ClearWhitelist(contexts_);
        } else if (tags->empty()) {
            AllowOnly(HexCoord::Invalid);
        } else {
            AllowTagged(*tags);
        }
    }

    void AllowTagged(const std::vector<std::string>& tags) {
        for (const std::string& tag : tags) {
            if (const GameEntity* cell = QuestTags::FindCell(contexts_, tag)) {
                AllowOnly(GridEntityExt::GetCellPosition(*cell));
            } else {
                engine::Log::Error("Invalid cell tag for whitelisting: " + tag);
            }
        }
    }

    /// And what was allowed before.
    void AllowOnly(HexCoord cell) { contexts_.input->CreateEntity()->AddGridInputWhiteList(cell); }
};
SYSTEM(RestrictCellInputActionSystem)

class SetStateActionSystem : public QuestActionSystem {
public:
    explicit SetStateActionSystem(Contexts& contexts) : QuestActionSystem(contexts, QuestMatcher::SetStateAction) {}

private:
    void Run(QuestEntity& action) override {
        QuestEntity* quest = contexts_.quest->GetEntityWithQuestId(action.questIdRef().Value);
        if (quest) quest->ReplaceState(action.setStateAction().NewState);
    }
};
SYSTEM(SetStateActionSystem)

/// Keeps the game from being saved. What quests forget to allow again, the next set-up of a world does.
class SupressSaveActionSystem : public QuestActionSystem {
public:
    explicit SupressSaveActionSystem(Contexts& contexts)
        : QuestActionSystem(contexts, QuestMatcher::SuppressSaveAction),
          worldIsSetUp_(
              contexts.appState->GetGroup(AppStateMatcher::GameIsSettingUp)->Listen(GroupEvent::Removed, [this] {
                  AllowAll();
              })) {}

private:
    void Run(QuestEntity& action) override {
        const SuppressSaveAction& order = action.suppressSaveAction();
        order.Activate ? Suppress(order.Reason) : Allow(order.Reason);
    }

    void Suppress(const std::string& reason) {
        AppStateEntity* suppressor = contexts_.appState->CreateEntity();
        suppressor->AddSaveSuppressed(reason);
        suppressors_.emplace_back(suppressor);
    }

    void Allow(const std::string& reason) {
        for (AppStateEntity* suppressor : contexts_.appState->GetGroup(AppStateMatcher::SaveSuppressed)->GetEntities())
            if (suppressor->saveSuppressed().Reason == reason) contexts_.appState->DestroyEntity(suppressor);
        std::erase_if(suppressors_, [](const auto& suppressor) { return !suppressor; });
    }

    void AllowAll() {
        for (const auto& suppressor : std::exchange(suppressors_, {}))
            if (suppressor) contexts_.appState->DestroyEntity(suppressor.Get());
    }

    std::vector<EntityRef<AppStateEntity>> suppressors_;
    const engine::Subscription worldIsSetUp_;
};
SYSTEM(SupressSaveActionSystem)

}  // namespace game
