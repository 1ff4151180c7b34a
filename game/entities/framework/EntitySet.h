#pragma once
#include <memory>
#include <utility>
#include <vector>

#include "game/lib/OrderedMap.h"

namespace game {

/// The members of a set at one moment, in their order. It holds its array, so a loop over it survives every change that
/// the loop makes; the array is used again once nobody holds it.
template <class E>
class EntityRange {
public:
    struct Array {
        std::vector<E*> entities;
        int holders = 0;
    };

    explicit EntityRange(Array* array) : array_(array) { ++array_->holders; }
    EntityRange(const EntityRange& other) : EntityRange(other.array_) {}
    EntityRange(EntityRange&& other) noexcept : array_(std::exchange(other.array_, nullptr)) {}
    EntityRange& operator=(EntityRange other) noexcept {
        std::swap(array_, other.array_);
        return *this;
    }
    ~EntityRange() {
        if (array_ && --array_->holders == 0) delete array_;
    }

    E* const* begin() const { return array_->entities.data(); }
    E* const* end() const { return begin() + size(); }
    size_t size() const { return array_->entities.size(); }
    bool empty() const { return array_->entities.empty(); }
    E* operator[](size_t i) const { return array_->entities[i]; }
    E* front() const { return array_->entities.front(); }
    E* back() const { return array_->entities.back(); }

private:
    template <class>
    friend class EntitySet;
    Array* array_;
};

/// Entities in the order that the rules rely on: see Places.
template <class E>
class EntitySet {
public:
    using Array = typename EntityRange<E>::Array;

    size_t size() const { return members_.size(); }
    bool empty() const { return members_.empty(); }
    auto begin() const { return members_.begin(); }
    auto end() const { return members_.end(); }
    bool Contains(const E* entity) const { return members_.contains(const_cast<E*>(entity)); }

    /// Both answer whether the set has changed.
    bool Add(E* entity) { return Changed(members_.insert(entity)); }
    bool Remove(E* entity) { return Changed(members_.erase(entity)); }
    void Clear() {
        members_.clear();
        Changed(true);
    }

    /// The same array until the set changes.
    EntityRange<E> GetEntities() const {
        if (stale_) Refill();
        return arrays_.back();
    }

private:
    bool Changed(bool changed) {
        stale_ |= changed;
        return changed;
    }

    /// Puts an array that nobody else holds to the end, and the members into it.
    void Refill() const {
        size_t free = 0;
        while (free < arrays_.size() && arrays_[free].array_->holders > 1) ++free;
        if (free == arrays_.size()) arrays_.emplace_back(new Array);
        std::swap(arrays_[free], arrays_.back());
        arrays_.back().array_->entities.assign(members_.begin(), members_.end());
        stale_ = false;
    }

    OrderedSet<E*> members_;
    mutable std::vector<EntityRange<E>> arrays_;
    mutable bool stale_ = true;
};

}  // namespace game
