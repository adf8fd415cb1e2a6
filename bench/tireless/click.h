/*
 * Compares a click with what the pointer and the answer said of it, and complains where they
 * contradict the orders that came of it. A Click is filled before it is judged; ClickJudge reads
 * it by reference and changes nothing in it. Judge looks at the click as a whole first, then at
 * the given orders by their kind, and at last at the words of a refusal. Relations, positions and
 * the current tick are read from the running game, so a click has to be judged in the tick in
 * which it was made. What is found goes to Complain, which counts it by kind.
 */
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "complaints.h"
#include "hud/hud.h"
#include "hud/units/command_panel.h"
#include "hud/units/panel_toggles.h"
#include "nav/path_search.h"
#include "reading.h"
#include "rules/missiles/missile_type.h"
#include "rules/missiles/targeting.h"
#include "rules/units/hosting.h"
#include "session/view/refusals.h"
#include "state/map/map_struct.h"
#include "state/units/route.h"
#include "ui/input.h"
#include "units/hosting/unit_stock.h"
#include "units/movement/reach.h"
#include "units/orders/cursor.h"
#include "units/orders/new_orders.h"
#include "units/placement.h"
#include "units/sieges/siege.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "world/access.h"

// A click of the tireless player, and what is wrong with it at once.

struct GivenOrder {
    // The one that has the order. In a launch this is the host, and order.subject is the guest
    // that it sends off.
    Unit* unit = nullptr;
    UnitOrder order;
};

// Starts as a left click with no button armed and nobody selected. Before it is judged, selected
// needs at least one unit if the click was refused, was accepted without giving an order, or had
// the disabled pointer: the judge takes the first of them.
struct Click {
    std::string how{};
    std::vector<Unit*> selected{};
    int button = -1;  // armed
    bool right = false;
    Unit* hovered = nullptr;
    GlobePoint place;
    PointerWords pointer{};
    // Outcomes holds just this unit to the arrival that the pointer announced. Others who got an
    // order by the same click have no announced time.
    const Unit* timed = nullptr;  // whose time the pointer tells
    Answer answer{};
    std::vector<GivenOrder> given{};
    std::vector<std::string> calledOff{};  // orders of units that weren't selected

    bool HasSelected(const Unit* unit) const { return std::ranges::count(selected, unit) > 0; }
    // Shares a group with somebody selected. The test of unit.Group comes first because two units
    // without a group would otherwise count as one group.
    bool IsLedBySelected(const Unit& unit) const {
        return unit.Group &&
               std::ranges::any_of(selected, [&](const Unit* other) { return other->Group == unit.Group; });
    }
};

class ClickJudge {
  public:
    // Keeps a reference, so the click must outlive its judge.
    explicit ClickJudge(const Click& click) : click(click) {}

    void Judge() const {
        // A click may leave "given" empty although a selected unit has a pending order or one
        // created in this tick. "again" stands for that, and keeps such a click from being taken
        // for one that did nothing.
        const bool pressed = !click.given.empty(), again = std::ranges::any_of(click.selected, HasNewOrder);
        // An answer can be both refused and accepted, and then somebody does go. Such a mixed
        // answer doesn't count as a refusal.
        const bool refused = click.right && click.answer.refused && !click.answer.accepted;
        if (!click.right && click.pointer.shape == CursorDisabled && pressed)
            Complain("the pointer forbids it, the click orders it", click.how);
        if (!click.right && click.pointer.OffersAnOrder() && !pressed && !again && !click.answer.asks)
            Complain("the pointer offers it, the click does nothing", click.how);
        // Whatever the answer says must stand word for word in the pointer's text. An empty answer
        // is found at position 0 of any text and so passes.
        if (!click.right && pressed && click.pointer.text.find(click.answer.text) == std::string::npos)
            Complain("the pointer warns of something else than the click", click.how);
        if (click.answer.asks && click.hovered && HasTreaty(click.hovered->Owner))
            Complain("asks about a war that a treaty forbids", click.how);
        if (click.answer.accepted && !pressed && !again)
            Complain("accepted, but nobody has an order", click.how + "; " + Describe(*click.selected.front()));
        if (refused && pressed) Complain("refused, but somebody goes", click.how);
        if (refused && click.answer.text.empty()) Complain("refused without a word", click.how);
        if (!click.calledOff.empty() && click.answer.text.empty())
            Complain("calls off what others do", click.calledOff.front() + " after " + click.how);
        // One click can give orders of several kinds to several units, and each is judged by
        // itself. A launch without a subject is passed over, since JudgeLaunch needs the guest.
        for (const auto& [unit, order] : click.given) {
            if (order.kind == otAttack) JudgeAttack(*unit, order);
            if (order.kind == otDisassemble) JudgeRelocation(*unit);
            if (order.kind == otGoto || order.kind == otBoard) JudgeMove(*unit, order);
            if (order.kind == otLaunchAircraft && order.subject) JudgeLaunch(*unit, order);
        }
        JudgeRefusal();
    }

    // Locked ones say why.
    static void JudgeButtons(const std::string& who) {
        // Without a list the single selected unit takes its place, so that units.front() below has
        // something to give.
        std::vector<Unit*> units = GetSelectedUnitList();
        if (units.empty()) units = {GetSelectedUnit()};
        enum { FullyLoadedText = 3543, NobodyAboardText = 3547 };
        for (int button = 0; button < PanelButtonCount; button++) {
            const PanelCommand& command = TheHud().toggles.commands[button];
            if (!command.locked) continue;
            // One unit that still has room for missiles is enough to disprove the words for the
            // whole selection. The first one found is named.
            const auto lacking = std::ranges::find_if(units, [](Unit* unit) { return !IsFullyLoaded(*unit, false); });
            if (Says(command.refusal, FullyLoadedText) && lacking != units.end())
                Complain("\"fully loaded\" is said of who isn't", GetDisplayName(**lacking) + " of " + who);
            // Held against the game for a single unit and the first launch button alone, when
            // somebody is hosted and yet no hosted type is listed for command. With several units
            // or at a later button the words may mean something narrower.
            if (Says(command.refusal, NobodyAboardText) && units.size() == 1 && button == FirstLaunchButton &&
                !units.front()->Hosted.empty() && ListCommandedHostedTypes(*units.front()).empty())
                Complain("\"None is aboard\", but somebody is", who);
        }
    }

  private:
    // Pending orders count as new whatever they are. Among the current ones the tick of creation
    // decides, so an order from an earlier tick doesn't.
    static bool HasNewOrder(const Unit* unit) {
        return unit->PendingOrders || std::ranges::any_of(unit->CurrentOrder, [](const UnitOrder& order) {
                   return order.created >= FreeMatch::Tick();
               });
    }

    void JudgeAttack(const Unit& unit, const UnitOrder& order) const {
        const std::string type = " (" + unit.Type->Name + ")";
        // An order at a bare point is judged by who is found near it. If nobody is, the owner of
        // the land under the point takes the victim's place.
        const Unit* meant = order.target ? order.target : FindAt(order.point);
        const int owner = meant ? meant->Owner : GetTerritoryOwnerAt(order.point.mapX, order.point.mapY);
        const std::string& warning = click.pointer.text;
        // The pointer has one text for possibly several victims. So a warning of own hits or of
        // war is accepted for a friend as well, and so is an attack with nobody under the pointer.
        const bool isTold = !click.hovered || TellsOfOwnHits(warning) || WarnsOfWar(warning);  // the dearest alone
        // Friends leave the method here or in the next line, told or not. The checks of treaty and
        // peace below therefore deal with others alone.
        if (meant && IsFriend(meant->Owner) && isTold) return;
        if (meant && IsFriend(meant->Owner))
            return Complain("attacks a friend", NameOf(*meant) + type + " after " + click.how);
        // Land that belongs to no player has nobody to wrong, and neither has open water with
        // nobody on it.
        if (!IsPlayer(owner) || (!meant && IsWaterAt(order.point.mapX, order.point.mapY))) return;
        const std::string what = PlayerTable[owner].ResolvedName + type + " after " + click.how;
        // Either side can be of a type that starts no war. That excuses an attack in peace, but
        // not one against a treaty, which is tested before it.
        const bool isNoReason =
            unit.Type->DoesNotTriggerWarOnAttack || (meant && meant->Type->DoesNotTriggerWarWhenAttacked);
        if (HasTreaty(owner))
            Complain("attacks in spite of a treaty", what);
        else if (!isNoReason && IsAtPeaceWith(LocalPlayer, owner) && !HasSurrendered(owner) && !WarnsOfWar(warning))
            Complain("attacks who is at peace, and nothing said so", what);
    }
    // A city within 3 km goes before any unit there. Among units the first in the list is taken,
    // not the nearest, and null means that nobody is near.
    static const Unit* FindAt(const GlobePoint& point) {
        constexpr float nearKm = 3;
        for (const auto& city : CurrentMap->Cities)
            if (KmBetween(city->Position, point) < nearKm) return city->CityUnit.reference;
        const std::vector<Unit*> there =
            ListUnits([&](const Unit& unit) { return unit.OnMap && KmBetween(unit.Position, point) < nearKm; });
        return there.empty() ? nullptr : there.front();
    }

    // Nothing is wrong if the pointer already showed that the building would be taken apart.
    // Otherwise one click can earn both complaints below: for a box selection, and for a click
    // that was likely meant for the guests.
    void JudgeRelocation(const Unit& unit) const {
        if (click.pointer.shape == CursorDisassemble) return;
        const std::string what = GetDisplayName(unit) + " after " + click.how;
        enum { RelocatesText = 3813 };
        const bool isTold = Says(click.answer.text, RelocatesText);
        if (click.selected.size() > 1 && !isTold) Complain("a box takes a building apart", what);
        // With a launch button armed even a spoken warning is no excuse. Without one it is, and
        // the complaint needs guests that are out or a launch still among the orders.
        if (click.button >= CommandLaunchFirst ||
            (!isTold && (!unit.LaunchedHosted.empty() || FindOrderOfKind(unit, otLaunchAircraft))))
            Complain("one click too many takes a building apart", what);
    }

    void JudgeMove(const Unit& unit, const UnitOrder& order) const {
        // Left to a single aircraft sent to a bare place with no word in answer. A full range of 0
        // is passed over, and the shift key is read as it is now, so it must still be as it was at
        // the click.
        if (click.right && order.kind == otGoto && !order.target && unit.Type->AutoReturn &&
            click.answer.text.empty() && click.selected.size() == 1 && !IsShiftDown() && GetFullRange(unit) > 0 &&
            !CanReachAndReturnToHost(unit, click.place.vector))
            Complain("sends an aircraft beyond its fuel without a word", Describe(unit) + " after " + click.how);
        constexpr float sameKm = 3;
        // The way is searched just for orders whose point lies within 3 km of the target. A point
        // farther off, such as one between two who meet, isn't tested here.
        const bool goesToSomebody = (order.opt.toBase || order.opt.unitTravels) && order.target &&
                                    order.target->OnMap && !IsFlyingClass(unit.Type->UnitClass) &&
                                    KmBetween(order.point, order.target->Position) < sameKm;
        Route way;
        if (goesToSomebody && !FindPathForUnit(way, *CurrentMap, unit.Position, order.point, &unit, true, true))
            Complain("sends somebody where no way leads", Describe(unit) + " after " + click.how);
    }

    // The guest strikes, so its type and its missiles count and not the host's. A guest that goes
    // to take the target, or has no round for it, starts nothing here. A warning may stand in the
    // pointer or in the answer.
    void JudgeStrike(const Unit& host, const Unit& guest, const Unit& target) const {
        const int owner = target.Owner;
        const bool isAtPeace = IsPlayer(owner) && IsAtPeaceWith(LocalPlayer, owner) && !HasTreaty(owner);
        if (isAtPeace && !guest.Type->DoesNotTriggerWarOnAttack && !HasSurrendered(owner) &&
            !GoesToTake(guest, target) && HasWeaponAgainst(guest, target) && !WarnsOfWar(click.pointer.text) &&
            !WarnsOfWar(click.answer.text))
            Complain("launches at who is at peace, and nothing said so", GetDisplayName(host) + " after " + click.how);
    }

    void JudgeLaunch(const Unit& unit, const UnitOrder& order) const {
        const Unit& guest = *order.subject;
        if (order.target) JudgeStrike(unit, guest, *order.target);
        // With a target the point is no landing place to be tested, and leadsLanding exempts it as
        // well.
        if (order.target || order.opt.leadsLanding) return;
        // An empty reason means that the guest may enter. Otherwise the answer must be that very
        // reason, or tell of closed land.
        if (const std::string reason = ExplainNoEntry(guest, order.point);
            !reason.empty() && click.answer.text != reason && !TellsOfClosedLand(click.answer.text))
            Complain("sends somebody where he can't go", GetDisplayName(guest) + ": " + reason + " after " + click.how);
    }

    void JudgeRefusal() const {
        // Goes on if the click was refused, or if the pointer forbade it before. The answer's
        // words are taken for the first case, the pointer's for the second.
        if (!click.answer.refused && click.pointer.shape != CursorDisabled) return;
        const std::string& words = click.answer.refused ? click.answer.text : click.pointer.text;
        // The first selected unit stands for all where the words are compared with a type or its
        // missiles.
        const Unit& unit = *click.selected.front();
        enum { NeedsLandText = 3500, NeedsWaterText = 3501, NoWeaponText = 2386 };
        if (Says(words, NeedsLandText) && unit.Type->UnitClass == GroundClass &&
            SuitsTerrainAt(click.place.mapX, click.place.mapY, *unit.Type))
            Complain("\"Only on land\" is said of land", click.how);
        if (Says(words, NeedsLandText) && click.hovered && IsOwn(*click.hovered) && IsShip(*click.hovered) &&
            CanCarryType(*click.hovered->Type, *unit.Type))
            Complain("\"Only on land\" is said of a ship", click.how);
        if (Says(words, NeedsWaterText) && IsWaterAt(click.place.mapX, click.place.mapY))
            Complain("\"Only at sea\" is said of the sea", click.how);
        // Whoever has troops aboard could put them ashore. The complaint needs this of everybody
        // selected, since one without troops makes the words true for himself.
        if (click.right && click.answer.refused && Says(words, NeedsWaterText) &&
            std::ranges::all_of(click.selected, HasTroops))
            Complain("\"Only at sea\" is said to who has troops aboard", click.how);
        // With a launch button armed the words concern the guests and not this unit, so those are
        // left out. No armed button is -1 and passes the comparison.
        if (Says(words, NoWeaponText) && click.hovered && click.selected.size() == 1 &&
            click.button < CommandLaunchFirst && HasWeaponAgainst(unit, *click.hovered))
            Complain("\"No weapon\" is said of who has one", click.how);
    }
    static bool HasTroops(const Unit* unit) {
        return std::ranges::any_of(unit->Hosted,
                                   [](const HostedEntry& guest) { return guest.unit->Type->UnitClass == GroundClass; });
    }
    // A missile type with a count of 0 doesn't help. There must be a round left that can be used
    // against the target's type.
    static bool HasWeaponAgainst(const Unit& unit, const Unit& target) {
        return std::ranges::any_of(unit.Missiles, [&](const MissileLoadEntry& entry) {
            return entry.Count > 0 && CanBeUsedAgainstType(*entry.type, target.Type);
        });
    }

    const Click& click;
};
