#pragma once

#include <mutex>
#include <vector>

#include "graph/pixels.h"
#include "render/big_texture.h"

struct ALLEGRO_BITMAP;
struct LoadedImage;

// Lights of cities, with an opacity of their own, and the places where they went out.

struct LightDimming {
    bool opacity = false;  // instead of the colour
    float power = 0.5f;
};

// A part of the map, in map coordinates.
struct MapPart {
    float west = 0, east = 1, north = 0, south = 1;
};

// Works the areas into what is left of a tile's lights.
void ApplyDamageAreas(TileDamage& damage, const MapPart& tile, float power);
// Lays what is left of the lights over the ground's colours.
void BlendLightTile(Pixels& colours, const Pixels& lights, const TileDamage& damage, bool dimsOpacity);

// The lights of the whole map: dimmed on the streaming thread, and brought to the card piece by piece.
class WholeMapLights {
  public:
    explicit WholeMapLights(Pixels pixels) : pixels(std::move(pixels)) {}

    void Queue(const LightDamageArea& area, LightDimming dimming);
    void ApplyQueuedAreas();
    // Gives how many pixels it has written: those that changed, or all of a blank image.
    int64_t CopyLightImageToGpu(LoadedImage& image);

  private:
    struct Piece {
        int left, top, right, bottom;  // the last ones included
    };

    std::mutex queueLock;
    std::vector<std::pair<LightDamageArea, LightDimming>> queue;

    std::mutex pixelLock;
    Pixels pixels;
    std::vector<Piece> changed;
    bool neverCopied = true;
};

// The whole map's lights, with the damage that is worked out by now. Null without any.
ALLEGRO_BITMAP* GetLightBitmap(BigTexture& set);
