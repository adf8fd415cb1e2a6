#pragma once

#include <cstdint>
#include <memory>
#include <string>

struct City;
struct LayerKey;
struct MapStruct;
struct ModelMesh;

// The 3D model of a city. Its meshes are read when it is first drawn, and leave when 25 others were drawn since.
struct CityModel {
    explicit CityModel(std::string file) : FileName(std::move(file)) {}
    ~CityModel();

    std::string FileName;
    float Scale = 0;
    float HeightScale = 0;
    std::shared_ptr<ModelMesh> Mesh;       // for the flat map
    std::shared_ptr<ModelMesh> GlobeMesh;  // for the globe, over the vertices of the other
    int64_t LastUsedTick = 0;              // of the interface

    void Load();
    void DropCacheEntry();
};

// Up close, where the map shows models instead of signs.
void DrawCityModel(City& city, MapStruct& map, float brightness);
void DrawCityShadow(City& city, MapStruct& map);
// What would be drawn there.
void DescribeCityShadow(LayerKey& key, const City& city, const MapStruct& map);
