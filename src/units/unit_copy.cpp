#include "units/unit_copy.h"

#include <mutex>

#include "state/player.h"
#include "state/units/schedule.h"
#include "state/units/unit.h"
#include "units/unit_life.h"

namespace {

// The units that have a CopyTarget. Worlds are copied by one thread at a time.
struct CopiedUnit {
    Unit* source;
    bool link;
};
std::vector<CopiedUnit> copiedUnits;

void CopyWeapons(MissileList& copy, const MissileList& source) {
    copy = source;
    for (MissileLoadEntry& entry : copy) entry.ReservedTick = 0;
}

void CopyLastingExplosions(LastingExplosionEffects& copy, const LastingExplosionEffects& source) {
    std::lock_guard hold(source.lock);
    copy.list = source.list;
}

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

// To the units of the source's world, until the copy is linked.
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
    Unit* made = NewBareUnit();
    Unit& copy = *made;
    source.CopyTarget = made;
    copiedUnits.push_back({&source, true});
    AttachContactSchedule(copy);

    copy.UID = source.UID;
    copy.Owner = source.Owner;
    copy.Type = source.Type;
    copy.MissileType = source.MissileType;
    copy.City = source.City;
    copy.OwnName = source.OwnName;

    copy.Position = source.Position;
    copy.HeadingNormal = source.HeadingNormal;
    copy.TargetHeadingNormal = source.TargetHeadingNormal;
    copy.Tilt = source.Tilt;
    copy.SatelliteTraverseProgress = source.SatelliteTraverseProgress;
    copy.SatelliteTraverseVector = source.SatelliteTraverseVector;
    if (source.Route) {
        copy.Route = std::make_unique<Route>();
        copy.Route->Copy(*source.Route, true);
    }

    copy.power = source.power;
    copy.RangeLeft = source.RangeLeft;
    copy.OnMap = source.OnMap;
    copy.Withdrawn = source.Withdrawn;
    copy.AISuspended = source.AISuspended;
    copy.State = source.State;
    copy.Medium = source.Medium;
    copy.Selected = source.Selected;
    copy._Experience = source._Experience;

    copy.ConfigUsed = source.ConfigUsed;
    CopyWeapons(copy.Missiles, source.Missiles);
    CopyWeapons(copy.StoredMissiles, source.StoredMissiles);
    copy.HostedConfigs = source.HostedConfigs;
    copy.Delays = source.Delays;
    copy.LaunchedNuke = source.LaunchedNuke;
    copy.IsPardoned = source.IsPardoned;
    copy.AttackReadiness = source.AttackReadiness;
    copy.AttackReadinessBase = source.AttackReadinessBase;
    copy.AircraftLaunchIndex = source.AircraftLaunchIndex;
    copy.MissileLaunchIndex = source.MissileLaunchIndex;
    copy.InactiveTime = source.InactiveTime;
    copy.FormationGroundCount = source.FormationGroundCount;
    copy.FormationAirCount = source.FormationAirCount;
    copy.FormationRadius = source.FormationRadius;

    copy.PatrolEnabledBitscale = copy.RequestedPatrolBitscale = source.PatrolEnabledBitscale;
    copy.AutoFlags = copy.RequestedAutoFlags = source.AutoFlags;
    copy.PatrolPoints = source.PatrolPoints;
    copy.ExcludedFromStrikePlan = source.ExcludedFromStrikePlan;

    CopyReferences(copy, source);
    copy.HostUID = source.Host ? source.Host->UID : 0;
    copy.DestroyedByUID = source.DestroyedByThisUnit ? source.DestroyedByThisUnit->UID : 0;
    copy.DestroyedByThisMissileType = source.DestroyedByThisMissileType;
    copy.AttackedByNukeCutoffTime = source.AttackedByNukeCutoffTime;
    copy.BesiegedSince = source.BesiegedSince;
    copy.InRangeBitscale = source.InRangeBitscale;
    copy.InRangeBitscaleAllies = source.InRangeBitscaleAllies;
    CopyLastingExplosions(copy.AffectedByExplosion, source.AffectedByExplosion);

    copy.MissileAnimationData = source.MissileAnimationData;
    if (source.BBez) copy.BBez = std::make_unique<FlightCurve>(*source.BBez);

    copy.DrawSubmergedRangesEnabled = source.DrawSubmergedRangesEnabled;
    copy.DrawFlightRange = source.DrawFlightRange;
    copy.DrawSafeRange = source.DrawSafeRange;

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
