/*
 * Shows which ground units occupy in the territory of others, as striped fills with a band along
 * them. Once a world tick, UpdateOccupationAreas collects sources from the units and leaves them
 * as a job for a worker thread, which turns them into triangles for each territory owner. A later
 * update picks up the result, and drawing uses it until the next one arrives. The worker's fields
 * are shared under its lock; Shown and CollectedTick have no lock, so updating, resetting and
 * drawing belong on one thread.
 */
#include "nav/occupation_areas.h"

#include <array>
#include <cmath>
#include <condition_variable>
#include <map>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>

#include <allegro5/allegro_primitives.h>

#include "core/stop_hooks.h"
#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/lazy_image.h"
#include "graph/shader.h"
#include "nav/border_drawing.h"
#include "players/player.h"
#include "players/relations.h"
#include "rules/unit_type.h"
#include "session/world_state.h"
#include "units/unit.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "world/map_struct.h"

namespace {

// ---- Who takes part ----

bool IsPlayer(int player) { return player >= 0 && player < PlayerCount; }

// The radius has to be above 25; exactly 25 is not enough. The owner is checked because it later
// serves as an index into the job's colours.
bool ClaimsGround(const Unit& unit) {
    constexpr float leastRadius = 25;
    return unit.Type && unit.Type->OccupationRadius > leastRadius && IsOperational(unit) && IsPlayer(unit.Owner);
}

// m_units and m_sources run in parallel: the same index means the same unit. Sources refer to one
// another by index, as pointers would break when the vector grows. The result is moved out, so a
// collector is good for one call.
class SourceCollector {
  public:
    std::vector<OccupationSource> Collect(const WorldState& world) {
        for (const UnitNode& node : world.units) AddWithEnemies(*node.unit);
        // The size is read anew each time round, so allies added by this loop have their own
        // allies looked up too. It ends because a unit is added just once.
        for (size_t i = 0; i < m_units.size(); i++) AddAllies(i);  // who may bring their own
        return std::move(m_sources);
    }

  private:
    // With a local player, a unit he neither sees nor remembers as a ghost is left out, and a
    // ghost stands where he last knew it. Without one, real positions are used.
    void AddWithEnemies(const Unit& unit) {
        const VisibilityRecord* known = LocalPlayer >= 0 ? &unit.Visibility[LocalPlayer] : nullptr;
        if (!ClaimsGround(unit) || (known && !known->ghost && !known->vis)) return;
        const int territory = GetTerritoryOwner(unit);
        if (!IsPlayer(territory)) return;
        const GlobePoint& place = known && !known->vis ? known->pos : unit.Position;
        // A unit in hostile territory is a source in any case. One in its own or an ally's
        // territory becomes a source here only if it has enemies among its blockers.
        if (!AreFriends(territory, unit.Owner)) EnsureOccupationSource(unit, place, territory);
        for (const Unit* enemy : BlockersOf(unit, territory, false)) {
            int own = EnsureOccupationSource(unit, place, territory);
            int other = EnsureOccupationSource(*enemy, enemy->Position, territory);
            // Indexed after both sources exist, since adding the second may move the vector's
            // contents.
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

    // The first call for a unit settles its place; later ones return the same index and ignore the
    // place they are given.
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
    std::array<Color, MaxPlayers> colours;
};

// In map coordinates, in one piece across the date line. An opacity below 0 asks for stripes.
struct Triangles {
    std::vector<BatchVertex> vertices;
    std::vector<int> indices;

    template <class ColourOf>
    void Add(const OccupationMesh& mesh, float nearX, ColourOf&& colourOf) {
        for (int32_t index : mesh.indices) indices.push_back(int(vertices.size()) + index);
        for (const OccupationVertex& vertex : mesh.vertices) {
            const GlobePoint place(vertex.position);
            // Shifts the vertex by whole map widths until it is at most half a width from nearX:
            // with nearX 0.95, a vertex at 0.05 has a difference of -0.9, which rounds to -1, and
            // goes to 1.05.
            vertices.push_back({place.mapX - std::round(place.mapX - nearX), place.mapY, 0, 0, 0, colourOf(vertex)});
        }
    }
};
using TrianglesByTerritory = std::array<Triangles, MaxPlayers>;

TrianglesByTerritory BuildTriangles(const Job& job) {
    const std::vector<OccupationGroup> groups = BuildOccupationAreas(job.sources);
    TrianglesByTerritory triangles;
    for (const OccupationGroup& group : groups) {
        const OccupationSource& source = job.sources[group.firstSource];
        const Color& own = job.colours[source.owner];
        // Dark colours keep more of their strength than bright ones: the factor is 0.925 for
        // black, about 0.8 for pure red and 0.5 for white.
        Color fill = ScaledColor(own, (1 - (0.299f * own.r + 0.587f * own.g + 0.114f * own.b)) * 0.425f + 0.5f);
        fill.a = -1;
        triangles[source.territoryOwner].Add(group.fill, source.mapX, [&](const OccupationVertex&) { return fill; });
    }
    // A second pass rather than part of the first: a territory is drawn in one call, where later
    // triangles cover earlier ones.
    for (const OccupationGroup& group : groups) {  // above all fills
        const OccupationSource& source = job.sources[group.firstSource];
        triangles[source.territoryOwner].Add(group.band, source.mapX, [&](const OccupationVertex& vertex) {
            return ScaledColor(job.colours[source.owner], vertex.front ? 0.75f : 0);
        });
    }
    return triangles;
}

// ---- The thread ----

struct Worker {
    std::mutex lock;
    std::condition_variable changed;
    std::optional<Job> waiting;  // only the latest
    std::optional<TrianglesByTerritory> finished;
    int game = 0;  // what was begun for an earlier one is dropped
    bool stopping = false;
    std::thread thread;
};
Worker& TheWorker = *new Worker;  // the thread may outlive static objects when the program ends in a hurry

void OccupationAreaThread() {
    std::unique_lock guard(TheWorker.lock);
    for (;;) {
        // The condition also covers a job or a stop that came before the wait began, so a missed
        // notification does no harm.
        TheWorker.changed.wait(guard, [] { return TheWorker.stopping || TheWorker.waiting; });
        if (TheWorker.stopping) return;
        const Job job = *std::exchange(TheWorker.waiting, std::nullopt);
        // Read under the same lock as the job, so the two belong together. If ResetOccupationAreas
        // raises the number during the build, the result is thrown away below.
        const int game = TheWorker.game;
        // Building without the lock lets the drawing thread leave new jobs and take results
        // meanwhile.
        guard.unlock();
        TrianglesByTerritory triangles = BuildTriangles(job);
        guard.lock();
        if (game == TheWorker.game) TheWorker.finished = std::move(triangles);
    }
}

TrianglesByTerritory Shown;
int64_t CollectedTick = -1;

}  // namespace

void StartOccupationAreaThread() {
    std::lock_guard guard(TheWorker.lock);
    if (TheWorker.thread.joinable()) return;
    TheWorker.stopping = false;
    TheWorker.thread = std::thread(OccupationAreaThread);
    AddStopHook(StopOrder::Territory, "occupation areas", StopOccupationAreaThread);
}

// The thread is moved out under the lock but joined after it is released, because the worker needs
// that lock to see `stopping`. If it was never started, the empty thread object is neither
// detached nor joined. The move also lets StartOccupationAreaThread start a new one later.
void StopOccupationAreaThread() {
    std::thread thread;
    {
        std::lock_guard guard(TheWorker.lock);
        TheWorker.stopping = true;
        thread = std::move(TheWorker.thread);
    }
    TheWorker.changed.notify_all();
    // A thread can't join itself, so if the stop comes from the worker it is let go instead.
    if (thread.get_id() == std::this_thread::get_id())
        thread.detach();
    else if (thread.joinable())
        thread.join();
}

void ResetOccupationAreas() {
    std::lock_guard guard(TheWorker.lock);
    TheWorker.game++;
    TheWorker.waiting.reset();
    TheWorker.finished.reset();
    Shown = {};
    // Lets the next update collect again even if the new world is at the same tick as the old one.
    CollectedTick = -1;
}

std::vector<OccupationSource> CollectOccupationSources(const WorldState& world) {
    return SourceCollector().Collect(world);
}

// The units are read before the lock is taken, so the worker is not held up. The job carries
// copies of sources and colours, and the worker never touches the world.
void UpdateOccupationAreas() {
    std::optional<Job> job;
    if (displayWorld && displayWorld->tick != CollectedTick) {
        CollectedTick = displayWorld->tick;
        job = Job{CollectOccupationSources(*displayWorld), {}};
        for (int player = 0; player < PlayerCount; player++) job->colours[player] = PlayerTable[player].CurrentColor;
    }
    std::lock_guard guard(TheWorker.lock);
    if (TheWorker.finished) Shown = *std::exchange(TheWorker.finished, std::nullopt);
    if (!job) return;
    // Replaces a job that the worker hasn't begun, so a slow build skips ticks instead of falling
    // behind.
    TheWorker.waiting = std::move(job);
    TheWorker.changed.notify_all();
}

bool HasOccupationAreas(int player) { return !Shown[player].indices.empty(); }

void DrawOccupationAreas(const MapStruct& map, int player) {
    static Shader* shader = CreateShader("occupation_area_f", "occupation_area_v");
    static LazyImage* stripes = GetLazyImage("#wrap#1#Images/stripes.png");
    const Triangles& triangles = Shown[player];
    ALLEGRO_BITMAP* texture = GetLazyImageBitmap(stripes);
    SetMapProjectionUniforms(shader, map, map.IsTerrainView());
    // Triangles kept in one piece across the date line can reach past the map's edge, so the flat
    // map draws them again one width to either side. On a globe one pass is enough.
    const float shifts[] = {0, map.FlatMapWidth, -map.FlatMapWidth};
    for (float shift : std::span(shifts, map.IsGlobeView() ? 1 : 3)) {
        SetShaderUniform("MapShiftX", shift);
        al_draw_indexed_prim(triangles.vertices.data(), nullptr, texture, triangles.indices.data(),
                             int(triangles.indices.size()), ALLEGRO_PRIM_TRIANGLE_LIST);
    }
    UseShader(nullptr);
}
