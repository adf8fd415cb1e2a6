#pragma once

#include <string>

#include "core/geometry/globe.h"

class FileStruct;
class Parser;

// A circle on the globe that plans name as the place of a group.
struct PointPlusRadius {
    GlobePoint point;
    float radius = 0;  // radians

    bool operator==(const PointPlusRadius& other) const {
        return point.vector == other.point.vector && radius == other.radius;
    }
    void Read(Parser& reader);  // behind the word PointPlusRadius
    void Write(FileStruct& file) const;
    std::string Format() const;  // for the player
};
