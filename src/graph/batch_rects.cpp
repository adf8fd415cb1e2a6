/*
 * Builds rectangles of several kinds as triangles in the batch: plain, outlined, shaded, rounded,
 * textured and glowing. Sharp ones go through AddRect, which takes one colour per corner and lets
 * the card blend between them. Rounded ones first get a RoundedOutline, which is either handed to
 * BatchConvexShape or, in BatchGradientPanel, joined to the centres of its corners by a mesh of
 * its own. The limits given to a BatchMesh must cover all that is added to it, so they change
 * together with the loops that fill it.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include <allegro5/allegro.h>

#include "graph/batch_mesh.h"
#include "graph/bitmap.h"

namespace {
void AddRect(float x0, float y0, float x1, float y1, float z, const Color& topLeft, const Color& topRight,
             const Color& bottomRight, const Color& bottomLeft) {
    // Two triangles share the diagonal from the upper left to the lower right, so four different
    // colours blend along that line.
    BatchMesh mesh(4, 6);
    int a = mesh.Add(x0, y0, z, topLeft), b = mesh.Add(x1, y0, z, topRight);
    int c = mesh.Add(x1, y1, z, bottomRight), d = mesh.Add(x0, y1, z, bottomLeft);
    mesh.Quad(a, b, c, d);
}

// Sizes the array of points: 4 corners of 16 steps need 4 * 17 = 68 points. The constructor holds
// its steps to this limit.
constexpr int MaxCornerSteps = 16;

// The outline of a rounded rectangle, clockwise from the upper left, with the centre of each corner's curve.
struct RoundedOutline {
    ShapePoint points[4 * (MaxCornerSteps + 1)];
    ShapePoint centres[4];
    int steps;  // of each corner

    // The right and lower sides must not lie before the left and upper ones, or the upper limit of
    // the clamps falls below zero. Each radius is held to half its side: a 100 by 20 rectangle
    // with radii of 30 keeps 30 across and gets 10 down.
    RoundedOutline(float x0, float y0, float x1, float y1, float radiusX, float radiusY) {
        radiusX = std::clamp(radiusX, 0.f, (x1 - x0) / 2);
        radiusY = std::clamp(radiusY, 0.f, (y1 - y0) / 2);
        constexpr float Quarter = std::numbers::pi_v<float> / 2;
        // The larger radius decides, so the flatter direction is fine enough too. A radius of 10
        // gives 6 steps and 28 points in all. CountArcSegments gives at least 2, so the division
        // by steps below holds.
        steps = std::min(MaxCornerSteps, CountArcSegments(std::max(radiusX, radiusY), Quarter));
        const ShapePoint corners[4] = {{x0 + radiusX, y0 + radiusY},
                                       {x1 - radiusX, y0 + radiusY},
                                       {x1 - radiusX, y1 - radiusY},
                                       {x0 + radiusX, y1 - radiusY}};
        int count = 0;
        for (int corner = 0; corner < 4; corner++) {
            centres[corner] = corners[corner];
            for (int i = 0; i <= steps; i++) {
                // Corner 0 starts at half a turn, which points left, and ends at three quarters,
                // which points up because y grows downwards. Each further corner starts where the
                // one before ended.
                float angle = Quarter * (float(corner) + 2 + float(i) / float(steps));
                points[count++] = {corners[corner].x + radiusX * std::cos(angle),
                                   corners[corner].y + radiusY * std::sin(angle)};
            }
        }
    }
    int Count() const { return 4 * (steps + 1); }
    // Points lie corner by corner, both ends included: with 6 steps, points 0 to 6 belong to
    // corner 0 and 7 to 13 to corner 1.
    int CornerOf(int point) const { return point / (steps + 1); }
};
}  // namespace

void BatchFilledRect(float x0, float y0, float x1, float y1, const Color& color, float z) {
    AddRect(x0, y0, x1, y1, z, color, color, color, color);
}

void BatchRectOutline(float x0, float y0, float x1, float y1, const Color& color, float thickness, float z) {
    // The strips meet but never overlap, so a translucent colour is not laid on twice. A 10 by 4
    // rectangle with thickness 3 gets strips of 2, and the side strips shrink to no height.
    float t = std::min({thickness, (x1 - x0) / 2, (y1 - y0) / 2});
    BatchFilledRect(x0, y0, x1, y0 + t, color, z);
    BatchFilledRect(x0, y1 - t, x1, y1, color, z);
    BatchFilledRect(x0, y0 + t, x0 + t, y1 - t, color, z);
    BatchFilledRect(x1 - t, y0 + t, x1, y1 - t, color, z);
}

void BatchShadedRect(float x0, float y0, float x1, float y1, const Color& top, const Color& bottom) {
    AddRect(x0, y0, x1, y1, 0, top, top, bottom, bottom);
}

void BatchGradientRectHorizontal(float x0, float y0, float x1, float y1, const Color& left, const Color& right,
                                 float z) {
    AddRect(x0, y0, x1, y1, z, left, right, right, left);
}

void BatchGradientRectVertical(float x0, float y0, float x1, float y1, const Color& top, const Color& bottom, float z) {
    AddRect(x0, y0, x1, y1, z, top, top, bottom, bottom);
}

void BatchRoundedRect(float x0, float y0, float x1, float y1, float radius, const Color& color) {
    BatchRoundedRect(x0, y0, x1, y1, radius, radius, color);
}

void BatchRoundedRect(float x0, float y0, float x1, float y1, float radiusX, float radiusY, const Color& color,
                      float z) {
    // Empty or reversed rectangles must leave here, before RoundedOutline clamps its radii to half
    // the sides.
    if (x1 <= x0 || y1 <= y0) return;
    RoundedOutline outline(x0, y0, x1, y1, radiusX, radiusY);
    BatchConvexShape({outline.points, size_t(outline.Count())}, color, color, z);
}

void BatchGradientPanel(float x0, float y0, float x1, float y1, float cornerX, float cornerY, const Color& centre,
                        const Color& edge, ALLEGRO_BITMAP* texture) {
    if (x1 <= x0 || y1 <= y0) return;
    RoundedOutline outline(x0, y0, x1, y1, cornerX, cornerY);
    int count = outline.Count();
    // Texture pixels for each unit of the panel, so the whole texture is stretched over it once:
    // 200 pixels on a width of 100 give 2.
    float uStep = texture ? float(al_get_bitmap_width(texture)) / (x1 - x0) : 0;
    float vStep = texture ? float(al_get_bitmap_height(texture)) / (y1 - y0) : 0;
    // Four inner vertices and two for each outline point; six indices for the inner quad, and for
    // each point at most two triangles and one quad, which is 12.
    BatchMesh mesh(4 + 2 * count, 6 + count * 12, texture);
    auto add = [&](float x, float y, const Color& color) {
        if (!texture) return mesh.Add(x, y, 0, color);
        // The soft rim reaches half a pixel past the panel; the clamp keeps its texture
        // coordinates on the border of the picture.
        return mesh.Add(x, y, 0, color, std::clamp((x - x0) * uStep, 0.f, (x1 - x0) * uStep),
                        std::clamp((y - y0) * vStep, 0.f, (y1 - y0) * vStep));
    };
    int inner[4];
    for (int i = 0; i < 4; i++) inner[i] = add(outline.centres[i].x, outline.centres[i].y, centre);
    mesh.Quad(inner[0], inner[1], inner[2], inner[3]);
    int first = 0;
    for (int i = 0; i < count; i++) {
        ShapePoint point = outline.points[i], middle = outline.centres[outline.CornerOf(i)];
        // With radii of zero the point lies on its centre. The lower limit avoids a division by
        // zero, and the offsets become zero.
        float dx = point.x - middle.x, dy = point.y - middle.y, length = std::max(std::hypot(dx, dy), 0.001f);
        float softX = dx / length * EdgeSoftness, softY = dy / length * EdgeSoftness;
        int rim = add(point.x - softX, point.y - softY, edge);
        // Follows its rim vertex directly, so point i has its rim at first + 2 * i and the clear
        // vertex one after it.
        add(point.x + softX, point.y + softY, PaletteClear);
        if (i == 0) first = rim;
    }
    for (int i = 0; i < count; i++) {
        int next = (i + 1) % count, a = first + 2 * i, b = first + 2 * next;
        int from = inner[outline.CornerOf(i)], to = inner[outline.CornerOf(next)];
        mesh.Triangle(from, a, b);
        // Between the last point of one corner and the first of the next the inner vertex changes,
        // and this second triangle completes the strip along the straight side.
        if (from != to) mesh.Triangle(from, b, to);
        mesh.Quad(a, a + 1, b + 1, b);
    }
}

// The colour is full on the rectangle's border and fades to nothing `width` outside it; the inside
// stays empty. Each corner moves out diagonally, so neighbouring sides share their slanted ends
// and leave no gap.
void BatchGlowFrame(float x0, float y0, float x1, float y1, float width, const Color& color, float z) {
    BatchMesh mesh(8, 24);
    const ShapePoint corners[4] = {{x0, y0}, {x1, y0}, {x1, y1}, {x0, y1}};
    const ShapePoint outside[4] = {{-width, -width}, {width, -width}, {width, width}, {-width, width}};
    int first = 0;
    for (int i = 0; i < 4; i++) {
        int inner = mesh.Add(corners[i].x, corners[i].y, z, color);
        mesh.Add(corners[i].x + outside[i].x, corners[i].y + outside[i].y, z, PaletteClear);
        if (i == 0) first = inner;
    }
    for (int i = 0; i < 4; i++) {
        int a = first + 2 * i, b = first + 2 * ((i + 1) % 4);
        mesh.Quad(a, a + 1, b + 1, b);
    }
}
