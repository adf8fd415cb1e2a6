/*
 * Decides what a player is told when a unit comes into sight or its ghost proves to be gone.
 * ReportSighting compares the visibility before the pass with the present one, informs scripts of
 * computer players and sends other players the number of a text. The choice depends on the target,
 * on who spotted it and on what the player already sees nearby. Choosing a missile's text also
 * changes state, the salvo clock and the launcher's mask, so it should happen once per sighting.
 */
#include "units/contacts/sighting_notices.h"

#include <algorithm>
#include <utility>

#include "net/messages/events.h"
#include "rules/missiles/values.h"
#include "seams/loading.h"
#include "seams/scripts.h"
#include "state/relations.h"
#include "state/world_state.h"
#include "units/contacts/pass.h"
#include "units/movement/motion.h"
#include "units/tick/step_tools.h"

namespace {

// Numbers of texts.
enum Notice {
    // Zero, so that ReportSighting can test the notice as a condition.
    SightingNoNotice = 0,
    GhostGone = 2117,
    GhostGoneSatellite = 2153,
    EntersTerritory = 2138,
    MissileSeen = 2113,
    MissileSeenBySatellite = 2151,
    CostlyMissileSeen = 2163,
    FurtherMissileSeen = 2114,
    FurtherAircraftSeen = 2116,
    SeenUnderWater = 2180,
};

constexpr float KnownHostKm = 2000;

bool FromOrbit(const Unit* spotter) { return spotter && IsSatellite(*spotter); }

// A moving ground unit gives 2155 from a satellite, 2172 from most others and 2180 from a
// submarine, whose text is the same for all targets. At speed 0 the first two become 2152 and
// 2115.
int GetUnitNotice(const Unit& unit, const Unit& spotter) {
    struct Row {
        int bySatellite, byOthers;
    };
    constexpr Row other{2152, 2115};
    bool moves = unit.Type->Speed > 0;
    auto row = [&]() -> Row {
        switch (unit.Type->UnitClass) {
            case GroundClass:
                return moves ? Row{2155, 2172} : other;
            case NavalClass:
                return {2178, 2175};
            case SubwaterClass:
                return {other.bySatellite, 2174};
            case AirborneClass:
                return {2177, 2173};
            case SatelliteClass:
                return {2179, 2176};
            default:
                return other;
        }
    }();
    if (IsSatellite(spotter)) return row.bySatellite;
    return spotter.Type->UnitClass == SubwaterClass ? int(SeenUnderWater) : row.byOthers;
}

bool SeesAnotherOf(const Unit& launcher, const Unit& missile, int player) {
    return std::ranges::any_of(GetCurrentWorld()->missiles, [&](const UnitNode& node) {
        return node.unit != &missile && node.unit->Host == &launcher && node.unit->Visibility[player].vis;
    });
}

// Shells and rockets are news only when none were seen for a while.
bool IsRepeatedSalvo() {
    // One clock serves all players and launchers.
    static int64_t lastTick = 0;
    static int game = -1;
    constexpr int64_t pause = 5999;
    // In a new game this gives -6000, so a missile seen at tick 0 is 6000 ticks later, beyond the
    // pause, and counts as news.
    if (std::exchange(game, GetGameSerial()) != GetGameSerial()) lastTick = -pause - 1;
    // Each call restarts the pause, so sightings at ticks 0, 5000 and 10000 make both later ones
    // repeats.
    const int64_t now = GetCurrentWorld()->tick, last = std::exchange(lastTick, now);
    return now >= last && now - last <= pause;
}

bool IsCostlyMissile(const Unit& unit) {
    return unit.MissileType && GetProjectedValue(*unit.MissileType, ProductionCostProperty, unit.Owner) > 0;
}

int GetMissileNotice(const Unit& missile, int player, const Unit* spotter) {
    const int further = spotter ? int(FurtherMissileSeen) : int(SightingNoNotice);
    bool costly = IsCostlyMissile(missile);
    // Costly missiles are tested first and leave the clock alone, so they do not silence the next
    // ordinary salvo.
    bool repeated = !costly && IsRepeatedSalvo();
    if (missile.Host && spotter) {
        ContactSchedule* launcher = missile.Host->ContactSchedule.get();
        if (!launcher || launcher->LauncherNotifiedMask.Has(player)) return further;
        // Marked before the tests below, so the launcher's turn is used up even if the player gets
        // just the text for a further missile.
        launcher->LauncherNotifiedMask.Add(player);
    }
    if (repeated || (missile.Host && SeesAnotherOf(*missile.Host, missile, player))) return further;
    if (costly) return CostlyMissileSeen;
    if (!spotter) return SightingNoNotice;
    return FromOrbit(spotter) ? MissileSeenBySatellite : MissileSeen;
}

int GetNewContactNotice(const Unit& target, int player, const Unit*& spotter) {
    if (target.ForceRevealNextTurn.Has(player)) {
        // The spotter is passed by reference: clearing it here makes the caller send the notice
        // without one.
        spotter = nullptr;
        return EntersTerritory;
    }
    // What a known unit sends out is no news, unless it is an alarm.
    const Unit* host = target.Host;
    if (host && host->Visibility[player].ghost && DistanceKmToUnit(target, host) <= KnownHostKm &&
        !IsCostlyMissile(target))
        return SightingNoNotice;
    if (target.MissileType) return GetMissileNotice(target, player, spotter);
    // Another visible unit launched from the same host makes this one a further sighting, even
    // without a spotter.
    bool knowsOthers = host && std::ranges::any_of(host->LaunchedHosted, [&](const UnitRefNode& node) {
                           return node.unit && node.unit != &target && node.unit->Visibility[player].vis;
                       });
    if (knowsOthers) return FurtherAircraftSeen;
    return spotter ? GetUnitNotice(target, *spotter) : int(SightingNoNotice);
}

}  // namespace

void ReportToScripts(const Unit& target, int player, const Unit* spotter) {
    if (PlayerTable[player].AI) PostUnitPairEvent(player, ScriptEventVisible, target, spotter);
}

void ReportSighting(Unit& target, int player, const ContactSnapshot& snapshot) {
    if (player == target.Owner) return;
    const VisibilityRecord& record = target.Visibility[player];
    const Unit* spotter = snapshot.spotters[player];
    bool hadGhost = snapshot.before[player].ghost;
    // Comes before the return below, so that computer players get the event, even about units of
    // their allies.
    if (!hadGhost && record.vis) ReportToScripts(target, player, spotter);
    if (PlayerTable[player].AI || IsAlliedWith(player, target.Owner)) return;

    int notice = SightingNoNotice;
    const GlobePoint* place = &target.Position;
    if (!hadGhost && record.vis) {
        notice = GetNewContactNotice(target, player, spotter);
    } else if (hadGhost && !record.ghost && spotter && !target.MissileType && target.Type->UnitClass != AirborneClass &&
               !IsSatellite(target)) {
        // Somebody must be looking at the place to find the ghost gone. Missiles, aircraft and
        // satellites are left out, as they are expected to move on.
        notice = FromOrbit(spotter) ? GhostGoneSatellite : GhostGone;
        // The notice points to where the player saw the unit, not to its present position.
        place = &GetSeenPosition(target, record);
    }
    if (notice) SendEventNotify(player, notice, place->mapX, place->mapY, const_cast<Unit*>(spotter), &target, 0);
}
