/*
 * Builds convex outlines, triangles, lines, arrows and darts in the batch, most with soft edges
 * made of vertices that fade to PaletteClear. BatchConvexShape is the general way and also serves
 * the rounded rectangles; lines have a strip of their own, and the arrows combine both. The meshes
 * rely on the order in which their vertices are added, as later indices are computed from the
 * first one. Directions are expected to have length 1, since they are multiplied by lengths as
 * they are.
 */
#include <algorithm>
#include <cmath>

#include "graph/batch_mesh.h"

void BatchConvexShape(std::span<const ShapePoint> outline, const Color& color, const Color& rim, float z, float inner,
                      float outer) {
    int count = int(outline.size());
    // Fewer than three points enclose nothing, and the count of indices below would shrink under
    // what the rim needs.
    if (count < 3) return;
    // Twice the signed area; its sign tells which way the outline runs. With y downwards it is
    // positive for clockwise, so callers may give the points in either direction and the normals
    // still face outwards.
    float area = 0;
    for (int i = 0; i < count; i++) {
        const ShapePoint &a = outline[size_t(i)], &b = outline[size_t((i + 1) % count)];
        area += a.x * b.y - b.x * a.y;
    }
    float side = area < 0 ? -1.f : 1.f;

    // Outward normals of the edges; doubled points give none, so the last one stays.
    auto normalAfter = [&](int i) {
        for (int step = 0; step < count; step++) {
            const ShapePoint &a = outline[size_t((i + step) % count)], &b = outline[size_t((i + step + 1) % count)];
            float dx = b.x - a.x, dy = b.y - a.y, length = std::hypot(dx, dy);
            // Turns the edge by a quarter. On a clockwise outline an upper edge running right, (1,
            // 0), gives (0, -1), which is up and out.
            if (length > 1e-4f) return ShapePoint{dy / length * side, -dx / length * side};
        }
        // Reached when all points coincide; the rim then has no width.
        return ShapePoint{0, 0};
    };
    auto normalBefore = [&](int i) {
        // Step 1 is the edge that ends in point i; further steps go back past doubled points, as
        // normalAfter goes forward.
        for (int step = 1; step <= count; step++) {
            const ShapePoint &a = outline[size_t((i - step + count) % count)],
                             &b = outline[size_t((i - step + 1 + count) % count)];
            float dx = b.x - a.x, dy = b.y - a.y, length = std::hypot(dx, dy);
            if (length > 1e-4f) return ShapePoint{dy / length * side, -dx / length * side};
        }
        return ShapePoint{0, 0};
    };

    // Three vertices a point, a fan of count - 2 triangles and one quad an edge: four points take
    // 12 vertices and 30 indices.
    BatchMesh mesh(count * 3, (count - 2) * 3 + count * 6);
    int first = 0;
    for (int i = 0; i < count; i++) {
        ShapePoint before = normalBefore(i), after = normalAfter(i);
        // Sharp corners would reach far out: cut them at three times the distance.
        float share = 1 / std::max(1 + before.x * after.x + before.y * after.y, 0.23f);
        // The sum of both normals divided by 1 plus their dot product moves both edges by exactly
        // one unit. At a right angle the dot product is 0 and the corner moves by (1, 1), about
        // 1.41 long.
        float nx = (before.x + after.x) * share, ny = (before.y + after.y) * share;
        const ShapePoint& point = outline[size_t(i)];
        int index = mesh.Add(point.x - nx * inner, point.y - ny * inner, z, color);
        // Same place as the vertex before, but in the rim's colour, so body and rim meet sharply
        // instead of blending across the whole shape.
        mesh.Add(point.x - nx * inner, point.y - ny * inner, z, rim);
        mesh.Add(point.x + nx * outer, point.y + ny * outer, z, PaletteClear);
        if (i == 0) first = index;
    }
    // A fan from the first point covers the body, which works only because the outline is convex.
    for (int i = 1; i + 1 < count; i++) mesh.Triangle(first, first + 3 * i, first + 3 * (i + 1));
    for (int i = 0; i < count; i++) {
        // The added 1 skips the body vertex: a is the rim's vertex and a + 1 the clear one
        // outside.
        int a = first + 3 * i + 1, b = first + 3 * ((i + 1) % count) + 1;
        mesh.Quad(a, a + 1, b + 1, b);
    }
}

void BatchTriangle(float x0, float y0, float x1, float y1, float x2, float y2, const Color& color, float z) {
    const ShapePoint outline[3] = {{x0, y0}, {x1, y1}, {x2, y2}};
    BatchConvexShape(outline, color, color, z);
}

void BatchFadingTriangle(float x0, float y0, float x1, float y1, float x2, float y2, float z, const Color& color) {
    // Full colour at the first point, nothing along the opposite side. The two sides that meet in
    // the first point get no softening.
    BatchMesh mesh(3, 3);
    int a = mesh.Add(x0, y0, z, color), b = mesh.Add(x1, y1, z, PaletteClear), c = mesh.Add(x2, y2, z, PaletteClear);
    mesh.Triangle(a, b, c);
}

void BatchThickLine(float x0, float y0, float x1, float y1, const Color& color, float width, float z) {
    BatchThickLineGradient(x0, y0, x1, y1, color, color, width, z);
}

void BatchThickLineGradient(float x0, float y0, float x1, float y1, const Color& start, const Color& end, float width,
                            float z) {
    float dx = x1 - x0, dy = y1 - y0, length = std::hypot(dx, dy);
    // Leaves before the division by the length; a line without length has no direction to be wide
    // across.
    if (length < 1e-4f || width <= 0) return;
    float nx = -dy / length, ny = dx / length;
    // A line thinner than a pixel keeps a pixel's width and grows fainter.
    float strength = std::min(width, 1.f);
    // A width of 3 is full up to 1 from the middle and gone at 2. At a width of 1 or less, inner
    // is 0 and the full part shrinks to the middle line.
    float outer = std::max(width, 1.f) / 2 + EdgeSoftness, inner = outer - 2 * EdgeSoftness;
    const Color from = ScaledColor(start, strength), to = ScaledColor(end, strength);
    const float offsets[4] = {-outer, -inner, inner, outer};
    BatchMesh mesh(8, 18);
    int first = 0;
    for (int i = 0; i < 4; i++) {
        bool inside = i == 1 || i == 2;
        int index = mesh.Add(x0 + nx * offsets[i], y0 + ny * offsets[i], z, inside ? from : PaletteClear);
        mesh.Add(x1 + nx * offsets[i], y1 + ny * offsets[i], z, inside ? to : PaletteClear);
        if (i == 0) first = index;
    }
    // Each offset has its start vertex first and its end vertex next, so three quads join the four
    // offsets. The ends of the line are cut off without a fade.
    for (int i = 0; i < 3; i++) mesh.Quad(first + 2 * i, first + 2 * i + 1, first + 2 * i + 3, first + 2 * i + 2);
}

void BatchArrowHead(float x, float y, float directionX, float directionY, float length, float width, float edgeWidth,
                    const Color& color, const Color& edgeColor) {
    float baseX = x - directionX * length, baseY = y - directionY * length;
    float sideX = -directionY * width / 2, sideY = directionX * width / 2;
    const ShapePoint outline[3] = {{x, y}, {baseX + sideX, baseY + sideY}, {baseX - sideX, baseY - sideY}};
    // With an inner distance of 0 the body keeps its exact size and the edge colour fades outwards
    // from it, over at least one pixel.
    BatchConvexShape(outline, color, edgeColor, 0, 0, std::max(edgeWidth, 2 * EdgeSoftness));
}

void BatchPointerArrow(float tipX, float tipY, float directionX, float directionY, float length, float width,
                       float pullBack, const Color& color) {
    float headX = tipX - directionX * pullBack, headY = tipY - directionY * pullBack;
    float headLength = std::min(width * 2.2f, length);
    // The shaft ends at 0.8 of the head's length, under the head, so no gap shows where they meet.
    // With width 5 and length 100 the head is 11 long and the shaft ends 8.8 behind its point.
    float neckX = headX - directionX * headLength * 0.8f, neckY = headY - directionY * headLength * 0.8f;
    float tailX = headX - directionX * length, tailY = headY - directionY * length;
    BatchThickLineGradient(tailX, tailY, neckX, neckY, PaletteClear, color, width);
    BatchArrowHead(headX, headY, directionX, directionY, headLength, width * 2.4f, 2, color, color);
}

void BatchDart(float x, float y, float z, float length, float halfWidth, float sine, float cosine, const Color& color) {
    BatchMesh mesh(6, 21);
    // Forward is the heading, which is up at 0 and turns clockwise.
    auto add = [&](float side, float forward, const Color& shade) {
        // With sine 0 and cosine 1, forward lowers y, which is up on the screen, and side goes
        // right.
        return mesh.Add(x + side * cosine + forward * sine, y + side * sine - forward * cosine, z, shade);
    };
    int centre = add(0, 0, color);
    int right = add(halfWidth, -length, color);
    int left = add(-halfWidth, -length, color);
    int tip = add(0, length / 2, PaletteClear);
    int tailRight = add(halfWidth * 1.5f, -length * 1.25f, PaletteClear);
    int tailLeft = add(-halfWidth * 1.5f, -length * 1.25f, PaletteClear);
    // The only solid part, with its point at the given position. The three quads around it fade to
    // the clear outer triangle, which makes 3 + 18 = 21 indices.
    mesh.Triangle(centre, right, left);
    mesh.Quad(tip, tailRight, right, centre);
    mesh.Quad(tailRight, tailLeft, left, right);
    mesh.Quad(tailLeft, tip, centre, left);
}

void BatchSoftDiamond(float x, float y, float halfSize, float z, const Color& color) {
    BatchMesh mesh(5, 12);
    int centre = mesh.Add(x, y, z, color);
    int top = mesh.Add(x, y - halfSize, z, PaletteClear), right = mesh.Add(x + halfSize, y, z, PaletteClear);
    int bottom = mesh.Add(x, y + halfSize, z, PaletteClear), left = mesh.Add(x - halfSize, y, z, PaletteClear);
    mesh.Triangle(centre, top, right);
    mesh.Triangle(centre, right, bottom);
    mesh.Triangle(centre, bottom, left);
    mesh.Triangle(centre, left, top);
}

void RotateAndTranslatePoints(float* x, float* y, int count, float angle, float offsetX, float offsetY) {
    float sine = std::sin(angle), cosine = std::cos(angle);
    for (int i = 0; i < count; i++) {
        // Kept because x is overwritten before y needs it. The turn is around the origin and comes
        // before the shift: a quarter turn takes (1, 0) to (0, 1), clockwise on the screen.
        float oldX = x[i];
        x[i] = oldX * cosine - y[i] * sine + offsetX;
        y[i] = oldX * sine + y[i] * cosine + offsetY;
    }
}
