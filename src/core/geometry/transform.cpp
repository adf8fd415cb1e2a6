/*
 * Matrix and quaternion arithmetic for row vectors: row i of a matrix is where axis i goes, and
 * row 3 holds the translation. Matrices are inverted, freed of scale or turned into quaternions.
 * MakeQuaternionFromMat4 expects a pure rotation, so a scaled matrix has to pass through
 * NormalizeMat4Axes first.
 */
#include "core/geometry/transform.h"

Mat4::Mat4() { al_identity_transform(this); }

// Leaves out row 3, so directions turn and scale but don't shift.
Vec3 Mat4::RotateVec3(const Vec3& v) const {
    return {v.x * m[0][0] + v.y * m[1][0] + v.z * m[2][0], v.x * m[0][1] + v.y * m[1][1] + v.z * m[2][1],
            v.x * m[0][2] + v.y * m[1][2] + v.z * m[2][2]};
}

Mat4 InvertMat4(const Mat4& transform) {
    const auto& m = transform.m;
    // Products of two rows each, for the cofactors.
    double a[6], b[6];
    int k = 0;
    for (int i = 0; i < 4; ++i) {
        for (int j = i + 1; j < 4; ++j, ++k) {
            a[k] = double(m[0][i]) * m[1][j] - double(m[0][j]) * m[1][i];
            b[k] = double(m[2][i]) * m[3][j] - double(m[2][j]) * m[3][i];
        }
    }
    double determinant = a[0] * b[5] - a[1] * b[4] + a[2] * b[3] + a[3] * b[2] - a[4] * b[1] + a[5] * b[0];
    // Without an inverse the input comes back unchanged, and the caller isn't told. The second
    // test also catches determinants too small to divide by and those that are no number.
    if (determinant == 0 || !std::isfinite(1 / determinant)) return transform;
    double s = 1 / determinant;
    Mat4 inverse;
    auto& r = inverse.m;
    // For a scale of 2 on three axes the determinant is 8 and b[5] is 2, so this is 2 * 2 / 8 =
    // 0.5.
    r[0][0] = float((m[1][1] * b[5] - m[1][2] * b[4] + m[1][3] * b[3]) * s);
    r[0][1] = float((-m[0][1] * b[5] + m[0][2] * b[4] - m[0][3] * b[3]) * s);
    r[0][2] = float((m[3][1] * a[5] - m[3][2] * a[4] + m[3][3] * a[3]) * s);
    r[0][3] = float((-m[2][1] * a[5] + m[2][2] * a[4] - m[2][3] * a[3]) * s);
    r[1][0] = float((-m[1][0] * b[5] + m[1][2] * b[2] - m[1][3] * b[1]) * s);
    r[1][1] = float((m[0][0] * b[5] - m[0][2] * b[2] + m[0][3] * b[1]) * s);
    r[1][2] = float((-m[3][0] * a[5] + m[3][2] * a[2] - m[3][3] * a[1]) * s);
    r[1][3] = float((m[2][0] * a[5] - m[2][2] * a[2] + m[2][3] * a[1]) * s);
    r[2][0] = float((m[1][0] * b[4] - m[1][1] * b[2] + m[1][3] * b[0]) * s);
    r[2][1] = float((-m[0][0] * b[4] + m[0][1] * b[2] - m[0][3] * b[0]) * s);
    r[2][2] = float((m[3][0] * a[4] - m[3][1] * a[2] + m[3][3] * a[0]) * s);
    r[2][3] = float((-m[2][0] * a[4] + m[2][1] * a[2] - m[2][3] * a[0]) * s);
    r[3][0] = float((-m[1][0] * b[3] + m[1][1] * b[1] - m[1][2] * b[0]) * s);
    r[3][1] = float((m[0][0] * b[3] - m[0][1] * b[1] + m[0][2] * b[0]) * s);
    r[3][2] = float((-m[3][0] * a[3] + m[3][1] * a[1] - m[3][2] * a[0]) * s);
    r[3][3] = float((m[2][0] * a[3] - m[2][1] * a[1] + m[2][2] * a[0]) * s);
    return inverse;
}

void NormalizeMat4Axes(Mat4& transform) {
    for (int row = 0; row < 3; ++row) {
        float* axis = transform.m[row];
        float length = LengthVec3({axis[0], axis[1], axis[2]});
        // An axis of length zero stays zero instead of being divided by it.
        if (length > 0)
            for (int i = 0; i < 3; ++i) axis[i] /= length;
    }
}

// The product turns by `b` first and then by `a`, the reverse of the order in which row vector
// matrices are multiplied.
Quaternion MultiplyQuaternions(const Quaternion& a, const Quaternion& b) {
    return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y, a.w * b.y - a.x * b.z + a.y * b.w + a.z * b.x,
            a.w * b.z + a.x * b.y - a.y * b.x + a.z * b.w, a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}

// Needs a unit quaternion; two cross products then do the work of multiplying from both sides.
Vec3 Quaternion::RotateVec3(const Vec3& v) const {
    Vec3 axis{x, y, z};
    Vec3 t = CrossVec3(axis, v) * 2;
    return v + t * w + CrossVec3(axis, t);
}

Quaternion MakeQuaternionFromMat4(const Mat4& transform) {
    const auto& m = transform.m;  // row vectors: m[i] is where axis i goes
    float trace = m[0][0] + m[1][1] + m[2][2];
    if (trace > 0) {
        // This is 4w. A quarter turn from x to y has trace 1, so s is 2.83, and z and w are both
        // 0.707.
        float s = std::sqrt(trace + 1) * 2;
        return {(m[1][2] - m[2][1]) / s, (m[2][0] - m[0][2]) / s, (m[0][1] - m[1][0]) / s, s / 4};
    }
    // With w small, dividing by it would magnify errors, so the largest of x, y and z is found
    // first. For a rotation s is then at least 2. A half turn about z gives i = 2, s = 4, z = 1
    // and w = 0.
    int i = m[1][1] > m[0][0] ? 1 : 0;
    if (m[2][2] > m[i][i]) i = 2;
    int j = (i + 1) % 3;
    int k = (i + 2) % 3;
    // A matrix that is no pure rotation could make the sum negative, hence the floor at zero.
    float s = std::sqrt(std::max(m[i][i] - m[j][j] - m[k][k] + 1, 0.0f)) * 2;
    if (s == 0) return {};
    float q[3];
    q[i] = s / 4;
    q[j] = (m[i][j] + m[j][i]) / s;
    q[k] = (m[i][k] + m[k][i]) / s;
    return {q[0], q[1], q[2], (m[j][k] - m[k][j]) / s};
}
