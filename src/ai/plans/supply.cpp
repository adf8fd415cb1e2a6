#include "ai/plans/supply.h"

#include <cmath>

#include "ai/groups/composition.h"
#include "ai/plans/tools.h"
#include "net/messages/unit_supply.h"
#include "rules/missiles/missile_list.h"
#include "rules/missiles/missile_type.h"
#include "rules/missiles/values.h"
#include "rules/units/hosting.h"
#include "rules/units/unit_type.h"
#include "rules/visit_stamps.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/hosting/supply.h"
#include "units/hosting/unit_stock.h"
#include "units/unit_queries.h"

namespace {

MissileList ListMissing(const Unit& unit, const WeaponConfig* config) {
    MissileList missing;
    ListMissingLoadedMissiles(unit, config, missing, true);
    return missing;
}

WeaponConfig* ChooseLoadout(const Unit& unit, const UnitOrder* attack) {
    if (!attack || attack->HostedTypeID) return GetPreferredWeaponConfig(unit, nullptr);
    if (WeaponConfig* named = GetWeaponConfigByNumber(*unit.Type, attack->ConfigID)) return named;
    return ChooseBestWeaponConfig(unit, {}, attack->target, DistanceKmToLocation(unit, attack->point), nullptr,
                                  nullptr);
}

void RefillLoadout(Unit& unit, const UnitOrder* attack, MissileList& stock) {
    WeaponConfig* config = ChooseLoadout(unit, attack);
    MissileList missing = ListMissing(unit, config);
    if (missing.empty()) {
        if (config && config != unit.ConfigUsed) RequestUnitWeaponConfig(unit, nullptr, config);
        return;
    }
    // Without a target an older loadout will do.
    while (!SubtractStockFromRequests(stock, missing)) {
        WeaponConfig* older = config && !attack ? GetPreferredWeaponConfig(unit, config) : nullptr;
        if (!older || older == config) return;
        config = older;
        missing = ListMissing(unit, config);
        if (missing.empty()) return;
    }
    if (config) RequestUnitWeaponConfig(unit, nullptr, config);
}

void RefillGuests(const Unit& host, const UnitOrder* attack, MissileList& stock) {
    UnitType* striker = attack && attack->HostedTypeID ? GetNthHostedType(*host.Type, attack->HostedTypeID) : nullptr;
    const WeaponConfig* ordered = striker ? GetWeaponConfigByNumber(*striker, attack->ConfigID) : nullptr;
    for (Unit* guest : ListHosted(host)) {
        MissileList missing = ListMissing(*guest, guest->Type == striker ? ordered : nullptr);
        if (SubtractStockFromRequests(stock, missing)) RequestRefill(*guest, false, false);
    }
}

void MarkTypeFamilies(const Unit& unit, VisitStamps& stamps) {
    stamps.MarkUnitTypeFamily(unit.Type);
    for (const Unit* guest : ListHostedAndLaunched(unit)) MarkTypeFamilies(*guest, stamps);
}

}  // namespace

const AIWeaponList& GetPlanWeapons(const AIPlan& plan) {
    const AIWeaponList& againstCities = plan.Composition->cityWeapons[plan.Player];
    return plan.AttackingCity && !againstCities.empty() ? againstCities : plan.Composition->targetWeapons[plan.Player];
}

void RefillFromStock(AIPlan& plan, MissileList& stock) {
    for (Unit* member : plan.Members) {
        if (stock.empty()) return;
        if (!IsAlive(*member) || !CanReachWeaponStockpile(*member)) continue;
        MissileList stores;
        ListMissingStoredMissiles(*member, stores, true);
        if (SubtractStockFromRequests(stock, stores)) RequestRefillStorage(*member);
        if (stock.empty()) return;
        const UnitOrder* attack = FindOrderOfKind(*member, otAttack);
        RefillLoadout(*member, attack, stock);
        RefillGuests(*member, attack, stock);
    }
}

void CollectMissileNeeds(const AIPlan& plan, MissileList& requests, bool usePreferred) {
    const int extra = plan.Composition->extraMissiles, player = plan.Player;
    if (extra <= 0) return;
    const float costFactor = GetDegradedCostFactor(player);
    const int count = costFactor > 0 ? std::max(1, static_cast<int>(std::lround(extra / costFactor))) : 1;
    auto add = [&](const WeaponConfig* config) {
        if (config) AddMissilesToList(*config, player, requests, count, true);
    };
    usePreferred |= CurrentMap->IsProductionFullyDegraded(player);
    for (const Unit* member : plan.Members) {
        add(ChooseWeaponConfigForPlayer(*member->Type, player));
        for (UnitType* hosted : ListHostedTypes(*member->Type))
            add(usePreferred ? ChooseWeaponConfigForPlayer(*hosted, player)
                             : ChooseDefaultWeaponConfig(*hosted, player));
    }
}

void CollectSupplyNeeds(const AIPlan& plan, MissileList& requests) {
    HeldVisitStamps present;
    for (const Unit* member : plan.Members) MarkTypeFamilies(*member, *present.Get());
    for (const auto& [config, type] : GetPlanWeapons(plan)) {
        if (!config || !present->IsUnitTypeMarked(type)) continue;
        for (const MissileLoadEntry& load : GetMissilesForPlayer(*config, plan.Player))
            if (IsCostly(*load.type, plan.Player) && IsAvailableToPlayer(*load.type, plan.Player, CurrentWorldHalf()))
                requests.emplace(requests.begin(), load.type, load.Count);
    }
    for (const Unit* member : plan.Members) ListMissingStoredMissiles(*member, requests, true);
    for (const Unit* member : plan.Members) SubtractLoadedFromRequests(*member, requests);
}

void CollectLeaderSupply(const AIPlan& plan, MissileList& requests) {
    if (plan.NeededMissile) {
        requests.emplace(requests.begin(), plan.NeededMissile, 1);
        return;
    }
    const AIWeaponList& weapons = GetPlanWeapons(plan);
    auto isLoaded = [&](const MissileLoadEntry& load) { return load.Count > 0 && IsCostly(*load.type, plan.Player); };
    for (const Unit* member : plan.Members) {
        const WeaponConfig* config = member->ConfigUsed;
        if (!config || !FindBuildableMissile(*config, plan.Player)) continue;
        const bool listed = std::ranges::find(weapons, config, &AIWeaponListEntry::config) != weapons.end();
        if (listed && std::ranges::none_of(member->Missiles, isLoaded))
            ListMissingLoadedMissiles(*member, config, requests, true);
    }
}

bool SubtractStockFromRequests(MissileList& stock, MissileList& requests) {
    bool matched = false;
    for (MissileLoadEntry& request : requests) {
        for (auto held = stock.begin(); held != stock.end() && request.Count > 0;) {
            if (held->type != request.type) {
                ++held;
                continue;
            }
            matched |= held->Count > 0;
            const int32_t taken = std::min(held->Count, request.Count);
            request.Count -= taken;
            held->Count -= taken;
            if (held->Count <= 0) held = stock.erase(held);
        }
    }
    std::erase_if(requests, [](const MissileLoadEntry& request) { return request.Count <= 0; });
    return matched;
}

void SubtractLoadedFromRequests(const Unit& unit, MissileList& requests) {
    if (requests.empty()) return;
    MissileList loaded = CopyTypeCountListToMissileList(unit.Missiles);
    SubtractStockFromRequests(loaded, requests);
    for (const Unit* guest : ListHostedAndLaunched(unit)) SubtractLoadedFromRequests(*guest, requests);
}

WeaponConfig* ChooseWeaponConfigForPlayer(UnitType& type, int player) {
    WeaponConfig* chosen = nullptr;
    for (WeaponConfig& config : type.WeaponConfigs) {
        if (config.Special || !IsAvailableToPlayer(config, player) || !HasAvailableMissiles(config, player)) continue;
        if (!chosen || !chosen->Default || config.Default) chosen = &config;
    }
    return chosen;
}
