#include "engine/base/Math.h"

namespace engine {

Matrix4 Matrix4::Placement(Vector3 position, const Quaternion& rotation, Vector3 scale) {
    const Vector3 x = rotation * Vector3{scale.x, 0, 0};
    const Vector3 y = rotation * Vector3{0, scale.y, 0};
    const Vector3 z = rotation * Vector3{0, 0, scale.z};
    return {{x.x, x.y, x.z, 0, y.x, y.y, y.z, 0, z.x, z.y, z.z, 0, position.x, position.y, position.z, 1}};
}

Matrix4 Matrix4::Perspective(float verticalFieldOfViewDegrees, float aspect, float near, float far) {
    const float height = 1 / std::tan(verticalFieldOfViewDegrees * std::numbers::pi_v<float> / 360);
    return {{height / aspect, 0, 0, 0, 0, height, 0, 0, 0, 0, (far + near) / (near - far), -1, 0, 0,
             2 * far * near / (near - far), 0}};
}

Matrix4 Matrix4::Orthographic(float left, float right, float bottom, float top, float near, float far) {
    return {{2 / (right - left), 0, 0, 0, 0, 2 / (top - bottom), 0, 0, 0, 0, 2 / (near - far), 0,
             (left + right) / (left - right), (bottom + top) / (bottom - top), (near + far) / (near - far), 1}};
}

Matrix4 Matrix4::LookAt(Vector3 eye, Vector3 target, Vector3 up) {
    const Vector3 back = (eye - target).Normalized();
    const Vector3 right = Cross(back, up).Normalized();
    const Vector3 top = Cross(right, back);
    return {{right.x, top.x, back.x, 0, right.y, top.y, back.y, 0, right.z, top.z, back.z, 0, -Dot(right, eye),
             -Dot(top, eye), -Dot(back, eye), 1}};
}

Matrix4 Matrix4::Inverse() const {
    // Cofactors from the 2x2 determinants of the upper and the lower two rows.
    const float s0 = m[0] * m[5] - m[1] * m[4], s1 = m[0] * m[6] - m[2] * m[4], s2 = m[0] * m[7] - m[3] * m[4];
    const float s3 = m[1] * m[6] - m[2] * m[5], s4 = m[1] * m[7] - m[3] * m[5], s5 = m[2] * m[7] - m[3] * m[6];
    const float c0 = m[8] * m[13] - m[9] * m[12], c1 = m[8] * m[14] - m[10] * m[12], c2 = m[8] * m[15] - m[11] * m[12];
    const float c3 = m[9] * m[14] - m[10] * m[13], c4 = m[9] * m[15] - m[11] * m[13];
    const float c5 = m[10] * m[15] - m[11] * m[14];
    const float determinant = s0 * c5 - s1 * c4 + s2 * c3 + s3 * c2 - s4 * c1 + s5 * c0;
    const float k = 1 / determinant;
    return {{(m[5] * c5 - m[6] * c4 + m[7] * c3) * k, (-m[1] * c5 + m[2] * c4 - m[3] * c3) * k,
             (m[13] * s5 - m[14] * s4 + m[15] * s3) * k, (-m[9] * s5 + m[10] * s4 - m[11] * s3) * k,
             (-m[4] * c5 + m[6] * c2 - m[7] * c1) * k, (m[0] * c5 - m[2] * c2 + m[3] * c1) * k,
             (-m[12] * s5 + m[14] * s2 - m[15] * s1) * k, (m[8] * s5 - m[10] * s2 + m[11] * s1) * k,
             (m[4] * c4 - m[5] * c2 + m[7] * c0) * k, (-m[0] * c4 + m[1] * c2 - m[3] * c0) * k,
             (m[12] * s4 - m[13] * s2 + m[15] * s0) * k, (-m[8] * s4 + m[9] * s2 - m[11] * s0) * k,
             (-m[4] * c3 + m[5] * c1 - m[6] * c0) * k, (m[0] * c3 - m[1] * c1 + m[2] * c0) * k,
             (-m[12] * s3 + m[13] * s1 - m[14] * s0) * k, (m[8] * s3 - m[9] * s1 + m[10] * s0) * k}};
}

Matrix4 operator*(const Matrix4& a, const Matrix4& b) {
    Matrix4 product;
    for (size_t column = 0; column < 16; column += 4)
        for (size_t row = 0; row < 4; ++row)
            product.m[column + row] = a.m[row] * b.m[column] + a.m[4 + row] * b.m[column + 1] +
                                      a.m[8 + row] * b.m[column + 2] + a.m[12 + row] * b.m[column + 3];
    return product;
}

Vector4 operator*(const Matrix4& a, Vector4 v) {
    const auto row = [&](size_t i) { return a.m[i] * v.x + a.m[4 + i] * v.y + a.m[8 + i] * v.z + a.m[12 + i] * v.w; };
    return {row(0), row(1), row(2), row(3)};
}

Vector3 Matrix4::TransformPoint(Vector3 point) const {
    const Vector4 v = *this * Vector4{point.x, point.y, point.z, 1};
    return {v.x, v.y, v.z};
}

Vector3 Matrix4::TransformDirection(Vector3 direction) const {
    const Vector4 v = *this * Vector4{direction.x, direction.y, direction.z, 0};
    return {v.x, v.y, v.z};
}

}  // namespace engine
