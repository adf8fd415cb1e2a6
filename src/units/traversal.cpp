#include "units/traversal.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <thread>

#include "core/failure.h"
#include "seams/plans.h"
#include "state/units/unit.h"
#include "units/unit_queries.h"

namespace {

std::array<std::atomic<bool>, std::tuple_size_v<decltype(Unit::Timestamps)>> heldSlots{};
std::atomic<int64_t> timestampCounter{0};

}  // namespace

int LockTimestamp() {
    for (;;) {
        for (size_t slot = 0; slot < heldSlots.size(); slot++)
            if (!heldSlots[slot].exchange(true, std::memory_order_acquire)) return int(slot);
        std::this_thread::yield();
    }
}

void UnLockTimestamp(int slot) {
    if (!heldSlots[slot].exchange(false, std::memory_order_release))
        FatalError("UnLockTimestamp failed double unlock\n");
}

int64_t& GetVisitStamp(const Unit& unit, int slot) { return unit.Timestamps[slot]; }
int64_t NewVisitStamps(int count) { return timestampCounter.fetch_add(count) + 1; }
int64_t GetTimestampCounter() { return timestampCounter; }
void RaiseTimestampCounter(int64_t value) {
    for (int64_t now = timestampCounter; now < value && !timestampCounter.compare_exchange_weak(now, value);) {
    }
}

void StampUnitAndHostChain(const Unit& unit, int slot, int64_t stamp) {
    for (const Unit* carrier = &unit; carrier; carrier = carrier->Host) GetVisitStamp(*carrier, slot) = stamp;
}

void StampLinkedUnits(const Unit& unit, int slot, int64_t stamp) {
    auto withHosts = [&](const Unit* linked) {
        if (linked) StampUnitAndHostChain(*linked, slot, stamp);
    };
    withHosts(&unit);
    for (const HostedEntry& hosted : unit.Hosted)
        if (hosted.unit) StampLinkedUnits(*hosted.unit, slot, stamp);
    for (const UnitRefNode& away : unit.LaunchedHosted)
        if (away.unit) GetVisitStamp(*away.unit, slot) = stamp;
    for (const UnitRefNode& attacker : unit.LastAttacked) withHosts(attacker.unit);
    for (const UnitRefNode& blocker : unit.PotentialBlockers)
        if (blocker.unit) GetVisitStamp(*blocker.unit, slot) = stamp;
    withHosts(unit.DestroyedByThisUnit);
    for (const Unit* planned : GetUnitsOfPlanState(unit)) withHosts(planned);
    auto withOrders = [&](const OrderList& orders) {
        for (const UnitOrder& order : orders) {
            withHosts(order.target);
            withHosts(order.subject);
        }
    };
    withOrders(unit.CurrentOrder);
    if (unit.PendingOrders) withOrders(*unit.PendingOrders);
}

void MarkMadeInHeadWorld(Unit& unit) {
    unit.MadeInHeadWorld = true;
    for (HostedEntry& hosted : unit.Hosted)
        if (hosted.unit) MarkMadeInHeadWorld(*hosted.unit);
}

Unit* FindLastAttackerInSet(const Unit& unit, const std::vector<Unit*>& units) {
    UnitWalk walk;
    for (const Unit* member : units) walk.Mark(*member);
    return FindLastAttackerWithStamp(unit, walk.Slot(), walk.Stamp());
}

Unit* FindLastAttackerWithStamp(const Unit& unit, int slot, int64_t stamp) {
    for (const UnitRefNode& attacker : unit.LastAttacked)
        if (attacker.unit && GetVisitStamp(*attacker.unit, slot) == stamp) return attacker.unit;
    return nullptr;
}

Unit* FindAttackTargetInRange(const Unit& unit, const std::vector<Unit*>& units) {
    for (const UnitOrder& order : unit.CurrentOrder)
        if (order.kind == otAttack && order.target && std::ranges::find(units, order.target) != units.end())
            return order.target;
    return nullptr;
}
