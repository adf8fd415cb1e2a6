#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/color.h"

struct Pixels;

struct SvgPoint {
    float x, y;
};

// Points of cubic curves: the start, then two control points and an end for each curve.
struct SvgPath {
    std::vector<SvgPoint> points;
    bool closed = false;
    float minX = 0, minY = 0, maxX = 0, maxY = 0;
};

struct SvgShape {
    std::string id;
    std::vector<SvgPath> paths;
    Color fill{0, 0, 0, 1};  // opacity 0 for none
    Color stroke{0, 0, 0, 0};
    float strokeWidth = 1;
    bool evenOdd = false;
};

// The outlines of a picture, in pixels of its own size.
struct SvgImage {
    float width = 0;
    float height = 0;
    std::vector<SvgShape> shapes;
};

// Reads path, rect, polygon, polyline, line, circle and ellipse with their groups and transforms. Nothing when the text
// is no SVG; parts it doesn't know are passed over.
std::optional<SvgImage> ParseSvg(const char* text, size_t size);
std::optional<SvgImage> ParseSvgFile(const std::string& name);

// The curves as lines that stray from them by less than the tolerance.
std::vector<SvgPoint> FlattenSvgPath(const SvgPath& path, float tolerance = 0.25f);
// Draws the fills and strokes of the outlines into a picture of this size; nothing when that would take too long.
std::optional<Pixels> RasterizeSvg(const SvgImage& image, int width, int height);
