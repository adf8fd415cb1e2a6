/*
 * Decides whom a unit can attack, with which missiles it can be armed, and which hint about its
 * weapons is given. Questions of reach become a RangeQuestion for EvaluateWeaponRange, where any
 * answer from 0 up means yes. Questions of arming compare the missile list of a config with what
 * lies on the unit, with its host and in the player's stockpile; costly missiles must be found
 * there, while the others count as at hand. The hints at the end combine both the state of the
 * load and that of the guests.
 */
#include <algorithm>
#include <array>

#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/units/availability.h"
#include "rules/units/hosting.h"
#include "rules/units/states.h"
#include "rules/visit_stamps.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/contacts/contacts.h"
#include "units/hosting/supply.h"
#include "units/movement/reach.h"
#include "units/orders/new_orders.h"
#include "units/unit_queries.h"

// ---- Whom the unit can attack ----

bool CanAttackUnit(const Unit& unit, const Unit& target, bool loadedOnly) {
    // Guests aboard count, but launched units and the group don't, as their flags stay off.
    RangeQuestion question;
    question.withHosted = true;
    question.loadedOnly = loadedOnly;
    return EvaluateWeaponRange(unit, &target, question) >= 0;
}

// True for a type that moves by itself but whose state for attacking doesn't, so that it has to
// stop and change over first.
bool MustStandToFire(const Unit& unit) {
    return MovesByItself(*unit.Type) && !MovesByItself(*ResolveStateForSituation(*unit.Type, AttackShift));
}

bool IsArmedInAttackForm(const Unit& unit, const Unit* target) {
    if (GetStateSwitchOrder(*unit.Type, AttackShift) == otNone) return false;
    // The unit counts as being in its attack state while this object lives, so it must be created
    // before the range is asked for.
    const AssumeAttackState form(unit);
    return EvaluateWeaponRange(unit, target, ReadyWeapons) >= 0;
}

// Returns 0 if there is nothing to change or no gain in changing.
float GetTimeToAttackForm(const Unit& unit, const Unit* target) {
    const OrderKind change = GetStateSwitchOrder(*unit.Type, AttackShift);
    if (change == otNone) return 0;
    // A unit that can fire on the move needs no change when it already has reach, nor when the
    // attack state wouldn't give it any. One that must stand always goes on to the time below,
    // even if it is armed.
    if (!MustStandToFire(unit) &&
        (EvaluateWeaponRange(unit, target, ReadyWeapons) >= 0 || !IsArmedInAttackForm(unit, target)))
        return 0;
    // A change already under way answers with its own time; otherwise the full switch time counts.
    const UnitOrder* underWay = FindOrderOfKind(unit, change);
    return underWay ? underWay->compl_ : GetStateSwitchTime(*unit.Type, change);
}

bool HasRangedWeapon(const Unit& unit) {
    RangeQuestion question;
    question.withHosted = question.loadedOnly = true;
    return EvaluateWeaponRange(unit, nullptr, question) >= 0;
}

// Judges the unit's own weapons alone, since withHosted stays off. The rules decide whether
// missiles must be loaded, which kinds are allowed and whether other configs may be tried.
bool CanEngageTarget(const Unit& unit, const Unit& target, const EngagementRules& rules) {
    RangeQuestion question;
    question.loadedOnly = rules.requireStock;
    question.nuclear = rules.nuclear;
    question.chemicalOrBiological = rules.chemicalOrBiological;
    question.tryOtherConfigs = rules.tryOtherConfigs;
    if (unit.Type->UnitClass != SubwaterClass) return EvaluateWeaponRange(unit, &target, question) >= 0;
    // Submarines are judged as if they had already taken their attack state, and the object must
    // live through the call below. Other units are judged in the state they are in.
    AssumeAttackState attacks(unit);
    return EvaluateWeaponRange(unit, &target, question) >= 0;
}

// Missiles needn't be loaded. Both special kinds are excluded, and that holds as well when banned
// types are considered for want of others.
bool HasConventionalWeaponAgainst(const Unit& unit, const Unit& target) {
    RangeQuestion question;
    question.nuclear = question.chemicalOrBiological = false;
    return EvaluateWeaponRange(unit, &target, question) >= 0;
}

// Says nothing about distance: it asks for a loaded, allowed missile that fits the target's type.
// Missiles without a production cost don't count. Guests are searched in the same way, at any
// depth and with their own owner.
bool HasUsableMissileAgainst(const Unit& unit, const Unit* target) {
    auto isUsable = [&](const MissileLoadEntry& entry) {
        return entry.Count > 0 && IsMissileTypeAllowed(*entry.type) && IsLoadedMissileUsable(entry, unit.Owner) &&
               GetProjectedValue(*entry.type, ProductionCostProperty, unit.Owner) > 0 &&
               (!target || CanBeUsedAgainstType(*entry.type, target->Type));
    };
    return std::ranges::any_of(unit.Missiles, isUsable) ||
           std::ranges::any_of(unit.Hosted, [&](const HostedEntry& hosted) {
               return hosted.unit && HasUsableMissileAgainst(*hosted.unit, target);
           });
}

// True when the unit or a fighting guest has something to fire at the target but none of it can
// affect it. With nothing to fire the answer is false, and a single missile that does harm makes
// it false too.
bool FiresInVain(const Unit& unit, const Unit& target) {
    // Who can't aim at a submarine strikes the place where it is.
    const bool isBelow = target.Type->UnitClass == SubwaterClass;
    bool fires = false, harms = false;
    auto look = [&](const Unit& armed) {
        for (const MissileLoadEntry& entry : armed.Missiles) {
            if (entry.Count <= 0 || !IsMissileTypeAllowed(*entry.type) || !IsLoadedMissileUsable(entry, unit.Owner))
                continue;
            // For a submarine, a weapon that can be aimed at a position passes as well, even if it
            // can't be used against the target's type.
            if (!CanBeUsedAgainstType(*entry.type, target.Type) &&
                !(isBelow && CanBeUsedAgainstClass(*entry.type, AbstractPositionClass)))
                continue;
            fires = true;
            harms |= CanAffectUnit(*entry.type, &target);
        }
    };
    look(unit);
    for (const HostedEntry& guest : unit.Hosted)
        if (!CanCarryType(*unit.Type, *guest.unit->Type)) look(*guest.unit);  // cargo stays aboard
    return fires && !harms;
}

// Tells that reloading the same config would help: what is left fires in vain, yet the config
// lists a missile that affects the city and that the owner can have. Without an owner (below 0)
// availability isn't asked.
bool HasSpentWhatHarms(const Unit& unit, const Unit& city) {
    if (!unit.ConfigUsed || !FiresInVain(unit, city)) return false;
    return std::ranges::any_of(GetMissilesForUnit(*unit.ConfigUsed, unit), [&](const MissileLoadEntry& entry) {
        return CanBeUsedAgainstType(*entry.type, city.Type) && CanAffectUnit(*entry.type, &city) &&
               (unit.Owner < 0 || IsMissileTypeAvailable(*entry.type, unit.Owner));
    });
}

// The first answer of a guest of each type, then of those that are away.
template <class Ask>
static UnitType* AskGuests(const Unit& unit, const Ask& ask) {
    // The marks are shared by both loops, so a type met aboard isn't asked again among those away.
    // A null answer moves on to the next type; the first type returned ends the search.
    HeldVisitStamps seen;
    for (const HostedEntry& hosted : unit.Hosted)
        if (hosted.unit && seen->TestAndMarkUnitType(hosted.unit->Type) &&
            IsAvailableToPlayer(*hosted.unit->Type, unit.Owner))
            if (UnitType* type = ask(*hosted.unit, false)) return type;
    for (const UnitRefNode& away : unit.LaunchedHosted)
        if (away.unit && seen->TestAndMarkUnitType(away.unit->Type))
            if (UnitType* type = ask(*away.unit, true)) return type;
    return nullptr;
}

UnitType* FindArmedTypeAgainstType(const Unit& unit, const UnitType& target, bool recurse, bool includeConfigs,
                                   bool requireStock) {
    // Guests are asked before the unit itself, so a guest's type is returned even if the unit is
    // armed too. They are asked without recursion, which keeps this to one level. Those that are
    // away are judged by their load, since configs are ruled out for them.
    if (recurse) {
        UnitType* found = AskGuests(unit, [&](const Unit& guest, bool away) {
            return FindArmedTypeAgainstType(guest, target, false, includeConfigs && !away, requireStock);
        });
        if (found) return found;
    }
    auto canAttack = [&](const MissileLoadEntry& entry) {
        return IsLoadedMissileUsable(entry, unit.Owner) && CanBeUsedAgainstType(*entry.type, &target);
    };
    for (const MissileLoadEntry& entry : unit.Missiles)
        if ((entry.Count > 0 || !requireStock) && canAttack(entry)) return unit.Type;
    // Other configs are considered only while the unit isn't operational.
    if (!includeConfigs || IsOperational(unit)) return nullptr;
    for (const WeaponConfig& config : unit.Type->WeaponConfigs)
        if (std::ranges::any_of(GetMissilesForUnit(config, unit), canAttack)) return unit.Type;
    return nullptr;
}

// Here the unit itself comes first and its guests second, the reverse of the search against a
// type. The number of missiles left isn't looked at.
UnitType* FindArmedTypeAgainstClass(const Unit& unit, int unitClass, bool recurse) {
    for (const MissileLoadEntry& entry : unit.Missiles)
        if (IsLoadedMissileUsable(entry, unit.Owner) && CanBeUsedAgainstClass(*entry.type, unitClass)) return unit.Type;
    if (!recurse) return nullptr;
    return AskGuests(unit, [&](const Unit& guest, bool) { return FindArmedTypeAgainstClass(guest, unitClass, false); });
}

// ---- Weapons that can be had ----

static const MissileList& GetStockpile(int player) {
    // Lives for the whole run, so that a reference can be returned even without a world or with a
    // negative player.
    static const MissileList none;
    const WorldState* world = GetCurrentWorld();
    return world && player >= 0 ? world->players[size_t(player)].AvailableMissiles : none;
}

// An entry with a count of 0 is passed over as if it weren't in the list. The pointer leads into
// the list and is good only as long as that isn't changed.
static const MissileLoadEntry* FindInStock(const MissileList& list, const MissileType* type) {
    auto found = std::ranges::find_if(
        list, [&](const MissileLoadEntry& entry) { return entry.type == type && entry.Count > 0; });
    return found == list.end() ? nullptr : &*found;
}

// Calls the function with each list from which the unit can be armed.
template <class Visit>
static void ForEachStock(const Unit& unit, Visit&& visit) {
    // The unit's own missiles aren't among these, so callers look there themselves. A hosted unit
    // is supplied through its host: the host's stores come first, and the host's access decides
    // about the stockpile.
    if (unit.Host) visit(unit.Host->StoredMissiles);
    if (CanReachWeaponStockpile(unit.Host ? *unit.Host : unit)) visit(GetStockpile(unit.Owner));
}

// With a hostedType the config is meant for guests of that type and the unit acts as their
// supplier; without one it is meant for the unit itself.
bool HasMissilesForWeaponConfig(const Unit& unit, const WeaponConfig& config, const UnitType* hostedType) {
    const int player = unit.Owner;
    std::vector<const MissileList*> stocks{&unit.StoredMissiles, &unit.Missiles};
    if (unit.Host) stocks.push_back(&unit.Host->StoredMissiles);
    const Unit& supplier = unit.Host ? *unit.Host : unit;
    if (supplier.Type->CanAccessWeaponStockpile || (!unit.Host && !hostedType && CanReachWeaponStockpile(unit)))
        stocks.push_back(&GetStockpile(player));
    if (hostedType)
        for (const HostedEntry& hosted : unit.Hosted)
            if (hosted.unit && hosted.unit->Type == hostedType) {
                // What the first guest of the type carries counts as stock too.
                stocks.push_back(&hosted.unit->Missiles);
                break;
            }
    const MissileList& wanted =
        hostedType ? GetMissilesForUnitType(config, player, *hostedType) : GetMissilesForUnit(config, unit);
    // Missiles that aren't costly or that the player can't have don't stand in the way. One piece
    // in any stock is enough, as the wanted number isn't compared. If the config lists costly A
    // and B and just A is in stock, the answer is no; an empty list gives yes.
    return std::ranges::all_of(wanted, [&](const MissileLoadEntry& entry) {
        return !IsCostly(*entry.type, player) || !IsMissileTypeAvailable(*entry.type, player) ||
               std::ranges::any_of(stocks, [&](const MissileList* stock) { return FindInStock(*stock, entry.type); });
    });
}

bool StaysArmedAgainst(const Unit* target, const Unit& unit, const WeaponConfig* config) {
    // Without a change of config nothing is lost, so the present load isn't examined.
    if (!config || config == unit.ConfigUsed) return true;
    // A single fitting missile is enough here, where HasMissilesForWeaponConfig wants all of them.
    return std::ranges::any_of(GetMissilesForUnit(*config, unit), [&](const MissileLoadEntry& entry) {
        if (!IsMissileTypeAvailable(*entry.type, unit.Owner)) return false;
        if (target && !CanBeUsedAgainstType(*entry.type, target->Type)) return false;
        bool found = !IsCostly(*entry.type, unit.Owner) || FindInStock(unit.Missiles, entry.type) ||
                     FindInStock(unit.StoredMissiles, entry.type);
        ForEachStock(unit, [&](const MissileList& stock) { found = found || FindInStock(stock, entry.type); });
        return found;
    });
}

// Reports costly missiles only, so null can also mean that the config consists of others and needs
// no stock.
MissileType* FindAvailableMissileOfConfig(const Unit& unit, const WeaponConfig& config, bool requireAvailable) {
    for (const MissileLoadEntry& entry : GetMissilesForUnit(config, unit)) {
        if (!IsCostly(*entry.type, unit.Owner) ||
            (requireAvailable && !IsMissileTypeAvailable(*entry.type, unit.Owner)))
            continue;
        bool found = FindInStock(unit.Missiles, entry.type);
        ForEachStock(unit, [&](const MissileList& stock) { found = found || FindInStock(stock, entry.type); });
        if (found) return entry.type;
    }
    return nullptr;
}

// Without a config the current load is searched, including entries that have run out.
MissileType* FindMaximizeExposureMissile(const Unit& unit, const WeaponConfig* config) {
    const MissileList& weapons = config ? GetMissilesForUnit(*config, unit) : unit.Missiles;
    auto found =
        std::ranges::find_if(weapons, [](const MissileLoadEntry& entry) { return entry.type->MaximizeExposure; });
    return found == weapons.end() ? nullptr : found->type;
}

// Picks the missile with the most damage among those that fit the target, reach far enough and can
// be had. The outputs are reset first, so a failed search leaves null and 0.
bool ChooseMissileFromConfig(const Unit& unit, const UnitType* target, const WeaponConfig& config,
                             MissileType*& missile, int32_t& count, bool checkAvailability, float requiredRange,
                             bool allowWithoutStock) {
    missile = nullptr;
    count = 0;
    // Flying units cover part of the way themselves: for 800 km with a combat radius of 600, the
    // missile needs 200. If nothing remains, any range will do.
    if (IsFlyingClass(unit.Type->UnitClass)) requiredRange -= GetCombatRadius(unit);
    float best = 0;
    for (const MissileLoadEntry& wanted : GetMissilesForUnit(config, unit)) {
        MissileType& type = *wanted.type;
        if (!CanBeUsedAgainstType(type, target) || (checkAvailability && !IsMissileTypeAvailable(type, unit.Owner)))
            continue;
        auto valueOf = [&](int property) { return GetProjectedValue(type, property, unit.Type, unit.Owner); };
        const float damage = valueOf(DamageProperty);
        const bool reaches = requiredRange <= 0 || valueOf(RangeProperty) >= requiredRange;
        // Equal damage keeps the earlier missile, and one without damage is never chosen.
        if (damage <= best || !reaches) continue;
        // The first source that has the type settles the count, and later ones don't add to it:
        // with 2 on the unit and 30 in the stockpile the count is 2. `best` rises only when a
        // missile is really chosen, so a strong one that can't be had doesn't shut out a weaker
        // one.
        auto choose = [&](int32_t available) {
            if (available <= 0 || missile == &type) return;
            missile = &type;
            count = available;
            best = damage;
        };
        auto chooseFrom = [&](const MissileList& list) {
            if (const MissileLoadEntry* entry = FindInStock(list, &type)) choose(entry->Count);
        };
        chooseFrom(unit.Missiles);
        if (IsCostly(type, unit.Owner)) {
            ForEachStock(unit, chooseFrom);
            // Reached without effect if a source had the type already; otherwise it stands in with
            // a count of 1.
            if (allowWithoutStock) choose(1);
        } else {
            // A missile that isn't costly needs no stock, so the number planned in the config is
            // used unless the unit already carries some.
            choose(wanted.Count);
        }
    }
    return missile;
}

// Gives one option for each config of a guest type that has a weapon of worth against the target.
// The first guest aboard stands for its type.
std::vector<HostedStrikeOption> ListHostedStrikeOptions(const Unit& host, const Unit* target, float minRange,
                                                        bool useDistance, bool checkConfig) {
    constexpr float unlimited = 2147483648.0f;
    std::vector<HostedStrikeOption> options;
    const float distance = useDistance ? DistanceKmToUnit(host, target) : 0;
    const UnitType* targetType = target ? target->Type : nullptr;
    HeldVisitStamps seen;
    for (const HostedEntry& hosted : host.Hosted) {
        if (!hosted.unit || !seen->TestAndMarkUnitType(hosted.unit->Type)) continue;
        const Unit& guest = *hosted.unit;
        if (!IsAvailableToPlayer(*guest.Type, host.Owner)) continue;
        // Without a distance this bound never excludes a weapon, and the minimum range is the only
        // one left.
        const float reach = useDistance ? GetCombatRadius(guest) : unlimited;
        for (WeaponConfig& config : guest.Type->WeaponConfigs) {
            MissileType* missile = nullptr;
            int32_t count = 0;
            // Used as a test only: the missile and count it finds are dropped, and a required
            // range of 0 accepts any.
            if (checkConfig && !ChooseMissileFromConfig(guest, targetType, config, missile, count, true, 0, false))
                continue;
            HostedStrikeOption option{guest.Type, &config};
            for (const MissileLoadEntry& entry : GetMissilesForUnit(config, guest)) {
                if (!IsLoadedMissileUsable(entry, host.Owner) || !CanBeUsedAgainstType(*entry.type, targetType))
                    continue;
                const float range = GetEngagementRange(*entry.type, &guest, target, false, true);
                const float value = GetAIHintValue(entry.type->AIHints, targetType);
                // A range equal to minRange is refused. At a distance of 900, a missile of 100 on
                // a guest with a radius of 700 is refused too, because 800 falls short.
                if (value <= 0 || range <= minRange || distance > range + reach) continue;
                // The worth is summed over the weapons that pass, regardless of their counts,
                // while the range is that of the farthest.
                option.value += value;
                option.range = std::max(option.range, range);
            }
            if (option.value > 0) options.push_back(option);
        }
    }
    return options;
}

// ---- What the panel says about the weapons ----

int GetHostedWeaponWarning(const Unit& host) {
    constexpr int waitsForOrder = 393, nobodyAboard = 394, nobodyArmed = 395, nothing = -1;
    const UnitType& type = *host.Type;
    const int player = host.Owner;
    bool configurable = false, present = false, aboard = false, armed = false;
    for (int slot = 0; slot < type.HostingSlotCount && !armed; slot++) {
        if (slot == type.CarrySlot) continue;
        for (const UnitTypeCountNode& node : type.HostingLists[slot]) {
            const WeaponConfig* config =
                IsAvailableToPlayer(*node.type, player) ? GetHostedTypeConfig(host, *node.type, true) : nullptr;
            if (!config || !IsAvailableToPlayer(*config, player) || !HasAvailableMissiles(*config, player)) continue;
            configurable = true;
            auto isOfType = [&](const auto& entry) { return entry.unit && entry.unit->Type == node.type; };
            // A unit that is away may be in another state than the type in the hosting list, so
            // variants of the type count as well.
            auto isOfFamily = [&](const UnitRefNode& away) {
                return away.unit && IsStateVariantOf(*node.type, *away.unit->Type);
            };
            aboard |= std::ranges::any_of(host.Hosted, isOfType);
            present |= aboard || std::ranges::any_of(host.LaunchedHosted, isOfFamily);

            auto isInStock = [&](const MissileLoadEntry& entry) {
                // Missiles that aren't costly prove nothing about the stock, so they are left out.
                if (!IsCostly(*entry.type, player)) return false;
                return FindInStock(host.StoredMissiles, entry.type) ||
                       (type.CanAccessWeaponStockpile && FindInStock(GetStockpile(player), entry.type)) ||
                       std::ranges::any_of(host.Hosted, [&](const HostedEntry& hosted) {
                           return isOfType(hosted) && FindInStock(hosted.unit->Missiles, entry.type);
                       });
            };
            // A config for which no buildable missile is found has nothing that must be in stock,
            // so it counts as armed.
            armed = !FindBuildableMissile(*config, player) ||
                    std::ranges::any_of(GetMissilesForUnitType(*config, player, *node.type), isInStock);
            if (armed) break;
        }
    }
    if (!present) return configurable ? nobodyAboard : nothing;
    if (!armed) return nobodyArmed;
    bool busy = FindOrderOfKindAnyList(host, otAttack) || FindOrderOfKindAnyList(host, otLaunchAircraft);
    // The hint to give an order needs someone aboard and is held back while the host has an attack
    // or launch order.
    return aboard && !busy ? waitsForOrder : nothing;
}

static bool AttacksCity(const Unit& unit) {
    return std::ranges::any_of(GetLatestOrders(unit), [](const UnitOrder& order) {
        return order.kind == otAttack && order.target && order.target->City;
    });
}

// Finds a missile that the config sets to engage always and that has run out on the unit, though
// the player can have it. The setting is read from the config's entry, as the load may no longer
// hold one.
const MissileType* FindSpentDefence(const Unit& unit) {
    if (!unit.ConfigUsed) return nullptr;
    const MissileList& load = GetMissilesForUnit(*unit.ConfigUsed, unit);
    const auto spent = std::ranges::find_if(load, [&](const MissileLoadEntry& entry) {
        return entry.AutoEngage == MissileLoadEntry::EngageAlways && IsCostly(*entry.type, unit.Owner) &&
               IsMissileTypeAvailable(*entry.type, unit.Owner) && !FindInStock(unit.Missiles, entry.type);
    });
    return spent == load.end() ? nullptr : spent->type;
}

// Returns a code, or -1 for nothing to say. `argument` is written only along with `needs`, and
// otherwise keeps what the caller put there.
int GetStatusHint(const Unit& unit, int32_t& argument) {
    constexpr int nothing = -1, notArmed = 395, needs = 396, weaponAgainstCity = 2810;
    const int player = unit.Owner;
    const bool wantsCostly = unit.ConfigUsed && FindBuildableMissile(*unit.ConfigUsed, player);
    // Must not run without a ConfigUsed, which it dereferences; the test of wantsCostly before it
    // sees to that.
    auto isLoadedCostly = [&](const MissileLoadEntry& entry) {
        return entry.Count > 0 && IsCostly(*entry.type, player) &&
               CountMissileTypeEntries(*unit.ConfigUsed, entry.type) > 0;
    };
    // The weapons are in order if the config wants nothing costly, or if something costly of it is
    // loaded and no defence is spent. Then missing coverage is looked at, and the guests come
    // last. With one strike missile loaded but the defensive one used up, the unit goes on to the
    // lack of arms below.
    if (!wantsCostly || (std::ranges::any_of(unit.Missiles, isLoadedCostly) && !FindSpentDefence(unit))) {
        const int uncovered = GetMissingCoverageWarning(unit);
        if (uncovered < 0) return GetHostedWeaponWarning(unit);
        argument = uncovered;
        return needs;
    }
    if (!IsFlyingClass(unit.Type->UnitClass)) return notArmed;
    // A flying unit short of weapons gets a hint only while one of its latest orders is to attack
    // a city.
    if (!AttacksCity(unit)) return nothing;
    argument = weaponAgainstCity;
    return needs;
}
