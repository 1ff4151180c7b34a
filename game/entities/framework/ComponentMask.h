#pragma once
#include <bit>
#include <cstdint>
#include <iterator>

namespace game {

/// A set of component indices of one context, listed in ascending order. No context has more than 128 components.
class ComponentMask {
public:
    constexpr ComponentMask() = default;

    constexpr bool Has(int index) const { return words_[index >> 6] >> (index & 63) & 1; }
    constexpr void Add(int index) { words_[index >> 6] |= uint64_t{1} << (index & 63); }
    constexpr void Remove(int index) { words_[index >> 6] &= ~(uint64_t{1} << (index & 63)); }
    constexpr void Add(const ComponentMask& other) {
        words_[0] |= other.words_[0];
        words_[1] |= other.words_[1];
    }

    constexpr bool HasAll(const ComponentMask& other) const {
        return !(other.words_[0] & ~words_[0]) && !(other.words_[1] & ~words_[1]);
    }
    constexpr bool HasAny(const ComponentMask& other) const {
        return (other.words_[0] & words_[0]) || (other.words_[1] & words_[1]);
    }
    constexpr bool IsEmpty() const { return !words_[0] && !words_[1]; }
    constexpr int Count() const { return std::popcount(words_[0]) + std::popcount(words_[1]); }
    /// How many members are smaller than the index.
    constexpr int CountBelow(int index) const {
        const uint64_t below = (uint64_t{1} << (index & 63)) - 1;
        if (index < 64) return std::popcount(words_[0] & below);
        return std::popcount(words_[0]) + std::popcount(words_[1] & below);
    }

    friend constexpr bool operator==(const ComponentMask&, const ComponentMask&) = default;
    constexpr uint64_t Hash() const { return words_[0] * 0x9E3779B97F4A7C15 ^ words_[1]; }

    class Iterator {
    public:
        constexpr explicit Iterator(const ComponentMask& mask) : left_{mask.words_[0], mask.words_[1]} {}
        constexpr int operator*() const {
            return left_[0] ? std::countr_zero(left_[0]) : 64 + std::countr_zero(left_[1]);
        }
        constexpr Iterator& operator++() {
            uint64_t& word = left_[0] ? left_[0] : left_[1];
            word &= word - 1;
            return *this;
        }
        constexpr bool operator==(std::default_sentinel_t) const { return !left_[0] && !left_[1]; }

    private:
        uint64_t left_[2];
    };
    constexpr Iterator begin() const { return Iterator(*this); }
    constexpr std::default_sentinel_t end() const { return {}; }

private:
    uint64_t words_[2] = {0, 0};
};

}  // namespace game
