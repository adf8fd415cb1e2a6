#include <algorithm>

#include "core/text/language.h"
#include "net/senders.h"
#include "rules/units/unit_type.h"
#include "script/builtin_call.h"
#include "script/operand_selection.h"
#include "script/script_runtime.h"
#include "script/statement_actions.h"
#include "state/count_limits.h"
#include "state/player.h"
#include "state/units/unit_group.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/damage/unit_damage.h"
#include "units/hosting/hosting.h"
#include "units/hosting/supply.h"
#include "units/movement/formation.h"
#include "units/orders/new_orders.h"
#include "units/selection_group.h"
#include "units/tick/reactions.h"
#include "units/unit_group.h"
#include "units/unit_life.h"
#include "units/unit_placing.h"
#include "units/unit_queries.h"
#include "units/unit_removal.h"

// What makes, ends and changes units.

namespace {

using Call = BuiltinCall&;
using Result = BuiltinResult;
using Type = ScriptVariableType;

constexpr int NoSuchUnit = -1;

// ---- New units ----

// From the third argument on: names, or a configuration and a name, or a name.
struct Outfit {
    WeaponConfig* config = nullptr;
    std::vector<ExprValue> names;

    Outfit(Call call, UnitType& type) {
        if (!call.Is(2, Type::Set)) config = FindWeaponConfig(type, call.Text(2));
        names = call.List(config ? 3 : 2);
    }
};

Unit& MakeUnit(UnitType& type, int owner, Vec2 place, Unit* leader, const Outfit& outfit, size_t position) {
    Unit& unit = *NewUnit(&type, owner, nullptr, {.config = leader ? nullptr : outfit.config});
    if (position < outfit.names.size()) unit.OwnName = outfit.names[position].GetString();
    PrepareUnitWithoutReserve(unit, leader, place.x, place.y);
    return unit;
}

Result CreateUnits(Call call, const std::vector<UnitType*>& types, Unit* host) {
    if (!call.Has(1) || types.empty() || GetCurrentWorld()->units.size() + types.size() > MostUnits) return 0;
    // Beside a unit that isn't there is nowhere.
    if ((call.Is(1, Type::Unit) || call.Is(1, Type::Int)) && !call.Unit(1)) return 0;
    const int owner = host ? host->Owner : GetScriptPlayer();
    const GlobePoint point = call.Position(1);
    const Vec2 place{point.mapX, point.mapY};
    const Outfit outfit(call, *types[0]);
    const auto deferring = DeferScriptEvents();
    Unit& leader = MakeUnit(*types[0], owner, place, nullptr, outfit, 0);
    if (host) {
        RequestCreate(leader, host, false);
        return leader.UID;
    }
    std::vector<Unit*> members;
    for (size_t i = 1; i < types.size(); i++)
        members.insert(members.begin(), &MakeUnit(*types[i], owner, place, &leader, outfit, i));
    if (!members.empty()) FormUnitGroup(nullptr, leader, members, true);
    RequestCreateGroup(leader, members);
    if (!members.empty()) RebuildUnitGroups(owner);
    return leader.UID;
}

// Missiles and cities have types too, but aren't made this way.
std::vector<UnitType*> TypesNamed(const std::vector<ExprValue>& names) {
    std::vector<UnitType*> types;
    for (const ExprValue& name : names)
        if (UnitType* type = FindUnitTypeByName(name.text.View(), false);
            type && !type->CompanionMissile && type != CityUnitType)
            types.push_back(type);
    return types;
}

Result CreateUnit(Call call) {
    const std::vector<UnitType*> types = TypesNamed({call.Value(0)});
    Unit* host = call.Is(1, Type::Unit) || call.Is(1, Type::Int) ? call.Unit(1) : nullptr;
    const bool aboard = host && !types.empty() && CanHostUnitType(*host, *types[0], false, true);
    return CreateUnits(call, types, aboard ? host : nullptr);
}

// ---- Changes ----

bool IsLivingUnit(const Unit& unit) { return !unit.City && IsAlive(unit); }

Result Kill(Call call) {
    int killed = 0;
    for (Unit* unit : GetUnitsOf(call.Value(0))) {
        if (!IsLivingUnit(*unit)) continue;
        Explode(*unit, false, {}, nullptr);
        killed++;
    }
    return killed;
}

Result TransferUnits(Call call) {
    const int player = call.Player(0);
    if (player < 0 || !PlayerTable[player].Active) return 0;
    int transferred = 0;
    for (Unit* unit : GetUnitsOf(call.Value(1))) {
        if (unit->Owner == player || !IsLivingUnit(*unit)) continue;
        ChangeOwner(*unit, player, nullptr);
        transferred++;
    }
    return transferred;
}

Result SetName(Call call) {
    Unit* unit = call.Unit(0);
    if (!unit) return 0;
    unit->OwnName = TranslateKeyedText(call.Text(1).c_str());
    Tell(NameUnit{unit, unit->OwnName.c_str()});
    return 1;
}

Result SetConfig(Call call) {
    if (!call.Has(1)) return 0;
    Unit* unit = call.Unit(0);
    if (!unit) return NoSuchUnit;
    WeaponConfig* config = FindWeaponConfig(*unit->Type, call.Text(1));
    if (!config) return 0;
    SetWeaponConfig(*unit, config, true, false);
    RequestUnitWeaponConfig(*unit, nullptr, config);
    if (call.Flag(2)) {
        RefillWeapons(*unit, true);
        RequestRefill(*unit, true, true);
    }
    return 1;
}

Result SetHostedConfig(Call call) {
    if (!call.Has(2)) return 0;
    Unit* unit = call.Unit(0);
    if (!unit) return NoSuchUnit;
    UnitType* type = call.Type(1);
    WeaponConfig* config = type ? FindWeaponConfig(*type, call.Text(2)) : nullptr;
    if (!config) return 0;
    SetHostedTypeWeaponConfig(*unit, type, config);
    RequestUnitWeaponConfig(*unit, type, config);
    return 1;
}

// ---- Groups ----

Unit* LeaderOf(const Unit& unit) { return unit.Group ? unit.Group->leader : nullptr; }

Result GroupLeader(Call call) {
    const std::vector<Unit*> units = GetUnitsOf(call.Value(0));
    return !units.empty() && LeaderOf(*units[0]) ? Result(LeaderOf(*units[0])) : Result(0);
}

Result MakeGroup(Call call) {
    std::vector<Unit*> units = GetUnitsOf(call.Value(0));
    if (units.empty()) return 0;
    std::erase_if(units, [](const Unit* unit) { return !IsOperational(*unit); });
    if (units.empty()) return ExprValue::OfUnitId(0);
    Unit* leader = LeaderOf(*units[0]);
    auto belongs = [&](const Unit* unit) {
        return LeaderOf(*unit) == leader && (unit == leader || HasOrderOfKind(*unit, otFollow, leader));
    };
    if (leader && std::ranges::all_of(units, belongs)) return leader;

    const auto deferring = DeferScriptEvents();
    leader = units[0];
    if (RemoveOrdersOfKind(*leader, otFollow)) RequestUnitOrder(*leader, leader->CurrentOrder, false);
    for (Unit* unit : units) {
        if (unit == leader) continue;
        RemoveOrdersOfKind(*unit, otFollow);
        GiveScriptOrders(*unit, {InitUnitOrder(otFollow, leader->Position, leader)});
    }
    return leader;
}

Result SelectionGroupMembers(Call call) {
    const int64_t player = call.Int(1, LocalPlayer);
    const SelectionGroup* group =
        player >= 0 && player < PlayerCount ? FindSelectionGroup(int(player), int16_t(call.Int(0))) : nullptr;
    if (!group) return ExprValue::OfSet(Type::Unit);
    return MakeSet(Gives::Units, group->members, [](const SelectionGroupMember& member) {
        return ExprValue::OfUnitId(member.unit ? member.unit->UID : member.uid);
    });
}

constexpr BuiltinFunction UnitCommandTable[] = {
    {"CREATE_UNIT", Gives::Int, 0, CreateUnit},
    {"CREATE_GROUP", Gives::Int, 0, [](Call call) { return CreateUnits(call, TypesNamed(call.List(0)), nullptr); }},
    {"KILL", Gives::Int, 0, Kill},
    {"TRANSFER_UNIT", Gives::Int, 0, TransferUnits},
    {"SET_NAME", Gives::Int, 2, SetName},
    {"SET_WEAPON_CONFIG", Gives::Int, 0, SetConfig},
    {"SET_HOSTED_CONFIG", Gives::Int, 0, SetHostedConfig},
    {"GROUP_LEADER", Gives::Unit, 1, GroupLeader},
    {"MAKE_GROUP", Gives::Unit, 1, MakeGroup},
    {"SELECTION_GROUP", Gives::Units, 1, SelectionGroupMembers},
};

}  // namespace

constexpr BuiltinFamily UnitCommandFunctions = UnitCommandTable;
