#pragma once

struct MapStruct;

void DrawHighlights(MapStruct& map);  // and drops those whose time or unit is gone
