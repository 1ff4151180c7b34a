#pragma once
#include <sstream>
#include <string>
#include <type_traits>
#include <unordered_map>
#include <utility>

#include "game/entities/framework/Context.h"
#include "game/entities/framework/Errors.h"
#include "game/lib/HexCoord.h"

namespace game {

/// The context keeps the index.
template <class Index, class E>
Index* AddIndex(Context<E>& context, std::string name, int component, typename Index::KeyOf keyOf) {
    auto index = std::make_unique<Index>(std::move(name), context, component, keyOf);
    Index* const added = index.get();
    context.AddEntityIndex(std::move(index));
    return added;
}

template <class Key>
using IndexKey = std::conditional_t<std::is_trivially_copyable_v<Key>, Key, const Key&>;

/// The key function of an index over a component's member.
template <auto Member>
struct KeyMember;
template <class Component, class Key, Key Component::*Member>
struct KeyMember<Member> {
    static IndexKey<Key> Get(const void* component) { return static_cast<const Component*>(component)->*Member; }
};

/// What both kinds of index share: the key, and the listening to the component's group.
template <class E, class Key, class Derived>
class EntityIndexOf : public AbstractEntityIndex {
public:
    using KeyOf = IndexKey<Key> (*)(const void* component);

protected:
    EntityIndexOf(std::string name, Context<E>& context, int component, KeyOf keyOf)
        : AbstractEntityIndex(std::move(name), component), keyOf_(keyOf) {
        Group<E>* group = context.GetGroup(component);
        added_ = group->Listen(GroupEvent::Added, [this](E& entity, int index, void* c) {
            // Whoever was told before may have replaced it again.
            if (entity.HoldsComponent(index, c)) Self().Add(keyOf_(c), entity);
        });
        removed_ =
            group->Listen(GroupEvent::Removed, [this](E& entity, int, void* c) { Self().Remove(keyOf_(c), entity); });
    }
    void IndexMembers(Context<E>& context) {
        for (E* entity : context.GetGroup(component())->GetEntities()) {
            Self().Add(keyOf_(entity->GetComponent(component())), *entity);
        }
    }

    const KeyOf keyOf_;

private:
    Derived& Self() { return static_cast<Derived&>(*this); }
    engine::Subscription added_, removed_;
};

/// A set of entities for each key.
template <class E, class Key>
class EntityIndex final : public EntityIndexOf<E, Key, EntityIndex<E, Key>> {
    using Base = EntityIndexOf<E, Key, EntityIndex>;

public:
    EntityIndex(std::string name, Context<E>& context, int component, typename Base::KeyOf keyOf)
        : Base(std::move(name), context, component, keyOf) {
        this->IndexMembers(context);
    }

    /// The index's own set, which changes with the entities. It stays the same object, also while it is empty.
    const EntitySet<E>& GetEntities(const Key& key) { return entities_[key]; }

    bool IsPrimary() const override { return false; }
    void RequireFreeKey(const Entity&, const void*) const override {}

private:
    friend Base;
    void Add(const Key& key, E& entity) {
        if (entities_[key].Add(&entity)) entity.Retain();
    }
    void Remove(const Key& key, E& entity) {
        if (entities_[key].Remove(&entity)) entity.Release();
    }

    std::unordered_map<Key, EntitySet<E>, KeyHash> entities_;
};

/// At most one entity for each key. A component with a key that another entity has is refused.
template <class E, class Key>
class PrimaryEntityIndex final : public EntityIndexOf<E, Key, PrimaryEntityIndex<E, Key>> {
    using Base = EntityIndexOf<E, Key, PrimaryEntityIndex>;

public:
    PrimaryEntityIndex(std::string name, Context<E>& context, int component, typename Base::KeyOf keyOf)
        : Base(std::move(name), context, component, keyOf) {
        this->IndexMembers(context);
    }

    /// None when no entity has the key.
    E* GetEntity(const Key& key) const {
        const auto found = entities_.find(key);
        return found == entities_.end() ? nullptr : found->second;
    }

    bool IsPrimary() const override { return true; }
    void RequireFreeKey(const Entity& entity, const void* component) const override {
        RequireFree(this->keyOf_(component), entity);
    }

private:
    friend Base;
    void RequireFree(const Key& key, const Entity& entity) const {
        const E* holder = GetEntity(key);
        if (!holder || holder == &entity) return;
        throw EntityIndexException("Entity for key '" + TextOf(key) + "' already exists!",
                                   "Only one entity for a primary key is allowed.");
    }
    void Add(const Key& key, E& entity) {
        RequireFree(key, entity);
        if (entities_.emplace(key, &entity).second) entity.Retain();
    }
    void Remove(const Key& key, E& entity) {
        if (GetEntity(key) != &entity) return;
        entities_.erase(key);
        entity.Release();
    }

    static std::string TextOf(const std::string& key) { return key; }
    static std::string TextOf(int key) { return std::to_string(key); }
    static std::string TextOf(const std::pair<int, int>& key) {
        return "(" + std::to_string(key.first) + ", " + std::to_string(key.second) + ")";
    }
    template <class Linked>
    static std::string TextOf(const EntityRef<Linked>& key) {
        return key ? key->ToString() : "none";
    }
    static std::string TextOf(HexCoord key) { return TextOf(std::pair(key.x, key.y)); }

    std::unordered_map<Key, E*, KeyHash> entities_;
};

}  // namespace game
