#pragma once

#include <cstdint>

#include "core/color.h"
#include "core/geometry/globe.h"

class FileStruct;
class Parser;
struct Unit;

// A pulsing ring that the tutorial draws around a unit or a place.
struct MapHighlight {
    int32_t id = 0;        // the unit's UID; below 0 for places
    Unit* unit = nullptr;  // null for a place
    bool atLastSeen = false;
    GlobePoint position;
    float radius = 0;     // km
    int64_t endTime = 0;  // UI tick
    Color color;
};

MapHighlight NewPlaceHighlight(const GlobePoint& position, float radius, int64_t endTime);
MapHighlight NewUnitHighlight(Unit& unit, bool atLastSeen, float radius, int64_t endTime);
void ForgetUnitInHighlights(const Unit& unit);

// Behind the word "hl". One whose unit doesn't exist has the id 0.
MapHighlight ReadHighlight(Parser& reader);
void WriteHighlight(const MapHighlight& highlight, FileStruct& file);
