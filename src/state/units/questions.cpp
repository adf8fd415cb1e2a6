#include "state/units/questions.h"

#include <algorithm>
#include <mutex>

#include "state/player.h"

bool IsDetected(const Unit& unit) { return LocalPlayer < 0 || unit.Visibility[LocalPlayer].vis != 0; }
bool IsKnown(const Unit& unit) { return IsDetected(unit) || unit.Visibility[LocalPlayer].ghost; }

bool IsAffectedByExplosion(const Unit& unit, const ExplosionType* type) {
    std::lock_guard hold(unit.AffectedByExplosion.lock);
    return std::ranges::any_of(unit.AffectedByExplosion.list,
                               [&](const LastingExplosionEffect& effect) { return effect.type == type; });
}

Unit* GetCarrier(const Unit& unit) { return unit.OnMap ? nullptr : unit.Host; }

const Unit& GetTopCarrier(const Unit& unit) {
    const Unit* top = &unit;
    while (!top->OnMap && top->Host) top = top->Host;
    return *top;
}

const Unit* GetOperationalHost(const Unit& unit) {
    const Unit* host = unit.Host;
    while (host && !IsOperational(*host)) host = host->Host;
    return host;
}

float AngleToPoint(const Unit& unit, const Vec3& vector) { return GetTopCarrier(unit).Position.DistanceTo(vector); }
float AngleToLocation(const Unit& unit, const GlobePoint& point) { return AngleToPoint(unit, point.vector); }
float DistanceKmToPoint(const Unit& unit, const Vec3& vector) { return AngleToPoint(unit, vector) * KmPerRadian; }
float DistanceKmToLocation(const Unit& unit, const GlobePoint& point) { return DistanceKmToPoint(unit, point.vector); }

float DistanceKmToMapCoords(const Unit& unit, float mapX, float mapY) {
    return GetTopCarrier(unit).Position.DistanceKmToMapCoords(mapX, mapY);
}

float DistanceKmToUnit(const Unit& unit, const Unit* other) {
    return other ? DistanceKmToLocation(unit, GetTopCarrier(*other).Position) : 0;
}

float DistanceKm3DToLocation(const Unit& unit, const GlobePoint& point) {
    return Hypotenuse(DistanceKmToLocation(unit, point), GetTopCarrier(unit).Position.height - point.height);
}
