#pragma once

#include "core/color.h"
#include "render/unit_view.h"

struct MapStruct;
struct WorldState;

// The plates over the player's units, and the one that opens into a panel over whatever the mouse is on. They live for
// one frame. A plate that would cover a marker or another plate fades out.

void LayoutNameplates(const WorldState& world, const MapStruct& map);
// Whether a marker of this frame's layout, of the player's own units, hides what is written there.
bool IsHiddenByMarker(const Box& text);
void DrawNameplatePass(const MapStruct& map, bool openPlate);  // the open one alone, or all the others

// A dark card with a head of this height in the colour.
void DrawNameplateFrame(const Box& box, float headHeight, float corner, const Color& color, const Color& back);
