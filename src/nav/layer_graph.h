#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

#include "core/memory/by_player.h"
#include "nav/segment_grid.h"

struct CoastSegment;
struct MapStruct;

// One direction of a connection; the opposite one is an edge of its own.
struct CPEdge {
    int32_t target;
    float cost;  // the distance in radians
    // Regions on the two sides of each border that the edge crosses, in pairs: a part of CPGraph::edgeRegions.
    int32_t firstRegion = 0;
    int32_t regionCount = 0;
};

// The regions around a conditional node; -1 for none.
struct CPOwnerRecord {
    int16_t a = -1;  // where it lies
    // Two borders whose corner it stands off: it is of use while both part two owners. Without b the node stands off a
    // coast, inside one region.
    int16_t b = -1, c = -1, d = -1, e = -1;
};

// A piece of the border between two regions.
struct RegionBorder {
    int16_t a, b;
};

// What the owners of the regions make of a path graph.
struct CPTerritory {
    std::array<uint8_t, 256> regionOwners;
    std::vector<uint8_t> nodeOwners;  // a player, NoOwner or AnyOwner
    enum EdgeUse : uint8_t {
        SameOwner,  // crosses no border between owners
        Neutral,    // leads to a node inside one region
        Border,     // the rest
    };
    std::vector<uint8_t> edgeUses;
    std::vector<int32_t> singleRegionNodes;
    ByPlayer<std::vector<int32_t>> ownerNodes;

    static constexpr uint8_t AnyOwner = 255;
};

// The points off the corners of a movement layer's coasts, joined where they see one another. All but the territory
// stays as it was made, so any number of threads may search it.
struct CPGraph {
    int layer = 0;
    int rasterWidth = 0;  // of the layer's raster
    SegmentGrid coast;

    std::vector<Vec3> nodes;     // the common ones, then the conditional ones
    size_t commonNodes = 0;      // usable whoever owns the land
    std::vector<int> firstEdge;  // by node, and the end of the last one's
    std::vector<CPEdge> edges;
    std::vector<int16_t> edgeRegions;
    std::vector<CPOwnerRecord> ownerRecords;  // of the conditional nodes

    SegmentGrid borderSegments;
    std::vector<RegionBorder> borders;  // by border segment
    bool hasTerritory = false;          // a conditional file was read

    // Null until the owners are known.
    std::shared_ptr<const CPTerritory> GetTerritory() const;
    void SetTerritory(std::shared_ptr<const CPTerritory> made);

  private:
    mutable std::mutex territoryLock;
    std::shared_ptr<const CPTerritory> territory;
};

// From the coast of a layer, all nodes and edges; the same on every run.
std::shared_ptr<CPGraph> GenerateLayerGraph(const std::vector<CoastSegment>& coast, int layer, int rasterWidth);

// The vector map file. A damaged or missing one is a fatal error.
std::shared_ptr<CPGraph> ReadVectorMap(const char* name, int layer);
void WriteVectorMap(const CPGraph& graph, const char* name);

// The path graph of a movement layer takes the place of the one that the map has.
void LoadLayerVectorMap(MapStruct& map, int layer, const char* name);

// Where the land's ways meet borders, and which regions touch: the conditional water map.
struct ConditionalGraph {
    struct Border {
        Vec3 start, end;
        RegionBorder regions;
    };
    std::vector<Border> borders;
    int32_t commonNodes = 0;  // that stay as they are in the vector map; 0 drops them all
    std::vector<Vec3> nodes;  // the others
    std::vector<CPOwnerRecord> ownerRecords;
    std::vector<int> firstEdge;  // of all nodes, the common ones first
    std::vector<CPEdge> edges;
    std::vector<int16_t> edgeRegions;
    std::vector<std::array<uint8_t, 256>> adjacency;  // 256 rows
};
void WriteConditionalFile(const ConditionalGraph& graph, int rasterWidth, const char* name);
// Into the land's graph and the regions' adjacency.
void ReadConditionalFile(MapStruct& map, const char* name);

// The path graph of the land follows new owners.
void RefreshGraphOwnership(MapStruct& map);
