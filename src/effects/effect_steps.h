#pragma once

struct Beam;
struct GlobePoint;
struct MissileType;
struct Unit;
struct Vec3;

// What explosions, clouds and beams of the current world do in so much game time.
void UpdateExplosions(float dt);
void UpdateBeams(float dt);
float RandomDirection();                      // whole degrees, in radians
Beam CopyBeam(const Beam& source);            // between the units of the same ids in the current world
float GetBeamWidth(const MissileType& type);  // pixels
// At a unit or, without one, at the point.
void AddBeam(MissileType& type, Unit& host, Unit* target, const GlobePoint& point);
void CreateLaunchSmoke(const GlobePoint& place, const Vec3& direction, Unit& launcher, const MissileType& type);
