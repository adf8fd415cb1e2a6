#pragma once

struct MapStruct;
struct WorldState;

// The trails of missiles. A thread makes segments of their points, which the shader projects and widens.

void StartTrailThread();
void StopTrailThread();

void RequestTrails(const WorldState& world, const MapStruct& map);  // once a frame, and early in it
void DrawTrails(const MapStruct& map);
bool AreTrailsOnTheirWay();
void ForgetTrails();
