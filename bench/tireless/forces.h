/*
 * Fills the world with random units and guests, and later changes who is at war with whom. All
 * chance comes from one Dice, which Forces shares by reference with its owner. AddUnits has to
 * come before AddGuests and EmptySome, which work on the units that are there by then. Timers,
 * treaties and ammunition are set in referenceWorld and headWorld alike, so that the two agree.
 * ChangeMood runs frames until its changes have been through a tick, and then tells the new
 * relations in words.
 */
#pragma once

#include <random>

#include "complaints.h"
#include "net/messages/diplomacy.h"
#include "net/messages/unit_creation.h"
#include "players/land/ownership_jobs.h"
#include "reading.h"
#include "rules/units/states.h"
#include "state/map/map_struct.h"
#include "state/units/unit_lookup.h"
#include "units/hosting/unit_stock.h"
#include "units/placement.h"
#include "world/access.h"

// The same seed and the same order of calls give the same numbers again. One roll more or less
// shifts all that follow, so a change in the calls changes what a seed leads to.
class Dice {
  public:
    explicit Dice(unsigned seed) : m_random(seed) {}

    bool OneIn(unsigned n) { return m_random() % n == 0; }
    // Gives 0 to n - 1, so n must be above 0.
    int Below(int n) { return int(m_random() % unsigned(n)); }
    // Below(2001) gives 0 to 2000, which becomes -1 to 1. With 0.02 as the farthest, a roll of 500
    // gives -0.01 and one of 2000 gives 0.02.
    float Aside(float farthest) { return farthest * (float(Below(2001)) / 1000 - 1); }
    template <class T>
    T Pick(const std::vector<T>& choices) {
        // No choices give an empty value, null for a pointer and 0 for a number, and use up no
        // roll.
        return choices.empty() ? T() : choices[m_random() % choices.size()];
    }

  private:
    std::mt19937 m_random;
};

// What the tireless player has to command, and a world that changes its mind.
class Forces {
  public:
    explicit Forces(Dice& dice) : dice(dice) {}

    void AddUnits() {
        for (int player = 0; player < PlayerCount; player++)
            for (int i = 0; i < (player == LocalPlayer ? 80 : 12); i++) AddUnit(player);
    }
    void AddGuests() {
        // The list of hosts is complete before the first guest comes. The number of guests, 0 to
        // 3, is rolled once at the start of the inner loop.
        for (Unit* host : ListUnits([](const Unit& unit) { return IsOwn(unit) && unit.Type->HostingSlotCount > 0; }))
            for (int i = dice.Below(4); i > 0; i--) AddGuest(*host);
    }
    // Some have fired already.
    void EmptySome() {
        for (const Unit* unit : ListUnits([this](const Unit& unit) { return IsOwn(unit) && dice.OneIn(6); }))
            for (WorldState* world : {referenceWorld, headWorld}) {
                // Both worlds have their own object for a unit, so it is looked up again by its
                // UID. Who is emptied was rolled before this loop, and is therefore the same in
                // both.
                const WorldScope scope(world);
                for (MissileLoadEntry& entry : FindUnitByUID(unit->UID)->Missiles) entry.Count = 0;
            }
    }

    // Nations make peace, war and treaties, and some regions fall. Gives what it has come to.
    std::string ChangeMood(bool firstPeace) {
        SetTimers(firstPeace);
        for (int other = 0; other < PlayerCount; other++)
            if (other != LocalPlayer && PlayerTable[other].Active) ChangeMoodOf(other, dice.Below(5));
        std::vector<std::pair<int, int>> fallen;
        // Four tries at most, and none in the first peace. A winner who isn't active wastes his
        // try, so fewer regions may fall.
        for (int i = 0; i < (firstPeace ? 0 : 4); i++)
            if (const int winner = dice.Below(PlayerCount); PlayerTable[winner].Active)  // who gave up stays out
                fallen.emplace_back(dice.Pick(ListRegions()), winner);
        if (!fallen.empty()) QueueRegionOwnerChanges(fallen, false);
        // The tick to get past is taken before the first frame. Without these frames the
        // description could still tell the old state; a match that is over ends the waiting.
        for (const int64_t decided = headWorld->tick; FreeMatch::Tick() <= decided && !FreeMatch::IsOver();)
            FreeMatch::Frame();
        return DescribeMood(firstPeace);
    }

  private:
    UnitType* PickType(auto&& isWanted) {
        std::vector<UnitType*> types;
        for (UnitType* type : UnitTypes())
            if (!type->CompanionMissile && type != CityUnitType && GetBaseStateType(*type) == type && isWanted(*type))
                types.push_back(type);
        return dice.Pick(types);
    }
    void AddUnit(int player) {
        std::vector<City*> all, own;
        for (const auto& city : CurrentMap->Cities) {
            all.push_back(city.get());
            if (city->Owner == player) own.push_back(city.get());
        }
        UnitType* type = PickType(
            [](const UnitType& type) { return !IsFlyingClass(type.UnitClass) || type.UnitClass == SatelliteClass; });
        // Left before NewUnit, so there is nothing to free.
        if (own.empty()) return;
        Unit* unit = NewUnit(type, player, nullptr);
        const bool abroad = dice.OneIn(8) && IsMobile(*type);
        for (int attempt = 0; attempt < 200; attempt++) {
            const City& city = *dice.Pick(abroad ? all : own);
            const GlobePoint place(city.Position.mapX + dice.Aside(0.02f), city.Position.mapY + dice.Aside(0.02f));
            // Abroad the terrain alone must suit, so units may stand in foreign land. At home the
            // full rules of placement hold.
            if (abroad ? !SuitsTerrainAt(place.mapX, place.mapY, *type)
                       : !CanPlaceUnitAt(*unit, place.mapX, place.mapY, player))
                continue;
            RequestUnit(unit, place);
            return;
        }
        // After 200 places that didn't suit, the unit is given up. One that found its place was
        // handed to RequestUnit and isn't freed here.
        FreeUnit(unit);
    }
    void AddGuest(Unit& host) {
        UnitType* type = PickType([](const UnitType& type) { return type.UnitClass == GroundClass && IsMobile(type); });
        // Freed at the end whether or not it was requested, unlike the unit in AddUnit.
        Unit* guest = NewUnit(type, host.Owner, nullptr);
        if (CanHostUnit(host, *guest)) RequestCreate(*guest, &host, false);
        FreeUnit(guest);
    }

    // As an agreement does that takes effect. Earlier treaties have run out by then.
    static void ChangeMoodOf(int other, int mood) {
        enum { War, GreatWar, Peace, Treaty, Partnership };
        constexpr int minute = 3600, treatyLevel = 4;
        for (WorldState* world : {referenceWorld, headWorld})
            for (const auto& [one, two] : {std::pair(LocalPlayer, other), {other, LocalPlayer}}) {
                // An end can be drawn nearer but not put off: one that has already passed stays as
                // it was.
                int64_t& end = world->players[one].CeaseFire[two];
                end = std::min(end, headWorld->tick);
            }
        const HeadWorldScope inHeadWorld;
        // Moods 0 and 1 are both war, 4 is partnership, and 2 and 3 are peace. A treaty, mood 3,
        // is peace first and then a second change that lasts 20 * 3600 = 72000 ticks.
        const int relation = mood <= GreatWar ? RelationWar : mood == Partnership ? RelationPartnership : RelationPeace;
        ChangeRelation(LocalPlayer, other, relation, 0);
        if (mood == Treaty) ChangeRelation(LocalPlayer, other, treatyLevel, 20 * minute);
    }
    static void SetTimers(bool firstPeace) {
        constexpr int64_t firstPeaceTicks = 5 * 3600;
        for (WorldState* world : {referenceWorld, headWorld}) {
            world->noNukesTimer = 0;
            // Counted from the world's own tick: the first peace lasts 5 * 3600 = 18000 ticks from
            // there. Later moods have none, so that war is possible at once.
            world->peaceTimer = firstPeace ? world->tick + firstPeaceTicks : 0;
        }
    }
    static std::vector<int> ListRegions() {
        std::vector<int> regions;
        for (const auto& region : CurrentMap->Regions) regions.push_back(region->Index);
        return regions;
    }
    static std::string DescribeMood(bool firstPeace) {
        std::string mood = firstPeace ? "first peace" : "mood";
        for (int other = 0; other < PlayerCount; other++)
            if (other != LocalPlayer)
                mood += ", " + PlayerTable[other].ResolvedName +
                        (HasTreaty(other)                  ? " treaty"
                         : IsFriend(other)                 ? " partner"
                         : IsAtWarWith(LocalPlayer, other) ? " war"
                                                           : " peace");
        return mood;
    }

    Dice& dice;
};
