/*
 * Answers script questions about a unit's present state: who sees or besieges it, its orders and
 * weapons, how far away it is, and what it hosts or could host. Each handler takes a BuiltinCall,
 * picks its arguments by index and returns a BuiltinResult. UnitStateTable and OfSelection bind
 * these handlers to script names. Handlers of the first table meet a missing unit with a neutral
 * answer such as 0, an empty set or otNone. The siege and owner handlers of the second table use
 * unit 0 untested, so a selection has to supply it.
 */
#include <algorithm>
#include <cmath>

#include "rules/explosions/explosion_type.h"
#include "rules/units/hosting.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "script/builtin_call.h"
#include "script/script_runtime.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "units/hosting/unit_stock.h"
#include "units/orders/new_orders.h"
#include "units/sieges/siege.h"
#include "units/unit_queries.h"

// Where a unit is, who sees it and what it carries.

namespace {

using Call = BuiltinCall&;
using Result = BuiltinResult;
using Type = ScriptVariableType;

// Start value for the searches for a minimum, 2 to the power of 31. It also comes out as the
// distance to a set in which nothing has a place.
constexpr float FarAway = 2147483648.0f;

// With players as the second argument, whether one of them is among the others; else the number of those.
Result MaskOrTest(Call call, PlayerSet players) {
    // The raw bits of the set go out as one integer, not a count of players.
    if (!call.Has(1)) return players.bits;
    // The invalid value is ruled out first, so an argument that names no players answers false
    // instead of being matched bit by bit.
    return call.Players(1) != BuiltinCall::InvalidPlayers && players & call.Players(1);
}

// Ghost goes straight to GetSeeingPlayers, so both visibility functions share one body.
template <bool Ghost>
Result Visibility(Call call) {
    return MaskOrTest(call, call.Unit(0) ? GetSeeingPlayers(*call.Unit(0), Ghost) : PlayerSet());
}

// The siege query is a template argument, which lets OCCUPIED_BY and SIEGED_BY differ in nothing
// but the mask they ask for.
template <PlayerSet (*Besiegers)(const Unit&, bool)>
Result Siege(Call call) {
    return MaskOrTest(call, call.Unit(0) ? Besiegers(*call.Unit(0), true) : PlayerSet());
}

// The first entry with the name decides. With the third argument set the answer is its count,
// which can be 0; without it the answer is 1 even for an entry that has run empty.
Result HasWeapon(Call call) {
    if (const Unit* unit = call.Unit(0))
        for (const MissileLoadEntry& entry : unit->Missiles)
            if (entry.type->Name == call.Text(1)) return call.Flag(2) ? entry.Count : 1;
    return 0;
}

// The time left of the first effect with the given name, turned into ticks and rounded to the
// nearest whole one.
Result AffectedTicks(Call call) {
    const Unit* unit = call.Unit(0);
    const std::string name = call.Text(1);
    if (!unit) return 0;
    // Guards the list while it is walked and is released on either return below. The arguments are
    // read before it, so the lock is held for the search alone.
    std::lock_guard hold(unit->AffectedByExplosion.lock);
    for (const LastingExplosionEffect& effect : unit->AffectedByExplosion.list)
        if (effect.type && effect.type->name == name) return std::lround(effect.value / TickTime);
    return 0;
}

Result HasOrder(Call call) {
    const Unit* unit = call.Unit(0);
    // Without a kind the question is just whether the unit has any order at all.
    if (!unit || !call.Has(1)) return unit && !unit->CurrentOrder.empty();
    const int64_t kind = call.Int(1);
    // The range is checked before the cast, so a number from a script outside the enumeration, or
    // otNone itself, gives false.
    return kind >= 0 && kind < otNone && HasOrderOfKind(*unit, OrderKind(kind), call.Unit(2));
}

// otNone stands both for a unit without orders and for no unit.
Result FirstOrder(Call call) {
    const Unit* unit = call.Unit(0);
    return int(unit && !unit->CurrentOrder.empty() ? unit->CurrentOrder.front().kind : otNone);
}

// ---- Places ----

// To the nearest of a set. Nothing for what has no place.
std::optional<float> DistanceTo(const GlobePoint& point, const ExprValue& target) {
    if (target.type == Type::Coord) return point.DistanceKmToMapCoords(target.point.x, target.point.y);
    // Anything that is neither a point nor a set is tried as a unit.
    if (target.type != Type::Set) {
        const Unit* unit = target.GetUnit();
        return unit ? std::optional(DistanceKmToLocation(*unit, point)) : std::nullopt;
    }
    // Sets within sets are searched too, through the recursion. An element without a place counts
    // as FarAway and loses to any nearer one: 300, nothing and 120 give 120.
    float nearest = FarAway;
    for (const ExprValue& element : target.elements)
        nearest = std::min(nearest, DistanceTo(point, element).value_or(FarAway));
    return nearest;
}

// The elements of a written list keep their own types.
std::optional<float> DistanceTo(const GlobePoint& point, const ExprNode& target) {
    // A list written out in the script is walked node by node, each element evaluated by itself.
    // Everything else, a set without written elements included, is evaluated whole and left to the
    // overload above.
    if (target.value.type != Type::Set || target.arguments.empty()) return DistanceTo(point, target.Evaluate());
    float nearest = FarAway;
    for (const auto& element : target.arguments)
        nearest = std::min(nearest, DistanceTo(point, *element).value_or(FarAway));
    return nearest;
}

// The place to measure from is argument number from, and the target is the one after it, which
// must be there because its node is dereferenced.
Result Distance(Call call, size_t from) {
    const std::optional<float> distance = DistanceTo(call.Position(from), *call.Node(from + 1));
    // No distance becomes an empty result, not 0, which would read as being on the spot.
    return distance ? Result(*distance) : Result();
}

Result Destination(Call call) {
    if (!call.Unit(0)) return Vec2{-1, -1};
    GlobePoint point;
    GetDestination(*call.Unit(0), point);
    return point;
}

// ---- Hosting ----

int32_t HangarCapacity(Call call) {
    // A unit answers with the space still free, a type with its full hangar load. A type without a
    // carry slot has none.
    if (const Unit* unit = call.UnitUnlessName(0)) return GetFreeHangarSpace(*unit);
    return call.Type(0) && call.Type(0)->CarrySlot >= 0 ? call.Type(0)->HangarMaxLoad : 0;
}

// Adds up the list entry by entry, so a type named twice counts twice. Units needing 2 and 2 and a
// named type needing 5 give 9.
Result HangarSpaceRequired(Call call) {
    int32_t sum = 0;
    for (const ExprValue& element : call.List(0)) {
        // A text is read as a type name, never as a unit. What resolves to no type adds nothing to
        // the sum.
        const Unit* unit = element.type == Type::String ? nullptr : element.GetUnit();
        const UnitType* type = unit ? unit->Type : FindUnitTypeByName(element.text.View(), false);
        if (type) sum += type->HangarSpaceRequired;
    }
    return sum;
}

Result NumberThatFit(Call call) {
    const int32_t capacity = HangarCapacity(call);
    UnitType* guest = call.Type(1);
    // The order matters: for a host given as a type, a capacity above zero also proves that
    // Type(0) exists before it is dereferenced. The guest's space must be above zero for the
    // division below, and the guest is judged by its base state.
    const bool fits = capacity > 0 && guest && guest->HangarSpaceRequired > 0 &&
                      CanCarryType(*call.Type(0), *GetBaseStateType(*guest));
    // Whole guests only: a capacity of 10 and a guest of 3 give 3.
    return fits ? capacity / guest->HangarSpaceRequired : 0;
}

// How many guests of a type the rules allow, whatever a unit holds now. Nested counting
// multiplies: if 5 of an entry fit and each can host 2 of the wanted type, that adds 10. The
// recursion needs hosting lists that do not lead back to the same type.
int64_t CountHostable(const UnitType& host, const UnitType& guest, bool nested) {
    int64_t count = 0;
    for (int slot = 0; slot < host.HostingSlotCount; slot++)
        for (const UnitTypeCountNode& entry : host.HostingLists[slot]) {
            const int32_t space = entry.type->HangarSpaceRequired;
            const bool inHangar = slot == host.CarrySlot;
            // Outside the hangar the entry's own count holds. In the hangar each entry is reckoned
            // as if it had the whole load to itself: load 10 and space 2 give 5. An entry without
            // a space counts as one place, but only for what it carries, since the next line
            // leaves it out itself.
            const int64_t places = !inHangar ? entry.count : space > 0 ? host.HangarMaxLoad / space : 1;
            if (entry.type == &guest && (!inHangar || space > 0)) count += places;
            if (nested) count += places * CountHostable(*entry.type, guest, true);
        }
    return count;
}

// Counts the guests on board now, going down into their own guests when nested. Types must match
// exactly, so another state of the same unit is not counted, and entries without a unit are
// skipped.
int32_t CountHostedOfType(const Unit& host, const UnitType* type, bool nested) {
    int32_t count = 0;
    for (const HostedEntry& guest : host.Hosted)
        if (guest.unit) count += (guest.unit->Type == type) + (nested ? CountHostedOfType(*guest.unit, type, true) : 0);
    return count;
}

Result CountLaunched(Call call) {
    const UnitType* type = call.Type(1);
    auto isOfType = [&](const UnitRefNode& node) { return node.unit && node.unit->Type == type; };
    return call.Unit(0) ? std::ranges::count_if(call.Unit(0)->LaunchedHosted, isOfType) : 0;
}

// List is a pointer to the member of Unit that holds the entries, so one body serves blockers,
// hosted and launched units. Entries without a unit, or not operational where that is asked, give
// an empty result.
template <auto List, bool OperationalOnly = false>
Result UnitsOf(Call call) {
    // Still a set of units, so a script gets the same type with or without a unit.
    if (!call.Unit(0)) return ExprValue::OfSet(Type::Unit);
    return MakeSet(Gives::Units, call.Unit(0)->*List, [](const auto& entry) {
        return entry.unit && (!OperationalOnly || IsOperational(*entry.unit)) ? Result(entry.unit) : Result();
    });
}

Result IsWeaponConfigAvailable(Call call) {
    const WeaponConfig* config = call.Type(0) ? FindWeaponConfig(*call.Type(0), call.Text(1)) : nullptr;
    if (!config) return false;
    const int player = call.PlayerNumber(3);
    // The flag asks about the configuration itself. Otherwise its missiles decide: there must be
    // at least one for the player, and all must be available.
    if (call.Flag(2)) return IsAvailableToPlayer(*config, player);
    return !GetMissilesForPlayer(*config, player).empty() && AreAllMissilesAvailable(*config, player);
}

// HangarCapacity and the counting helpers return plain numbers and are wrapped here. NumberThatFit
// calls HangarCapacity as a number too.
constexpr BuiltinFunction UnitStateTable[] = {
    {"VISIBLE_FOR", Gives::Int, 0, Visibility<false>},
    {"GHOSTVISIBLE_FOR", Gives::Int, 0, Visibility<true>},
    {"HAS_WEAPON", Gives::Int, 2, HasWeapon},
    {"AFFECTED_BY", Gives::Int, 2, AffectedTicks},
    {"HAS_ORDER", Gives::Int, 1, HasOrder},
    {"GET_ORDER", Gives::Int, 0, FirstOrder},
    {"DISTANCE", Gives::Float, 2, [](Call call) { return Distance(call, 0); }},
    {"ELEVATION", Gives::Float, 1,
     [](Call call) -> Result { return call.Unit(0) ? call.Unit(0)->Position.height : 0; }},
    {"DESTINATION", Gives::Coord, 1, Destination},
    {"VICINITY", Gives::Coord, 1, [](Call call) -> Result { return call.Position(0); }},
    {"GET_X", Gives::Float, 1, [](Call call) -> Result { return call.Position(0).mapX; }},
    {"GET_Y", Gives::Float, 1, [](Call call) -> Result { return call.Position(0).mapY; }},
    {"UNIT", Gives::Unit, 0, [](Call call) -> Result { return call.Unit(0); }},
    {"CITY", Gives::Unit, 1, [](Call call) -> Result { return FindCityUnitByName(call.Text(0).c_str()); }},
    {"HOST", Gives::Unit, 0, [](Call call) -> Result { return call.Unit(0) ? call.Unit(0)->Host : nullptr; }},
    {"PRINCIPAL_HOST", Gives::Unit, 0,
     [](Call call) -> Result { return call.Unit(0) ? GetPrincipalHost(*call.Unit(0)) : nullptr; }},
    {"GET_KILLED_BY", Gives::Unit, 0,
     [](Call call) -> Result { return call.Unit(0) ? call.Unit(0)->DestroyedByThisUnit : nullptr; }},
    {"GROUP", Gives::Int, 0,
     [](Call call) -> Result { return call.Unit(0) ? int64_t(GetGroupId(*call.Unit(0))) : -1; }},
    {"GET_BLOCKERS", Gives::Units, 1, UnitsOf<&Unit::PotentialBlockers, true>},
    {"OCCUPIED_BY", Gives::Int, 1, Siege<GetOccupierMask>},
    {"SIEGED_BY", Gives::Int, 1, Siege<GetBesiegerMask>},
    {"HANGAR_SIZE", Gives::Int, 1, [](Call call) -> Result { return HangarCapacity(call); }},
    {"HANGAR_SPACE_REQUIRED", Gives::Int, 1, HangarSpaceRequired},
    {"NUM_FIT_IN_HANGAR", Gives::Int, 2, NumberThatFit},
    {"MAX_HOSTED", Gives::Int, 2,
     [](Call call) -> Result {
         // Works from the types alone, unlike HAS_HOSTED below, which looks at the guests a unit
         // really has.
         return call.Type(0) && call.Type(1) ? CountHostable(*call.Type(0), *call.Type(1), call.Flag(2)) : 0;
     }},
    {"HAS_HOSTED", Gives::Int, 2,
     [](Call call) -> Result {
         return call.Unit(0) ? CountHostedOfType(*call.Unit(0), call.Type(1), call.Flag(2)) : 0;
     }},
    {"GET_HOSTED", Gives::Units, 1, UnitsOf<&Unit::Hosted>},
    {"HAS_LAUNCHED_HOSTED", Gives::Int, 2, CountLaunched},
    {"GET_LAUNCHED_HOSTED", Gives::Units, 1, UnitsOf<&Unit::LaunchedHosted>},
    {"GET_WEAPON_CONFIG", Gives::String, 1,
     [](Call call) -> Result { return call.Unit(0) ? GetWeaponConfigName(*call.Unit(0)) : NotFound; }},
    {"WEAPON_CONFIG_AVAILABLE", Gives::Int, 0, IsWeaponConfigAvailable},
};

// ---- Within a selection. Here players that are none count as all ----

template <PlayerSet (*Besiegers)(const Unit&, bool)>
Result SiegeBy(Call call) {
    // Unlike MaskOrTest, this does not single out invalid players, and it has no form that returns
    // the mask.
    return bool(Besiegers(*call.Unit(0), true) & call.Players(1));
}

template <PlayerSet (*Others)(int)>
Result OwnerStandsTo(Call call) {
    const int owner = call.Unit(0)->Owner;
    // The owner must be a real player number before its relations are looked up; any other owner
    // stands in no relation and gives false.
    return owner >= 0 && owner < PlayerCount && Others(owner) & call.Players(1);
}

// DISTANCE, OCCUPIED_BY and SIEGED_BY are in UnitStateTable as well, so the table consulted
// decides which meaning applies. DISTANCE measures from argument 1 when there is a third argument,
// else from argument 0.
constexpr BuiltinFunction OfSelection[] = {
    {"DISTANCE", Gives::Float, 2, [](Call call) { return Distance(call, call.Has(2) ? 1 : 0); }},
    {"OCCUPIED_BY", Gives::Int, 2, SiegeBy<GetOccupierMask>},
    {"SIEGED_BY", Gives::Int, 2, SiegeBy<GetBesiegerMask>},
    {"ENEMY", Gives::Int, 2, OwnerStandsTo<GetEnemyMask>},
    {"ALLY", Gives::Int, 2, OwnerStandsTo<GetAllyMask>},
    {"PERMANENT_ALLY", Gives::Int, 2, OwnerStandsTo<GetPermanentAllyMask>},
};

}  // namespace

constexpr BuiltinFamily UnitStateFunctions = UnitStateTable;
constexpr BuiltinFamily SelectionFunctions = OfSelection;
