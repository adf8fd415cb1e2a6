#pragma once

struct MapStruct;
struct WorldState;

// Close to the ground, units that have a model show as that: with its shadow, its flames and the missiles that leave
// it. Without any on the screen it costs nothing.
void DrawUnitModels(const WorldState& world, MapStruct& map);

// Until the end of the scope models are drawn, in pixels of the screen with z towards the viewer.
class ModelDrawing {
  public:
    ModelDrawing();
    ~ModelDrawing();
    ModelDrawing(const ModelDrawing&) = delete;
};
