#pragma once
#include <cstdint>
#include <functional>

#include "game/lib/HexCoord.h"

namespace game {

/// A cell with the energy that is left there, in four bytes: maps are small, and the path finder keeps many.
struct AStarNode {
    int16_t energy = 0;
    int8_t x = 0, y = 0;

    static const AStarNode Zero, One, Invalid;

    constexpr AStarNode() = default;
    constexpr AStarNode(int8_t atX, int8_t atY, int16_t energyLeft) : energy(energyLeft), x(atX), y(atY) {}

    constexpr HexCoord ToHexCoord() const { return {x, y}; }
    constexpr int32_t Hash() const {
        const auto doubled = [](int8_t value) { return static_cast<uint32_t>(value ^ (value * 256)); };
        const auto bits = static_cast<uint16_t>(energy);
        const uint32_t energyHash = bits | static_cast<uint32_t>(bits) << 16;
        return static_cast<int32_t>((((doubled(x) * 397) ^ doubled(y)) * 397) ^ energyHash);
    }
    friend constexpr bool operator==(AStarNode, AStarNode) = default;
};
static_assert(sizeof(AStarNode) == 4);

inline constexpr AStarNode AStarNode::Zero{0, 0, 0}, AStarNode::One{1, 1, 1}, AStarNode::Invalid{-128, -128, -32768};

}  // namespace game

template <>
struct std::hash<game::AStarNode> {
    size_t operator()(game::AStarNode node) const noexcept { return static_cast<uint32_t>(node.Hash()); }
};
