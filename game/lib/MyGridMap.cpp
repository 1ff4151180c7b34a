#include "game/lib/MyGridMap.h"

namespace game {

using engine::Cross;
using engine::Vector3;

Matrix3x3 Matrix3x3::Inverse() const {
    const auto& [a, b, c] = rows;
    const Vector3 x = Cross(b, c), y = Cross(c, a), z = Cross(a, b);
    const float k = 1 / Dot(a, x);
    return {{Vector3{x.x, y.x, z.x} * k, Vector3{x.y, y.y, z.y} * k, Vector3{x.z, y.z, z.z} * k}};
}

Matrix3x3 operator*(const Matrix3x3& a, const Matrix3x3& b) { return {{a.rows[0] * b, a.rows[1] * b, a.rows[2] * b}}; }

}  // namespace game
