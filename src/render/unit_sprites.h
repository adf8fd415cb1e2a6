#pragma once

#include <vector>

#include "core/color.h"
#include "render/unit_view.h"

struct AtlasSprite;
struct MapStruct;
struct Shader;

// Units as flat pictures.

// Gathers the pictures of a pass and draws those of one image together, when it goes out of scope.
class SpriteLayer {
  public:
    // A shader gets the tint as a uniform, which costs a draw for each tint.
    explicit SpriteLayer(Shader* ownShader) : ownShader(ownShader) {}
    ~SpriteLayer();
    SpriteLayer(const SpriteLayer&) = delete;

    // The turn is to the left. Higher levels lie on top.
    void Add(const AtlasSprite* sprite, const Box& box, float turn, const Color& tint, float alpha, int level, float z);

  private:
    struct Picture {
        const AtlasSprite* sprite;
        Box box;
        float turn;
        Color tint;
        float alpha;
        int level;
        float z;
    };
    static void Batch(const Picture& picture, const Color& color);

    Shader* ownShader;
    std::vector<Picture> pictures;
};

// The unit's frame in the box, blended with its abstract one as the zoom says. False when it has none.
bool AddUnitPictures(SpriteLayer& layer, const Unit& unit, const MapStruct& map, const Box& box, float alpha,
                     float z = 0);
// Of a unit or missile that is seen or dying; missiles without a picture go into the batch as symbols.
void DrawSprite(SpriteLayer& layer, Unit& unit, const MapStruct& map);
// What the player remembers of an enemy, the glow of a nuclear missile, the waves of an emitter.
void DrawGhostAndEmissions(SpriteLayer& layer, const Unit& unit, const MapStruct& map);
float GetGhostPulse();
