#pragma once

struct MapStruct;
struct Shader;

// The state in which the map and what stands on it are drawn.
void CreateShaders(MapStruct& map);
void SetMapShaderUniforms(MapStruct& map);
void UseShader(MapStruct& map, Shader* shader);
void UseFlatProjection(const MapStruct& map);
void UseFlatTransforms(const MapStruct& map);
void EnableDepthTest(MapStruct& map, bool clearFirst);
void ResetDepthBuffer();
void ResetDepthState(MapStruct& map);
