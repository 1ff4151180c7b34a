#pragma once
#include <cstddef>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <iterator>
#include <stdexcept>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

namespace game {

/// Hashes what std::hash knows, records with a Hash of their own, and lists, pairs and tuples of these.
struct KeyHash {
    template <class T>
    size_t operator()(const T& key) const {
        if constexpr (requires { key.Hash(); }) {
            return static_cast<size_t>(key.Hash());
        } else {
            return std::hash<T>{}(key);
        }
    }
    template <class T>
    size_t operator()(const std::vector<T>& keys) const {
        size_t hash = keys.size();
        for (const T& key : keys) hash = hash * 1'000'003 ^ KeyHash {}(key);
        return hash;
    }
    template <class A, class B>
    size_t operator()(const std::pair<A, B>& key) const {
        return Joined(key.first, key.second);
    }
    template <class... T>
    size_t operator()(const std::tuple<T...>& key) const {
        return std::apply([](const T&... parts) { return Joined(parts...); }, key);
    }
    template <class... T>
    static size_t Joined(const T&... parts) {
        size_t hash = 0;
        ((hash = hash * 1'000'003 ^ KeyHash{}(parts)), ...);
        return hash;
    }
};

/// Items in numbered places. They are listed by place; a new item takes the place freed last, else the next new one.
/// The rules of the game rely on this order. A loop may erase and add: it goes on from its place.
template <class Item, class KeyOf>
class Places {
public:
    template <class Owner, class Value>
    class Iterator {
    public:
        using iterator_category = std::forward_iterator_tag;
        using value_type = Item;
        using difference_type = std::ptrdiff_t;
        using pointer = Value*;
        using reference = Value&;

        Iterator() = default;
        Iterator(Owner* owner, size_t place) : owner_(owner), place_(place) { SkipFree(); }
        reference operator*() const { return owner_->places_[place_].item; }
        pointer operator->() const { return &**this; }
        Iterator& operator++() {
            ++place_;
            SkipFree();
            return *this;
        }
        Iterator operator++(int) {
            Iterator before = *this;
            ++*this;
            return before;
        }
        /// Places may come and go during a loop, so the end is where the last place is now.
        friend bool operator==(const Iterator& a, const Iterator& b) {
            return a.place_ == b.place_ || (a.IsAtEnd() && b.IsAtEnd());
        }

    private:
        friend class Places;
        bool IsAtEnd() const { return !owner_ || place_ >= owner_->places_.size(); }
        void SkipFree() {
            while (place_ < owner_->places_.size() && owner_->places_[place_].next < kNone) ++place_;
        }
        Owner* owner_ = nullptr;
        size_t place_ = 0;
    };
    using iterator = Iterator<Places, Item>;
    using const_iterator = Iterator<const Places, const Item>;
    using value_type = Item;

    size_t size() const { return count_; }
    bool empty() const { return count_ == 0; }
    iterator begin() { return {this, 0}; }
    iterator end() { return {this, places_.size()}; }
    const_iterator begin() const { return {this, 0}; }
    const_iterator end() const { return {this, places_.size()}; }

    void clear() {
        // One that was large once and holds little now is emptied item by item.
        if (places_.size() < buckets_.size() / 8) {
            for (const Place& place : places_) {
                if (place.next >= kNone) buckets_[BucketOf(KeyOf{}(place.item))] = kNone;
            }
        } else {
            buckets_.assign(buckets_.size(), kNone);
        }
        ForgetPlaces();
    }

protected:
    template <class Key>
    Item* FindItem(const Key& key) {
        return buckets_.empty() ? nullptr : FindIn(BucketOf(key), key);
    }
    template <class Key>
    const Item* FindItem(const Key& key) const {
        return const_cast<Places*>(this)->FindItem(key);
    }

    /// The item with the key, and whether `make` has just made it.
    template <class Key, class Make>
    std::pair<Item*, bool> FindOrAdd(const Key& key, const Make& make) {
        if (count_ == buckets_.size()) Grow();
        const size_t bucket = BucketOf(key);
        if (Item* found = FindIn(bucket, key)) return {found, false};

        Place added{make(), buckets_[bucket]};
        int32_t place = firstFree_;
        if (place == kNone) {
            place = static_cast<int32_t>(places_.size());
            places_.push_back(std::move(added));
        } else {
            firstFree_ = kFree - places_[place].next;
            places_[place] = std::move(added);
        }
        buckets_[bucket] = place;
        ++count_;
        return {&places_[place].item, true};
    }

    template <class Key>
    bool EraseItem(const Key& key) {
        if (buckets_.empty()) return false;
        int32_t* link = &buckets_[BucketOf(key)];
        while (*link != kNone && !(KeyOf{}(places_[*link].item) == key)) link = &places_[*link].next;
        if (*link == kNone) return false;

        const int32_t place = *link;
        *link = places_[place].next;
        places_[place] = {Item{}, kFree - firstFree_};
        firstFree_ = place;
        --count_;
        return true;
    }

    /// Once every item is erased, the buckets are empty already.
    void ForgetPlaces() {
        places_.clear();
        firstFree_ = kNone;
        count_ = 0;
    }

    void ReserveItems(size_t count) {
        places_.reserve(count);
        while (buckets_.size() < count) Grow();
    }

private:
    static constexpr int32_t kNone = -1;
    static constexpr int32_t kFree = -3;  // a free place holds this less the next free one: always below kNone

    struct Place {
        Item item{};
        int32_t next = kNone;  // in the same bucket
    };

    template <class Key>
    Item* FindIn(size_t bucket, const Key& key) {
        for (int32_t place = buckets_[bucket]; place != kNone; place = places_[place].next) {
            if (KeyOf{}(places_[place].item) == key) return &places_[place].item;
        }
        return nullptr;
    }

    template <class Key>
    size_t BucketOf(const Key& key) const {
        return (KeyHash{}(key)*uint64_t{0x9E3779B97F4A7C15} >> 32) & (buckets_.size() - 1);
    }

    void Grow() {
        buckets_.assign(buckets_.empty() ? 4 : buckets_.size() * 2, kNone);
        for (size_t place = 0; place < places_.size(); ++place) {
            if (places_[place].next < kNone) continue;
            int32_t& bucket = buckets_[BucketOf(KeyOf{}(places_[place].item))];
            places_[place].next = std::exchange(bucket, static_cast<int32_t>(place));
        }
    }

    std::vector<Place> places_;
    std::vector<int32_t> buckets_;
    int32_t firstFree_ = kNone;
    size_t count_ = 0;
};

/// For errors.
template <class K>
std::string KeyText(const K& key) {
    if constexpr (std::is_convertible_v<const K&, std::string_view>) {
        return std::string(std::string_view(key));
    } else if constexpr (std::is_arithmetic_v<K>) {
        return std::to_string(key);
    } else if constexpr (requires { ToString(key); }) {
        return ToString(key);
    } else if constexpr (requires { key.x + key.y; }) {
        return std::to_string(key.x) + ", " + std::to_string(key.y);
    } else {
        return "?";
    }
}

struct FirstOfPair {
    template <class K, class V>
    const K& operator()(const std::pair<K, V>& item) const {
        return item.first;
    }
};

template <class K, class V>
class OrderedMap : public Places<std::pair<K, V>, FirstOfPair> {
    using Item = std::pair<K, V>;

public:
    using key_type = K;
    using mapped_type = V;

    OrderedMap() = default;
    OrderedMap(std::initializer_list<Item> items) {
        for (const Item& item : items) (*this)[item.first] = item.second;
    }

    /// None when the key is missing.
    V* Find(const K& key) {
        Item* item = this->FindItem(key);
        return item ? &item->second : nullptr;
    }
    const V* Find(const K& key) const { return const_cast<OrderedMap*>(this)->Find(key); }
    bool contains(const K& key) const { return Find(key) != nullptr; }
    V& operator[](const K& key) {
        return this->FindOrAdd(key, [&] { return Item{key, V{}}; }).first->second;
    }
    const V& at(const K& key) const {
        if (const V* value = Find(key)) return *value;
        throw std::out_of_range("The map has no such key: " + KeyText(key));
    }
    V& at(const K& key) { return const_cast<V&>(std::as_const(*this).at(key)); }
    V ValueOr(const K& key, V fallback) const {
        const V* value = Find(key);
        return value ? *value : fallback;
    }
    bool erase(const K& key) { return this->EraseItem(key); }
    void reserve(size_t count) { this->ReserveItems(count); }

    /// The same entries, in any order.
    friend bool operator==(const OrderedMap& a, const OrderedMap& b) {
        if (a.size() != b.size()) return false;
        for (const auto& [key, value] : a) {
            const V* other = b.Find(key);
            if (!other || !(*other == value)) return false;
        }
        return true;
    }
};

/// As the map, and once empty it counts its places from the first again.
template <class T>
class OrderedSet : public Places<T, std::identity> {
public:
    OrderedSet() = default;
    OrderedSet(std::initializer_list<T> items) {
        for (const T& item : items) insert(item);
    }

    bool contains(const T& item) const { return this->FindItem(item) != nullptr; }
    /// Answers whether it is new.
    bool insert(const T& item) {
        return this->FindOrAdd(item, [&] { return item; }).second;
    }
    bool erase(const T& item) {
        if (!this->EraseItem(item)) return false;
        if (this->empty()) this->ForgetPlaces();
        return true;
    }
    void reserve(size_t count) { this->ReserveItems(count); }

    friend bool operator==(const OrderedSet& a, const OrderedSet& b) {
        if (a.size() != b.size()) return false;
        for (const T& item : a) {
            if (!b.contains(item)) return false;
        }
        return true;
    }
};

}  // namespace game
