#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <utility>
#include <vector>

#include "core/geometry/near_places.h"
#include "core/memory/by_player.h"
#include "state/units/schedule.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"

struct UnitType;
struct WorldState;

// Most pairs of a large war are too far apart for anything to change between them soon. The field finds the others:
// every object searches it now and then, and whoever is new is found by all at once, so that far pairs need no event.

// The most that a type can do, whatever its owner knows and wherever it stands.
struct ContactReach {
    ReachByClass sight;    // of its radars
    ReachByClass weapons;  // without its own way
    float cover = -1;      // of the weapons that others are warned of
    float speed = 0;       // km a tick
};

// A unit or missile as the searches see it.
struct ContactBody {
    Vec3 place;
    float speed = 0;       // km a tick
    float ticksLeft = 0;   // until a missile has run out of fuel, at most
    float occupation = 0;  // radius in km
    int8_t owner = -1;
    int8_t unitClass = 0;
    int8_t otherClass = 0;  // while it attacks
    const ContactReach* reach = nullptr;
    ContactSubject* subject = nullptr;
    uint32_t generation = 0;  // of the subject
    uint32_t rank = 0;        // of the banded: by band, then as the world lists them
};

// Which parts of the globe have somebody new near them, told in a few instructions. Cells of space that touch the
// globe.
class NearbyNews {
  public:
    void Clear() {
        if (std::exchange(m_any, false)) m_cells = {};
    }
    void Add(const Vec3& place, float km);
    bool Touches(const Vec3& place) const {
        return m_any && m_cells[CellOf(place.x)][CellOf(place.y)] >> CellOf(place.z) & 1;
    }

  private:
    static constexpr int Side = 32;
    static size_t CellOf(float coordinate);

    std::array<std::array<uint32_t, Side>, Side> m_cells{};
    bool m_any = false;
};

class ContactField {
  public:
    // Takes in who is new of the world's units and missiles, and at times where all the others are.
    void BeginTick(const std::vector<Unit*>& units, const std::vector<Unit*>& missiles);

    // Whether it is time for the unit to search for objects of the kind. Then those that its queues know are left out.
    // Between two ticks' beginnings units may search side by side.
    bool IsSearchDue(const ContactSchedule& schedule, ContactKind kind) const {
        return schedule.nextSearch[kind] <= m_tick;
    }
    bool BeginSearch(const Unit& unit, ContactKind kind) const {
        if (!IsSearchDue(*unit.ContactSchedule, kind)) return false;
        LeaveOutKnown(unit, kind);
        return true;
    }
    // Who may see the target, cover it with a weapon, come in reach of the unit or stand in its way before its next
    // search: of those that came in this tick, or of all for the search that has begun.
    enum Among { New, Unknown };
    bool HasNewUnits() const { return !m_units.fresh.list.empty(); }
    // Whether any may see or cover the unit: a few instructions, since most units are far from all that are new.
    bool HasNewUnitsNear(const Unit& unit) const;
    // Whether any may come in reach of the unit, likewise.
    bool HasNewTargetsNear(const Unit& unit, bool missiles) const;
    ScratchList<Unit*> FindSpotters(const Unit& target, Among among) const;
    ScratchList<Unit*> FindShooters(const Unit& target, Among among) const;
    ScratchList<Unit*> FindTargets(const Unit& unit, const ReachByClass& strike, bool missiles, Among among) const;
    ScratchList<Unit*> FindBlockers(const Unit& unit, Among among) const;
    bool HasNewBlockers() const;  // anywhere

    // How far the unit or its guests can strike, at most.
    ReachByClass GetStrikeReach(const Unit& unit) const;

    std::vector<Unit*> newMissiles;
    bool sharingChanged = false;  // somebody shares what he sees with others than in the last tick

  private:
    static constexpr size_t Bands = 64, Sectors = 64;  // bands of equal area, from pole to pole

    struct Bodies {
        std::vector<ContactBody> list;
        PlaceTable places;                            // of the same
        float widest = 0, broadest = 0, fastest = 0;  // the most that any sees or covers, occupies and moves
        float farthestWay = 0;                        // that any has before it until the others' next search

        void Clear();
        void Add(const ContactBody& body);
    };
    struct Layer {
        Bodies banded;  // neighbours in a band stand together
        std::array<size_t, Bands + 1> bandStart{};
        // Those that see far or are fast, and who came later: each search goes through them all.
        Bodies apart;
        Bodies fresh;  // who came in this tick
        // Of them, for those who aren't fast: whom one of them may see or cover, and who may reach one of them, with
        // weapons that reach far or only to their neighbours.
        NearbyNews sight, reach, closeReach;
    };

    void TakeIn(const std::vector<Unit*>& units, const std::vector<Unit*>& missiles,
                const std::vector<const Unit*>& newcomers, bool all);
    static void LeaveOutKnown(const Unit& unit, ContactKind kind);
    void Lay(Layer& layer);  // of the bodies
    ContactBody MakeBody(const Unit& unit) const;
    const ContactReach& GetReach(const UnitType& type) const;
    template <class Reach, class May>
    ScratchList<Unit*> Find(const Layer& layer, Among among, std::span<const Vec3> centres, const Reach& reach,
                            const May& may) const;

    Layer m_units, m_missiles;
    std::vector<ContactBody> m_bodies;    // of all objects while a layer is laid; those without a subject aren't there
    std::vector<ContactBody> m_sorted;    // by band and sector, likewise
    std::vector<ContactReach> m_reaches;  // by type
    ByPlayer<std::array<PlayerSet, 2>> m_sharing{};  // radar data and nuclear assets
    const WorldState* m_world = nullptr;
    int64_t m_laidAt = 0, m_tick = 0;
};
