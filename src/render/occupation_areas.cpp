/*
 * Shows the ground that units hold in another player's land. Once per new tick, the main thread
 * turns the units of the displayed world into plain sources, sends them with copied player colours
 * to a worker, and takes over the finished triangles in a later frame. Drawing and the queries
 * read just the last result taken over, so they may lag behind the world. The worker gets nothing
 * but its Job, which is why sources hold values and indexes, not pointers to units.
 */
#include "render/occupation_areas.h"

#include <array>
#include <cmath>
#include <map>
#include <optional>
#include <utility>

#include "core/stop_hooks.h"
#include "core/threads/latest_job_thread.h"
#include "graph/batch2d.h"
#include "graph/card_mesh.h"
#include "graph/color.h"
#include "graph/lazy_image.h"
#include "graph/shader.h"
#include "render/border_drawing.h"
#include "render/map_line.h"
#include "render/visible_area.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/sieges/siege.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

namespace {

// ---- Who takes part ----

bool ClaimsGround(const Unit& unit) {
    return unit.Type && CanOccupy(*unit.Type) && IsOperational(unit) && IsPlayer(unit.Owner);
}

// Good for one Collect call, which moves the sources out. m_units and m_sources grow in step, so
// one index serves both.
class SourceCollector {
  public:
    std::vector<OccupationSource> Collect(const WorldState& world) {
        for (const UnitNode& node : world.units) AddWithEnemies(*node.unit);
        // AddAllies may append to m_units, and the size is read anew each round, so allies of
        // allies get their turn too: if A brings in B, the loop later reaches B, which may bring
        // in C.
        for (size_t i = 0; i < m_units.size(); i++) AddAllies(i);  // who may bring their own
        return std::move(m_sources);
    }

  private:
    // Without a local player, known is null and units count at their real positions. Otherwise a
    // unit must be in sight or remembered as a ghost, and one out of sight is put at its recorded
    // place.
    void AddWithEnemies(const Unit& unit) {
        const VisibilityRecord* known = LocalPlayer >= 0 ? &unit.Visibility[LocalPlayer] : nullptr;
        if (!ClaimsGround(unit) || (known && !known->ghost && !known->vis)) return;
        const int territory = GetTerritoryOwner(unit);
        if (!IsPlayer(territory)) return;
        const GlobePoint& place = known && !known->vis ? known->pos : unit.Position;
        // An intruder is a source even if nobody faces it. A friend of the territory's owner
        // becomes one below, once it has an enemy.
        if (!AreFriends(territory, unit.Owner)) EnsureOccupationSource(unit, place, territory);
        for (const Unit* enemy : BlockersOf(unit, territory, false)) {
            // Indexes rather than references: the second call may enlarge m_sources and move its
            // elements.
            int own = EnsureOccupationSource(unit, place, territory);
            int other = EnsureOccupationSource(*enemy, enemy->Position, territory);
            m_sources[own].enemies.push_back(other);
        }
    }

    void AddAllies(size_t source) {
        const int territory = m_sources[source].territoryOwner;
        for (const Unit* ally : BlockersOf(*m_units[source], territory, true)) {
            int other = EnsureOccupationSource(*ally, ally->Position, territory);
            m_sources[source].allies.push_back(other);
        }
    }

    static bool AreFriends(int player, int other) { return player == other || IsAlliedWith(player, other); }

    static std::vector<const Unit*> BlockersOf(const Unit& unit, int territory, bool friends) {
        std::vector<const Unit*> blockers;
        for (const auto& entry : unit.PotentialBlockers) {
            const Unit& other = *entry.unit;
            if (ClaimsGround(other) && GetTerritoryOwner(other) == territory &&
                AreFriends(other.Owner, unit.Owner) == friends)
                blockers.push_back(&other);
        }
        return blockers;
    }

    // The size before the insertion is the index that the new element will get. A unit that is
    // already known keeps the place and territory of its first call, and just its index comes
    // back.
    int EnsureOccupationSource(const Unit& unit, const GlobePoint& place, int territory) {
        auto [entry, isNew] = m_indexes.try_emplace(unit.UID, int(m_sources.size()));
        if (isNew) {
            m_units.push_back(&unit);
            m_sources.push_back({place.mapX,
                                 place.vector,
                                 unit.Owner,
                                 territory,
                                 AreFriends(territory, unit.Owner),
                                 unit.Type->OccupationRadius,
                                 {},
                                 {}});
        }
        return entry->second;
    }

    std::vector<OccupationSource> m_sources;
    std::vector<const Unit*> m_units;
    std::map<uint32_t, int> m_indexes;
};

// ---- From sources to triangles on the map ----

struct Job {
    std::vector<OccupationSource> sources;
    ByPlayer<Color> colours;
};

// The layout leans on the order of the members: al_pos reads position and mapX as four floats, and
// al_texcoord starts at mapX again to read mapX and territory. Moving a member breaks the shader's
// input.
struct OccupationGpuVertex {
    Vec3 position;
    float mapX;       // of its source, so that an area stays in one piece across the date line
    float territory;  // the number of its player, from 1
    Color color;      // an opacity below 0 asks for stripes

    static const VertexLayout& Layout() {
        using Vertex = OccupationGpuVertex;
        static const VertexLayout layout{sizeof(Vertex),
                                         {{"al_pos", 4, offsetof(Vertex, position)},
                                          {"al_texcoord", 2, offsetof(Vertex, mapX)},
                                          {"al_color", 4, offsetof(Vertex, color)}}};
        return layout;
    }
};
struct AreasOfTerritory {
    MapCells cells;
    // In map coordinates, over the date line in one piece.
    struct Place {
        // Inside out, so that the first triangle sets the bounds.
        float left = 2, right = -1, top = 1, bottom = 0;
    };
    std::vector<Place> places;
};
struct Areas {
    Triangles<OccupationGpuVertex> triangles;
    ByPlayer<AreasOfTerritory> territories;
};

// Each point is moved to within half a map of the source's mapX. With a source at 0.98 and a point
// at 0.01, the remainder of -0.97 is 0.03, so the point goes to 1.01 rather than to the far side
// of the map. An empty mesh leaves no Place, on which HasOccupationAreas depends.
void MarkPlace(AreasOfTerritory& areas, const OccupationMesh& mesh, float mapX) {
    if (mesh.indices.empty()) return;
    AreasOfTerritory::Place& place = areas.places.emplace_back();
    std::vector<Vec2> points;
    for (const OccupationVertex& vertex : mesh.vertices) {
        const GlobePoint point(vertex.position);
        points.push_back({mapX + std::remainder(point.mapX - mapX, 1.0f), point.mapY});
    }
    for (size_t i = 0; i + 2 < mesh.indices.size(); i += 3) {
        const Vec2 &a = points[size_t(mesh.indices[i])], &b = points[size_t(mesh.indices[i + 1])],
                   &c = points[size_t(mesh.indices[i + 2])];
        const auto [minX, maxX] = std::minmax({a.x, b.x, c.x});
        const auto [minY, maxY] = std::minmax({a.y, b.y, c.y});
        // By the triangle's bounding box, so cells beside a slanting edge may be marked as well.
        areas.cells.Mark(minX, maxX, minY, maxY);
        place = {std::min(place.left, minX), std::max(place.right, maxX), std::min(place.top, minY),
                 std::max(place.bottom, maxY)};
    }
}

template <class ColourOf>
void Add(Areas& areas, const OccupationMesh& mesh, const OccupationSource& source, ColourOf&& colourOf) {
    MarkPlace(areas.territories[source.territoryOwner], mesh, source.mapX);
    Triangles<OccupationGpuVertex>& triangles = areas.triangles;
    // Done before the vertices are appended, while the size is still the offset of this mesh's
    // first vertex.
    for (int32_t index : mesh.indices) triangles.indices.push_back(int(triangles.vertices.size()) + index);
    for (const OccupationVertex& vertex : mesh.vertices)
        triangles.vertices.push_back(
            {vertex.position, source.mapX, float(source.territoryOwner + 1), colourOf(vertex)});
}

Areas BuildAreas(const Job& job) {
    const std::vector<OccupationGroup> groups = BuildOccupationAreas(job.sources);
    Areas areas;
    for (const OccupationGroup& group : groups) {
        const OccupationSource& source = job.sources[group.firstSource];
        const Color& own = job.colours[source.owner];
        // The weights give the colour's brightness. Darker colours keep more of their strength:
        // black gets the factor 0.925, white 0.5.
        Color fill = ScaledColor(own, (1 - (0.299f * own.r + 0.587f * own.g + 0.114f * own.b)) * 0.425f + 0.5f);
        fill.a = -1;
        Add(areas, group.fill, source, [&](const OccupationVertex&) { return fill; });
    }
    for (const OccupationGroup& group : groups) {  // above all fills
        const OccupationSource& source = job.sources[group.firstSource];
        Add(areas, group.band, source, [&](const OccupationVertex& vertex) {
            // Blending between corners makes the band fade from the contested edge to nothing at
            // the corners away from it.
            return ScaledColor(job.colours[source.owner], vertex.front ? 0.75f : 0);
        });
    }
    return areas;
}

// Never deleted, so no destructor runs on it when the program exits; StopOccupationAreaThread ends
// its work.
auto& OccupationAreaThread = *new LatestJobThread<Job, Areas>("occupation", BuildAreas);
CardMesh<OccupationGpuVertex> Shown;
ByPlayer<AreasOfTerritory> ShownTerritories;
int64_t CollectedTick = -1;

// Triangles and places change together, or the view tests would speak of other areas than those
// drawn.
void Show(Areas areas) {
    Shown.Fill(std::move(areas.triangles));
    ShownTerritories = std::move(areas.territories);
}

}  // namespace

void StartOccupationAreaThread() {
    OccupationAreaThread.Start();
    AddStopHook(StopOrder::Territory, "occupation areas", StopOccupationAreaThread);
}

void StopOccupationAreaThread() { OccupationAreaThread.Stop(); }

void ResetOccupationAreas() {
    OccupationAreaThread.Forget();
    Show({});
    // The new game may show the same tick number that was collected last, and
    // UpdateOccupationAreas would skip it.
    CollectedTick = -1;
}

std::vector<OccupationSource> CollectOccupationSources(const WorldState& world) {
    return SourceCollector().Collect(world);
}

void UpdateOccupationAreas() {
    // Comes before the tick is compared, so that a finished result still appears while the world
    // stands still.
    if (std::optional<Areas> finished = OccupationAreaThread.Take()) Show(std::move(*finished));
    if (!displayWorld || displayWorld->tick == CollectedTick) return;
    CollectedTick = displayWorld->tick;
    Job job{CollectOccupationSources(*displayWorld), {}};
    for (int player = 0; player < PlayerCount; player++) job.colours[player] = PlayerTable[player].CurrentColor;
    OccupationAreaThread.Submit(std::move(job));
}

bool HasOccupationAreas(int player) { return !ShownTerritories[player].places.empty(); }
const MapCells& GetOccupiedCells(int player) { return ShownTerritories[player].cells; }

// Whether the view shows some of them on this copy of the map.
static bool ShowsAreas(const VisibleArea& view, int player, float shift) {
    return std::ranges::any_of(ShownTerritories[player].places, [&](const AreasOfTerritory::Place& place) {
        return view.Shows(place.left, place.right, place.top, place.bottom, shift);
    });
}

template <class Visit>
static void VisitAllCopies(const MapStruct& map, Visit&& visit) {
    // Three map widths, the map and one to each side: areas over the date line have coordinates
    // below 0 or above 1 and can come into view on a neighbouring copy.
    VisitMapCopies(map, map.MapShiftX - map.FlatMapWidth, map.MapShiftX + 2 * map.FlatMapWidth, visit);
}

bool ShowsOccupationAreas(const MapStruct& map, int player) {
    const VisibleArea view(map);
    bool shown = false;
    VisitAllCopies(map, [&](float shift) { shown = shown || ShowsAreas(view, player, shift); });
    return shown;
}

void DrawOccupationAreas(const MapStruct& map, ALLEGRO_BITMAP* territoryNumbers) {
    static Shader* shader = CreateShader("occupation_area_f", "occupation_area_v");
    static LazyImage* stripes = GetLazyImage("#wrap#1#Images/stripes.png");

    ALLEGRO_BITMAP* texture = GetLazyImageBitmap(stripes);
    SetMapProjectionUniforms(shader, map, map.TerrainView);
    SetShaderTexture("territories", territoryNumbers, MaskTextureUnit0);
    const VisibleArea view(map);
    VisitAllCopies(map, [&](float shift) {
        bool shown = false;
        // One mesh holds the areas of all players, so a copy of the map gets either the whole mesh
        // or nothing.
        for (int player = 0; player < PlayerCount; player++) shown = shown || ShowsAreas(view, player, shift);
        if (!shown) return;
        SetShaderUniform("MapShiftX", shift);
        Shown.Draw(texture);
    });
    UseShader(nullptr);
}
