/*
 * Sets the weapon configurations of units and their guests, rates them against a target and finds
 * the distance to fight from. For a target, SelectWeaponConfigsForTarget lets a KindFilter sort
 * out configurations and a ConfigContest compare the rest, with StrikeValueScorer rating the
 * missile picked from each. The winner is sent as a request, and in the head world it is also
 * applied at once. A host keeps one record for each hosted type, with the configuration in force
 * and the one asked for. GetStandoffDistance stands apart and compares only weapon ranges.
 */
#include <algorithm>
#include <cmath>

#include "net/messages/unit_supply.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/units/availability.h"
#include "rules/units/hosting.h"
#include "rules/units/reach.h"
#include "rules/units/values.h"
#include "rules/weapons/weapon_config.h"
#include "state/map/city.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/combat/strike_estimates.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/contacts/schedule.h"
#include "units/hosting/supply.h"
#include "units/ranges/rings.h"
#include "units/tick/step_tools.h"
#include "units/unit_queries.h"

// ---- The configuration in use ----

void SetWeaponConfig(Unit& unit, WeaponConfig* config, bool refill, bool redraw) {
    // A pending choice ends here even if the configuration stays the same.
    unit.ChosenConfig = nullptr;
    if (config != unit.ConfigUsed) {
        // Used-up entries of the old configuration go before the new one comes in, while entries
        // with missiles left are kept. On a first configuration the list is left alone.
        if (unit.ConfigUsed)
            std::erase_if(unit.Missiles, [](const MissileLoadEntry& entry) { return entry.Count <= 0; });
        unit.ConfigUsed = config;
    }
    if (refill) {
        // In flight only the weapons are refilled: the range left must not be restored in the air.
        if (!IsInFlight(unit)) unit.RangeLeft = GetRangeForUnit(*unit.Type, unit);
        RefillWeapons(unit, false);
    }
    if (redraw || unit.RangeDisplays) RebuildWeaponRangeDisplay(unit);
    if (unit.ContactSchedule) ResetContacts(unit);
}

// Adds a record when the type has none. Use the reference at once, as adding another record may
// move it.
static GuestConfig& GetGuestConfig(Unit& host, UnitType* hostedType) {
    auto entry = std::ranges::find(host.HostedConfigs, hostedType, &GuestConfig::type);
    return entry != host.HostedConfigs.end() ? *entry : host.HostedConfigs.emplace_back(GuestConfig{hostedType});
}

void SetHostedTypeWeaponConfig(Unit& host, UnitType* hostedType, WeaponConfig* config) {
    // Replacing the whole record also resets `asked`, so a confirmed choice leaves nothing
    // pending.
    GetGuestConfig(host, hostedType) = {hostedType, config};
    for (const HostedEntry& hosted : host.Hosted)
        if (hosted.unit && hosted.unit->Type == hostedType) SetWeaponConfig(*hosted.unit, config, true, true);
    // Shared out once, after all guests of the type have changed and refilled.
    ShareHostedMissiles(host);
    if (host.ContactSchedule) ResetProximity(*host.ContactSchedule);  // it looks out as far as its guests reach
}

void SetHostedTypeConfigChoice(Unit& host, UnitType* hostedType, WeaponConfig* config) {
    // The guests keep their loads until SetHostedTypeWeaponConfig is called. A null here withdraws
    // the question, and GetHostedTypeConfig falls back to the one in force.
    GetGuestConfig(host, hostedType).asked = config;
}

WeaponConfig* GetHostedTypeConfig(const Unit& host, const UnitType& hostedType, bool honourPending) {
    auto entry = std::ranges::find(host.HostedConfigs, &hostedType, &GuestConfig::type);
    // Without a record the preferred configuration of the type answers, and none is added to the
    // host.
    if (entry == host.HostedConfigs.end()) return GetPreferredWeaponConfig(hostedType, host.Owner, nullptr);
    return honourPending && entry->asked ? entry->asked : entry->config;
}

static Unit* FindFirstHostedOfType(const Unit& host, const UnitType* type) {
    for (const HostedEntry& hosted : host.Hosted)
        if (hosted.unit && hosted.unit->Type == type) return hosted.unit;
    return nullptr;
}

void RequestWeaponConfig(Unit& unit, int hostedTypeNumber, WeaponConfig* config) {
    constexpr int mostConfigs = 255;
    UnitType* hostedType = nullptr;
    if (hostedTypeNumber != 0) {
        hostedType = GetNthHostedType(*unit.Type, uint8_t(hostedTypeNumber));
        if (!hostedType) return;
        int32_t number = GetWeaponConfigNumber(*hostedType, config);
        const Unit* guest = FindFirstHostedOfType(unit, hostedType);
        // The first guest of the type stands for all: if it already uses the configuration,
        // nothing is requested.
        if (number == 0 || number >= mostConfigs || !guest || guest->ConfigUsed == config) return;
        if (InHeadWorld()) SetHostedTypeWeaponConfig(unit, hostedType, config);
    } else {
        if (!config || config == unit.ConfigUsed) return;
        if (InHeadWorld()) SetWeaponConfig(unit, config, true, false);
    }
    // Sent whether or not the change was applied above. A null type means the unit's own
    // configuration.
    RequestUnitWeaponConfig(unit, hostedType, config);
}

WeaponConfig* FindPreferredConfig(const Unit& unit) {
    WeaponConfig* preferred = nullptr;
    for (WeaponConfig& config : unit.Type->WeaponConfigs) {
        // A later configuration replaces an earlier one, except that a default never yields to one
        // that isn't. Of default A, plain B and default C, all usable, C is returned.
        bool yields = preferred && preferred->Default && !config.Default;
        if (!yields && !config.Special && IsAvailableToPlayer(config, unit.Owner) &&
            HasAvailableMissiles(config, unit.Owner) && FindAvailableMissileOfConfig(unit, config, true))
            preferred = &config;
    }
    return preferred;
}

void RefreshLoadedWeaponSettings(Unit& unit) {
    if (!unit.ConfigUsed) return;
    const MissileList& settings = GetMissilesForUnit(*unit.ConfigUsed, unit);
    // Only the settings are copied, so counts stay as they are. A missile that the configuration
    // doesn't list keeps its old settings.
    for (MissileLoadEntry& entry : unit.Missiles) {
        auto setting = std::ranges::find(settings, entry.type, &MissileLoadEntry::type);
        if (setting == settings.end()) continue;
        entry.Launch = setting->Launch;
        entry.Time = setting->Time;
        entry.AutoEngage = setting->AutoEngage;
        entry.LaunchPoint = setting->LaunchPoint;
    }
}

// ---- The value of a strike ----

float StrikeValueScorer::operator()(const MissileType& missile, int32_t count) {
    const UnitType& type = *attacker->Type;
    const float base = SumCounterValueAgainst(*config, attacker->Owner, target ? target->Type : nullptr);
    // Nothing at or below zero can win a contest, whose scores start at 0, so the costlier work is
    // skipped.
    if (base <= 0) return base;
    auto own = [&](int property) { return GetProjectedValue(missile, property, attacker); };
    auto against = [&](int property) { return GetValueAgainstTarget(missile, property, *attacker, target, false); };
    const float heads = own(HeadsProperty), decoys = own(FakeHeadsProperty);
    // A missile without heads still strikes once.
    const float strikes = heads > 0 ? heads : 1;
    const bool flies = IsFlyingClass(type.UnitClass);

    float value = 0;
    if (!target) {
        value = own(DamageProperty) * strikes * base;
    } else if (target->City) {
        const City& city = *target->City;
        // Rounded to the nearest: 2.6 heads strike as 3. The people now in this half of the
        // world's data are the cap.
        int warheads = std::max(1, int(std::round(heads)));
        value = EstimateCityStrikeDamage(attacker->Owner, city, &missile, attacker, warheads,
                                         int(city.Population[CurrentWorldHalf()])) *
                base;
    } else {
        value = against(DamageProperty) * strikes * base;
        if (value > 0) {
            // Damage is measured against the target's full power, with a floor that prevents
            // division by zero.
            value /= std::max(GetFullPower(*target), 1e-3f);
            if (flies) value *= float(std::min(count, 30));
            const float size = GetProjectedValue(*target->Type, SizeProperty, *target, attacker);
            const float miss = against(PrecisionProperty) - against(FullEffectRangeProperty);
            // A target of size 10 with a miss of 40 keeps a quarter of the value. If the full
            // effect reaches as far as the precision or farther, nothing is lost.
            if (size < miss) value *= size / miss;

            // More than enough is worth no more; what it costs tells.
            value = std::min(2 * base, value);
            // With a base of 1, a value of 5 was cut to 2 and is doubled to 4. A cost of 1 then
            // divides it by 12, which leaves about 0.33.
            if (value > 1) value *= 2;
            const float cost = GetCost(*config, attacker->Owner);
            if (cost > 0) value /= 10 * cost + 2;

            // A negative range is stored as 0, since a negative value means not yet worked out and
            // would be asked for again at the next call.
            if (enemyRange < 0) enemyRange = std::max(EvaluateWeaponRange(*target, attacker, OwnWeapons), 0.0f);
            if (MovesByItself(type)) {
                const float range = own(RangeProperty);
                const float advantage = enemyRange > 0 ? std::min(range / enemyRange, 5.0f) : 0;
                // A range of 150 km against 100 is an advantage of 1.5 and, being above 1.1,
                // counts as 3. If the enemy can't shoot back, 150 km counts as 1.5, and 3 is the
                // most.
                value *= enemyRange > 0 ? advantage * (advantage > 1.1f ? 2 : 1) : std::min(range / 100, 3.0f);
            }
        }
    }
    // Four heads and five decoys multiply by 3, the root of 9. Two heads alone get the least
    // factor, 2.5.
    if (heads + decoys > 1) value *= std::max(std::sqrt(heads + decoys), 2.5f);
    return value;
}

// ---- The best configuration against a target ----

namespace {

constexpr uint32_t KindBit(int category) { return 1u << category; }
constexpr uint32_t SpecialKinds = KindBit(ExplosionChemical) | KindBit(ExplosionBiological) | KindBit(ExplosionEMP);

// Sorts each kind of explosion into wanted or excluded, so a configuration can be judged with two
// questions.
struct KindFilter {
    explicit KindFilter(const WeaponConfigWish& wish) : acceptMixed(wish.acceptMixed) {
        Sort(KindBit(ExplosionConventional), wish.conventional);
        Sort(KindBit(ExplosionNuclear), wish.nuclear);
        // Bit 0 of the wish admits all three of these kinds at once. Otherwise each needs its own
        // bit.
        for (uint32_t kind : {KindBit(ExplosionChemical), KindBit(ExplosionBiological), KindBit(ExplosionEMP)})
            Sort(kind, wish.otherCategories & (kind | 1));
    }
    bool Accepts(const WeaponConfig& config, int player) const {
        if (!excluded || !HasMissileWithExplosionKinds(config, player, excluded)) return true;
        // If only nuclear weapons are wished for and mixing is accepted, a configuration with
        // conventional and nuclear missiles passes, while a purely conventional one doesn't.
        return acceptMixed && wanted && HasMissileWithExplosionKinds(config, player, wanted);
    }

    uint32_t wanted = 0;
    uint32_t excluded = 0;
    bool acceptMixed;

  private:
    void Sort(uint32_t kind, bool allowed) { (allowed ? wanted : excluded) |= kind; }
};

// The best so far, fed one configuration after the other.
struct ConfigContest {
    const Unit& unit;
    const Unit* target;
    float distance;
    bool wantsSecond = false;
    WeaponConfig* best = nullptr;
    // Only a score above 0 can win, so `best` stays null when nothing is of use. Among equals the
    // first entered stays.
    float bestScore = 0;
    MissileType* second = nullptr;
    float secondScore = 0;

    void Enter(WeaponConfig& config) {
        MissileType* missile = nullptr;
        int32_t count = 0;
        const UnitType* targetType = target ? target->Type : nullptr;
        if (!ChooseMissileFromConfig(unit, targetType, config, missile, count, true, distance, false) || !missile)
            return;
        StrikeValueScorer score{&config, &unit, target};
        float value = score(*missile, count);
        if (value > bestScore) {
            best = &config;
            bestScore = value;
        }
        if (!wantsSecond) return;
        // With the stocks of others in mind there may be a better one.
        MissileType* other = nullptr;
        if (!ChooseMissileFromConfig(unit, targetType, config, other, count, true, distance, true) || !other ||
            other == missile)
            return;
        // The same scorer is used again, so an enemy range that it has worked out is kept.
        value = score(*other, count);
        if (value <= secondScore) return;
        // Compared only with other second choices, so it may belong to another configuration than
        // `best`.
        second = other;
        secondScore = value;
    }
};

// Without any weapon of mass destruction.
WeaponConfig* ChooseHarmlessConfig(const Unit& unit, const Unit* target, float distance) {
    ConfigContest contest{unit, target, distance};
    for (WeaponConfig& config : unit.Type->WeaponConfigs)
        if (IsAvailableToPlayer(config, unit.Owner) &&
            !HasMissileWithExplosionKinds(config, unit.Owner, KindBit(ExplosionNuclear) | SpecialKinds))
            contest.Enter(config);
    return contest.best;
}

}  // namespace

WeaponConfig* ChooseBestWeaponConfig(const Unit& unit, const WeaponConfigWish& wish, const Unit* target, float distance,
                                     const std::vector<WeaponConfig*>* candidates, MissileType** secondMissile) {
    const KindFilter filter(wish);
    ConfigContest contest{unit, target, distance, secondMissile != nullptr};
    auto enter = [&](WeaponConfig& config) {
        if (IsAvailableToPlayer(config, unit.Owner) && filter.Accepts(config, unit.Owner)) contest.Enter(config);
    };
    if (candidates)
        for (WeaponConfig* config : *candidates) enter(*config);
    else
        for (WeaponConfig& config : unit.Type->WeaponConfigs) enter(config);
    // Reported only if it beats what is at hand: 3 against 2 gives the missile, while equal scores
    // give null.
    if (secondMissile) *secondMissile = contest.secondScore > contest.bestScore ? contest.second : nullptr;
    return contest.best;
}

void SelectWeaponConfigsForTarget(Unit& unit, const Unit* target, const WeaponConfigWish& wish,
                                  MissileType** secondMissile) {
    // Measured from the unit and used for its guests as well.
    const float distance = DistanceKmToUnit(unit, target);
    WeaponConfigWish wanted = wish;
    // Without this, a wish that leaves out conventional weapons would reject each configuration
    // that carries some beside the wanted kind.
    wanted.acceptMixed = !wish.conventional;
    auto choose = [&](const Unit& attacker, MissileType** second) {
        WeaponConfig* best = ChooseBestWeaponConfig(attacker, wanted, target, distance, nullptr, second);
        // When conventional weapons are allowed, null is final. Otherwise a configuration without
        // weapons of mass destruction is tried before giving up.
        return best || wish.conventional ? best : ChooseHarmlessConfig(attacker, target, distance);
    };
    if (WeaponConfig* config = choose(unit, secondMissile)) RequestWeaponConfig(unit, 0, config);

    const UnitType& type = *unit.Type;
    for (int slot = 0; slot < type.HostingSlotCount; slot++) {
        if (slot == type.CarrySlot) continue;
        for (const UnitTypeCountNode& node : type.HostingLists[slot]) {
            Unit* guest = FindFirstHostedOfType(unit, node.type);
            // A type that isn't aboard or available passes the turn to the next in the slot. The
            // first that is ends the search, even if its configuration stays.
            if (!guest || !IsAvailableToPlayer(*node.type, unit.Owner)) continue;
            // One type for each way out of the host.
            WeaponConfig* config = choose(*guest, nullptr);
            if (config && config != guest->ConfigUsed) {
                if (InHeadWorld()) SetHostedTypeWeaponConfig(unit, node.type, config);
                RequestUnitWeaponConfig(unit, node.type, config);
            }
            break;
        }
    }
}

// ---- Where to fight from ----

static bool IsTooCloseForSome(const Unit& unit, const Unit& enemy, float distance) {
    // A distance of 0 or less is not judged. Otherwise one weapon whose minimum range isn't
    // exceeded is enough.
    return distance > 0 && std::ranges::any_of(unit.Missiles, [&](const MissileLoadEntry& entry) {
               return distance <= GetValueAgainstTarget(*entry.type, MinRangeProperty, unit, &enemy, false);
           });
}

float GetStandoffDistance(const Unit& unit, const Unit& enemy, float& ownRange, float& enemyRange, float fallback,
                          std::optional<float> readyRange) {
    constexpr float outOfReach = 4096;
    RangeQuestion question = ReadyWeapons;
    question.distance = fallback;
    // The known range holds only if no weapon is too close at the fallback distance. If one is,
    // the range is worked out anew for that distance.
    ownRange = readyRange && !IsTooCloseForSome(unit, enemy, fallback) ? *readyRange
                                                                       : EvaluateWeaponRange(unit, &enemy, question);
    enemyRange = EvaluateWeaponRange(enemy, &unit, question);
    const float own = ownRange, other = enemyRange;
    // If neither can shoot, the fallback stands. If only the enemy can, the unit is to keep far
    // off.
    if (own <= 0) return other <= 0 ? fallback : outOfReach;
    const float share = GetMapSettings().DisableMaxRangeOptimization ? 0.99f : 0.85f;
    const float comfortable = share * own;
    if (other >= own) return comfortable;
    // With ranges of 200 and 100 and a share of 0.85 this is 185, out of the enemy's range but
    // within its own. Against an enemy range of 250, the line above gave 170.
    const float beyondEnemy = other + share * (own - other);
    const bool flies = IsFlyingClass(unit.Type->UnitClass);
    // Against an enemy that can't shoot, a unit that doesn't fly won't back away from a nearer
    // fallback.
    if (other <= 0) return flies ? comfortable : std::min(comfortable, fallback);
    // In the example of 200 against 100, a fallback above 125 and up to 185 is kept, so the unit
    // needn't move for a small gain.
    if (!flies && fallback > other + 0.25f * (own - other) && fallback <= beyondEnemy) return fallback;
    return beyondEnemy;
}
