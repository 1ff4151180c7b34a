#pragma once
#include <algorithm>
#include <memory>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "game/lib/HexShape.h"

namespace game {

/// One value for each cell of a map. There is room for the whole rectangle around the map: only Contains knows where
/// the map ends.
template <class T>
class Grid2 {
public:
    using Value = T;

    Grid2() = default;  // without cells: only to be assigned
    explicit Grid2(std::shared_ptr<const MyExplicitShape2> shape)
        : shape_(std::move(shape)),
          cells_(static_cast<size_t>(shape_->Bounds().size.x) * static_cast<size_t>(shape_->Bounds().size.y)) {}

    T& operator[](HexCoord p) { return cells_[IndexOf(p)]; }
    const T& operator[](HexCoord p) const { return cells_[IndexOf(p)]; }

    const std::vector<HexCoord>& Points() const { return shape_->Points(); }
    const CoordRect& Bounds() const { return shape_->Bounds(); }
    const std::shared_ptr<const MyExplicitShape2>& Shape() const { return shape_; }
    bool Contains(HexCoord p) const { return Bounds().Contains(p) && shape_->Contains(p); }

    Grid2 Clone() const { return *this; }
    /// Copies the values into a grid of the same size without allocating.
    void CloneTo(Grid2& target) const {
        if (target.cells_.size() != cells_.size()) throw std::invalid_argument("The grids differ in size");
        std::copy(cells_.begin(), cells_.end(), target.cells_.begin());
    }
    /// A grid of the same shape with default values.
    template <class U>
    Grid2<U> CloneStructure() const {
        return Grid2<U>(shape_);
    }

private:
    size_t IndexOf(HexCoord p) const {
        const CoordRect& bounds = shape_->Bounds();
        if (!bounds.Contains(p)) {
            throw std::out_of_range("No such cell: " + std::to_string(p.x) + ", " + std::to_string(p.y));
        }
        const HexCoord place = p - bounds.corner;
        return static_cast<size_t>(place.x) * static_cast<size_t>(bounds.size.y) + static_cast<size_t>(place.y);
    }

    std::shared_ptr<const MyExplicitShape2> shape_;
    std::vector<T> cells_;
};

}  // namespace game
