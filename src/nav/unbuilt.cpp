#include "core/unbuilt.h"

#include "nav/border_set.h"
#include "nav/route.h"
#include "world/region.h"

void BorderLine::RemoveCollinearPoints() { UNBUILT(); }
void MatchInternalBorderEdges(const std::vector<std::unique_ptr<Region>>&) { UNBUILT(); }

void Route::Draw(const MapStruct&, const RouteStyle&, const DrawOptions&) { UNBUILT(); }
void Route::DrawLegs(const MapStruct&, const RouteStyle&, const RouteStyle&, const DrawOptions&) const { UNBUILT(); }
