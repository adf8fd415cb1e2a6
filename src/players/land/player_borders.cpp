/*
 * Makes the players' borders from a raster of owners and writes them to the map's file. For each
 * player the edges of his cells are traced and smoothed into lines, and the lines are joined into
 * an outline with holes. The raster is then painted again from these outlines, so that it follows
 * the smoothed lines. Positions count one turn of the globe as 1, and lines across the date line
 * or round a pole need their own handling before they can be treated as flat rings.
 */
#include "players/land/player_borders.h"

#include <algorithm>
#include <cmath>

#include "core/files/file.h"
#include "core/files/layers.h"
#include "nav/border_outlines.h"
#include "nav/border_set.h"
#include "nav/owner_raster.h"
#include "nav/plane.h"
#include "state/map/map_struct.h"
#include "state/player.h"

namespace {

// The point is taken on the straight line between the ends and brought back to the sphere, so a
// share of 0.25 is only nearly a quarter of the arc.
GlobePoint OnChord(const ExtendedArc& arc, float share) {
    return GlobePoint(NormalizeVec3(arc.start * (1 - share) + arc.end * share));
}

// The middle half of every arc stays, and a new one leads from there to the next arc's.
CoastList CutCorners(const CoastList& arcs) {
    CoastList cut;
    auto add = [&](const GlobePoint& from, const GlobePoint& to) {
        ExtendedArc& arc = cut.emplace_back().arc;
        arc.SetStartMapCoords(from.mapX, from.mapY);
        arc.SetEndMapCoords(to.mapX, to.mapY);
    };
    size_t firstOfOutline = 0;
    for (size_t i = 0; i < arcs.size(); i++) {
        const ExtendedArc& arc = arcs[i].arc;
        const bool goesOn = i + 1 < arcs.size() && arcs[i + 1].arc.start == arc.end;
        // The last arc of an outline is followed by its first. If arcs 0 to 3 form an outline, arc
        // 3 gets arc 0 as the next, and firstOfOutline moves to 4.
        const ExtendedArc& next = arcs[goesOn ? i + 1 : std::exchange(firstOfOutline, i + 1)].arc;
        // An outline that doesn't close loses its last arc here, as there is no corner to cut
        // after it.
        if (next.start != arc.end) continue;
        add(OnChord(arc, 0.25f), OnChord(arc, 0.75f));
        // Both arcs take their common point from the same calculation, so the exact comparison
        // above finds them joined in the next pass. Each pass doubles a closed outline: 4 arcs
        // become 32 after three.
        add(OnChord(arc, 0.75f), OnChord(next, 0.25f));
    }
    return cut;
}

std::shared_ptr<BorderSet> TraceBorders(int player, const MapRaster& owners, float smooth, float filter) {
    constexpr int cuttingPasses = 3;
    constexpr float finer = 25, innerWidth = 5, fillInset = 1.0f / 8192;
    CoastList arcs = SeparateAndSmoothSegments(CollectOwnerCellEdges(player, owners), {smooth, filter});
    for (int pass = 0; pass < cuttingPasses; pass++) arcs = CutCorners(arcs);
    auto set = std::make_shared<BorderSet>();
    // The second smoothing uses 25 times the given values, on arcs whose corners are already cut,
    // and this one fills the set. Short lines are removed before outlines are generated from what
    // remains.
    SeparateAndSmoothSegments(arcs, {finer * smooth, finer * filter}, set.get());
    ComputeInnerOffsets(*set, innerWidth);
    RemoveShortLines(*set);
    GenerateOutlines(*set, fillInset);
    return set;
}

// A line that goes round the globe encloses the nearer pole.
PlaneRing ToRing(const BorderLine& line) {
    PlaneRing ring;
    for (const BorderPoint& point : line.Points) ring.push_back(ToPlane(point.point));
    const Vec2 first = line.Points.front().point;
    // Ends that lie a whole turn apart show a line round the globe. From (0.1, 0.8) to (1.1, 0.8)
    // the turn is 1 and the pole 1, and the corners (1.1, 0.8), (1.1, 1) and (0.1, 1) close the
    // ring.
    if (const float turn = std::round(line.Points.back().point.x - first.x); turn != 0) {
        const float pole = std::round(first.y);
        for (Vec2 corner : {Vec2{first.x + turn, first.y}, {first.x + turn, pole}, {first.x, pole}})
            ring.push_back(ToPlane(corner));
    }
    return ring;
}

// What the lines of a set enclose together; one that lies inside another is a hole.
TerritoryOutline JoinLines(const BorderSet& set) {
    PlaneArea area;
    for (const BorderLine& line : set.Lines) area.push_back(ToRing(line));
    for (PlaneRing& ring : area) {
        // A ring can lie a whole width away from the one around it. If the outer ring reaches from
        // 0.9 to 1.3 widths and a hole begins at 0.1, the point tested is 1.1, which is inside, so
        // the hole is moved there.
        const PlanePoint beyondDateLine{ring[0].x + PlaneWidth, ring[0].y};
        auto encloses = [&](const PlaneRing& other) { return LocateInRing(beyondDateLine, other) == RingSide::Inside; };
        if (std::ranges::any_of(area, encloses))
            for (PlanePoint& point : ring) point.x += PlaneWidth;
    }
    TerritoryOutline outline;
    for (const PlaneRing& ring : RepairArea(area)) {
        outline.rings.emplace_back(ring.size());
        std::ranges::transform(ring, outline.rings.back().begin(), FromPlane);
    }
    return outline;
}

// The file keeps no points, so its lines get the edges that a game draws.
void WritePlayerBorders(const std::string& name, const std::vector<TerritoryOutline>& territories) {
    BorderSet all = MakeBorderSet(territories);
    FileStruct file;
    CheckNameFromMap(name);
    file.Open(name.c_str(), "wb", true);
    file.Write("BMAR", 4);
    const uint8_t count = MaxMapPlayers;
    file.Write(&count, 1);
    // The file has a set for each of MaxMapPlayers, empty for those without a territory, so that a
    // set's place tells its player.
    for (size_t player = 0; player < count; player++) {
        BorderSet set;
        if (player < all.Lines.size()) set.Lines.push_back(std::move(all.Lines[player]));
        set.Write(file);
    }
    file.Close();
}

}  // namespace

void GeneratePlayerBorders(MapStruct& map, float smooth, float filter, MapRaster& owners) {
    map.PlayerBorderSets = {};
    std::vector<TerritoryOutline> territories;
    for (int player = 0; player < PlayerCount; player++) {
        map.PlayerBorderSets[player] = TraceBorders(player, owners, smooth, filter);
        territories.push_back(JoinLines(*map.PlayerBorderSets[player]));
    }
    // Replaced only after the loop, because every player is traced from the raster as it was
    // passed in. The width stays the same.
    owners = PaintOwnerRasterFromBorders(territories, NoOwner, owners.Width());
    WritePlayerBorders(map.OwnershipName, territories);
}
