#pragma once
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/InputContext.h"
#include "game/rules/frame/System.h"

namespace game {

/// Carries out one kind of the player's commands. A command lives until the end of the frame in which it was seen, and
/// goes whether it could be carried out or not.
class InputCommandProcessor : public ReactiveSystem<InputEntity>, public ICleanupSystem {
public:
    void Cleanup() override {
        if (commands_->count() == 0) return;
        ContextsExt::NotePlayersAct(contexts_);
        for (InputEntity* command : commands_->GetEntities()) contexts_.input->DestroyEntity(command);
    }

protected:
    InputCommandProcessor(Contexts& contexts, const Matcher<InputEntity>& command)
        : ReactiveSystem(contexts.input->CreateCollector(command)),
          contexts_(contexts),
          commands_(contexts.input->GetGroup(command)) {}

    Contexts& contexts_;
    Group<InputEntity>* commands_;

private:
    bool Filter(InputEntity& entity) override { return commands_->ContainsEntity(&entity); }
};

}  // namespace game
