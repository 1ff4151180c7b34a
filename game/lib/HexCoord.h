#pragma once
#include <array>
#include <cstdint>
#include <functional>
#include <limits>

namespace game {

/// A cell of the hex grid, pointy top, axial coordinates. The third cube coordinate is -x - y.
struct HexCoord {
    int32_t x = 0, y = 0;

    static const HexCoord Zero, One;
    static const HexCoord Invalid;  // the absence of a cell
    static const HexCoord East, NorthEast, NorthWest, West, SouthWest, SouthEast;

    friend constexpr bool operator==(HexCoord, HexCoord) = default;
    // Invalid takes part in sums, so the arithmetic wraps.
    friend constexpr HexCoord operator+(HexCoord a, HexCoord b) {
        return {Wrap(Bits(a.x) + Bits(b.x)), Wrap(Bits(a.y) + Bits(b.y))};
    }
    friend constexpr HexCoord operator-(HexCoord a, HexCoord b) {
        return {Wrap(Bits(a.x) - Bits(b.x)), Wrap(Bits(a.y) - Bits(b.y))};
    }
    friend constexpr HexCoord operator*(HexCoord a, int32_t k) {
        return {Wrap(Bits(a.x) * Bits(k)), Wrap(Bits(a.y) * Bits(k))};
    }

    constexpr int32_t Hash() const { return Wrap(Bits(x) * 397 ^ Bits(y)); }

private:
    static constexpr uint32_t Bits(int32_t value) { return static_cast<uint32_t>(value); }
    static constexpr int32_t Wrap(uint32_t bits) { return static_cast<int32_t>(bits); }
};

inline constexpr HexCoord HexCoord::Zero{0, 0}, HexCoord::One{1, 1};
inline constexpr HexCoord HexCoord::Invalid{std::numeric_limits<int32_t>::min(), std::numeric_limits<int32_t>::min()};
inline constexpr HexCoord HexCoord::East{1, 0}, HexCoord::NorthEast{0, 1}, HexCoord::NorthWest{-1, 1};
inline constexpr HexCoord HexCoord::West{-1, 0}, HexCoord::SouthWest{0, -1}, HexCoord::SouthEast{1, -1};

/// In the order that every table of directions uses.
inline constexpr std::array kHexDirections{HexCoord::East, HexCoord::NorthEast, HexCoord::NorthWest,
                                           HexCoord::West, HexCoord::SouthWest, HexCoord::SouthEast};

namespace HexMath {

/// The cell that a point of the grid lies in.
HexCoord Round(float x, float y);
/// The whole parts of a point's coordinates.
HexCoord Truncate(float x, float y);

}  // namespace HexMath
}  // namespace game

template <>
struct std::hash<game::HexCoord> {
    size_t operator()(game::HexCoord coord) const noexcept { return static_cast<uint32_t>(coord.Hash()); }
};
