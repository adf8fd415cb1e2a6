#pragma once

#include <cstdint>

struct MapStruct;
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
};

// Draws the map or the globe with all that stands on it, once a frame on the main thread. Nothing without a tile set.
void DrawWorld(MapStruct& map, bool placing);

// One step of a frame; their table stands in src/render/frame_passes.cpp. The order is fixed: later ones lie above
// earlier ones and may need what those worked out.
//
// A pass finds, and leaves behind: the back buffer as target, no shader (through UseShader(map, ...), so that it
// knows), nothing waiting in the sprite batch, normal blending, and the depth test off with only colours written
// (ResetDepthState). It finds the projection of its space, too; see render/scene.h.
struct FramePass {
    enum Space {
        InView,   // lies and stands on the ground, and tilts with it
        Upright,  // is read: faces the player, at the point of the screen where its subject shows
    };

    const char* name;
    void (*draw)(WorldFrame& frame);
    const Setting<bool>* neededSwitch = nullptr;  // the player's switch without which it doesn't run
    bool needsWorld = false;                      // only while a game runs
    Space space = InView;
};
