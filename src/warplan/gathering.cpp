/*
 * Turns types, areas and named units into a flat list of units with priorities. Each function that
 * gathers sets up a Gatherer, which goes through the world's units and the map's cities for each
 * region or circle, and through the members for a selection group. A shared visit mark keeps a
 * unit from being listed twice. Order matters: the first find settles a unit's priority, and units
 * to leave out must be marked before the areas are walked.
 */
#include "warplan/gathering.h"

#include <algorithm>

#include "core/threads/world_slot.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/map/region.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/selection_group.h"
#include "units/traversal.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

namespace {

// Lists each unit once, with the priority that it has where it is first found.
class Gatherer {
  public:
    Gatherer(const UnitTypeCountList& types, PlayerSet owners)
        : m_priorities(types), m_own(owners == OwnUnits), m_owners(m_own ? PlayerSet(LocalPlayer) : owners) {}

    void AddAreas(const std::vector<PlayerAIGroupArea>& areas) {
        // No areas at all means everywhere. Selection groups belong to the local player, so for
        // other owners a group's number is disregarded.
        if (areas.empty()) AddRegion(AnyRegion);
        for (const PlayerAIGroupArea& area : areas) {
            if (area.IsGroup() && m_own)
                AddSelectionGroup(area.Group);
            else if (area.IsCircle())
                AddCircle(area.Circle);
            else
                AddRegion(area.IsRegion() ? area.Region : AnyRegion);
        }
    }

    // Named units are taken whatever their type, with priority 0, and go to the front, the last
    // named foremost. One already found in an area keeps its place and priority.
    void AddNamed(const std::vector<Unit*>& named) {
        for (Unit* unit : named)
            if (m_listed.Visit(*unit)) units.insert(units.begin(), {unit});
    }

    // Marks without listing, so that Add later passes over these units.
    void LeaveOut(const GatheredUnits& others) const {
        for (const GatheredUnit& other : others) m_listed.Mark(*other.unit);
    }

    GatheredUnits units;

  private:
    // The type is tested before the unit is marked; otherwise a unit refused for its type could no
    // longer be added by name.
    void Add(Unit& unit) {
        const int priority = m_priorities.Of(*unit.Type);
        if (priority != TypePriorities::NotListed && m_listed.Visit(unit)) units.push_back({&unit, priority});
    }

    template <class IsInside>
    void AddWhere(IsInside isInside) {
        // The local player's units count without further test, those of others if their place is
        // known.
        const WorldState& world = *GetCurrentWorld();
        for (const UnitNode& node : world.units)
            if (IsOwnedByOneOf(*node.unit, m_owners) && (m_own || IsPlaceKnown(*node.unit)) && isInside(*node.unit))
                Add(*node.unit);
        // City units are fetched through the map's cities, so this walk is spared when their type
        // isn't listed.
        if (!CurrentMap || m_priorities.Of(*CityUnitType) == TypePriorities::NotListed) return;
        for (const auto& city : CurrentMap->Cities) {
            Unit* unit = city->CityUnit[world.Half()];
            if (unit && !city->IsInUnownedRegion() && m_owners.Has(city->Owner) && isInside(*unit)) Add(*unit);
        }
    }

    // An actual region, or a city's unit, is compared by index. Other values stand for
    // territories: FirstPlayerTerritory + 3 takes the regions that player 3 owns, and what remains
    // is places outside any region and regions that belong to none of the owners.
    bool IsInRegion(const Unit& unit, int wanted) const {
        const int index = GetKnownRegionIndex(unit);
        if (unit.City || GetRegionByIndex(wanted)) return index == wanted;
        const Region* region = GetRegionByIndex(index);
        if (!region) return wanted == RemainingTerritory;
        return IsPlayerTerritory(wanted) ? region->Owner == wanted - FirstPlayerTerritory
                                         : !m_owners.Has(region->Owner);
    }

    void AddRegion(int region) {
        AddWhere([&](const Unit& unit) { return region == AnyRegion || IsInRegion(unit, region); });
    }

    // Measured from where the local player sees the unit, which may differ from its true position.
    void AddCircle(const PointPlusRadius& circle) {
        AddWhere([&](const Unit& unit) {
            return circle.point.DistanceTo(GetSeenPosition(unit, LocalPlayer)) < circle.radius;
        });
    }

    // Members may be empty or dead and are skipped then; a group that doesn't exist adds nothing.
    void AddSelectionGroup(int number) {
        if (const SelectionGroup* group = FindSelectionGroup(LocalPlayer, number))
            for (const SelectionGroupMember& member : group->members)
                if (member.unit && IsAlive(*member.unit)) Add(*member.unit);
    }

    TypePriorities m_priorities;
    // Must stay declared before m_owners, whose initializer reads it.
    bool m_own;
    PlayerSet m_owners;
    UnitWalk m_listed;
};

// `listed` is fixed before the loop, so the producers added here don't bring in their own
// producers. They get priority 0.
UnitTypeCountList WithProducers(UnitTypeCountList types) {
    const TypePriorities listed(types);
    auto isListed = [&](const UnitTypeCountNode& entry) { return listed.Of(*entry.type) != TypePriorities::NotListed; };
    for (UnitType* type : UnitTypes())
        if (!type->SpecialState && !isListed({type}) && std::ranges::any_of(type->ProducesUnits, isListed))
            types.push_back(MakeUnitTypeCount(type, 0));
    return types;
}

}  // namespace

// A stamp holds generation plus priority. At generation 100 an entry of priority 2 is stamped 102,
// and Of gives 2; a type last stamped 90 gives -10 and isn't listed. The destructor moves the
// generation on by PriorityCount so that these stamps are out of date for the next list, which
// requires priorities below PriorityCount.
TypePriorities::TypePriorities(const UnitTypeCountList& types) {
    m_stamps->generation++;
    for (const UnitTypeCountNode& entry : types)
        m_stamps->SetUnitTypeFamilyStamp(entry.type, m_stamps->generation + entry.count);
}

int TypePriorities::Of(UnitType& type) const {
    const int64_t priority = m_stamps->GetUnitTypeSlot(GetBaseStateType(type)) - m_stamps->generation;
    return priority < 0 ? NotListed : int(priority);
}

GatheredUnits Gather(const PlayerAIGroupCollection& collection, PlayerSet owners) {
    Gatherer gatherer(collection.AllowedTypes, owners);
    gatherer.AddAreas(collection.Areas);
    gatherer.AddNamed(collection.Units);
    return std::move(gatherer.units);
}

GatheredUnits GatherOwnWithTypes(const PlayerAIGroupCollection& collection, const UnitTypeCountList& types) {
    Gatherer gatherer(types, OwnUnits);
    gatherer.AddAreas(collection.Areas);
    return std::move(gatherer.units);
}

GatheredUnits GatherPickList(const UnitTypeCountList& types, const GatheredUnits& leaveOut, PlayerSet owners,
                             bool withProducers) {
    Gatherer gatherer(withProducers ? WithProducers(types) : types, owners);
    gatherer.LeaveOut(leaveOut);
    gatherer.AddAreas({});
    return std::move(gatherer.units);
}

// Units in both keep the entry of `list`. New ones are put in front one by one, so they end up in
// reverse order.
void MergeUnitLists(GatheredUnits& list, const GatheredUnits& other) {
    const UnitWalk listed;
    for (const GatheredUnit& entry : list) listed.Mark(*entry.unit);
    for (const GatheredUnit& entry : other)
        if (listed.Visit(*entry.unit)) list.insert(list.begin(), entry);
}

// For a city's unit the city tells the owner, not the unit.
bool IsOwnedByOneOf(const Unit& unit, PlayerSet players) {
    return players.Has(unit.City ? unit.City->Owner : unit.Owner);
}

bool IsSeenNow(const Unit& unit) { return unit.City || LocalPlayer < 0 || unit.Visibility[LocalPlayer].vis != 0; }

// Without a local player IsSeenNow is already true, so Visibility isn't read at a negative index.
bool IsPlaceKnown(const Unit& unit) { return IsSeenNow(unit) || unit.Visibility[LocalPlayer].ghost; }

// Compares addresses: this relies on GetSeenPosition returning a reference to the unit's own
// Position when that is what is seen. Otherwise the region is looked up at the seen place.
int GetKnownRegionIndex(const Unit& unit) {
    const GlobePoint& place = GetSeenPosition(unit, LocalPlayer);
    return &place == &unit.Position ? GetRegionIndex(unit) : GetRegionIndexAt(place.mapX, place.mapY);
}
