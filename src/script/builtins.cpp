/*
 * Turns the name of a built-in function into an id, the id into an entry of one of the function
 * families, and runs it. The id is a place in two lists of names, and a table made at the first
 * call leads from there to the entry. GetBuiltinTypes tells the type of a result without making
 * the call. CallBuiltinFunction wraps the arguments in a BuiltinCall, which works them out as the
 * function asks for them and converts them to units, players, regions or points. Functions of a
 * selection need ScriptRuntime.selectionUnit to be set.
 */
#include "script/builtins.h"

#include <algorithm>

#include "core/text/keyword_table.h"
#include "rules/units/unit_type.h"
#include "script/builtin_call.h"
#include "script/script_runtime.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

namespace {

using Type = ScriptVariableType;

// A function's id is its place in these two lists, and is stored and sent.
// clang-format off
constexpr const char* SelectionNames[] = {
    "VISIBLE_FOR", "GHOSTVISIBLE_FOR", "HAS_WEAPON", "HAS_ORDER", "DISTANCE", "ATTACK_RANGE", "CAN_ATTACK",
    "CAN_BE_ATTACKED_BY", "RADAR_RANGE", "NUM_FIT_IN_HANGAR", "MAX_HOSTED", "HAS_HOSTED", "HAS_LAUNCHED_HOSTED",
    "OCCUPIED_BY", "SIEGED_BY", "ENEMY", "ALLY", "PERMANENT_ALLY", "AFFECTED_BY"};
// These ids follow the 19 of a selection, so RAND is FirstBuiltinFunction + 19, and a name put
// into the list above would move all of them. A name that is in both lists, such as DISTANCE, has
// two ids.
constexpr const char* GeneralNames[] = {
    "RAND", "MIN", "MAX", "LERP", "TYPE", "PRINCIPAL_TYPE", "OCCUPATION_RANGE", "SPEED", "RANGE", "SAFE_RANGE",
    "ATTACK_RANGE", "GET_WEAPON", "GET_AVAILABLE_WEAPON", "GET_STORED_WEAPON", "CAN_ATTACK", "WEAPON_RANGE",
    "WEAPON_YIELD", "WEAPON_GENEVA_CATEGORY", "WEAPON_AI_CATEGORY", "RADAR_RANGE", "CLASS", "NAME", "SET_NAME",
    "ID_NAME", "OWNER", "POPULATION", "ORIGINAL_POPULATION", "HEALTH", "IS_ACTIVE", "POPULATION_PERCENT",
    "HEALTH_PERCENT", "VISIBLE_FOR", "GHOSTVISIBLE_FOR", "HAS_WEAPON", "AFFECTED_BY", "HAS_ORDER", "DISTANCE",
    "ELEVATION", "DESTINATION", "VICINITY", "UNIT", "CITY", "GET_BIT", "SET_BIT", "CLEAR_BIT", "GET_MASK",
    "CHECK_MASK", "SET_MASK", "CLEAR_MASK", "FACTION_ID", "FACTION_NAME", "PORTRAIT", "FACTION_ACTIVE", "SURRENDERED",
    "GET_FACTIONS", "OCCUPIED_BY", "SIEGED_BY", "POINT_OCCUPIED_BY", "SIZE_OF", "IS_EMPTY", "CREATE_UNIT",
    "CREATE_GROUP", "AI_POINT", "REGION", "REGION_ID", "REGION_NAME", "REGION_OWNER", "REGION_ORIGINAL_OWNER",
    "TERRITORY", "LAND_SEGMENT", "GROUP", "SECONDS", "MINUTES", "HOURS", "SELECTION_GROUP", "STAT", "FACTION_SCORE",
    "GET_ELEMENT", "GET_FIRST", "GET_LAST", "DELETE_ELEMENT", "DELETE_FIRST", "DELETE_LAST", "SHUFFLE",
    "REMOVE_DUPLICATES", "INTERSECTION", "UNION", "XOR", "GET_ORDER", "HANGAR_SIZE", "HANGAR_SPACE_REQUIRED",
    "NUM_FIT_IN_HANGAR", "MAX_HOSTED", "HAS_HOSTED", "GET_HOSTED", "HAS_LAUNCHED_HOSTED", "GET_LAUNCHED_HOSTED",
    "GET_WEAPON_CONFIG", "SET_WEAPON_CONFIG", "WEAPON_CONFIG_AVAILABLE", "SET_HOSTED_CONFIG", "HOST",
    "PRINCIPAL_HOST", "GRANT_TECH", "TECH_AVAILABLE", "GET_FACTION_TECHS", "TECH_NAME", "GET_TECH_TYPE",
    "GET_TECH_PARENTS", "GET_TECH_LEADS_TO", "NUM_AVAILABLE", "ALL_AVAILABLE_MISSILES", "ALL_AVAILABLE_UNITS",
    "TRANSFER_REGION", "ASSIGN_REGION", "DESTROY_REGION", "HIGHLIGHT_REGION", "TRANSFER_UNIT", "UI_STRING",
    "GET_VICINITY_POINTS", "GET_RANDOM_POINTS_IN_REGION", "GROUP_LEADER", "MAKE_GROUP", "GET_BLOCKERS",
    "MISSION_STATE", "MISSION_COMPLETION", "ADJACENT_REGIONS", "FACTION_REGIONS", "REGION_CITIES", "ALLIES",
    "PERMANENT_ALLIES", "ENEMIES", "GET_ALLIES", "GET_PERMANENT_ALLIES", "GET_ENEMIES", "GET_RELATIONS",
    "GET_ALLIANCE_POLICY", "SET_ALLIANCE_POLICY", "SET_STEPPED_INVASION", "KILL", "GET_X", "GET_Y", "CREATE_OFFER",
    "OFFER_EXISTS", "CREATE_COUNTER_OFFER", "ADD_REQUEST", "ADD_OFFER", "DISABLE_OFFER_TYPE", "ENABLE_OFFER_TYPE",
    "GET_KILLED_BY"};
// clang-format on
constexpr int64_t SelectionCount = std::size(SelectionNames);
// Stops the build when a name is added or dropped, since that can change the meaning of stored
// ids: 19 of a selection and 150 others.
static_assert(SelectionCount + std::size(GeneralNames) == 169);

// The first match wins, so the order of the families matters. Letter case counts here; the names
// come from the lists above and not from a script.
const BuiltinFunction* FindIn(std::initializer_list<BuiltinFamily> families, std::string_view name) {
    for (BuiltinFamily family : families)
        for (const BuiltinFunction& function : family)
            if (function.name == name) return &function;
    return nullptr;
}

// The table is filled once, at the first call, and its order is that of the ids. An entry is null
// if no family has the name, so callers have to test for null even with a valid id.
const BuiltinFunction* GetFunction(int64_t id) {
    static const std::vector<const BuiltinFunction*> functions = [] {
        std::vector<const BuiltinFunction*> all;
        // SelectionFunctions comes first so that its own version of a function wins. Where it has
        // none, the ordinary function serves, with the selected unit as its first argument.
        for (const char* name : SelectionNames)
            all.push_back(FindIn({SelectionFunctions, UnitTypeFunctions, UnitStateFunctions}, name));
        for (const char* name : GeneralNames)
            all.push_back(FindIn({UnitTypeFunctions, UnitStateFunctions, UnitCommandFunctions, MapFunctions,
                                  DiplomacyFunctions, ValueFunctions},
                                 name));
        return all;
    }();
    return IsBuiltinFunction(id) ? functions[id - FirstBuiltinFunction] : nullptr;
}

bool IsPlayer(int64_t player) { return player >= 0 && player < PlayerCount; }

// Text is the id of a player, a point stands for the owner of the territory, a unit for its owner,
// and anything else that has a value is taken as a number.
int PlayerOf(const ExprValue& value) {
    int64_t player = -1;
    if (value.type == Type::String)
        player = GetPlayerIndexById(value.text.View(), false);
    else if (value.type == Type::Coord)
        player = GetTerritoryOwnerAt(value.point.x, value.point.y);
    else if (value.type == Type::Unit)
        player = value.GetUnit() ? value.GetUnit()->Owner : -1;
    else if (value.type != Type::Undefined)
        player = value.GetInt();
    // The range is checked while the number still has 64 bits. Cast first, 4294967296 would turn
    // into player 0.
    return IsPlayer(player) ? int(player) : -1;
}

}  // namespace

bool IsBuiltinFunction(int64_t id) {
    return id >= FirstBuiltinFunction && id < FirstBuiltinFunction + SelectionCount + std::ssize(GeneralNames);
}

// The place in the list becomes the id: within a selection DISTANCE is at 4 and gives
// FirstBuiltinFunction + 4, while a general name gets the 19 of the selection list added.
int64_t FindBuiltinFunction(std::string_view name, bool ofSelection) {
    static const KeywordTable selection(SelectionNames), general(GeneralNames);
    const int position = (ofSelection ? selection : general).Find(name);
    return position < 0 ? -1 : FirstBuiltinFunction + position + (ofSelection ? 0 : SelectionCount);
}

// Most rules look at the first argument, so a call without arguments falls back on what the table
// says.
ExprTypes GetBuiltinTypes(int64_t id, const ExprNode::List& arguments, bool withElement) {
    const BuiltinFunction* function = GetFunction(id);
    if (!function) return {};
    const BuiltinType& gives = function->gives;
    const ExprTypes fixed{gives.type, gives.element};
    if (arguments.empty()) return fixed;
    auto ofFirst = [&](bool element = false) { return arguments[0]->GetTypes(element); };
    switch (gives.rule) {
        // A lone set is chosen from, so a set of Int gives Int. With several arguments the choice
        // is among them, and the type of the first counts: Float and Int give Float.
        case BuiltinType::OfChoice: {
            const ExprTypes first = ofFirst(arguments.size() == 1);
            return {arguments.size() == 1 && first.type == Type::Set ? first.element : first.type};
        }
        case BuiltinType::OfElement:
            return {ofFirst(true).element};
        case BuiltinType::OfFirstSet:
            return withElement ? ExprTypes{gives.type, ofFirst(true).element} : fixed;
        // A point as first argument gives a point; every other type gives Float.
        case BuiltinType::PointOrNumber:
            return {ofFirst().type == Type::Coord ? Type::Coord : Type::Float};
        // The second argument is evaluated here, not just looked at for its type, because its
        // value decides between numbers and the element type of the table. This happens when the
        // element type is asked for.
        case BuiltinType::NamesOrNumbers:
            if (withElement && arguments.size() > 1 && arguments[1]->EvalBool()) return {gives.type, Type::Int};
            return fixed;
        default:
            return fixed;
    }
}

bool ChangesFirstArgument(int64_t id) { return GetFunction(id) && GetFunction(id)->changesFirst; }

ExprValue CallBuiltinFunction(int64_t id, const ExprNode::List& arguments) {
    const BuiltinFunction* function = GetFunction(id);
    const bool ofSelection = id - FirstBuiltinFunction < SelectionCount;
    // Without a running script, or outside SELECT for a function of a selection, the call has no
    // value.
    if (!function || !ScriptRuntime.context || (ofSelection && !ScriptRuntime.selectionUnit)) return {};
    BuiltinCall call(arguments, ofSelection ? ScriptRuntime.selectionUnit : nullptr);
    // Count includes the implied unit, and so must `needs`. DISTANCE with one written argument
    // counts as two within a selection.
    return call.Count() < function->needs ? ExprValue() : function->call(call);
}

// ---- Arguments ----

BuiltinCall::BuiltinCall(const ExprNode::List& nodes, ::Unit* implied)
    : m_nodes(nodes), m_implied(implied), m_values(nodes.size() + (implied != nullptr)) {}

// With an implied unit the written arguments start at 1. For i = 0 the subtraction wraps round to
// the largest size_t, which fails the test and gives null.
const ExprNode* BuiltinCall::Node(size_t i) const {
    const size_t written = i - (m_implied != nullptr);
    return written < m_nodes.size() ? m_nodes[written].get() : nullptr;
}

// Each argument is evaluated at most once and then kept, so one with an effect or a random result
// doesn't run again when a function asks twice. An index in range without a node is the implied
// unit. The list keeps its size after construction, so the references stay good as long as the
// call.
const ExprValue& BuiltinCall::Value(size_t i) {
    static const ExprValue none;
    if (!Has(i)) return none;
    if (!m_values[i]) m_values[i] = Node(i) ? Node(i)->Evaluate() : ExprValue::OfUnit(m_implied);
    return *m_values[i];
}

Unit* BuiltinCall::Unit(size_t i) { return i == 0 && m_implied ? m_implied : Value(i).GetUnit(); }
Unit* BuiltinCall::UnitUnlessName(size_t i) { return Is(i, ScriptVariableType::String) ? nullptr : Unit(i); }

UnitType* BuiltinCall::Type(size_t i) {
    if (Is(i, ScriptVariableType::String)) return FindUnitTypeByName(Value(i).text.View(), false);
    const ::Unit* unit = Unit(i);
    return unit ? unit->Type : nullptr;
}

// `missing` stands in for an argument that isn't there. One that is there but names no player
// gives -1, whatever `missing` is.
int BuiltinCall::Player(size_t i, int missing) { return Has(i) ? PlayerOf(Value(i)) : missing; }
// Takes a number and nothing else: a unit isn't replaced by its owner here, as it is in Player.
int BuiltinCall::PlayerNumber(size_t i) { return IsPlayer(Int(i, -1)) ? int(Int(i)) : GetScriptPlayer(); }

// InvalidPlayers has all bits set and marks an argument that names no player, so that it can be
// told from an empty set.
PlayerSet BuiltinCall::Players(size_t i) {
    if (!Is(i, ScriptVariableType::Set)) return Player(i) < 0 ? InvalidPlayers : PlayerSet(Player(i));
    PlayerSet players;
    for (const ExprValue& element : Value(i).elements) {
        const int player = PlayerOf(element);
        // A point or a unit may well have no owner and doesn't spoil the set, but a text or number
        // that is no player makes the whole set invalid.
        const bool mayHaveNone = element.type == ScriptVariableType::Coord || element.type == ScriptVariableType::Unit;
        if (player < 0 && !mayHaveNone) return InvalidPlayers;
        players.Add(player);
    }
    return players;
}

Region* BuiltinCall::Region(size_t i) {
    const ExprValue& value = Value(i);
    switch (value.type) {
        case ScriptVariableType::Int:
            // Clamped before the cast, so that a huge number ends up at MaxRegions instead of
            // wrapping round to the index of some region.
            return GetRegionByIndex(int(std::clamp<int64_t>(value.integer, -1, MaxRegions)));
        case ScriptVariableType::Coord:
            return GetRegionByIndex(GetRegionIndexAt(value.point.x, value.point.y));
        case ScriptVariableType::Unit:
            // The carrier is asked, since a hosted unit is where its carrier is.
            return Unit(i) ? GetRegion(GetTopCarrier(*Unit(i))) : nullptr;
        default:
            return FindRegionByName(Text(i).c_str());
    }
}

// A number or a unit value that leads to no unit gives the default point. Other values, such as a
// text that names no unit, are converted to coordinates.
GlobePoint BuiltinCall::Position(size_t i) {
    GlobePoint point;
    ::Unit* unit = nullptr;
    if (Location(i, point, unit) || Is(i, ScriptVariableType::Int) || Is(i, ScriptVariableType::Unit)) return point;
    const Vec2 place = Value(i).GetCoord();
    return {place.x, place.y};
}

// `unit` is written in every case and is null for a point, while `point` keeps its old value when
// the result is false.
bool BuiltinCall::Location(size_t i, GlobePoint& point, ::Unit*& unit) {
    const bool isPoint = Is(i, ScriptVariableType::Coord);
    unit = isPoint ? nullptr : Unit(i);
    if (isPoint) point = {Value(i).point.x, Value(i).point.y};
    if (unit) point = GetTopCarrier(*unit).Position;
    return isPoint || unit;
}

// The element type is given at the start, so no players still make a set of Int.
ExprValue MakePlayerSet(PlayerSet players) {
    ExprValue set = ExprValue::OfSet(Type::Int);
    for (int player : players) set.elements.push_back(ExprValue::OfInt(player));
    return set;
}
