/*
 * Answers which missiles a weapon configuration gives a player, type or unit, what they cost,
 * which configuration of a type to take, and what a type refers to. Questions about a player's
 * missiles go through ChooseMissiles, which picks one list per configuration; entry counts and
 * reference searches look at all lists instead, whatever is researched. Lists and configurations
 * are handed out as references and pointers into the configuration or type, so they last only as
 * long as those containers stay unchanged. GatherTargetingChecks differs from the rest in that it
 * writes to the type.
 */
#include <algorithm>

#include "rules/missiles/missile_list.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/modifiers/references.h"
#include "rules/modifiers/values.h"
#include "rules/technologies/research.h"
#include "rules/units/unit_type.h"
#include "rules/visit_stamps.h"
#include "rules/weapons/weapon_config.h"
#include "state/units/unit.h"

// The first variant that passes wins, so the order of Variants matters: if the first and third
// both pass, the first one's list is used. A variant replaces Missiles entirely, even with an
// empty list. Its technology must not be null.
static const MissileList& ChooseMissiles(const WeaponConfig& config, int player, const ModifierContext& context) {
    for (const WeaponConfigVariant& variant : config.Variants)
        if (MayUseTechnology(*variant.technology, player, context.half) && TestAll(variant.conditions, context))
            return variant.weapons;
    return config.Missiles;
}

const MissileList& GetMissilesForPlayer(const WeaponConfig& config, int player) {
    ModifierContext context = ModifierContext::InitForLocalPlayer();
    context.SetSelf(player, nullptr, nullptr);
    return ChooseMissiles(config, player, context);
}

// The context carries the type here, so variant conditions may come out differently than in
// GetMissilesForPlayer.
const MissileList& GetMissilesForUnitType(const WeaponConfig& config, int player, const UnitType& type) {
    ModifierContext context = ModifierContext::InitForLocalPlayer();
    context.SetSelf(player, nullptr, &type);
    return ChooseMissiles(config, player, context);
}

// Research is judged for the unit's owner, conditions for the unit itself.
const MissileList& GetMissilesForUnit(const WeaponConfig& config, const Unit& unit) {
    ModifierContext context = ModifierContext::InitForLocalPlayer();
    context.SetSelfUnit(unit);
    return ChooseMissiles(config, unit.Owner, context);
}

// ---- Picks from the player's list ----

static float CostOf(const MissileType& type, int player) {
    // The cost as this player sees it. The picks below treat a missile costing 0 or less as not
    // buildable.
    return GetProjectedValue(type, ProductionCostProperty, player);
}

// Gives the first match in list order, or null, which the callers returning bool turn into false.
template <class Condition>
static MissileType* FindMissile(const WeaponConfig& config, int player, Condition&& condition) {
    for (const MissileLoadEntry& entry : GetMissilesForPlayer(config, player))
        if (condition(*entry.type)) return entry.type;
    return nullptr;
}

// Searches for a missile that is not available. An empty list has none either, hence the separate
// test, which makes it answer false.
bool AreAllMissilesAvailable(const WeaponConfig& config, int player) {
    return !GetMissilesForPlayer(config, player).empty() &&
           !FindMissile(config, player, [=](const MissileType& type) { return !IsMissileTypeAvailable(type, player); });
}

bool IsAvailableToPlayer(const WeaponConfig& config, int player) {
    if (config.OnlyFull) return AreAllMissilesAvailable(config, player);
    // A configuration with no lists at all is open to everyone. If it has variants but the chosen
    // list is empty, the search below answers false, as does the OnlyFull test above for any empty
    // list.
    if (config.Missiles.empty() && config.Variants.empty()) return true;
    return FindMissile(config, player, [=](const MissileType& type) { return IsMissileTypeAvailable(type, player); });
}

// Looks at cost alone; the missile may still be unavailable to the player.
MissileType* GetFirstBuildableMissile(const WeaponConfig& config, int player) {
    return FindMissile(config, player, [=](const MissileType& type) { return CostOf(type, player) > 0; });
}

bool FindBuildableMissile(const WeaponConfig& config, int player) { return GetFirstBuildableMissile(config, player); }

// One and the same missile must be both buildable and available.
MissileType* FindAvailableBuildableMissile(const WeaponConfig& config, int player) {
    return FindMissile(config, player, [=](const MissileType& type) {
        return CostOf(type, player) > 0 && IsMissileTypeAvailable(type, player);
    });
}

bool HasAvailableMissiles(const WeaponConfig& config, int player) {
    return FindAvailableBuildableMissile(config, player);
}

bool HasNuclearMissile(const WeaponConfig& config, int player) {
    return FindMissile(config, player, [=](const MissileType& type) {
        return HasNuclearExplosion(type) && IsMissileTypeAvailable(type, player);
    });
}

bool HasChemicalOrBiologicalMissile(const WeaponConfig& config, int player) {
    return FindMissile(config, player, [=](const MissileType& type) {
        return HasChemicalOrBiologicalExplosion(type) && IsMissileTypeAvailable(type, player);
    });
}

bool HasMissileWithExplosionKinds(const WeaponConfig& config, int player, uint32_t kinds) {
    return FindMissile(config, player, [=](const MissileType& type) {
        return HasExplosionKinds(type, kinds) && IsMissileTypeAvailable(type, player);
    });
}

// ---- Counts and costs ----

// The most entries of that kind that any of the configuration's lists has.
template <class Condition>
static int32_t CountEntries(const WeaponConfig& config, Condition&& condition) {
    // Takes the largest count, not the sum, since only one list applies at a time: 2 entries in
    // Missiles and 3 in a variant give 3.
    auto most = std::ranges::count_if(config.Missiles, condition);
    for (const WeaponConfigVariant& variant : config.Variants)
        most = std::max(most, std::ranges::count_if(variant.weapons, condition));
    return int32_t(most);
}

// The shift binds before the mask: with GenevaCategories 10 and category 3, 10 >> 3 is 1, so the
// entry counts. Entries are counted, not their Count.
int32_t CountGenevaCategoryEntries(const WeaponConfig& config, int category) {
    return CountEntries(config, [=](const MissileLoadEntry& e) { return e.type->GenevaCategories >> category & 1; });
}

int32_t CountMissileTypeEntries(const WeaponConfig& config, const MissileType* type) {
    return CountEntries(config, [=](const MissileLoadEntry& entry) { return entry.type == type; });
}

// A Count below 1 is charged as one missile: costs of 50 with Count 4 and 30 with Count 0 add up
// to 230.
float GetCost(const WeaponConfig& config, int player) {
    float cost = 0;
    for (const MissileLoadEntry& entry : GetMissilesForPlayer(config, player))
        cost += CostOf(*entry.type, player) * float(std::max(entry.Count, 1));
    return cost;
}

void AddMissilesToList(const WeaponConfig& config, int player, MissileList& list, int32_t count, bool buildableOnly) {
    for (const MissileLoadEntry& entry : GetMissilesForPlayer(config, player)) {
        if (buildableOnly && CostOf(*entry.type, player) <= 0) continue;
        // Each entry goes to the front, so A, B end up as B, A ahead of what the list held. The
        // count is the caller's, not the entry's. The list must not be the one being walked, as
        // inserting would invalidate the loop.
        MissileLoadEntry& added = *list.insert(list.begin(), MissileLoadEntry(entry.type, count));
        added.Enabled = !(entry.type->Switchable && entry.type->StartsOff);
    }
}

// ---- Choice among a type's configurations ----

static WeaponConfig* Editable(const WeaponConfig& config) { return const_cast<WeaponConfig*>(&config); }

// Numbers start at 1, leaving 0 for "not found". Addresses are compared, so a copy of a
// configuration yields 0.
int32_t GetWeaponConfigNumber(const UnitType& type, const WeaponConfig* config) {
    for (size_t i = 0; i < type.WeaponConfigs.size(); i++)
        if (&type.WeaponConfigs[i] == config) return int32_t(i) + 1;
    return 0;
}

// Inverse of GetWeaponConfigNumber: with three configurations, 3 gives the last, while 0, negative
// numbers and 4 give null.
WeaponConfig* GetWeaponConfigByNumber(UnitType& type, int32_t number) {
    return number > 0 && size_t(number) <= type.WeaponConfigs.size() ? &type.WeaponConfigs[number - 1] : nullptr;
}

WeaponConfig* ChooseDefaultWeaponConfig(const UnitType& type, int player) {
    const WeaponConfig* chosen = nullptr;
    float lowestCost = 0;
    for (const WeaponConfig& config : type.WeaponConfigs) {
        if (config.Special || !IsAvailableToPlayer(config, player)) continue;
        const MissileType* missile = FindAvailableBuildableMissile(config, player);
        if (!missile) continue;
        float cost = CostOf(*missile, player);
        // Default beats any cost; among equals the strictly cheaper wins and a tie keeps the
        // earlier. With a plain one at 40, then defaults at 90 and 70, the choice moves from 40 to
        // 90 to 70. The cost is that of the first available buildable missile, not of the whole
        // load.
        bool better = !chosen || (config.Default != chosen->Default ? config.Default : cost < lowestCost);
        if (!better) continue;
        chosen = &config;
        lowestCost = cost;
    }
    return chosen ? Editable(*chosen) : nullptr;
}

WeaponConfig* FindMatchingWeaponConfig(const UnitType& type, int player, WeaponConfig* config,
                                       const MissileList& missiles) {
    // Lists are compared by content, so the configuration may belong to another type. If it is
    // null or nothing equals it, the given missiles decide.
    if (config) {
        const MissileList& wanted = GetMissilesForUnitType(*config, player, type);
        for (const WeaponConfig& other : type.WeaponConfigs)
            if (MissileListsEqual(GetMissilesForPlayer(other, player), wanted)) return Editable(other);
    }
    for (const WeaponConfig& other : type.WeaponConfigs)
        if (MissileListCovers(GetMissilesForPlayer(other, player), missiles)) return Editable(other);
    return nullptr;
}

// Considers only the configurations before stop; a null stop means all of them. Nothing precedes
// the first one, so that gives null.
WeaponConfig* GetPreferredWeaponConfig(const UnitType& type, int player, const WeaponConfig* stop) {
    if (type.WeaponConfigs.empty() || stop == &type.WeaponConfigs.front()) return nullptr;
    const WeaponConfig* preferred = nullptr;
    for (const WeaponConfig& config : type.WeaponConfigs) {
        if (&config == stop) break;
        if (config.Special || !IsAvailableToPlayer(config, player)) continue;
        // The last usable Default wins, or the last usable one if there is no Default: once a
        // Default is held, only another Default replaces it.
        if (!preferred || !preferred->Default || config.Default) preferred = &config;
    }
    // With nothing usable, the first configuration is returned even if it is Special or
    // unavailable.
    return Editable(preferred ? *preferred : type.WeaponConfigs.front());
}

WeaponConfig* GetPreferredWeaponConfig(const Unit& unit, const WeaponConfig* stop) {
    return GetPreferredWeaponConfig(*unit.Type, unit.Owner, stop);
}

static bool Lists(const MissileList& list, const MissileType* type) {
    return std::ranges::find(list, type, &MissileLoadEntry::type) != list.end();
}

// The result says whether any list holds the missile, and usableNow whether the player can use it
// now. Read usableNow only when the result is true: with no match it merely tells whether the type
// is researched. A type without Tech is never usable here.
bool CarriesMissileType(const UnitType& type, const MissileType* missile, int player, bool& usableNow) {
    bool hasType = type.Tech && IsTechnologyResearched(*type.Tech, player);
    usableNow = hasType;
    ModifierContext context = ModifierContext::InitForLocalPlayer();
    context.SetSelf(player, nullptr, &type);
    bool carries = false;
    for (const WeaponConfig& config : type.WeaponConfigs) {
        if (Lists(config.Missiles, missile)) {
            // An earlier variant may have set this to false, so it is set again.
            usableNow = hasType;
            return true;
        }
        for (const WeaponConfigVariant& variant : config.Variants) {
            if (!Lists(variant.weapons, missile)) continue;
            carries = true;
            // An unusable variant doesn't end the search, as a later list may still offer the
            // missile.
            usableNow = hasType && MayUseTechnology(*variant.technology, player, context.half) &&
                        TestAll(variant.conditions, context);
            if (usableNow) return true;
        }
    }
    return carries;
}

// Whether some missile of the type's configurations meets the condition; each is looked at once.
template <class Condition>
static bool AnyMissile(const UnitType& type, Condition&& condition) {
    HeldVisitStamps seen;
    auto any = [&](const MissileList& list) {
        return std::ranges::any_of(list, [&](const MissileLoadEntry& entry) {
            // Marking comes first, so a missile in three lists is tested once, even if it failed.
            // The buffer is this call's own, so the condition may run a search of its own.
            return seen->TestAndMarkMissileType(entry.type) && condition(*entry.type);
        });
    };
    return std::ranges::any_of(type.WeaponConfigs, [&](const WeaponConfig& config) {
        return any(config.Missiles) ||
               std::ranges::any_of(config.Variants, [&](const WeaponConfigVariant& v) { return any(v.weapons); });
    });
}

// Variants count even if their technology is not researched; only the missile's own availability
// is asked.
bool HasMissileUsableAgainstClass(const UnitType& type, int player, int unitClass) {
    return AnyMissile(type, [=](const MissileType& missile) {
        return CanBeUsedAgainstClass(missile, unitClass) && IsMissileTypeAvailable(missile, player);
    });
}

// ---- What types refer to ----

bool HasVariantForTechnology(const WeaponConfig& config, const Technology* technology) {
    return std::ranges::find(config.Variants, technology, &WeaponConfigVariant::technology) != config.Variants.end();
}

// Keeps no marks, so a radar referenced by several entries may be tested repeatedly.
template <class Condition>
static bool AnyRadar(const UnitType& type, Condition&& condition) {
    return std::ranges::any_of(type.RadarEntries, [&](const RadarEntry& entry) {
        return std::ranges::any_of(entry.references, [&](const RadarReference& r) { return condition(*r.radar); });
    });
}

// Doesn't look into the modifiers of the type's missiles, unlike RefersTo.
bool RefersToTechnology(const UnitType& type, const Technology* technology) {
    return std::ranges::any_of(
               type.WeaponConfigs,
               [=](const WeaponConfig& config) { return HasVariantForTechnology(config, technology); }) ||
           std::ranges::find(type.RadarEntries, technology, &RadarEntry::technology) != type.RadarEntries.end() ||
           AnyRadar(type, [=](const RadarType& radar) { return ReferencesTechnology(radar, technology); }) ||
           (type.ModifierSet && IsImprovedByTechnology(*type.ModifierSet, technology));
}

bool HasOverrideForTechnology(const UnitType& type, const Technology* technology) {
    return type.ModifierSet && HasOverrideFor(*type.ModifierSet, technology);
}

// The subject is matched by address, so it must point at the very object the rules hold.
bool RefersTo(const UnitType& type, const void* subject) {
    bool isVariant = std::ranges::any_of(type.WeaponConfigs, [=](const WeaponConfig& config) {
        return std::ranges::any_of(config.Variants,
                                   [=](const WeaponConfigVariant& v) { return v.technology == subject; });
    });
    return isVariant ||
           AnyMissile(type, [=](const MissileType& missile) { return HasModifierReferringTo(missile, subject); }) ||
           AnyRadar(type, [=](const RadarType& radar) { return ReferencesTechnology(radar, subject); }) ||
           (type.ModifierSet && RefersTo(*type.ModifierSet, subject));
}

// Goes through the modifier sets of the type, its radars and its missiles, variants included, and
// gathers into one list. Types without a modifier set are skipped.
void GatherTargetingChecks(UnitType& type) {
    MissileList checked;
    auto collect = [&](const ModifierSet* set) {
        if (set) CollectCheckedMissileTypes(*set, checked, type.HasTargetingCheck, type.HasInRangeImprovement);
    };
    collect(type.ModifierSet.get());
    for (const RadarEntry& entry : type.RadarEntries)
        for (const RadarReference& reference : entry.references) collect(reference.radar->Modifiers.get());
    for (const WeaponConfig& config : type.WeaponConfigs) {
        for (const WeaponConfigVariant& variant : config.Variants)
            for (const MissileLoadEntry& entry : variant.weapons) collect(entry.type->Modifiers.get());
        for (const MissileLoadEntry& entry : config.Missiles) collect(entry.type->Modifiers.get());
    }
    // Must follow all the collecting, which is handed this flag. InfluencesAllies is only ever
    // cleared here, not set.
    if (!type.HasInRangeImprovement) type.InfluencesAllies = false;
    // Goes in front of the existing checks. A second run would add another entry, so call this
    // once per type.
    if (!checked.empty()) type.CheckTargeting.insert(type.CheckTargeting.begin(), {std::move(checked), -1, -1});
}
