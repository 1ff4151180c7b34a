#pragma once
#include "engine/base/Event.h"
#include "game/entities/Systems.h"

namespace game {

class Contexts;
class QuestEntity;
template <class E>
class Group;

/// A quest's condition that waits for a view holds as long as the view shown last is that one. The interface's
/// controller finds this system in the cache and asks it after each view.
class UiScreenActiveConditionSystem final : public IInitializeSystem, public ITearDownSystem {
public:
    explicit UiScreenActiveConditionSystem(Contexts& contexts);

    void Initialize() override;
    void TearDown() override;

    void CheckConditions();

private:
    static void CheckCondition(QuestEntity& condition);

    Contexts& contexts_;
    Group<QuestEntity>* const listening_;
    engine::Subscription firstCheck_;
};

}  // namespace game
