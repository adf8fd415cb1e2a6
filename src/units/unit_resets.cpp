#include <algorithm>
#include <mutex>

#include "rules/units/hosting.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "state/player.h"
#include "state/units/guest_changes.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/contacts/visibility_records.h"
#include "units/hosting/hosting.h"
#include "units/stand_ins.h"
#include "units/unit_copy.h"
#include "units/unit_queries.h"

namespace {

// What is no longer there leaves the list.
void ResolveReferences(UnitRefList& list, bool createDummy) {
    for (UnitRefNode& node : list)
        if (node.uid) {
            node.unit = FindUnitOrStandIn(node.uid, createDummy);
            node.uid = 0;
        }
    erase_if(list, [](const UnitRefNode& node) { return !node.unit; });
}

bool Names(const UnitRefList& list, const Unit& unit) {
    return std::ranges::find(list, &unit, &UnitRefNode::unit) != list.end();
}

}  // namespace

void ResolveUIDReferences(Unit& unit, bool createDummy) {
    for (HostedEntry& hosted : unit.Hosted) {
        if (!hosted.unit) continue;
        ResolveUIDReferences(*hosted.unit, false);
        hosted.unit->Owner = unit.Owner;
        SetHost(*hosted.unit, &unit);
    }
    ResolveReferences(unit.LaunchedHosted, createDummy);
    ResolveReferences(unit.LastAttacked, false);
    ResolveReferences(unit.PotentialBlockers, false);
    if (unit.HostUID) SetHost(unit, FindUnitOrStandIn(unit.HostUID, createDummy));
    if (unit.DestroyedByUID) unit.DestroyedByThisUnit = FindUnitByUID(unit.DestroyedByUID);
    const bool mayCome = !InHeadWorld();  // which knows every unit that there is
    for (UnitOrder& order : unit.CurrentOrder) {
        if (order.targetUID) order.target = FindUnitByUID(order.targetUID);
        if (order.subjectUID) order.subject = FindUnitOrStandIn(order.subjectUID, mayCome);
        order.targetUID = order.subjectUID = 0;
    }
    // Attackers and followers that come back to what they lost sight of.
    for (int player = 0; player < PlayerCount; player++) {
        for (auto* list : {&unit.Visibility[player].rattack, &unit.Visibility[player].rfollow})
            if (!list->empty()) ResolveReferences(*list, false);
    }
}

void ResetDerivedState(Unit& unit, bool placement) {
    if (placement) ResetPlacement(unit);
    if (!unit.OnMap || !IsFlyingClass(unit.Type->UnitClass)) unit.RangeLeft = GetRangeForUnit(*unit.Type, unit);
    for (int player = 0; player < PlayerCount; player++) {
        VisibilityRecord& record = unit.Visibility[player];
        const bool isKnown = record.know_exists;  // the news of what it still does after its end name it
        Reset(record);
        record.know_exists = isKnown;
    }
    unit.InRangeBitscale = unit.InRangeBitscaleAllies = 0;
    {
        std::lock_guard hold(unit.AffectedByExplosion.lock);
        unit.AffectedByExplosion.list.clear();
    }
    unit.LastAttacked.clear();
    unit.PotentialBlockers.clear();
    unit.Delays.clear();
    unit.CurrentOrder.clear();
    unit.PendingOrders.reset();
    unit.DoneOrders.clear();
    unit.LaunchedHosted.clear();
    unit.PendingHostedRequests.clear();
    unit.Route.reset();
    unit.QueuedRoutes.clear();
    unit.PatrolPoints.clear();
    unit.Trajectory.reset();
    unit.MissileAnimationData.reset();
    unit.BBez.reset();
}

void EndGuests(const Unit& lost) {
    for (const HostedEntry& guest : lost.Hosted) {
        if (!guest.unit) continue;
        guest.unit->power = -1;
        ResetDerivedState(*guest.unit, true);
        EndGuests(*guest.unit);
    }
}

void ResetPlacement(Unit& unit) {
    unit.Position = GlobePoint();
    unit.HeadingNormal = unit.TargetHeadingNormal = unit.SatelliteTraverseVector = {0, 0, 1};
    unit.Tilt = unit.SatelliteTraverseProgress = 0;
    unit.ModelInstance.reset();
}

void RegisterWithHost(Unit& unit) {
    if (!unit.Host || !IsAlive(*unit.Host)) return;
    NoteGuestChange();
    Unit& host = *unit.Host;
    if (IsOperational(unit)) {
        if (!Names(host.LaunchedHosted, unit)) host.LaunchedHosted.insert(host.LaunchedHosted.begin(), {&unit});
    } else if (std::ranges::find(host.Hosted, &unit, &HostedEntry::unit) == host.Hosted.end()) {
        host.Hosted.insert(host.Hosted.begin(), {&unit});
    }
}

void MarkPreferredHostedOfType(Unit& host, const UnitType& typeA, const UnitType& typeB) {
    if (!CanCarryType(typeA, typeB)) return;
    auto isOfType = [&](const HostedEntry& hosted) { return hosted.unit->Type == &typeA; };
    auto preferred = std::ranges::find_if(
        host.Hosted, [&](const HostedEntry& hosted) { return isOfType(hosted) && !hosted.unit->Hosted.empty(); });
    if (preferred == host.Hosted.end()) return;
    for (HostedEntry& hosted : host.Hosted)
        if (isOfType(hosted)) hosted.priority = &hosted == &*preferred;
}
