/*
 * Answers the properties that a script reads by name. Two tables pair a name with the type it
 * gives and a getter: one is about a unit, the other about the game as a whole. A name is turned
 * into an id once, by its row, and the id later leads to the type or the value. The getters of the
 * unit table work on ScriptRuntime.selectionUnit, so a SELECT has to set that first. The functions
 * at the end work out facts about a unit that are shared through builtin_call.h.
 */
#include <algorithm>

#include "core/text/text.h"
#include "rules/units/ground.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "script/builtin_call.h"
#include "script/builtins.h"
#include "script/script_runtime.h"
#include "state/map/map_struct.h"
#include "state/players_hand.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/hosting/unit_stock.h"
#include "units/movement/reach.h"
#include "units/orders/new_orders.h"
#include "units/sieges/siege.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

namespace {

using Result = BuiltinResult;
using Of = const Unit&;

// A city keeps its population per world state, so isHead picks the one being worked on. A unit
// that is no city has 0 here and below, and GetPercent turns that into 0 percent instead of
// dividing by it.
int32_t PeopleOf(Of unit) { return unit.City ? unit.City->Population[GetCurrentWorld()->isHead] : 0; }
int32_t FormerPeopleOf(Of unit) { return unit.City ? unit.City->OriginalPopulation : 0; }

// MakeSet leaves out an item that gives no value, which is how the filter works. With two missiles
// of an available type A and none left of type B, WEAPON gives A and B, while AVAILABLE_WEAPON
// gives A.
Result WeaponNames(Of unit, bool availableOnly) {
    return MakeSet(Gives::Strings, unit.Missiles, [&](const MissileLoadEntry& entry) {
        const bool available = entry.Count > 0 && IsMissileTypeAvailable(*entry.type, unit.Owner);
        return available || !availableOnly ? Result(entry.type->Name) : Result();
    });
}

// The result keeps the map coordinates of the point and drops its height, as the constructor from
// a GlobePoint does.
Result DestinationOf(Of unit) {
    GlobePoint point;
    GetDestination(unit, point);
    return point;
}

Result PointUnderMouse() { return Vec2{TheHand.mapX, TheHand.mapY}; }

// The order of both tables gives the ids, which are stored and sent.
struct UnitProperty {
    const char* name;
    // GetPropertyType reports this without calling the getter, so the two must agree. The result
    // takes its type from the C++ value: a bool or an integer becomes Int, a float becomes Float.
    BuiltinType gives;
    Result (*get)(Of unit);
};
// A row added or moved here also shifts the ids of the global properties, which follow on from
// this table. POSITION is that of the top carrier, so a hosted unit is where its carrier is, but
// ALTITUDE is read from the unit itself. REGION_ID folds every index below -1 into -1.
constexpr UnitProperty UnitProperties[] = {
    {"ID", Gives::Int, [](Of unit) -> Result { return unit.UID; }},
    {"OWNER", Gives::Int, [](Of unit) -> Result { return unit.Owner; }},
    {"TYPE", Gives::String, [](Of unit) -> Result { return unit.Type->Name; }},
    {"PRINCIPAL_TYPE", Gives::String, [](Of unit) -> Result { return GetBaseStateType(*unit.Type)->Name; }},
    {"CLASS", Gives::Int, [](Of unit) -> Result { return unit.Type->UnitClass; }},
    {"NAME", Gives::String, [](Of unit) -> Result { return GetDisplayName(unit); }},
    {"OCCUPATION_RANGE", Gives::Float, [](Of unit) -> Result { return unit.Type->OccupationRadius; }},
    {"SPEED", Gives::Float, [](Of unit) -> Result { return GetSpeedForUnit(*unit.Type, unit); }},
    {"RANGE", Gives::Float, [](Of unit) -> Result { return GetRangeLeft(unit); }},
    {"SAFE_RANGE", Gives::Float, [](Of unit) -> Result { return GetCombatRadius(unit); }},
    {"WEAPON", Gives::Strings, [](Of unit) { return WeaponNames(unit, false); }},
    {"AVAILABLE_WEAPON", Gives::Strings, [](Of unit) { return WeaponNames(unit, true); }},
    {"WEAPON_CONFIG", Gives::String, [](Of unit) -> Result { return GetWeaponConfigName(unit); }},
    {"POSITION", Gives::Coord, [](Of unit) -> Result { return GetTopCarrier(unit).Position; }},
    {"ALTITUDE", Gives::Float, [](Of unit) -> Result { return unit.Position.height; }},
    {"DESTINATION", Gives::Coord, DestinationOf},
    {"VISIBLE", Gives::Ints, [](Of unit) -> Result { return MakePlayerSet(GetSeeingPlayers(unit, false)); }},
    {"GHOSTVISIBLE", Gives::Ints, [](Of unit) -> Result { return MakePlayerSet(GetSeeingPlayers(unit, true)); }},
    {"REGION", Gives::String, [](Of unit) -> Result { return GetRegionName(GetRegion(unit)); }},
    {"REGION_ID", Gives::Int, [](Of unit) -> Result { return std::max(GetRegionIndex(unit), -1); }},
    {"TERRITORY", Gives::Int, [](Of unit) -> Result { return GetTerritoryOwner(unit); }},
    {"LAND_SEGMENT", Gives::Int, [](Of unit) -> Result { return GetConnectionAreaId(unit); }},
    {"POPULATION", Gives::Int, [](Of unit) -> Result { return PeopleOf(unit); }},
    {"ORIGINAL_POPULATION", Gives::Int, [](Of unit) -> Result { return FormerPeopleOf(unit); }},
    {"POPULATION_PERCENT", Gives::Float,
     [](Of unit) -> Result { return GetPercent(PeopleOf(unit), FormerPeopleOf(unit)); }},
    {"HEALTH", Gives::Float, [](Of unit) -> Result { return unit.power; }},
    {"IS_ACTIVE", Gives::Int, [](Of unit) -> Result { return IsOperational(unit); }},
    {"HEALTH_PERCENT", Gives::Float, [](Of unit) -> Result { return GetPercent(unit.power, GetFullPower(unit)); }},
    {"GROUP", Gives::Int, [](Of unit) -> Result { return GetGroupId(unit); }},
    {"HOST", Gives::Unit, [](Of unit) -> Result { return unit.Host; }},
    {"PRINCIPAL_HOST", Gives::Unit, [](Of unit) -> Result { return GetPrincipalHost(unit); }},
    {"HANGAR_SIZE", Gives::Int,
     [](Of unit) -> Result { return unit.Type->CarrySlot < 0 ? 0 : unit.Type->HangarMaxLoad; }},
    {"HANGAR_SPACE_AVAILABLE", Gives::Int, [](Of unit) -> Result { return GetFreeHangarSpace(unit); }},
    {"HANGAR_SPACE_REQUIRED", Gives::Int, [](Of unit) -> Result { return unit.Type->HangarSpaceRequired; }},
    {"OCCUPIED", Gives::Ints, [](Of unit) -> Result { return MakePlayerSet(GetOccupierMask(unit, true)); }},
    {"SIEGED", Gives::Ints, [](Of unit) -> Result { return MakePlayerSet(GetBesiegerMask(unit, true)); }},
};

// The same for what needs no unit. The getters have to cope with a missing map or a script that
// isn't running: POLLUTION then gives 0 and INDEX gives -1.
struct GlobalProperty {
    const char* name;
    BuiltinType gives;
    Result (*get)();
};
constexpr GlobalProperty GlobalProperties[] = {
    {"CURSOR", Gives::Coord, PointUnderMouse},
    {"SELECTED", Gives::Unit, []() -> Result { return static_cast<Unit*>(TheHand.selected); }},
    {"CURRENT_TICK", Gives::Int, []() -> Result { return CurrentWorldTick(); }},
    {"POLLUTION", Gives::Float, []() -> Result { return CurrentMap ? CurrentMap->GlobalPollution * 100 : 0; }},
    {"SELFID", Gives::Int, []() -> Result { return GetScriptPlayer(); }},
    {"SELFNAME", Gives::String, []() -> Result { return PlayerTable[GetScriptPlayer()].DisplayName; }},
    {"SCENARIO_TOTAL_SCORE", Gives::Int, []() -> Result { return CurrentMap ? CurrentMap->ScenarioTotalScore : 0; }},
    {"INDEX", Gives::Int, []() -> Result { return ScriptRuntime.context ? ScriptRuntime.context->LoopIndex : -1; }},
};

// With 36 unit properties, CURSOR has the id FirstBuiltinProperty + 36.
constexpr int64_t FirstGlobalProperty = FirstBuiltinProperty + std::size(UnitProperties);

// Goes through the rows in order, without regard to letter case. The 0 for no match can't be
// mistaken for an id, since these start at FirstBuiltinProperty.
int64_t FindProperty(const auto& table, int64_t firstId, std::string_view name) {
    for (size_t i = 0; i < std::size(table); i++)
        if (EqualNoCase(table[i].name, name)) return firstId + int64_t(i);
    return 0;
}

}  // namespace

// The ids of functions start lower but run into the same numbers, so an id has a meaning only
// together with the knowledge of whether it is a property or a function.
bool IsBuiltinProperty(int64_t id) {
    return id >= FirstBuiltinProperty && id < FirstGlobalProperty + std::ssize(GlobalProperties);
}

int64_t FindBuiltinProperty(std::string_view name, bool ofSelection) {
    return ofSelection ? FindProperty(UnitProperties, FirstBuiltinProperty, name)
                       : FindProperty(GlobalProperties, FirstGlobalProperty, name);
}

// Looks straight into the tables, so the id must be one that IsBuiltinProperty accepts. For a set
// the element type isn't told.
ScriptVariableType GetPropertyType(int64_t id) {
    return (id < FirstGlobalProperty ? UnitProperties[id - FirstBuiltinProperty].gives
                                     : GlobalProperties[id - FirstGlobalProperty].gives)
        .type;
}

// The id must be valid here too. Outside a selection there is no unit to ask, and a unit property
// has no value, while the global ones still answer.
ExprValue GetProperty(int64_t id) {
    if (id >= FirstGlobalProperty) return GlobalProperties[id - FirstGlobalProperty].get();
    const Unit* unit = ScriptRuntime.selectionUnit;
    return unit ? UnitProperties[id - FirstBuiltinProperty].get(*unit) : ExprValue();
}

PlayerSet GetSeeingPlayers(const Unit& unit, bool ghost) {
    return PlayersWhere([&](int player) {
        const VisibilityRecord& record = unit.Visibility[player];
        return ghost ? record.ghost : record.vis != 0;
    });
}

// Units that belong together give the same number. The leader of a group comes first; without one,
// the follow orders are traced to their end. If A follows B and B follows C, all three give the
// UID of C. A unit already in the chain ends the search, or two units that follow each other would
// keep it going for ever.
uint32_t GetGroupId(const Unit& unit) {
    if (unit.Group && unit.Group->leader) return unit.Group->leader->UID;
    std::vector<const Unit*> chain{&unit};
    for (const UnitOrder* order; (order = FindOrderOfKind(*chain.back(), otFollow)) && order->target &&
                                 !std::ranges::count(chain, order->target);)
        chain.push_back(order->target);
    return chain.back()->UID;
}

// The outermost host, or null for a unit that has none. For an aircraft in a ship that is itself
// hosted by a base, this is the base.
const Unit* GetPrincipalHost(const Unit& unit) {
    const Unit* host = unit.Host;
    while (host && host->Host) host = host->Host;
    return host;
}

// RangeLeft is used while the unit is operational. Otherwise the answer is the range worked out
// from its type.
float GetRangeLeft(const Unit& unit) {
    return IsOperational(unit) ? unit.RangeLeft : GetRangeForUnit(*unit.Type, unit);
}
// The text belongs to the configuration, so the pointer is good for as long as that Name is left
// alone.
const char* GetWeaponConfigName(const Unit& unit) { return unit.ConfigUsed ? unit.ConfigUsed->Name.c_str() : "none"; }
const char* GetRegionName(const Region* region) { return region ? region->Name.c_str() : "no region"; }
