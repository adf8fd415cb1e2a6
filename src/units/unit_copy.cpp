#include "units/unit_copy.h"

#include "state/player.h"
#include "state/units/unit.h"
#include "units/contacts/schedule.h"
#include "units/unit_life.h"

namespace {

// The units that have a CopyTarget. Worlds are copied by one thread at a time.
struct CopiedUnit {
    Unit* source;
    bool link;
};
std::vector<CopiedUnit> copiedUnits;

void FollowCopy(Unit*& unit) {
    if (unit) unit = unit->CopyTarget;
}

void FollowCopies(UnitRefList& list) {
    for (UnitRefNode& node : list) FollowCopy(node.unit);
}

void FollowCopies(OrderList& orders) {
    for (UnitOrder& order : orders) {
        FollowCopy(order.target);
        FollowCopy(order.subject);
    }
}

// Of a unit that has its counterpart already. To the units of the source's world, until the copy is linked.
void CopyReferences(Unit& copy, const Unit& source) {
    copy.Host = source.Host;
    copy.DestroyedByThisUnit = source.DestroyedByThisUnit;
    copy.LaunchedHosted = source.LaunchedHosted;
    copy.LastAttacked = source.LastAttacked;
    copy.PotentialBlockers = source.PotentialBlockers;
    copy.CurrentOrder = source.CurrentOrder;
    for (int player = 0; player < PlayerCount; player++) copy.Visibility[player] = source.Visibility[player];
    copy.KnownTo = source.KnownTo;
    copy.MayBeMisjudged = source.MayBeMisjudged;
}

void LinkCopy(Unit& copy) {
    FollowCopy(copy.Host);
    FollowCopy(copy.DestroyedByThisUnit);
    for (UnitRefList* list : {&copy.LaunchedHosted, &copy.LastAttacked, &copy.PotentialBlockers}) FollowCopies(*list);
    FollowCopies(copy.CurrentOrder);
    for (int player = 0; player < PlayerCount; player++) {
        for (auto* list : {&copy.Visibility[player].rattack, &copy.Visibility[player].rfollow})
            if (!list->empty()) FollowCopies(*list);
    }
}

}  // namespace

Unit* CopyUnit(Unit& source) {
    Unit* made = NewUnitLike(source);
    Unit& copy = *made;
    source.CopyTarget = made;
    copiedUnits.push_back({&source, true});
    AttachContactSchedule(copy);

    if (source.Route) {
        copy.Route = std::make_unique<Route>();
        copy.Route->Copy(*source.Route, true);
    }
    for (MissileList* weapons : {&copy.Missiles, &copy.StoredMissiles})
        for (MissileLoadEntry& entry : *weapons) entry.ReservedTick = 0;
    copy.RequestedPatrolBitscale = copy.PatrolEnabledBitscale;
    copy.RequestedAutoFlags = copy.AutoFlags;
    copy.Hosted.clear();
    for (const HostedEntry& hosted : source.Hosted)
        if (hosted.unit) copy.Hosted.push_back({CopyUnit(*hosted.unit)});
    return made;
}

void SetUnitCopy(Unit& source, Unit* copy) {
    const bool link = copy && copy != &source;
    if (!source.CopyTarget) copiedUnits.push_back({&source, link});
    source.CopyTarget = copy;
    if (link) CopyReferences(*copy, source);
}

void ApplyBackReferences() {
    for (const CopiedUnit& copied : copiedUnits) {
        Unit* copy = copied.source->CopyTarget;
        if (!copy) continue;
        copy->Owner = copied.source->Owner;
        if (copied.link) LinkCopy(*copy);
    }
    for (const CopiedUnit& copied : copiedUnits) copied.source->CopyTarget = nullptr;
    copiedUnits.clear();
}
