#pragma once

struct Beam;
struct GlobePoint;
struct MissileType;
struct Unit;

void UpdateBeams();
Beam CopyBeam(const Beam& source);            // between the units of the same ids in the current world
float GetBeamWidth(const MissileType& type);  // pixels
// At a unit or, without one, at the point.
void AddBeam(MissileType& type, Unit& host, Unit* target, const GlobePoint& point);
