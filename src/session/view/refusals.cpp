/*
 * These functions turn a refused or stalled action into a short text for the player. They test the
 * causes in a fixed order and name the first that holds, so the order of the checks decides what
 * the player reads. Several of them give an empty string when they find nothing in the way, and
 * callers here test for it before they go on to the next cause. Closed land is explained in one
 * place, which entering, launching, waiting and blocked movement share. Shortages of weapons come
 * from a recursive search through a unit and its guests. The game's state is only read.
 */
#include "session/view/refusals.h"

#include <algorithm>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/text/tick_text.h"
#include "rules/missiles/missile_type.h"
#include "rules/missiles/targeting.h"
#include "rules/technologies/research.h"
#include "rules/units/availability.h"
#include "rules/units/hosting.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "rules/weapons/weapon_config.h"
#include "session/game_speed_table.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/technology.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "ui/texts.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/hosting/hosting.h"
#include "units/movement/reach.h"
#include "units/orders/cursor.h"
#include "units/orders/steps.h"
#include "units/placement.h"
#include "units/tick/step_tools.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "world/access.h"

namespace {

// Numbers of UI texts. FindLackOfWeapons also compares them as ranks, so renumbering the texts
// about weapons would change which lack is named. None may be 0, which there means that nothing is
// lacking.
enum {
    BeyondFuelText = 2027,
    NoWeaponText = 2386,
    OutOfRangeText = 2387,
    TooCloseText = 2388,
    NotPossibleText = 2390,
    NeedsLandText = 3500,
    NeedsWaterText = 3501,
    ForeignLandText = 3502,
    NearShoreText = 3503,
    NearBorderText = 3504,
    EnemyTroopsText = 3505,
    OwnUnitsText = 3506,
    JustPlacedText = 4904,
    NoProducerText = 3507,
    NoWayText = 3511,
    TooFarText = 3512,
    TreatyText = 3513,
    NobodysText = 3514,
    OutOfSightText = 3518,
    ReloadsText = 3519,
    ExitIsTakenText = 3525,
    ForeignWaterText = 3528,
    WatersOfText = 3741,
    StandsThereText = 3800,
    NoRoomText = 3801,
    NoLandingText = 3802,
    SwitchedOffText = 3804,
    NobodyToFollowText = 3805,
    CantFollowText = 3808,
    BesiegedText = 3859,
    AircraftAwayText = 3860,
    FarFromSuppliesText = 4751,
    OnlyByHandText = 4880,
};

// Only for texts with a place for the unit's name; the others go through GetUIString alone.
std::string About(int text, const Unit& unit) { return FormatText(GetUIString(text), GetDisplayName(unit)); }

// Missiles that have to be built have no place aboard until there are some.
bool IsToCarryWeaponAgainst(const Unit& unit, const Unit* target) {
    // Without a configuration nothing says what the unit should carry.
    if (!unit.ConfigUsed) return false;
    return std::ranges::any_of(GetMissilesForUnit(*unit.ConfigUsed, unit), [&](const MissileLoadEntry& wanted) {
        // A null type stands for a bare place instead of a target.
        return IsMissileTypeAvailable(*wanted.type, unit.Owner) &&
               CanBeUsedAgainstType(*wanted.type, target ? target->Type : nullptr);
    });
}

// 0 when the weapons aboard could be used. The largest number of these texts is the least lack.
int FindLackOfWeapons(const Unit& unit, const Unit* target) {
    // Starts at the gravest lack; each entry or guest can only raise it. A loaded but switched-off
    // missile gives 3804, and a guest without weapons, at 2386, doesn't lower that again.
    int lack = NoWeaponText;
    for (const MissileLoadEntry& entry : unit.Missiles) {
        const bool isOff = !IsLoadedMissileUsable(entry, unit.Owner), isEmpty = entry.Count <= 0;
        // An entry both switched off and empty is skipped: neither switching it on nor reloading
        // it would be enough by itself.
        if ((isOff && isEmpty) || !IsMissileTypeAvailable(*entry.type, unit.Owner)) continue;
        if (!CanBeUsedAgainstType(*entry.type, target ? target->Type : nullptr)) continue;
        // One usable weapon settles it, whatever the other entries lack.
        if (!isOff && !isEmpty) return 0;
        lack = std::max(lack, int(isOff ? SwitchedOffText : NoAmmunitionText));
    }
    // Nothing aboard fits, but the configuration provides for something that would, so the unit is
    // out of ammunition and not unarmed.
    if (lack == NoWeaponText && IsToCarryWeaponAgainst(unit, target)) lack = NoAmmunitionText;
    for (const HostedEntry& guest : unit.Hosted) {
        // Guests are searched with their own guests in turn. One that could strike makes the host
        // count as armed.
        const int ofGuest = FindLackOfWeapons(*guest.unit, target);
        if (ofGuest == 0) return 0;
        lack = std::max(lack, ofGuest);
    }
    return lack;
}

// New units bring missiles that they can't fire yet.
const MissileType* FindUnresearchedWeapon(const Unit& unit, const Unit* target) {
    const auto weapon = std::ranges::find_if(unit.Missiles, [&](const MissileLoadEntry& entry) {
        // Only missiles with a technology of their own can match, so the caller may read Tech of
        // the result without a check.
        return entry.Count > 0 && entry.type->Tech && !IsTechnologyResearched(*entry.type->Tech, unit.Owner) &&
               CanBeUsedAgainstType(*entry.type, target ? target->Type : nullptr);
    });
    return weapon == unit.Missiles.end() ? nullptr : weapon->type;
}

// Without a target, a place is attacked. Empty when the unit could strike from where it is.
std::string ExplainLackOfReach(const Unit& unit, const Unit* target, const GlobePoint& point) {
    // The target's place is the one its attacker's owner sees, which needn't be where it really
    // is.
    const GlobePoint& place = target ? GetSeenPosition(*target, unit.Owner) : point;
    const int lack = FindLackOfWeapons(unit, target);
    // Range is only tested once there is a usable weapon. A lack of weapons therefore wins over
    // the distance, and an unresearched missile aboard wins over both.
    if (lack || !FindStrikeCapableType(unit, target, place, {})) {
        if (const MissileType* unknown = FindUnresearchedWeapon(unit, target))
            return FormatText(GetUIString(NotResearchedText), unknown->Tech->localizedName);
        return About(lack ? lack : int(OutOfRangeText), unit);
    }
    // The first test passed without the minimum range. If the same test fails with it, the target
    // can only be too close.
    const bool isFarEnough = FindStrikeCapableType(unit, target, place, {.checkMinRange = true});
    return isFarEnough ? "" : About(TooCloseText, unit);
}

// CeaseFire holds the tick at which the treaty ends: with 500 there and the world at tick 380, the
// text tells of a wait of 120 ticks.
std::string DescribeTreaty(int player, int other) {
    const WorldState& world = *GetCurrentWorld();
    return FormatText(GetUIString(TreatyText), PlayerTable[other].ResolvedName,
                      FormatWait(world.players[player].CeaseFire[other] - world.tick, true));
}

// Naming the treaty would give away whose unit it is, so a hidden owner gets the general text.
std::string DescribeTreatyWith(const Unit& other, int player) {
    return HidesOwnershipFrom(other, player) ? GetUIString(NotPossibleText) : DescribeTreaty(player, other.Owner);
}

// Why it stands at a border or before an enemy, though its way leads on.
std::string ExplainBlockedWay(const Unit& unit) {
    // The route is read below without a check; ExplainWait calls this only for units that are
    // underway.
    if (!MayBeStopped(unit)) return "";
    Vec3 ahead;
    // Looks one tick ahead along the route, since the unit itself still stands on ground that it
    // may use.
    unit.Route->PointAtLength(GetDistancePerTime(unit, TickTime), ahead);
    const GlobePoint next(ahead);
    if (!IsMoveBlocked(unit, unit.Position, next)) return "";
    const std::string closed = ExplainClosedLand(unit, next);
    // The step is known to be blocked. If the land there is open, troops must be what blocks it.
    return closed.empty() ? GetUIString(EnemyTroopsText) : closed;
}

}  // namespace

// The point matters only for foreign land and for units in the way; the other texts depend on the
// obstacle alone.
std::string ExplainObstacle(PlacementObstacle obstacle, const GlobePoint& point) {
    switch (obstacle) {
        case PlacementObstacle::None:
            return "";
        case PlacementObstacle::NeedsLand:
            return GetUIString(NeedsLandText);
        case PlacementObstacle::NeedsWater:
            return GetUIString(NeedsWaterText);
        case PlacementObstacle::ForeignLand:
            // Water that belongs to a player is named after its owner. Any other closed water or
            // land gets a general text.
            if (const int owner = GetTerritoryOwnerAt(point.mapX, point.mapY); IsOnWater(point) && IsPlayer(owner))
                return FormatText(GetUIString(WatersOfText), PlayerTable[owner].ResolvedName);
            return GetUIString(IsOnWater(point) ? ForeignWaterText : ForeignLandText);
        case PlacementObstacle::NearShore:
            return GetUIString(NearShoreText);
        case PlacementObstacle::NearBorder:
            return GetUIString(NearBorderText);
        case PlacementObstacle::EnemyTroops:
            return GetUIString(EnemyTroopsText);
        case PlacementObstacle::NoProducer:
            return GetUIString(NoProducerText);
        case PlacementObstacle::OwnUnits:
            break;
    }
    // Only OwnUnits gets here. The distance is rounded for the text: 49.6 is shown as 50.
    const float apart = CurrentMap->MIN_POSITIONING_DISTANCE;
    const std::vector<const Unit*> inTheWay = ListSurfaceUnitsNear(point, LocalPlayer, apart);
    // With no unit found to name, the text gives just the distance to keep.
    if (inTheWay.empty()) return FormatText(GetUIString(JustPlacedText), int(std::lround(apart)));
    return FormatText(GetUIString(OwnUnitsText), int(std::lround(apart)), GetDisplayName(*inTheWay.front()));
}

std::string ExplainNoBoarding(const Unit& host, const Unit& guest) {
    // If the host could take this type, only the distance to supplies is left as a reason;
    // otherwise it has no room.
    return CanHostUnitType(host, *guest.Type, false, true) ? About(FarFromSuppliesText, host) : GetUIString(NoRoomText);
}

std::string ExplainNoAttack(const Unit& unit, const Unit& target) {
    // A city in a region without an owner is refused before treaties and weapons are looked at.
    if (target.City && target.City->IsInUnownedRegion()) return GetUIString(NobodysText);
    if (IsPlayer(target.Owner) && IsCeaseFireActive(unit.Owner, target.Owner))
        return DescribeTreatyWith(target, unit.Owner);
    // The empty point is never read, for with a target the place is taken from the target.
    return ExplainLackOfReach(unit, &target, {});
}

std::string ExplainNoEntry(const Unit& unit, const GlobePoint& point) {
    // Unsuitable terrain comes first, as no treaty or border would change it.
    if (!SuitsTerrainAt(point.mapX, point.mapY, *unit.Type)) return GetUIString(NotPossibleText);
    return ExplainClosedLand(unit, point);
}

std::string ExplainClosedLand(const Unit& unit, const GlobePoint& point) {
    switch (FindClosure(unit, point)) {
        case Closure::Open:
            return "";
        case Closure::FirstPeace:
            return FormatPeaceCountdownText();
        case Closure::Treaty:
            // The owner of the land is used as a player's index, so FindClosure may answer Treaty
            // only where a player owns it.
            return DescribeTreaty(unit.Owner, GetTerritoryOwnerAt(point.mapX, point.mapY));
        case Closure::NotOurs:
            break;
    }
    return GetUIString(ForeignLandText);
}

std::string ExplainNoLaunch(const Unit& host, const UnitOrder& launch, const Route& route) {
    // The order must have a subject, while its target may be null.
    const Unit &guest = *launch.subject, *target = launch.target;
    if (const std::string closed = ExplainNoEntry(guest, launch.point); !closed.empty()) return closed;
    // An empty route means no way only for ground units; for others its steps aren't looked at.
    if (guest.Type->UnitClass == GroundClass && route.steps.empty()) return GetUIString(NotPossibleText);
    const bool isFoe = target && IsPlayer(target->Owner) && IsNotAlliedWith(host.Owner, target->Owner);
    // Against a foe the guest needn't reach the point itself, only come within range of its
    // weapons. The maximum keeps a negative answer from shortening the flight.
    const float reach = isFoe ? std::max(0.0f, EvaluateWeaponRange(guest, target, OwnWeapons)) : 0;
    // With 800 left and a reach of 150, a point 900 km away is accepted and one 1000 km away is
    // refused. A full range of 0 means that fuel sets no limit.
    const bool isTooFar = GetFullRange(guest) > 0 && DistanceKmToLocation(host, launch.point) > guest.RangeLeft + reach;
    return isTooFar ? About(BeyondFuelText, guest) : "";
}

std::string Explain(OrderRefusal refusal, const Unit& unit, const GlobePoint& point, const Unit* other) {
    switch (refusal) {
        case OrderRefusal::None:
            return "";
        case OrderRefusal::CantMove:
            return About(CantMoveText, unit);
        case OrderRefusal::StandsThere:
            return About(StandsThereText, unit);
        case OrderRefusal::CantStandThere:
            // The refusal doesn't say which obstacle it was, so it is looked up again.
            return ExplainObstacle(FindPlacementObstacle(unit, point.mapX, point.mapY, unit.Owner, &unit), point);
        case OrderRefusal::NeedsLand:
            return GetUIString(NeedsLandText);
        case OrderRefusal::NeedsWater:
            return GetUIString(NeedsWaterText);
        case OrderRefusal::NoWay:
            // A unit that can't move itself isn't the one that found no way; then the other is
            // named.
            return About(NoWayText, other && !IsMobile(*unit.Type) ? *other : unit);
        case OrderRefusal::TooFar:
            // Likewise, a unit without a fuel range can't have run short, so the other is named if
            // there is one.
            return About(TooFarText, other && GetFullRange(unit) <= 0 ? *other : unit);
        case OrderRefusal::NoRoom:
            return GetUIString(NoRoomText);
        case OrderRefusal::NobodyToFollow:
            return GetUIString(NobodyToFollowText);
        case OrderRefusal::CantFollow:
            // This refusal needs another unit; it is read without a check.
            return FormatText(GetUIString(CantFollowText), GetDisplayName(unit), GetDisplayName(*other));
        case OrderRefusal::NoOtherForm:
            break;
        case OrderRefusal::NobodyAboard:
            return GetUIString(NobodyAboardText);
        case OrderRefusal::AllAreOrdered:
            return GetUIString(AllAreOrderedText);
        case OrderRefusal::NoLanding:
            return About(NoLandingText, unit);
        case OrderRefusal::Peace: {
            // A treaty with the owner of the unit under the cursor goes before the state of the
            // land.
            const bool isWithOther = other && IsPlayer(other->Owner) && IsCeaseFireActive(unit.Owner, other->Owner);
            return isWithOther ? DescribeTreatyWith(*other, unit.Owner) : ExplainClosedLand(unit, point);
        }
        case OrderRefusal::Nobodys:
            return GetUIString(NobodysText);
        case OrderRefusal::CantStrike:
            // If no lack is found after all, the general text at the end still gives the player an
            // answer.
            if (const std::string lack = ExplainLackOfReach(unit, other, point); !lack.empty()) return lack;
            break;
    }
    return GetUIString(NotPossibleText);
}

std::string ExplainWait(const Unit& unit) {
    if (unit.CurrentOrder.empty()) return "";
    // BesiegedSince is negative while there is no siege. Types that carry out orders under siege
    // go on to the other causes.
    if (unit.BesiegedSince >= 0 && !unit.Type->ExecuteOrdersWhenBesieged) return GetUIString(BesiegedText);
    if (IsUnderway(unit)) return ExplainBlockedWay(unit);
    const UnitOrder& order = unit.CurrentOrder.front();
    if (order.kind == otLaunchAircraft && order.subject) {
        // Each hangar slot has a delay of its own. While one with this slot's key is pending, the
        // exit is taken, even if other slots are free.
        const int32_t exit = WeaponDelay::HostingKey(GetHangarSlotOfType(unit, *order.subject->Type));
        return std::ranges::count(unit.Delays, exit, &WeaponDelay::key) ? GetUIString(ExitIsTakenText) : "";
    }
    // Past this line the owner is a real player, which the look into Visibility by owner relies
    // on.
    if (order.kind != otAttack || !IsPlayer(unit.Owner)) return "";
    if (IsPeaceTimerActive()) return FormatPeaceCountdownText();
    if (MustGoNearer(unit, order)) return "";  // it sets off as soon as time runs
    const Unit* target = order.target;
    // Cities are exempt: they can be attacked without being seen at the moment.
    if (target && !target->City && !target->Visibility[unit.Owner].vis) return GetUIString(OutOfSightText);
    const bool isInRange = FindStrikeCapableType(unit, target, order.point, {});
    // Units that move by themselves aren't told of missing weapons or range here.
    if (!MovesByItself(*unit.Type)) {
        if (const int lack = target ? FindLackOfWeapons(unit, target) : 0) return About(lack, unit);
        if (!isInRange) return About(OutOfRangeText, unit);
    }
    if (isInRange && !FindStrikeCapableType(unit, target, order.point, {.checkMinRange = true}))
        return About(TooCloseText, unit);
    auto mayStart = [&](const HostedEntry& guest) {
        // Only the guest's own weapons count, not those of units aboard it.
        return IsAvailableToPlayer(*guest.unit->Type, unit.Owner) &&
               FindStrikeCapableType(*guest.unit, target, order.point, {.includeHosted = false});
    };
    // It can fire what it has loaded, so no reason is given.
    if (CanFireLoadedWeaponAt(unit, target)) return "";
    // Some are out and none of those left aboard could do the job, so the attack waits for their
    // return.
    if (!unit.LaunchedHosted.empty() && std::ranges::none_of(unit.Hosted, mayStart))
        return GetUIString(AircraftAwayText);
    // Guests who fight may still start; cargo stays aboard.
    auto isCargo = [&](const HostedEntry& guest) { return CanCarryType(*unit.Type, *guest.unit->Type); };
    auto isBanned = [&](const Unit& armed) { return AreWeaponsBanned(armed, armed.Missiles, target); };
    // Both flags may end up true. If one fighter holds its fire and another is free to start, the
    // ban isn't the reason, and the next check decides.
    bool isAnyoneBanned = isBanned(unit), mayAnyoneStart = false;
    for (const HostedEntry& guest : unit.Hosted)
        if (!isCargo(guest) && mayStart(guest)) (isBanned(*guest.unit) ? isAnyoneBanned : mayAnyoneStart) = true;
    if (isAnyoneBanned && !mayAnyoneStart) return GetUIString(HoldsFireText);
    // A guest could start, but not by itself from a place closed to the host; the text puts the
    // cause into the advice to do it by hand.
    if (const std::string closed = mayAnyoneStart ? ExplainClosedLand(unit, unit.Position) : ""; !closed.empty())
        return FormatText(GetUIString(OnlyByHandText), closed);
    // One guest that isn't cargo is enough to give no reason. A unit with nobody aboard passes, as
    // all of none are cargo.
    if (!std::ranges::all_of(unit.Hosted, isCargo)) return "";
    return GetUIString(unit.Delays.empty() ? OutOfSightText : ReloadsText);  // some must see it precisely
}

std::string ExplainGroundedAircraft(const Unit& host) {
    // Aircraft that aren't set to engage by themselves need no explanation, nor does anyone during
    // the first peace.
    if (IsPeaceTimerActive() || !(host.AutoFlags & AutoEngage)) return "";
    for (const HostedEntry& guest : host.Hosted) {
        if (!IsFlyingClass(guest.unit->Type->UnitClass)) continue;
        const std::string closed = ExplainClosedLand(*guest.unit, host.Position);
        // The first flying guest answers for all the others, so the loop never gets to a second
        // one.
        return closed.empty() ? "" : FormatText(GetUIString(OnlyByHandText), closed);
    }
    return "";
}
