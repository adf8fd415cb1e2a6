/*
 * Script functions that answer questions about players, regions, places, missions and
 * technologies, and a few that change them. Handlers read their arguments through BuiltinCall and
 * answer bad input with a fixed value such as -1, "error" or an empty set instead of stopping the
 * script. List results go through MakeSet, whose callback returns an empty Result for an entry to
 * leave out. Changes of region ownership share one path that queues them, and the AI point search
 * runs under a hold and a gate. MapTable ties script names to the handlers.
 */
#include <algorithm>
#include <cmath>
#include <limits>

#include "ai/map/point_choice.h"
#include "ai/map/points.h"
#include "ai/threads.h"
#include "core/text/language.h"
#include "core/text/text.h"
#include "graph/color.h"
#include "graph/lazy_image.h"
#include "players/economy/research_effects.h"
#include "players/economy/statistics.h"
#include "players/land/ownership_jobs.h"
#include "players/land/region_statistics.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/units/ground.h"
#include "rules/units/unit_type.h"
#include "script/builtin_call.h"
#include "script/script_grammar.h"
#include "script/script_runtime.h"
#include "seams/turns.h"
#include "state/gate.h"
#include "state/map/cell.h"
#include "state/map/map_struct.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/placement.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "world/scenario_info.h"

// Players, regions, places on the map, missions and technologies.

namespace {

using Call = BuiltinCall&;
using Result = BuiltinResult;
using Type = ScriptVariableType;

// ---- Players ----

PlayerSet GetFactions(bool withSurrendered) {
    // Surrendered players are added to the active ones on request, so the result holds either the
    // active players alone or both groups.
    return withSurrendered ? GetActivePlayerMask() | PlayersWhere(HasSurrendered) : GetActivePlayerMask();
}

// The range is checked on the full 64-bit number, before anything narrows it, so a huge value
// can't wrap round into a valid index.
Result FactionName(Call call) {
    const int64_t player = call.Int(0);
    return player >= 0 && player < PlayerCount ? PlayerTable[player].DisplayName : "error";
}

// A missing player and a player without a portrait both end in MissingPortrait.
Result PortraitOf(Call call) {
    const LazyImage* portrait = call.Player(0) < 0 ? nullptr : PlayerTable[call.Player(0)].Portrait;
    return portrait ? portrait->name : MissingPortrait;
}

// The two parts are added before rounding: 10.4 and 0.3 give 11, where rounding each part would
// give 10.
Result Score(Call call) {
    const int player = call.Player(0);
    return player < 0 ? -1 : std::lround(PlayerTable[player].Score + PlayerTable[player].ScoreExtra);
}

Result Statistic(Call call) {
    std::string name = call.Text(0);
    // Statistic ids are looked up in upper case, so a script may write the name in any ASCII case.
    UpperCaseAscii(name);
    const int id = GetRegionStatId(name.c_str());
    // RegionStatCount is the answer for a name that isn't a statistic.
    if (id == RegionStatCount) return 0;
    // The statistic decides how the second argument is read: as a region for region statistics, as
    // a player for the others. A region that isn't found gives index -1.
    const int index = !IsRegionStatId(id) ? call.Player(1) : call.Region(1) ? call.Region(1)->Index : -1;
    return GetRegionStatValue(CurrentStatistics(), id, index);
}

// ---- Regions ----

std::vector<Region*> RegionsOf(Call call, size_t i) {
    // Names and numbers may be mixed in one list. Elements of another type and regions that aren't
    // found are dropped; duplicates stay, so they also count in what ChangeOwners returns.
    std::vector<Region*> regions;
    for (const ExprValue& element : call.List(i)) {
        Region* region = element.type == Type::String ? FindRegionByName(element.text.c_str())
                         : element.type == Type::Int  ? GetRegionByIndex(int(element.integer))
                                                      : nullptr;
        if (region) regions.push_back(region);
    }
    return regions;
}

// Returns how many changes were queued, not how many regions really got a new owner. An empty list
// queues nothing and gives 0.
Result ChangeOwners(const std::vector<std::pair<int, int>>& changes, bool alsoOriginal) {
    if (!changes.empty()) QueueRegionOwnerChanges(changes, alsoOriginal);
    return changes.size();
}

// Arguments come in pairs of a player and its regions. With player 1 and one region, then player 2
// and two regions, three changes are queued together and 3 is returned. A pair with a missing
// player is skipped without ending the loop, and a last player without regions is ignored.
template <bool AlsoOriginal>
Result TransferRegions(Call call) {
    std::vector<std::pair<int, int>> changes;
    for (size_t i = 0; call.Has(i + 1); i += 2)
        if (const int player = call.Player(i); player >= 0)
            for (const Region* region : RegionsOf(call, i + 1)) changes.emplace_back(region->Index, player);
    return ChangeOwners(changes, AlsoOriginal);
}

// The regions lose their owner, but the flag is false, so the original owner isn't part of the
// change.
Result DestroyRegions(Call call) {
    std::vector<std::pair<int, int>> changes;
    for (const Region* region : RegionsOf(call, 0)) changes.emplace_back(region->Index, NoOwner);
    return ChangeOwners(changes, false);
}

// By a text of hexadecimal digits or by components; 0 takes the colour away.
Result HighlightRegions(Call call) {
    Color color{0, 0, 0, 0};
    // Only the low eight bits count, so 255 gives 1.0 and 256 wraps to 0. Missing parts are 0,
    // except alpha, which is 255 and so opaque.
    auto component = [&](size_t i, int missing = 0) { return float(uint8_t(call.Int(i, missing))) / 255; };
    // Three or more arguments, or a second one that isn't an integer, mean a colour. A lone
    // integer switches the highlight off when it is 0; otherwise its text is read as hexadecimal
    // digits.
    const bool on = call.Has(2) || !call.Is(1, Type::Int) || call.Flag(1);
    if (call.Has(2))
        color = {component(1), component(2), component(3), component(4, 255)};
    else if (on && !ParseHexColour(call.Text(1).c_str(), color))
        return {};
    for (Region* region : RegionsOf(call, 0)) {
        // When the highlight is taken away, the old colour stays stored and only the Highlighted
        // flag changes.
        if (on) region->HighlightColor = color;
        region->Highlighted = on;
    }
    return {};
}

// Players that are none ask for regions without an owner.
bool IsOwnedBy(const Region& region, PlayerSet players) {
    // An owner outside 0 to PlayerCount - 1 counts as none, and the player set isn't asked about
    // it.
    const bool owned = region.Owner >= 0 && region.Owner < PlayerCount;
    return players == BuiltinCall::InvalidPlayers ? !owned : owned && players.Has(region.Owner);
}

// Without a second argument a neighbour of any owner will do, but one without an owner is still
// left out. An unknown region gives an empty set of strings, so the script gets the same type
// either way.
Result AdjacentRegions(Call call) {
    const Region* region = call.Region(0);
    if (!region) return ExprValue::OfSet(Type::String);
    const PlayerSet players = call.Has(1) ? call.Players(1) : PlayerSet::Everybody;
    return MakeSet(Gives::Strings, region->Links, [&](const RegionLink& link) {
        return IsOwnedBy(*link.Region, players) ? Result(link.Region->Name) : Result();
    });
}

Result FactionRegions(Call call) {
    const PlayerSet players = call.Players(0);
    // The flag picks both the declared set type and what each entry holds; the two choices have to
    // agree.
    const bool numbers = call.Flag(1);
    return MakeSet(numbers ? Gives::Ints : Gives::Strings, CurrentMap->Regions, [&](const auto& region) {
        return !IsOwnedBy(*region, players) ? Result() : numbers ? Result(region->Index) : Result(region->Name);
    });
}

Result RegionCities(Call call) {
    if (!call.Region(0)) return ExprValue::OfSet(Type::Unit);
    // A city has a unit for each half of the world state, so the index has to be that of the
    // current half.
    return MakeSet(Gives::Units, call.Region(0)->Cities,
                   [](const City* city) { return city->CityUnit[CurrentWorldHalf()]; });
}

// ---- Places ----

// Asks about the unit's outermost carrier, or about the point.
template <class OfUnit, class OfPoint>
Result AtLocation(Call call, Result nowhere, const OfUnit& ofUnit, const OfPoint& ofPoint) {
    // The location is resolved once for all callers. The unit stays null when the script gave a
    // point, and that decides which of the two functions is asked; a unit riding in another is
    // judged by where its outermost carrier is.
    GlobePoint point;
    Unit* unit = nullptr;
    if (!call.Location(0, point, unit)) return nowhere;
    return unit ? Result(ofUnit(GetTopCarrier(*unit))) : Result(ofPoint(point.mapX, point.mapY));
}

Result RegionAt(Call call) {
    return AtLocation(
        call, "error", [](const Unit& unit) { return GetRegionName(GetRegion(unit)); },
        [](float x, float y) { return GetRegionName(GetRegionByIndex(GetRegionIndexAt(x, y))); });
}

Result RegionId(Call call) {
    // An integer is taken as a unit here, not as a region number. Anything that is neither unit
    // nor integer is looked up as a region.
    const bool isUnit = call.Is(0, Type::Unit) || call.Is(0, Type::Int);
    const Region* region = !isUnit ? call.Region(0) : call.Unit(0) ? GetRegion(*call.Unit(0)) : nullptr;
    return region ? region->Index : -1;
}

Result LandSegment(Call call) {
    // Clamped because the layer comes straight from the script. It matters for points only; for a
    // unit GetConnectionAreaId gets nothing but the unit.
    const auto layer = int(std::clamp<int64_t>(call.Int(1), 0, MovementLayerCount - 1));
    return AtLocation(call, -1, GetConnectionAreaId,
                      [&](float x, float y) { return GetConnectionAreaAt(x, y, layer); });
}

// The player whose occupying unit stands nearest, or whether any of the players has one there.
Result PointOccupiedBy(Call call) {
    GlobePoint point;
    Unit* located = nullptr;
    // The loop visits every unit in the world, so its cost is put to MayScriptHandle first; a
    // refusal gives 0, as does an unusable location.
    if (!call.Location(0, point, located) || !MayScriptHandle(GetCurrentWorld()->units.size() * BytesOfAStep)) return 0;
    PlayerSet present;
    // Pairs compare by distance first and then by owner. At an equal 3 km, owner 2 wins over owner
    // 4, and a unit without a valid owner, entered as -1, wins over both. The start value leaves
    // -1 when nothing is in range.
    std::pair nearest{std::numeric_limits<float>::max(), -1};
    for (const UnitNode& node : GetCurrentWorld()->units) {
        const Unit& unit = *node.unit;
        const float distance = DistanceKmToLocation(unit, point);
        // The edge of the radius is already outside, so a unit type with radius 0 occupies
        // nothing.
        if (distance >= unit.Type->OccupationRadius) continue;
        const bool owned = unit.Owner >= 0 && unit.Owner < PlayerCount;
        present.Add(unit.Owner);
        nearest = std::min(nearest, {distance, owned ? unit.Owner : -1});
    }
    if (!call.Has(1)) return nearest.second;
    // InvalidPlayers is a marker and not a real set, so it is ruled out before the sets are
    // intersected.
    return call.Players(1) != BuiltinCall::InvalidPlayers && present & call.Players(1);
}

Result VicinityPoints(Call call) {
    constexpr int MostPoints = 30;
    const GlobePoint centre = call.Position(0);
    const auto count = int(std::clamp<int64_t>(call.Int(1, 1), 1, MostPoints));
    const float spacing = CurrentMap->MIN_POSITIONING_DISTANCE;
    // The default spread grows with the square root of the count, since the points fill an area: 1
    // point gives 0.25 spacings and 4 points give 1. The default radius is half a spacing.
    const float radius = call.Float(4, spacing / 2),
                spread = call.Float(5, (std::sqrt(float(count)) * 0.75f - 0.5f) * spacing);
    // The terrain class under the centre is handed to the search along with the region and the
    // player. The cell starts at 0 so that it has a defined value whatever the sampling does.
    int32_t cell = 0;
    CurrentMap->SampleRaster(centre.mapX, centre.mapY, WaterLayer, cell);
    const int region = call.Region(3) ? call.Region(3)->Index : -1;
    // Distances are in kilometres up to here and are divided by the map's width for the search.
    std::vector<Vec2> points = ScatterPlacementPoints(centre, radius / MapWidthKm, spread / MapWidthKm,
                                                      DecodeCellTerrainClass(cell), region, call.Player(2), count);
    // The script gets exactly the number of points it asked for, within the limit: if the search
    // finds 3 of 5, the last two are the centre itself.
    points.resize(count, {centre.mapX, centre.mapY});
    return MakeSet(Gives::Coords, points, std::identity());
}

Result RandomPointsInRegion(Call call) {
    constexpr int MostPoints = 128;
    const Region* region = call.Region(0);
    if (!region) return {};
    const auto count = int(std::clamp<int64_t>(call.Int(1, 1), 1, MostPoints));
    // Held until the function returns, so the points are picked while the gate is in force.
    const AwaitedAIGate gate;
    return MakeSet(Gives::Coords, region->PickPlacementPoints(count, call.Flag(2), int(call.Int(3, -1))),
                   std::identity());
}

// Its enemies, else all who aren't its allies, else all others.
PlayerSet GetLikelyOpponents(int player) {
    // Each candidate set is cut down to active players other than this one, and the first that
    // isn't empty wins. With players 0 to 3 active and 1 allied to 0, player 0 gets 2 and 3 if it
    // has no enemies, but only 2 if 2 is an enemy.
    const PlayerSet others = GetActivePlayerMask() - PlayerSet(player);
    for (PlayerSet players : {GetEnemyMask(player), PlayerSet::Everybody - GetAllyMask(player)})
        if (players & others) return players & others;
    return others;
}

Result FindAIPoint(Call call) {
    const Vec2 nowhere{-1, -1};
    // PlacementAny is accepted although it isn't below AIPointCategoryCount. Other numbers are
    // turned down before the hold and the gate are taken.
    if (call.Int(0) < 0 || (call.Int(0) >= AIPointCategoryCount && call.Int(0) != PlacementAny)) return nowhere;
    // Both last until the return, which still reads the position through a pointer to the found
    // point. The gate is released before the hold, in reverse order.
    const AIHold hold(AIHold::ForReading);
    const AwaitedAIGate gate;
    AIPointQuery query{.player = call.PlayerNumber(5),
                       .category = int(call.Int(0)),
                       .fullCheck = call.Flag(4),
                       .perOwner = call.Flag(2)};
    // An empty set of players is treated like a missing one, and likely opponents are searched
    // instead.
    const PlayerSet players = call.Has(1) && call.Players(1) ? call.Players(1) : GetLikelyOpponents(query.player);
    const auto region = int(call.Int(6, -1));
    // The query's default reach serves as "unlimited" and must be saved before a search overwrites
    // it. The minimum is taken in 64 bits, so a huge limit becomes the unlimited reach instead of
    // wrapping.
    const int32_t unlimited = query.maxReach, limit = int32_t(std::min<int64_t>(call.Int(3), unlimited));

    auto search = [&](int32_t reach) {
        query.maxReach = reach;
        return region < 0 ? CollectAIPoints(query, players) : CollectAIPointsInRegion(query, region, query.perOwner);
    };
    // A positive limit is tried first, but it is only a preference: if nothing lies within it, the
    // search runs again without one. That second search also resets maxReach, so the fallback
    // below runs unlimited too.
    const AIPoint* point = limit > 0 ? search(limit) : nullptr;
    if (!point) point = search(unlimited);
    // A script that named a region gets no point from elsewhere.
    if (!point && region < 0) point = CollectAIPointsWithFallback(query, players);
    return point ? Result(point->Position()) : nowhere;
}

// ---- Missions, technologies and stocks ----

template <int32_t ScenarioMission::*Field>
Result OfMission(Call call) {
    // A map without scenario information and an unknown mission both give -1.
    const ScenarioMission* mission =
        CurrentMap->ScenarioInfo ? CurrentMap->ScenarioInfo->FindMission(call.Text(0).c_str()) : nullptr;
    return mission ? mission->*Field : -1;
}

Technology* TechnologyOf(Call call, size_t i) { return FindTechnologyByName(call.Text(i), false); }

// With all before it. A group with a banned part never counts as researched, so none is granted twice.
void Grant(Technology& technology, int player) {
    // Each pass completes one technology that isn't in the list yet, or gives up. A repeat means
    // that completing it didn't make it count as researched, so going on would loop for ever. What
    // was granted before giving up stays granted.
    std::vector<const Technology*> granted;
    while (!IsTechnologyResearched(technology, player)) {
        Technology* next = FindNextPrerequisite(technology, player);
        if (!next || std::ranges::count(granted, next)) return;
        granted.push_back(next);
        CompleteResearch(*next, player, false, false);
    }
}

Result GrantTechnologies(Call call) {
    const int player = call.Player(0);
    const std::vector<ExprValue> names = call.List(1);
    // Held across the whole list, so script events are deferred until the last technology has been
    // handled.
    const auto deferring = DeferScriptEvents();
    for (const ExprValue& name : names)
        if (Technology* technology = FindTechnologyByName(name.text.View(), false); technology && player >= 0)
            Grant(*technology, player);
    return 0;
}

Result FactionTechnologies(Call call) {
    const int player = call.Player(0);
    return MakeSet(Gives::Strings, Technologies.all, [&](const Technology* technology) {
        const bool counts =
            (call.Flag(1) || technology->points > 0) && (player < 0 || IsTechnologyResearched(*technology, player));
        return counts ? Result(technology->name) : Result();
    });
}

// The member pointer picks the list, so types, prerequisites and successors share this body. An
// unknown technology gives an empty set of strings.
template <TechnologyLinkList Technology::*Links>
Result LinkedTechnologies(Call call) {
    const Technology* technology = TechnologyOf(call, 0);
    if (!technology) return ExprValue::OfSet(Type::String);
    return MakeSet(Gives::Strings, technology->*Links,
                   [](const TechnologyLink& link) { return link.technology->name; });
}

// A reference into the current world, not a copy. It is indexed without a check, so it relies on
// PlayerNumber giving a valid index.
const PlayerWorldState& StockOf(Call call, size_t i) { return GetCurrentWorld()->players[call.PlayerNumber(i)]; }

Result CountAvailable(Call call) {
    const UnitType* type = FindUnitTypeByName(call.Text(0), false);
    const PlayerWorldState& stock = StockOf(call, 1);
    // A type with a companion missile is counted in the missile stock under that missile, and a
    // missing entry there means 0. Everything else is summed from the unit stock.
    if (!type || !type->CompanionMissile) return SumUnitTypeCount(stock.AvailableUnits, type);
    auto entry = std::ranges::find(stock.AvailableMissiles, type->CompanionMissile, &MissileLoadEntry::type);
    return entry == stock.AvailableMissiles.end() ? 0 : entry->Count;
}

// Works for both stock lists because the entries of each have a type with a Name.
template <auto List>
Result AvailableNames(Call call) {
    return MakeSet(Gives::Strings, StockOf(call, 0).*List, [](const auto& entry) { return entry.type->Name; });
}

// PlayerCount, one past the last player, stands for "nobody" in two entries: FACTION_ID gives it
// for an empty text and TERRITORY for a location that can't be resolved.
constexpr BuiltinFunction MapTable[] = {
    {"FACTION_ID", Gives::Int, 1,
     [](Call call) -> Result { return call.Text(0).empty() ? PlayerCount : GetPlayerIndexById(call.Text(0), false); }},
    {"FACTION_NAME", Gives::String, 1, FactionName},
    {"PORTRAIT", Gives::String, 1, PortraitOf},
    {"FACTION_ACTIVE", Gives::Int, 1, [](Call call) -> Result { return GetFactions(call.Has(1)).Has(call.Player(0)); }},
    {"SURRENDERED", Gives::Int, 1,
     [](Call call) -> Result { return call.Player(0) >= 0 && HasSurrendered(call.Player(0)); }},
    {"GET_FACTIONS", Gives::Ints, 0, [](Call call) -> Result { return MakePlayerSet(GetFactions(call.Has(1))); }},
    {"FACTION_SCORE", Gives::Int, 1, Score},
    {"STAT", Gives::Int, 0, Statistic},
    {"UI_STRING", Gives::String, 1, [](Call call) -> Result { return GetUIString(int(call.Int(0))); }},

    {"REGION", Gives::String, 1, RegionAt},
    {"REGION_ID", Gives::Int, 1, RegionId},
    {"REGION_NAME", Gives::String, 1, [](Call call) -> Result { return GetRegionName(call.Region(0)); }},
    {"REGION_OWNER", Gives::Int, 1, [](Call call) -> Result { return call.Region(0) ? call.Region(0)->Owner : -1; }},
    {"REGION_ORIGINAL_OWNER", Gives::Int, 1,
     [](Call call) -> Result { return call.Region(0) ? call.Region(0)->OriginalOwner : -1; }},
    {"ADJACENT_REGIONS", Gives::Strings, 1, AdjacentRegions},
    {"FACTION_REGIONS", {Type::Set, Type::String, BuiltinType::NamesOrNumbers}, 1, FactionRegions},
    {"REGION_CITIES", Gives::Units, 1, RegionCities},
    {"TRANSFER_REGION", Gives::Int, 0, TransferRegions<false>},
    {"ASSIGN_REGION", Gives::Int, 0, TransferRegions<true>},
    {"DESTROY_REGION", Gives::Int, 0, DestroyRegions},
    {"HIGHLIGHT_REGION", Gives::Int, 2, HighlightRegions},

    {"TERRITORY", Gives::Int, 1,
     [](Call call) { return AtLocation(call, PlayerCount, GetTerritoryOwner, GetTerritoryOwnerAt); }},
    {"LAND_SEGMENT", Gives::Int, 1, LandSegment},
    {"POINT_OCCUPIED_BY", Gives::Int, 1, PointOccupiedBy},
    {"GET_VICINITY_POINTS", Gives::Coords, 1, VicinityPoints},
    {"GET_RANDOM_POINTS_IN_REGION", Gives::Coords, 1, RandomPointsInRegion},
    {"AI_POINT", Gives::Coord, 1, FindAIPoint},

    {"MISSION_STATE", Gives::Int, 1, OfMission<&ScenarioMission::Status>},
    {"MISSION_COMPLETION", Gives::Int, 1, OfMission<&ScenarioMission::CurrentCompletion>},
    {"GRANT_TECH", Gives::Int, 0, GrantTechnologies},
    {"TECH_AVAILABLE", Gives::Int, 2,
     [](Call call) -> Result {
         // The order of the tests matters: the technology is dereferenced only after the lookup
         // has found it, and the player is known to be valid by then.
         return call.Player(0) >= 0 && TechnologyOf(call, 1) &&
                IsTechnologyResearched(*TechnologyOf(call, 1), call.Player(0));
     }},
    {"GET_FACTION_TECHS", Gives::Strings, 1, FactionTechnologies},
    {"TECH_NAME", Gives::String, 1,
     [](Call call) -> Result { return TechnologyOf(call, 0) ? TechnologyOf(call, 0)->localizedName : NotFound; }},
    {"GET_TECH_TYPE", Gives::Strings, 1, LinkedTechnologies<&Technology::types>},
    {"GET_TECH_PARENTS", Gives::Strings, 1, LinkedTechnologies<&Technology::prerequisites>},
    {"GET_TECH_LEADS_TO", Gives::Strings, 1, LinkedTechnologies<&Technology::successors>},
    {"NUM_AVAILABLE", Gives::Int, 1, CountAvailable},
    {"ALL_AVAILABLE_MISSILES", Gives::Strings, 0, AvailableNames<&PlayerWorldState::AvailableMissiles>},
    {"ALL_AVAILABLE_UNITS", Gives::Strings, 0, AvailableNames<&PlayerWorldState::AvailableUnits>},
};

}  // namespace

constexpr BuiltinFamily MapFunctions = MapTable;
