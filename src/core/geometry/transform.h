#pragma once

#include <allegro5/transformations.h>

#include "core/geometry/vector_math.h"

// A 4 x 4 transform that every al_ function takes: row vectors, the move in the last row.
struct Mat4 : ALLEGRO_TRANSFORM {
    Mat4();  // identity
    Mat4(const ALLEGRO_TRANSFORM& transform) : ALLEGRO_TRANSFORM(transform) {}

    // The rotation part alone.
    Vec3 RotateVec3(const Vec3& vector) const;
};

Mat4 InvertMat4(const Mat4& transform);   // a singular one comes back unchanged
void NormalizeMat4Axes(Mat4& transform);  // removes the scale

struct Quaternion {
    float x = 0;
    float y = 0;
    float z = 0;
    float w = 1;

    Vec3 RotateVec3(const Vec3& vector) const;
};
Quaternion MultiplyQuaternions(const Quaternion& a, const Quaternion& b);
Quaternion MakeQuaternionFromMat4(const Mat4& transform);
