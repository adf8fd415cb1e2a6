#include "ai/strategy/nuclear_balance.h"

#include <cmath>

#include "ai/diplomacy/strength.h"
#include "ai/missions/mission_set.h"
#include "ai/plans/tools.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/strategy_record.h"
#include "ai/strategy/tools.h"
#include "ai/unit_roles.h"
#include "players/economy/economy.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/units/availability.h"
#include "rules/visit_stamps.h"
#include "state/world_state.h"
#include "units/unit_queries.h"

namespace {

// Its own, and those that it has by what it can carry.
uint32_t GetNuclearRoles(const UnitType& type, int player) {
    if (type.Slave) return 0;
    uint32_t roles = type.NuclearType.own;
    for (const auto& [guest, role] : type.NuclearType.byHosted)
        if (IsAvailableToPlayer(*guest, player)) roles |= Bit(role);
    return roles;
}

int32_t CountWithGuests(const Unit& unit, int role) {
    int32_t count = HasBit(unit.Type->NuclearType.own, role);
    auto counts = [&](const Unit* guest) {
        return guest && HasBit(guest->Type->NuclearType.own, role) && IsAvailableToPlayer(*guest->Type, unit.Owner);
    };
    for (const HostedEntry& guest : unit.Hosted) count += counts(guest.unit);
    for (const UnitRefNode& guest : unit.LaunchedHosted) count += counts(guest.unit);
    return count;
}

void FindStrongest(PlayerNuclearBalance& entry, PlayerSet side) {
    for (int member : side) {
        AIStrategy* strategy = GetStrategy(member);
        if (!strategy) continue;
        const NuclearBalance& theirs = GetNuclearBalanceRecord(*strategy);
        for (int role = 0; role < NuclearTypeCount(); role++) {
            entry.maxStrength[role] = std::max(entry.maxStrength[role], theirs.strength[role]);
            entry.maxCount[role] = std::max(entry.maxCount[role], theirs.count[role]);
        }
    }
}

float ShareOf(float own, float other) { return other > 0 ? own / (own + other) : 1; }

void SizeAgainst(PlayerNuclearBalance& entry, const NuclearBalance& own, const AIStrategy& strategy, int role,
                 const std::vector<AIPlan*>& plans) {
    const AISupportRow& row = strategy.definition->NuclearDynamicGroups.land[role];
    const SupportNeed need =
        EvaluateEnemyChecks(row, {entry.maxCount, entry.maxStrength}, {own.count, own.strength}, false);
    const SizedGroups sized =
        SizeSupportGroups(row, {.player = strategy.player, .type = role, .nuclear = true, .need = need}, plans);
    entry.required.insert(entry.required.end(), sized.required.begin(), sized.required.end());
    entry.optional.insert(entry.optional.end(), sized.optional.begin(), sized.optional.end());

    entry.targetNeed[role] = sized.missingStrength;
    for (const AIGroupEntry* group : sized.required)
        entry.wantedStrength[role] += CompositionNuclearValue(role, *group->composition, strategy.player);
    entry.shareOfWanted[role] = ShareOf(own.strength[role], entry.wantedStrength[role]);
    entry.ratioAgainstNeed[role] = ShareOf(own.strength[role], entry.targetNeed[role]);
}

PlayerNuclearBalance MakeEntry() {
    const size_t roles = AINuclearTypes.size();
    const std::vector<float> zeros(roles), ones(roles, 1);
    return {zeros, zeros, ones, ones, zeros, std::vector<int32_t>(roles), {}, {}};
}

// Negative when the player has no tally yet.
float GetTriadStrength(int player) {
    const AIStrategy* strategy = GetStrategy(player);
    const NuclearBalance* balance = strategy ? strategy->GetMissionSet().TypeTable.get() : nullptr;
    if (!balance || std::ssize(balance->strength) < TriadSize) return -1;
    return std::accumulate(balance->strength.begin(), balance->strength.begin() + TriadSize, 0.0f);
}

// The best that the type itself can load against cities, and the same for what it hosts: all, or those of a role.
float SumStrikePower(const UnitType& type, int player, int guestRole, VisitStamps& seen) {
    float strongest = 0, ofStrongest = 0;
    for (const WeaponConfig& config : type.WeaponConfigs)
        for (const MissileLoadEntry& entry : GetMissilesForPlayer(config, player)) {
            const MissileType* missile = entry.type;
            if (!missile || !seen.TestAndMarkMissileType(missile)) continue;
            if (!IsAvailableToPlayer(*missile, player, CurrentWorldHalf()) ||
                !CanBeUsedAgainstType(*missile, CityUnitType) || GetAIHintValue(missile->AIHints, CityUnitType) <= 0)
                continue;
            const float heads = std::max(1.0f, std::trunc(GetProjectedValue(*missile, HeadsProperty, &type, player)));
            const float damage = heads * GetProjectedValue(*missile, DamageProperty, &type, player, CityUnitType, -1);
            if (damage <= strongest) continue;
            strongest = damage;
            ofStrongest = damage * static_cast<float>(entry.Count);
        }
    float power = ofStrongest;
    for (int slot = 0; slot < type.HostingSlotCount; slot++)
        for (const UnitTypeCountNode& guest : type.HostingLists[slot])
            if (guest.count > 0 && IsAvailableToPlayer(*guest.type, player) &&
                (guestRole < 0 || HasBit(guest.type->NuclearType.any, guestRole)))
                power += static_cast<float>(guest.count) * SumStrikePower(*guest.type, player, guestRole, seen);
    return power;
}

}  // namespace

NuclearBalance::NuclearBalance()
    : units(AINuclearTypes.size()), strength(AINuclearTypes.size()), count(AINuclearTypes.size()) {
    for (int player : GetActivePlayerMask()) perPlayer[player] = MakeEntry();
}

void NuclearBalance::Update(AIStrategy& strategy) {
    std::vector<std::vector<AIPlan*>> plans(units.size());
    for (int role = 0; role < NuclearTypeCount(); role++) CollectLedNuclearPlans(role, units[role], plans[role]);
    for (int other = 0; other < PlayerCount; other++) {
        if (!perPlayer[other]) continue;
        PlayerNuclearBalance& entry = perPlayer[other].emplace(MakeEntry());
        FindStrongest(
            entry, (other == strategy.player ? GetActivePlayerMask() : PlayerSet(other)) - PlayerSet(strategy.player));
        for (int role = 0; role < NuclearTypeCount(); role++) SizeAgainst(entry, *this, strategy, role, plans[role]);
    }
}

NuclearBalance& GetNuclearBalanceOf(AIMissionSet& set) {
    if (!set.TypeTable) set.TypeTable = std::make_shared<NuclearBalance>();
    return *set.TypeTable;
}

NuclearBalance& GetNuclearBalanceRecord(AIStrategy& strategy) { return GetNuclearBalanceOf(strategy.GetMissionSet()); }

void CollectNuclearUnits(AIMissionSet& set, int player) {
    NuclearBalance& balance = GetNuclearBalanceOf(set) = {};
    for (Unit* unit : ListUnitsOf(player)) {
        const uint32_t roles = IsAlive(*unit) ? GetNuclearRoles(*unit->Type, player) : 0;
        for (int role = 0; role < NuclearTypeCount(); role++) {
            if (!HasBit(roles, role) || (AINuclearTypes[role].AntiMissile && !CanStopMissiles(*unit->Type, player)))
                continue;
            balance.units[role].push_back(unit);
            balance.strength[role] += NuclearTypeValue(role, *unit->Type, player);
            balance.count[role] += AINuclearTypes[role].NumberByHosted ? CountWithGuests(*unit, role) : 1;
        }
    }
}

float GetNuclearBalance(int player, int other) {
    constexpr int StrategicStrength = 1;
    float own = GetTriadStrength(player), theirs = GetTriadStrength(other);
    if (own < 0 || theirs < 0) {
        own = GetCachedStrength(player, other, StrategicStrength);
        theirs = GetCachedStrength(other, player, StrategicStrength);
    }
    return own + theirs > 0 ? own / (own + theirs) : 0.5f;
}

float GetStrikePower(const UnitType& type, int player, int nuclearType) {
    HeldVisitStamps seen;
    const AIRoleMasks& roles = type.NuclearType;
    const bool byGuests =
        !HasBit(roles.own, nuclearType) &&
        std::ranges::any_of(roles.byHosted, [=](const auto& guest) { return guest.second == nuclearType; });
    return SumStrikePower(type, player, byGuests ? nuclearType : -1, *seen.Get());
}

bool CanStopMissiles(const UnitType& type, int player) {
    return HasMissileUsableAgainstClass(type, player, MissileClass) ||
           HasMissileUsableAgainstClass(type, player, HighMissileClass);
}
