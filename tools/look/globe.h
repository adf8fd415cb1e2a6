#pragma once

#include <array>
#include <functional>
#include <string>
#include <vector>

#include "canvas.h"

// The Earth at night from a low orbit: a cold rim, warm cities, and lines of light above it.

struct V3 {
    double x, y, z;
    V3 operator+(V3 o) const { return {x + o.x, y + o.y, z + o.z}; }
    V3 operator-(V3 o) const { return {x - o.x, y - o.y, z - o.z}; }
    V3 operator*(double f) const { return {x * f, y * f, z * f}; }
};
V3 Place(double latitude, double longitude);

// Where a place of the globe lies on maps of the whole Earth, from 0 to 1; their left edge is at 180 degrees west.
struct OnMap {
    double x, y;
    explicit OnMap(V3 place);
};
struct EarthMap {
    int width = 0, height = 0, channels = 0;
    std::vector<unsigned char> bytes;

    std::array<double, 3> At(OnMap place) const;  // by channel, smooth, 0 to 1
    int Cell(OnMap place) const;                  // the byte as it is
};
struct Earth {
    EarthMap regions, land, lights;  // numbers of regions, 255 for none
    explicit Earth(const std::string& root);
};

struct Arc {
    double fromLatitude, fromLongitude, toLatitude, toLongitude;
    double height, flown;  // in radii; the part of the way behind it
};
struct View {
    double latitude, longitude, altitude, lookLatitude, lookLongitude, angle, roll;
    std::vector<Arc> arcs;
};
class Camera {
  public:
    V3 eye, forward, right, up;
    double lens, middle, half;

    Camera(const View& view, double middle, double height);
    V3 Ray(double x, double y) const;
    bool Project(V3 p, Point& out) const;  // false where the globe hides it
};

// Space, air and ground. The tint lies over the ground.
void DrawEarth(Canvas& canvas, const Camera& camera, const Earth& earth,
               const std::function<Ink(OnMap)>& tint = nullptr);
void DrawStars(Canvas& canvas, const Camera& camera, uint32_t seed);
void DrawArc(Canvas& canvas, const Camera& camera, const Arc& arc);
// A circle on the ground, its radius in degrees.
Outline GroundCircle(const Camera& camera, double latitude, double longitude, double radius);
