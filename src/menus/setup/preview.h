#pragma once

#include "menus/screen_parts.h"
#include "render/map_preview.h"
#include "state/map/region.h"

// The preview of the loaded map that fills a rectangle with the part of the world on which the map is played.
MapPreview FitPreviewToMap(const MapStruct& map, const Box& place);
Region* FindRegionUnderMouse(const RegionList& regions, const MapPreview& preview);
