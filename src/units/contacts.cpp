/*
 * Runs one contact pass over the current world and, after research, picks the units that must
 * start over. The pass first lists the operational objects whose radar part isn't ready and hands
 * this list to each update: sight for units and missiles, then weapon ranges and occupation for
 * units, then cities. Requests for a rescan are carried out when all updates are through. For
 * research, the changed radars and missiles are gathered once, and the player's units are tested
 * against them by type.
 */
#include "units/contacts.h"

#include <algorithm>
#include <unordered_set>

#include "rules/missile_values.h"
#include "rules/radar_type.h"
#include "session/world_state.h"
#include "units/contact_pass.h"
#include "units/step_tools.h"

namespace {

NewContacts CollectNewContacts() {
    auto collect = [](const UnitList& list) {
        std::vector<Unit*> found;
        for (const UnitNode& node : list)
            if (node.unit->ContactSchedule && !node.unit->ContactSchedule->RadarReady && IsOperational(*node.unit))
                found.push_back(node.unit);
        return found;
    };
    const WorldState& world = *GetCurrentWorld();
    return {collect(world.units), collect(world.missiles)};
}

void RescanWhereAsked(const UnitList& list) {
    for (const UnitNode& node : list) {
        ContactSchedule* schedule = node.unit->ContactSchedule.get();
        if (!schedule || !schedule->RescanRequested) continue;
        schedule->RescanRequested = false;
        // Sight and coverage start over, while the object's own range and occupation queues stay.
        // ResetRadar clears RadarReady, so the next pass lists the object as new if it is
        // operational then. The raised generation voids what others have filed about it.
        ResetRadar(*schedule);
        ResetCoverage(*schedule);
        schedule->subject->generation++;
    }
}

void UpdateCities(const NewContacts& newcomers) {
    if (!CurrentMap) return;
    for (const auto& city : CurrentMap->Cities) {
        Unit* unit = city->CityUnit[1];
        if (!unit) continue;
        UpdateCityCoverage(*unit, newcomers);
        if (!city->IsInUnownedRegion()) UpdateOccupationContacts(*unit, newcomers);
    }
}

}  // namespace

std::vector<Unit*> StepContacts() {
    const WorldState& world = *GetCurrentWorld();
    NewContacts newcomers = CollectNewContacts();
    std::vector<Unit*> sighted;
    for (const UnitNode& node : world.units)
        if (UpdateContacts(*node.unit, newcomers)) sighted.push_back(node.unit);
    for (const UnitNode& node : world.missiles) {
        const MissileType* type = node.unit->MissileType;
        if (type && type->SimplifiedVisibilityCheck)
            UpdateContactsSimplified(*node.unit, newcomers);
        else
            UpdateContacts(*node.unit, newcomers);
    }
    for (const UnitNode& node : world.units) {
        UpdateEngagementRangeContacts(*node.unit, newcomers);
        const UnitType& type = *node.unit->Type;
        if (type.OccupationRadius > 0 || type.TimeToOccupyMult > 0) UpdateOccupationContacts(*node.unit, newcomers);
    }
    UpdateCities(newcomers);
    // This has to precede the rescans. They clear RadarReady for a missile that asked; in the
    // other order it would be marked ready with empty radar queues and not be listed as new.
    for (Unit* missile : newcomers.missiles) missile->ContactSchedule->RadarReady = true;
    RescanWhereAsked(world.units);
    RescanWhereAsked(world.missiles);
    return sighted;
}

// ---- Research ----

namespace {

// What a technology changes of a player's radars and weapons.
struct ChangedTypes {
    ChangedTypes(const Technology* technology, int player) : technology(technology), player(player) {
        for (const RadarType* radar : RadarTypes())
            if (radar->Tech == technology || ReferencesTechnology(*radar, technology)) radars.insert(radar);
        for (const MissileType* missile : MissileTypes()) {
            // Missiles count only if the player can have them; radars are gathered above without
            // regard to the player.
            if (!IsMissileTypeAvailable(*missile, player)) continue;
            if (missile->Tech != technology && !RefersToTechnology(*missile, technology)) continue;
            missiles.insert(missile);
            isChecked |= missile->CheckedIndex >= 0;
        }
    }

    bool Concerns(const UnitType& type) const {
        // One changed missile with a CheckedIndex concerns all types with CheckedWeapons, whatever
        // they carry themselves.
        if (isChecked && !type.CheckedWeapons.empty()) return true;
        if (HasModifierFor(type, technology)) return true;
        for (const RadarEntry& entry : type.RadarEntries)
            if (entry.technology == technology ||
                std::ranges::any_of(entry.references,
                                    [&](const RadarReference& reference) { return radars.contains(reference.radar); }))
                return true;
        return std::ranges::any_of(type.WeaponConfigs, [&](const WeaponConfig& config) {
            return std::ranges::any_of(GetMissilesForPlayer(config, player),
                                       [&](const MissileLoadEntry& entry) { return missiles.contains(entry.type); });
        });
    }

  private:
    const Technology* technology;
    int player;
    std::unordered_set<const RadarType*> radars;
    std::unordered_set<const MissileType*> missiles;
    bool isChecked = false;
};

}  // namespace

void ResetContactsAfterResearch(const Technology* technology, int player) {
    if (!technology || !InHeadWorld()) return;
    // Gathering walks through all radar and missile types, so it is done once, before the loop
    // over the units.
    ChangedTypes changed(technology, player);
    for (const UnitNode& node : GetCurrentWorld()->units)
        if (node.unit->Owner == player && changed.Concerns(*node.unit->Type)) ResetContacts(*node.unit);
}

void ForgetCoverageEntries(Unit& unit) { unit.Coverage.reset(); }
