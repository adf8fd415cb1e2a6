#pragma once

#include <vector>

#include "graph/card_mesh.h"
#include "graph/sprite.h"

// Two pictures of one image, the second over the first, at many places: two triangles each, in one call. They may have
// rims that keep their thickness while the middle is stretched.
class PicturePairs {
  public:
    // The rim in pixels of the image. The lower picture may be smaller than the upper one and lies in its middle.
    PicturePairs(const AtlasSprite* lower, const AtlasSprite* upper, float rim = 0, float lowerSize = 1);
    ~PicturePairs();  // draws them
    PicturePairs(const PicturePairs&) = delete;

    void Add(float x, float y, float z, float width, float height, const Color& lowerColor, const Color& upperColor,
             float rim = 0);

  private:
    struct Vertex {
        float x, y, z;
        float place[4];  // across and down, from 0 to 1, and the thickness of the rim in the same measure
        Color lower, upper;
    };

    AtlasSprite lower, upper;
    float rim, lowerSize;
    Triangles<Vertex> triangles;
};
