/*
 * Reads the unit types with their global settings and makes them ready for use. LoadUnitFile
 * leads: it resets the settings, registers the names that the file may use, reads, checks that no
 * type was only mentioned, and then finishes the types and takes their checksum. A type may be
 * mentioned before it is defined; ReferToUnitType then creates it as pending, and the definition
 * later fills that same object, so pointers taken early stay right. The pending types and the
 * current reader are shared by the whole load, so two loads must not overlap.
 */
#include "rules/units/file.h"

#include <algorithm>
#include <string>
#include <vector>

#include "core/failure.h"
#include "core/files/data_checksums.h"
#include "core/text/parser.h"
#include "rules/database.h"
#include "rules/definition_files.h"
#include "rules/definition_parts.h"
#include "rules/modifiers/projected_property.h"
#include "rules/placement_categories.h"
#include "rules/units/hosting.h"
#include "rules/units/pictures.h"
#include "rules/units/states.h"
#include "state/map/map_struct.h"

// "Units/Units.txt": the unit types and the settings that hold for all of them.

namespace {

// Times stand in seconds in the file and in ticks in the game: 900 becomes 54000.
constexpr float TicksPerSecond = 60;

struct PendingType {
    UnitType* type;
    DefinitionPlace place;  // where it was named first
};

// While the file is read.
std::vector<PendingType> pendingTypes;
const Parser* currentReader = nullptr;

auto FindPending(std::string_view name) {
    return std::find_if(pendingTypes.begin(), pendingTypes.end(),
                        [&](const PendingType& pending) { return pending.type->Name == name; });
}

void CheckComplete(const UnitType& type) {
    const char* name = type.Name.c_str();
    if (!type.Tech) FatalError("No technology assigned for %s\n", name);
    if (type.UnitClass == NoClass) FatalError("No type assigned for %s\n", name);
    if (type.ProductionCost <= 0) FatalError("Incorrect production cost for %s\n", name);
}

// Nothing is taken over from another definition here, so technology, class and a cost above zero
// must be there once the body is read.
void DefineFromScratch(Parser& reader, UnitType& type) {
    ReadUnitBody(reader, type);
    CheckComplete(type);
}

void DefineNewType(Parser& reader, const std::string& name) {
    const UnitType* source = reader.MatchKeyword("COPY") ? FindUnitTypeByName(reader.ReadString(), true) : nullptr;
    UnitType& type = *ReferToUnitType(name);  // pending until its body is read, which may name it
    if (source) {
        // The values of the source are the starting point, so the body needs to name only what
        // differs, and CheckComplete is not called.
        CopyFrom(type, *source);
        ReadUnitBody(reader, type);
    } else {
        SetDefaults(type);
        DefineFromScratch(reader, type);
    }
    // Searched for only now, since the body may have mentioned further types and so moved the
    // vector's elements. The entry exists: only undefined names come here, and for those
    // ReferToUnitType finds or adds one.
    pendingTypes.erase(FindPending(name));
    ListUnitType(type);
}

// Behind [UNIT].
void ReadUnitDefinition(Parser& reader) {
    std::string name = ReadDefinitionName(reader);
    UnitType* defined = FindUnitTypeByName(name, false);
    // The city type can be changed but not defined anew, so MODIFY is required.
    if (defined == CityUnitType) {
        reader.ExpectKeyword("MODIFY");
        ReadUnitBody(reader, *defined);
    } else if (!defined) {
        DefineNewType(reader, name);
    } else if (reader.MatchKeyword("MODIFY")) {
        ReadUnitBody(reader, *defined);
    } else {
        // A second definition without MODIFY replaces the first. The same object goes back to its
        // defaults, so those who point to it see the new values.
        SetDefaults(*defined);
        DefineFromScratch(reader, *defined);
    }
}

void ReadUnitFile(Parser& reader) {
    ReadDefinitionFile(reader, ReadUnitFile, [&] {
        // Set at each call and not once before, because ReadUnitFile is handed on as well and may
        // have run with another reader in between.
        currentReader = &reader;
        if (reader.MatchKeyword("[UNIT]"))
            ReadUnitDefinition(reader);
        else if (reader.MatchKeyword("GlobalSpeedModifier"))
            GlobalSpeedModifier = ReadSpeedModifier(reader);
        else if (reader.MatchKeyword("GlobalAircraftLaunchDelayModifier"))
            GlobalAircraftLaunchDelayModifier = reader.ReadFloat();
        else if (reader.MatchKeyword("GlobalMissileLaunchDelayModifier"))
            GlobalMissileLaunchDelayModifier = reader.ReadFloat();
        else if (reader.MatchKeyword("GlobalCitySizeModifier"))
            GlobalCitySizeModifier = reader.ReadFloat();
        else if (reader.MatchKeyword("MinTimeToOccupyCity"))
            MinTimeToOccupyCity = reader.ReadFloat() * TicksPerSecond;
        else if (reader.MatchKeyword("MaxTimeToOccupyCity"))
            MaxTimeToOccupyCity = reader.ReadFloat() * TicksPerSecond;
        else if (reader.MatchKeyword("MinTimeToOccupyUnit"))
            MinTimeToOccupyUnit = reader.ReadFloat() * TicksPerSecond;
        else if (reader.MatchKeyword("CityOccupationMultPerPercent"))
            CityOccupationMultPerPercent = reader.ReadFloat() * TicksPerSecond;
        else if (reader.MatchKeyword("UseAbsolutePopulationForOccupationTime"))
            UseAbsolutePopulationForOccupationTime = reader.ReadBoolValue();
        else
            return false;
        return true;
    });
}

// Without this, a setting that the new file does not name would keep its value from an earlier
// load.
void ResetSettings() {
    GlobalSpeedModifier = 1;
    GlobalAircraftLaunchDelayModifier = 1;
    GlobalMissileLaunchDelayModifier = 1;
    GlobalCitySizeModifier = 1;
    MinTimeToOccupyCity = 0;
    MaxTimeToOccupyCity = 54000;
    MinTimeToOccupyUnit = 0;
    CityOccupationMultPerPercent = 3600;
    UseAbsolutePopulationForOccupationTime = false;
}

void CheckPendingTypes() {
    if (pendingTypes.empty()) return;
    // One is enough to report; this is the one that was mentioned last, with the place of its
    // first mention.
    const PendingType& pending = pendingTypes.back();
    CheckDefinition(pending.place,
                    [&] { FatalError("Unit type referenced but not defined: %s\n", pending.type->Name.c_str()); });
}

void FinishType(UnitType& type) {
    // Sizes left at zero borrow from each other. With only ModelDrawSize given as 40, all three
    // become 40; with 20 for the abstract size and 40 for the model, DrawSize becomes 20 and the
    // others stay.
    if (type.DrawSize == 0) type.DrawSize = type.AbstractDrawSize != 0 ? type.AbstractDrawSize : type.ModelDrawSize;
    if (type.ModelDrawSize == 0) type.ModelDrawSize = type.DrawSize;
    if (type.AbstractDrawSize == 0) type.AbstractDrawSize = type.DrawSize;
    ComputePixelSizes(type);
    // A lone configuration is the default even if the file does not say so.
    if (type.WeaponConfigs.size() == 1) type.WeaponConfigs.front().Default = true;
    // A change of type is dropped if it leads back to the type, has no target, or hangs on the
    // type's own technology. In the last case the type could never be available, as
    // IsAvailableToPlayerInWorld wants Tech and refuses ChangeTypeOnTech.
    if (type.ChangeTypeOnTechTarget == &type || type.ChangeTypeOnTech == type.Tech ||
        (type.ChangeTypeOnTech && !type.ChangeTypeOnTechTarget)) {
        type.ChangeTypeOnTech = nullptr;
        type.ChangeTypeOnTechTarget = nullptr;
    }
    if (!type.CanCrossBorder) type.CanCrossBorderDuringPeaceTime = false;
    RefreshDisplayLabel(type);
}

}  // namespace

UnitType* ReferToUnitType(std::string_view name) {
    // Defined types come first, then pending ones, so a name gets a single object however often it
    // is mentioned. A new name needs currentReader, so it may come up only while the file is read.
    if (UnitType* known = FindUnitTypeByName(name, false)) return known;
    auto pending = FindPending(name);
    if (pending != pendingTypes.end()) return pending->type;
    pendingTypes.push_back({&NewUnitType(name), DefinitionPlace(*currentReader)});
    return pendingTypes.back().type;
}

void LoadUnitFile(Parser& reader) {
    pendingTypes.clear();
    ResetSettings();
    RegisterUnitClassConstants(reader);
    RegisterAIPlacementNames(reader);
    reader.AddConstant("High", 2);
    reader.AddConstant("Low", 1);
    reader.AddConstant("None", 0);
    RegisterProjectedPropertyNames(reader);
    ReadUnitFile(reader);
    CheckPendingTypes();

    for (UnitType* type : UnitTypes()) FinishType(*type);
    CheckUnitTypeCycles();
    // This follows the hosting lists without a guard against loops, so it has to stay behind
    // CheckUnitTypeCycles.
    for (UnitType* type : UnitTypes()) ComputeHostsReportedType(*type);
    LoadedChecksums[UnitTypeChecksum] = ComputeUnitTypesChecksum();
    LoadDestructionImages();
}
