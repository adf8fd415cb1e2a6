/*
 * Picks which of a unit's loaded weapons can fire, works out how long until one is ready, and
 * books the launch afterwards. Readiness is worked out from unit.Delays, where an entry belongs to
 * a weapon through a key made from its index in unit.Missiles, so reordering the missiles would
 * hand delays to the wrong weapon. ApplyWeaponLaunch adds an entry, AdvanceWeaponDelays counts it
 * down and drops it, and GetLauncherWait turns what is left into a wait. Reservations are
 * separate: they last for one tick, and some of the choosers ignore them.
 */
#include <algorithm>
#include <cmath>

#include "core/random.h"
#include "graph/sound.h"
#include "rules/missiles/missile_list.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/models/unit_model.h"
#include "rules/modifiers/values.h"
#include "rules/units/pictures.h"
#include "rules/units/states.h"
#include "state/player_kind.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/hosting/supply.h"
#include "units/orders/approach.h"
#include "units/unit_queries.h"

// A negative player stands for nobody: he ignores the switch and the availability of the type, and
// must be ruled out before PlayerTable is indexed. Computer players ignore the switch too, but
// still need the type to be available.
bool IsLoadedMissileUsable(const MissileLoadEntry& entry, int player) {
    bool ignoresSwitch = player < 0 || PlayerTable[player].AI;
    if (entry.type->Switchable && !entry.Enabled && !ignoresSwitch) return false;
    return player < 0 || IsMissileTypeAvailable(*entry.type, player);
}

// Only stamps of the current tick are undone. Older ones no longer block anything, because readers
// compare them with the current tick.
void ReleaseWeapons(Unit& unit) {
    for (MissileLoadEntry& entry : unit.Missiles)
        if (entry.ReservedTick == CurrentWorldTick()) entry.ReservedTick = -1;
}

// Says nothing about reloading: a weapon whose launchers are all busy can still be free here.
bool IsFreeToFire(const Unit& unit, const MissileLoadEntry& entry) {
    return entry.Count > 0 && entry.ReservedTick != CurrentWorldTick() && IsMissileTypeAllowed(*entry.type) &&
           IsLoadedMissileUsable(entry, unit.Owner);
}

// ---- Which one fires next ----

// Weapons that need it see the target precisely; nobody's units see everything.
static bool SeesWellEnough(const MissileType& type, const Unit& unit, const Unit& target) {
    // The owner test also keeps a negative index out of Visibility.
    if (!type.RequiresPreciseTargeting || unit.Owner < 0) return true;
    const VisibilityRecord& known = target.Visibility[unit.Owner];
    return known.vis && known.precise;
}

// Leaves reservations and delays to the callers. Without a target the sight test is skipped, so a
// weapon that needs precise targeting passes here, while ChooseReadyWeaponEntry turns it down.
static bool CanFireAt(const MissileLoadEntry& entry, const Unit& unit, const Unit* target) {
    return entry.Count > 0 && IsMissileTypeAllowed(*entry.type) && IsLoadedMissileUsable(entry, unit.Owner) &&
           CanBeUsedAgainstUnit(*entry.type, unit, target) && (!target || SeesWellEnough(*entry.type, unit, *target));
}

// Each delay with the key occupies one launcher, and an empty result means that one is free. With
// launchCount 4 and delays of 5, 8 and 12 a launcher is left, so nothing is returned; a fourth
// delay of 20 fills them and the wait is 5. A single activation delay blocks the whole weapon,
// however many launchers it has.
std::optional<float> GetLauncherWait(const WeaponDelayList& delays, int32_t key, int32_t launchCount) {
    int32_t pending = 0;
    bool activating = false;
    float shortest = NoWeaponWait;
    for (const WeaponDelay& delay : delays) {
        if (delay.key != key) continue;
        pending++;
        activating |= delay.O == WeaponDelay::Activation;
        shortest = std::min(shortest, delay.time);
    }
    if (pending == 0 || (pending < launchCount && !activating)) return std::nullopt;
    return shortest;
}

// Of one of the unit's own weapons.
static std::optional<float> GetWeaponWait(const Unit& unit, size_t index, const Unit* target) {
    const int32_t key = WeaponDelay::WeaponKey(int32_t(index));
    // Spares the launch count when no delay has the key; GetLauncherWait would return nothing then
    // as well.
    if (std::ranges::find(unit.Delays, key, &WeaponDelay::key) == unit.Delays.end()) return std::nullopt;
    return GetLauncherWait(unit.Delays, key, GetLaunchCount(unit.Missiles[index], &unit, target));
}

// Has no target to count launchers for, so it takes the upper bound of the launch count: the
// weapon is reloading when even that many launchers are busy, or while it is activating.
bool IsReloading(const Unit& unit, int index) {
    const int32_t key = WeaponDelay::WeaponKey(index);
    if (std::ranges::find(unit.Delays, key, &WeaponDelay::key) == unit.Delays.end()) return false;
    constexpr float many = 1 << 20;
    const MissileLoadEntry& entry = unit.Missiles[size_t(index)];
    const float mostLaunches =
        GetUpperBound(unit.Type->ModifierSet.get(), LaunchProperty, float(entry.Launch), entry.type);
    // The cap comes before the conversion, since a float beyond the range of int32_t has no
    // defined result. Rounding up makes 2.5 launchers count as 3.
    return GetLauncherWait(unit.Delays, key, int32_t(std::ceil(std::min(mostLaunches, many)))).has_value();
}

// Works on the delays passed in, which need not be those of the unit. The first suitable weapon
// with a free launcher ends the search with 0; among busy ones the longest wait is kept, so 3 and
// 7 give 7. A return of 0 with a null entry means that no weapon suits, so look at the entry
// before trusting the number.
float ChooseReadyWeaponEntry(const Unit& unit, const WeaponDelayList& delays, const Unit* target, int32_t& key,
                             const MissileLoadEntry*& entry) {
    key = 0;
    entry = nullptr;
    float longest = 0;
    for (size_t i = 0; i < unit.Missiles.size(); i++) {
        const MissileLoadEntry& candidate = unit.Missiles[i];
        const MissileType& type = *candidate.type;
        if (candidate.Count <= 0 || !IsLoadedMissileUsable(candidate, unit.Owner) ||
            !CanBeUsedAgainstUnit(type, unit, target) ||
            (type.RequiresPreciseTargeting && (!target || !SeesWellEnough(type, unit, *target))))
            continue;
        const int32_t candidateKey = WeaponDelay::WeaponKey(int32_t(i));
        const auto wait = GetLauncherWait(delays, candidateKey, GetLaunchCount(candidate, &unit, target));
        if (wait && *wait <= longest) continue;
        key = candidateKey;
        entry = &candidate;
        if (!wait) return 0;
        longest = *wait;
    }
    return longest;
}

// GetLauncherWait counts entries whatever their time, so it is the removal that frees a launcher.
// An entry of 2 seconds less 2 elapsed is exactly 0 and goes at once.
void AdvanceWeaponDelays(WeaponDelayList& delays, float elapsed) {
    for (WeaponDelay& delay : delays) delay.time -= elapsed;
    erase_if(delays, [](const WeaponDelay& delay) { return delay.time <= 0; });
}

// Here n counts from 1: with n = 2 the first match fails 2 < 2 and lowers n, and the second passes
// 1 < 2. ApplyWeaponLaunch inserts at the front, so a low n finds the later launches. An
// activation delay is returned as soon as it is met, whatever n is. The result points into
// unit.Delays, so don't keep it across AdvanceWeaponDelays.
const WeaponDelay* FindDelayEntry(const Unit& unit, int32_t key, int n) {
    for (const WeaponDelay& delay : unit.Delays)
        if (delay.key == key && (delay.O == WeaponDelay::Activation || n-- < 2)) return &delay;
    return nullptr;
}

// Takes the ready weapon with the greatest engagement range, the earlier entry on a tie: of 40, 90
// and 90 km the second. `wait` is 0 with a choice, otherwise the shortest wait among the busy
// weapons that suit, or NoWeaponWait if none does.
const MissileLoadEntry* ChooseWeaponEntryAgainst(const Unit& unit, float aim, const Unit* target, int& index,
                                                 float& wait) {
    const int64_t now = CurrentWorldTick();
    const MissileLoadEntry* chosen = nullptr;
    float farthest = -1;
    index = -1;
    wait = NoWeaponWait;
    for (size_t i = 0; i < unit.Missiles.size(); i++) {
        const MissileLoadEntry& entry = unit.Missiles[i];
        // `aim` is compared with a cosine, so a smaller value means a wider angle, and one below
        // the limit lies outside the weapon's cone.
        if (entry.ReservedTick == now || !CanFireAt(entry, unit, target) || aim < entry.type->AttackAngleHalfCos)
            continue;
        if (const auto busy = GetWeaponWait(unit, i, target)) {
            if (!chosen) wait = std::min(wait, *busy);
            continue;
        }
        float range = GetEngagementRange(*entry.type, &unit, target, false, true);
        // Asking for `chosen` first lets the first ready weapon in whatever its range is.
        if (chosen && range <= farthest) continue;
        chosen = &entry;
        farthest = range;
        index = int(i);
        wait = 0;
    }
    return chosen;
}

// Returns 0 as soon as one costly weapon has a free launcher and NoWeaponWait when none suits.
// Reserved weapons count too.
float GetCostlyWeaponWait(const Unit& unit, const Unit* target) {
    float wait = NoWeaponWait;
    for (size_t i = 0; i < unit.Missiles.size(); i++) {
        const MissileLoadEntry& entry = unit.Missiles[i];
        if (!CanFireAt(entry, unit, target) || !IsCostly(*entry.type, unit.Owner)) continue;
        const auto busy = GetWeaponWait(unit, i, target);
        if (!busy) return 0;
        wait = std::min(wait, *busy);
    }
    return wait;
}

// The index must lie within unit.Missiles; it isn't checked.
bool IsWeaponReadyAgainst(const Unit& unit, int index, const Unit* target) {
    return CanFireAt(unit.Missiles[size_t(index)], unit, target) && !GetWeaponWait(unit, size_t(index), target);
}

bool CanFireLoadedWeaponAt(const Unit& unit, const Unit* target) {
    for (int index = 0; index < std::ssize(unit.Missiles); index++)
        if (IsWeaponReadyAgainst(unit, index, target)) return true;
    return false;
}

// Only weapons that reach the place from here have a say. One that needs no water route settles it
// with false; otherwise the last one that does is tested for a straight way. With nothing in reach
// the answer is false as well, so false doesn't prove open water.
bool IsLandInLineOfFire(const Unit& unit, const Unit& target, const GlobePoint& place) {
    const float distance = DistanceKmToLocation(unit, place);
    auto reaches = [&](const MissileLoadEntry& entry) {
        return CanFireAt(entry, unit, &target) &&
               distance <= GetEngagementRange(*entry.type, &unit, &target, false, true) &&
               distance >= GetValueAgainstTarget(*entry.type, MinRangeProperty, unit, &target, false);
    };
    const MissileType* torpedo = nullptr;
    for (const MissileLoadEntry& entry : unit.Missiles) {
        if (!reaches(entry)) continue;
        if (!entry.type->CheckSubwaterRoute) return false;
        torpedo = entry.type;
    }
    return torpedo && !IsStraightMoveConnected(unit, place, *torpedo);
}

// True when at least one loaded weapon suits the target and none of those is allowed. Having
// nothing suitable gives false, which keeps a ban apart from a lack of weapons.
bool AreWeaponsBanned(const Unit& unit, const MissileList& weapons, const Unit* target) {
    bool isBanned = false;
    for (const MissileLoadEntry& entry : weapons) {
        if (entry.Count <= 0 || !CanBeUsedAgainstUnit(*entry.type, unit, target)) continue;
        if (IsMissileTypeAllowed(*entry.type)) return false;
        isBanned = true;
    }
    return isBanned;
}

float GetMinAttackDistance(const Unit& unit, const Unit* target) {
    // Declared before the loop so that it stays alive while the ranges are read.
    AssumeAttackState attacks(unit);
    float nearest = NoWeaponWait;
    for (const MissileLoadEntry& entry : unit.Missiles) {
        if (entry.Count <= 0 || !IsLoadedMissileUsable(entry, unit.Owner)) continue;
        float range = GetValueAgainstTarget(*entry.type, MinRangeProperty, unit, target, true);
        // Negative values are left out. If nothing remains the result is NoWeaponWait, which has
        // to be read as no distance found.
        if (range >= 0) nearest = std::min(nearest, range);
    }
    return nearest;
}

// Takes the lowest numbered point that no delay uses. When all are taken it is the one whose delay
// ends first: with 4 left on point 0 and 1.5 on point 1, point 1.
int ChooseLaunchPoint(const Unit& unit) {
    const UnitModel* model = GetModelForUnit(*unit.Type, unit);
    const int points = model ? GetLaunchPointCount(*model) : 0;
    if (points == 0) return WeaponDelay::NoLaunchPoint;
    const WeaponDelay* soonest = nullptr;
    for (int point = 0; point < points; point++) {
        auto uses = [&](const WeaponDelay& delay) { return delay.O == point; };
        if (std::ranges::none_of(unit.Delays, uses)) return point;
    }
    for (const WeaponDelay& delay : unit.Delays)
        if (delay.O >= 0 && (!soonest || delay.time < soonest->time)) soonest = &delay;
    return soonest ? soonest->O : 0;
}

// ---- What the weapons are ----

bool HasUsableWeapon(const Unit& unit, bool checkHosted) {
    // The unit's own weapons count only if loaded, available and costly; the switch and the delays
    // don't matter.
    bool usable = std::ranges::any_of(unit.Missiles, [&](const MissileLoadEntry& entry) {
        return entry.Count > 0 && IsMissileTypeAvailable(*entry.type, unit.Owner) && IsCostly(*entry.type, unit.Owner);
    });
    // Hosted units are judged by the loadouts of their type, not by what they carry now. Entries
    // without a unit are passed over.
    auto canArm = [&](const HostedEntry& hosted) {
        return hosted.unit && std::ranges::any_of(hosted.unit->Type->WeaponConfigs, [&](const WeaponConfig& config) {
                   return IsAvailableToPlayer(config, unit.Owner) &&
                          FindAvailableMissileOfConfig(*hosted.unit, config, true);
               });
    };
    if (!usable && checkHosted) usable = std::ranges::any_of(unit.Hosted, canArm);
    // Remembers the answer in the unit although it is passed as const. It depends on checkHosted,
    // so Armed reflects the last call.
    unit.Armed = usable;
    return usable;
}

bool HasSurfaceAttackMissile(const Unit& unit) {
    constexpr uint32_t surface = ClassBit(GroundClass) | ClassBit(NavalClass) | ClassBit(SubwaterClass) |
                                 ClassBit(CityClass) | ClassBit(AbstractPositionClass);
    // The count isn't looked at, so an entry that has run out still counts.
    return std::ranges::any_of(
        unit.Missiles, [](const MissileLoadEntry& entry) { return CanBeUsedAgainstClassMask(*entry.type, surface); });
}

bool HasNonSubwaterLaunchMissile(const Unit& unit) {
    return std::ranges::any_of(unit.Missiles,
                               [](const MissileLoadEntry& entry) { return !entry.type->SubwaterLaunch; });
}

bool IsAutoLaunchAllowed(const Unit& unit, const MissileLoadEntry& entry) {
    auto attacked = [&] { return !unit.LastAttacked.empty(); };
    // The cutoff tick itself is already too late.
    auto attackedByNuke = [&] { return CurrentWorldTick() < unit.AttackedByNukeCutoffTime; };
    switch (entry.AutoEngage) {
        case MissileLoadEntry::EngageAlways:
            return true;
        case MissileLoadEntry::EngageWhenAttacked:
            return attacked();
        case MissileLoadEntry::EngageWhenAttackedAI:
            return attacked() && IsComputerPlayer(unit.Owner);
        case MissileLoadEntry::EngageByNuke:
            return attackedByNuke();
        case MissileLoadEntry::EngageByNukeAI:
            return attackedByNuke() && IsComputerPlayer(unit.Owner);
        default:
            return false;
    }
}

// ---- After a launch ----

void PlayLaunchSound(const Unit& unit, const MissileType& type) {
    if (LocalPlayer >= 0 && !unit.Visibility[LocalPlayer].vis) return;
    // The sounds end at the first -1, or fill the whole array if there is none. With no sounds the
    // test below also avoids a remainder by zero.
    const int count = int(std::ranges::find(type.Sounds, -1) - type.Sounds.begin());
    if (count > 0)
        PlayPositionalSound(unit.Position.mapX, unit.Position.mapY, type.Sounds[size_t(RandomShort() % count)],
                            type.SoundSize, type.SoundVolume, type.SoundSpeed, type.SoundPriority,
                            type.SoundMuteLength);
}

// Expects an entry that still has a missile, since the count isn't tested before it is lowered.
// The inactive time is reset even when nothing else is booked, as for missiles and for an index
// out of range.
void ApplyWeaponLaunch(Unit& unit, int entryIndex, Unit* target) {
    unit.InactiveTime = 0;
    if (unit.MissileType || entryIndex < 0 || entryIndex >= int(unit.Missiles.size())) return;
    MissileLoadEntry& entry = unit.Missiles[size_t(entryIndex)];
    PlayLaunchSound(unit, *entry.type);
    // The launch point is chosen before the new delay is in the list, so this launch doesn't take
    // its own point for occupied.
    unit.Delays.insert(unit.Delays.begin(), {WeaponDelay::WeaponKey(entryIndex), GetLaunchTime(entry, &unit, target),
                                             int8_t(ChooseLaunchPoint(unit))});
    const bool costly = IsCostly(*entry.type, unit.Owner);
    if (costly) unit.LaunchedNuke = true;
    entry.Count--;
    // Restocking follows the decrement so that it sees the lowered count. It gets a copy because a
    // change to unit.Missiles could leave the reference dangling.
    if (costly) RestockFromStockpile(unit, MissileLoadEntry(entry));
}
