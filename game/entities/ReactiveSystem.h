#pragma once
#include <memory>
#include <span>
#include <vector>

#include "game/entities/Collector.h"
#include "game/entities/Systems.h"

namespace game {

/// Acts on the entities that its collector has gathered since its last run. What it changes itself, it sees in its next
/// run; so does every system before the one that makes a change. Entities may have been destroyed meanwhile.
///
///     class PayBuilder : public ReactiveSystem<GameEntity> {
///     public:
///         explicit PayBuilder(Contexts& contexts)
///             : ReactiveSystem(contexts.game->CreateCollector(GameMatcher::Construction)) {}
///
///     private:
///         bool Filter(GameEntity& cell) override { return cell.hasConstruction(); }
///         void React(std::span<GameEntity* const> cells) override;
///     };
template <class E>
class ReactiveSystem : public IExecuteSystem {
public:
    void Activate() { collector_->Activate(); }
    void Deactivate() { collector_->Deactivate(); }
    void Clear() { collector_->ClearCollectedEntities(); }

    void Execute() final {
        if (collector_->collectedEntities().empty()) return;

        Run run(buffer_);
        for (E* entity : collector_->collectedEntities().GetEntities()) {
            if (!Filter(*entity)) continue;
            entity->Retain();
            run.entities.push_back(entity);
        }
        collector_->ClearCollectedEntities();
        if (!run.entities.empty()) React(run.entities);
    }

protected:
    explicit ReactiveSystem(std::unique_ptr<Collector<E>> collector) : collector_(std::move(collector)) {}

    virtual bool Filter(E& entity) = 0;
    virtual void React(std::span<E* const> entities) = 0;

    /// The next run gets the entity, as if a group had reported it.
    void MarkDirty(E& entity) { collector_->AddEntity(entity); }

private:
    /// Borrows the buffer, since a system may run the tree it stands in, and lets the entities go, also when the system
    /// throws.
    struct Run {
        std::vector<E*>& buffer;
        std::vector<E*> entities;
        explicit Run(std::vector<E*>& lent) : buffer(lent), entities(std::exchange(lent, {})) {}
        ~Run() {
            for (E* entity : entities) entity->Release();
            entities.clear();
            buffer = std::move(entities);
        }
    };

    std::unique_ptr<Collector<E>> collector_;
    std::vector<E*> buffer_;
};

}  // namespace game
