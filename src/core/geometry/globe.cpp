/*
 * Converts between map coordinates, latitude and longitude, and unit vectors, and builds
 * distances, random points and readable degrees on that. A GlobePoint holds its place twice, as
 * map coordinates and as a vector, and the setters derive one from the other; who writes a field
 * directly must call the matching update. Distances are measured on the vectors, so neither the
 * map's seam nor its stretching at the poles matters.
 */
#include "core/geometry/globe.h"

#include "core/random.h"

float WrapMapX(float x) {
    if (x >= 0 && x < 1) return x;
    // -0.25 becomes 0.75 and 1 becomes 0. Infinity and values that are no number fail the test
    // below and give 0.
    float wrapped = x - std::floor(x);
    return wrapped >= 0 && wrapped < 1 ? wrapped : 0;  // a tiny negative x rounds to 1
}

LatLon MapCoordsToLatLon(float x, float y) {
    return {(ClampFloat(y, 0, 1) - 0.5f) * Pi, (WrapMapX(x) - 0.5f) * 2 * Pi};
}

Vec2 LatLonToMapCoords(float latitude, float longitude) {
    constexpr float BelowOne = 1 - 0x1p-24f;  // the pole stays at its end of the map
    return {WrapMapX(longitude / (2 * Pi) + 0.5f), ClampFloat(latitude / Pi + 0.5f, 0, BelowOne)};
}

Vec3 MapCoordsToVector(float x, float y) {
    auto [latitude, longitude] = MapCoordsToLatLon(x, y);
    float level = std::cos(latitude);
    return {std::cos(longitude) * level, std::sin(longitude) * level, std::sin(latitude)};
}

Vec3 MapCoordsToYUpVector(float x, float y) {
    Vec3 v = MapCoordsToVector(x, y);
    // The axes move round in a ring, which keeps the handedness; YUpVectorToMapCoords moves them
    // back.
    return {v.y, v.z, v.x};
}

Vec2 YUpVectorToMapCoords(const Vec3& v) {
    LatLon position = Vec3{v.z, v.x, v.y}.ToLatLon();
    return LatLonToMapCoords(position.latitude, position.longitude);
}

void GlobePoint::SetFromMapCoords(float x, float y) {
    mapX = WrapMapX(x);
    mapY = ClampFloat(y, 0, MaxMapY);
    UpdateVector();
}

void GlobePoint::SetFromVector(const Vec3& unitVector) {
    vector = unitVector;
    UpdateMapCoords();
}

void GlobePoint::UpdateVector() { vector = MapCoordsToVector(mapX, mapY); }

void GlobePoint::UpdateMapCoords() {
    LatLon position = vector.ToLatLon();
    Vec2 point = LatLonToMapCoords(position.latitude, position.longitude);
    mapX = point.x;
    // The vector isn't clamped with it. The map is 20480 km high, so within 10 km of the pole at y
    // = 1 the two differ, and UpdateVector would move the point.
    mapY = std::min(point.y, MaxMapY);
}

float GlobePoint::DistanceTo(const GlobePoint& other) const { return AngularDistance(vector, other.vector); }
float GlobePoint::DistanceTo(const Vec3& other) const { return AngularDistance(vector, other); }
float GlobePoint::DistanceToMapCoords(float x, float y) const { return MapCoordsAngularDistance(x, y, vector); }

// The lengths cancel out. An arc cosine would lose short distances: for 0.0001 radians, about 650
// m, the cosine rounds to 1 in a float.
float AngularDistance(const Vec3& a, const Vec3& b) { return ArcTangent(LengthVec3(CrossVec3(a, b)), DotVec3(a, b)); }

float MapCoordsAngularDistance(float x, float y, const Vec3& vector) {
    return AngularDistance(MapCoordsToVector(x, y), vector);
}

float GetGlobeDistanceInRangeUnits(const GlobePoint& a, const GlobePoint& b) { return a.DistanceTo(b) * KmPerRadian; }

float GetGlobeDistanceToVectorInRangeUnits(const GlobePoint& point, const Vec3& vector) {
    return point.DistanceTo(vector) * KmPerRadian;
}

bool ArePointsNearlyEqual(Vec2 a, Vec2 b) {
    constexpr float Rounding = 3.5762787e-7f;
    return std::fabs(a.x - b.x) <= Rounding && std::fabs(a.y - b.y) <= Rounding;
}

void RandomGlobePointNear(float distanceKm, const Vec3& centre, const Vec3& reference, GlobePoint& point) {
    // Correct only for a centre of unit length.
    Vec3 axis = reference - centre * DotVec3(reference, centre);  // the part that lies across the centre
    axis = LengthVec3(axis) > 1e-4f ? NormalizeVec3(axis) : PerpendicularAxis(centre, reference);
    Vec3 vector = RotateVec3Copy(centre, axis, RandomUnitFloat() * distanceKm * RadiansPerKm);
    // The first turn set the distance, this one sets the bearing without changing it.
    RotateVec3AboutAxis(vector, centre, RandomUnitFloat() * 2 * Pi);
    point.SetFromVector(NormalizeVec3(vector));
}

void DegreesMinutes::NormaliseDegrees() {
    // Seconds go first, since their carry may fill up the minutes: 3661 seconds become 61 minutes
    // 1 second, then 1 degree 1 minute 1 second.
    minutes += seconds / 60;
    seconds %= 60;
    degrees += minutes / 60;
    minutes %= 60;
}

void DegreesMinutes::RoundToMinute() {
    if (seconds >= 30) ++minutes;
    seconds = 0;
    NormaliseDegrees();
}

void MapCoordsToDegreesMinutes(float x, float y, DegreesMinutes& latitude, DegreesMinutes& longitude) {
    auto convert = [](double degrees, int hemisphereText) {
        DegreesMinutes result;
        // Rounded once, as whole seconds, so that 60 seconds can't appear after the carry. For y =
        // 0.25 this is 45 degrees or 162000 seconds.
        result.seconds = static_cast<int>(std::lround(degrees * 3600));
        result.hemisphereText = hemisphereText;
        result.NormaliseDegrees();
        return result;
    };
    latitude = convert(std::fabs(y - 0.5) * 180, y < 0.5f ? 3306 : 3307);
    longitude = convert(std::fabs(x - 0.5) * 360, x < 0.5f ? 3308 : 3309);
}
