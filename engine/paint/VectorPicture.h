#pragma once
#include <array>
#include <optional>
#include <vector>

#include "engine/base/Math.h"
#include "engine/device/Image.h"

namespace engine {

/// Lines and curves; y points down, as in the files that pictures come from.
struct VectorPath {
    enum Kind : uint8_t { Move, Line, Curve, Close };
    struct Step {
        Kind kind;
        std::array<Vector2, 3> points;  // the last one used is where the step ends
    };
    std::vector<Step> steps;

    void MoveTo(Vector2 to) { steps.push_back({Move, {to}}); }
    void LineTo(Vector2 to) { steps.push_back({Line, {to}}); }
    void CurveTo(Vector2 control1, Vector2 control2, Vector2 to) { steps.push_back({Curve, {control1, control2, to}}); }
    void Finish() { steps.push_back({Close, {}}); }
};

enum class LineCap : uint8_t { Butt, Round, Square };
enum class LineJoin : uint8_t { Miter, Round, Bevel };

struct VectorShape {
    VectorPath path;
    std::optional<Color> fill, stroke;
    float strokeWidth = 1;
    LineCap cap = LineCap::Butt;
    LineJoin join = LineJoin::Miter;
};

/// A picture that is sharp at every size: shapes painted one over the other.
struct VectorPicture {
    Vector2 size;
    std::vector<VectorShape> shapes;

    /// How many colours its faces have.
    size_t ColorCount() const;
    /// In premultiplied colours, stretched to this many pixels.
    Image Draw(int width, int height) const;
};

}  // namespace engine
