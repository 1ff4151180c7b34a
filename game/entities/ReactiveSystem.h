#pragma once
#include <memory>
#include <span>
#include <vector>

#include "game/entities/Systems.h"
#include "game/entities/framework/Collector.h"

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
    ~ReactiveSystem() override;

    void Activate();
    void Deactivate();
    void Clear();
    void Execute() final;

protected:
    explicit ReactiveSystem(std::unique_ptr<Collector<E>> collector);

    virtual bool Filter(E& entity) = 0;
    virtual void React(std::span<E* const> entities) = 0;

    /// The next run gets the entity, as if a group had reported it.
    void MarkDirty(E& entity);

private:
    struct Run;

    std::unique_ptr<Collector<E>> collector_;
    std::vector<E*> buffer_;
};

}  // namespace game
