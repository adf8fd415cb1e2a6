#include "warplan/sub_plan.h"

#include <algorithm>

#include "core/files/file.h"
#include "core/text/parser.h"
#include "core/threads/world_slot.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "rules/weapons/weapon_config.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/orders/new_orders.h"
#include "units/sieges/siege.h"
#include "units/traversal.h"
#include "units/unit_queries.h"
#include "warplan/plan_weapons.h"
#include "warplan/strike_computation.h"

namespace {

// In the order of the text, which names those that are set.
constexpr std::pair<const char*, bool SubPlanSettings::*> Flags[] = {
    {"AllowNuclear", &SubPlanSettings::AllowNuclear},
    {"AllowSpecial", &SubPlanSettings::AllowSpecial},
    {"InternalSync", &SubPlanSettings::InternalSync},
    {"SimultaneousDestruction", &SubPlanSettings::SimultaneousDestruction},
    {"AutoContinue", &SubPlanSettings::AutoContinue},
    {"SaturateAttack", &SubPlanSettings::SaturateAttack},
    {"RebuildWarhead", &SubPlanSettings::RebuildWarhead},
    {"SelectBestConfig", &SubPlanSettings::SelectBestConfig},
    {"SuicideAttack", &SubPlanSettings::SuicideAttack},
};

// A number with all bits, as the files have it.
PlayerSet AllOthers() { return PlayerSet::FromBits(~0u) - PlayerSet(LocalPlayer); }

// What a save leaves out of a wave: its orders are still being worked out, or the units haven't got them yet.
bool LacksOrders(const PlayerAISubPlan& subPlan) {
    auto strikes = [](const OrderList& orders) {
        return HasOrderOfKind(orders, otAttack) || HasOrderOfKind(orders, otLaunchAircraft);
    };
    auto isWaiting = [&](const Unit* unit) {
        return unit->PendingOrders && strikes(*unit->PendingOrders) && !strikes(unit->CurrentOrder);
    };
    return subPlan.IsAboutToStart() || (subPlan.Started && std::ranges::any_of(subPlan.Attacker, isWaiting));
}

Parser& Behind(Parser& reader, const char* keyword) {
    reader.ExpectKeyword(keyword);
    return reader;
}

}  // namespace

SubPlanSettings::SubPlanSettings() : EnemyBitscale(AllOthers()) {}

PlayerSet SubPlanSettings::GetTargetPlayerMask() const {
    return LocalPlayer < 0 ? PlayerSet() : GetPlayersAimedAt() - GetCeaseFirePlayers(LocalPlayer);
}

PlayerSet SubPlanSettings::GetPlayersAimedAt() const {
    if (LocalPlayer < 0) return {};
    PlayerSet players = EnemyBitscale;
    if (IncludeEnemies) players |= GetEnemyMask(LocalPlayer);
    if (PlanType != HomeOccupationPlan) players.Remove(LocalPlayer);
    if (ExcludeAllies) players -= GetSideMask(LocalPlayer);
    return players & GetActivePlayerMask();
}

bool SubPlanSettings::IsUnitTypeEligible(const UnitType& type, bool attackerSide) const {
    if (type.SpecialState) return false;
    if (PlanType == StrikePlan) return attackerSide ? type.AttackerInPlanner : type.TargetInPlanner;
    if (PlanType != OccupationPlan && PlanType != HomeOccupationPlan) return false;
    if (attackerSide) return type.AttackerInPlanner && CanOccupy(type) && IsMobile(type);
    return &type == CityUnitType || type.TimeToOccupyMult > 0;
}

bool SubPlanSettings::AllowsWeapons(const WeaponConfig& config) const {
    return (AllowNuclear || !HasNuclearMissile(config, LocalPlayer)) &&
           (AllowSpecial || !HasChemicalOrBiologicalMissile(config, LocalPlayer));
}

void SubPlanSettings::ApplyPlanType(bool resetPlayers) {
    for (bool attackerSide : {true, false})
        std::erase_if((attackerSide ? Attackers : Targets).AllowedTypes,
                      [&](const UnitTypeCountNode& entry) { return !IsUnitTypeEligible(*entry.type, attackerSide); });
    if (PlanType != StrikePlan && Attackers.AllowedTypes.empty() && Targets.AllowedTypes.empty()) {
        Targets.ToggleUnitType(CityUnitType, false);
        for (UnitType* type : UnitTypes())
            if (IsUnitTypeEligible(*type, true)) Attackers.ToggleUnitType(type, false);
    }
    if (!resetPlayers) return;
    ExcludeAllies = PlanType != HomeOccupationPlan;
    EnemyBitscale = ExcludeAllies ? AllOthers() : PlayerSet(LocalPlayer);
}

bool SubPlanSettings::IsComplex() const {
    return PlanType != StrikePlan || !Attackers.Areas.empty() || !Targets.Areas.empty() || !RegionsToDefendFrom.empty();
}

GatheredUnits SubPlanSettings::GatherAttackerPreview() const {
    GatheredUnits units = Gather(Attackers, OwnUnits);
    // Whoever has arrived among the targets stays in the plan.
    if (PlanType != StrikePlan) MergeUnitLists(units, GatherOwnWithTypes(Targets, Attackers.AllowedTypes));
    return units;
}

GatheredUnits SubPlanSettings::GatherTargetPreview() const {
    if (PlanType == HomeOccupationPlan) return Gather(Targets, OwnUnits);
    if (PlanType == OccupationPlan && Targets.Areas.empty() && Targets.Units.empty()) return {};
    const PlayerSet enemies = GetTargetPlayerMask();
    return enemies ? Gather(Targets, enemies) : GatheredUnits();
}

bool SubPlanSettings::LeavesAboard(const UnitTypeCountList& attackers) const {
    if (PlanType != StrikePlan || attackers.empty()) return false;
    const TypePriorities chosen(Attackers.AllowedTypes), guests(attackers);
    UnitTypeCountList carriers;
    for (UnitType* type : UnitTypes())
        if (type->HostingSlotCount > 0 && IsUnitTypeEligible(*type, true) && chosen.Of(*type) == chosen.NotListed)
            carriers.push_back(MakeUnitTypeCount(type, 0));
    auto isMeant = [&](const Unit& guest) { return guests.Of(*guest.Type) != guests.NotListed; };
    return std::ranges::any_of(GatherOwnWithTypes(Attackers, carriers), [&](const GatheredUnit& carrier) {
        return std::ranges::count(Attackers.Units, carrier.unit) == 0 &&
               !BuildLaunchWaves(*carrier.unit, isMeant).empty();
    });
}

void PlayerAISubPlan::StampUnits(int slot, int64_t stamp) const {
    for (const auto* units : {&Attackers.Units, &Targets.Units, &CurrentTarget, &Attacker, &Target})
        for (const Unit* unit : *units) StampLinkedUnits(*unit, slot, stamp);
    if (Computation)
        for (const Unit* unit : Computation->ListGuests()) StampLinkedUnits(*unit, slot, stamp);
}

// ---- Text ----

void PlayerAISubPlan::Read(Parser& reader) {
    PlanType = int32_t(Behind(reader, "PlanType").ReadInt());
    ReadPlayerAIGroupCollection(Attackers, Behind(reader, "Attackers"));
    ReadPlayerAIGroupCollection(Targets, Behind(reader, "Targets"));
    for (int64_t left = Behind(reader, "RegionsToDefendFrom").ReadInt(); left > 0 && reader.ExpectKeyword("Region");
         left--)
        RegionsToDefendFrom.push_back(int16_t(reader.ReadInt()));
    EnemyBitscale.bits = uint32_t(Behind(reader, "EnemyBitscale").ReadInt());
    ExcludeAllies = Behind(reader, "ExcludeAllies").ReadBoolValue();
    IncludeEnemies = Behind(reader, "IncludeEnemies").ReadBoolValue();
    const bool forceNuclear = reader.MatchKeyword("ForceNuclear");  // of older files
    for (const auto& [keyword, flag] : Flags) this->*flag = reader.MatchKeyword(keyword);
    AllowNuclear |= forceNuclear;
    if (reader.MatchKeyword("MaxPlanRange")) MaxPlanRange = reader.ReadFloat();
    ReadWaveTime(reader);
    ReadUnitLists(reader);
}

void PlayerAISubPlan::ReadWaveTime(Parser& reader) {
    Started = reader.MatchKeyword("Started");
    if (!Started) return;
    Elapsed = reader.ReadFloat();
    Duration = Behind(reader, "of").ReadFloat();
    if (reader.MatchKeyword("at")) StartTick = reader.ReadInt();
    if (reader.MatchKeyword("Untimed")) StrikeAtOnce();  // of older files
}

void PlayerAISubPlan::ReadUnitLists(Parser& reader) {
    Attacker = ReadUnitRefList(reader, "Attacker");
    Target = ReadUnitRefList(reader, "Target");
    CurrentTarget = ReadUnitRefList(reader, "CurrentTarget");
}

void PlayerAISubPlan::Write(FileStruct& file, bool withUnits) const {
    file.Printf("PlayerAISubPlan\n  PlanType %d\n  Attackers\n", PlanType);
    WritePlayerAIGroupCollection(Attackers, file, false);
    file.Printf("  Targets\n");
    WritePlayerAIGroupCollection(Targets, file, true);
    file.Printf("  RegionsToDefendFrom %d\n", int(RegionsToDefendFrom.size()));
    for (int16_t region : RegionsToDefendFrom) file.Printf("  Region %d\n", region);
    file.Printf("  EnemyBitscale %d\n  ExcludeAllies %d\n  IncludeEnemies %d\n", int32_t(EnemyBitscale.bits),
                ExcludeAllies, IncludeEnemies);
    for (const auto& [keyword, flag] : Flags)
        if (this->*flag) file.Printf("  %s\n", keyword);
    if (MaxPlanRange != UnlimitedPlanRange) file.Printf("  MaxPlanRange %f\n", MaxPlanRange);
    const bool beginsAnew = LacksOrders(*this);  // with the first tick after loading
    if (Started || beginsAnew)
        file.Printf("  Started %f of %f at %lld\n", beginsAnew ? -TickTime : Elapsed, Duration,
                    static_cast<long long>(Started ? StartTick : CurrentWorldTick()));
    if (!withUnits) return;
    WriteUnitRefList(file, "Attacker", Attacker);
    WriteUnitRefList(file, "Target", Target);
    WriteUnitRefList(file, "CurrentTarget", CurrentTarget);
}
