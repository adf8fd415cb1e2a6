/*
 * Keeps lists of weapon entries: adding and taking counts, comparing two lists, ordering by range,
 * and working out how many rounds go at once and how often. Adding and taking look for the first
 * entry with the same type, while the comparisons go through EntriesMatch, which also looks at
 * launch count, time and launch point. The launch functions pass an entry's own number through one
 * of two EvaluateWeapon overloads, one for actual units and one for unit types with players.
 * Nothing is stored between calls; the lists belong to the caller.
 */
#include "rules/missiles/missile_list.h"

#include <algorithm>
#include <cmath>

#include "core/memory/bit_stream.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/modifiers/values.h"
#include "rules/units/unit_type.h"
#include "rules/visit_stamps.h"
#include "state/units/unit.h"

// An entry without a type starts enabled, so the null test has to come before StartsOff is read.
MissileLoadEntry::MissileLoadEntry(MissileType* missile, int32_t count)
    : type(missile), Count(count), Enabled(!missile || !missile->StartsOff) {}

// Count and Enabled are left out on purpose of comparison: two entries that differ in these still
// match, and callers compare the counts themselves.
bool EntriesMatch(const MissileLoadEntry& a, const MissileLoadEntry& b) {
    return a.type == b.type && a.Launch == b.Launch && a.Time == b.Time && a.LaunchPoint == b.LaunchPoint;
}

static auto FindType(auto& list, const MissileType* type) {
    return std::ranges::find(list, type, &MissileLoadEntry::type);
}

MissileLoadEntry* AddMissilesToList(MissileList& list, MissileType* type, int32_t count) {
    auto found = FindType(list, type);
    // The new entry has default launch values, since nothing but type and count is known here.
    if (found == list.end()) return &list.emplace_back(type, count);
    found->Count += count;
    return &*found;
}

void AddMissileListCounts(MissileList& list, const MissileList& counts) {
    for (const MissileLoadEntry& entry : counts) AddMissilesToList(list, entry.type, entry.Count);
}

int32_t RemoveMissilesFromList(MissileList& list, const MissileType* type, int32_t count) {
    auto found = FindType(list, type);
    if (found == list.end()) return 0;
    // Read before the erase, which invalidates the iterator. Asking for 5 of 3 erases the entry
    // and gives 3; asking for 2 of 5 leaves 3 and gives 2.
    int32_t had = found->Count;
    if (count >= had)
        list.erase(found);
    else
        found->Count = std::max(0, had - count);
    return std::min(had, count);
}

MissileList CopyTypeCountListToMissileList(const MissileList& list) {
    MissileList copy;
    // Launch settings fall back to their defaults and Enabled to what the type starts with.
    // Entries of the same type stay separate and in order.
    for (const MissileLoadEntry& entry : list) copy.emplace_back(entry.type, entry.Count);
    return copy;
}

// Takes the count of the first match and does not sum later ones, so the comparisons below expect
// matching entries to be merged already.
static int32_t CountOfMatch(const MissileList& list, const MissileLoadEntry& entry) {
    auto match = std::ranges::find_if(list, [&](const MissileLoadEntry& other) { return EntriesMatch(other, entry); });
    return match == list.end() ? 0 : match->Count;
}

// The entries of `a` with what `b` lacks of them.
static MissileList Surplus(const MissileList& a, const MissileList& b) {
    MissileList surplus;
    for (const MissileLoadEntry& entry : a) {
        int32_t more = entry.Count - CountOfMatch(b, entry);
        // Copies the whole entry, launch settings included, then replaces its count. With 5 in `a`
        // and 3 in `b` the surplus is 2; with 3 against 5 there is none.
        if (more > 0) surplus.emplace_back(entry).Count = more;
    }
    return surplus;
}

void DiffMissileLists(const MissileList& a, const MissileList& b, MissileList& added, MissileList& removed) {
    // Held in a local until both differences are known, so that the outputs may be the same lists
    // as the inputs.
    MissileList more = Surplus(a, b);
    removed = Surplus(b, a);
    added = std::move(more);
}

bool MissileListCovers(const MissileList& a, const MissileList& b) {
    // An empty `b` is covered by any list, and an entry of `b` with count 0 needs no match in `a`.
    return std::ranges::all_of(b, [&](const MissileLoadEntry& entry) { return entry.Count <= CountOfMatch(a, entry); });
}

bool MissileListsEqual(const MissileList& a, const MissileList& b) {
    // Covering both ways means equal counts whatever the order. An entry with count 0 equals a
    // missing one.
    return MissileListCovers(a, b) && MissileListCovers(b, a);
}

void InsertWeaponEntryByRange(MissileList& list, const MissileLoadEntry& entry) {
    // The null argument asks for the range without a particular unit. The entry must have a type,
    // as must those it is compared with.
    float range = GetEffectiveRange(*entry.type, nullptr);
    // Stops at the first entry that reaches no farther, so a new entry goes before those of equal
    // range. Inserting 30 into 50, 30, 10 puts it at index 1. The list must already be in falling
    // order.
    auto place = std::ranges::find_if(
        list, [range](const MissileLoadEntry& other) { return GetEffectiveRange(*other.type, nullptr) <= range; });
    list.insert(place, entry);
}

// Of an entry's own number, as the launcher's modifiers for the weapon change it.
static float EvaluateWeapon(const MissileLoadEntry& entry, float value, int property, float scale, const Unit* launcher,
                            const Unit* target) {
    if (!launcher || !launcher->Type || !launcher->Type->ModifierSet) return value;
    // Leaves early when the set has no modifiers for this property, which spares building the
    // context.
    if (launcher->Type->ModifierSet->kinds[size_t(property)] == NoModifiers) return value;
    ModifierContext context = ModifierContext::InitForLocalPlayer(scale);
    // Changes `value` in place; the starting number is what the modifiers work on.
    EvaluateWeaponAgainstUnit(*launcher->Type->ModifierSet, property, value, entry.type, launcher, target, context);
    return value;
}

static float EvaluateWeapon(const MissileLoadEntry& entry, float value, int property, float scale, const UnitType* type,
                            int player, const UnitType* targetType, int targetPlayer) {
    // A missing type or modifier set leaves the number as it was, as in the overload for units.
    if (!type || !type->ModifierSet) return value;
    ModifierContext context = ModifierContext::InitForLocalPlayer(scale);
    EvaluateWeaponForTypes(*type->ModifierSet, property, value, entry.type, type, player, targetType, targetPlayer,
                           context);
    return value;
}

int32_t GetLaunchCount(const MissileLoadEntry& entry, const Unit* launcher, const Unit* target) {
    // Modifiers work on floats, so the result is rounded to the nearest whole number, halves away
    // from zero: 2.5 becomes 3, where a plain cast would give 2.
    return int32_t(std::lround(EvaluateWeapon(entry, float(entry.Launch), LaunchProperty, 1, launcher, target)));
}

int32_t GetLaunchCountForTypes(const MissileLoadEntry& entry, const UnitType* type, int player,
                               const UnitType* targetType, int targetPlayer) {
    return int32_t(std::lround(
        EvaluateWeapon(entry, float(entry.Launch), LaunchProperty, 1, type, player, targetType, targetPlayer)));
}

float GetLaunchTime(const MissileLoadEntry& entry, const Unit* launcher, const Unit* target) {
    // The global delay factor goes in twice: multiplied into the starting time, and as the scale
    // of the context for the modifiers. Both must stay the same factor.
    return EvaluateWeapon(entry, entry.Time * GlobalMissileLaunchDelayModifier, TimeProperty,
                          GlobalMissileLaunchDelayModifier, launcher, target);
}

float GetLaunchTimeForTypes(const MissileLoadEntry& entry, const UnitType* type, int player, const UnitType* targetType,
                            int targetPlayer) {
    return EvaluateWeapon(entry, entry.Time * GlobalMissileLaunchDelayModifier, TimeProperty,
                          GlobalMissileLaunchDelayModifier, type, player, targetType, targetPlayer);
}

void Write(const MissileLoadEntry& entry, BitStream& stream) {
    // The type goes out as its id, so it must not be null. A reader has to take the fields in this
    // order and with these widths; Enabled is not among them.
    stream.WriteUInt32(entry.type->Id);
    stream.WriteUInt32(entry.Count);
    stream.WriteUInt32(entry.Launch);
    stream.WriteFloatMilli(entry.Time);
    stream.WriteUInt32(entry.AutoEngage);
    stream.WriteBit(entry.Principal);
    stream.WriteByte(entry.LaunchPoint);
}
