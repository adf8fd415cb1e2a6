#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

constexpr float Pi = std::numbers::pi_v<float>;

struct Vec2 {
    float x = 0;
    float y = 0;

    friend bool operator==(const Vec2&, const Vec2&) = default;
    friend Vec2 operator+(Vec2 a, Vec2 b) { return {a.x + b.x, a.y + b.y}; }
    friend Vec2 operator-(Vec2 a, Vec2 b) { return {a.x - b.x, a.y - b.y}; }
    friend Vec2 operator*(Vec2 a, float s) { return {a.x * s, a.y * s}; }
};

// Radians. The latitude grows with z and with map y.
struct LatLon {
    float latitude = 0;
    float longitude = 0;
};

struct Vec3 {
    float x = 0;
    float y = 0;
    float z = 0;

    LatLon ToLatLon() const;  // of a unit vector, z up

    friend bool operator==(const Vec3&, const Vec3&) = default;
    friend Vec3 operator+(const Vec3& a, const Vec3& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
    friend Vec3 operator-(const Vec3& a, const Vec3& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
    friend Vec3 operator-(const Vec3& a) { return {-a.x, -a.y, -a.z}; }
    friend Vec3 operator*(const Vec3& a, float s) { return {a.x * s, a.y * s, a.z * s}; }
};

inline float DotVec3(const Vec3& a, const Vec3& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline Vec3 CrossVec3(const Vec3& a, const Vec3& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline float LengthVec3(const Vec3& a) { return std::sqrt(DotVec3(a, a)); }
inline Vec3 NormalizeVec3(const Vec3& a) {  // a vector without length stays as it is
    const float length = LengthVec3(a);
    return length > 0 ? a * (1 / length) : a;
}
// But for roundings: what others' programs send may be any vector.
inline bool IsUnitVector(const Vec3& a) { return std::fabs(LengthVec3(a) - 1) <= 0.01f; }

// As the library's atan2 but for the last digit, and the same on every machine. Most angles lie in front.
constexpr float TangentOfEighth = 0.41421356f;  // of half the circle
inline float ArcTangentInFront(float share) {   // up to it
    const float square = share * share;
    const float series = 0.199779261f + square * (-0.138798499f + square * 0.0806030884f);
    return share + share * square * (-0.333329553f + square * series);
}
float ArcTangentAllAround(float y, float x);
inline float ArcTangent(float y, float x) {
    return std::fabs(y) < TangentOfEighth * x ? ArcTangentInFront(y / x) : ArcTangentAllAround(y, x);
}
// As the library's hypot, to the last digit.
inline float Hypotenuse(float a, float b) { return float(std::sqrt(double(a) * a + double(b) * b)); }

// The unit vector across both; when they are parallel, some unit vector across them. `across` tells how far they are
// from that: the sine of their angle times their lengths.
Vec3 PerpendicularAxis(const Vec3& a, const Vec3& b, float& across);
Vec3 PerpendicularAxis(const Vec3& a, const Vec3& b);

// Turns a vector about a unit axis, right-handed.
void RotateVec3AboutAxis(Vec3& vector, const Vec3& axis, float angle);
void RotateAboutAxisSinCos(Vec3& vector, const Vec3& axis, float sine, float cosine);
Vec3 RotateVec3Copy(const Vec3& vector, const Vec3& axis, float angle);

// |dx| + |dy| + |dz| is at most the limit.
inline bool IsWithinManhattanDistance(const Vec3& a, const Vec3& b, float limit) {
    return std::fabs(a.x - b.x) + std::fabs(a.y - b.y) + std::fabs(a.z - b.z) <= limit;
}

// Of unit vectors.
inline bool IsSameDirection(const Vec3& a, const Vec3& b) {
    return std::fabs(a.x - b.x) + std::fabs(a.y - b.y) + std::fabs(a.z - b.z) < 1e-8f;
}

inline float LerpFloat(float a, float b, float t) { return (1 - t) * a + t * b; }
inline Vec2 LerpVec2(Vec2 a, Vec2 b, float t) { return a + (b - a) * t; }
inline Vec3 LerpVec3(const Vec3& a, const Vec3& b, float t) { return a + (b - a) * t; }
inline float ClampFloat(float value, float low, float high) { return std::min(std::max(value, low), high); }

// Whether the segments a-b and c-d meet.
bool SegmentsIntersect(Vec2 a, Vec2 b, Vec2 c, Vec2 d);

// The area that two flat circles share.
float CircleIntersectionArea(float radius1, float radius2, float distance);

// The straight line through samples at x = index + offset. Valid from two samples on.
struct LineFit {
    bool valid = false;
    float slope = 0;
    float intercept = 0;
    std::vector<float> residuals;
};
LineFit FitLeastSquares(const std::vector<float>& samples, float offset = 0);
