#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "game/entities/framework/Context.h"
#include "game/lib/Codec.h"

namespace game {

/// An entity as it stands in saves: its components, each with values of its own, so that another thread may write them
/// while the game goes on. Only classes of the component tables are read, and the retired ones become present ones.
class SavedEntity {
public:
    struct Component {
        const ComponentInfo* info;
        std::shared_ptr<void> values;  // none for flags
    };
    std::vector<Component> components;

    /// None for an entity that is kept out of saves.
    static std::optional<SavedEntity> Of(const Entity& entity, const ContextInfo& context);
    /// Becomes what the entity is now, in the memory that it has: thousands of entities change little from one save to
    /// the next. Answers false for one that is kept out of saves.
    bool Take(const Entity& entity, const ContextInfo& context);

    /// Makes the entity anew. A damaged save may hold a component twice where only one can be: the first one stays, the
    /// others are reported.
    template <class E>
    E* CreateIn(Context<E>& context) const {
        E* entity = context.CreateEntity();
        for (const Component& component : components) {
            const int index = IndexIn(context.contextInfo(), component);
            const bool isTaken =
                context.contextInfo().components[index].isUnique && context.GetGroup(index)->count() > 0;
            AddTo(*entity, index, component, isTaken);
        }
        return entity;
    }

private:
    static int IndexIn(const ContextInfo& context, const Component& component);
    static void AddTo(Entity& entity, int index, const Component& component, bool isTaken);
};

/// [{"Data":3,"$version":"1","$type":"Code.Features.Level"}, ...]; a flag is whole in its first place and a reference
/// in the others.
template <>
struct Form<SavedEntity> {
    static void Write(RecordWriter& writer, const SavedEntity& entity);
    static void Read(RecordReader& reader, engine::JsonValue from, SavedEntity& entity);
};

}  // namespace game
