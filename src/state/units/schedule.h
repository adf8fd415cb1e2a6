#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "core/geometry/vector_math.h"
#include "core/memory/by_world.h"
#include "core/memory/player_set.h"
#include "core/memory/pool_allocator.h"
#include "core/memory/scratch_list.h"
#include "state/units/unit_class.h"

struct Unit;

// When two units must be looked at again: instead of comparing all pairs in every tick, each pair has an event at the
// earliest tick at which anything between the two can change. Only the thread that steps the head world comes here.

// An object's place in the table of those that events speak of. Raising the generation makes all events about it stale
// at once; a place that is given to another object goes on with the next generation.
struct ContactSubject {
    Unit* unit = nullptr;
    uint32_t generation = 0;
    uint32_t index : 31 = 0;          // no other one has it
    bool isLookedAtAnew : 1 = false;  // in this tick: nobody's target until that has been done
    // Of a missile: all that those in whose range it flies ask of it, and there are many. NoteDefenders sets it as the
    // steps begin.
    Vec3 place;
    uint32_t unitClass : 4 = 0;
    uint32_t defenders : 11 = 0;  // players who see it and may want to stop it; after them nobody, who owns some units
    uint32_t targetedCount : 8 = 0;  // its TargetedCount, see CountAsTarget
    uint32_t expectedCount : 8 = 0;  // units that wait for it to come into range
    bool hasEnded : 1 = false;       // see NoteLeaver
};
static_assert(sizeof(ContactSubject) == 32);

// A subject by its number, since a large war has millions of events. Subjects stay where they are.
class ContactSubjectRef {
  public:
    ContactSubjectRef() = default;
    ContactSubjectRef(const ContactSubject* subject) : m_index(subject->index) {}
    ContactSubject& operator*() const { return Blocks[m_index / BlockSize][m_index % BlockSize]; }
    ContactSubject* operator->() const { return &**this; }
    friend bool operator==(ContactSubjectRef, ContactSubjectRef) = default;
    uint32_t GetIndex() const { return m_index; }

    static constexpr size_t BlockSize = 4096, MostBlocks = 4096;
    static std::array<ContactSubject*, MostBlocks> Blocks;

  private:
    uint32_t m_index = 0;
};

struct ContactEvent {
    ContactSubjectRef subject;
    uint32_t generation = 0;  // of the subject, when the event was made
    int32_t parameter = 0;    // coverage: the checked missile types
    uint32_t overdueAt = 0;   // the tick of the world after the one in which it is due; that may be before the first

    int64_t DueAt() const { return int64_t(overdueAt) - 1; }
};

// Events about others, the next one in front; the rest as a heap has them.
struct alignas(32) ContactQueue {
    static constexpr int32_t Never = 0x7FFFFFFF;

    std::vector<ContactEvent> events;
    uint32_t purgeAt = 64;  // so many events make it worth looking for stale ones
    int32_t next = Never;   // tick of the one in front: most queues needn't be looked into
};

enum ContactSlot {
    PreciseSpotters = 0,  // by owner: whose radar sees this object precisely
    Spotters = 10,        // by owner: the other ones
    FarSpotters = 20,     // out of range
    UnitsInRange,         // of this object's weapons
    UnitsOutOfRange,
    MissilesInRange,
    MissilesOutOfRange,
    CoveredByEnemies,  // shooters that have this object in range
    CoveredByAllies,
    NotCovered,
    Blockers,  // within the summed occupation radii
    FarBlockers,
    ContactSlotCount,
};

// What is looked at together, each in slots that follow one another.
enum ContactKind { RadarContacts, UnitTargets, MissileTargets, CoverageContacts, OccupationContacts, ContactKindCount };
struct ContactSlots {
    int first, last;
};
constexpr std::array<ContactSlots, ContactKindCount> SlotsOfKind{{{PreciseSpotters, FarSpotters},
                                                                  {UnitsInRange, UnitsOutOfRange},
                                                                  {MissilesInRange, MissilesOutOfRange},
                                                                  {CoveredByEnemies, NotCovered},
                                                                  {Blockers, FarBlockers}}};

// By class of the object that is seen or hit. In km; below 0: never.
using ReachByClass = std::array<float, UnitClassCount>;

// How far a unit can stop missiles, in km; below 0: not at all.
struct InterceptReach {
    float torpedoes = -1;  // which are a target for more than interceptors
    float others = -1;

    bool IsAny() const { return torpedoes >= 0 || others >= 0; }
    bool Exceeds(const InterceptReach& other) const { return torpedoes > other.torpedoes || others > other.others; }
};

struct ContactSchedule {
    static void* operator new(size_t) { return PoolAllocator<ContactSchedule>().allocate(1); }
    static void operator delete(void* schedule) {
        PoolAllocator<ContactSchedule>().deallocate(static_cast<ContactSchedule*>(schedule), 1);
    }

    // Most objects have nothing due in a tick, and this line of the cache tells so.
    ContactSubject* subject = nullptr;
    uint32_t filled = 0;   // the slots whose queues have held events since the last reset
    uint32_t holding = 0;  // of them, those that may hold some now
    // While nothing happens the object stays as seen, for the sake of its watchers.
    bool isSettled : 1 = false;
    bool asksForCoverage : 1 = false;  // whether weapons that it is warned of reach it
    // As the units' steps begin.
    bool hasMissilesComing : 1 = false;
    // Examined against all others; false marks a new object.
    bool RadarReady = false;
    bool ProximityReady = false;  // the units
    bool MissilesReady = false;
    bool OccupationReady = false;
    bool RescanRequested = false;
    SlimPlayerSet revealedTo;  // to whom it is shown without a spotter, while it is settled
    // Ticks of the world, by kind: nothing is due before the one; at the other the object searches for those who came
    // nearer.
    std::array<int32_t, ContactKindCount> nextDue{}, nextSearch{};

    // The next line: what those look at for whom nothing is due.
    std::vector<ContactEvent> watchers;
    ReachByClass strike{};  // of the last search for targets

    SlimPlayerSet LaunchRevealMask;  // whose radar finds launch places and saw this object in this pass
    SlimPlayerSet LauncherNotifiedMask;
    // As the units' steps begin.
    InterceptReach interceptReach;             // of the loaded weapons
    std::vector<ContactEvent> missilesToStop;  // of those in range, as far as these weapons reach
    std::vector<ContactEvent> missilesComing;  // into range soon; as MissilesComing has them
    // Of those in range. The owner knows them; they are listed only in a tick in which the unit is expected to look for
    // some.
    std::vector<ContactEvent> knownTargets;
    int64_t knownTargetsTick = -1;
    std::array<ContactQueue, ContactSlotCount> queues;
};
