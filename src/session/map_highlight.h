#pragma once

#include <cstdint>

#include "core/color.h"
#include "core/geometry/globe.h"
#include "state/map/map_highlight.h"

class FileStruct;
class Parser;
struct Unit;

MapHighlight NewPlaceHighlight(const GlobePoint& position, float radius, int64_t endTime);
MapHighlight NewUnitHighlight(Unit& unit, bool atLastSeen, float radius, int64_t endTime);

// Behind the word "hl", with the time that is left. One whose unit doesn't exist has the id 0.
MapHighlight ReadHighlight(Parser& reader);
void WriteHighlight(const MapHighlight& highlight, FileStruct& file);
