#pragma once

#include "menus/screen_parts.h"
#include "render/map_preview.h"
#include "session/statistics.h"
#include "world/region.h"

// The preview of the loaded map that fills a rectangle with the part of the world on which the map is played.
MapPreview FitPreviewToMap(const MapStruct& map, const Box& place);

// Of an owner in the sums; more than 1 for who has more than a nation's usual land.
float GetEconomyShare(const MapStatistics& sums, int owner);
