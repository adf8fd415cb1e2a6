#include "core/unbuilt.h"

#include "nav/border_set.h"
#include "world/region.h"

void BorderLine::RemoveCollinearPoints() { UNBUILT(); }
void MatchInternalBorderEdges(const std::vector<std::unique_ptr<Region>>&) { UNBUILT(); }
