#pragma once

#include "state/units/unit.h"

// Plain questions about a unit, that need no rules.

inline bool IsAlive(const Unit& unit) { return unit.power > 0 && !unit.Withdrawn; }  // not destroyed, and in play
inline bool IsOperational(const Unit& unit) { return IsAlive(unit) && unit.OnMap; }
// To be said whenever a player comes to see the unit, or to know where it is.
inline void LearnsOf(int player, Unit& unit) {
    if (player < 0 || player >= MaxPlayers) return;
    unit.KnownTo.Add(player);
    unit.MayBeMisjudged = true;
}
// Who may believe it to be elsewhere: of most units whoever knows them sees where they are.
inline SlimPlayerSet GetWhoMayMisjudge(const Unit& unit) {
    return unit.MayBeMisjudged ? unit.KnownTo : SlimPlayerSet();
}
// Where it is for who sees it, else where he saw it last.
inline const GlobePoint& GetSeenPosition(const Unit& unit, const VisibilityRecord& record) {
    return record.vis ? unit.Position : record.pos;
}
inline const GlobePoint& GetSeenPosition(const Unit& unit, int player) {
    return player < 0 ? unit.Position : GetSeenPosition(unit, unit.Visibility[size_t(player)]);
}
// To be said before somebody loses sight of it.
inline void RememberPlace(VisibilityRecord& record, const Unit& unit) {
    record.pos = unit.Position;
    record.head = unit.HeadingNormal;
}
// By the local player; a spectator sees and knows everything.
bool IsDetected(const Unit& unit);
bool IsKnown(const Unit& unit);

bool IsAffectedByExplosion(const Unit& unit, const ExplosionType* type);

// ---- Distances, measured from the outermost carrier ----
const Unit& GetTopCarrier(const Unit& unit);
Unit* GetCarrier(const Unit& unit);                // null unless it is aboard
const Unit* GetOperationalHost(const Unit& unit);  // the first up the chain; null without one
float DistanceKmToPoint(const Unit& unit, const Vec3& vector);
float DistanceKmToLocation(const Unit& unit, const GlobePoint& point);
float DistanceKmToMapCoords(const Unit& unit, float mapX, float mapY);
float DistanceKmToUnit(const Unit& unit, const Unit* other);
float DistanceKm3DToLocation(const Unit& unit, const GlobePoint& point);
float AngleToLocation(const Unit& unit, const GlobePoint& point);
float AngleToPoint(const Unit& unit, const Vec3& vector);
