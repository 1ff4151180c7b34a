#include "game/lib/Spiral.h"

#include <stdexcept>
#include <vector>

namespace game {

namespace {

constexpr int kMostRings = 100;

std::vector<HexCoord> MakeSteps() {
    std::vector<HexCoord> steps{HexCoord::Zero};
    for (int ring = 1; ring < kMostRings; ++ring) {
        HexCoord at = HexCoord::NorthWest * ring;
        for (const HexCoord direction : {HexCoord::East, HexCoord::SouthEast, HexCoord::SouthWest, HexCoord::West,
                                         HexCoord::NorthWest, HexCoord::NorthEast}) {
            for (int i = 0; i < ring; ++i) steps.push_back(at = at + direction);
        }
    }
    return steps;
}

}  // namespace

std::span<const HexCoord> GridExt::Spiral(int rings) {
    static const std::vector<HexCoord> steps = MakeSteps();
    if (rings < 0 || rings > kMostRings) throw std::out_of_range("A spiral cannot have so many rings");
    return std::span(steps).first(rings == 0 ? 0 : static_cast<size_t>(3 * rings * (rings - 1) + 1));
}

}  // namespace game
