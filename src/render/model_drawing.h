#pragma once

struct UnitModel;

struct LayerKey;
struct MapStruct;
struct Mat4;
struct WorldState;

// Close to the ground, units that have a model show as that: with its shadow, its flames and the missiles that leave
// it. Without any on the screen it costs nothing.

// Once a frame, when the units have their places; the other functions draw what this one found.
void PoseUnitModels(const WorldState* world, const MapStruct& map);
bool HasModelShadows();
bool AreModelsSkinned();  // some of them
void DescribeModelShadows(LayerKey& key, const MapStruct& map);
void DrawModelShadows(const MapStruct& map);  // with the shader and the projection of the shadows
void DrawModelGhosts(const MapStruct& map);   // enemies that are remembered, not seen
void DrawUnitModels(const MapStruct& map);
void PrepareModelFlames(const MapStruct& map);  // before the ground, for it draws into a picture of its own
void DrawModelFlames();                         // in pixels of the screen

// Until the end of the scope models are drawn and hide one another. It leaves the projection of the screen.
class ModelDrawing {
  public:
    explicit ModelDrawing(const Mat4& projection, bool skinned = false);
    ~ModelDrawing();
    ModelDrawing(const ModelDrawing&) = delete;
};

void DrawModelPreview(float x, float y, float width, float height, UnitModel* model, float alpha);
