/*
 * Turns orders just given, or about to be given, into short texts at the pointer about their side
 * effects: war, lack of fuel, a full host, cities left without troops. CommentOrders is the main
 * way through: it looks at the last order of each preview, lets the helpers speak unit by unit,
 * then judges the list as a whole. The Explain functions and ListRelocated return their text
 * instead of showing it. No state is kept here; selection, hovered unit and latest orders are read
 * afresh.
 */
#include "session/view/click_comments.h"

#include <algorithm>
#include <cmath>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "hud/hud.h"
#include "hud/units/panel_toggles.h"
#include "rules/units/unit_type.h"
#include "session/view/order_input.h"
#include "session/view/refusals.h"
#include "state/lesson.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/units/unit_group.h"
#include "ui/cursors.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/hosting/hosting.h"
#include "units/orders/cursor.h"
#include "units/orders/new_orders.h"
#include "units/sieges/siege.h"
#include "units/unit_queries.h"
#include "warplan/strategic_plan.h"

namespace {

using Orders = std::list<OrderPreview>;

template <class... Names>
void Comment(int text, const Names&... names) {
    CommentClick(FormatText(GetUIString(text), names...));
}

// ---- Landings and flights ----

// A chosen launch button sends only its own type.
bool CanLandAnother(const Unit& host, const UnitType* type) {
    const int armed = GetArmedCommand(GetHudPanelToggles());
    const bool ofType = armed >= FirstLaunchButton && armed < FirstLaunchButton + LaunchButtonCount;
    // Guests whose launch is already among the host's latest orders don't count. With two troops
    // of one type aboard and one of them ordered out, the other still makes this true; with both
    // ordered out it is false.
    return std::ranges::any_of(host.Hosted, [&](const HostedEntry& guest) {
        return guest.unit->Type->UnitClass == GroundClass && (!ofType || guest.unit->Type == type) &&
               std::ranges::none_of(GetLatestOrders(host), [&](const UnitOrder& order) {
                   return order.kind == otLaunchAircraft && order.subject == guest.unit;
               });
    });
}

// A click lands one of them.
void TellOfLanding(const Unit& host, const UnitOrder& launch) {
    constexpr int NextLandingText = 3679, MeansWarText = 3515;
    const Unit &guest = *launch.subject, *other = launch.target;
    if (guest.Type->UnitClass != GroundClass) return;
    // War comes first, and the return keeps the hint about the next landing from covering it.
    // Troops that go to take the target, or whose type starts no war by attacking, raise no such
    // warning.
    const bool mayMeanWar = BeginsWar(other) && !GoesToTake(guest, *other) && !guest.Type->DoesNotTriggerWarOnAttack;
    if (mayMeanWar && CanAttackUnit(guest, *other, false))
        return Comment(MeansWarText, PlayerTable[other->Owner].ResolvedName);
    if (CanLandAnother(host, guest.Type)) Comment(NextLandingText, GetDisplayName(guest));
}

// An armed aircraft that can't hurt its target only flies there.
void TellOfHarmlessFlight(const OrderPreview& launch) {
    // The launch must have a subject, which CommentOrders checks before it calls.
    const Unit& aircraft = *launch.orders.back().subject;
    const Unit* target = launch.orders.back().target;
    if (!target || !IsPlayer(target->Owner) || !IsNotAlliedWith(LocalPlayer, target->Owner)) return;
    if (!IsFlyingClass(aircraft.Type->UnitClass) || aircraft.Missiles.empty()) return;
    if (EvaluateWeaponRange(aircraft, target, {}) <= 0 && !IsStrike(launch))
        CommentClick(ExplainNoAttack(aircraft, *target));
}

// ---- Cities ----

// Null when it isn't sure to do no harm. A submarine that nobody can aim at is no target of the order.
const Unit* FindTargetStruckInVain(const OrderPreview& attack) {
    const UnitOrder& order = attack.orders.back();
    const Unit* target = order.target ? order.target : GetLiveHoveredHudUnit();
    if (order.kind != otAttack || !target) return nullptr;
    // An order with a target counts when that is a city; the hovered unit, which stands in for a
    // missing target, counts when it is of the submarine class.
    const bool isVainForSome = order.target ? target->City != nullptr : target->Type->UnitClass == SubwaterClass;
    return isVainForSome && FiresInVain(*attack.unit, *target) ? target : nullptr;
}

float GetSiegeReach(const Unit& troop, const Unit& city) {
    // In kilometres, as the callers compare it with distances multiplied by KmPerRadian. A
    // negative radius of the city counts as none: 30 and -1 give 30, not 29.
    return troop.Type->OccupationRadius + std::max(0.0f, city.Type->OccupationRadius);
}

// From far above a place near a city looks like the city.
void TellWhyNoSiege(const Unit& unit, const GlobePoint& point) {
    constexpr int TooFarText = 3703, NeedsWarText = 3736;
    constexpr float NearKm = 150;
    const Unit* hovered = GetLiveHoveredHudUnit();
    if (!Besieges(unit)) return;
    if (hovered && FindTaking(LocalPlayer, *hovered) == Taking::NeedsWar)
        Comment(NeedsWarText, PlayerTable[hovered->Owner].ResolvedName);
    // Whoever points at the city itself needs no hint that he missed it.
    if (hovered && hovered->City) return;
    const City* nearest = nullptr;
    // Starting at the limit makes the loop pass over whatever lies 150 km away or more, and a
    // nearer city then lowers it. Cities at 120 and 90 km leave 90.
    float distance = NearKm;
    for (const auto& city : CurrentMap->Cities)
        if (const float km = city->Position.DistanceTo(point) * KmPerRadian;
            km < distance && city->CityUnit.reference) {
            distance = km;
            nearest = city.get();
        }
    // Silent when the nearest city is already taken or isn't free to take; a farther one is not
    // tried instead.
    if (!nearest || nearest->Taken.reference || FindTaking(LocalPlayer, *nearest->CityUnit.reference) != Taking::Free)
        return;
    // With radii of 30 and 20 km, a point 80 km off gets the hint and one 40 km off doesn't.
    if (distance > GetSiegeReach(unit, *nearest->CityUnit.reference)) Comment(TooFarText, nearest->ShownName);
}

// That sends it away: its own, or its leader's.
const UnitOrder* FindGivenOrder(const Orders& given, const Unit& unit) {
    const Unit* leader = GetLeaderToFollow(unit);
    // A unit without an order of its own in the list may still go because its leader does. The
    // first matching preview decides; launches and other kinds don't count as going away.
    const auto found = std::ranges::find_if(given, [&](const OrderPreview& order) {
        const OrderKind kind = order.orders.back().kind;
        return (order.unit == &unit || order.unit == leader) && (kind == otGoto || kind == otAttack || kind == otBoard);
    });
    return found == given.end() ? nullptr : &found->orders.back();
}

// Who attacks goes no further than its weapons need.
bool Leaves(const Unit& troop, const UnitOrder& order, const Unit& city) {
    // An attacker may stop short of its point by its weapon range, so that range is added. With a
    // siege reach of 50 km, a move to a point 50 km off leaves the city, but an attack with a 100
    // km weapon leaves it from 150 km on.
    const float reach = order.kind == otAttack ? std::max(0.0f, EvaluateWeaponRange(troop, order.target, {})) : 0;
    return city.Position.DistanceTo(order.point) * KmPerRadian >= GetSiegeReach(troop, city) + reach;
}

// A taken city goes back to its nation unless somebody holds it until the whole region falls.
void TellOfCitiesLeft(const Orders& given) {
    constexpr int NobodyStaysText = 3738;
    std::string cities;
    for (const auto& city : CurrentMap->Cities) {
        const Unit* taken = city->CityUnit.reference;
        if (!taken || !city->Taken.reference) continue;
        // Blockers of the local player and his allies are sorted into those whose new order takes
        // them out of reach and those who stay. A single one who stays keeps the city off the
        // list; a city without such blockers isn't named either, as nobody leaves it.
        bool left = false, held = false;
        for (const UnitRefNode& node : taken->PotentialBlockers) {
            if (!node.unit || !(node.unit->Owner == LocalPlayer || IsAlliedWith(LocalPlayer, node.unit->Owner)))
                continue;
            const UnitOrder* order = FindGivenOrder(given, *node.unit);
            (order && Leaves(*node.unit, *order, *taken) ? left : held) = true;
        }
        if (left && !held) cities += (cities.empty() ? "" : ", ") + city->ShownName;
    }
    if (!cities.empty()) Comment(NobodyStaysText, cities);
}

// ---- Ways that end early, and what others do ----

void TellOfWay(const OrderPreview& move) {
    constexpr int TurnsBackText = 3810;
    // Both texts may apply; the turning back is said last, so it is the one that stays.
    if (const std::string closed = ExplainClosedGoal(*move.unit, move.orders.back().point); !closed.empty())
        CommentClick(closed);
    if (TurnsBackOnTheWay(move)) Comment(TurnsBackText);
}

// Members that are sent off without their leader come back to him.
void TellOfReturnToLeader(const Orders& given) {
    constexpr int BackToLeaderText = 3695;
    for (const OrderPreview& order : given) {
        const OrderKind kind = order.orders.back().kind;
        // Other kinds of order give a null leader and are passed over, as is a leader who is
        // selected too or isn't the local player's. The first hit ends the search, so one leader
        // is named however many members go.
        const Unit* leader = kind == otGoto || kind == otAttack ? GetLeaderToFollow(*order.unit) : nullptr;
        if (leader && !leader->Selected && IsUnitOwnedByLocalPlayer(*leader))
            return Comment(BackToLeaderText, GetDisplayName(*leader));
    }
}

void TellOfReturnToPlan(const Orders& given) {
    // In a launch `order.unit` is the host, not the aircraft that flies, so that unit's plan is
    // beside the point.
    for (const OrderPreview& order : given)
        if (order.orders.back().kind != otLaunchAircraft) CommentReturnToPlan(*order.unit);
}

// A move ends what was agreed, an attack only delays it.
void TellOfBoardingAfterwards(const Unit& unit) {
    constexpr int ThenAboardText = 3811;
    const OrderList& orders = GetLatestOrders(unit);
    // An attack leaves an earlier boarding in the list, so finding one there means that the unit
    // still goes aboard afterwards.
    const auto boarding = std::ranges::find(orders, int(otBoard), &UnitOrder::kind);
    if (boarding != orders.end() && boarding->target)
        Comment(ThenAboardText, GetDisplayName(unit), GetDisplayName(*boarding->target));
}

// Who waits for somebody ends what he was doing.
void TellOfHostThatWaits(const Unit& guest, const UnitOrder& board) {
    constexpr int WaitsInsteadText = 5152;
    if (!board.opt.meeting || !board.opt.unitTravels) return;
    const Unit& host = *board.target;
    // Orders marked automatic don't count: the player loses nothing that he asked for himself.
    if (std::ranges::any_of(host.CurrentOrder, [](const UnitOrder& order) {
            return !order.automatic && (order.kind == otGoto || order.kind == otAttack || order.kind == otDisassemble);
        }))
        Comment(WaitsInsteadText, GetDisplayName(host), GetDisplayName(guest));
}

bool HasAttackersOut(const Unit& unit) {
    return std::ranges::any_of(unit.LaunchedHosted, [](const UnitRefNode& launched) {
        return launched.unit && HasOrderOfKind(*launched.unit, otAttack);
    });
}

// A group breaks off its attacks when its leader moves, and with it all that it has sent out.
void TellOfAircraftCalledBack(const Unit& unit) {
    constexpr int CalledBackText = 3812;
    // A member that moves without leading says nothing here. For a leader, its own aircraft are
    // checked along with those of its members.
    if (!unit.Group || unit.Group->leader != &unit) return;
    if (HasAttackersOut(unit) || std::ranges::any_of(unit.Group->members, [](const UnitGroupMember& member) {
            return member.unit && HasAttackersOut(*member.unit);
        }))
        Comment(CalledBackText);
}

void TellOfRelocations(const Orders& given) {
    constexpr int RelocatesText = 3813;
    if (const std::string names = ListRelocated(given); !names.empty()) Comment(RelocatesText, names);
}

}  // namespace

std::string ExplainHarmlessAttack(const Orders& orders) {
    constexpr int HarmlessShellsText = 4950, HarmlessBelowText = 4907;
    // `all_of` is true for an empty list, so that is ruled out first, and `back()` below relies on
    // it too. FindTargetStruckInVain serves as the test since a null pointer counts as false.
    if (orders.empty() || !std::ranges::all_of(orders, FindTargetStruckInVain)) return "";
    const OrderPreview& last = orders.back();
    // All have passed the test, so the last one's target isn't null; it alone picks between the
    // wording for cities and the other one.
    return FormatText(GetUIString(FindTargetStruckInVain(last)->City ? HarmlessShellsText : HarmlessBelowText),
                      GetDisplayName(*last.unit));
}

std::string ExplainLackOfFuel(const Orders& orders) {
    constexpr int NoReturnText = 2028, NotAllReturnText = 4703;
    auto goes = [](const OrderPreview& order) { return order.refusal.empty(); };
    // Refused previews are left out of both counts. Of four orders with one refused, three lost
    // give the text that none returns, one or two lost the text that not all do.
    const auto lost = std::ranges::count_if(orders, [&](const OrderPreview& order) {
        const OrderKind kind = order.orders.back().kind;
        return goes(order) && (kind == otLaunchAircraft || kind == otAttack) && CannotReturn(order);
    });
    // Without this return, a list in which all are refused would compare 0 with 0 and claim that
    // nobody returns.
    if (lost == 0) return "";
    return GetUIString(lost == std::ranges::count_if(orders, goes) ? NoReturnText : NotAllReturnText);
}

std::string ExplainFullHost(const Orders& orders) {
    const Unit* host = GetLiveHoveredHudUnit();
    if (!host) return "";
    for (const OrderPreview& order : orders) {
        const UnitOrder& last = order.orders.back();
        // A launch from the hovered unit is no landing on it, so the launcher must be another one.
        const bool launches = last.kind == otLaunchAircraft && last.subject && order.unit != host;
        const bool flies = last.kind == otGoto || last.kind == otPatrolPoint;
        const Unit& aircraft = launches ? *last.subject : *order.unit;
        // An aircraft that is already out matters here if it has no working host left; otherwise
        // it has a home to go back to.
        const bool mayLand = launches || (flies && !GetOperationalHost(aircraft));
        if (mayLand && aircraft.Type->AutoReturn && CouldHost(*host, aircraft) && !HasRoomLeft(*host, aircraft))
            return Explain(OrderRefusal::NoRoom, aircraft, last.point, host);
    }
    return "";
}

std::string ListRelocated(const Orders& orders) {
    constexpr int MostNames = 3;
    std::string names;
    int count = 0;
    for (const OrderPreview& order : orders) {
        // `count` runs on past the limit while no more names are added, which is how the end knows
        // to append the dots. Five relocations give three names and ", ...", three give just the
        // names.
        if (order.orders.back().kind != otDisassemble || ++count > MostNames) continue;
        names += (names.empty() ? "" : ", ") + GetDisplayName(*order.unit);
    }
    return names + (count > MostNames ? ", ..." : "");
}

void CommentReturnToPlan(const Unit& unit) {
    constexpr int BackToPlanText = 3883;
    if (const StrategicPlan* plan = FindPlanWithWaveFor(unit)) Comment(BackToPlanText, plan->GetDisplayName());
}

// A further place, too, ends the wait at the port.
void CommentEndOfLoading(const Unit& unit, const UnitOrder& order) {
    constexpr int GoesOnText = 4935;
    // Either kind of waiting is enough. The flags are read from the unit's present state, so the
    // order must not have changed it yet.
    if (order.kind == otGoto && order.opt.queued && (unit.State & (WaitsForGuests | WaitsForMissiles)))
        Comment(GoesOnText, GetDisplayName(unit));
}

// Only the last word shows, so what costs the player most stands last.
void CommentOrders(const Orders& given) {
    if (given.empty()) return;
    const OrderPreview& leading = given.back();
    std::string closed;  // where one of them is sent
    for (const OrderPreview& order : given) {
        const Unit& unit = *order.unit;
        const UnitOrder& last = order.orders.back();
        const bool launches = last.kind == otLaunchAircraft && last.subject;
        if (launches) {
            TellOfLanding(unit, last);
            TellOfHarmlessFlight(order);
        }
        const bool isLesson = launches && IsTutorialRunning();  // which says where
        // The missing siege is explained for the last preview alone, and then for the troop that
        // lands, not for its host.
        if (&order == &leading && (launches || last.kind == otGoto) && !isLesson)
            TellWhyNoSiege(launches ? *last.subject : unit, last.point);
        // Kept until after the loop so that no later unit's words cover it; the first launch with
        // an explanation wins.
        if (launches && closed.empty()) closed = ExplainClosedLand(order.orders);
        if (last.kind == otGoto || last.kind == otPatrolPoint) TellOfWay(order);
        if (last.kind == otAttack) TellOfBoardingAfterwards(unit);
        if (last.kind == otBoard) TellOfHostThatWaits(unit, last);
        if (last.kind == otGoto) TellOfAircraftCalledBack(unit);
    }
    // Each step from here on may cover those before it: a flight without return outranks closed
    // land, and a city left without troops outranks everything else.
    if (!closed.empty()) CommentClick(closed);
    if (const std::string harmless = ExplainHarmlessAttack(given); !harmless.empty()) CommentClick(harmless);
    if (const std::string lost = ExplainLackOfFuel(given); !lost.empty()) CommentClick(lost);
    if (const std::string full = ExplainFullHost(given); !full.empty()) CommentClick(full);
    TellOfReturnToLeader(given);
    TellOfRelocations(given);
    TellOfReturnToPlan(given);
    TellOfCitiesLeft(given);
}
