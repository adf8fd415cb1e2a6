#pragma once

#include <cstdint>
#include <span>

struct MapStruct;
struct MissileType;
struct Unit;
struct WorldState;
template <class T>
class Setting;

// What the passes of one frame share.
struct WorldFrame {
    MapStruct& map;
    WorldState* world = nullptr;  // the one that is shown; null while no game runs
    bool placing = false;         // the player places a unit
    int64_t ticks = 0;            // of that world since the last frame

    int cityFontSize = 1;
    float cityTextScale = 1;
    const MissileType* strikeWeapon = nullptr;  // the selected unit's best one against cities
    Unit* strikeCarrier = nullptr;
};

// Draws the map or the globe with all that stands on it, once a frame on the main thread. Nothing without a tile set.
void DrawWorld(MapStruct& map, bool placing);

// One step of a frame. Their order is fixed: later ones lie above earlier ones and may need what those worked out.
//
// A pass finds, and leaves behind: the back buffer as target, the projection of the screen in pixels, no transform, no
// shader (through MapStruct::UseShader, so that the map knows), nothing waiting in the sprite batch, normal blending,
// and the depth test off with only colours written (MapStruct::ResetDepthState).
struct FramePass {
    const char* name;
    void (*draw)(WorldFrame& frame);
    const Setting<bool>* neededSwitch = nullptr;  // the player's switch without which it doesn't run
    bool needsWorld = false;                      // only while a game runs
};
// The table stands in src/render/frame_passes.cpp.
std::span<const FramePass> FramePasses();

// One unit is one pixel of the display, from the upper left corner; nothing is transformed.
void RestoreScreenProjection();
