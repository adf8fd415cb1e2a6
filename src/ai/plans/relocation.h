#pragma once

#include <optional>
#include <vector>

#include "ai/plans/update.h"

// Where a plan goes instead of its places.
void SetSpecificDestination(AIPlan& plan, const GlobePoint& point);
void SetRetreatDestination(AIPlan& plan, const GlobePoint& point, int region);

// Ground forces go to a friendly neighbour, or else to the nearest city of the regions.
void RetreatOrRelocate(AIPlan& plan, const std::vector<Region*>& regions);
void RetreatOrRelocateByFlags(AIPlan& plan, const RegionFlags& regions);
// Without regions: to a city of its own region. True when the plan is retreating afterwards.
bool RelocateToRegions(AIPlan& plan, const std::vector<Region*>& regions);
// Ground forces on their way into the plan's region stop where they cross its border from one of the marked regions.
void AimAtRegionEntry(AIPlan& plan, const RegionFlags& from, bool cancelFirst, bool stayOutside);

// A place for a new unit, next to the producer that is nearest to the plan's deployment.
std::optional<GlobePoint> FindProducerPosition(const AIPlan& plan, const UnitType& type);
std::optional<GlobePoint> PlaceAtProducer(const Unit& producer, const UnitType& type);
