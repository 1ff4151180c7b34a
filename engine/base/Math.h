#pragma once
#include <array>
#include <cmath>
#include <cstdint>
#include <numbers>

namespace engine {

struct Vector2 {
    float x = 0, y = 0;
    friend bool operator==(const Vector2&, const Vector2&) = default;
    friend Vector2 operator+(Vector2 a, Vector2 b) { return {a.x + b.x, a.y + b.y}; }
    friend Vector2 operator-(Vector2 a, Vector2 b) { return {a.x - b.x, a.y - b.y}; }
    friend Vector2 operator*(Vector2 a, Vector2 b) { return {a.x * b.x, a.y * b.y}; }
    friend Vector2 operator*(Vector2 a, float k) { return {a.x * k, a.y * k}; }
    friend Vector2 operator*(float k, Vector2 a) { return a * k; }
    friend Vector2 operator/(Vector2 a, float k) { return {a.x / k, a.y / k}; }
    Vector2& operator+=(Vector2 b) { return *this = *this + b; }
    Vector2& operator-=(Vector2 b) { return *this = *this - b; }
    float Length() const { return std::sqrt(x * x + y * y); }
};

/// World space: x east, y up, z north.
struct Vector3 {
    float x = 0, y = 0, z = 0;
    friend bool operator==(const Vector3&, const Vector3&) = default;
    friend Vector3 operator+(Vector3 a, Vector3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
    friend Vector3 operator-(Vector3 a, Vector3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
    friend Vector3 operator-(Vector3 a) { return {-a.x, -a.y, -a.z}; }
    friend Vector3 operator*(Vector3 a, Vector3 b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }
    friend Vector3 operator*(Vector3 a, float k) { return {a.x * k, a.y * k, a.z * k}; }
    friend Vector3 operator*(float k, Vector3 a) { return a * k; }
    friend Vector3 operator/(Vector3 a, float k) { return {a.x / k, a.y / k, a.z / k}; }
    Vector3& operator+=(Vector3 b) { return *this = *this + b; }
    Vector3& operator-=(Vector3 b) { return *this = *this - b; }
    float Length() const { return std::sqrt(x * x + y * y + z * z); }
    Vector3 Normalized() const {
        const float length = Length();
        return length > 0 ? *this / length : Vector3{};
    }
};
inline float Dot(Vector3 a, Vector3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline Vector3 Cross(Vector3 a, Vector3 b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

struct Vector4 {
    float x = 0, y = 0, z = 0, w = 0;
    friend bool operator==(const Vector4&, const Vector4&) = default;
};

/// A rotation of unit length.
struct Quaternion {
    float x = 0, y = 0, z = 0, w = 1;
    friend bool operator==(const Quaternion&, const Quaternion&) = default;

    static Quaternion AroundAxis(Vector3 axis, float degrees) {
        const float half = degrees * std::numbers::pi_v<float> / 360;
        const Vector3 v = axis.Normalized() * std::sin(half);
        return {v.x, v.y, v.z, std::cos(half)};
    }
    friend Quaternion operator*(const Quaternion& a, const Quaternion& b) {
        return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y, a.w * b.y - a.x * b.z + a.y * b.w + a.z * b.x,
                a.w * b.z + a.x * b.y - a.y * b.x + a.z * b.w, a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
    }
    friend Vector3 operator*(const Quaternion& q, Vector3 v) {
        const Vector3 u{q.x, q.y, q.z};
        const Vector3 t = 2.0f * Cross(u, v);
        return v + q.w * t + Cross(u, t);
    }
    Quaternion Inverse() const { return {-x, -y, -z, w}; }
};

/// Column by column, as the graphics card reads it.
struct Matrix4 {
    std::array<float, 16> m{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    friend bool operator==(const Matrix4&, const Matrix4&) = default;

    static Matrix4 Placement(Vector3 position, const Quaternion& rotation, Vector3 scale);
    static Matrix4 Perspective(float verticalFieldOfViewDegrees, float aspect, float near, float far);
    static Matrix4 Orthographic(float left, float right, float bottom, float top, float near, float far);
    static Matrix4 LookAt(Vector3 eye, Vector3 target, Vector3 up);
    Matrix4 Inverse() const;
    friend Matrix4 operator*(const Matrix4& a, const Matrix4& b);
    friend Vector4 operator*(const Matrix4& a, Vector4 v);
    Vector3 TransformPoint(Vector3 point) const;
    Vector3 TransformDirection(Vector3 direction) const;
};

/// Display colours from 0 to 1, not premultiplied.
struct Color {
    float r = 1, g = 1, b = 1, a = 1;
    friend bool operator==(const Color&, const Color&) = default;
    static constexpr Color Hex(uint32_t rgb, float alpha = 1) {
        return {static_cast<float>(rgb >> 16 & 255) / 255, static_cast<float>(rgb >> 8 & 255) / 255,
                static_cast<float>(rgb & 255) / 255, alpha};
    }
    Color WithAlpha(float alpha) const { return {r, g, b, alpha}; }
};

/// x and y are the lower left corner.
struct Rect {
    float x = 0, y = 0, width = 0, height = 0;
    friend bool operator==(const Rect&, const Rect&) = default;
    float Right() const { return x + width; }
    float Top() const { return y + height; }
    Vector2 Center() const { return {x + width / 2, y + height / 2}; }
    bool Contains(Vector2 p) const { return p.x >= x && p.x < Right() && p.y >= y && p.y < Top(); }
};

inline float Clamp01(float value) { return value < 0 ? 0 : value > 1 ? 1 : value; }
inline float Lerp(float a, float b, float t) { return a + (b - a) * t; }
inline Vector2 Lerp(Vector2 a, Vector2 b, float t) { return a + (b - a) * t; }
inline Vector3 Lerp(Vector3 a, Vector3 b, float t) { return a + (b - a) * t; }
inline Color Lerp(Color a, Color b, float t) {
    return {Lerp(a.r, b.r, t), Lerp(a.g, b.g, t), Lerp(a.b, b.b, t), Lerp(a.a, b.a, t)};
}

/// Along the shorter way; goes on beyond the ends.
inline Quaternion Slerp(const Quaternion& a, Quaternion b, float t) {
    float cosine = a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
    if (cosine < 0) {
        b = {-b.x, -b.y, -b.z, -b.w};
        cosine = -cosine;
    }
    float shareA = 1 - t, shareB = t;
    if (cosine < 0.9995f) {
        const float angle = std::acos(cosine);
        shareA = std::sin(shareA * angle) / std::sin(angle);
        shareB = std::sin(shareB * angle) / std::sin(angle);
    }
    const Quaternion sum{a.x * shareA + b.x * shareB, a.y * shareA + b.y * shareB, a.z * shareA + b.z * shareB,
                         a.w * shareA + b.w * shareB};
    const float length = std::sqrt(sum.x * sum.x + sum.y * sum.y + sum.z * sum.z + sum.w * sum.w);
    return {sum.x / length, sum.y / length, sum.z / length, sum.w / length};
}

}  // namespace engine
