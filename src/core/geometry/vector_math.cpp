/*
 * Angles, perpendicular axes, rotations, overlap tests and a line fit for the small vector types.
 * The rotations are layered: RotateVec3Copy turns a local copy through RotateVec3AboutAxis, which
 * takes the sine and cosine and leaves the work to RotateAboutAxisSinCos. Nothing here keeps state
 * between calls.
 */
#include "core/geometry/vector_math.h"

float ArcTangentAllAround(float y, float x) {
    // Makes the quotient 0 / 1e-30 instead of 0 / 0 when both arguments are zero; beside ordinary
    // lengths it is lost in rounding.
    constexpr float surelyMore = 1e-30f;
    const float ahead = std::fabs(x), aside = std::fabs(y);
    const bool isSteep = aside > ahead;
    const float low = isSteep ? ahead : aside, high = (isSteep ? aside : ahead) + surelyMore;
    const bool isFlat = low <= TangentOfEighth * high;
    // The series holds only up to TangentOfEighth, so larger shares are measured from Pi / 4. For
    // y = 3, x = 4 the share is 0.75, and Pi / 4 + atan(-1 / 7) gives 0.785 - 0.142 = 0.6435.
    float angle = isFlat ? ArcTangentInFront(low / high) : Pi / 4 + ArcTangentInFront((low - high) / (low + high));
    if (isSteep) angle = Pi / 2 - angle;
    return std::copysign(x < 0 ? Pi - angle : angle, y);
}

LatLon Vec3::ToLatLon() const { return {ArcTangent(z, std::sqrt(x * x + y * y)), ArcTangent(y, x)}; }

Vec3 PerpendicularAxis(const Vec3& a, const Vec3& b) {
    float across;
    return PerpendicularAxis(a, b, across);
}

Vec3 PerpendicularAxis(const Vec3& a, const Vec3& b, float& across) {
    // In double precision: of two points close together only the last digits differ.
    double x = double(a.y) * b.z - double(a.z) * b.y;
    double y = double(a.z) * b.x - double(a.x) * b.z;
    double z = double(a.x) * b.y - double(a.y) * b.x;
    const double length = std::sqrt(x * x + y * y + z * z);
    across = float(length);
    if (length > 1e-12) {
        const double share = 1 / length;
        return {float(x * share), float(y * share), float(z * share)};
    }
    // Parallel: across the axis that lies farthest from them.
    const Vec3& c = DotVec3(a, a) > 0 ? a : b;
    // z serves as the other axis unless c lies within about 26 degrees of it, so the product keeps
    // at least some 0.43 of c's length. Two zero vectors end at the fixed z axis below.
    Vec3 other = std::fabs(c.z) > 0.9f * LengthVec3(c) ? Vec3{1, 0, 0} : Vec3{0, 0, 1};
    Vec3 axis = CrossVec3(c, other);
    const float ofAxis = LengthVec3(axis);
    return ofAxis > 0 ? axis * (1 / ofAxis) : Vec3{0, 0, 1};
}

void RotateAboutAxisSinCos(Vec3& v, const Vec3& axis, float sine, float cosine) {
    // Rodrigues' formula. The axis must have length one, or the parts are scaled differently. With
    // axis z, v = x, sine 1 and cosine 0 the result is y.
    v = v * cosine + CrossVec3(axis, v) * sine + axis * (DotVec3(axis, v) * (1 - cosine));
}

void RotateVec3AboutAxis(Vec3& vector, const Vec3& axis, float angle) {
    RotateAboutAxisSinCos(vector, axis, std::sin(angle), std::cos(angle));
}

Vec3 RotateVec3Copy(const Vec3& vector, const Vec3& axis, float angle) {
    Vec3 turned = vector;
    RotateVec3AboutAxis(turned, axis, angle);
    return turned;
}

bool SegmentsIntersect(Vec2 a, Vec2 b, Vec2 c, Vec2 d) {
    auto cross = [](Vec2 p, Vec2 q) { return p.x * q.y - p.y * q.x; };
    Vec2 ab = b - a;
    Vec2 dc = c - d;
    Vec2 ac = c - a;
    // Cramer's rule for s * ab + t * dc = ac. For (0,0)-(2,2) and (0,2)-(2,0), m is 8 and s and t
    // are 4 each, so both shares are 0.5 and the segments meet.
    float m = cross(ab, dc);
    float s = cross(ac, dc);  // along a-b, times m
    float t = cross(ab, ac);  // along c-d, times m
    if (std::fabs(m) >= 1e-8f) {
        s /= m;
        t /= m;
        return s >= 0 && s <= 1 && t >= 0 && t <= 1;
    }
    if (s != 0 || t != 0) return false;
    // On one line: they meet when their extents do.
    auto meet = [](float a0, float a1, float b0, float b1) {
        return std::max(std::min(a0, a1), std::min(b0, b1)) <= std::min(std::max(a0, a1), std::max(b0, b1));
    };
    return meet(a.x, b.x, c.x, d.x) && meet(a.y, b.y, c.y, d.y);
}

float CircleIntersectionArea(float radius1, float radius2, float distance) {
    double r1 = std::max(radius1, 0.0f);
    double r2 = std::max(radius2, 0.0f);
    double d = std::fabs(distance);
    if (d >= r1 + r2) return 0;
    // One circle lies within the other. Past this return d is above zero and so are both radii,
    // which the divisions below need.
    if (d <= std::fabs(r2 - r1)) {
        double smaller = std::min(r1, r2);
        return static_cast<float>(std::numbers::pi * smaller * smaller);
    }
    // Two segments on the common chord, whose signed distances from the centres add up to d.
    auto segment = [](double r, double toChord) {
        double c = std::clamp(toChord / r, -1.0, 1.0);
        return r * r * (std::acos(c) - c * std::sqrt(1 - c * c));
    };
    // With both radii 1 and d = 1 the chord is 0.5 from each centre, each segment has 0.614 and
    // the sum is 1.228.
    double chord1 = (r1 * r1 - r2 * r2 + d * d) / (2 * d);
    return static_cast<float>(segment(r1, chord1) + segment(r2, d - chord1));
}

LineFit FitLeastSquares(const std::vector<float>& samples, float offset) {
    LineFit fit;
    size_t count = samples.size();
    // One sample has no slope, and with none the unsigned count - 1 would wrap around.
    if (count < 2) return fit;
    double meanX = offset + (count - 1) / 2.0;
    double meanY = 0;
    for (float sample : samples) meanY += sample;
    meanY /= count;
    double products = 0;
    double squares = 0;
    for (size_t i = 0; i < count; ++i) {
        // Measured from the mean, so the slope is a plain ratio of two sums. Samples 1, 3, 5 at
        // offset 0 give products 4 and squares 2: slope 2, intercept 3 - 2 * 1 = 1.
        double x = i + offset - meanX;
        products += x * (samples[i] - meanY);
        squares += x * x;
    }
    fit.valid = true;
    fit.slope = static_cast<float>(products / squares);
    fit.intercept = static_cast<float>(meanY - products / squares * meanX);
    for (size_t i = 0; i < count; ++i) fit.residuals.push_back(samples[i] - (fit.intercept + fit.slope * (i + offset)));
    return fit;
}
