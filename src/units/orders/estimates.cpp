#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/text/tick_text.h"
#include "graph/color.h"
#include "rules/missiles/missile_list.h"
#include "rules/units/hosting.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "state/units/route.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/combat/firing.h"
#include "units/combat/weapon_choice.h"
#include "units/orders/forms.h"
#include "units/orders/steps.h"
#include "units/unit_queries.h"

// Orders as the player reads them: what they are, and when each will be done.

namespace {

// Orders of different kinds run side by side, so each kind has a clock of its own.
class Schedule {
  public:
    explicit Schedule(const Unit& unit) : m_unit(unit), m_delays(unit.Delays), m_place(unit.Position) {
        m_clocks.fill(m_now);
        m_slots.fill({m_now, unit.Delays});
    }

    // The tick at which the order will be done, after those added before.
    int64_t Add(const UnitOrder& order) {
        int64_t& clock = m_clocks[size_t(order.kind)];
        switch (order.kind) {
            case otAttack:
                clock += TicksUntilShot(order);
                break;
            case otLaunchAircraft:
                if (!order.opt.landingPoint) AddLaunch(order);
                break;
            case otStateUp:
            case otStateDown:
            case otWait:
            case otSelfDestruct:
                clock += WholeTicks(order.compl_);
                break;
            case otDisassemble:
                if (!m_attacked && !m_launched) clock += TimeToTicks(order.compl_);
                return clock + m_clocks[otAttack] - m_now;
            case otGoto:
                clock += TicksOfWayTo(order.point);
                break;
            case otBoard:
                if (order.opt.unitTravels || order.opt.otherTravels) {
                    const int64_t way = TicksOfWayTo(order.point);
                    clock += way;
                    m_clocks[otGoto] += way;
                }
                break;
            case otChangeAttackState:
                if (HasAttackOnMove(*m_unit.Type, m_unit.Owner)) break;
                clock += WholeTicks(order.opt.standsDown ? order.compl_ : AttackDelay() - order.compl_);
                break;
            case otFollow:
            case otTraverse:
            case otPatrolPoint:
            case otLaunchAircraftModDestination:
            case otNone:
                break;
        }
        return clock;
    }

  private:
    struct Slot {
        int64_t clock = 0;
        WeaponDelayList delays;  // as they are at that time
    };

    static int64_t WholeTicks(float time) { return int64_t(time / TickTime); }
    static float TicksOfWay(const Unit& mover, float angle) {
        const float speed = GetMarchSpeed(mover);
        return speed > 0 ? angle * KmPerRadian / speed / TickTime : 0;
    }
    float AttackDelay() const { return GetAttackDelayForUnit(*m_unit.Type, m_unit); }

    float TimeToBeReady(const Unit* target) const {
        const float change = GetTimeToAttackForm(m_unit, target);
        UnitType& form = change > 0 ? *ResolveStateForSituation(*m_unit.Type, AttackShift) : *m_unit.Type;
        return change + GetAttackDelayForUnit(form, m_unit) - m_unit.AttackReadiness;
    }

    int64_t TicksUntilShot(const UnitOrder& order) {
        int32_t key = 0;
        const MissileLoadEntry* weapon = nullptr;
        const float wait = ChooseReadyWeaponEntry(m_unit, m_delays, order.target, key, weapon);
        int64_t ticks = TimeToTicks(wait);
        if (wait > 0) AdvanceWeaponDelays(m_delays, wait);
        if (!std::exchange(m_attacked, true)) ticks += TimeToTicks(TimeToBeReady(order.target));
        if (weapon) m_delays.push_back({key, GetLaunchTime(*weapon, &m_unit, order.target)});
        return ticks;
    }

    int FindSlotOf(const Unit* guest) const { return guest ? GetHangarSlotOfType(m_unit, *guest->Type) : 0; }

    void AddLaunch(const UnitOrder& order) {
        m_launched = true;
        const int index = FindSlotOf(order.subject);
        Slot& slot = m_slots[size_t(index)];
        const int32_t key = WeaponDelay::HostingKey(index);
        const float wait = GetLauncherWait(slot.delays, key, m_unit.Type->SlotLaunch[size_t(index)]).value_or(0);
        AdvanceWeaponDelays(slot.delays, wait);
        slot.delays.push_back({key, GlobalAircraftLaunchDelayModifier * m_unit.Type->SlotTime[size_t(index)]});
        slot.clock += TimeToTicks(wait);
        m_clocks[otLaunchAircraft] = slot.clock;
        if (order.opt.leadsLanding) AddWayOfLaunch(order);
    }

    // The host goes the first part of the way, the guest the rest.
    void AddWayOfLaunch(const UnitOrder& order) {
        float ofHost = 0, ofGuest = 0;
        if (const Route* route = FindRouteFromHere(nullptr)) {
            const WayOverShore way = order.subject ? MeasureWayOverShore(*route) : WayOverShore{route->total};
            ofHost = TicksOfWay(m_unit, way.atSea);
            if (order.subject) ofGuest = TicksOfWay(*order.subject, way.ashore);
        }
        m_clocks[otLaunchAircraft] += std::lround(ofHost + ofGuest);
        m_clocks[otGoto] += std::lround(ofHost);
        m_place = order.point;
    }

    int64_t TicksOfWayTo(const GlobePoint& point) {
        const Route* route = FindRouteFromHere(&point);
        m_place = point;
        return route ? std::lround(TicksOfWay(m_unit, route->total)) : 0;
    }

    const Route* FindRouteFromHere(const GlobePoint* end) const {
        const Route* own = ArePointsNearlyEqual(m_place, m_unit.Position) ? m_unit.Route.get() : nullptr;
        auto leadsThere = [&](const Route& route) {
            return end ? ArePointsNearlyEqual(route.end, *end) : route.steps.size() > 1;
        };
        if (own && leadsThere(*own)) return own;
        for (const Route& route : m_unit.QueuedRoutes)
            if (ArePointsNearlyEqual(route.start, m_place) && leadsThere(route)) return &route;
        return own;  // in a pause that of the order before
    }

    const Unit& m_unit;
    const int64_t m_now = CurrentWorldTick();
    std::array<int64_t, otNone> m_clocks;
    std::array<Slot, UnitType::MaxHostingSlots> m_slots;
    WeaponDelayList m_delays;
    GlobePoint m_place;  // where the orders so far have led
    bool m_attacked = false, m_launched = false;
};

// ---- Words ----

enum OrderText {
    MoveToText = 2034,
    AttackText = 2035,
    FollowText = 2036,
    LaunchText = 2037,
    StateUpText = 2039,
    StateDownText = 2040,
    RelocateText = 2064,
    PlaceText = 2065,
    ReturnToText = 2078,
    MoveForSuppliesText = 2605,
    WaitText = 2735,
    BoardText = 2853,
    PrepareText = 2951,
    StandDownText = 2952,
    SelfDestructText = 2986,
    DisbandText = 3455,
    BackToLeaderText = 3637,
    FlyOnText = 4737,
    PatrolsText = 4791,
    TakeAboardText = 4792,
};
constexpr Color MoveColor = Rgb(31, 174, 246), FollowColor = Rgb(0, 255, 0), OtherColor = Rgb(255, 255, 0);

std::string WithName(OrderText text, const Unit* unit) {
    return unit ? FormatText(GetUIString(text), GetDisplayName(*unit)) : "";
}

std::string WithNameOrPlace(OrderText text, const Unit* unit) {
    return unit ? WithName(text, unit) : FormatText(GetUIString(text), GetUIString(PlaceText));
}

std::string DescribeStateChange(UnitType*& type, bool up, float timeLeft) {
    int own = up ? type->HighStateStringIDX : type->LowStateStringIDX;
    const int process = up ? type->ToHighStateProcessStringIDX : type->ToLowStateProcessStringIDX;
    const bool underWay = timeLeft < (up ? type->TimeToHighState : type->TimeToLowState);
    if (underWay && process >= 0) own = process;
    if (UnitType* next = up ? type->HighState : type->LowState) type = next;
    return GetUIString(own >= 0 ? own : up ? StateUpText : StateDownText);
}

// Aircraft find home by themselves when they can patrol no longer.
bool IsEndOfPatrol(const UnitOrder& order, const Unit& unit) {
    return order.automatic && order.target && order.target == unit.Host && HasOrderOfKind(unit, otPatrolPoint);
}

// Nobody chose where it goes, and it doesn't stop there.
bool FliesOnWithoutHome(const UnitOrder& order, const Unit& unit) {
    return order.kind == otGoto && order.automatic && !order.target && unit.Type->AutoReturn && !unit.Host;
}

std::string DescribeBoarding(const Unit& unit, const Unit* other) {
    const bool isHost = other && CanHostThroughChain(*unit.Type, other->Type, unit.Owner, 0);
    return WithName(isHost ? TakeAboardText : BoardText, other);
}

std::string NameOrder(const UnitOrder& order, Color& color, UnitType*& stateType, const Unit& unit) {
    auto in = [&](const Color& wanted, std::string text) { return color = wanted, text; };
    auto state = [](OrderText text) { return GetUIString(text) + std::string(" "); };
    switch (order.kind) {
        case otGoto:
            if (IsEndOfPatrol(order, unit)) return "";
            if (FliesOnWithoutHome(order, unit)) return in(MoveColor, GetUIString(FlyOnText));
            if (!order.target && order.opt.toBase) return in(MoveColor, GetUIString(MoveForSuppliesText));
            return in(MoveColor, WithNameOrPlace(order.target && order.target == unit.Host ? ReturnToText : MoveToText,
                                                 order.target));
        case otAttack:
            return in(PaletteRed, WithNameOrPlace(AttackText, order.target));
        case otFollow: {
            const bool later = !unit.CurrentOrder.empty() && unit.CurrentOrder.front().kind != otFollow;
            return in(FollowColor, WithName(later ? BackToLeaderText : FollowText, order.target));
        }
        case otLaunchAircraft:
            return order.opt.landingPoint ? "" : in(OtherColor, WithName(LaunchText, order.subject));
        case otStateUp:
        case otStateDown:
            return in(OtherColor, DescribeStateChange(stateType, order.kind == otStateUp, order.compl_));
        case otDisassemble:
            return in(OtherColor, GetUIString(RelocateText));
        case otBoard:
            return in(OtherColor, DescribeBoarding(unit, order.subject ? order.subject : order.target));
        case otWait:
            return state(WaitText);
        case otChangeAttackState:
            return state(order.opt.standsDown ? StandDownText : PrepareText);
        case otSelfDestruct:
            return state(order.opt.disbands ? DisbandText : SelfDestructText);
        case otPatrolPoint:
            return in(MoveColor, order.opt.toBase ? WithName(ReturnToText, unit.Host) : GetUIString(PatrolsText));
        case otTraverse:
        case otLaunchAircraftModDestination:
        case otNone:
            break;
    }
    return "";
}

}  // namespace

std::vector<int64_t> EstimateOrderTimes(const Unit& unit, const OrderList& orders) {
    Schedule schedule(unit);
    std::vector<int64_t> times;
    for (const UnitOrder& order : orders) times.push_back(schedule.Add(order) - CurrentWorldTick());
    return times;
}

std::string DescribeOrder(const UnitOrder& order, Color& color, UnitType*& stateType, const Unit& unit, int64_t ticks) {
    std::string text = NameOrder(order, color, stateType, unit);
    const bool isFarOff = order.kind == otAttack && MustGoNearer(unit, order);  // the way isn't in the time
    if (!text.empty() && ticks > 0 && !isFarOff && !FliesOnWithoutHome(order, unit))
        text += "  ( " + FormatWait(ticks, true) + " )";
    return text;
}
