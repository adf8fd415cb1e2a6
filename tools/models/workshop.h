#pragma once

#include <deque>
#include <string>
#include <vector>

#include "core/geometry/vector_math.h"
#include "platform/fbx_records.h"

// Models of a few plain solids. y points up, z ahead and x to the left; the ground or the water lies at y = 0.

enum Paint { Bright, Plain, Dull, Dark, PaintCount };  // greys, to take a nation's colour
constexpr const char* PaletteFile = "palette.png";

// A cut across a body, at this place along it.
struct Rib {
    float z, halfWidth, bottom, top;
    float taper = 1;  // of its width at the top
};

// A mesh on a bone of its own. All places are the model's.
struct Piece {
    struct Face {
        std::vector<Vec3> corners;
        Vec3 normal;
        Paint paint;
    };
    std::string name;
    int parent = -1;
    Vec3 pivot;
    float raisesBy = 0;  // degrees about x, over the model's animation
    std::vector<Face> faces = {};

    Piece& Body(Paint paint, const std::vector<Rib>& ribs, float x = 0);
    Piece& Box(Paint paint, Vec3 low, Vec3 high);
    // Round, along z or upwards: pairs of a place along it and a radius.
    Piece& Tube(Paint paint, float x, float y, const std::vector<Vec2>& profile);
    Piece& Tower(Paint paint, float x, float z, const std::vector<Vec2>& profile);
    // Flat, of points (x, z) or (z, y). Wings come in pairs.
    Piece& Plate(Paint paint, float y, float thickness, const std::vector<Vec2>& outline);
    Piece& Wings(Paint paint, float y, std::vector<Vec2> outline);
    Piece& Fin(Paint paint, float x, const std::vector<Vec2>& outline);
    // A square that is never drawn: it marks a place, or a way along z.
    Piece& Mark(float x, float y, float fromZ, float toZ, float halfWidth);

  private:
    Piece& Skin(Paint paint, const std::vector<std::vector<Vec3>>& rings);
};

struct Model {
    std::string name;
    std::string parts = {};  // lines of its MODEL text
    std::deque<Piece> pieces = {};

    Piece& Add(const std::string& piece, int parent = -1, Vec3 pivot = {}) {
        return pieces.emplace_back(Piece{piece, parent, pivot});
    }
};

FbxRecord MakeFbx(const Model& model);
std::vector<Model> BuildStarterModels();
