/*
 * Watches a running world for states that the rules of play don't allow. Look makes the given
 * world current, goes through units, cities and players, and returns the first broken rule as
 * text. Some rules break at once, such as a city that gains people; these go through Break. Others
 * may be broken for a short time, and Suspect reports them only when they last. Both need memory
 * between looks, so the same object has to be used for the whole game.
 */
#pragma once

// What is true in any game at any time. A test looks now and then, between two ticks of the world that decides.

#include <map>
#include <set>
#include <string>

#include "core/threads/world_slot.h"
#include "players/economy/statistics.h"
#include "rules/technologies/research.h"
#include "rules/units/unit_type.h"
#include "session/view/refusals.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/technology.h"
#include "state/units/dummy_units.h"
#include "state/units/unit.h"
#include "state/units/unit_group.h"
#include "state/world_state.h"
#include "units/hosting/hosting.h"
#include "units/orders/forms.h"
#include "units/orders/new_orders.h"
#include "units/tick/step_tools.h"
#include "units/unit_queries.h"

class RulesOfPlay {
  public:
    // Gives the first rule that is broken, and by whom; empty while all hold.
    std::string Look(WorldState& world) {
        // The checks below reach the world through GetCurrentWorld and CurrentWorldHalf, so it has
        // to be set before any of them.
        const WorldScope scope(&world);
        // The exchange stores the new tick and gives back the old one. After a step back in time a
        // city may rightly have more people than last seen, and a technology may be unknown again.
        if (std::exchange(m_tick, world.tick) > world.tick) m_people.clear(), m_known.clear();  // an earlier time again
        m_broken.clear();
        for (const UnitNode& node : world.units) LookAt(*node.unit);
        LookForLostOnes(world);
        LookAtCities();
        for (int player = 0; player < PlayerCount; player++) {
            LookAtKnowledge(player);
            LookAtTreaties(player);
            if (PlayerTable[player].Active) LookAtQueues(player);
        }
        // Forgets faults that this look didn't find, so that one that comes back starts counting
        // from zero. This has to follow all the checks, as they renew the tick by which it is
        // decided.
        std::erase_if(m_faults, [this](const auto& entry) { return entry.second.seen != m_tick; });
        return m_broken;
    }

  private:
    // Who has died leaves the lists with the next tick.
    static constexpr int64_t Moment = 10, AWhile = 300, Long = 8000;

    // When the fault began in its present state, when it was last found, and a number that stands
    // for that state.
    struct Fault {
        int64_t since, seen;
        double state;
    };

    // What may not last longer. It begins anew with each new state.
    void Suspect(const char* fault, uint32_t subject, int64_t ticks, double state, auto&& describe) {
        // An entry that exists is left as it is, so its start survives from look to look. With a
        // start at tick 100 and 300 ticks allowed, tick 400 still passes and 401 is reported.
        Fault& known = m_faults.try_emplace({fault, subject}, m_tick, m_tick, state).first->second;
        if (known.state != state) known = {m_tick, m_tick, state};
        known.seen = m_tick;
        // The description is built only when it is needed, and only for the first broken rule.
        if (m_tick - known.since > ticks && m_broken.empty())
            m_broken = describe() + " " + fault + " since tick " + std::to_string(known.since);
    }
    // Without a state of its own the fault keeps 0 and its time runs until it is gone.
    void Suspect(const char* fault, const Unit& unit, int64_t ticks, double state = 0) {
        Suspect(fault, unit.UID, ticks, state, [&] { return Describe(unit); });
    }
    // Begins with a blank and is empty for no unit, so that it can be put into a text anywhere.
    static std::string NameOf(const Unit* unit) {
        return unit ? " " + unit->Type->Name + " " + std::to_string(unit->UID) : "";
    }
    // An order reads as its kind and packed options, an "a" if it was automatic, whom it concerns
    // and how far away its point is, such as " [3/0a Tank 17 in 12 km]".
    static std::string Describe(const Unit& unit) {
        std::string text = "Player " + std::to_string(unit.Owner) + "'s" + NameOf(&unit);
        if (unit.Host) text += " of" + NameOf(unit.Host);
        for (const MissileLoadEntry& entry : unit.Missiles)
            text += ", " + std::to_string(entry.Count) + " " + entry.type->Name;
        for (const UnitOrder& order : unit.CurrentOrder)
            text += " [" + std::to_string(order.kind) + "/" + std::to_string(PackOptions(order)) +
                    (order.automatic ? "a" : "") + NameOf(order.target) + NameOf(order.subject) + " in " +
                    std::to_string(int(DistanceKmToLocation(unit, order.point))) + " km]";
        return text;
    }

    // ---- Units ----

    void LookAt(const Unit& unit) {
        // Nothing more is asked of the dead, so the other checks can count on a living unit.
        if (!IsAlive(unit)) return Suspect("is dead and still on the map", unit, Moment);
        // A ban makes units weaker than they were built.
        if (CurrentMap->BannedTechnologies.empty()) {
            // A thousandth more is allowed for rounding: at a full power of 100 up to 100.1
            // passes.
            if (unit.power > 1.001f * GetFullPower(unit)) Suspect("is stronger than it can be", unit, Moment);
            if (const float full = GetFullRange(unit); full > 0 && unit.RangeLeft > 1.001f * full)
                Suspect("has more fuel than it can hold", unit, Moment);
        }
        LookAboard(unit);
        for (const UnitRefNode& away : unit.LaunchedHosted)
            if (!away.unit || !IsOperational(*away.unit)) Suspect("expects the dead back", unit, Moment);
        if (const UnitGroup* group = unit.Group) {
            if (!group->leader || !IsAlive(*group->leader)) Suspect("follows the dead", unit, Moment);
            for (const UnitGroupMember& member : group->members)
                if (!member.unit || !IsAlive(*member.unit)) Suspect("has the dead in its group", unit, Moment);
        }
        if (IsPlane(unit)) LookAtHome(unit);
        // The orders must be known not to be empty before the other two are asked, since both read
        // the first one.
        if (!unit.CurrentOrder.empty() && !WaitsForOthers(unit) && !KeepsWatch(unit))
            Suspect("doesn't go on", unit, Long, StateOf(unit));
    }

    // Whoever can be named is on the map, aboard or in reserve, or dead and not yet forgotten.
    void LookForLostOnes(const WorldState& world) {
        std::set<const Unit*> known(DummyUnits.head.begin(), DummyUnits.head.end());
        // Takes itself as a parameter to be able to call itself, so guests of guests are known
        // too.
        const auto add = [&](auto& self, const Unit& unit) -> void {
            known.insert(&unit);
            for (const HostedEntry& entry : unit.Hosted) self(self, *entry.unit);
        };
        for (const UnitList* list : {&world.units, &world.missiles})
            for (const UnitNode& node : *list) add(add, *node.unit);
        for (const UnitList* list :
             {&world.killedUnits, &world.killedMissiles, &world.retiredUnits, &world.retiredMissiles})
            for (const UnitNode& node : *list)
                if (!IsAlive(*node.unit)) add(add, *node.unit);
        for (const PlayerWorldState& player : world.players)
            for (const Unit* unit : player.DisassembledUnits) add(add, *unit);
        for (const auto& city : CurrentMap->Cities) known.insert(city->CityUnit[world.Half()]);
        for (const UnitHash::Bucket& bucket : world.unitHash.buckets)
            for (const UnitHash::Entry& entry : bucket)
                if (!known.contains(entry.unit))
                    Suspect("has an id and is nowhere", entry.uid, Moment, 0,
                            [&] { return "Unit " + std::to_string(entry.uid); });
    }

    void LookAboard(const Unit& host) {
        for (const HostedEntry& entry : host.Hosted) {
            const Unit& guest = *entry.unit;
            if (!IsAlive(guest)) Suspect("is dead in a hangar", guest, Moment);
            // Both sides must agree: the host lists the guest, and the guest names this host and
            // isn't on the map.
            if (guest.OnMap || guest.Host != &host) Suspect("is in a hangar and elsewhere", guest, Moment);
            LookAboard(guest);
        }
    }

    static bool IsPlane(const Unit& unit) {
        return unit.Type->UnitClass == AirborneClass && unit.Type->AutoReturn && GetFullRange(unit) > 0;
    }
    void LookAtHome(const Unit& plane) {
        if (plane.CurrentOrder.empty()) Suspect("flies about without an order", plane, AWhile);
        if (plane.Host || plane.Owner < 0) return;
        const auto hasRoom = [&](const UnitNode& node) {
            // The plane itself is left out, as it can't be its own home.
            return node.unit != &plane && CanHostUnit(*node.unit, plane);
        };
        // Having no home is a fault only while some unit on the map has room for the plane.
        if (std::ranges::any_of(GetCurrentWorld()->units, hasRoom)) Suspect("looks for no new home", plane, AWhile);
    }

    // For a leader, or for guests who come by themselves. Others say what they wait for.
    static bool WaitsForOthers(const Unit& unit) {
        const UnitOrder& order = unit.CurrentOrder.front();
        if (order.kind == otFollow || unit.State & (WaitsForGuests | WaitsForMissiles)) return true;
        if (unit.Group && unit.Group->speed <= 0) return true;  // for a launcher of the army that has set up to fire
        if ((order.kind == otGoto || order.kind == otPatrolPoint) && order.opt.wayBlocked) return true;
        if (order.kind == otBoard && order.opt.otherTravels) return true;
        return !ExplainWait(unit).empty();
    }
    // What can hang in the air stands in its place. Beside its carrier it is supplied there.
    static bool KeepsWatch(const Unit& unit) {
        const UnitOrder& order = unit.CurrentOrder.front();
        return order.kind == otPatrolPoint && !order.opt.toBase && unit.Type->CanHangInTheAir && !IsUnderway(unit);
    }
    // Changes with whatever goes on.
    static double StateOf(const Unit& unit) {
        const Vec3& place = unit.Position.vector;
        // Only whether the sum differs from the last one matters. The weights keep changes from
        // cancelling out easily: a move from (1, 0, 0) to (0, 1, 0) would leave a plain sum at 1,
        // but here it goes from 1 to 2.
        double state = place.x + 2 * place.y + 3 * place.z + unit.power + unit.AttackReadiness + unit.Type->Id +
                       100 * double(unit.Hosted.size());
        for (const UnitOrder& order : unit.CurrentOrder) state += 7 * order.kind + order.compl_ + PackOptions(order);
        for (const WeaponDelay& delay : unit.Delays) state += delay.time;
        for (const MissileLoadEntry& entry : unit.Missiles) state += entry.Count;
        return state;
    }

    // ---- What only becomes less, or more ----

    void Break(const std::string& rule) {
        if (m_broken.empty()) m_broken = rule;
    }

    void LookAtCities() {
        for (const auto& city : CurrentMap->Cities) {
            const int32_t people = city->Population[CurrentWorldHalf()];
            // The first look stores the present number and so compares it with itself.
            int32_t& before = m_people.try_emplace(city.get(), people).first->second;
            if (people < 0 || people > before)
                Break(city->Name + " had " + std::to_string(before) + " people and has " + std::to_string(people));
            // Compared is always the last look, not the beginning: after 500 and 480, 490 breaks
            // the rule although it is below 500.
            before = people;
        }
    }

    void LookAtKnowledge(int player) {
        for (const Technology* technology : Technologies.all) {
            if (technology->points <= 0) continue;  // a group, of which a part may be banned
            const bool knows = IsTechnologyResearched(*technology, player);
            // A new entry starts as false, so the first look can't find anything forgotten.
            bool& knew = m_known[{player, technology}];
            if (knew && !knows) Break("Player " + std::to_string(player) + " has forgotten " + technology->name);
            knew = knows;
        }
    }

    void LookAtTreaties(int player) {
        const PlayerWorldState& state = GetCurrentWorld()->players[player];
        const std::string name = "Player " + std::to_string(player);
        // Goes only over lower numbers, so each pair is compared once.
        for (int other = 0; other < player; other++) {
            const PlayerWorldState& theirs = GetCurrentWorld()->players[other];
            if (state.Relations[other] != theirs.Relations[player] ||
                state.CeaseFire[other] != theirs.CeaseFire[player])
                Break(name + " and " + std::to_string(other) + " disagree about their treaty");
        }
        for (const UnitTypeCountNode& stock : state.AvailableUnits)
            if (stock.count < 0) Break(name + " has fewer than no " + stock.type->Name);
        for (const MissileLoadEntry& stock : state.AvailableMissiles)
            if (stock.Count < 0) Break(name + " has fewer than no " + stock.type->Name);
    }

    // ---- Queues ----

    void LookAtQueues(int player) {
        const PlayerWorldState& state = GetCurrentWorld()->players[player];
        const Player& nation = PlayerTable[player];
        const OutputShares rates = GetOutputRates(player);
        const auto name = [&] { return "Player " + std::to_string(player); };
        if (rates.science > 0 && !state.CurrentResearch.empty() && !nation.AIScienceSuspended) {
            // The sum over all technologies rises whichever of them is being researched, so a
            // change of subject doesn't look like a standstill.
            double learned = 0;
            for (const Technology* technology : Technologies.all) learned += GetProgress(*technology, player);
            Suspect("pays for research that stands still", uint32_t(player), AWhile, learned, name);
        }
        const ConstructionQueue& queue = state.Construction;
        if (rates.production > 0 && !queue.empty() && !queue.front().hold && !nation.AIProductionSuspended) {
            // The length of the queue is counted in, so that an item leaving it changes the number
            // even if it had no cost left.
            double left = double(queue.size());
            for (const ConstructionItem& item : queue) left += item.remainingCost;
            Suspect("pays for production that stands still", uint32_t(player), AWhile, left, name);
        }
    }

    int64_t m_tick = 0;
    // By the text of the fault and the id of the unit or number of the player, so one subject can
    // have several faults at a time.
    std::map<std::pair<std::string, uint32_t>, Fault> m_faults;
    std::map<const City*, int32_t> m_people;
    std::map<std::pair<int, const Technology*>, bool> m_known;
    std::string m_broken;
};
