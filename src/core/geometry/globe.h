#pragma once

#include "core/geometry/vector_math.h"

// The globe is a unit sphere, z up. Map x runs around it from 0 to 1 and wraps; map y runs from pole to pole. Angles
// are radians. Half a turn is 20480 km ("range units"), the unit of the definition files.
constexpr float KmPerRadian = 20480 / Pi;
constexpr float MapWidthKm = 40960;
static_assert(MapWidthKm == 2 * Pi * KmPerRadian);
constexpr float RadiansPerKm = Pi / 20480;
constexpr float MaxMapY = 1 - 1.0f / 2048;

float WrapMapX(float x);  // into [0, 1)

LatLon MapCoordsToLatLon(float x, float y);
Vec2 LatLonToMapCoords(float latitude, float longitude);
Vec3 MapCoordsToVector(float x, float y);
Vec3 MapCoordsToYUpVector(float x, float y);  // (sin lon cos lat, sin lat, cos lon cos lat)
Vec2 YUpVectorToMapCoords(const Vec3& vector);

// A position on the globe.
struct GlobePoint {
    float mapX = 0;
    float mapY = 0;
    float height = 0;
    Vec3 vector{1, 0, 0};

    GlobePoint() = default;
    GlobePoint(float x, float y) { SetFromMapCoords(x, y); }
    explicit GlobePoint(const Vec3& unitVector) { SetFromVector(unitVector); }

    // Both leave the height as it is.
    void SetFromMapCoords(float x, float y);
    void SetFromVector(const Vec3& unitVector);
    void UpdateVector();     // from the map coordinates
    void UpdateMapCoords();  // from the vector

    float DistanceTo(const GlobePoint& other) const;
    float DistanceTo(const Vec3& other) const;
    float DistanceToMapCoords(float x, float y) const;
    float DistanceKmToMapCoords(float x, float y) const { return DistanceToMapCoords(x, y) * KmPerRadian; }
};

// The angle between two vectors of any length.
float AngularDistance(const Vec3& a, const Vec3& b);
float MapCoordsAngularDistance(float x, float y, const Vec3& vector);

float GetGlobeDistanceInRangeUnits(const GlobePoint& a, const GlobePoint& b);
float GetGlobeDistanceToVectorInRangeUnits(const GlobePoint& point, const Vec3& vector);

// Both map coordinates differ by no more than a rounding.
bool ArePointsNearlyEqual(Vec2 a, Vec2 b);
inline bool ArePointsNearlyEqual(const GlobePoint& a, const GlobePoint& b) {
    return ArePointsNearlyEqual(Vec2{a.mapX, a.mapY}, Vec2{b.mapX, b.mapY});
}

// A point in any direction from the centre, at most so far away. `reference` is any vector across the centre, such as
// the normal of a heading.
void RandomGlobePointNear(float distanceKm, const Vec3& centre, const Vec3& reference, GlobePoint& point);

// A latitude or longitude as people read it.
struct DegreesMinutes {
    int degrees = 0;
    int minutes = 0;
    int seconds = 0;
    int hemisphereText = 0;  // number of the UI text

    void RoundToMinute();
    void NormaliseDegrees();  // carries seconds and minutes
};
void MapCoordsToDegreesMinutes(float x, float y, DegreesMinutes& latitude, DegreesMinutes& longitude);
