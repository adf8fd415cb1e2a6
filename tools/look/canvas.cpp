/*
 * Turns shapes into pictures: outlines are built from points, Canvas::Cover measures how much of
 * each pixel they fill, and the drawing methods lay a Paint on the canvas in that measure.
 * Outlines and paints are in units, while masks and the canvas are in pixels; `scale` is the
 * number of pixels to a unit. An Ink holds plain colour beside its alpha, but the canvas holds
 * colour already multiplied by alpha, which is why layers, erasing and shrinking can treat the
 * four channels alike. Angles are in degrees, from 0 at the top and clockwise, as y grows
 * downwards.
 */
#include "canvas.h"

#include <algorithm>
#include <cmath>
#include <numbers>

constexpr double kTurn = 2 * std::numbers::pi;

Ink Hex(unsigned rgb, double alpha) {
    return {(rgb >> 16 & 255) / 255.0, (rgb >> 8 & 255) / 255.0, (rgb & 255) / 255.0, alpha};
}
Ink Faded(Ink ink, double factor) { return {ink.r, ink.g, ink.b, ink.a * factor}; }
// As t is held to 0 to 1, the gradients below keep their end colours beyond their ends. Alpha is
// mixed like the colours.
Ink Mixed(Ink from, Ink to, double t) {
    t = std::clamp(t, 0.0, 1.0);
    auto mix = [t](double a, double b) { return a + (b - a) * t; };
    return {mix(from.r, to.r), mix(from.g, to.g), mix(from.b, to.b), mix(from.a, to.a)};
}

Paint Plain(Ink ink) {
    return [=](double, double) { return ink; };
}
// The two heights must differ, as their distance is divided by; y1 may be the smaller one.
Paint Downwards(double y0, Ink top, double y1, Ink bottom) {
    return [=](double, double y) { return Mixed(top, bottom, (y - y0) / (y1 - y0)); };
}
Paint Across(double x0, Ink left, double x1, Ink right) {
    return [=](double x, double) { return Mixed(left, right, (x - x0) / (x1 - x0)); };
}
// Distance from the centre picks the colour: `inner` up to r0, `outer` from r1 on, mixed evenly
// between.
Paint Around(Point centre, double r0, Ink inner, double r1, Ink outer) {
    return [=](double x, double y) {
        return Mixed(inner, outer, (std::hypot(x - centre.x, y - centre.y) - r0) / (r1 - r0));
    };
}

Outline& Outline::Add(const Outline& other) {
    loops.insert(loops.end(), other.loops.begin(), other.loops.end());
    return *this;
}
Outline& Outline::Add(Loop loop) {
    loops.push_back(std::move(loop));
    return *this;
}
// The new x is a * x + c * y + e and the new y is b * x + d * y + f, so the first four numbers are
// the matrix column by column.
Outline Outline::Mapped(double a, double b, double c, double d, double e, double f) const {
    Outline result = *this;
    for (Loop& loop : result.loops)
        for (Point& p : loop) p = {a * p.x + c * p.y + e, b * p.x + d * p.y + f};
    return result;
}
// The shift in the last two arguments brings `o` back to where it was, so that the outline turns
// about `o` and not about the origin. With 90 degrees a point to the right of `o` comes to lie
// below it.
Outline Outline::Turned(double degrees, Point o) const {
    const double c = std::cos(degrees * kTurn / 360), s = std::sin(degrees * kTurn / 360);
    return Mapped(c, s, -s, c, o.x - c * o.x + s * o.y, o.y - s * o.x - c * o.y);
}

Outline Rect(double x, double y, double w, double h) {
    return Outline({{x, y}, {x + w, y}, {x + w, y + h}, {x, y + h}});
}
// A rectangle whose upper left corner is cut off aslant, `cut` along both sides.
Outline Cut(double x, double y, double w, double h, double cut) {
    return Outline({{x + cut, y}, {x + w, y}, {x + w, y + h}, {x, y + h}, {x, y + cut}});
}

static Point OnCircle(Point centre, double rx, double ry, double degrees) {
    const double a = degrees * kTurn / 360;
    return {centre.x + rx * std::sin(a), centre.y - ry * std::cos(a)};
}
// Points at most 3 degrees apart, both ends included: a quarter circle takes 30 steps and 31
// points. It runs backwards if `to` is less than `from`, which Band uses for its way back.
static void AddArc(Outline::Loop& loop, Point centre, double radius, double from, double to) {
    const int steps = std::max(2, int(std::ceil(std::abs(to - from) / 3)));
    for (int i = 0; i <= steps; i++) loop.push_back(OnCircle(centre, radius, radius, from + (to - from) * i / steps));
}

// The straight sides come from the loop itself, which joins the end of one corner's arc to the
// start of the next. `r` should be at most half the shorter side, or the corners run into one
// another.
Outline RoundedRect(double x, double y, double w, double h, double r) {
    Outline::Loop loop;
    AddArc(loop, {x + r, y + r}, r, -90, 0);
    AddArc(loop, {x + w - r, y + r}, r, 0, 90);
    AddArc(loop, {x + w - r, y + h - r}, r, 90, 180);
    AddArc(loop, {x + r, y + h - r}, r, 180, 270);
    return Outline(loop);
}
Outline Ellipse(Point centre, double rx, double ry) {
    Outline::Loop loop;
    // Stops at 357 degrees, as a loop closes itself from its last point to its first.
    for (int i = 0; i < 120; i++) loop.push_back(OnCircle(centre, rx, ry, i * 3));
    return Outline(loop);
}
Outline Disc(Point centre, double radius) { return Ellipse(centre, radius, radius); }
// Out along the outer arc and back along the inner one, so that a single loop encloses the band.
// For a whole turn the two joins lie on one another and the windings cancel inside, which leaves
// the hole open.
Outline Band(Point centre, double inner, double outer, double from, double to) {
    Outline::Loop loop;
    AddArc(loop, centre, outer, from, to);
    AddArc(loop, centre, inner, to, from);
    return Outline(loop);
}
Outline Sector(Point centre, double radius, double from, double to) {
    Outline::Loop loop{centre};
    AddArc(loop, centre, radius, from, to);
    return Outline(loop);
}

// Pieces of a line overlap, so all must run round the same way.
static void AddPiece(Outline& outline, Outline::Loop loop) {
    // Twice the area by the shoelace formula; its sign tells which way the loop runs. Where two
    // pieces of opposite ways overlapped, their windings would add up to 0 and leave a hole.
    // Pieces without area, as from two equal points in a row, are dropped.
    double area = 0;
    for (size_t i = 0; i < loop.size(); i++) {
        const Point a = loop[i], b = loop[(i + 1) % loop.size()];
        area += a.x * b.y - b.x * a.y;
    }
    if (area < 0) std::reverse(loop.begin(), loop.end());
    if (area != 0) outline.Add(std::move(loop));
}

// Builds a line of one rectangle per segment and a piece per joint, which overlap and so are meant
// for filling by winding, not by even and odd. `round` puts a disc on every point, which rounds
// the ends too; without it an open line ends flat at its first and last points. An open line needs
// at least one point, as n - 1 would wrap round at none.
Outline Line(const Outline::Loop& points, double width, bool closed, bool round) {
    Outline result;
    const size_t n = points.size();
    const double half = width / 2;
    // The step from the middle of segment i to its edge, half a width long and square to it; zero
    // for a segment without length.
    auto normal = [&](size_t i) {
        const Point d = points[(i + 1) % n] - points[i];
        const double length = std::hypot(d.x, d.y);
        return length > 0 ? Point{-d.y / length * half, d.x / length * half} : Point{};
    };
    const size_t segments = closed ? n : n - 1;
    for (size_t i = 0; i < segments; i++) {
        const Point a = points[i], b = points[(i + 1) % n], m = normal(i);
        AddPiece(result, {a + m, b + m, b - m, a - m});
    }
    if (round) {
        for (Point p : points) AddPiece(result, Disc(p, half).loops[0]);
        return result;
    }
    for (size_t i = closed ? 0 : 1; i < (closed ? n : n - 1); i++) {
        const Point p = points[i], before = normal((i + n - 1) % n), after = normal(i);
        // The sign says which way the line bends. The gap between two rectangles opens on the
        // outer side of the bend, so both normals are flipped to that side.
        const double turn = before.x * after.y - before.y * after.x;
        const double side = turn > 0 ? -1 : 1;
        const Point a = before * side, b = after * side, sum = a + b;
        const double square = sum.x * sum.x + sum.y * sum.y;
        // `square` shrinks as the bend sharpens. The limit is reached at a turn of about 154
        // degrees, where the tip would stand some 4.5 half widths from the point; beyond it the
        // corner is cut flat.
        if (square < half * half * 0.2) {  // too sharp for a mitre
            AddPiece(result, {p, p + a, p + b});
        } else {
            // The tip lies along the sum of both normals. With half = 2 and a right angle, normals
            // (0, -2) and (2, 0) sum to (2, -2), `square` is 8 and the factor 2 * 4 / 8 = 1, so
            // the tip is at p + (2, -2), the corner of the square.
            AddPiece(result, {p, p + a, p + sum * (2 * half * half / square), p + b});
        }
    }
    return result;
}

// Replaces each corner by a quadratic Bézier curve with the corner as its control point. `radius`
// is the length taken off the sides, not the radius of a circle.
Outline Softened(const Outline& outline, double radius) {
    Outline result;
    for (const Outline::Loop& loop : outline.loops) {
        Outline::Loop soft;
        const size_t n = loop.size();
        for (size_t i = 0; i < n; i++) {
            const Point p = loop[i], a = loop[(i + n - 1) % n] - p, b = loop[(i + 1) % n] - p;
            const double la = std::hypot(a.x, a.y), lb = std::hypot(b.x, b.y);
            if (la == 0 || lb == 0) continue;
            // At most half of a side goes to either of its corners, so neighbouring curves can
            // meet but not cross. With sides of 10 and 6 and a radius of 4, the cut is min(4, 5,
            // 3) = 3.
            const double cut = std::min({radius, la / 2, lb / 2});
            const Point from = p + a * (cut / la), to = p + b * (cut / lb);
            for (int k = 0; k <= 4; k++) {
                const double t = k / 4.0;
                soft.push_back(from * ((1 - t) * (1 - t)) + p * (2 * t * (1 - t)) + to * (t * t));
            }
        }
        result.Add(std::move(soft));
    }
    return result;
}

// A Gaussian blur in two passes, along the rows and then down the columns, which gives the same as
// a square kernel for far less work. `deviation` is in pixels and must be above 0. The mask grows
// by `reach` on every side to hold what spreads: a deviation of 2 adds 6 pixels each way.
Mask Blurred(const Mask& mask, double deviation) {
    const int reach = std::max(1, int(std::ceil(deviation * 3)));
    std::vector<double> bell(reach + 1);
    double sum = 0;
    for (int i = 0; i <= reach; i++) {
        bell[i] = std::exp(-i * i / (2 * deviation * deviation));
        // `bell` holds one half of the curve, so all but its middle count twice. Divided by this
        // sum, the weights add up to 1 and the blur keeps the total cover.
        sum += i ? 2 * bell[i] : bell[i];
    }
    for (double& b : bell) b /= sum;
    Mask wide(mask.left - reach, mask.top, mask.width + 2 * reach, mask.height);
    for (int y = 0; y < mask.height; y++)
        for (int x = 0; x < mask.width; x++) {
            const float c = mask.cover[size_t(y) * mask.width + x];
            if (c == 0) continue;
            float* row = &wide.cover[size_t(y) * wide.width + x];
            // Column x of the mask is column x + reach of `wide`, so k = -reach lands on x and
            // stays within the row.
            for (int k = -reach; k <= reach; k++) row[reach + k] += float(c * bell[std::abs(k)]);
        }
    Mask result(wide.left, mask.top - reach, wide.width, mask.height + 2 * reach);
    for (int y = 0; y < wide.height; y++)
        for (int k = -reach; k <= reach; k++) {
            const float* from = &wide.cover[size_t(y) * wide.width];
            float* to = &result.cover[size_t(y + reach + k) * wide.width];
            const float b = float(bell[std::abs(k)]);
            for (int x = 0; x < wide.width; x++) to[x] += from[x] * b;
        }
    return result;
}

// Sizes are rounded to whole pixels. `rgba` is sized from the members width and height, so the
// class must declare them before it.
Canvas::Canvas(double unitsWide, double unitsHigh, double scale)
    : width(int(std::lround(unitsWide * scale))),
      height(int(std::lround(unitsHigh * scale))),
      scale(scale),
      rgba(size_t(width) * height * 4) {}

// Sixteen lines through each row of pixels, each with exact ends.
Mask Canvas::Cover(const Outline& outline, Rule rule) const {
    constexpr int kLines = 16;
    double minX = 1e9, minY = 1e9, maxX = -1e9, maxY = -1e9;
    for (const Outline::Loop& loop : outline.loops)
        for (Point p : loop) {
            minX = std::min(minX, p.x * scale), maxX = std::max(maxX, p.x * scale);
            minY = std::min(minY, p.y * scale), maxY = std::max(maxY, p.y * scale);
        }
    // The mask is the outline's bounding box, clipped to the canvas. An outline without points
    // leaves the bounds at their extremes, which clamp to an empty mask; the lower limits `left`
    // and `top` keep the size from going negative.
    const int left = int(std::clamp(std::floor(minX), 0.0, double(width)));
    const int top = int(std::clamp(std::floor(minY), 0.0, double(height)));
    const int right = int(std::clamp(std::ceil(maxX), double(left), double(width)));
    const int bottom = int(std::clamp(std::ceil(maxY), double(top), double(height)));
    Mask mask(left, top, right - left, bottom - top);
    if (mask.width == 0 || mask.height == 0) return mask;

    // Where an edge meets a line, and whether it runs down (1) or up (-1).
    struct Crossing {
        double x;
        int way;
    };
    std::vector<std::vector<Crossing>> lines(size_t(mask.height) * kLines);
    for (const Outline::Loop& loop : outline.loops) {
        for (size_t i = 0; i < loop.size(); i++) {
            Point a = (loop[i] * scale) - Point{double(left), double(top)};
            Point b = (loop[(i + 1) % loop.size()] * scale) - Point{double(left), double(top)};
            int way = 1;
            if (a.y > b.y) std::swap(a, b), way = -1;
            const int first = std::max(0, int(std::ceil(a.y * kLines - 0.5)));
            const int last = std::min(int(lines.size()) - 1, int(std::ceil(b.y * kLines - 0.5)) - 1);
            for (int k = first; k <= last; k++) {
                const double y = (k + 0.5) / kLines;
                lines[k].push_back({a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y), way});
            }
        }
    }
    for (size_t k = 0; k < lines.size(); k++) {
        std::vector<Crossing>& line = lines[k];
        std::sort(line.begin(), line.end(), [](const Crossing& p, const Crossing& q) { return p.x < q.x; });
        float* row = &mask.cover[k / kLines * mask.width];
        int winding = 0;
        for (size_t i = 0; i + 1 < line.size(); i++) {
            winding += rule == Rule::EvenOdd ? 1 : line[i].way;
            if (rule == Rule::EvenOdd ? winding % 2 == 0 : winding == 0) continue;
            // Clipped only here, after the winding is counted, so that a shape that begins left of
            // the mask still fills it.
            const double from = std::max(0.0, line[i].x), to = std::min(double(mask.width), line[i + 1].x);
            if (to <= from) continue;
            // `to` may equal the mask's width, which is one past the last pixel.
            const int x0 = int(from), x1 = std::min(int(to), mask.width - 1);
            if (x0 == x1) {
                row[x0] += float((to - from) / kLines);
                continue;
            }
            // The end pixels get the share that the span covers. From 2.25 to 4.5, pixel 2 gets
            // 0.75 / 16, pixel 3 gets 1 / 16 and pixel 4 gets 0.5 / 16.
            row[x0] += float((x0 + 1 - from) / kLines);
            for (int x = x0 + 1; x < x1; x++) row[x] += 1.0f / kLines;
            row[x1] += float((to - x1) / kLines);
        }
    }
    // Sixteen rounded shares can add up to slightly more than 1.
    for (float& c : mask.cover) c = std::min(c, 1.0f);
    return mask;
}

// Ink over pixel, with colours multiplied by alpha: white at half cover on an empty pixel gives
// 0.5 in all four channels, and black at half cover on top of that gives colours of 0.25 and an
// alpha of 0.75.
static void LayOver(float* pixel, Ink ink, double cover) {
    const double a = std::clamp(ink.a * cover, 0.0, 1.0);
    pixel[0] = float(pixel[0] * (1 - a) + ink.r * a);
    pixel[1] = float(pixel[1] * (1 - a) + ink.g * a);
    pixel[2] = float(pixel[2] * (1 - a) + ink.b * a);
    pixel[3] = float(pixel[3] * (1 - a) + a);
}

template <class Mix>
static void EachPixel(Canvas& canvas, const Mask& mask, Mix mix) {
    // A blurred mask can reach past the canvas, so its range is cut to the pixels that exist.
    const int x0 = std::max(0, mask.left), x1 = std::min(canvas.width, mask.left + mask.width);
    const int y0 = std::max(0, mask.top), y1 = std::min(canvas.height, mask.top + mask.height);
    for (int y = y0; y < y1; y++)
        for (int x = x0; x < x1; x++) {
            const float cover = mask.cover[size_t(y - mask.top) * mask.width + (x - mask.left)];
            if (cover > 0) mix(canvas.At(x, y), x, y, cover);
        }
}

void Canvas::Fill(const Mask& mask, const Paint& paint) {
    EachPixel(*this, mask, [&](float* pixel, int x, int y, float cover) {
        // Paint is asked at the pixel's middle, in units: at a scale of 2, pixel 3 is at 1.75.
        LayOver(pixel, paint((x + 0.5) / scale, (y + 0.5) / scale), cover);
    });
}
void Canvas::Fill(const Outline& outline, const Paint& paint, Rule rule) { Fill(Cover(outline, rule), paint); }
void Canvas::FillWithin(const Mask& limits, const Mask& mask, const Paint& paint) {
    EachPixel(*this, mask, [&](float* pixel, int x, int y, float cover) {
        // The product keeps soft edges of both masks soft.
        const float both = cover * limits.Get(x, y);
        if (both > 0) LayOver(pixel, paint((x + 0.5) / scale, (y + 0.5) / scale), both);
    });
}
void Canvas::FillWithin(const Mask& limits, const Outline& outline, const Paint& paint, Rule rule) {
    FillWithin(limits, Cover(outline, rule), paint);
}
// It darkens the place of the shape itself too, so it belongs before the shape is drawn. `blur` is
// in units and becomes pixels for Blurred.
void Canvas::Shadow(const Outline& outline, double blur, Ink ink, Point shift) {
    Fill(Blurred(Cover(outline.Moved(shift.x, shift.y)), blur * scale), ink);
}
// What the shape covers is taken out of its own blurred mask, so the glow leaves the inside
// untouched. The blurred mask is larger than `inside`, so this needs Get to give 0 outside a mask.
void Canvas::OuterGlow(const Outline& outline, double blur, Ink ink) {
    const Mask inside = Cover(outline);
    EachPixel(*this, Blurred(inside, blur * scale),
              [&](float* pixel, int x, int y, float cover) { LayOver(pixel, ink, cover * (1 - inside.Get(x, y))); });
}
void Canvas::Everywhere(const Paint& paint) {
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) LayOver(At(x, y), paint((x + 0.5) / scale, (y + 0.5) / scale), 1);
}
// Adds light instead of covering what is there. Alpha rises by the ink's full strength, so that on
// an empty canvas too the colours stay within alpha.
void Canvas::Shine(const Outline& outline, const Paint& paint) {
    EachPixel(*this, Cover(outline), [&](float* pixel, int x, int y, float cover) {
        const Ink ink = paint((x + 0.5) / scale, (y + 0.5) / scale);
        const double light[4] = {ink.r, ink.g, ink.b, 1};
        for (int c = 0; c < 4; c++) pixel[c] = std::min(1.0f, pixel[c] + float(light[c] * ink.a * cover));
    });
}
void Canvas::Draw(const Canvas& other, int left, int top, double alpha) {
    for (int y = std::max(0, -top); y < other.height && y + top < height; y++)
        for (int x = std::max(0, -left); x < other.width && x + left < width; x++) {
            const float* from = other.At(x, y);
            float* to = At(x + left, y + top);
            // The other canvas is already multiplied by its alpha, so its colours are scaled by
            // `alpha` alone. Both canvases are matched pixel for pixel, whatever their scales.
            for (int c = 0; c < 4; c++) to[c] = float(to[c] * (1 - from[3] * alpha) + from[c] * alpha);
        }
}
void Canvas::Erase(const Outline& outline, double strength) {
    EachPixel(*this, Cover(outline), [&](float* pixel, int, int, float cover) {
        // Colours fade together with alpha, or the pixel would end up brighter than its alpha
        // allows.
        for (int c = 0; c < 4; c++) pixel[c] *= float(1 - cover * strength);
    });
}
// Takes pixels, not units; the division by `scale` undoes the constructor's multiplication. The
// part must lie within the canvas, as whole rows are copied.
Canvas Canvas::Part(int left, int top, int w, int h) const {
    Canvas part(w / scale, h / scale, scale);
    for (int y = 0; y < h; y++) std::copy_n(At(left, top + y), size_t(w) * 4, part.At(0, y));
    return part;
}
Canvas Canvas::Mirrored() const {
    Canvas result = *this;
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) std::copy_n(At(width - 1 - x, y), 4, result.At(x, y));
    return result;
}
// Each new pixel is the mean of the old ones under it, weighted by the area they share. From 5
// columns to 2, fx is 2.5: the first new column takes columns 0 and 1 whole and half of column 2.
// As colours are multiplied by alpha, clear pixels do not tint the mean.
Canvas Canvas::Shrunk(int newWidth, int newHeight) const {
    Canvas result(newWidth, newHeight);
    const double fx = double(width) / newWidth, fy = double(height) / newHeight;
    for (int y = 0; y < newHeight; y++)
        for (int x = 0; x < newWidth; x++) {
            double sum[4] = {}, weight = 0;
            for (int v = int(y * fy); v < std::min<double>(height, (y + 1) * fy); v++)
                for (int u = int(x * fx); u < std::min<double>(width, (x + 1) * fx); u++) {
                    const double part = (std::min<double>(u + 1, (x + 1) * fx) - std::max<double>(u, x * fx)) *
                                        (std::min<double>(v + 1, (y + 1) * fy) - std::max<double>(v, y * fy));
                    for (int c = 0; c < 4; c++) sum[c] += At(u, v)[c] * part;
                    weight += part;
                }
            for (int c = 0; c < 4; c++) result.At(x, y)[c] = float(sum[c] / weight);
        }
    return result;
}
