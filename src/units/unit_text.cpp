#include <cmath>
#include <utility>

#include "core/failure.h"
#include "core/text/parser.h"
#include "core/text/text_exchange.h"
#include "core/threads/world_slot.h"
#include "effects/trail.h"
#include "rules/explosions/explosion_type.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "rules/weapons/weapon_config.h"
#include "seams/units.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/units/unit_ids.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/contacts/schedule.h"
#include "units/contacts/visibility_records.h"
#include "units/movement/launch_animation.h"
#include "units/orders/forms.h"
#include "units/ranges/rings.h"
#include "units/tick/reactions.h"
#include "units/unit_forms.h"
#include "units/unit_life.h"
#include "units/unit_queries.h"

namespace {

constexpr float SmallestAngle = 0.01f;

// Types stand by name; an unknown one ends the load.
template <class Type, class Find>
void NamedLine(TextExchange& form, std::string_view layout, Type*& type, Find find) {
    std::string name = type ? type->Name : std::string();
    form.Line(layout, name);
    if (!form.Writing()) type = find(name, true);
}

void ExchangePlace(TextExchange& form, GlobePoint& place) {
    form.Line("  Position %  Elevation %\n", place.vector, place.height);
    if (form.Writing()) return;
    const Vec3& vector = place.vector;
    if (!std::isfinite(vector.x + vector.y + vector.z + place.height)) place = GlobePoint();
    place.UpdateMapCoords();
}

void ExchangeAngle(TextExchange& form, std::string_view layout, float& angle) {
    form.Optional(std::abs(angle) > SmallestAngle, layout, angle);
}

void ExchangeIdentity(TextExchange& form, Unit& unit) {
    if (form.Writing() ? unit.MissileType != nullptr : form.Begins("missile")) {
        NamedLine(form, "missile %\n", unit.MissileType, FindMissileTypeByName);
        unit.Type = unit.MissileType->CompanionUnitType;
    } else {
        NamedLine(form, "unit %\n", unit.Type, FindUnitTypeByName);
    }
    form.Line("  UID %\n", unit.UID);
    if (form.Writing()) return;
    RaiseSerialCounterPast(unit.UID);
    form.Optional(false, "OwnName %", unit.OwnName);  // older saves have it here
}

void ExchangeMotion(TextExchange& form, Unit& unit) {
    form.Flag("AISuspended\n", unit.AISuspended);
    if (!form.Writing()) form.Reader().MatchKeyword("AutoengageDisabled");
    ExchangePlace(form, unit.Position);
    form.Line("  HeadingNormal %\n", unit.HeadingNormal);
    form.Line("  TargetHeadingNormal %\n", unit.TargetHeadingNormal);
    ExchangeAngle(form, "  Tilt %\n", unit.Tilt);
    const bool orbits = unit.Type->UnitClass == SatelliteClass;
    form.Optional(orbits, "  SatelliteTraverseProgress %", unit.SatelliteTraverseProgress);
    form.Optional(orbits, "  SatelliteTraverseVector %\n", unit.SatelliteTraverseVector);
    ExchangeAngle(form, "  HeadTurnAngle %\n", unit.DrawState.HeadTurnAngle);
    ExchangeAngle(form, "  TurrelTurnAngle %\n", unit.DrawState.TurrelTurnAngle);
    if (!form.Writing()) form.Optional(false, "  BarrelTurnAngle %\n", unit.DrawState.TurrelTurnAngle);
    form.Line("  power % RangeLeft % State %\n", unit.power, unit.RangeLeft, unit.State);
}

void ExchangeWeapon(TextExchange& form, MissileLoadEntry& entry, bool loaded) {
    MissileType* type = entry.type;
    std::string name = type ? type->Name : std::string();
    int32_t count = entry.Count;
    form.Line("    mt % %", name, count);
    if (!form.Writing()) entry = MissileLoadEntry(FindMissileTypeByName(name, true), count);
    form.Optional(loaded, " extra % % %\n", entry.Launch, entry.Time, entry.AutoEngage);
    if (form.Writing() && !loaded) form.Line("\n");
    form.Optional(loaded && entry.LaunchPoint, "     lp %\n", entry.LaunchPoint);
    bool switched = loaded && entry.Enabled == entry.type->StartsOff;
    form.Flag("    Switched\n", switched);
    if (!form.Writing()) entry.Enabled = entry.type->StartsOff == switched;
}

void ExchangeUnit(TextExchange& form, Unit& unit);

Unit* ReadUnit(TextExchange& form) {
    Unit* unit = NewBareUnit();
    try {
        AttachContactSchedule(*unit);
        ExchangeUnit(form, *unit);
    } catch (...) {
        FreeUnit(unit);
        throw;
    }
    return unit;
}

// By number, with what is asked for in the upper half.
void ExchangeGuestConfig(TextExchange& form, GuestConfig& guests) {
    constexpr int32_t half = 0x10000;
    if (form.Writing()) {
        auto numberOf = [&](const WeaponConfig* config) { return GetWeaponConfigNumber(*guests.type, config); };
        int32_t numbers = numberOf(guests.config) + numberOf(guests.asked) * half;
        form.Line("    ut % %\n", guests.type->Name, numbers);
        return;
    }
    const UnitTypeCountNode numbers = UnitTypeCountNode::Read(form.Reader(), false);
    guests = {numbers.type, GetWeaponConfigByNumber(*numbers.type, numbers.count % half),
              GetWeaponConfigByNumber(*numbers.type, numbers.count / half)};
}

void ExchangeCargo(TextExchange& form, Unit& unit, std::string& config) {
    int64_t unused = 0;
    form.Optional(false, "last_missile_reported %", unused);  // of older saves
    form.Optional(!config.empty(), "  ConfigUsed %\n", config);
    if (form.Optional(true, "  Missiles\n"))
        form.Items(unit.Missiles, "mt", [&](MissileLoadEntry& entry) { ExchangeWeapon(form, entry, true); });
    if (form.Optional(true, "  StoredMissiles\n"))
        form.Items(unit.StoredMissiles, "mt", [&](MissileLoadEntry& entry) { ExchangeWeapon(form, entry, false); });
    if (form.Optional(true, "  HostedConfigs\n"))
        form.Items(unit.HostedConfigs, "ut", [&](GuestConfig& guests) { ExchangeGuestConfig(form, guests); });
    if (form.Optional(true, "  Hosted\n"))
        form.Items(unit.Hosted, "full", [&](HostedEntry& hosted) {
            form.Line("    full ");
            bool preferred = hosted.priority;
            form.Flag("priority ", preferred);
            hosted.priority = preferred;
            if (form.Writing()) {
                ExchangeUnit(form, *hosted.unit);
                return;
            }
            hosted.unit = ReadUnit(form);
            hosted.unit->OnMap = false;
            hosted.unit->Host = &unit;
        });
    if (form.Optional(true, "  LaunchedHosted\n")) ExchangeReferences(form, unit.LaunchedHosted, false);
}

void ExchangeAutoFlag(TextExchange& form, Unit& unit, std::string_view layout, UnitAutoFlag flag) {
    if (form.Optional(unit.AutoFlags & flag, layout)) unit.AutoFlags |= flag;
}

void ExchangeSettings(TextExchange& form, Unit& unit) {
    if (!form.Writing()) {
        form.Reader().MatchKeyword("PatrolEnabled");
        unit.AutoFlags = 0;
    }
    form.Optional(unit.PatrolEnabledBitscale, "  PatrolEnabledBitscale %\n", unit.PatrolEnabledBitscale);
    if (!form.Writing() && form.Reader().MatchKeyword("AutoAttackSatelliteEnabled")) unit.AutoFlags = AllAutoFlags;
    ExchangeAutoFlag(form, unit, "  AutoAttackSatelliteEnabledS\n", AutoAttackSatellites);
    ExchangeAutoFlag(form, unit, "  PatrolFollowCarrier\n", PatrolFollowsCarrier);
    ExchangeAutoFlag(form, unit, "  AutoEngage\n", AutoEngage);
    form.Flag("  DrawSubmergedRangesEnabled\n", unit.DrawSubmergedRangesEnabled);
    for (int32_t plan = 0; plan < 5 || !form.Writing(); plan++) {
        int32_t number = plan;
        const bool there =
            form.Optional(unit.ExcludedFromStrikePlan >> plan & 1, "  ExcludedFromStrikePlan %\n", number);
        if (form.Writing()) continue;
        if (!there) break;
        unit.ExcludedFromStrikePlan |= uint8_t(1u << (number & 31));
    }
    if (form.Writing()) return;
    unit.RequestedPatrolBitscale = unit.PatrolEnabledBitscale;
    unit.RequestedAutoFlags = unit.AutoFlags;
}

void ExchangeHistory(TextExchange& form, Unit& unit) {
    if (form.Optional(true, "  LastAttacked\n")) ExchangeReferences(form, unit.LastAttacked, true);
    form.Optional(unit.AttackedByNukeCutoffTime > CurrentWorldTick(), "  AttackedByNukeCutoffTime %\n",
                  unit.AttackedByNukeCutoffTime);
    uint32_t host = GetUnitUIDOrZero(unit.Host), destroyer = GetUnitUIDOrZero(unit.DestroyedByThisUnit);
    int32_t missile = unit.DestroyedByThisMissileType ? unit.DestroyedByThisMissileType->Id : 0;
    form.Optional(unit.Host, "  Host %\n", host);
    form.Optional(unit.DestroyedByThisUnit, "  DestroyedByThisUnit %\n", destroyer);
    form.Optional(unit.DestroyedByThisMissileType, "  DestroyedByThisMissileType %\n", missile);
    form.Line("  Owner %\n", unit.Owner);
    form.Optional(bool(unit.OwnName), "  OwnName %\n", unit.OwnName);
    form.Line("  _Experience %\n", unit._Experience);
    if (form.Writing()) return;
    unit.HostUID = host;
    unit.DestroyedByUID = destroyer;
    unit.DestroyedByThisMissileType = missile ? FindMissileTypeById(missile) : nullptr;
    if (unit.Owner < 0 || unit.Owner >= PlayerCount) unit.Owner = 0;
}

// A name that the type no longer knows leaves the unit without a configuration.
void ChooseConfig(Unit& unit, const std::string& name) {
    SetWeaponConfig(
        unit,
        name.empty() ? GetPreferredWeaponConfig(*unit.Type, unit.Owner, nullptr) : FindWeaponConfig(*unit.Type, name),
        false, false);
}

void ExchangeOrders(TextExchange& form, Unit& unit) {
    if (form.Optional(true, "  CurrentOrder\n"))
        form.Items(unit.CurrentOrder, "uo", [&](UnitOrder& order) {
            if (form.Writing()) {
                form.Line("    ");
                WriteOrderText(order, form.File());
            } else {
                order = ReadOrderText(form.Reader());
            }
        });
    form.Flag("  Selected\n", unit.Selected);
    if (form.Writing()) {
        if (unit.Route) {
            form.Line("  ");
            unit.Route->WriteText(form.File());
        }
    } else if (form.Begins("Route")) {
        unit.Route = std::make_unique<Route>();
        unit.Route->ReadText(form.Reader());
    }
    if (!form.Optional(!unit.PatrolPoints.empty(), "  PatrolPoints ")) return;
    form.Items(unit.PatrolPoints, "pp", [&](PatrolPoint& point) {
        if (form.Writing())
            WritePatrolPointText(point, form.File());
        else
            point = ReadPatrolPointText(form.Reader());
    });
    form.Line("\n");
}

void ExchangeKnowledge(TextExchange& form, Unit& unit) {
    form.Line("  Visibility\n");
    if (!form.Writing()) {
        unit.KnownTo = SlimPlayerSet::Everybody;
        unit.MayBeMisjudged = true;
    }
    for (int player = 0; player < PlayerCount; player++) {
        if (form.Writing()) {
            form.Line("    ");
            WriteVisibilityRecord(unit.Visibility[player], unit, form.File());
        } else {
            ReadVisibilityRecord(unit.Visibility[player], form.Reader());
        }
    }
    form.Optional(unit.InRangeBitscale, "  InRangeBitscale %\n", unit.InRangeBitscale);
    form.Optional(unit.InRangeBitscaleAllies, "  InRangeBitscaleAllies %\n", unit.InRangeBitscaleAllies);
}

void ExchangeSiege(TextExchange& form, Unit& unit) {
    if (form.Optional(!unit.PotentialBlockers.empty(), "  PotentialBlockers "))
        ExchangeReferences(form, unit.PotentialBlockers, false);
    form.Optional(unit.BesiegedSince >= 0, "  OccupiedSince %\n", unit.BesiegedSince);
    form.Optional(unit.ForceRevealNextTurn.bits, "  ForceRevealNextTurn %\n", unit.ForceRevealNextTurn.bits);
    form.Optional(unit.ForceHideNextTurn.bits, "  ForceHideNextTurn %\n", unit.ForceHideNextTurn.bits);
    if (form.Optional(unit.KillFlags & EndsByOrder, "  KillMeNextTurn\n")) unit.KillFlags |= EndsByOrder;
}

void ExchangeLaunches(TextExchange& form, Unit& unit) {
    if (form.Optional(true, "  Delays\n"))
        form.Items(unit.Delays, "delay", [&](WeaponDelay& delay) {
            form.Line("delay % %", delay.key, delay.time);
            form.Optional(delay.O != WeaponDelay::NoLaunchPoint, " O %", delay.O);
            form.Line("\n");
        });
    form.Flag("  LaunchedNuke\n", unit.LaunchedNuke);
    form.Optional(unit.AttackReadiness > 0 && GetAttackDelay(*unit.Type, unit.Owner) > 0, "  AttackReadiness %\n\n",
                  unit.AttackReadiness);
    if (!form.Writing()) unit.AttackReadinessBase = unit.AttackReadiness;
    form.Optional(true, "  AircraftLaunchIndex %\n", unit.AircraftLaunchIndex);
    form.Optional(true, "  MissileLaunchIndex %\n\n", unit.MissileLaunchIndex);
    form.Optional(unit.InactiveTime > 0 && GetAutoOnMoveOrder(*unit.Type) != otNone, "  InactiveTime %\n\n",
                  unit.InactiveTime);
}

// The rings that the player has switched, on or off, by what they show.
void ExchangeSwitchedRings(TextExchange& form, std::vector<RangeRing>& rings, const std::vector<RangeRing>& usual) {
    constexpr std::string_view line = "    disable %\n";
    auto nameOf = [](const RangeRing& ring) { return ring.radar ? ring.radar->name : ring.missile->Name; };
    std::string name;
    while (form.Optional(false, line, name))
        for (RangeRing& ring : rings)
            if (nameOf(ring) == name) ring.disabled = !ring.disabled;
    if (!form.Writing()) return;
    for (const RangeRing& ring : rings) {
        auto same = std::ranges::find(usual, name = nameOf(ring), nameOf);
        if (same != usual.end() && same->disabled != ring.disabled) form.Line(line, name);
    }
}

void ExchangeRings(TextExchange& form, Unit& unit) {
    RangeDisplays none, usual = form.Writing() && unit.RangeDisplays ? MakeRangeDisplays(unit) : none;
    RangeDisplays& own = unit.RangeDisplays ? *unit.RangeDisplays : none;
    for (auto [layout, group] : {std::pair{"  RadarRanges\n", RadarRings}, std::pair{"  AttackRanges\n", WeaponRings},
                                 std::pair{"  SatelliteRanges\n", SatelliteRings}}) {
        form.Line(layout);
        ExchangeSwitchedRings(form, own.rings[group], usual.rings[group]);
    }
    for (auto [keyword, drawn] :
         {std::pair{"  DrawFlightRange", &unit.DrawFlightRange}, std::pair{"  DrawSafeRange", &unit.DrawSafeRange}})
        if (form.Optional(!*drawn, keyword)) *drawn = !form.Optional(true, " disable\n");
}

void ExchangeCurve(TextExchange& form, Unit& unit) {
    if (!form.Optional(bool(unit.BBez), "BBez ")) return;
    if (!form.Writing()) unit.BBez = MakeDeep<FlightCurve>();
    for (GlobePoint& point : unit.BBez->points) {
        form.Line("% % % ", point.mapX, point.mapY, point.height);
        if (!form.Writing()) point.SetFromMapCoords(point.mapX, point.mapY);
    }
    for (FlightCurve::Height& height : unit.BBez->heights) form.Line("% % ", height.t, height.height);
    form.Line("\n");
}

void ExchangeUnit(TextExchange& form, Unit& unit) {
    ExchangeIdentity(form, unit);
    ExchangeMotion(form, unit);
    std::string config = form.Writing() && unit.ConfigUsed ? unit.ConfigUsed->Name : std::string();
    ExchangeCargo(form, unit, config);
    ExchangeSettings(form, unit);
    ExchangeHistory(form, unit);
    if (!form.Writing()) ChooseConfig(unit, config);
    ExchangeOrders(form, unit);
    ExchangeKnowledge(form, unit);
    ExchangeLastingExplosions(form, unit);
    ExchangeSiege(form, unit);
    ExchangeLaunches(form, unit);
    if (!form.Writing()) RebuildRangeDisplays(unit);
    ExchangeRings(form, unit);
    ExchangeTrail(form, unit);
    ExchangeLaunchAnimation(form, unit);
    ExchangeCurve(form, unit);
    form.Line("\n");
}

}  // namespace

void ExchangeReferences(TextExchange& form, UnitRefList& list, bool withTick) {
    form.Items(list, "u", [&](UnitRefNode& node) {
        uint32_t uid = GetUnitUIDOrZero(node.unit);
        if (withTick)
            form.Line("    u % %\n", uid, node.value);
        else
            form.Line("    u %\n", uid);
        if (!form.Writing()) node.uid = uid;
    });
}

void ExchangeLastingExplosions(TextExchange& form, Unit& unit) {
    if (form.Writing()) {
        for (LastingExplosionEffect effect : unit.AffectedByExplosion.list)
            form.Line("  AffectedByExplosion % % BY % LInfo % % mh %\n", effect.type->name, effect.value, effect.by,
                      effect.lastingDamage, effect.lastingEffect, effect.minHealth);
        return;
    }
    std::string name;
    LastingExplosionEffect effect;
    while (form.Optional(false, "AffectedByExplosion % %", name, effect.value)) {
        effect.type = FindExplosionTypeByName(name);
        if (!effect.type) FatalError("Explosion type not found %s\n", name.c_str());
        effect.by = 255;
        form.Optional(false, "BY %", effect.by);
        effect.lastingDamage = GetProjectedValue(*effect.type, LastingDamageProperty, effect.by);
        effect.lastingEffect = GetProjectedValue(*effect.type, LastingEffectProperty, effect.by);
        effect.minHealth = GetProjectedValue(*effect.type, MinHealthPercentageProperty, effect.by);
        if (form.Optional(false, "LInfo % %", effect.lastingDamage, effect.lastingEffect))
            form.Optional(false, "mh %", effect.minHealth);
        auto& effects = unit.AffectedByExplosion.list;
        effects.insert(effects.begin(), effect);
    }
}

void WriteText(const Unit& unit, FileStruct& file) {
    TextExchange form(file);
    ExchangeUnit(form, const_cast<Unit&>(unit));  // a writer changes nothing
}

Unit* ReadUnitText(Parser& reader) {
    TextExchange form(reader);
    return ReadUnit(form);
}
