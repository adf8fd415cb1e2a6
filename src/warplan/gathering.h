#pragma once

#include <vector>

#include "core/memory/player_set.h"
#include "rules/visit_stamps.h"
#include "warplan/group_collection.h"

// The units of the current world that a collection stands for.

struct GatheredUnit {
    Unit* unit = nullptr;
    int priority = 0;  // of the entry that admitted its type
};
using GatheredUnits = std::vector<GatheredUnit>;

// In place of other players, of whose units only those count that the local player knows of.
constexpr PlayerSet OwnUnits;

GatheredUnits Gather(const PlayerAIGroupCollection& collection, PlayerSet owners);
// The local player's units of other types in the collection's areas.
GatheredUnits GatherOwnWithTypes(const PlayerAIGroupCollection& collection, const UnitTypeCountList& types);
// What else there is of the types, anywhere. `withProducers`: also the units that build them.
GatheredUnits GatherPickList(const UnitTypeCountList& types, const GatheredUnits& leaveOut, PlayerSet owners,
                             bool withProducers);
void MergeUnitLists(GatheredUnits& list, const GatheredUnits& other);

// The priorities of a list of types, in all their forms.
class TypePriorities {
  public:
    static constexpr int NotListed = -1;

    explicit TypePriorities(const UnitTypeCountList& types);
    ~TypePriorities() { m_stamps->generation += PriorityCount; }
    int Of(UnitType& type) const;

  private:
    HeldVisitStamps m_stamps;
};

bool IsOwnedByOneOf(const Unit& unit, PlayerSet players);
// What the local player knows.
bool IsSeenNow(const Unit& unit);
bool IsPlaceKnown(const Unit& unit);
int GetKnownRegionIndex(const Unit& unit);
