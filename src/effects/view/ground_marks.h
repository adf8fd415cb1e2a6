#pragma once

struct Color;
struct LayerKey;
struct MapStruct;
struct Mat4;
struct PollutionCloud;
struct WorldState;

// What lies on the ground after explosions, as discs for the masks that the ground's shaders read.

enum MarkPass { ScorchPass, GlowPass, PollutionPass, MarkPassCount };  // glows are of blasts and launches

// Once a frame: the marks that the screen shows and the player hasn't switched off.
void CollectMaskMarks(const WorldState* world, const MapStruct& map);
bool HasScorchMarks(MarkPass pass);
void DescribeMarks(LayerKey& key, MarkPass pass);  // beside the view
// Into the current target. The transform leads there from where the ground's shaders have their vertices.
void DrawScorchPass(MapStruct& map, const Mat4& transform, MarkPass pass);

// Gives its radius in km.
float GetCloudColor(const PollutionCloud& cloud, Color& color);
