/*
 * Reads and writes a circle as map coordinates and a radius in radians, and words it for the
 * player in whole minutes and kilometres.
 */
#include "ai/groups/area.h"

#include <cmath>

#include "core/files/file.h"
#include "core/text/language.h"
#include "core/text/parser.h"
#include "core/text/text_format.h"

void PointPlusRadius::Read(Parser& reader) {
    // Separate declarators make sure that x is read before y; as arguments of one call their order
    // would be open.
    const float x = reader.ReadFloat(), y = reader.ReadFloat();
    point.SetFromMapCoords(x, y);
    radius = reader.ReadFloat();
}

void PointPlusRadius::Write(FileStruct& file) const {
    // Puts out the leading word that Read expects to be consumed already.
    file.Printf("PointPlusRadius %f %f %f\n", point.mapX, point.mapY, radius);
}

std::string PointPlusRadius::Format() const {
    constexpr int AreaText = 3305;
    DegreesMinutes latitude, longitude;
    MapCoordsToDegreesMinutes(point.mapX, point.mapY, latitude, longitude);
    latitude.RoundToMinute();
    longitude.RoundToMinute();
    return FormatText(GetUIString(AreaText), static_cast<unsigned>(std::lround(radius * KmPerRadian)), latitude.degrees,
                      latitude.minutes, GetUIString(latitude.hemisphereText), longitude.degrees, longitude.minutes,
                      GetUIString(longitude.hemisphereText));
}
