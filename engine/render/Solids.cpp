#include "engine/render/Solids.h"

#include <algorithm>
#include <array>

namespace engine {
namespace {

constexpr size_t kMostSides = 32;

/// Corners at one height, anticlockwise as seen from above. Roofs end in one whose corners fall together.
struct Ring {
    size_t count = 0;
    std::array<Vector3, kMostSides> corners;
    float brightness = 1;
};

/// `turned` is the first corner's place in steps from one corner to the next.
Ring Circle(size_t sides, float radius, float y, float turned) {
    Ring ring{sides};
    for (size_t i = 0; i < sides; ++i) {
        const float angle =
            (static_cast<float>(i) + turned) / static_cast<float>(sides) * 2 * std::numbers::pi_v<float>;
        ring.corners[i] = {radius * std::cos(angle), y, radius * std::sin(angle)};
    }
    return ring;
}

Ring Rectangle(float width, float depth, float y) {
    const float x = width / 2, z = depth / 2;
    return {4, {{{-x, y, -z}, {x, y, -z}, {x, y, z}, {-x, y, z}}}};
}

/// Appends the faces of one convex body.
class Faces {
public:
    Faces(std::vector<MeshVertex>& out, const Matrix4& place, Vector3 inside)
        : out_(out), place_(place), inside_(place.TransformPoint(inside)) {}

    struct Corner {
        Vector3 position;
        float brightness;
    };

    void Triangle(Corner a, Corner b, Corner c, const Paint& paint) {
        const Vector3 pa = place_.TransformPoint(a.position), pb = place_.TransformPoint(b.position);
        const Vector3 pc = place_.TransformPoint(c.position);
        Vector3 normal = Cross(pb - pa, pc - pa);
        if (normal.Length() < 1e-7f) return;
        const bool outward = Dot(normal, pa - inside_) > 0;
        normal = normal.Normalized() * (outward ? 1.0f : -1.0f);
        const auto vertex = [&](Vector3 position, float brightness) {
            const Color color = Lerp({0, 0, 0}, paint.color, brightness).WithAlpha(paint.glows ? 0 : 1);
            out_.push_back({position, PackColor(color), normal, paint.fadeTo});
        };
        vertex(pa, a.brightness);
        vertex(outward ? pb : pc, outward ? b.brightness : c.brightness);
        vertex(outward ? pc : pb, outward ? c.brightness : b.brightness);
    }

    /// The faces between two rings; the upper ring's corner i stands above or just behind the lower one's.
    void Between(const Ring& lower, const Ring& upper, const Paint& paint) {
        for (size_t i = 0; i < lower.count; ++i) {
            const size_t next = (i + 1) % lower.count;
            const Corner a{lower.corners[i], lower.brightness}, b{lower.corners[next], lower.brightness};
            const Corner c{upper.corners[i], upper.brightness}, d{upper.corners[next], upper.brightness};
            Triangle(a, b, c, paint);
            Triangle(c, b, d, paint);
        }
    }

    void Lid(const Ring& ring, const Paint& paint) {
        for (size_t i = 2; i < ring.count; ++i)
            Triangle({ring.corners[0], ring.brightness}, {ring.corners[i - 1], ring.brightness},
                     {ring.corners[i], ring.brightness}, paint);
    }

private:
    std::vector<MeshVertex>& out_;
    const Matrix4& place_;
    Vector3 inside_;
};

constexpr float kLowestSides = 0.005f;  // thinner sides would only be scattered dots
constexpr float kLowestShaded = 0.03f, kFootBrightness = 0.84f, kFullyBrightAt = 5 / 6.0f;

/// A body from rings, foot first. Its foot stays open unless it can be seen.
void AppendRings(std::vector<MeshVertex>& out, std::span<Ring> rings, float height, bool showsFoot, const Paint& paint,
                 const Matrix4& place) {
    if (height >= kLowestShaded)
        for (Ring& ring : rings)
            ring.brightness = Lerp(kFootBrightness, 1, Clamp01(ring.corners[0].y / height / kFullyBrightAt));

    Faces faces(out, place, {0, height / 2, 0});
    for (size_t i = 1; i < rings.size() && height >= kLowestSides; ++i) faces.Between(rings[i - 1], rings[i], paint);
    faces.Lid(rings.back(), paint);
    if (showsFoot) faces.Lid(rings.front(), paint);
}

/// Turned anticlockwise as seen from above, after its top has leant north.
Matrix4 Placed(std::span<const float> position, float turn, float tilt, const Matrix4& place) {
    const Quaternion rotation = Quaternion::AroundAxis({0, 1, 0}, -turn) * Quaternion::AroundAxis({1, 0, 0}, tilt);
    return place * Matrix4::Placement({position[0], position[1], position[2]}, rotation, {1, 1, 1});
}

void AppendRoof(std::vector<MeshVertex>& out, std::span<const float> n, float topWidth, float topDepth,
                const Paint& paint, const Matrix4& place) {
    std::array rings{Rectangle(n[3], n[5], 0), Rectangle(topWidth, topDepth, n[4])};
    AppendRings(out, rings, n[4], n[7] != 0, paint, Placed(n, n[6], n[7], place));
}

void AppendBox(std::vector<MeshVertex>& out, std::span<const float> n, const Paint& paint, const Matrix4& place) {
    AppendRoof(out, n, n[3], n[5], paint, place);
}

void AppendGable(std::vector<MeshVertex>& out, std::span<const float> n, const Paint& paint, const Matrix4& place) {
    AppendRoof(out, n, n[3], 0, paint, place);
}

void AppendHip(std::vector<MeshVertex>& out, std::span<const float> n, const Paint& paint, const Matrix4& place) {
    AppendRoof(out, n, std::max(n[3] - n[5], 0.0f), 0, paint, place);
}

void AppendDrum(std::vector<MeshVertex>& out, std::span<const float> n, const Paint& paint, const Matrix4& place) {
    const size_t sides = static_cast<size_t>(std::clamp(n[6], 3.0f, static_cast<float>(kMostSides)));
    std::array rings{Circle(sides, n[3], 0, 0.5f), Circle(sides, n[5], n[4], 0.5f)};
    AppendRings(out, rings, n[4], n[8] != 0, paint, Placed(n, n[7], n[8], place));
}

void AppendBall(std::vector<MeshVertex>& out, std::span<const float> n, const Paint& paint, const Matrix4& place) {
    constexpr size_t kSides = 7;
    constexpr std::array<std::array<float, 2>, 5> kRings{{{0, 0}, {.14f, .72f}, {.48f, 1}, {.82f, .66f}, {1, 0}}};
    std::array<Ring, kRings.size()> rings;
    for (size_t i = 0; i < rings.size(); ++i)
        rings[i] = Circle(kSides, n[3] * kRings[i][1], n[4] * kRings[i][0], static_cast<float>(i) / 2);
    AppendRings(out, rings, n[4], false, paint, Placed(n, n[5], 0, place));
}

void AppendRock(std::vector<MeshVertex>& out, std::span<const float> n, const Paint& paint, const Matrix4& place) {
    constexpr std::array<float, 6> kUneven{1, .86f, 1.04f, .9f, 1.06f, .84f};
    const float width = n[3], height = n[4], depth = n[5];
    std::array rings{Circle(6, 0.5f, 0, 0), Circle(6, 0.5f, 0, 0), Ring{6}};
    for (size_t i = 0; i < 6; ++i) {
        Vector3& foot = rings[0].corners[i];
        Vector3& upper = rings[1].corners[i];
        const Vector3 corner = foot * Vector3{width, 0, depth};
        foot = corner * kUneven[i];
        upper = corner * (.66f * kUneven[(i + 2) % 6]) +
                Vector3{.04f * width, (.72f + .25f * kUneven[(i + 1) % 6]) * height, 0};
        rings[2].corners[i] = {.05f * width, height, 0};
    }
    AppendRings(out, rings, height, false, paint, Placed(n, n[6], 0, place));
}

void AppendBeam(std::vector<MeshVertex>& out, std::span<const float> n, const Paint& paint, const Matrix4& place) {
    const Vector3 from{n[0], n[1], n[2]}, to{n[3], n[4], n[5]};
    const Vector3 along = (to - from).Normalized();
    const Vector3 upright = std::abs(along.y) > 0.99f ? Vector3{0, 0, 1} : Vector3{0, 1, 0};
    const Vector3 across = Cross(upright, along).Normalized() * (n[6] / 2),
                  over = Cross(along, across.Normalized()) * (n[6] / 2);
    const auto end = [&](Vector3 at) {
        return Ring{4, {{at - across - over, at + across - over, at + across + over, at - across + over}}};
    };
    const Ring foot = end(from), top = end(to);
    Faces faces(out, place, Lerp(from, to, 0.5f));
    faces.Between(foot, top, paint);
    faces.Lid(foot, paint);
    faces.Lid(top, paint);
}

constexpr std::array kKinds{
    SolidKind{"box", 6, 8, AppendBox},   SolidKind{"gable", 6, 8, AppendGable}, SolidKind{"hip", 6, 8, AppendHip},
    SolidKind{"drum", 7, 9, AppendDrum}, SolidKind{"ball", 5, 6, AppendBall},   SolidKind{"rock", 6, 7, AppendRock},
    SolidKind{"beam", 7, 7, AppendBeam},
};

}  // namespace

uint32_t PackColor(Color color) {
    const auto byte = [](float value) { return static_cast<uint32_t>(std::lround(Clamp01(value) * 255)); };
    return byte(color.r) | byte(color.g) << 8 | byte(color.b) << 16 | byte(color.a) << 24;
}

const SolidKind* SolidKind::Find(std::string_view name) {
    const auto kind =
        std::find_if(kKinds.begin(), kKinds.end(), [&](const SolidKind& each) { return each.name == name; });
    return kind == kKinds.end() ? nullptr : &*kind;
}

void AppendGround(std::vector<MeshVertex>& out, Color top, Color lip, Color side) {
    struct Band {
        float upperRadius, upper, lowerRadius, lower;
        Paint paint;
    };
    constexpr float kDeepest = -5;  // nobody looks under the land through the gaps between tiles
    const auto darker = [&](float brightness) { return Paint{Lerp({0, 0, 0}, side, brightness)}; };
    const std::array<Band, 5> bands{{
        {.925f, 0, .985f, -.055f, {lip}},
        {.985f, -.055f, .985f, -.17f, {lip}},
        {.97f, -.17f, .97f, -.6f, darker(.97f)},
        {.97f, -.6f, .97f, -1.2f, darker(.89f)},
        {.97f, -1.2f, .97f, kDeepest, darker(.79f)},
    }};
    const Matrix4 place;
    Faces faces(out, place, {0, -1, 0});
    faces.Lid(Circle(6, bands[0].upperRadius, 0, 0.5f), {top});
    for (const auto& [upperRadius, upper, lowerRadius, lower, paint] : bands)
        faces.Between(Circle(6, lowerRadius, lower, 0.5f), Circle(6, upperRadius, upper, 0.5f), paint);
}

}  // namespace engine
