#pragma once

#include "core/geometry/vector_math.h"
#include "render/unit_view.h"
#include "state/map/city.h"

// Cities stand on the map as units do. Each frame gives them their places and sizes, the number that a strike by the
// selected unit would cost them, and their models close to the ground.
void PlaceCities(MapStruct& map, int fontSize);

inline UnitDrawState& MarkerOf(const City& city) { return city.CityUnit.reference->DrawState; }
inline Vec2 CentreOf(const City& city) { return BoxOf(*city.CityUnit.reference).Centre(); }
constexpr float MarkerWidths = 1.75f;             // of a marker, in units of its city's size
float GetCityMarkerGrowth(const MapStruct& map);  // with the zoom
