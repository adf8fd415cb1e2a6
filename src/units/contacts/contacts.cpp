/*
 * Steps the contacts of all units and missiles, with the costly looks shared out among threads and
 * the effects on others applied in list order afterwards. In the shared part each object writes
 * its result into a finding under its own number; a serial part then counts attacks, tells of the
 * news and collects requests for a rescan. Targets and blockers follow in the same two stages,
 * then the cities, and the rescans come last. Units are told of before missiles, because some
 * missiles are looked at only after that. The rest serves calls from outside the step: reveals for
 * the next turn and resets after research.
 */
#include "units/contacts/contacts.h"

#include <algorithm>
#include <array>
#include <bit>
#include <functional>
#include <mutex>
#include <unordered_set>
#include <utility>

#include "rules/missiles/values.h"
#include "rules/radars/radar_type.h"
#include "seams/turns.h"
#include "state/units/unit_fetch.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/combat/firing.h"
#include "units/contacts/pass.h"
#include "units/contacts/schedule.h"
#include "units/movement/formation.h"
#include "units/movement/motion.h"
#include "units/sieges/siege.h"
#include "units/tick/step_tools.h"
#include "units/units_on_map.h"

namespace {

bool AsksForRescan(const Unit& unit) { return unit.ContactSchedule && unit.ContactSchedule->RescanRequested; }

void Rescan(ContactSchedule& schedule) {
    schedule.RescanRequested = false;
    ResetRadar(schedule);
    ResetCoverage(schedule);
    // Events that others hold about this object turn stale, so they can't bring up results from
    // before the reset.
    schedule.subject->generation++;
    schedule.subject->isLookedAtAnew = false;
}

// Most cities are far from all forces: until their next search there is nothing to find out about them.
class CityWatch {
  public:
    void Update(ContactField& field) {
        if (!CurrentMap) return;
        const CityList& cities = CurrentMap->Cities;
        const WorldState* world = GetCurrentWorld();
        const int64_t now = world->tick, resets = CountCityResets();
        // Each exchange stores the new value and compares the old one. They stand in statements of
        // their own because inside the condition below, a short circuit would leave some members
        // at old values.
        const bool sameWorld = std::exchange(m_world, world) == world, goesOn = std::exchange(m_tick, now) == now - 1;
        const bool wasReset = std::exchange(m_resets, resets) != resets;
        // Waiting times hold only for an unbroken run of ticks in one world with the same cities.
        // After a jump, a reset or new blockers, all cities are due now.
        if (!sameWorld || !goesOn || wasReset || m_quietUntil.size() != cities.size() || field.HasNewBlockers())
            m_quietUntil.assign(cities.size(), now);
        // If a look at tick 100 gives 120, the city is passed over from 101 to 119 and looked at
        // again at 120. A result of 0 means a look in every tick.
        for (size_t i = 0; i < cities.size(); i++)
            if (m_quietUntil[i] <= now) m_quietUntil[i] = Look(*cities[i], field);
    }

  private:
    // Gives the tick of the next look.
    static int64_t Look(const City& city, ContactField& field) {
        Unit* unit = city.CityUnit.head;
        if (!unit) return 0;
        UpdateCityCoverage(*unit, field);
        if (city.IsInUnownedRegion()) return 0;
        if (LookForBlockers(*unit, field)) FollowBlockers(*unit);
        const ContactSchedule* schedule = unit->ContactSchedule.get();
        // A city may rest only if no blocker is known or filed and its type has no CheckTargeting.
        // It then sleeps until the next due event or the next search, whichever is earlier: with
        // 140 and 120 it wakes at 120.
        const bool isQuiet = schedule && unit->Type->CheckTargeting.empty() && unit->PotentialBlockers.empty() &&
                             schedule->queues[Blockers].events.empty();
        return isQuiet ? std::min(schedule->nextDue[OccupationContacts], schedule->nextSearch[OccupationContacts]) : 0;
    }

    std::vector<int64_t> m_quietUntil;  // by city
    const WorldState* m_world = nullptr;
    int64_t m_tick = 0, m_resets = 0;  // of the last update
};

// ---- Many at once ----

constexpr uint32_t SlotBit(int slot) { return 1u << slot; }
constexpr uint32_t SlotsOf(ContactKind kind) {
    // Sets all bits from the first slot to the last. With first 2 and last 4 this is 32 - 4 = 28,
    // the bits 2, 3 and 4.
    return 2 * SlotBit(SlotsOfKind[kind].last) - SlotBit(SlotsOfKind[kind].first);
}

template <class Action>
void ForEachQueue(ContactSchedule& schedule, uint32_t slots, Action&& action) {
    // Takes the set bits from the lowest up, as left & (left - 1) clears the lowest one. For
    // binary 10100 the action gets queue 2, then queue 4.
    for (uint32_t left = schedule.holding & slots; left; left &= left - 1)
        action(schedule.queues[size_t(std::countr_zero(left))]);
}

// The action gets the unit and its number. `reads` tells of a unit's schedule which queues the action will look into:
// they lie far apart, so they are on their way while others have their turn.
template <class Reads, class Action>
void ForEachInTurn(const std::vector<Unit*>& units, size_t first, size_t end, Reads&& reads, Action&& action) {
    // A ring by unit number modulo 4. The entry for a unit is written four turns ahead and used
    // two turns ahead, before the unit four places further on takes it over. The zeros make the
    // first turns skip entries not yet written.
    std::array<uint32_t, 4> read{};  // the slots of the next ones
    auto fetchQueues = [&](size_t i) {
        ContactSchedule* schedule = units[i]->ContactSchedule.get();
        uint32_t& slots = read[i % read.size()] = schedule ? reads(*schedule) : 0;
        if (slots) ForEachQueue(*schedule, slots, [](const ContactQueue& queue) { Fetch(&queue); });
    };
    auto fetchEvents = [&](size_t i) {
        if (const uint32_t slots = read[i % read.size()])
            ForEachQueue(*units[i]->ContactSchedule, slots,
                         [](const ContactQueue& queue) { Fetch(queue.events.data()); });
    };
    for (size_t i = first; i < end; i++) {
        // The distances are staggered because each step needs what an earlier one brought: first
        // the unit, then its schedule, then the queues, then their events.
        if (i + 10 < units.size()) FetchMemory<FrontOfUnit>(units[i + 10]);
        if (i + 7 < units.size())
            if (const ContactSchedule* schedule = units[i + 7]->ContactSchedule.get())
                FetchMemory<2 * LineOfCache>(schedule);
        if (i + 4 < units.size() && !units[i + 4]->CurrentOrder.empty()) Fetch(&units[i + 4]->CurrentOrder.front());
        if (i + 4 < end) fetchQueues(i + 4);  // beyond the end others are at work
        if (i + 2 < end) fetchEvents(i + 2);
        action(*units[i], i);
    }
}
template <class Reads, class Action>
void ForEachAtOnce(const std::vector<Unit*>& units, Reads&& reads, Action&& action) {
    // Several threads run the action at the same time. It should write to its own unit or to the
    // place with its number, and needs a lock for anything shared.
    ShareOut(units.size(), [&](size_t first, size_t end) { ForEachInTurn(units, first, end, reads, action); });
}

// ---- The beginning of the tick ----

// What was noted about the unit in the last tick is forgotten. Most have nothing, and aren't written to: so all threads
// keep them in their caches.
void BeginTick(Unit& unit) {
    if (unit.NotifyFlags) unit.NotifyFlags = 0;
    if (unit.TargetedCount) unit.TargetedCount = 0;
    // Missiles have no medium to update and aren't noted as leavers.
    if (unit.MissileType) return;
    UpdateMedium(unit);
    if (IsOperational(unit)) return;
    // Units begin the tick on several threads, but NoteLeaver is entered by one at a time.
    static std::mutex lock;
    std::lock_guard hold(lock);
    NoteLeaver(unit);
}

void NoteAttacked(const Unit& unit, ContactFinding& finding) {
    if (!unit.CurrentOrder.MayHold(otAttack)) return;
    for (const UnitOrder& order : unit.CurrentOrder) {
        if (order.kind != otAttack || !order.target) continue;
        // The first attack order sets attacked, the second sets attacksMore, and a third ends the
        // search here. One target can then be counted from the finding alone; with more, the
        // orders are walked again.
        if (std::exchange(finding.attacksMore, finding.attacked)) return;
        if (!finding.attacked) finding.attacked = order.target;
    }
}

// All have begun the tick.
void CountAttacks(const std::vector<Unit*>& units, const std::vector<ContactFinding>& findings) {
    // This runs on one thread because several attackers can share a target. It also has to wait
    // until all have begun the tick, since BeginTick sets TargetedCount to 0 and would wipe out
    // earlier counts.
    for (size_t i = 0; i < units.size(); i++) {
        constexpr size_t lead = 32;
        if (i + lead < units.size() && findings[i + lead].attacked)
            FetchToWrite<2 * LineOfCache>(findings[i + lead].attacked);
        if (!findings[i].attacked) continue;
        if (!findings[i].attacksMore) {
            CountAsTarget(*findings[i].attacked);
            continue;
        }
        // Counts by order, so a target that is named in two attack orders counts twice.
        for (const UnitOrder& order : units[i]->CurrentOrder)
            if (order.kind == otAttack && order.target) CountAsTarget(*order.target);
    }
}

// ---- Who sees whom ----

bool IsSeenWithLauncher(const Unit& missile) {
    return missile.MissileType && missile.MissileType->SimplifiedVisibilityCheck;
}

void Look(Unit& unit, ContactField& field, ContactFinding& finding) {
    finding.isSeenWithLauncher = IsSeenWithLauncher(unit);
    // These missiles get no look of their own; UpdateContactsSimplified handles them when their
    // turn to be told of comes.
    if (finding.isSeenWithLauncher) return;
    finding.news = LookAtContacts(unit, field);
    finding.asksForRescan = AsksForRescan(unit);
}

// Gives members of groups that somebody sees anew.
std::vector<Unit*> LookAtAll(const std::vector<Unit*>& units, const std::vector<Unit*>& missiles, ContactField& field,
                             std::vector<Unit*>& rescans) {
    std::vector<Unit*> sighted;
    auto tell = [&](Unit& unit, const ContactFinding& finding) {
        if (finding.isSeenWithLauncher) UpdateContactsSimplified(unit, field);
        if (finding.news && TellOfContacts(unit, *finding.news)) sighted.push_back(&unit);
        // Spares a second read of the schedule for objects about which nothing was found. For the
        // others it is read after telling, so a request raised by that is caught as well.
        const bool mayAsk = finding.isSeenWithLauncher || finding.news || finding.asksForRescan;
        if (mayAsk && AsksForRescan(unit)) rescans.push_back(&unit);
    };
    // Serves only to fetch memory ahead. A wrong guess costs time but doesn't change a result.
    auto reads = [&](const ContactSchedule& schedule) {
        const bool looksAnew =
            !schedule.isSettled || IsDue(schedule, RadarContacts) || field.IsSearchDue(schedule, RadarContacts);
        return looksAnew ? SlotsOf(RadarContacts) : 0;
    };
    auto trace = [](Unit& missile, ContactFinding& finding) {
        if (finding.news && !TraceLauncher(missile, *finding.news)) finding.news = nullptr;
    };
    // Units come first, so a number from units.size() on means a missile.
    std::vector<Unit*> all;
    all.reserve(units.size() + missiles.size());
    for (const std::vector<Unit*>* list : {&units, &missiles}) all.insert(all.end(), list->begin(), list->end());
    // Has its full size before the threads start: each writes to its own element, and none moves.
    std::vector<ContactFinding> findings(all.size());
    ForEachAtOnce(all, reads, [&](Unit& unit, size_t i) {
        ContactFinding& finding = findings[i];
        BeginTick(unit);
        NoteAttacked(unit, finding);
        // A missile that may be lost from sight isn't looked at here, but after the news about
        // units has been told.
        finding.mustWait = i >= units.size() && MayBeLostFromSight(unit);
        if (finding.mustWait) return;
        Look(unit, field, finding);
        // A missile without news has nothing left to be told, so its defenders can be noted right
        // here on the thread. The others have to wait for the last loop.
        finding.isSettled = i >= units.size() && !finding.news && !finding.isSeenWithLauncher;
        if (finding.isSettled) NoteDefenders(unit);
    });
    CountAttacks(all, findings);
    auto tellOf = [&](size_t first, size_t end) {
        for (size_t i = first; i < end; i++) {
            FetchToTell(all, findings, i);
            tell(*all[i], findings[i]);
        }
    };
    tellOf(0, units.size());
    for (size_t i = units.size(); i < all.size(); i++) {
        // The waiting missiles get their look now. Then the launcher of each missile with news is
        // traced, and if that fails the news is dropped and TellOfContacts isn't called for it.
        if (findings[i].mustWait) Look(*all[i], field, findings[i]);
        trace(*all[i], findings[i]);
    }
    tellOf(units.size(), all.size());
    for (size_t i = units.size(); i < all.size(); i++)
        if (!findings[i].isSettled) NoteDefenders(*all[i]);
    return sighted;
}

void LookForTargetsAndBlockers(const std::vector<Unit*>& units, const ContactField& field, ContactOutcome& outcome) {
    // Not a vector<bool>: that packs several flags into one byte, and threads writing to
    // neighbouring flags would disturb each other.
    std::vector<char> hasOtherBlockers(units.size());
    // Followers and outlooks are stored by the unit's place in the list, so they must be read with
    // the same list.
    outcome.followers.resize(units.size());
    outcome.outlooks.resize(units.size());
    auto reads = [&](const ContactSchedule& schedule) {
        // These two slots are fetched in any case, the rest only for kinds that are due or about
        // to be searched.
        uint32_t slots = SlotBit(Blockers) | SlotBit(MissilesInRange);
        for (ContactKind kind : {UnitTargets, MissileTargets, OccupationContacts})
            if (IsDue(schedule, kind) || field.IsSearchDue(schedule, kind)) slots |= SlotsOf(kind);
        return slots;
    };
    ForEachAtOnce(units, reads, [&](Unit& unit, size_t i) {
        UpdateEngagementRangeContacts(unit, field);
        if (Besieges(unit) || unit.Type->TimeToOccupyMult > 0) hasOtherBlockers[i] = LookForBlockers(unit, field);
        PrepareEngagement(unit);
        outcome.followers[i] = FollowsOrCarriesFollowers(unit);
        outcome.outlooks[i] = LookAhead(unit);
    });
    for (size_t i = 0; i < units.size(); i++)
        if (hasOtherBlockers[i]) {
            // Left for one thread, after all units have been searched. The outlook was made before
            // this step, so its two favourable flags are withdrawn rather than trusted.
            FollowBlockers(*units[i]);
            outcome.outlooks[i].isAmongFriends = outcome.outlooks[i].hasHarmlessNeighbours = false;  // perhaps
        }
}

}  // namespace

ContactOutcome StepContacts() {
    // Both live on from tick to tick; CityWatch needs its last tick and world to tell whether its
    // waiting times still hold.
    static ContactField field;
    static CityWatch cities;
    const std::vector<Unit*> units = ListUnitsOnMap();  // as they are now, whoever comes or goes
    const std::vector<Unit*> missiles = ListUnits(GetCurrentWorld()->missiles);
    field.BeginTick(units, missiles);
    std::vector<Unit*> rescans;
    ContactOutcome outcome;
    outcome.sighted = LookAtAll(units, missiles, field, rescans);
    // The mark stands while targets, blockers and cities are looked at; Rescan takes it away.
    for (const Unit* unit : rescans) unit->ContactSubject->isLookedAtAnew = true;
    LookForTargetsAndBlockers(units, field, outcome);
    cities.Update(field);
    // Comes before the rescans, because ResetRadar clears RadarReady for a missile that has asked
    // to be looked at anew.
    for (Unit* missile : field.newMissiles) missile->ContactSchedule->RadarReady = true;
    for (Unit* unit : rescans) Rescan(*unit->ContactSchedule);
    return outcome;
}

void RevealNextTick(const Unit& unit, PlayerSet players) {
    if (!InHeadWorld() && !headWorld) return;
    // The work may run later, when the unit no longer exists, so it keeps the UID and not the
    // reference. The lookup happens inside the head world's scope, and a unit that isn't found is
    // passed over. Players are added to those already set, so several calls add up.
    WhenHeadWorldRests([uid = unit.UID, players] {
        const HeadWorldScope scope;
        if (Unit* deciding = FindUnitByUID(uid)) deciding->ForceRevealNextTurn |= players;
    });
}

// ---- Research ----

namespace {

// What a technology changes of a player's radars and weapons.
struct ChangedTypes {
    ChangedTypes(const Technology* technology, int player) : technology(technology), player(player) {
        for (const RadarType* radar : RadarTypes())
            if (radar->Tech == technology || ReferencesTechnology(*radar, technology)) radars.insert(radar);
        for (const MissileType* missile : MissileTypes()) {
            if (!IsMissileTypeAvailable(*missile, player)) continue;
            if (missile->Tech != technology && !RefersToTechnology(*missile, technology)) continue;
            missiles.insert(missile);
            // One such missile is enough: from then on all types with CheckedWeapons are
            // concerned.
            isChecked |= missile->CheckedIndex >= 0;
        }
    }

    // A host looks out as far as its guests reach.
    bool ConcernsWithGuests(const UnitType& type) const {
        // Guests are tested with Concerns itself, so the search goes one level down. It uses the
        // lists of the type, not the guests a unit has at the moment.
        auto concerns = [&](const UnitTypeCountNode& guest) { return Concerns(*guest.type); };
        for (int slot = 0; slot < type.HostingSlotCount; slot++)
            if (slot != type.CarrySlot && std::ranges::any_of(type.HostingLists[slot], concerns)) return true;
        return Concerns(type);
    }

  private:
    bool Concerns(const UnitType& type) const {
        if (isChecked && !type.CheckedWeapons.empty()) return true;
        // The cheaper questions come first; the walk through all weapon configurations is left for
        // types that none of them has settled.
        if (HasModifierFor(type, technology)) return true;
        for (const RadarEntry& entry : type.RadarEntries)
            if (entry.technology == technology ||
                std::ranges::any_of(entry.references,
                                    [&](const RadarReference& reference) { return radars.contains(reference.radar); }))
                return true;
        return std::ranges::any_of(type.WeaponConfigs, [&](const WeaponConfig& config) {
            return std::ranges::any_of(GetMissilesForPlayer(config, player),
                                       [&](const MissileLoadEntry& entry) { return missiles.contains(entry.type); });
        });
    }

    const Technology* technology;
    int player;
    std::unordered_set<const RadarType*> radars;
    std::unordered_set<const MissileType*> missiles;
    bool isChecked = false;
};

}  // namespace

void ResetContactsAfterResearch(const Technology* technology, int player) {
    if (!technology || !InHeadWorld()) return;
    ChangedTypes changed(technology, player);
    // Units of other players keep their contacts, as the missiles were gathered for this player
    // alone.
    for (const UnitNode& node : GetCurrentWorld()->units)
        if (node.unit->Owner == player && changed.ConcernsWithGuests(*node.unit->Type)) ResetContacts(*node.unit);
}

void ForgetCoverageEntries(Unit& unit) { unit.Coverage.reset(); }
