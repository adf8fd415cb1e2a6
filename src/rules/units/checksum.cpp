/*
 * Writes the rules of the unit types into one bit stream and takes its CRC, so that equal rules
 * give equal numbers. TypeWriter holds nothing but the stream; its small helpers write single
 * values, and Type puts them together with Config and Hosting. The order of the writes is part of
 * the result, so two programs that write the same values in another order will not agree. The
 * global modifiers go first, then the listed types in the order of their list, and the city type
 * last.
 */
#include "core/files/crc32.h"
#include "core/memory/bit_stream.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/missile_list.h"
#include "rules/modifiers/references.h"
#include "rules/units/file.h"
#include "state/technology.h"

// The form in which the rules of units count for the checksum that peers compare. Looks, sounds and texts are left out.

namespace {

struct TypeWriter {
    BitStream& stream;

    // The fold over the comma operator runs from left to right, so the order of the arguments is
    // the order in the stream.
    template <class... Values>
    void Floats(Values... values) {
        (stream.WriteFloatMilli(static_cast<float>(values)), ...);
    }
    template <class... Values>
    void Bits(Values... values) {
        (stream.WriteBit(values), ...);
    }
    // A negative integer goes in as its 32-bit pattern: -1 becomes 4294967295.
    template <class... Values>
    void Numbers(Values... values) {
        (stream.WriteUInt32(static_cast<uint32_t>(values)), ...);
    }
    template <class Type>
    void Id(const Type* type) {
        // Null writes nothing, not even a mark for the gap.
        if (type) stream.WriteUInt32(type->Id);
    }
    void Uid(const Technology* technology) {
        if (technology) stream.WriteUInt16(technology->uid);
    }

    void Config(const WeaponConfig& config) {
        stream.WriteString(config.Name);
        stream.WriteUInt32(config.Id);
        for (const MissileLoadEntry& entry : config.Missiles) Write(entry, stream);
        Bits(config.Default, config.Special);
        for (const WeaponConfigVariant& variant : config.Variants) {
            // Only the technology of this temporary is set, and the rest keeps its defaults. It
            // lets a variant go through the same Write as a modifier.
            Modifier modifier;
            modifier.technology = variant.technology;
            Write(modifier, MovieProperty, stream);
            for (const MissileLoadEntry& entry : variant.weapons) Write(entry, stream);
        }
    }

    void Hosting(const UnitType& type) {
        Numbers(type.HangarMaxLoad, type.HangarSpaceRequired, type.HostingSlotCount);
        // The slot count has been written just before, and slots beyond it are left out, whatever
        // they may still hold.
        for (int slot = 0; slot < type.HostingSlotCount; slot++) {
            Numbers(type.SlotLaunch[slot]);
            Floats(type.SlotTime[slot]);
            for (const UnitTypeCountNode& node : type.HostingLists[slot]) Id(node.type);
        }
        // A type without a hangar has -1 here, which the cast turns into 255.
        stream.WriteByte(static_cast<uint8_t>(type.CarrySlot));
    }

    void Type(const UnitType& type) {
        stream.WriteString(type.Name);
        Numbers(type.Id, type.UnitClass);
        Floats(type.Speed, type.VirtualSpeed, type.Range, type.TurnSpeed, type.AttackDelay);
        Floats(type.TimeToBoard, type.TimeToUnboard, type.ModelLaunchTime, type.AttackOnMove, type.ProductionCost);
        Floats(type.MaxNumberOnMap, type.Power, type.DisassembleTime, type.Size, type.MinElevation, type.MaxElevation);
        Bits(type.CanPatrolPoint, type.CanAccessUnitStockpile, type.CanAccessWeaponStockpile, type.CanHangInTheAir);
        Floats(type.ResupplyRange, type.RepairRange);
        Bits(type.CanSetDEFCON, type.HiddenFromAllies, type.AutoAttack, type.AutoAttackSub, type.Slave,
             type.ProducedByAnotherUnit, type.SpecialState, type.AutoReturn);
        Floats(type.OccupationRadius);
        Bits(type.TargetInPlanner, type.AttackerInPlanner, type.CanCrossBorderDuringPeaceTime, type.CanCrossBorder,
             type.AlwaysVisibleOnEnemyTerritory);
        Floats(type.TimeToOccupyMult);
        Bits(type.ExecuteOrdersWhenBesieged);
        Floats(type.MaxAutoEngageRange);

        Uid(type.Tech);
        Uid(type.DisablingTech);
        Id(type.CompanionMissile);
        for (const RadarEntry& entry : type.RadarEntries) SerializeRadarEntry(entry, stream);
        for (const WeaponConfig& config : type.WeaponConfigs) Config(config);
        for (const auto& [technology, value] : type.Modifiers) Uid(technology);
        if (type.ModifierSet) Write(*type.ModifierSet, stream);
        for (const AchievementProperty& property : type.AchievementProperties) {
            Numbers(property.achievement);
            Uid(property.check);
        }
        for (const UnitTypeCountNode& node : type.Patrol) Id(node.type);
        // An entry without a type still writes -1 and its count, where Id would have left out the
        // type without a trace.
        for (const UnitTypeCountNode& node : type.MoveToTarget) Numbers(node.type ? node.type->Id : -1, node.count);
        stream.WriteByte(type.AIAutoPatrol);
        Hosting(type);
        Bits(type.InfluencesAllies);
        for (const MissileLoadEntry& entry : type.CanStoreMissiles) Id(entry.type);
        if (type.Crash) Numbers(type.Crash->id);
        Numbers(type.MaxNumberToOrder);
        // A positive timer goes in as the power divided by it: 100 over 50 gives 2. Zero or a
        // negative timer goes in unchanged, which also keeps the division away from zero.
        const float decay = type.DecayTimer > 0 ? type.Power / type.DecayTimer : type.DecayTimer;
        Floats(type.CanBeBuilt, type.AutoRepair, decay);

        Id(type.HighState);
        Floats(type.TimeToHighState);
        Id(type.LowState);
        Floats(type.AutoOnRestDelay, type.TimeToLowState);
        Numbers(type.SituationShifts);
        Floats(type.AutoCoolDownDelay, type.SelfDestructTime, type.SensorsActivationDelay, type.WeaponsActivationDelay,
               type.WeaponsActivationDelayMult, type.OnDeployLaunchHostedDelay);
        Id(type.ChangeTypeOnTechTarget);
        Uid(type.ChangeTypeOnTech);
    }
};

}  // namespace

// CityUnitType must be set, and the types should be finished. LoadUnitFile calls this after
// FinishType, so what that fills in or clears, such as ChangeTypeOnTech, counts in its final form.
uint32_t ComputeUnitTypesChecksum() {
    BitStream stream;
    TypeWriter write{stream};
    write.Floats(GlobalSpeedModifier, GlobalAircraftLaunchDelayModifier, GlobalCitySizeModifier,
                 GlobalMissileLaunchDelayModifier);
    for (const UnitType* type : UnitTypes()) write.Type(*type);
    write.Type(*CityUnitType);
    return ComputeBitStreamCrc(stream);
}
