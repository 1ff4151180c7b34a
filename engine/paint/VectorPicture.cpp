#include "engine/paint/VectorPicture.h"

#include <ft2build.h>
#include FT_STROKER_H

#include <memory>

#include "engine/paint/OutlineFill.h"
#include "engine/text/Fonts.h"

namespace engine {
namespace {

/// Outlines are made this much larger than they are filled, so that thin lines keep their exact width.
constexpr float kPrecision = 16;

/// An outline that grows as it needs.
class Outline {
public:
    /// The inside of a path.
    void Add(const VectorPath& path, Vector2 scale) {
        for (const VectorPath::Step& step : path.steps) {
            if (step.kind == VectorPath::Move) EndContour();
            for (int i = 0; i < PointCount(step.kind); ++i) {
                const bool control = step.kind == VectorPath::Curve && i < 2;
                points_.push_back(ToOutline(step.points[i], scale));
                tags_.push_back(control ? FT_CURVE_TAG_CUBIC : FT_CURVE_TAG_ON);
            }
        }
        EndContour();
    }

    /// Both sides of a line.
    void Add(FT_Stroker stroker) {
        unsigned points = 0, contours = 0;
        FT_Stroker_GetCounts(stroker, &points, &contours);
        points_.resize(points);
        tags_.resize(points);
        contours_.resize(contours);
        FT_Outline outline = Get();
        outline.n_points = outline.n_contours = 0;
        FT_Stroker_Export(stroker, &outline);
    }

    void Fill(const Color& color, Image& image) {
        for (FT_Vector& point : points_) {
            point.x = std::lround(static_cast<float>(point.x) / kPrecision);
            point.y = std::lround(static_cast<float>(point.y) / kPrecision) + static_cast<FT_Pos>(image.height) * 64;
        }
        FT_Outline outline = Get();
        FillOutline(outline, color, image);
    }

    static int PointCount(VectorPath::Kind kind) {
        return kind == VectorPath::Curve ? 3 : kind == VectorPath::Close ? 0 : 1;
    }
    static FT_Vector ToOutline(Vector2 point, Vector2 scale) {
        return {std::lround(point.x * scale.x * 64 * kPrecision), std::lround(-point.y * scale.y * 64 * kPrecision)};
    }

private:
    void EndContour() {
        const auto last = static_cast<short>(points_.size() - 1);
        if (last >= 0 && (contours_.empty() || contours_.back() != last)) contours_.push_back(last);
    }
    FT_Outline Get() {
        return {static_cast<short>(contours_.size()),
                static_cast<short>(points_.size()),
                points_.data(),
                tags_.data(),
                contours_.data(),
                FT_OUTLINE_NONE};
    }

    std::vector<FT_Vector> points_;
    std::vector<char> tags_;
    std::vector<short> contours_;
};

void Stroke(const VectorShape& shape, Vector2 scale, Image& image) {
    constexpr FT_Stroker_LineCap kCaps[] = {FT_STROKER_LINECAP_BUTT, FT_STROKER_LINECAP_ROUND,
                                            FT_STROKER_LINECAP_SQUARE};
    constexpr FT_Stroker_LineJoin kJoins[] = {FT_STROKER_LINEJOIN_MITER, FT_STROKER_LINEJOIN_ROUND,
                                              FT_STROKER_LINEJOIN_BEVEL};
    FT_Stroker stroker = nullptr;
    if (FT_Stroker_New(Fonts::Library(), &stroker) != 0) return;
    const std::unique_ptr<FT_StrokerRec_, decltype(&FT_Stroker_Done)> owner(stroker, FT_Stroker_Done);
    const float radius = shape.strokeWidth / 2 * std::min(scale.x, scale.y);
    FT_Stroker_Set(stroker, std::lround(radius * 64 * kPrecision), kCaps[static_cast<size_t>(shape.cap)],
                   kJoins[static_cast<size_t>(shape.join)], 4 << 16);

    const std::vector<VectorPath::Step>& steps = shape.path.steps;
    for (auto step = steps.begin(); step != steps.end();) {
        const auto end = std::find_if(step + 1, steps.end(), [](auto& next) { return next.kind == VectorPath::Move; });
        FT_Vector start = Outline::ToOutline(step->points[0], scale);
        const bool closed = (end - 1)->kind == VectorPath::Close;
        FT_Stroker_BeginSubPath(stroker, &start, !closed);
        while (++step != end) {
            FT_Vector points[3];
            for (int i = 0; i < 3; ++i) points[i] = Outline::ToOutline(step->points[i], scale);
            if (step->kind == VectorPath::Line) FT_Stroker_LineTo(stroker, &points[0]);
            if (step->kind == VectorPath::Curve) FT_Stroker_CubicTo(stroker, &points[0], &points[1], &points[2]);
        }
        FT_Stroker_EndSubPath(stroker);
    }
    Outline outline;
    outline.Add(stroker);
    outline.Fill(*shape.stroke, image);
}

}  // namespace

size_t VectorPicture::ColorCount() const {
    std::vector<Color> colors;
    for (const VectorShape& shape : shapes)
        if (shape.fill && std::ranges::find(colors, *shape.fill) == colors.end()) colors.push_back(*shape.fill);
    return colors.size();
}

Image VectorPicture::Draw(int width, int height) const {
    Image image{width, height, std::vector<uint32_t>(static_cast<size_t>(width) * height)};
    const Vector2 scale{static_cast<float>(width) / size.x, static_cast<float>(height) / size.y};
    for (const VectorShape& shape : shapes) {
        if (shape.fill) {
            Outline outline;
            outline.Add(shape.path, scale);
            outline.Fill(*shape.fill, image);
        }
        if (shape.stroke && shape.strokeWidth > 0) Stroke(shape, scale, image);
    }
    return image;
}

}  // namespace engine
