#pragma once
#include <utility>

#include "game/entities/Contexts.h"
#include "game/entities/QuestContext.h"
#include "game/rules/frame/System.h"

namespace game {

/// Looks whether the conditions of one kind hold: each at the moment when it begins to listen, and all that listen
/// whenever what the system watches has changed. Nothing is done while none listens.
template <class Source>
class ConditionSystem : public ReactiveSystem<Source> {
protected:
    /// When a condition that held may cease to. Most stay fulfilled.
    enum class Clears { Never, AtFirst, Always };

    ConditionSystem(Contexts& contexts, const Matcher<QuestEntity>& kind, std::unique_ptr<Collector<Source>> watched,
                    Clears clears = Clears::Never)
        : ReactiveSystem<Source>(std::move(watched)),
          contexts_(contexts),
          listening_(contexts.quest->GetGroup(QuestMatcher::AllOf(kind, QuestMatcher::Listening))),
          clears_(clears),
          firstCheck_(listening_->Listen(GroupEvent::Added, [this](QuestEntity& condition, int, void*) {
              Check(condition, clears_ != Clears::Never);
          })) {}

    virtual bool Holds(const QuestEntity& condition) = 0;

    bool Filter(Source& changed) override { return listening_->count() > 0 && changed.isEnabled(); }

    void React(std::span<Source* const>) override {
        for (QuestEntity* condition : listening_->GetEntities()) Check(*condition, clears_ == Clears::Always);
    }

    Contexts& contexts_;
    Group<QuestEntity>* const listening_;

private:
    void Check(QuestEntity& condition, bool mayClear) {
        const bool holds = Holds(condition);
        if (holds || mayClear) condition.isConditionFulfilled(holds);
    }

    const Clears clears_;
    const engine::Subscription firstCheck_;
};

}  // namespace game
