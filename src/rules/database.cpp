/*
 * Fills the registries of explosions, radars, missiles and units, then replaces names by pointers
 * and derives values. LoadUnitTypes runs it all in a fixed order: first the files, then a
 * companion unit type for each missile, then the passes that need every type to exist. The passes
 * work on the shared registries and leave their results in the types themselves. Terrain names are
 * resolved by a separate call, since they need a terrain map. FreeUnitTypes empties the
 * registries, also before a new load.
 */
#include "rules/database.h"

#include <algorithm>
#include <memory>

#include "core/failure.h"
#include "core/text/parser.h"
#include "graph/variants.h"
#include "rules/definition_files.h"
#include "rules/distortion_table.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/models/unit_model.h"
#include "rules/modifiers/references.h"
#include "rules/modifiers/values.h"
#include "rules/radars/radar_type.h"
#include "rules/technologies/registry.h"
#include "rules/units/pictures.h"
#include "rules/units/reach.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "seams/scripts.h"
#include "state/units/unit_ids.h"

// Loads explosions, radars, weapons and units from the data folder and ties them together.

namespace {

template <class Load>
void LoadFile(const char* name, Load&& load) {
    Parser reader;
    reader.OpenFile(name);
    load(reader);
}

// The city is built in code, not read from a file. Its technology is looked up here, so the
// technologies have to be loaded before the units.
void InitCityType() {
    UnitType& city = NewUnitType("VirtualCity");
    CityUnitType = &city;
    city.UnitClass = CityClass;
    city.Tech = FindTechnologyByName("U_City", true);
    city.TurnSpeed = 0;
    city.Range = 0;
    city.CanBeBuilt = 0;
    city.AutoRepair = 0;
    city.InfluencesAllies = false;
    city.OccupationRadius = 0;
    city.CanCrossBorderDuringPeaceTime = false;
    city.TimeToOccupyMult = 1;
    city.DrawSize = 14;
    ComputePixelSizes(city);
    city.Icon = std::make_shared<ImageVariants>("Units/Images/VirtualCity.png", false);
    city.MovieIcon = city.RoundIcon = city.Icon;
    city.DisplayLabel = "CITY";
}

// Subwater decides first, whatever else is set. A ballistic missile counts as high only if its
// base maximum elevation is above 0.
UnitClass CompanionClass(const MissileType& missile) {
    if (missile.Subwater) return SubwaterMissileClass;
    return missile.Ballistic && GetBaseValue(missile, MaxElevationProperty) > 0 ? HighMissileClass : MissileClass;
}

// The unit type that stands for a missile wherever one is expected. It shares the missile's pictures.
void InitCompanion(MissileType& missile) {
    // Has to come first, because the crash below is taken from the front of this list.
    if (missile.Explosions.empty()) FatalError("No default explosion for missile %d\n", missile.Id);
    UnitType& type = NewCompanionSlot(missile);
    missile.CompanionUnitType = &type;
    type.UnitClass = CompanionClass(missile);
    // Copied once at loading: a later change of the missile's values does not reach the companion.
    type.Speed = GetBaseValue(missile, SpeedProperty);
    type.Range = GetBaseValue(missile, RangeProperty);
    type.TurnSpeed = GetBaseValue(missile, TurnSpeedProperty);
    type.ProductionCost = GetBaseValue(missile, ProductionCostProperty);
    type.Power = GetBaseValue(missile, PowerProperty);
    type.Tech = missile.Tech;
    type.DisablingTech = missile.DisablingTech;
    // May still be null here; AssignProductionClasses then fills it in for the missile and the
    // companion together.
    type.Class = missile.Class;
    type.Movie = missile.Movie;
    type.Model = missile.Model;
    type.Icon = type.MovieIcon = missile.Icon;
    type.RoundIcon = missile.RoundIcon;
    type.ModelDrawSize = missile.ModelDrawSize;
    type.DrawSize = missile.DrawSize;
    type.AbstractDrawSize = missile.AbstractDrawSize;
    type.ModelPixelSize = missile.ModelDrawScale;
    type.PixelDrawSize = missile.DrawScale;
    type.ProducedByAnotherUnit = missile.ProducedByAnotherUnit;
    type.DoesNotTriggerWarOnAttack = missile.DoesNotTriggerWarOnAttack;
    type.ForceMipMap = missile.ForceMipMap;
    type.FixedRotationAngle = missile.FixedRotationAngle;
    type.CanBeBuilt = missile.CanBeBuilt;
    type.MaxNumberToOrder = missile.MaxNumberToOrder;
    type.AchievementProperties = missile.AchievementProperties;
    type.Crash = missile.Explosions.front();
    type.MaxTiltDivider = 1;
    type.Size = 0.01f;
    type.AutoRepair = 0;
    type.InfluencesAllies = false;
    RefreshDisplayLabel(type);
}

void MakeCompanions() {
    for (MissileType* missile : MissileTypes()) {
        CheckDefinition(PlaceOf(*missile), [&] { InitCompanion(*missile); });
        // A missile that cannot be used against cities is worth nothing as a counter, whatever its
        // definition says. CityUnitType must be set by now.
        if (!CanBeUsedAgainstType(*missile, CityUnitType)) missile->AIHints[AIHint::CounterValue].value = 0;
    }
    // A loop of its own, so that every missile has been through InitCompanion before the first
    // hint is resolved.
    for (MissileType* missile : MissileTypes())
        CheckDefinition(PlaceOf(*missile), [&] {
            for (AIHint& hint : missile->AIHints) ResolveAIHintType(hint);
        });
}

// Fills only the classes that the definitions left open, and needs the companions, whose UnitClass
// it goes by. Warheads take over their carrier's UnitClass last, so a head's production class
// still follows from its own way of flying. If several missiles carry the same head, the last in
// the list decides.
void AssignProductionClasses() {
    for (MissileType* missile : MissileTypes())
        if (!missile->Class)
            missile->Class = missile->CompanionUnitType->Class =
                FindTechnologyClassFor(missile->CompanionUnitType->UnitClass);
    for (UnitType* type : UnitTypes())
        if (!type->Class) type->Class = FindTechnologyClassFor(type->UnitClass);
    // Warheads fly as their carrier does.
    for (const MissileType* missile : MissileTypes())
        for (const MissileType* head : {missile->HeadsType, missile->FakeHeadsType})
            if (head) head->CompanionUnitType->UnitClass = missile->CompanionUnitType->UnitClass;
}

// Visits the standard load and that of each variant. A weapon found in several loads is visited as
// often, so a visitor must bear repeats; those here only set a flag.
template <class Visit>
void ForEachWeapon(const UnitType& type, Visit&& visit) {
    for (const WeaponConfig& config : type.WeaponConfigs) {
        for (const MissileLoadEntry& entry : config.Missiles) visit(entry.type);
        for (const WeaponConfigVariant& variant : config.Variants)
            for (const MissileLoadEntry& entry : variant.weapons) visit(entry.type);
    }
}

bool CarriesWeapon(const UnitType& type, const MissileType* weapon) {
    bool carries = false;
    ForEachWeapon(type, [&](const MissileType* carried) { carries |= carried == weapon; });
    return carries;
}

// Works on a copy, so the city does not get into the registry. CityUnitType must not be null, as
// callers follow each pointer.
std::vector<UnitType*> UnitTypesAndCity() {
    std::vector<UnitType*> types = UnitTypes();
    types.push_back(CityUnitType);
    return types;
}

// The inner calls go to the overloads for modifiers and conditions. Together they reach the unit's
// own modifiers, the clauses of its radars and the conditions of its weapon variants.
void ResolveCheckedType(UnitType& type, std::string_view name, MissileType* missile) {
    if (type.ModifierSet) ResolveCheckedType(*type.ModifierSet, name, missile);
    for (RadarEntry& entry : type.RadarEntries) ResolveCheckedType(entry.clauses, name, missile);
    for (WeaponConfig& config : type.WeaponConfigs)
        for (WeaponConfigVariant& variant : config.Variants) ResolveCheckedType(variant.conditions, name, missile);
}

// Rules that test for a missile type named it only; now they get the type, and its bit in the masks of units.
void ResolveCheckedMissileTypes() {
    const std::vector<UnitType*> types = UnitTypesAndCity();
    const auto& checked = CheckedMissileTypes();
    // Walks backwards because each find is put at the front of CheckedWeapons, which restores the
    // order of the records. With records A, B and C, a unit carrying A and C gets C first, then A
    // before it.
    for (auto record = checked.rbegin(); record != checked.rend(); ++record) {
        MissileType* missile = FindMissileTypeByName(record->name, true);
        missile->CheckedIndex = record->index;
        for (RadarType* radar : RadarTypes())
            if (radar->Modifiers) ResolveCheckedType(*radar->Modifiers, record->name, missile);
        for (MissileType* other : MissileTypes())
            if (other->Modifiers) ResolveCheckedType(*other->Modifiers, record->name, missile);
        for (UnitType* type : types) {
            ResolveCheckedType(*type, record->name, missile);
            // Only weapons that the unit carries are entered, so its list can be shorter than that
            // of the records.
            if (CarriesWeapon(*type, missile)) type->CheckedWeapons.insert(type->CheckedWeapons.begin(), missile);
        }
    }
    // Waits until every record is resolved, so that no check is gathered while it has only a name.
    for (UnitType* type : types) GatherTargetingChecks(*type);
    // The loop above reads this very list through a reference, so it can be emptied only now.
    ClearCheckedMissileTypes();
}

void NoteAntiMissileWeapons() {
    for (UnitType* type : UnitTypes()) {
        // Reset first, since the visits below can only turn it on.
        type->HasAntiMissileWeapon = false;
        ForEachWeapon(*type, [&](const MissileType* weapon) { type->HasAntiMissileWeapon |= CanHitMissiles(*weapon); });
    }
}

void PrepareModifiers() {
    // Types without modifiers are passed over, and so are empty places among an explosion's
    // variants below.
    auto prepare = [](auto& modifiers) {
        if (modifiers) modifiers->ComputeEvaluationKinds();
    };
    for (const auto& explosion : ExplosionTypes()) {
        prepare(explosion->modifiers);
        for (const auto& variant : explosion->variants)
            if (variant) prepare(variant->modifiers);
    }
    for (RadarType* radar : RadarTypes()) prepare(radar->Modifiers);
    for (MissileType* missile : MissileTypes()) prepare(missile->Modifiers);
    for (UnitType* type : UnitTypesAndCity()) prepare(type->ModifierSet);
    // Begins only when the modifiers of all units, the city included, have their evaluation kinds.
    for (UnitType* type : UnitTypesAndCity()) AssignProjectedTableSlots(*type);
}

}  // namespace

// Turns the target names of missiles into unit types, kept both as a list and as bits by type
// index. All units must be loaded, as a name may belong to any of them.
void ResolveMissileSpecificTargets() {
    for (RadarType* radar : RadarTypes()) LinkDetectableTypes(*radar);
    for (MissileType* missile : MissileTypes()) {
        CheckDefinition(PlaceOf(*missile), [&] {
            for (const std::string& name : missile->SpecificTargetNames) {
                UnitType* target = FindUnitTypeByName(name, true);
                // Put at the front, so the list runs against the order of the names: X, Y becomes
                // Y, X.
                missile->SpecificTargets.insert(missile->SpecificTargets.begin(), MakeUnitTypeCount(target));
                missile->SpecificTargetBits.set(GetGlobalTypeIndex(*target));
            }
        });
        // With the names gone, a second call does not enter the same targets twice.
        missile->SpecificTargetNames.clear();
    }
    // Reach and farthest range come after the loop above, when the specific targets of all
    // missiles are known.
    for (UnitType* type : UnitTypes()) ComputeClassReach(*type);
    for (MissileType* missile : MissileTypes())
        missile->FarthestRange = GetUpperBound(missile->Modifiers.get(), RangeProperty, missile->Range);
}

// Covers the modifiers of explosions, radars, missiles and units, and then the clauses and
// conditions that units keep outside their modifiers.
void ResolveTerrainNames(TerrainTypeMap& terrains) {
    auto resolve = [&](auto& modifiers) {
        if (modifiers) ResolveTerrainNames(*modifiers, terrains);
    };
    for (const auto& explosion : ExplosionTypes()) {
        resolve(explosion->modifiers);
        for (const auto& variant : explosion->variants)
            if (variant) resolve(variant->modifiers);
    }
    for (RadarType* radar : RadarTypes()) resolve(radar->Modifiers);
    for (MissileType* missile : MissileTypes()) resolve(missile->Modifiers);
    // Without a city no units are loaded, and UnitTypesAndCity would hand out a null pointer.
    if (!CityUnitType) return;
    for (UnitType* type : UnitTypesAndCity()) {
        resolve(type->ModifierSet);
        for (RadarEntry& entry : type->RadarEntries) ResolveTerrain(entry.clauses, terrains, true);
        for (WeaponConfig& config : type->WeaponConfigs)
            for (WeaponConfigVariant& variant : config.Variants) ResolveTerrain(variant.conditions, terrains, false);
    }
}

// The order matters. The city must exist before MakeCompanions tests missiles against it, and the
// companions before AssignProductionClasses reads their UnitClass. Checked missile types are
// resolved once units have their weapons, because the pass looks for carriers. PrepareModifiers
// comes last, when the names of checked missiles have been replaced in the modifiers it examines.
void LoadUnitTypes() {
    FreeUnitTypes();  // what a failed load left
    ResetTypeIdCounters();
    ClearModelList();
    LoadExplosionDefinitions();
    LoadDistortionTable("Units/Distort.txt");
    LoadFile("Units/Radars.txt", LoadRadarTypes);
    LoadFile("Units/Missiles.txt", LoadMissileTypes);
    InitCityType();
    LoadFile("Units/Units.txt", LoadUnitFile);
    MakeCompanions();
    AssignProductionClasses();
    ResolveCheckedMissileTypes();
    ResolveMissileSpecificTargets();
    NoteAntiMissileWeapons();
    InstallScriptNames();
    PrepareModifiers();
}

// Users go before what they use: units point to missiles and radars, and missiles to explosions.
// The records of checked missile types are cleared as well, since a load that broke off may have
// left some.
void FreeUnitTypes() {
    FreeUnitTypeSlots();
    ClearCheckedMissileTypes();
    FreeMissileTypes();
    FreeRadarTypes();
    FreeExplosionTypes();
}
