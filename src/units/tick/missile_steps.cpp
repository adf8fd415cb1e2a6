/*
 * Steps the missiles of the current world once. In a small war each has its step in list order.
 * Otherwise a first pass, shared out in parts, moves those that only fly on and keeps their
 * earlier state, and a second pass goes through the list in order and steps the rest. The flights
 * object links the passes: TakeBackFlight and TakeBackFlightsAfterHit undo flights that an earlier
 * step has touched, and those missiles then get their usual step. Begin, the flights ahead,
 * BeginTurn for each place and End must follow in this order.
 */
#include "units/tick/missile_steps.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "core/geometry/near_places.h"
#include "rules/units/ground.h"
#include "state/units/unit.h"
#include "state/units/unit_bits.h"
#include "state/units/unit_fetch.h"
#include "state/world_state.h"
#include "units/damage/unit_damage.h"
#include "units/movement/motion.h"
#include "units/orders/steps.h"
#include "units/tick/outlook.h"
#include "units/tick/reactions.h"
#include "units/tick/step_tools.h"
#include "units/tick/unit_tick.h"
#include "units/unit_queries.h"
#include "units/units_on_map.h"

namespace {

// All that a step changes of a missile which only flies on.
class FlightState {
  public:
    FlightState() = default;
    // The missile must have passed OnlyFlies: the front order, the route and its first step are
    // read unasked.
    explicit FlightState(const Unit& missile)
        : m_place(missile.Position),
          m_aim(missile.CurrentOrder.front().point),
          m_heading(missile.HeadingNormal),
          m_targetHeading(missile.TargetHeadingNormal),
          m_tilt(missile.Tilt),
          m_rangeLeft(missile.RangeLeft),
          m_start(missile.Route->start),
          m_end(missile.Route->end),
          m_total(missile.Route->total),
          m_isStale(missile.Route->stale),
          m_way(missile.Route->steps.front()) {}

    void PutBack(Unit& missile) const {
        missile.Position = m_place;
        // The cache follows the position, so it is moved only after that has been put back.
        MovePlaceCache(missile);
        missile.CurrentOrder.front().point = m_aim;
        missile.HeadingNormal = m_heading;
        missile.TargetHeadingNormal = m_targetHeading;
        missile.Tilt = m_tilt;
        missile.RangeLeft = m_rangeLeft;
        Route& route = *missile.Route;
        route.start = m_start;
        route.end = m_end;
        route.total = m_total;
        route.stale = m_isStale;
        // Leaves exactly one step again, even if the flight has used it up.
        route.steps.assign(1, m_way);
    }

  private:
    GlobePoint m_place, m_aim;
    Vec3 m_heading, m_targetHeading;
    float m_tilt = 0, m_rangeLeft = 0;
    GlobePoint m_start, m_end;
    float m_total = 0;
    bool m_isStale = false;
    RouteStep m_way;
};

class Flights {
  public:
    // Nobody has flown yet.
    void Begin(const std::vector<Unit*>& missiles) {
        m_missiles = missiles;
        m_flights.assign(missiles.size(), {});
        // Grows but doesn't shrink, so its memory serves again in the next tick. An entry counts
        // only after FlyAhead has written it.
        if (m_before.size() < missiles.size()) m_before.resize(missiles.size());
        m_turn = 0;
        m_hit.clear();
        m_hitBits = {};
    }
    // With the list empty, TakeBackOf and NoteHit do nothing outside the steps.
    void End() { m_missiles.clear(); }

    void FlyAhead(size_t i, float dt) {
        Unit& missile = *m_missiles[i];
        if (!OnlyFlies(missile)) return;
        UnitOrder& order = missile.CurrentOrder.front();
        // Kept before the first change, because a flight that turns out not to qualify is undone
        // below.
        m_before[i] = FlightState(missile);
        const Vec3 place = missile.Position.vector;
        StepHeadingTurn(missile, dt);
        // The flight stands only if the missile flies on, has fuel left and hasn't gone too far.
        // Otherwise it is put back and has a full step in its turn.
        if (FliesOn(missile, order, dt) && missile.RangeLeft > 0 &&
            MayBeWithinKm(place, missile.Position.vector, FarthestFlightAheadKm)) {
            // Only this missile's own entry is written, in vectors sized beforehand, so the parts
            // don't get in each other's way.
            m_flights[i] = {true, order.target, missile.Host};
        } else {
            m_before[i].PutBack(missile);
        }
    }

    bool IsAhead(size_t i) const { return m_flights[i].isAhead; }
    // Whether the missile needs no step any more.
    bool BeginTurn(size_t i) {
        m_turn = i;
        const Flight& flight = m_flights[i];
        if (flight.isAhead && (WasHit(flight.target) || WasHit(flight.launcher))) TakeBack(i);
        // The entry is held by reference, so this already sees a flight taken back one line above
        // and answers that a step is needed.
        return flight.isAhead;
    }
    void TakeBackOf(const Unit& missile) {
        if (m_missiles.empty()) return;
        // The search starts at the present turn: missiles before it have had theirs, and their
        // flights stand.
        const auto found = std::find(m_missiles.begin() + ptrdiff_t(m_turn), m_missiles.end(), &missile);
        if (found != m_missiles.end()) TakeBack(size_t(found - m_missiles.begin()));
    }
    void NoteHit(const Unit& unit) {
        if (m_missiles.empty()) return;
        m_hit.push_back(&unit);
        m_hitBits.Add(&unit);
    }

  private:
    struct Flight {
        bool isAhead = false;
        const Unit *target = nullptr, *launcher = nullptr;
    };

    // The bits are a quick first test, and the list confirms a yes.
    bool WasHit(const Unit* unit) const { return m_hitBits.MayHold(unit) && std::ranges::count(m_hit, unit); }
    void TakeBack(size_t i) {
        // Clearing the mark along with reading it makes a second call do nothing. Otherwise a
        // missile could be thrown back after its real step.
        if (std::exchange(m_flights[i].isAhead, false)) m_before[i].PutBack(*m_missiles[i]);
    }

    std::vector<Unit*> m_missiles;  // none but while they have their steps
    std::vector<Flight> m_flights;
    std::vector<FlightState> m_before;  // of those that have flown or tried
    size_t m_turn = 0;
    std::vector<const Unit*> m_hit;
    UnitBits m_hitBits;
};
Flights flights;

void StepInTurn(Unit& missile, float dt) {
    HeadWorldStep(missile, {}, dt);
    if (missile.NotifyFlags) FlushNotifications(missile);
}

// While the missile at the place has its turn, what the next ones will read is on its way.
template <class Moves>
void FetchForNext(const std::vector<Unit*>& missiles, size_t place, const Moves& moves) {
    // At place 10 this fetches for places 13, 16 and 22, the farthest getting only the front of
    // its record.
    constexpr size_t next = 3, soon = 6, later = 12;
    if (moves(place + next)) FetchWayAndOthers(*missiles[place + next]);
    if (moves(place + soon)) FetchBelongings(*missiles[place + soon]);
    if (moves(place + later)) FetchToWrite<FrontOfUnit>(missiles[place + later]);
}

// Before the steps: who may fly does, and what explosions will ask of everybody is looked up.
void FlyAhead(const std::vector<Unit*>& missiles, UnitsStandStill& still, float dt) {
    flights.Begin(missiles);
    const size_t count = missiles.size(), partsOfUnits = still.BeginLook(missiles);
    // The missiles come first and the parts of units after them: with 1200 missiles, item 1203 is
    // part 3 of the units.
    ShareOut(count + partsOfUnits, [&](size_t first, size_t end) {
        for (size_t i = first; i < end; i++) {
            if (i >= count) {
                still.LookAtUnits(i - count);
                continue;
            }
            // Looks no further than this part's own share, as the missiles beyond it are for
            // another.
            FetchForNext(missiles, i, [&](size_t place) { return place < std::min(end, count); });
            still.LookAtMissile(i);
            flights.FlyAhead(i, dt);
        }
    });
    still.EndLook();
}

}  // namespace

void TakeBackFlight(const Unit& missile) { flights.TakeBackOf(missile); }
void TakeBackFlightsAfterHit(const Unit& unit) { flights.NoteHit(unit); }

void StepMissiles(float dt) {
    UnitsStandStill still;
    UnitList& list = GetCurrentWorld()->missiles;
    if (list.size() < ManyMissiles || !HasManyUnits())
        return ForEachUnit(list, [&](Unit& missile) {
            StepInTurn(missile, dt);
            still.NoteStep(missile);
        });

    // Flights are kept by place, so the places have to stay fixed while the steps go on.
    const std::vector<Unit*> missiles = ListUnits(list);
    FlyAhead(missiles, still, dt);
    auto hasStep = [&](size_t place) { return place < missiles.size() && !flights.IsAhead(place); };
    for (size_t i = 0; i < missiles.size(); i++) {
        FetchForNext(missiles, i, hasStep);
        if (flights.BeginTurn(i)) {
            // The missiles without a step are told as well, so that each place is accounted for in
            // order.
            still.PassOver();
            continue;
        }
        StepInTurn(*missiles[i], dt);
        still.NoteStep(*missiles[i]);
    }
    flights.End();
}
