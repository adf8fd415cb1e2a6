/*
 * Draws discs, rings, sectors, bands and glows as rings of colour around a middle. Nearly all the
 * work is in AddRings: a shape names its stops, each a distance from the curve and a colour, and
 * the mesh blends between neighbouring stops. Soft edges are simply stops that end in
 * PaletteClear. Shapes that do not close also need their straight ends treated, which sectors do
 * with AddSoftSide and bands with thick lines.
 */
#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <numbers>

#include "graph/batch_mesh.h"

int CountArcSegments(float radius, float sweep) {
    constexpr float Deviation = 0.1f;  // pixels between the arc and its chords
    // A chord over an angle s strays from its arc by radius * (1 - cos(s / 2)); solved for s this
    // gives the step. The lower limit of 0.5 keeps the argument of acos in its range. A full turn
    // at radius 50 has steps of about 0.127 and so 50 segments.
    float step = 2 * std::acos(1 - Deviation / std::max(radius, 0.5f));
    return std::clamp(int(std::ceil(std::abs(sweep) / step)), 2, 256);
}

namespace {
constexpr float FullTurn = 2 * std::numbers::pi_v<float>;

// A colour at a distance from an ellipse, measured outwards along its radii; Centre lies in the middle.
struct Stop {
    // Added to both radii, negative towards the middle.
    float distance;
    Color color;
};
// So far inwards that AddRings cuts the radius to zero, whatever the size of the shape.
constexpr float Centre = -1e9f;

// Rings of colour around the middle, blending from stop to stop.
void AddRings(float x, float y, float z, float radiusX, float radiusY, float start, float sweep,
              std::initializer_list<Stop> stops) {
    if (radiusX <= 0 || radiusY <= 0 || sweep == 0) return;
    int segments = CountArcSegments(std::max(radiusX, radiusY), sweep), rings = int(stops.size());
    // One more column than segments, as the quads do not wrap around: on a full turn the last
    // column lies on the first. With 50 segments and 3 stops that is 153 vertices and 600 indices.
    BatchMesh mesh((segments + 1) * rings, segments * (rings - 1) * 6);
    int first = 0;
    for (int i = 0; i <= segments; i++) {
        float angle = start + sweep * float(i) / float(segments), cosine = std::cos(angle), sine = std::sin(angle);
        bool begin = i == 0;
        // Stops must be listed from the inside outwards. The vertices of one angle lie together,
        // which the index arithmetic below relies on.
        for (const Stop& stop : stops) {
            // Without the lower limit a stop further in than the radius would come out on the
            // opposite side of the middle.
            int index = mesh.Add(x + std::max(0.f, radiusX + stop.distance) * cosine,
                                 y + std::max(0.f, radiusY + stop.distance) * sine, z, stop.color);
            if (begin) first = index;
            begin = false;
        }
    }
    for (int i = 0; i < segments; i++) {
        for (int ring = 0; ring + 1 < rings; ring++) {
            // a and a + 1 are neighbouring stops at one angle, b and b + 1 the same stops at the
            // next.
            int a = first + i * rings + ring, b = a + rings;
            mesh.Quad(a, a + 1, b + 1, b);
        }
    }
}

// Softens the straight side of a sector: fades from the line between the points towards the normal.
void AddSoftSide(float x0, float y0, float x1, float y1, float normalX, float normalY, float z, const Color& color) {
    constexpr float Width = 2 * EdgeSoftness;
    BatchMesh mesh(4, 6);
    int a = mesh.Add(x0, y0, z, color), b = mesh.Add(x1, y1, z, color);
    int c = mesh.Add(x1 + normalX * Width, y1 + normalY * Width, z, PaletteClear);
    int d = mesh.Add(x0 + normalX * Width, y0 + normalY * Width, z, PaletteClear);
    mesh.Quad(a, b, c, d);
}
}  // namespace

void BatchSoftDisc(float x, float y, float z, float radius, const Color& color, float edgeWidth) {
    // The radius is where the colour has gone: a disc of 20 with an edge of 5 is full up to 15.
    AddRings(x, y, z, radius, radius, 0, FullTurn, {{Centre, color}, {-edgeWidth, color}, {0, PaletteClear}});
}

void BatchSoftRing(float x, float y, float z, float radius, const Color& color, float halfWidth) {
    BatchSoftEllipseRing(x, y, z, radius, radius, color, halfWidth);
}

void BatchSoftEllipseRing(float x, float y, float z, float radiusX, float radiusY, const Color& color, float width) {
    AddRings(x, y, z, radiusX, radiusY, 0, FullTurn, {{-width, PaletteClear}, {0, color}, {width, PaletteClear}});
}

void BatchEllipseRing(float x, float y, float z, float radiusX, float radiusY, const Color& color, float width) {
    float half = width / 2;
    // A width of 4 gives stops at -2.5, -1.5, 1.5 and 2.5. Below a width of 1 the two inner stops
    // would change places, so they are held at 0, the line itself.
    AddRings(x, y, z, radiusX, radiusY, 0, FullTurn,
             {{-half - EdgeSoftness, PaletteClear},
              {std::min(0.f, EdgeSoftness - half), color},
              {std::max(0.f, half - EdgeSoftness), color},
              {half + EdgeSoftness, PaletteClear}});
}

void BatchEllipseSector(float x, float y, float z, float radiusX, float radiusY, float startAngle, float sweep,
                        const Color& color, float innerSoftness, float outerSoftness) {
    AddRings(x, y, z, radiusX, radiusY, startAngle, sweep,
             {{Centre, color},
              {-std::max(innerSoftness, EdgeSoftness), color},
              {std::max(outerSoftness, EdgeSoftness), PaletteClear}});
    // A full turn has no straight sides to soften.
    if (std::abs(sweep) >= FullTurn) return;
    float turn = sweep < 0 ? -1.f : 1.f;
    for (int end = 0; end < 2; end++) {
        float angle = startAngle + (end ? sweep : 0), cosine = std::cos(angle), sine = std::sin(angle);
        // (-sine, cosine) points towards growing angles. At the start of a positive sweep that is
        // into the sector, so the sign turns it round; a negative sweep swaps the two ends.
        float outwards = end ? turn : -turn;
        // The sides stop where the fade of the curved edge begins, the same distance that the
        // second stop above uses.
        float reach = std::max(innerSoftness, EdgeSoftness);
        AddSoftSide(x, y, x + (radiusX - reach) * cosine, y + (radiusY - reach) * sine, -sine * outwards,
                    cosine * outwards, z, color);
    }
}

void BatchArcBand(float x, float y, float innerRadius, float outerRadius, float startAngle, float sweep,
                  const Color& fill, const Color& edge, float edgeWidth, bool filled) {
    // The fill is measured from the middle line of the band: radii of 40 and 60 give a middle of
    // 50 and a half of 10, with stops at -10.5, -9.5, 9.5 and 10.5.
    float middle = (innerRadius + outerRadius) / 2, half = (outerRadius - innerRadius) / 2;
    if (filled)
        AddRings(x, y, 0, middle, middle, startAngle, sweep,
                 {{-half - EdgeSoftness, PaletteClear},
                  {-half + EdgeSoftness, fill},
                  {half - EdgeSoftness, fill},
                  {half + EdgeSoftness, PaletteClear}});
    for (float radius : {innerRadius, outerRadius})
        AddRings(x, y, 0, radius, radius, startAngle, sweep,
                 {{-edgeWidth, PaletteClear}, {0, edge}, {edgeWidth, PaletteClear}});
    // AddRings leaves the two ends open, so lines from the inner to the outer radius close the
    // border.
    for (float angle : {startAngle, startAngle + sweep}) {
        float cosine = std::cos(angle), sine = std::sin(angle);
        BatchThickLine(x + innerRadius * cosine, y + innerRadius * sine, x + outerRadius * cosine,
                       y + outerRadius * sine, edge, edgeWidth);
    }
}

void BatchGlow(float x, float y, float halfWidth, float halfHeight, const Color& color, float z) {
    // Falls off like light: quickly at first, then slowly.
    float reach = std::min(halfWidth, halfHeight);
    // The stops count inwards from the border by shares of the shorter half. A glow of 100 by 20
    // has them 15, 10 and 5 inside, so along its long axis the quick fall happens close to the
    // end.
    AddRings(x, y, z, halfWidth, halfHeight, 0, FullTurn,
             {{Centre, color},
              {-reach * 0.75f, ScaledColor(color, 0.62f)},
              {-reach * 0.5f, ScaledColor(color, 0.3f)},
              {-reach * 0.25f, ScaledColor(color, 0.09f)},
              {0, PaletteClear}});
}
