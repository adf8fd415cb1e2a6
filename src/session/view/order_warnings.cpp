/*
 * Finds one sentence that tells the player what his previewed orders would cost him, or what else
 * they bring about. FindWarning drops the refused previews and hands the others, as pointers into
 * the caller's list, to one function after another; the first that returns words ends the search,
 * so their order in the table is their priority. They mostly judge the last order of a preview,
 * which is what the click adds up to, and take the rest from the world: the hovered unit, the
 * relations of the local player, the cities of the map. An empty string means that there is
 * nothing to say. The helpers before each group answer questions that several of its functions
 * share.
 */
#include "session/view/order_warnings.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "hud/hud.h"
#include "hud/units/panel_toggles.h"
#include "hud/units/selection.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/units/hosting.h"
#include "rules/units/unit_type.h"
#include "session/game_speed_table.h"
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
#include "state/world_state.h"
#include "ui/texts.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/damage/city_strikes.h"
#include "units/hosting/hosting.h"
#include "units/movement/reach.h"
#include "units/orders/cursor.h"
#include "units/orders/new_orders.h"
#include "units/placement.h"
#include "units/sieges/siege.h"
#include "units/tick/step_tools.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "warplan/gathering.h"
#include "warplan/strategic_plan.h"

namespace {

using Orders = std::vector<const OrderPreview*>;  // the leading unit's first

template <class... Names>
std::string Phrase(int text, const Names&... names) {
    // `text` is the number of a UI string, and `names` go into its places in the order given.
    return FormatText(GetUIString(text), names...);
}

// The first answer that isn't empty.
template <class Explain>
std::string FindFirst(const Orders& orders, const Explain& explain) {
    // The callback gets the unit, its last order and the whole preview. The leading unit is asked
    // first, so its words win over those of the others. Taking back() relies on a preview never
    // having an empty order list.
    for (const OrderPreview* order : orders)
        if (std::string words = explain(*order->unit, order->orders.back(), *order); !words.empty()) return words;
    return "";
}

// Without a subject there is no aircraft to speak of, so callers may dereference `subject` once
// this is true.
bool IsSending(const UnitOrder& order) { return order.kind == otLaunchAircraft && order.subject; }
bool GoesSomewhere(const UnitOrder& order) { return order.kind == otGoto || order.kind == otPatrolPoint; }
// A launch counts as well when what is launched strikes, although its order is of another kind
// than otAttack.
bool IsAttack(const OrderPreview* order) { return order->orders.back().kind == otAttack || IsStrike(*order); }

// Whose weapons count: for a launch those of the subject, not those of the base that sends it.
const Unit& GetAttacker(const OrderPreview& attack) {
    const Unit* launched = attack.orders.back().subject;
    return launched ? *launched : *attack.unit;
}

// ---- War ----

// An attack on what belongs to the player does.
bool BeginsWarWith(int player) {
    // IsPlayer stands first because owners that are no players, or a -1 for nobody, mustn't reach
    // the look-up of relations.
    return IsPlayer(player) && !HasSurrendered(player) && IsAtPeaceWith(LocalPlayer, player) &&
           !IsCeaseFireActive(LocalPlayer, player);
}

// Null is allowed and begins nothing, so an attack on an empty place can be asked about too. Once
// this is true, `target` may be dereferenced.
bool BeginsWar(const Unit* target) {
    return target && !target->Type->DoesNotTriggerWarWhenAttacked && BeginsWarWith(target->Owner);
}

// An alliance that ends with the first blow.
bool IsPartner(int player) {
    return IsPlayer(player) && IsAlliedWith(LocalPlayer, player) && !IsPermanentAllyOf(LocalPlayer, player);
}

// Whose troops besiege the city and would be hit with it; -1 for nobody's.
int FindBesiegingPartner(const Unit* target) {
    // Only cities are looked at. Nodes can be without a unit, hence the test; the first partner
    // found is enough, as the warning names just one.
    if (!target || !target->City) return -1;
    for (const UnitRefNode& besieger : target->PotentialBlockers)
        if (besieger.unit && IsPartner(besieger.unit->Owner)) return besieger.unit->Owner;
    return -1;
}

// No war follows when an aircraft is shot down far from its own land and ours.
bool MayBeShotDown(const Unit& target) {
    // True over land of a third nation or of nobody. With us as player 1 and an aircraft of player
    // 3, land of player 5 gives true, while land of 3 or of 1 gives false. The position is the one
    // that the local player sees.
    if (target.Type->UnitClass != AirborneClass || target.Type->AttackIfDestroyed) return false;
    const GlobePoint& place = GetSeenPosition(target, LocalPlayer);
    const int landlord = GetTerritoryOwnerAt(place.mapX, place.mapY);
    return landlord != target.Owner && landlord != LocalPlayer;
}

// Null when it isn't sure to do no harm. A submarine that nobody can aim at is no target of the order.
const Unit* FindTargetStruckInVain(const OrderPreview* attack) {
    // Serves as a yes or no for all_of and also hands out the target, from which
    // TellOfHarmlessFire chooses its text.
    const UnitOrder& order = attack->orders.back();
    const Unit* target = order.target ? order.target : GetLiveHoveredHudUnit();
    if (order.kind != otAttack || !target) return nullptr;
    // With a target in the order only a city can be struck in vain here; without one it takes a
    // submarine under the mouse.
    const bool isVainForSome = order.target ? target->City != nullptr : target->Type->UnitClass == SubwaterClass;
    return isVainForSome && FiresInVain(*attack->unit, *target) ? target : nullptr;
}

// On a nation at peace an attack begins a war. At a place it depends on who is there.
std::string WarnOfWar(const Orders& orders) {
    // Gives one of two texts: war is certain, or it follows only if something is hit. The second
    // covers shots at a place, aircraft over foreign land, mines and allies who stand around a
    // city.
    constexpr int HitMeansWarText = 3830;
    const auto attack = std::ranges::find_if(orders, IsAttack);
    auto isKnownByHits = [](const OrderPreview* order) {
        return IsAttack(order) && !GetAttacker(*order).Type->DoesNotTriggerWarOnAttack;
    };
    // Passing this also proves that an attack was found, so `attack` may be dereferenced below.
    if (std::ranges::none_of(orders, isKnownByHits)) return "";
    // Target and place are read from the first attack and stand for the whole click.
    const UnitOrder& order = (*attack)->orders.back();
    const Unit* target = order.target ? order.target : GetLiveHoveredHudUnit();
    // BeginsWar has to come first, since it rules out a null target before MayBeShotDown
    // dereferences it. If every order fires in vain, nothing is certain and the milder text may
    // still follow.
    const bool isCertain =
        BeginsWar(target) && !MayBeShotDown(*target) && !std::ranges::all_of(orders, FindTargetStruckInVain);
    if (isCertain) return Phrase(MeansWarText, PlayerTable[target->Owner].ResolvedName);
    // An aircraft that may be shot down without war still counts as struck here; otherwise
    // GetStruckPlayer answers for the order, which may have only a place.
    int struck = BeginsWar(target) ? target->Owner : GetStruckPlayer(order);
    // Clearing a mine is no reason, but a nation that sees a nuclear missile coming into its land answers it.
    if (order.target && order.target->Type->DoesNotTriggerWarWhenAttacked)
        struck = HasConventionalWeaponAgainst(GetAttacker(**attack), *order.target)
                     ? -1
                     : GetTerritoryOwnerAt(order.point.mapX, order.point.mapY);
    // Whoever is struck goes before those who besiege. If player 4 is struck and at peace with us,
    // he is named; if we are at war with him and our ally 6 besieges his city, 6 is named. A
    // struck -1 falls through to the besiegers too.
    const int foe = BeginsWarWith(struck) || IsPartner(struck) ? struck : FindBesiegingPartner(target);
    return foe >= 0 ? Phrase(HitMeansWarText, PlayerTable[foe].ResolvedName) : "";
}

// ---- Own people and friends under fire ----

struct Blast {
    // Stays null until a weapon with some reach is found, which is how FindOwnUnitStruck knows
    // that there is no blast.
    const MissileType* weapon = nullptr;
    GlobePoint place;
    // How far from `place` harm may be done: the blast and the inaccuracy together.
    float km = 0;
};

// Guided weapons turn to the target; the others fall on a city where the click was, or near there.
void ConsiderBlasts(const Unit& armed, const UnitOrder& order, Blast& widest) {
    // Keeps the larger of what `widest` holds and what this unit can fire, so that one record can
    // be passed through many units.
    const Unit* target = order.target;
    const GlobePoint& place = target ? GetSeenPosition(*target, LocalPlayer) : order.point;
    // A unit isn't taken to fire from nearer than its minimum attack distance: at 30 km with a
    // minimum of 40, the weapons are judged at 40.
    const float distance = std::max(DistanceKmToLocation(armed, place), GetMinAttackDistance(armed, target));
    for (const MissileLoadEntry& entry : armed.Missiles) {
        const MissileType& weapon = *entry.type;
        // Too near for this weapon: with a minimum range of 50 km it drops out at a distance of
        // 40.
        if (distance < GetValueAgainstTarget(weapon, MinRangeProperty, armed, target, false)) continue;
        if (entry.Count <= 0 || !IsMissileTypeAllowed(weapon) || !IsLoadedMissileUsable(entry, LocalPlayer)) continue;
        const bool hurtsNobody = HasExplosionKinds(weapon, 1 << ExplosionEMP);
        if (hurtsNobody || !CanBeUsedAgainstType(weapon, target ? target->Type : nullptr)) continue;
        // A shot may land off its mark by its precision and then explode there. A blast of 10 km
        // with a precision of 2 reaches 12 km from the aim.
        const float km = GetBlastRange(weapon, armed) + GetProjectedValue(weapon, PrecisionProperty, &armed);
        // A ballistic weapon against a city comes down where the click was, so the choice of the
        // point within the city decides who is hit.
        const bool isGuided = target && !(target->City && weapon.Ballistic);
        // Strictly larger: among equals the first stays, and a weapon with no reach at all isn't
        // recorded.
        if (km > widest.km) widest = {&weapon, isGuided ? place : order.point, km};
    }
}

// Returns the unit that stands for the city's people, as the caller needs something with a name.
// Cities without such a unit are passed over.
const Unit* FindOwnCityStruck(const Blast& blast) {
    for (const auto& city : CurrentMap->Cities) {
        const Unit* people = city->CityUnit.reference;
        if (city->Owner != LocalPlayer || !people || !CanAffectUnit(*blast.weapon, people)) continue;
        // City and blast are both circles and touch when their middles are no further apart than
        // the sum of the radii: a blast of 12 km and a city of 8 km meet at up to 20 km.
        const float radius = GetCityRadius(GetPopulationScale(city->Population.reference));
        if (city->GetRangeDistanceTo(blast.place) <= blast.km + radius) return people;
    }
    return nullptr;
}

// With what is attacked where it stands. Who is under way may be elsewhere by then.
const Unit* FindOwnUnitStruck(const Orders& orders) {
    // Only the widest blast of all attackers is tested, not each one. That is one search round one
    // place, however many units are selected.
    Blast widest;
    for (const OrderPreview* attack : orders) {
        const UnitOrder& order = attack->orders.back();
        // A shot at a place has no target that could be under way, so it is kept.
        if (!IsAttack(attack) || (order.target && IsUnderway(*order.target))) continue;
        const Unit& attacker = GetAttacker(*attack);
        ConsiderBlasts(attacker, order, widest);
        for (const HostedEntry& guest : attacker.Hosted)
            if (!CanCarryType(*attacker.Type, *guest.unit->Type)) ConsiderBlasts(*guest.unit, order, widest);
    }
    if (!widest.weapon) return nullptr;
    // Units come before cities: the search through the cities is made only when no unit that the
    // weapon can affect is left in the list.
    std::vector<const Unit*> struck = ListSurfaceUnitsNear(widest.place, LocalPlayer, widest.km);
    std::erase_if(struck, [&](const Unit* unit) { return !CanAffectUnit(*widest.weapon, unit); });
    return struck.empty() ? FindOwnCityStruck(widest) : struck.front();
}

// A place is attacked whoever stands there.
std::string WarnOfHits(const Orders& orders) {
    constexpr int HitsOwnText = 3814, HitsPartnerText = 3815;
    // The blast is tried first, since it finds own units beside the target. Only then does the
    // unit under the mouse count, which is struck even if no weapon was found above.
    if (std::ranges::none_of(orders, IsAttack)) return "";
    if (const Unit* own = FindOwnUnitStruck(orders)) return Phrase(HitsOwnText, GetDisplayName(*own));
    const Unit* hovered = GetLiveHoveredHudUnit();
    // Strangers and enemies under the mouse are left to WarnOfWar; what passes is our own or an
    // ally's, and the text tells the two apart.
    if (!hovered || !IsPlayer(hovered->Owner) || IsNotAlliedWith(LocalPlayer, hovered->Owner)) return "";
    return Phrase(IsUnitOwnedByLocalPlayer(*hovered) ? HitsOwnText : HitsPartnerText, GetDisplayName(*hovered));
}

// ---- Ways that end early ----

std::string WarnOfLackOfFuel(const Orders& orders) {
    constexpr int NotAllReturnText = 4703;
    // Units with AutoReturn that merely go somewhere aren't counted as lost; they are left to the
    // question below whether they turn back. On an attack they do count.
    const auto lost = std::ranges::count_if(orders, [](const OrderPreview* order) {
        return !(GoesSomewhere(order->orders.back()) && order->unit->Type->AutoReturn) && CannotReturn(*order);
    });
    // With 2 of 3 lost the text says that not all return, with 3 of 3 that there is no return.
    // Turning back is mentioned only when nobody is lost.
    if (lost > 0) return Phrase(lost == std::ssize(orders) ? NoReturnText : NotAllReturnText);
    auto turnsBack = [](const OrderPreview* order) { return TurnsBackOnTheWay(*order); };
    return std::ranges::any_of(orders, turnsBack) ? Phrase(TurnsBackText) : "";
}

// Most units cross borders in the first peace; a treaty sends those on land home again.
bool MayStayOnClosedLand(const Unit& unit) {
    // A ship or an aircraft with the flag may stay at any time, a ground unit with it only while
    // the peace timer runs. Without the flag the answer is no for all classes.
    return unit.Type->CanCrossBorderDuringPeaceTime && (unit.Type->UnitClass != GroundClass || IsPeaceTimerActive());
}

std::string WarnOfClosedLand(const Orders& orders) {
    // Looks at each step, not just the last, because a way over several points may touch closed
    // land in the middle.
    for (const OrderPreview* order : orders)
        for (const UnitOrder& step : order->orders) {
            // For a launch it is the aircraft that arrives there, so it is judged instead of its
            // base. A launch that leads a landing is left out.
            const bool isSent = IsSending(step) && !step.opt.leadsLanding;
            const bool goes = GoesSomewhere(step) && !MayStayOnClosedLand(*order->unit);
            if (!isSent && !goes) continue;
            std::string closed = ExplainClosedLand(isSent ? *step.subject : *order->unit, step.point);
            if (!closed.empty()) return closed;
        }
    return "";
}

// Of aircraft that are launched, or have lost their home.
std::string WarnOfFullHost(const Orders& orders) {
    // The host in question is the one under the mouse, to which the click would bring the
    // aircraft.
    const Unit* host = GetLiveHoveredHudUnit();
    if (!host) return "";
    return FindFirst(orders, [&](const Unit& unit, const UnitOrder& last, const OrderPreview&) -> std::string {
        // A host that launches its own guest while the mouse rests on it isn't a destination.
        const bool launches = IsSending(last) && &unit != host;
        const Unit& aircraft = launches ? *last.subject : unit;
        // An aircraft already in the air matters only if it has no working home left; otherwise it
        // has a place to return to.
        const bool mayLand = launches || (GoesSomewhere(last) && !GetOperationalHost(aircraft));
        // Could take it but for the lack of room. A host that is unfit for this aircraft
        // altogether gives no warning here.
        const bool isFull =
            mayLand && aircraft.Type->AutoReturn && CouldHost(*host, aircraft) && !HasRoomLeft(*host, aircraft);
        return isFull ? Explain(OrderRefusal::NoRoom, aircraft, last.point, host) : "";
    });
}

// ---- Cities ----

// That sends it away: its own, or its leader's.
const UnitOrder* FindOrderThatMoves(const Orders& orders, const Unit& unit) {
    // Without a leader the second comparison is with null and matches no unit. The result points
    // into the preview list and lives no longer than that.
    const Unit* leader = GetLeaderToFollow(unit);
    const auto found = std::ranges::find_if(orders, [&](const OrderPreview* order) {
        const OrderKind kind = order->orders.back().kind;
        return (order->unit == &unit || order->unit == leader) &&
               (kind == otGoto || kind == otAttack || kind == otBoard);
    });
    return found == orders.end() ? nullptr : &(*found)->orders.back();
}

// Who attacks goes no further than its weapons need.
bool Leaves(const Unit& troop, const UnitOrder& order, const Unit& city) {
    // A weapon range below zero counts as none, or it would shrink the radius within which the
    // troop still holds the city.
    const float reach = order.kind == otAttack ? std::max(0.0f, EvaluateWeaponRange(troop, order.target, {})) : 0;
    // Take an occupation radius of 50 km and weapons that reach 30. An attack on a point 70 km
    // from the city keeps the troop there, as 70 is below 80; a move to the same point leaves it,
    // as 70 is above 50.
    return city.Position.DistanceTo(order.point) * KmPerRadian >= troop.Type->OccupationRadius + reach;
}

// A taken city goes back to its nation unless somebody holds it until its region changes hands.
std::string WarnOfCitiesLeft(const Orders& orders) {
    constexpr int NobodyStaysText = 3738;
    std::string cities;
    for (const auto& city : CurrentMap->Cities) {
        const Unit* taken = city->CityUnit.reference;
        if (!taken || !IsTaken(*taken)) continue;
        // Both are gathered over the troops round one city; the order in which they are listed
        // doesn't matter.
        bool left = false, held = false;
        for (const UnitRefNode& node : taken->PotentialBlockers) {
            // Allied troops hold a city as well as our own, so they are counted too.
            if (!node.unit || !IsPlayer(node.unit->Owner) || IsNotAlliedWith(LocalPlayer, node.unit->Owner)) continue;
            // A troop without an order that moves it stays and holds the city. One such troop is
            // enough: if two of three leave, there is no warning.
            const UnitOrder* order = FindOrderThatMoves(orders, *node.unit);
            (order && Leaves(*node.unit, *order, *taken) ? left : held) = true;
        }
        // A city that nobody held anyway isn't mentioned, since these orders change nothing there.
        if (left && !held) cities += (cities.empty() ? "" : ", ") + city->ShownName;
    }
    return cities.empty() ? "" : Phrase(NobodyStaysText, cities);
}

// Empty both when the target can be had without war and when it can't be had at all, so an empty
// answer doesn't mean that it is free.
std::string ExplainNeededWar(const Unit& target) {
    const bool needsWar = FindTaking(LocalPlayer, target) == Taking::NeedsWar;
    return needsWar ? Phrase(NeedsWarText, PlayerTable[target.Owner].ResolvedName) : "";
}

// The left button shells a city or a base; who wants to have it uses the other one.
std::string TellHowToTake(const Orders& orders) {
    // Only the leading unit's order is asked. front() is valid because FindWarning passes no empty
    // list.
    const Unit* target = orders.front()->orders.back().target;
    return target && IsAttack(orders.front()) ? ExplainTaking(*target) : "";
}

// From far above a place near a city looks like the city.
std::string TellWhyNoSiege(const Orders& orders) {
    constexpr int TooFarText = 3703;
    constexpr float NearKm = 150;
    const UnitOrder& order = orders.front()->orders.back();
    // For a launch the troop that is sent has to be able to besiege, not the carrier.
    const Unit& unit = IsSending(order) ? *order.subject : *orders.front()->unit;
    const Unit* hovered = GetLiveHoveredHudUnit();
    const bool isLesson = IsSending(order) && IsTutorialRunning();  // which says where
    if (!Besieges(unit) || isLesson || !(IsSending(order) || order.kind == otGoto)) return "";
    // Over a city the click already means that city, and over a target that needs a war the reason
    // is the war. In neither case is distance the explanation.
    if (hovered && (hovered->City || !ExplainNeededWar(*hovered).empty())) return ExplainNeededWar(*hovered);
    const City* nearest = nullptr;
    // Starts at the limit and shrinks with each nearer city, so one variable both excludes what is
    // too far and finds the nearest.
    float distance = NearKm;
    for (const auto& city : CurrentMap->Cities)
        if (const float km = city->Position.DistanceTo(order.point) * KmPerRadian;
            km < distance && city->CityUnit.reference) {
            distance = km;
            nearest = city.get();
        }
    // Being too far away explains nothing if the nearest city is already taken or couldn't be
    // taken from close by either.
    if (!nearest || IsTaken(*nearest->CityUnit.reference) ||
        FindTaking(LocalPlayer, *nearest->CityUnit.reference) != Taking::Free)
        return "";
    // With an occupation radius of 50 km a click 90 km from the city gets the text. At 40 km the
    // troop is near enough, and at 200 km no city was found above.
    return distance > unit.Type->OccupationRadius ? Phrase(TooFarText, nearest->ShownName) : "";
}

// ---- Weapons ----

std::string TellOfHarmlessFire(const Orders& orders) {
    constexpr int HarmlessShellsText = 4950, HarmlessBelowText = 4907;
    // One order that may do harm keeps this silent. After it, the leading unit is known to have a
    // target, so the result can be dereferenced below.
    if (!std::ranges::all_of(orders, FindTargetStruckInVain)) return "";
    const OrderPreview* leading = orders.front();
    return Phrase(FindTargetStruckInVain(leading)->City ? HarmlessShellsText : HarmlessBelowText,
                  GetDisplayName(*leading->unit));
}

// A base or a carrier sends whoever is armed against the unit, until that is destroyed.
bool SendsNuclearWeapons(const OrderPreview* order) {
    // A guest counts if it flies, has no conventional weapon against the target, yet finds one to
    // strike with that isn't banned. Shots at a place and at cities are left out.
    const UnitOrder& attack = order->orders.back();
    const Unit* target = attack.kind == otAttack ? attack.target : nullptr;
    return target && !target->City && std::ranges::any_of(order->unit->Hosted, [&](const HostedEntry& hosted) {
               const Unit& guest = *hosted.unit;
               return IsFlyingClass(guest.Type->UnitClass) && !HasConventionalWeaponAgainst(guest, *target) &&
                      FindStrikeCapableType(guest, target, attack.point, {.includeHosted = false}) &&
                      !AreWeaponsBanned(guest, guest.Missiles, target);
           });
}

std::string WarnOfNuclearWeapons(const Orders& orders) {
    constexpr int NuclearTooText = 4862;
    return std::ranges::any_of(orders, SendsNuclearWeapons) ? Phrase(NuclearTooText) : "";
}

std::string WarnOfBannedWeapons(const Orders& orders) {
    // Spoken only if all hold fire: one attacker with a permitted weapon, or one order that is no
    // attack, keeps it silent.
    auto holdsFire = [](const OrderPreview* order) {
        const Unit& attacker = GetAttacker(*order);
        return IsAttack(order) && AreWeaponsBanned(attacker, attacker.Missiles, order->orders.back().target);
    };
    return std::ranges::all_of(orders, holdsFire) ? Phrase(HoldsFireText) : "";
}

std::string TellOfFirstPeace(const Orders& orders) {
    return std::ranges::any_of(orders, IsAttack) ? FormatPeaceCountdownText() : "";  // till then it waits
}

// An armed aircraft that can't hurt its target only flies there.
std::string TellOfHarmlessFlight(const Orders& orders) {
    return FindFirst(orders, [](const Unit&, const UnitOrder& last, const OrderPreview& launch) -> std::string {
        // A strike does harm and needs no explanation; without a target there is nothing that the
        // aircraft could fail to hurt.
        if (!IsSending(last) || !last.target || IsStrike(launch)) return "";
        const Unit &aircraft = *last.subject, &target = *last.target;
        if (!IsPlayer(target.Owner) || !IsNotAlliedWith(LocalPlayer, target.Owner)) return "";
        // Of an unarmed aircraft nobody expects an attack, so it flies there without comment.
        const bool isArmed = IsFlyingClass(aircraft.Type->UnitClass) && !aircraft.Missiles.empty();
        return isArmed && EvaluateWeaponRange(aircraft, &target, {}) <= 0 ? ExplainNoAttack(aircraft, target) : "";
    });
}

// ---- Buildings ----

// A box around troops may hold some.
std::string WarnOfRelocations(const Orders& orders) {
    constexpr int RelocatesText = 3813, AircraftOutText = 3745, MostNames = 3;
    std::string names;
    int count = 0;
    bool isAnyOut = false;
    for (const OrderPreview* order : orders) {
        if (order->orders.back().kind != otDisassemble) continue;
        // Stands before the limit on names, so that aircraft out from the fifth building still
        // change the text.
        isAnyOut |= !order->unit->LaunchedHosted.empty();
        // The count goes on after the names stop: five buildings give three names and then the
        // dots, three give just the names.
        if (++count <= MostNames) names += (names.empty() ? "" : ", ") + GetDisplayName(*order->unit);
    }
    if (count > MostNames) names += ", ...";
    return count == 0 ? "" : Phrase(isAnyOut ? AircraftOutText : RelocatesText, names);
}

// ---- What others do, or the unit itself afterwards ----

std::string TellOfReturnToPlan(const Orders& orders) {
    return FindFirst(orders, [](const Unit& unit, const UnitOrder& last, const OrderPreview&) {
        // With a launch the unit itself stays where it is, so its plan has nothing to take back.
        return IsSending(last) ? "" : ExplainReturnToPlan(unit);
    });
}

// Members that are sent off without their leader come back to him.
std::string TellOfReturnToLeader(const Orders& orders) {
    constexpr int BackToLeaderText = 3695;
    return FindFirst(orders, [](const Unit& unit, const UnitOrder& last, const OrderPreview&) {
        const Unit* leader = last.kind == otGoto || last.kind == otAttack ? GetLeaderToFollow(unit) : nullptr;
        // Silent if the leader is selected along with the member, or belongs to another player.
        const bool comesBack = leader && !leader->Selected && IsUnitOwnedByLocalPlayer(*leader);
        return comesBack ? Phrase(BackToLeaderText, GetDisplayName(*leader)) : "";
    });
}

// Looks at what this unit has launched, not at its own orders.
bool HasAttackersOut(const Unit& unit) {
    return std::ranges::any_of(unit.LaunchedHosted, [](const UnitRefNode& launched) {
        return launched.unit && HasOrderOfKind(*launched.unit, otAttack);
    });
}

// A group breaks off its attacks when its leader moves, and with it all that it has sent out.
std::string TellOfAircraftCalledBack(const Orders& orders) {
    constexpr int CalledBackText = 3812;
    return FindFirst(orders, [](const Unit& unit, const UnitOrder& last, const OrderPreview&) {
        const bool leads = last.kind == otGoto && unit.Group && unit.Group->leader == &unit;
        // Without a group or as a mere member `leads` is false, which also guards the access to
        // the group. Aircraft of the other members count, as they are called back with his.
        const bool callsBack =
            leads && (HasAttackersOut(unit) || std::ranges::any_of(unit.Group->members, [](const auto& member) {
                          return member.unit && HasAttackersOut(*member.unit);
                      }));
        return callsBack ? Phrase(CalledBackText) : "";
    });
}

// Who waits for somebody ends what he was doing.
std::string TellOfHostThatWaits(const Orders& orders) {
    constexpr int WaitsInsteadText = 5152;
    return FindFirst(orders, [](const Unit& unit, const UnitOrder& board, const OrderPreview&) {
        // Must be known before the target is dereferenced below: only a boarding agreed as a
        // meeting, to which the unit travels, has somebody waiting.
        const bool isAwaited = board.kind == otBoard && board.opt.meeting && board.opt.unitTravels;
        const bool endsOrders =
            isAwaited && std::ranges::any_of(GetLatestOrders(*board.target), [](const UnitOrder& order) {
                // Orders that the host gave itself don't count, because the player loses nothing
                // that he asked for.
                return !order.automatic &&
                       (order.kind == otGoto || order.kind == otAttack || order.kind == otDisassemble);
            });
        return endsOrders ? Phrase(WaitsInsteadText, GetDisplayName(*board.target), GetDisplayName(unit)) : "";
    });
}

// A move ends what was agreed, an attack only delays it.
std::string TellOfBoardingAfterwards(const Orders& orders) {
    constexpr int ThenAboardText = 3811;
    return FindFirst(orders, [](const Unit& unit, const UnitOrder& last, const OrderPreview&) {
        // Looks for a boarding that was ordered before this attack, not for one in the preview.
        const UnitOrder* board = last.kind == otAttack ? FindOrderOfKindAnyList(unit, otBoard) : nullptr;
        return board && board->target ? Phrase(ThenAboardText, GetDisplayName(unit), GetDisplayName(*board->target))
                                      : "";
    });
}

// A further place, too, ends the wait at the port.
std::string TellOfEndOfLoading(const Orders& orders) {
    constexpr int GoesOnText = 4935;
    return FindFirst(orders, [](const Unit& unit, const UnitOrder& last, const OrderPreview&) {
        const bool endsWait =
            last.kind == otGoto && last.opt.queued && unit.State & (WaitsForGuests | WaitsForMissiles);
        return endsWait ? Phrase(GoesOnText, GetDisplayName(unit)) : "";
    });
}

// What players regret most stands first.
constexpr std::string (*Warnings[])(const Orders&) = {
    WarnOfWar,
    WarnOfHits,
    WarnOfRelocations,
    WarnOfFullHost,
    WarnOfLackOfFuel,
    WarnOfCitiesLeft,
    WarnOfClosedLand,
    WarnOfNuclearWeapons,
    WarnOfBannedWeapons,
    TellOfReturnToPlan,
    TellOfReturnToLeader,
    TellOfAircraftCalledBack,
    TellOfHostThatWaits,
    TellOfBoardingAfterwards,
    TellOfEndOfLoading,
    TellHowToTake,
    TellOfHarmlessFire,
    TellOfHarmlessFlight,
    TellOfFirstPeace,
    TellWhyNoSiege,
};

}  // namespace

std::string FindWarning(const std::list<OrderPreview>& orders) {
    // Refused orders won't be given, so they can't cost anything. Left in, they would also spoil
    // the counts and the questions whether all units do something.
    Orders given;
    for (const OrderPreview& order : orders)
        if (order.refusal.empty()) given.push_back(&order);
    // The functions rely on this: some take front(), and all_of is true for an empty list, which
    // would make WarnOfBannedWeapons speak about nobody.
    if (given.empty()) return "";
    // Functions further down aren't run once there are words, so a new one has to be placed by its
    // importance.
    for (const auto& explain : Warnings)
        if (std::string words = explain(given); !words.empty()) return words;
    return "";
}

std::string ExplainTaking(const Unit& target) {
    constexpr int TakeCityText = 3729;
    const Unit* first = GetSelectedUnit();
    auto besieges = [](const Unit* unit) { return Besieges(*unit); };
    // One unit that besieges is enough, be it the first selected or another in the list.
    if (!first || !(besieges(first) || std::ranges::any_of(GetSelectedUnitList(), besieges))) return "";
    if (const std::string needsWar = ExplainNeededWar(target); !needsWar.empty()) return needsWar;
    // What our side has taken already needs no advice, even if it still counts as free to take.
    const bool isFree = FindTaking(LocalPlayer, target) == Taking::Free && !IsTakenBySideOf(target, LocalPlayer);
    return isFree ? Phrase(TakeCityText) : "";
}

std::string ExplainReturnToPlan(const Unit& unit) {
    constexpr int BackToPlanText = 3883;
    const StrategicPlan* plan = FindPlanWithWaveFor(unit);
    return plan ? Phrase(BackToPlanText, plan->GetDisplayName()) : "";
}
