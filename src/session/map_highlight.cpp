/*
 * Makes the marks that are shown on the map, and writes and reads them as lines of text. A mark on
 * a unit carries the unit's UID as its id, while marks on places count down from -1. End times are
 * in UI ticks, which differ between sessions, so a line holds the time that is left.
 */
#include "session/map_highlight.h"

#include "core/files/file.h"
#include "core/text/parser.h"
#include "core/ui_clock.h"
#include "graph/color.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "units/unit_queries.h"

namespace {

int32_t NextPlaceId = -1;

int ToByte(float part) { return static_cast<int>(std::lround(part * 255)); }

}  // namespace

MapHighlight NewPlaceHighlight(const GlobePoint& position, float radius, int64_t endTime) {
    return {NextPlaceId--, nullptr, false, position, radius, endTime, PaletteWarning};
}

MapHighlight NewUnitHighlight(Unit& unit, bool atLastSeen, float radius, int64_t endTime) {
    return {static_cast<int32_t>(unit.UID), &unit, atLastSeen, {}, radius, endTime, PaletteWarning};
}

MapHighlight ReadHighlight(Parser& reader) {
    MapHighlight highlight;
    if (reader.MatchKeyword("unit")) {
        highlight.unit = FindUnitByUID(static_cast<uint32_t>(reader.ReadInt()));
        highlight.id = static_cast<int32_t>(GetUnitUIDOrZero(highlight.unit));
        highlight.atLastSeen = reader.ReadBoolValue();
    } else {
        // Forces the id below 0, where places belong, and far enough from the lowest integer to go
        // on counting down.
        highlight.id = static_cast<int32_t>(std::clamp<int64_t>(reader.ReadInt(), INT32_MIN / 2, -1));
        // After reading -7 the next new place gets -8 or lower, so ids aren't given twice.
        NextPlaceId = std::min(NextPlaceId, highlight.id - 1);
        reader.ReadGlobePosition(highlight.position);
    }
    reader.ExpectKeyword("rad");
    highlight.radius = reader.ReadFloat();
    reader.ExpectKeyword("tick");
    // A mark that ends at 1300, written at UI tick 1000, stores 300. Read at tick 50, it ends at
    // 350.
    highlight.endTime = UITick + reader.ReadInt();
    reader.ReadColor(highlight.color);
    return highlight;
}

void WriteHighlight(const MapHighlight& highlight, FileStruct& file) {
    const GlobePoint& place = highlight.position;
    if (highlight.unit)
        file.Printf("hl unit %d %s ", highlight.id, highlight.atLastSeen ? "true" : "false");
    else
        file.Printf("hl %d %f %f %f ", highlight.id, place.mapX, place.mapY, place.height);
    file.Printf(" rad %f tick %lld RGB %d %d %d\n", highlight.radius,
                static_cast<long long>(highlight.endTime - UITick), ToByte(highlight.color.r),
                ToByte(highlight.color.g), ToByte(highlight.color.b));
}
