#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>
#include <utility>

#include "core/geometry/great_circle.h"
#include "net/message_queue.h"
#include "net/messages/sight.h"
#include "rules/missiles/values.h"
#include "rules/modifiers/values.h"
#include "rules/radars/radar_type.h"
#include "rules/technologies/research.h"
#include "rules/units/states.h"
#include "state/relations.h"
#include "state/units/unit_fetch.h"
#include "state/world_state.h"
#include "units/combat/weapon_ranges.h"
#include "units/contacts/pass.h"
#include "units/contacts/schedule.h"
#include "units/contacts/sighting_notices.h"
#include "units/contacts/visibility_records.h"
#include "units/hosting/unit_stock.h"
#include "units/orders/new_orders.h"
#include "units/sieges/siege.h"
#include "units/tick/step_tools.h"
#include "units/unit_place.h"

// Who sees whom.

namespace {

PlayerSet GetRadarPartners(int player) {
    if (player < 0) return {};
    return GetAgreementMask(GetCurrentWorld()->players[player], RadarDataAgreementKind) - PlayerSet(player);
}

VisibilityRecord& LearnPlace(Unit& target, int player) {
    LearnsOf(player, target);
    VisibilityRecord& record = target.Visibility[player];
    record.ghost = record.know_exists = true;
    RememberPlace(record, target);
    return record;
}

// Seen without a spotter.
void Reveal(Unit& target, int player) {
    VisibilityRecord& record = LearnPlace(target, player);
    record.vis = -1;
    record.ftseen = 0;
}

void ForgetGhostWithPartners(Unit& target, int player) {
    target.Visibility[player].ghost = false;
    for (int partner : GetRadarPartners(player))
        if (!target.Visibility[partner].vis) target.Visibility[partner].ghost = false;
}

// Forces on foreign land are seen by those to whom it belongs: now and then, or always away from borders.
void RevealToLandlords(Unit& target) {
    if (!Besieges(target) && !target.Type->AlwaysVisibleOnEnemyTerritory) return;
    int landlord = GetTerritoryOwner(target);
    if (landlord != target.Owner && landlord >= 0 && landlord < PlayerCount) {
        constexpr int64_t period = 600, phases = 20;
        bool due = IsWorldTick(period, (target.UID >> 11) % phases * (period / phases));
        bool atBorder = CurrentMap &&
                        CurrentMap->GetRegionOwnerMaskAt(target.Position.mapX, target.Position.mapY).Has(target.Owner);
        if (due || !atBorder)
            target.ForceRevealNextTurn |= GetSideMask(landlord);
        else if (PlayerTable[landlord].AI)
            target.ForceRevealNextTurn.Add(landlord);
    }
    for (const UnitRefNode& node : target.PotentialBlockers)
        if (node.unit && node.unit->Owner >= 0 && !IsAlliedWith(node.unit->Owner, target.Owner) &&
            GetTerritoryOwner(*node.unit) == landlord)
            target.ForceRevealNextTurn.Add(node.unit->Owner);
}

void PrepareVisibility(Unit& target) {
    for (int player : target.KnownTo) {
        VisibilityRecord& record = target.Visibility[player];
        if (record.vis) RememberPlace(record, target);
        record.vis = record.precise = 0;
    }
    const WorldState& world = *GetCurrentWorld();
    if (target.Owner >= 0) {
        Reveal(target, target.Owner);
        target.Visibility[target.Owner].precise = 1;
        int agreement = target.Type->HiddenFromAllies ? NuclearAssetsAgreementKind : RadarDataAgreementKind;
        for (int player : GetAgreementMask(world.players[target.Owner], agreement) - PlayerSet(target.Owner))
            Reveal(target, player);
    }
    for (int player : target.ForceRevealNextTurn) {
        Reveal(target, player);
        target.Visibility[player].precise = 1;
    }
    for (int player : target.ForceHideNextTurn) {
        VisibilityRecord& record = target.Visibility[player];
        record.vis = record.precise = 0;
        if (record.ghost && target.ContactSchedule) target.ContactSchedule->RescanRequested = true;
        ForgetGhostWithPartners(target, player);
    }
}

// ---- One pair ----

// The first sighting of a ballistic missile tells some radars from where it came.
void NoteFirstSight(Unit& target, int player, ContactSnapshot& snapshot) {
    if (!target.MissileType || !target.MissileType->Ballistic || !target.Route || !target.Host) return;
    if (GetProjectedValue(*target.MissileType, MaxElevationProperty, &target) <= 0) return;
    VisibilityRecord& record = target.Visibility[player];
    if (record.ftseen <= target.Route->processed) return;
    record.ftseen = 0;
    snapshot.firstSeenBy.Add(player);
}

void Spot(Unit& target, Unit& spotter, bool precise, bool findsLauncher, ContactSnapshot& snapshot) {
    if (spotter.Owner < 0) return;
    // An aircraft on its way out doesn't fly on into the weapons that it discovers.
    if (!target.Visibility[spotter.Owner].vis && IsPendingHostedLaunch(spotter) &&
        EvaluateWeaponRange(target, &spotter, OwnWeapons) >= 0)
        snapshot.betrayed.push_back(&spotter);
    auto see = [&](int player) {
        VisibilityRecord& record = LearnPlace(target, player);
        record.precise |= precise;
        record.vis = int32_t(spotter.UID);
    };
    see(spotter.Owner);
    for (int partner : GetRadarPartners(spotter.Owner) - PlayerSet(target.Owner)) see(partner);
    if (findsLauncher) NoteFirstSight(target, spotter.Owner, snapshot);
}

float GetRadarRange(const RadarType& radar, const Unit& spotter, const Unit& target) {
    const MissilesStandAlone alone;  // their launchers have no part in how well they are seen
    return GetProjectedValue(radar, RangeProperty, spotter, target);
}

// One spotter's radars against one target. Ranges are 0 where none does it.
class RadarLook {
  public:
    RadarLook(Unit& target, Unit& spotter, ContactSnapshot& snapshot)
        : target(target),
          spotter(spotter),
          snapshot(snapshot),
          distance(snapshot.distance),
          known(spotter.Owner >= 0 ? &target.Visibility[spotter.Owner] : nullptr),
          spotterSpeed(GetSpeed(spotter)),
          speed(spotterSpeed + snapshot.speed) {
        hadGhost = known && known->ghost;
    }

    void Examine() {
        const RadarReferenceList* radars = GetRadars();
        if (!radars) return;
        bool blind = snapshot.submerged && std::ranges::none_of(*radars, [](const RadarReference& reference) {
                         return reference.radar && CanDetectClass(*reference.radar, SubwaterClass);
                     });
        for (const RadarReference& reference : *radars)
            if (reference.radar &&
                (!reference.radar->Tech || IsTechnologyResearched(*reference.radar->Tech, spotter.Owner)))
                Look(*reference.radar, blind);
        FileNext();
    }

  private:
    // To where the target was believed to be; who sees it now doesn't ask.
    float GetGhostDistance() {
        if (ghostDistance < 0) ghostDistance = hadGhost ? DistanceKmToLocation(spotter, known->pos) : 0;
        return ghostDistance;
    }

    const RadarReferenceList* GetRadars() const {
        bool asleep = std::ranges::any_of(
            spotter.Delays, [](const WeaponDelay& delay) { return delay.key == WeaponDelay::SensorsKey; });
        return asleep ? nullptr : GetRadarTypeForUnit(&spotter);
    }

    void Look(const RadarType& radar, bool blind) {
        float range = GetRadarRange(radar, spotter, target);
        bool sees = range > 0;
        if (!sees && blind && (!known || known->ghost)) {
            // It would see the target once that surfaces.
            AssumeAttackState surfaced(target);
            range = GetRadarRange(radar, spotter, target);
        }
        if (sees) {
            farthest = std::max(farthest, range);
            if (radar.CanCalculateLaunchPosition) launchRange = std::max(launchRange, range);
            if (radar.PreciseTargeting) preciseRange = std::max(preciseRange, range);
        }
        if (sees && range >= distance) {
            if (spotter.Owner < 0) return;
            if (radar.CanCalculateLaunchPosition) target.ContactSchedule->LaunchRevealMask.Add(spotter.Owner);
            snapshot.spotters[spotter.Owner] = &spotter;
            snapshot.tellsMore = true;
            Spot(target, spotter, radar.PreciseTargeting, radar.CanCalculateLaunchPosition, snapshot);
        } else if (known && known->ghost && !known->vis) {
            if (GetGhostDistance() <= 0.95f * range) {
                snapshot.spotters[spotter.Owner] = &spotter;
                snapshot.tellsMore = true;
                ForgetGhostWithPartners(target, spotter.Owner);
            } else {
                ghostRange = std::max(ghostRange, 0.949f * range);
            }
        }
        if (range <= 0) LookBelow(radar);
    }

    // The target flies too high for the radar.
    void LookBelow(const RadarType& radar) {
        if (!CanDetectUnitType(radar, *target.Type)) return;
        float ceiling = GetProjectedValue(radar, MaxElevationProperty, &spotter);
        if (ceiling < 0 || ceiling >= target.Position.height || target.Type->UnitClass == SatelliteClass) return;
        double time;
        if (target.MissileType && target.MissileType->Ballistic && target.Route) {
            const float length = target.Route->total;
            const float top = GetProjectedValue(*target.MissileType, MaxElevationProperty, &target);
            if (top <= 0 || length <= 0 || snapshot.speed <= 0) return;
            // It may fly higher than its type says, and so come down later: then each tick looks again.
            const float fall = 0.5f + std::sqrt(std::max(0.0f, 1 - ceiling / top) / 4);
            time =
                std::max(0.0, double(fall - target.Route->processed / length)) * length * KmPerRadian / snapshot.speed;
            if (FliesCurve(target)) time *= CurveHaste;
        } else {
            // Not all in the same tick.
            constexpr int least = 25, spread = 50;
            time = (least + 1 + target.UID / 2048 % spread) * double(TickTime);
        }
        descentTime = std::min(descentTime, time);
        highRange = std::max(highRange, GetProjectedValue(radar, RangeProperty, &spotter));
    }

    void File(int slot, double time) {
        FileContactEvent(&spotter, *target.ContactSchedule, slot, 0, GameTimeToContactTicks(time));
    }

    double TimeToCover(double gap) const { return speed > 0 ? gap / speed : std::numeric_limits<double>::infinity(); }

    // A look at what isn't seen yet.
    void FileFar(double time, double radius, double atLeast = 0) {
        if (FliesCurve(target)) {
            std::optional<double> approach = GetApproachTime(target, spotter, radius, spotterSpeed, time * CurveHaste);
            if (!approach) return;
            time = *approach;
        }
        time = std::max(time, atLeast);
        if (!IsBeyondFuel(spotter, target, time)) File(FarSpotters, time);
    }

    void FileNext() {
        int owner = spotter.Owner;
        if (farthest <= 0) {
            if (highRange > 0)
                FileFar(TimeToCover(distance - highRange), highRange, descentTime);
            else if (ghostRange > 0 && GetGhostDistance() >= ghostRange)
                FileFar(TimeToCover(GetGhostDistance() - ghostRange), ghostRange);
            return;
        }
        if (owner < 0) return;
        bool precise = distance <= preciseRange;
        int slot = (precise ? PreciseSpotters : Spotters) + owner;
        if (speed <= 0) {
            if (distance <= farthest) File(slot, TimeToCover(0));
            return;
        }
        if (distance > farthest) {
            double time = (distance - farthest) / speed;
            if (hadGhost && spotterSpeed > 0) time = std::min(time, double(GetGhostDistance() - farthest) / speed);
            return FileFar(time, farthest);
        }
        double time = (farthest - distance) / speed;
        if (!precise) {
            if (preciseRange > 0) time = std::min(time, double(distance - preciseRange) / speed);
            return File(slot, time);
        }
        time = std::min(time, double(preciseRange - distance) / speed);
        bool launcherKnown = target.ContactSchedule->LaunchRevealMask.Has(owner);
        if (!launcherKnown && launchRange > 0) time = std::min(time, double(distance - launchRange) / speed);
        if (FliesCurve(target) || FliesCurve(spotter)) time *= CurveHaste;
        File(slot, time);
    }

    Unit& target;
    Unit& spotter;
    ContactSnapshot& snapshot;
    const float distance;
    VisibilityRecord* known;
    const float spotterSpeed, speed;
    bool hadGhost = false;
    float ghostDistance = -1;
    float farthest = 0, preciseRange = 0, launchRange = 0, ghostRange = 0, highRange = 0;
    double descentTime = 1 << 30;
};

void ExamineSpotter(Unit& target, Unit& spotter, ContactSnapshot& snapshot) {
    if (spotter.Owner == target.Owner) return;
    snapshot.distance = DistanceKmToUnit(target, &spotter);
    RadarLook(target, spotter, snapshot).Examine();
}

// ---- Who needn't look ----
// While one of a player's spotters surely sees the target well, what the others see tells him nothing. They wait, and
// are examined as soon as none is sure any more. The parameter of an event says for whose sake its spotter waits.

constexpr int32_t WaitingFor(int player) { return player + 1; }
bool Waits(const ContactEvent& event) { return event.parameter != 0; }
bool WaitsForOneOf(PlayerSet players, const ContactEvent& event) { return players.Has(event.parameter - 1); }

// Until when, at least; 0 when nobody is sure. Who doesn't know yet from where a ballistic missile came examines all.
int64_t GetSureSight(const Unit& target, int player) {
    const ContactSchedule& schedule = *target.ContactSchedule;
    const int slot = PreciseSpotters + player;
    if (player < 0 || !MayHoldEvents(schedule, slot)) return 0;
    const bool mayTrace = target.MissileType && target.MissileType->Ballistic;
    if (mayTrace && !schedule.LaunchRevealMask.Has(player)) return 0;
    const int64_t now = CurrentWorldTick();
    int64_t until = 0;
    for (const ContactEvent& event : schedule.queues[size_t(slot)].events)
        if (!Waits(event) && event.DueAt() > now && IsCurrent(event)) until = std::max(until, event.DueAt());
    return until;
}

// Each spotter of the slot is examined, or waits if that is worth it by now.
template <class Examine>
void ExamineOrWait(Unit& target, int slot, const std::vector<Unit*>& spotters, Examine&& examine) {
    constexpr int64_t worthwhile = 8;
    const int64_t now = CurrentWorldTick();
    for (Unit* spotter : spotters) {
        const int player = spotter->Owner;
        const int64_t sure = GetSureSight(target, player) - now;
        if (sure >= worthwhile)
            FileContactEvent(spotter, *target.ContactSchedule, slot, WaitingFor(player), int32_t(sure));
        else
            examine(*spotter);
    }
}

template <class Examine>
void ExamineDueSpotters(Unit& target, int slot, Examine&& examine) {
    ContactQueue& queue = target.ContactSchedule->queues[size_t(slot)];
    if (!MayHoldEvents(*target.ContactSchedule, slot) || queue.next > CurrentWorldTick()) return;
    ScratchList<Unit*> due;
    for (const ContactEvent& event : TakeDue(queue))
        if (IsCurrent(event) && IsOperational(*event.subject->unit)) due.items.push_back(event.subject->unit);
    ExamineOrWait(target, slot, due.items, examine);
}

// Of the players who have nobody that is sure.
template <class Examine>
void ExamineWaiting(Unit& target, int slot, PlayerSet players, Examine&& examine) {
    if (!MayHoldEvents(*target.ContactSchedule, slot)) return;
    ContactQueue& queue = target.ContactSchedule->queues[size_t(slot)];
    ScratchList<Unit*> released;
    for (ContactEvent& event : queue.events) {
        if (!WaitsForOneOf(players, event) || !IsCurrent(event)) continue;
        if (IsOperational(*event.subject->unit)) released.items.push_back(event.subject->unit);
        event.generation--;
    }
    if (released.items.empty()) return;
    PurgeStale(queue);
    ExamineOrWait(target, slot, released.items, examine);
}

// ---- The outcome ----

void RevealLauncher(Unit& target, ContactSnapshot& snapshot) {
    if (!target.Host) return;
    Unit& launcher = *target.Host;
    for (int player : snapshot.launcherReveal) {
        VisibilityRecord& record = launcher.Visibility[player];
        if (record.ghost && ArePointsNearlyEqual(GetSeenPosition(launcher, record), launcher.Position)) continue;
        LearnPlace(launcher, player);
        SendUnitVisibility(launcher, player);
        ReportToScripts(launcher, player, snapshot.spotters[player]);
    }
}

ContactSnapshot::Known Know(const VisibilityRecord& record) { return {record.vis, record.ghost, record.precise}; }
void Show(VisibilityRecord& record, const ContactSnapshot::Known& known) {
    record.vis = known.vis;
    record.ghost = known.ghost;
    record.precise = known.precise;
}

bool HasChanged(const ContactSnapshot::Known& before, const ContactSnapshot::Known& after) {
    return after.vis != before.vis || after.ghost != before.ghost || bool(after.precise) != bool(before.precise);
}

// The players who may know something of the target or wait for it to show up.
SlimPlayerSet ListConcerned(const Unit& target, const ContactSnapshot& snapshot) {
    return snapshot.isAwaited ? SlimPlayerSet::Everybody : target.KnownTo;
}

bool HasOtherCoverage(const Unit& target, const ContactSnapshot& snapshot) {
    return target.InRangeBitscale != snapshot.enemyCoverage || target.InRangeBitscaleAllies != snapshot.allyCoverage;
}

bool HasNews(const Unit& target, const ContactSnapshot& snapshot) {
    if (!snapshot.betrayed.empty() || HasOtherCoverage(target, snapshot)) return true;
    bool hasNews = false;
    for (int player : ListConcerned(target, snapshot)) {
        const VisibilityRecord& record = target.Visibility[player];
        hasNews |= (target.Group && record.vis && !snapshot.before[player].ghost) ||
                   (player != target.Owner && (IsAwaited(record) || HasChanged(snapshot.before[player], Know(record))));
    }
    return hasNews;
}

// Until it is the target's turn the others find it as it was.
void HoldBack(Unit& target, ContactSnapshot& snapshot) {
    for (int player = 0; player < MaxPlayers; player++) {
        snapshot.after[player] = Know(target.Visibility[player]);
        Show(target.Visibility[player], snapshot.before[player]);
    }
}

void ShowOutcome(Unit& target, const ContactSnapshot& snapshot) {
    for (int player = 0; player < MaxPlayers; player++) Show(target.Visibility[player], snapshot.after[player]);
}

bool ApplyVisibilityChanges(Unit& target, ContactSnapshot& snapshot) {
    ShowOutcome(target, snapshot);
    bool seenAnew = false;
    for (int player = 0; player < MaxPlayers; player++)
        seenAnew |= snapshot.after[player].vis && !snapshot.before[player].ghost;
    for (int player = 0; player < MaxPlayers; player++)
        if (player != target.Owner && HasChanged(snapshot.before[player], snapshot.after[player]))
            SendUnitVisibility(target, player);
    for (int player = 0; player < PlayerCount; player++) ReportSighting(target, player, snapshot);
    RevealLauncher(target, snapshot);
    for (int player = 0; player < PlayerCount; player++) {
        VisibilityRecord& record = target.Visibility[player];
        if (player != target.Owner && IsAwaited(record)) Update(record, target);
    }
    SendCoverageChanges(target, snapshot);
    return target.Group && seenAnew;
}

}  // namespace

ContactSnapshot::ContactSnapshot(const Unit& target) {
    for (int player : target.KnownTo) before[player] = Know(target.Visibility[player]);
    isAwaited = !target.ContactSchedule || !target.ContactSchedule->isSettled;
    speed = GetSpeed(target);
    submerged = GetEffectiveClass(target) == SubwaterClass;
    for (const TargetingCheck& check : target.Type->CheckTargeting)
        for (const MissileLoadEntry& weapon : check.Weapons)
            if (weapon.type && weapon.type->CheckedIndex >= 0) checkedWeapons |= 1u << weapon.type->CheckedIndex;
}

std::optional<double> GetApproachTime(const Unit& missile, const Unit& from, double radius, double fromSpeed,
                                      double time) {
    if (!IsUnderway(missile)) return time;
    ArcPart part;
    double away = missile.Route->steps.front().arc.NearestPart(GetTopCarrier(from).Position.vector, part) * KmPerRadian;
    if (away <= radius) return time;
    if (fromSpeed <= 0 || (part == ArcPart::Start && GetSpeed(missile) > fromSpeed)) return std::nullopt;
    return std::max(time, (away - radius) / fromSpeed);
}

bool IsBeyondFuel(const Unit& a, const Unit& b, double time) {
    auto runsOut = [&](const Unit& unit) {
        float speed = unit.Type->Range > 0 ? GetSpeed(unit) : 0;
        return speed > 0 && time > unit.RangeLeft / speed;
    };
    return runsOut(a) || runsOut(b);
}

// ---- Without news ----

// What a full look saw stands until something comes up.
static void EndLook(Unit& target, const ContactSnapshot& snapshot) {
    ContactSchedule& schedule = *target.ContactSchedule;
    target.ForceRevealNextTurn = target.ForceHideNextTurn = PlayerSet();
    schedule.isSettled = !snapshot.tellsMore && !snapshot.hiddenFrom && !schedule.RescanRequested;
    target.MayBeMisjudged = true;
    if (!schedule.isSettled) return;
    schedule.revealedTo = SlimPlayerSet(snapshot.revealedTo);
    schedule.asksForCoverage = snapshot.checkedWeapons;
    const SlimPlayerSet concerned = ListConcerned(target, snapshot);
    target.KnownTo = {};
    bool isMisjudged = false;
    for (int player : concerned) {
        const VisibilityRecord& record = target.Visibility[player];
        if (record.vis || record.ghost) LearnsOf(player, target);
        isMisjudged |= record.ghost && !record.vis;
        if (IsAwaited(record)) schedule.isSettled = false;
    }
    target.MayBeMisjudged = isMisjudged;
    schedule.watchers.clear();
    for (int slot = PreciseSpotters; slot < FarSpotters; slot++)
        if (const ContactEvent* first =
                MayHoldEvents(schedule, slot) ? GetFirst(schedule.queues[size_t(slot)]) : nullptr) {
            const bool flies = first->subject->unit->Type->UnitClass == AirborneClass;
            schedule.watchers.push_back({first->subject, first->generation, flies});
        }
    for (int slot : {CoveredByEnemies, CoveredByAllies}) {
        int32_t covered = 0;  // by those who are watched already
        if (MayHoldEvents(schedule, slot))
            for (const ContactEvent& event : schedule.queues[size_t(slot)].events)
                if (IsCurrent(event) && event.parameter & ~std::exchange(covered, covered | event.parameter))
                    schedule.watchers.push_back({event.subject, event.generation, false});
    }
}

static bool IsLookDue(const ContactSchedule& schedule, ContactKind kind, const ContactField& field) {
    return IsDue(schedule, kind) || field.IsSearchDue(schedule, kind);
}

// But for the weapons that it is warned of: about these somebody may be due.
static bool StaysAsSeen(const Unit& target, const ContactField& field) {
    const ContactSchedule& schedule = *target.ContactSchedule;
    if (!schedule.isSettled || field.sharingChanged || target.ForceRevealNextTurn != schedule.revealedTo ||
        target.ForceHideNextTurn || IsLookDue(schedule, RadarContacts, field))
        return false;
    const bool sameWatchers = std::ranges::all_of(schedule.watchers, [](const ContactEvent& watcher) {
        const bool flies = watcher.parameter;
        return IsCurrent(watcher) && !(flies && IsPendingHostedLaunch(*watcher.subject->unit));
    });
    if (!sameWatchers || !field.HasNewUnitsNear(target)) return sameWatchers;
    return field.FindSpotters(target, ContactField::New).items.empty() &&
           (!schedule.asksForCoverage || field.FindShooters(target, ContactField::New).items.empty());
}

ContactNews LookAtContacts(Unit& target, ContactField& field) {
    if (!target.ContactSchedule || !IsOperational(target)) return nullptr;
    ContactSchedule& schedule = *target.ContactSchedule;
    RevealToLandlords(target);
    const bool staysAsSeen = StaysAsSeen(target, field);
    if (staysAsSeen && !(schedule.asksForCoverage && IsLookDue(schedule, CoverageContacts, field))) {
        if (target.ForceRevealNextTurn) target.ForceRevealNextTurn = PlayerSet();
        return nullptr;
    }
    ContactSnapshot snapshot(target);
    snapshot.revealedTo = target.ForceRevealNextTurn;
    snapshot.hiddenFrom = target.ForceHideNextTurn;
    if (staysAsSeen) {
        CoverageStep(target, snapshot, field);
        if (!snapshot.tellsMore && !HasOtherCoverage(target, snapshot)) {
            EndLook(target, snapshot);
            return nullptr;
        }
    }
    PrepareVisibility(target);
    snapshot.tellsMore |= !schedule.RadarReady;
    auto examine = [&](Unit& spotter) { ExamineSpotter(target, spotter, snapshot); };
    if (schedule.RadarReady) {
        const bool isDue = IsDue(schedule, RadarContacts);
        auto haveSpotters = [&] { return schedule.holding >> PreciseSpotters | schedule.holding >> Spotters; };
        PlayerSet unsure = PlayerSet::Everybody;
        for (int player = 0; player < MaxPlayers; player++) {
            player += std::countr_zero(haveSpotters() >> player | 1u << MaxPlayers);
            if (player >= MaxPlayers) break;
            const bool isSure = GetSureSight(target, player) > 0;
            if (isSure) unsure.Remove(player);
            for (bool precise : {true, false}) {
                const int slot = (precise ? PreciseSpotters : Spotters) + player;
                if (!MayHoldEvents(schedule, slot)) continue;
                if (isDue) ExamineDueSpotters(target, slot, examine);
                if (!isSure) ExamineWaiting(target, slot, PlayerSet(player), examine);
                if (const ContactEvent* first = GetFirst(schedule.queues[size_t(slot)]))
                    Spot(target, *first->subject->unit, precise, schedule.LaunchRevealMask.Has(player), snapshot);
            }
        }
        if (isDue) ExamineDueSpotters(target, FarSpotters, examine);
        ExamineWaiting(target, FarSpotters, unsure, examine);
        if (isDue) UpdateNextDue(schedule, RadarContacts);
        if (field.HasNewUnitsNear(target))
            ExamineOrWait(target, FarSpotters, field.FindSpotters(target, ContactField::New).items, examine);
    } else {
        ResetRadar(schedule);
        ResetCoverage(schedule);
        schedule.RadarReady = true;
    }
    if (field.BeginSearch(target, RadarContacts))
        ExamineOrWait(target, FarSpotters, field.FindSpotters(target, ContactField::Unknown).items, examine);
    if (!staysAsSeen) CoverageStep(target, snapshot, field);
    snapshot.hasOtherNews = HasNews(target, snapshot);
    if (!snapshot.hasOtherNews && !snapshot.firstSeenBy) {
        EndLook(target, snapshot);
        return nullptr;
    }
    HoldBack(target, snapshot);
    return std::make_unique<ContactSnapshot>(std::move(snapshot));
}

bool TraceLauncher(Unit& missile, ContactSnapshot& news) {
    for (int player : news.firstSeenBy) {
        const Unit& launcher = *missile.Host;
        const VisibilityRecord& known = launcher.Visibility[player];
        if (!known.ghost || !ArePointsNearlyEqual(GetSeenPosition(launcher, known), launcher.Position))
            news.launcherReveal.Add(player);
        for (int partner : GetRadarPartners(player))
            if (!launcher.Visibility[partner].ghost) news.launcherReveal.Add(partner);
    }
    if (news.launcherReveal || news.hasOtherNews) return true;
    ShowOutcome(missile, news);
    EndLook(missile, news);
    return false;
}

bool MayBeLostFromSight(const Unit& missile) {
    const ContactSchedule* schedule = missile.ContactSchedule.get();
    if (!schedule || !schedule->isSettled) return false;
    return std::ranges::any_of(schedule->watchers, [](const ContactEvent& watcher) {
        const bool flies = watcher.parameter;
        return flies && IsCurrent(watcher) &&
               (watcher.subject->unit->Group || IsPendingHostedLaunch(*watcher.subject->unit));
    });
}

bool TellOfContacts(Unit& target, ContactSnapshot& news) {
    for (Unit* aircraft : news.betrayed)
        if (IsPendingHostedLaunch(*aircraft)) CancelOrders(*aircraft, false);
    const bool seenAnew = ApplyVisibilityChanges(target, news);
    EndLook(target, news);
    return seenAnew;
}

// From far to near each step reads what the one before has fetched.
void FetchToTell(const std::vector<Unit*>& units, const std::vector<ContactFinding>& findings, size_t i) {
    auto ahead = [&]() -> const Unit* {
        constexpr size_t lead = 16;
        i += lead;
        return i < units.size() && findings[i].news ? units[i] : nullptr;
    };
    auto bucketOf = [](const Unit& unit) -> const UnitHash::Bucket& {
        return referenceWorld->unitHash.buckets[UnitHash::BucketOf(unit.UID, unit.MissileType)];
    };
    const bool queues = !KeepsSentMessages();  // the queue looks up the reference world's units
    if (const Unit* unit = ahead(); unit && queues) Fetch(bucketOf(*unit).data());
    if (const Unit* unit = ahead()) {
        if (queues) Fetch(&bucketOf(*unit));
        FetchToWrite<offsetof(::ContactSchedule, queues)>(unit->ContactSchedule.get());
    }
    if (const Unit* unit = ahead()) {
        FetchMemory<sizeof(ContactSnapshot)>(findings[i].news.get());
        FetchMemory<FrontOfUnit>(unit);
        FetchToWrite<sizeof(Unit::Visibility)>(&unit->Visibility);
        Fetch(&unit->InRangeBitscale);
    }
}

void UpdateContactsSimplified(Unit& missile, ContactField& field) {
    if (!missile.ContactSchedule || !missile.Host || !IsOperational(missile)) return;
    ContactSnapshot snapshot(missile);
    if (missile.Owner >= 0) {
        Reveal(missile, missile.Owner);
        missile.Visibility[missile.Owner].precise = 1;
    }
    for (int player = 0; player < MaxPlayers; player++) {
        if (player == missile.Owner) continue;
        VisibilityRecord& record = missile.Visibility[player];
        const VisibilityRecord& launcher = missile.Host->Visibility[player];
        bool appears = !record.vis && launcher.vis;
        bool known = !record.ghost && launcher.ghost;
        if (appears) {
            record.vis = launcher.vis;
            record.precise = 1;
        }
        if (!appears && !known) continue;
        LearnsOf(player, missile);
        record.ghost = true;
        SendUnitVisibility(missile, player);
    }
    if (!snapshot.checkedWeapons) return;
    CoverageStep(missile, snapshot, field);
    SendCoverageChanges(missile, snapshot);
}
