/*
 * Compares the world with what was noted at the last look and turns the differences into counts
 * and short texts. Look has to run after every frame, for a change that comes and goes between two
 * calls may not be seen. Units come before regions, because a landing leaves a beachhead, which
 * decides whether a region taken in the same frame counts as taken after a landing. Whoever reads
 * the events may also empty them.
 */
#pragma once

#include <map>
#include <set>
#include <unordered_set>

#include "ai/strategy/strategy_record.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/unit_type.h"
#include "state/explosion.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/sieges/siege.h"

// What has happened in a match, for one who looks at the reference world after every frame. It changes nothing there.
class MatchRecord {
  public:
    struct Event {
        int64_t tick;
        std::string text;
    };

    int citiesTaken = 0;
    int regionsTaken = 0;  // by arms
    int regionsTakenAfterLanding = 0;
    int landings = 0;  // units that were set down in an enemy's region
    int invasionsApproved = 0;
    int invasionsDropped = 0;
    int interceptions = 0;  // missiles that were shot down
    int weaponsFired = 0;
    std::map<std::string, int> firedByName;
    std::set<std::string> typesBuilt;  // those that stay aboard of others, too
    std::vector<Event> events;

    // The owners at the start are the measure for the first Look. They are later found by
    // region->Index, so the order of the regions must match it.
    MatchRecord() : m_activePlayers(GetActivePlayerMask()) {
        for (const auto& region : CurrentMap->Regions) m_owners.push_back(region->Owner);
    }

    void Look() {
        LookAtUnits();
        LookAtWeapons();
        LookAtCities();
        LookAtRegions();
        for (int player = 0; player < PlayerCount; player++) LookAtNation(player);
    }

  private:
    using Invasion = std::pair<int, int>;  // a player and a region

    void Note(std::string text) { events.push_back({referenceWorld->tick, std::move(text)}); }

    void LookAtUnits() {
        // Ground units that are aboard now. One that was aboard at the last Look and now stands in
        // the world's own list has been set down.
        std::unordered_set<uint32_t> passengers;
        for (const UnitNode& node : referenceWorld->units) {
            const Unit& unit = *node.unit;
            typesBuilt.insert(unit.Type->Name);
            for (const HostedEntry& guest : unit.Hosted) {
                typesBuilt.insert(guest.unit->Type->Name);
                if (guest.unit->Type->UnitClass == GroundClass) passengers.insert(guest.unit->UID);
            }
            if (m_passengers.contains(unit.UID)) LookAtLanding(unit);
        }
        m_passengers = std::move(passengers);
    }

    void LookAtLanding(const Unit& unit) {
        const Region* region = GetRegionByIndex(GetRegionIndexAtPoint(unit.Position));
        if (!region || !region->IsOwned() || !IsAtWarWith(unit.Owner, region->Owner)) return;
        // Each unit counts, but the note comes once for a player and region until he gains it:
        // three tanks give three landings and one note.
        landings++;
        if (m_beachheads.insert({unit.Owner, region->Index}).second)
            Note(PlayerTable[unit.Owner].Id + " lands in " + region->Name);
    }

    // A shell may be gone before the frame ends, but stays among the killed for a while.
    void LookAtWeapons() {
        const WorldState& world = *referenceWorld;
        for (const UnitList* list : {&world.missiles, &world.killedMissiles, &world.retiredMissiles})
            for (const UnitNode& node : *list) {
                const Unit& missile = *node.unit;
                // A missile can move from one list to another, but its UID is counted once.
                if (m_missiles.insert(missile.UID).second) CountShot(*missile.MissileType);
            }
        // Only where it is decided is known who did it.
        for (const UnitNode& node : headWorld->killedMissiles)
            if (node.unit->DestroyedByThisUnit && m_shotDown.insert(node.unit->UID).second) interceptions++;
        // A beam counts once for its name and not for each shot, or one that lasts would count in
        // every frame.
        for (const Beam& beam : world.beams)
            if (!firedByName.contains(beam.missileType->Name)) CountShot(*beam.missileType);
    }

    void CountShot(const MissileType& type) {
        weaponsFired++;
        if (firedByName[type.Name]++ == 0) Note("first " + type.Name);
    }

    // A city that is freed leaves the set, so taking it again counts again.
    void LookAtCities() {
        for (const auto& city : CurrentMap->Cities)
            if (!GetOccupierMask(*city->CityUnit[0], false))
                m_heldCities.erase(city.get());
            else if (m_heldCities.insert(city.get()).second)
                citiesTaken++;
    }

    void LookAtRegions() {
        for (const auto& region : CurrentMap->Regions) {
            const int loser = std::exchange(m_owners[region->Index], region->Owner);
            if (loser == region->Owner || loser < 0 || !region->IsOwned()) continue;
            const bool byArms = region->AutoOwner == region->Owner;
            regionsTaken += byArms;
            // The erase stands first, so a region that is given away loses its beachhead too, and
            // a later landing there is noted anew.
            regionsTakenAfterLanding += m_beachheads.erase({region->Owner, region->Index}) && byArms;
            Note(PlayerTable[region->Owner].Id + (byArms ? " takes " : " is given ") + region->Name + " from " +
                 PlayerTable[loser].Id);
        }
    }

    void LookAtNation(int player) {
        if (m_activePlayers.Has(player) && !PlayerTable[player].Active) {
            m_activePlayers.Remove(player);
            Note(PlayerTable[player].Id + " is out");
        }
        std::set<int> approved;
        if (const AIStrategy* strategy = GetStrategy(player))
            for (const InvasionApproval& approval : strategy->ApprovedForInvasion) approved.insert(approval.id);
        // With 4 and 7 approved before and 7 and 9 now, 9 is a new approval, and 4 is dropped
        // unless the player owns it by now. Without a strategy nothing is approved.
        for (int region : approved) invasionsApproved += !m_approved[player].contains(region);
        for (int region : m_approved[player])
            invasionsDropped += !approved.contains(region) && GetRegionByIndex(region)->Owner != player;
        m_approved[player] = std::move(approved);
    }

    PlayerSet m_activePlayers;
    std::vector<int> m_owners;  // by region
    // The passengers are those of the last Look. The other two sets only grow, so that no missile
    // counts twice.
    std::unordered_set<uint32_t> m_passengers, m_missiles, m_shotDown;
    std::unordered_set<const City*> m_heldCities;
    std::set<Invasion> m_beachheads;
    std::array<std::set<int>, MaxPlayers> m_approved;
};
