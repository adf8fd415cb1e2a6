#pragma once

struct MapStruct;

// Which parts of the map can be seen in the view as it is now.
class VisibleArea {
  public:
    explicit VisibleArea(const MapStruct& map);
    // Of an area in map coordinates; when in doubt, yes. The shift, in pixels, chooses a copy of the flat map.
    bool Shows(float minX, float maxX, float minY, float maxY, float shift = 0) const;

  private:
    const MapStruct& map;
    float left, right, top, bottom;
};
