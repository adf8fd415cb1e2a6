/*
 * Carries out the `delete` and `reset` clauses of a unit definition. Each of the two entry points
 * at the end hands its table to ApplyClause, which matches the next keyword and runs the action
 * beside it; the action reads its own arguments from the parser and changes the type in place. An
 * unknown keyword is fatal, whereas deleting something that the type does not have mostly changes
 * nothing.
 */
#include <algorithm>
#include <string>

#include "core/failure.h"
#include "core/text/parser.h"
#include "core/text/text.h"
#include "rules/definition_parts.h"
#include "rules/modifiers/reader.h"
#include "rules/technologies/registry.h"
#include "rules/units/file.h"
#include "rules/units/hosting.h"

// What a unit definition takes away again: `delete` one thing, `reset` a whole list.

namespace {

MissileType* ReadMissile(Parser& reader) { return FindMissileTypeByName(reader.ReadString(), true); }

// Drops every entry of the missile, whatever its count.
void RemoveMissile(MissileList& list, const MissileType* missile) {
    std::erase_if(list, [&](const MissileLoadEntry& entry) { return entry.type == missile; });
}

// With `From` only the named loadout is changed, and a name that the type lacks is passed over.
// Otherwise the missile goes from all loadouts and their variants. A loadout that ends up empty
// stays in the list.
void DeleteWeapon(Parser& reader, UnitType& type) {
    MissileType* missile = ReadMissile(reader);
    if (reader.MatchKeyword("From")) {
        if (WeaponConfig* config = FindWeaponConfig(type, reader.ReadString())) RemoveMissileType(*config, missile);
        return;
    }
    for (WeaponConfig& config : type.WeaponConfigs) {
        RemoveMissile(config.Missiles, missile);
        for (WeaponConfigVariant& variant : config.Variants) RemoveMissile(variant.weapons, missile);
    }
}

// Changes one entry only: the last if the type has standard radars, else the first. The name is
// read before the check for an empty list, so that the parser moves past it in any case.
void DeleteRadar(Parser& reader, UnitType& type) {
    const RadarType* radar = FindRadarTypeByName(reader.ReadString(), true);
    if (type.RadarEntries.empty()) return;
    const auto entry = FindStandardRadars(type.RadarEntries) ? type.RadarEntries.end() - 1 : type.RadarEntries.begin();
    RadarReferenceList& references = entry->references;
    auto found = std::find_if(references.begin(), references.end(),
                              [&](const RadarReference& reference) { return reference.radar == radar; });
    if (found == references.end()) return;
    references.erase(found);
    // An entry does not stay behind without radars. `references` lies inside the entry and must
    // not be used after this.
    if (references.empty()) type.RadarEntries.erase(entry);
}

void DeleteAirway(Parser& reader, UnitType& type) {
    int64_t slot = reader.ReadInt();
    // The range is checked on the 64-bit value, before the cast could cut a huge number down to a
    // valid slot. Numbers out of range are ignored.
    if (slot >= 0 && slot < type.HostingSlotCount) RemoveHostingSlot(type, static_cast<int>(slot));
}

// Serves the hosting and the carrying keywords alike, so each of them removes the type from the
// airways and from the carry slot.
void DeleteHosted(Parser& reader, UnitType& type) {
    const UnitType* hosted = FindUnitTypeByName(reader.ReadString(), true);
    const int carry = type.CarrySlot;
    // Noted before the removal, so that the carry slot goes only if this clause has emptied it.
    // One that was empty already stays, and so do emptied airways.
    const bool carried = carry >= 0 && !type.HostingLists[carry].empty();
    for (UnitTypeCountList& list : type.HostingLists) RemoveUnitTypeNodes(list, hosted);
    if (carried && type.HostingLists[carry].empty()) RemoveHostingSlot(type, carry);
}

void DeleteCheckCoverage(Parser& reader, UnitType& type) {
    const MissileType* missile = ReadMissile(reader);
    std::erase_if(type.CheckCoverage, [&](const CoverageCheck& check) { return check.MissileType == missile; });
}

// Takes the missile out of each check, then drops the checks left without weapons, since nothing
// remains for them to test.
void DeleteCheckTargeting(Parser& reader, UnitType& type) {
    reader.ExpectKeyword("BY");
    const MissileType* missile = ReadMissile(reader);
    for (TargetingCheck& check : type.CheckTargeting) RemoveMissile(check.Weapons, missile);
    std::erase_if(type.CheckTargeting, [](const TargetingCheck& check) { return check.Weapons.empty(); });
}

// One name may stand for a unit type, a missile or both, so both lists are searched. Neither
// lookup is fatal, and an unknown name removes nothing.
void DeleteProduces(Parser& reader, UnitType& type) {
    std::string name = reader.ReadString();
    if (const UnitType* produced = FindUnitTypeByName(name, false)) RemoveUnitTypeNodes(type.ProducesUnits, produced);
    if (const MissileType* missile = FindMissileTypeByName(name, false)) RemoveMissile(type.ProducesMissiles, missile);
}

void DeleteMoveToTarget(Parser& reader, UnitType& type) {
    // ANY is tried first, because otherwise it would be read as the name of a type. It hands a
    // null type to the removal.
    RemoveUnitTypeNodes(type.MoveToTarget,
                        reader.MatchKeyword("ANY") ? nullptr : FindUnitTypeByName(reader.ReadString(), true));
}

// One row of a table. `apply` is a plain function pointer, so a lambda used here cannot capture
// anything.
struct Clause {
    const char* keyword;
    void (*apply)(Parser& reader, UnitType& type);
};

// The first matching row wins, and its action starts reading behind the keyword. False means that
// no row matched and leaves the error to the caller.
template <size_t Count>
bool ApplyClause(const Clause (&clauses)[Count], Parser& reader, UnitType& type) {
    for (const Clause& clause : clauses)
        if (reader.MatchKeyword(clause.keyword)) {
            clause.apply(reader, type);
            return true;
        }
    return false;
}

// Flags go back to the state they have without the clause. For NoAutoAttack and NoAutoAttackSub
// that means true, because the field holds the opposite of the keyword.
constexpr Clause DeleteClauses[] = {
    {"ImprovedBy", [](Parser& reader, UnitType& type) { DeleteImprovedBy(GetOrMake(type.ModifierSet), reader); }},
    {"AffectedBy", [](Parser& reader, UnitType& type) { DeleteAffectedBy(GetOrMake(type.ModifierSet), reader); }},
    {"Config",
     [](Parser& reader, UnitType& type) {
         // The name is read in the capture, once, before the search starts. Read in the body, it
         // would take another word from the definition for each loadout.
         std::erase_if(type.WeaponConfigs,
                       [name = reader.ReadString()](const WeaponConfig& config) { return config.Name == name; });
     }},
    {"Modifier",
     [](Parser& reader, UnitType& type) {
         // Read in the capture for the same reason as the loadout's name above.
         std::erase_if(type.Modifiers, [removed = FindTechnologyByName(reader.ReadString(), true)](
                                           const auto& modifier) { return modifier.first == removed; });
     }},
    {"AchievementProperty",
     [](Parser& reader, UnitType& type) { DeleteAchievementProperty(reader, type.AchievementProperties); }},
    {"Weapon", DeleteWeapon},
    {"CanStoreMissiles",
     [](Parser& reader, UnitType& type) { RemoveMissile(type.CanStoreMissiles, ReadMissile(reader)); }},
    {"Radar", DeleteRadar},
    {"Airway", DeleteAirway},
    {"CanHostAircraft", DeleteHosted},
    {"CanHostAircrafts", DeleteHosted},
    {"CanCarryUnit", DeleteHosted},
    {"AttackerInPlanner", [](Parser&, UnitType& type) { type.AttackerInPlanner = false; }},
    {"NoAutoDeploy", [](Parser&, UnitType& type) { type.NoAutoDeploy = false; }},
    {"AttackIfDestroyed", [](Parser&, UnitType& type) { type.AttackIfDestroyed = false; }},
    {"CanPatrolPoint", [](Parser&, UnitType& type) { type.CanPatrolPoint = false; }},
    {"CanHangInTheAir", [](Parser&, UnitType& type) { type.CanHangInTheAir = false; }},
    {"HiddenFromAllies", [](Parser&, UnitType& type) { type.HiddenFromAllies = false; }},
    {"CanAccessGlobalStorage",
     [](Parser&, UnitType& type) { type.CanAccessUnitStockpile = type.CanAccessWeaponStockpile = false; }},
    {"NoAutoAttack", [](Parser&, UnitType& type) { type.AutoAttack = true; }},
    {"NoAutoAttackSub", [](Parser&, UnitType& type) { type.AutoAttackSub = true; }},
    {"CheckCoverage", DeleteCheckCoverage},
    {"CheckTargeting", DeleteCheckTargeting},
    {"Slave", [](Parser&, UnitType& type) { type.Slave = false; }},
    {"Icon",
     [](Parser&, UnitType& type) {
         // A round icon that is the same sprite goes along with the icon; a different one stays.
         // The comparison has to come before Icon is cleared.
         if (type.RoundIcon == type.Icon) type.RoundIcon = nullptr;
         type.Icon = nullptr;
     }},
    {"AbstractMovie", [](Parser&, UnitType& type) { type.AbstractMovie = nullptr; }},
    {"RoundIcon", [](Parser&, UnitType& type) { type.RoundIcon = nullptr; }},
    {"DisablingTech", [](Parser&, UnitType& type) { type.DisablingTech = nullptr; }},
    {"Produces", DeleteProduces},
    {"MoveToTarget", DeleteMoveToTarget},
};

// Visits the hosting slots except the one for carried units. A negative CarrySlot matches no slot,
// so then all are visited.
template <class Change>
void ForEachAirway(UnitType& type, Change&& change) {
    for (int slot = 0; slot < type.HostingSlotCount; slot++)
        if (slot != type.CarrySlot) change(type.HostingLists[slot]);
}

// Empties the airways but keeps the slots themselves, so other types can be hosted there again.
// ResetAirways removes the slots as well.
void ClearAirwayLists(Parser&, UnitType& type) {
    ForEachAirway(type, [](UnitTypeCountList& list) { list.clear(); });
}

void ResetAirways(Parser&, UnitType& type) {
    // Runs from the last slot down, so a removal cannot shift slots that are still to come.
    // CarrySlot is read anew in each step, as a removal may change it.
    for (int slot = type.HostingSlotCount - 1; slot >= 0; slot--)
        if (slot != type.CarrySlot) RemoveHostingSlot(type, slot);
}

// Weapon drops the loadouts themselves here, while deleting a weapon only takes missiles out of
// them. CanHostAircraft leaves the carry slot alone, which has its own keyword.
constexpr Clause ResetClauses[] = {
    {"ImprovedBy", [](Parser&, UnitType& type) { GetOrMake(type.ModifierSet).ClearImprovedBy(); }},
    {"AffectedBy", [](Parser&, UnitType& type) { GetOrMake(type.ModifierSet).ClearAffectedBy(); }},
    {"Modifiers", [](Parser&, UnitType& type) { type.Modifiers.clear(); }},
    {"AchievementProperties", [](Parser&, UnitType& type) { type.AchievementProperties.clear(); }},
    {"Weapon", [](Parser&, UnitType& type) { type.WeaponConfigs.clear(); }},
    {"CanStoreMissiles", [](Parser&, UnitType& type) { type.CanStoreMissiles.clear(); }},
    {"Radars", [](Parser&, UnitType& type) { type.RadarEntries.clear(); }},
    {"Airways", ResetAirways},
    {"CanHostAircraft", ClearAirwayLists},
    {"CanHostAircrafts", ClearAirwayLists},
    {"CheckCoverage", [](Parser&, UnitType& type) { type.CheckCoverage.clear(); }},
    {"CheckTargeting", [](Parser&, UnitType& type) { type.CheckTargeting.clear(); }},
    {"CanCarryUnit",
     [](Parser&, UnitType& type) {
         // Removes the slot along with its list. A negative CarrySlot means that there is none.
         if (type.CarrySlot >= 0) RemoveHostingSlot(type, type.CarrySlot);
     }},
    {"Produces",
     [](Parser&, UnitType& type) {
         // Units and missiles share the keyword but are kept in two lists, so both have to go.
         type.ProducesUnits.clear();
         type.ProducesMissiles.clear();
     }},
    {"MoveToTarget", [](Parser&, UnitType& type) { type.MoveToTarget.clear(); }},
};

}  // namespace

// Expects the parser to stand behind the word `delete`. One call handles one clause. The message
// names the type so that its definition can be found.
void ReadUnitDeleteClause(Parser& reader, UnitType& type) {
    if (ApplyClause(DeleteClauses, reader, type)) return;
    FatalError(
        "Delete can be followed only by ImprovedBy, AffectedBy, Modifiers, Weapon, CanStoreMissiles, Radars, Airways, "
        "CanHostAircraft, AttackerInPlanner, NoAutoDeploy, AttackIfDestroyed, CanPatrolPoint, CanHangInTheAir, "
        "HiddenFromAllies, CanAccessGlobalStorage, NoAutoAttack, NoAutoAttackSub, CheckCoverage, CheckTargeting, "
        "Slave, Icon, RoundIcon, CanCarryUnit, DisablingTech, Produces, MoveToTarget, AchievementProperty in Unit %s\n",
        type.Name.c_str());
}

// Works like ReadUnitDeleteClause, but these actions read no arguments, so the parser stops right
// behind the keyword.
void ReadUnitResetClause(Parser& reader, UnitType& type) {
    if (ApplyClause(ResetClauses, reader, type)) return;
    FatalError(
        "Reset can be followed only by ImprovedBy, AffectedBy, Modifiers, Weapon, CanStoreMissiles, Radar, Airways, "
        "CanHostAircraft, CheckCoverage, CheckTargeting, CanCarryUnit, Produces, MoveToTarget, AchievementProperties "
        "in Unit %s\n",
        type.Name.c_str());
}
