/*
 * Sets up a region with an empty border set, tells whether a unit stands in one of its connection
 * areas, and finds the box around its borders.
 */
#include "state/map/region.h"

#include <algorithm>

#include "core/failure.h"
#include "core/text/language.h"
#include "nav/border_set.h"
#include "rules/units/ground.h"
#include "rules/units/unit_type.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"

void Region::Init(int index, const char* name) {
    *this = Region();
    Index = index;
    Name = name;
    DisplayName = TranslateKeyedText(name);
    Borders = std::make_shared<BorderSet>();
    LoadImages();
}

// The binary search needs both area lists in ascending order.
bool Region::HasConnectionAreaOf(const Unit& unit) const {
    int unitClass = unit.Type ? unit.Type->UnitClass : NoClass;
    const std::vector<int32_t>& areas = IsShipClass(unitClass) ? CoastalWaterAreas : LandAreas;
    return std::ranges::binary_search(areas, GetConnectionAreaId(const_cast<Unit&>(unit)));
}

void Region::GetBounds(float& minX, float& minY, float& maxX, float& maxY) const {
    minX = minY = 0;
    maxX = maxY = 1;
    if (!Borders) return;
    // The box starts inside out, so that the first line replaces all four sides. A border set
    // without lines returns it that way.
    minX = 2;
    minY = 1;
    maxX = -1;
    maxY = 0;
    for (const BorderLine& line : Borders->Lines) {
        minX = std::min(minX, line.MinX);
        minY = std::min(minY, line.MinY);
        maxX = std::max(maxX, line.MaxX);
        maxY = std::max(maxY, line.MaxY);
    }
}
