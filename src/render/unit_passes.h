#pragma once

struct WorldFrame;

// The passes of units and effects in a frame; see render/map_frame.h.

void PlaceUnits(WorldFrame& frame);         // on the screen, with their animation and the ground below them
void LayOutUnitMarkers(WorldFrame& frame);  // groups and nameplates
void PoseModels(WorldFrame& frame);         // once for their shadows, themselves and their flames
void RequestEffects(WorldFrame& frame);     // blasts and trails, which are built while the ground is drawn
void CollectLights(WorldFrame& frame);      // of explosions, for the shaders of the ground

void DrawPlacementAreas(WorldFrame& frame);  // where the unit in hand may stand, and the unit itself
void DrawRangeDisplays(WorldFrame& frame);   // rings of weapons and radars
void DrawSilhouettes(WorldFrame& frame);
void DrawUnitGroupFrames(WorldFrame& frame);
void DrawZoomHelperMarks(WorldFrame& frame);
void DrawUnitHighlights(WorldFrame& frame);
void DrawUnitSprites(WorldFrame& frame);
void DrawUnitGroups(WorldFrame& frame);
void DrawModelsAndMissiles(WorldFrame& frame);
void DrawUnitIcons(WorldFrame& frame);
void DrawTargetIcons(WorldFrame& frame);
void DrawEffects(WorldFrame& frame);  // smoke, explosions, beams
void PrepareFlames(WorldFrame& frame);
void DrawExhaustPass(WorldFrame& frame);
void DrawTimedMarks(WorldFrame& frame);
void DrawSelectionMarks(WorldFrame& frame);
void DrawPlacedOrbit(WorldFrame& frame);
void DrawNameplatesOfUnits(WorldFrame& frame);  // all but the hovered or selected unit's
void DrawChosenNameplate(WorldFrame& frame);
