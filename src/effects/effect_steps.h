#pragma once

struct Beam;
struct GlobePoint;
struct MissileType;
struct Unit;
struct Vec3;

// What explosions and clouds of the current world do in so much game time.
void UpdateExplosions(float dt);
float RandomDirection();  // whole degrees, in radians
void CreateLaunchSmoke(const GlobePoint& place, const Vec3& direction, Unit& launcher, const MissileType& type);
