/*
 * Paints the shapes of an SvgImage into pixels, one after another, so later ones cover earlier
 * ones. RasterizeSvg flattens and scales the paths, then hands them to a Painter, which turns
 * edges into crossings with thin horizontal lines; Fill sorts these, adds up the coverage of each
 * row, blends it into the canvas and empties the list for the next shape. A stroke takes the same
 * way, as a set of overlapping polygons. Work and memory are counted as they grow, and going over
 * a limit throws TooMuchToPaint, which RasterizeSvg turns into an empty result.
 */
#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "core/log.h"
#include "graph/pixels.h"
#include "graph/svg.h"

namespace {
constexpr int LinesPerPixel = 16;
// A small file can describe hours of painting. These give a second or two, and some 500 MB.
constexpr int64_t MostPoints = int64_t{1} << 25, MostSteps = int64_t{1} << 31;
constexpr size_t MostCrossings = size_t{1} << 25;
struct TooMuchToPaint {};

// Fills outlines with exact coverage across and 16 lines down each pixel.
class Painter {
  public:
    Painter(int width, int height) : width(width), height(height) {
        // Checked before anything is allocated, and in 64 bits so that the product can't overflow.
        // A square of 5792 points still passes, one of 5793 doesn't.
        if (int64_t(width) * height > MostPoints) throw TooMuchToPaint();
        canvas.resize(size_t(width) * size_t(height) * 4);
    }

    void AddOutline(const std::vector<SvgPoint>& points) {
        // The last point is joined to the first, so open paths are filled as if they were closed.
        for (size_t i = 0; i < points.size(); i++) AddEdge(points[i], points[(i + 1) % points.size()]);
    }
    // Turned the same way round whatever the order of its points, so that overlapping pieces join.
    void AddPiece(std::vector<SvgPoint> points) {
        float area = 0;
        for (size_t i = 0; i < points.size(); i++) {
            const SvgPoint &a = points[i], &b = points[(i + 1) % points.size()];
            // Adds up to twice the signed area, whose sign tells which way round the points go.
            // Pieces of opposite turns would cancel to a winding of 0 where they overlap and leave
            // a hole.
            area += a.x * b.y - b.x * a.y;
        }
        if (area < 0) std::reverse(points.begin(), points.end());
        AddOutline(points);
    }

    void Fill(const Color& color, bool evenOdd) {
        std::sort(crossings.begin(), crossings.end(),
                  [](const Crossing& a, const Crossing& b) { return a.line != b.line ? a.line < b.line : a.x < b.x; });
        // One more than the width, because a span that ends at the right edge adds its last share,
        // of 0, just beyond the last pixel. Blend doesn't read that entry.
        std::vector<float> coverage(size_t(width) + 1);
        for (size_t i = 0; i < crossings.size();) {
            int row = crossings[i].line / LinesPerPixel;
            std::fill(coverage.begin(), coverage.end(), 0.f);
            while (i < crossings.size() && crossings[i].line / LinesPerPixel == row) {
                int line = crossings[i].line, winding = 0;
                for (; i < crossings.size() && crossings[i].line == line; i++) {
                    winding += crossings[i].direction;
                    // Each crossing changes the winding by 1 up or down, so its lowest bit tells
                    // whether an odd number of edges has been passed.
                    bool inside = evenOdd ? winding & 1 : winding != 0;
                    if (inside && i + 1 < crossings.size() && crossings[i + 1].line == line)
                        AddSpan(coverage, crossings[i].x, crossings[i + 1].x);
                }
            }
            Blend(row, coverage, color);
        }
        crossings.clear();
    }

    Pixels Finish() const {
        Pixels pixels(width, height);
        for (size_t i = 0; i < canvas.size(); i += 4) {
            float alpha = canvas[i + 3];
            // The canvas holds colours multiplied by opacity, so they are divided by it again: red
            // 0.5 at opacity 0.5 becomes 255 with an alpha of 128. Empty pixels would divide by
            // zero.
            for (size_t c = 0; c < 3; c++)
                pixels.data[i + c] =
                    alpha > 0 ? uint8_t(std::lround(std::clamp(canvas[i + c] / alpha, 0.f, 1.f) * 255)) : 0;
            pixels.data[i + 3] = uint8_t(std::lround(std::clamp(alpha, 0.f, 1.f) * 255));
        }
        return pixels;
    }

  private:
    struct Crossing {
        int line;
        float x;
        int direction;
    };

    void Count(int64_t more) {
        // The sum runs over the whole picture and isn't reset by Fill, so many small shapes reach
        // the limit as surely as one large one.
        if ((steps += more) > MostSteps) throw TooMuchToPaint();
    }

    void AddEdge(SvgPoint a, SvgPoint b) {
        Count(1);
        int direction = 1;
        if (a.y > b.y) {
            std::swap(a, b);
            direction = -1;
        }
        // Cut off above and below but not at the sides: an edge left of the picture still changes
        // the winding of what lies to its right. AddSpan limits the spans across.
        float top = std::max(a.y, 0.f) * LinesPerPixel, bottom = std::min(b.y, float(height)) * LinesPerPixel;
        // Leaves out level edges, which cross no line and would divide by zero below, and edges
        // wholly above or below the picture.
        if (!(top < bottom)) return;
        if (crossings.size() + size_t(bottom - top) > MostCrossings) throw TooMuchToPaint();
        // Lines lie in the middle of their part of the pixel.
        for (int line = int(std::ceil(top - 0.5f)); float(line) + 0.5f < bottom; line++) {
            float y = (float(line) + 0.5f) / LinesPerPixel;
            crossings.push_back({line, a.x + (y - a.y) / (b.y - a.y) * (b.x - a.x), direction});
        }
    }

    // A span from 1.25 to 3.5 gives pixel 1 three quarters of a line's share, pixel 2 a whole one
    // and pixel 3 half of one. Sixteen whole shares make 1.
    void AddSpan(std::vector<float>& coverage, float from, float to) {
        from = std::clamp(from, 0.f, float(width));
        to = std::clamp(to, 0.f, float(width));
        if (from >= to) return;
        int first = int(from), last = int(to);
        Count(last - first);
        constexpr float Share = 1.f / LinesPerPixel;
        if (first == last) {
            coverage[size_t(first)] += (to - from) * Share;
            return;
        }
        coverage[size_t(first)] += (float(first + 1) - from) * Share;
        for (int x = first + 1; x < last; x++) coverage[size_t(x)] += Share;
        coverage[size_t(last)] += (to - float(last)) * Share;
    }

    void Blend(int row, const std::vector<float>& coverage, const Color& color) {
        Count(width);
        for (int x = 0; x < width; x++) {
            float share = std::min(coverage[size_t(x)], 1.f);
            if (share <= 0) continue;
            float* pixel = &canvas[(size_t(row) * size_t(width) + size_t(x)) * 4];
            // Takes a colour already multiplied by its opacity, so only the coverage is applied to
            // it here. What was there before keeps the rest.
            float keep = 1 - color.a * share;
            pixel[0] = pixel[0] * keep + color.r * share;
            pixel[1] = pixel[1] * keep + color.g * share;
            pixel[2] = pixel[2] * keep + color.b * share;
            pixel[3] = pixel[3] * keep + color.a * share;
        }
    }

    int width, height;
    int64_t steps = 0;
    std::vector<float> canvas;  // multiplied by opacity
    std::vector<Crossing> crossings;
};

// Lays a rectangle along each line and a round piece at each joint. The far ends of an open path
// get no joint and stay cut off straight. Overlaps do no harm, as AddPiece turns all pieces alike
// and the caller fills by winding.
void AddStroke(Painter& painter, const std::vector<SvgPoint>& points, bool closed, float width) {
    float half = width / 2;
    for (size_t i = 0; i + 1 < points.size(); i++) {
        SvgPoint a = points[i], b = points[i + 1];
        float dx = b.x - a.x, dy = b.y - a.y, length = std::hypot(dx, dy);
        // Has no direction to set the sides by, and the division below would fail.
        if (length < 1e-5f) continue;
        float nx = -dy / length * half, ny = dx / length * half;
        painter.AddPiece({{a.x + nx, a.y + ny}, {b.x + nx, b.y + ny}, {b.x - nx, b.y - ny}, {a.x - nx, a.y - ny}});
        // On a closed path the last point is the first one again, so its joint covers the corner
        // where the path meets itself.
        bool joins = i + 2 < points.size() || closed;
        if (!joins) continue;
        std::vector<SvgPoint> joint;
        // Wider strokes get rounder joints: a half width of 1 gives 8 corners, one of 10 gives 40,
        // and from 16 on it is 64.
        int corners = int(std::clamp(half * 4, 8.f, 64.f));
        for (int j = 0; j < corners; j++) {
            float angle = 2 * std::numbers::pi_v<float> * float(j) / float(corners);
            joint.push_back({b.x + half * std::cos(angle), b.y + half * std::sin(angle)});
        }
        painter.AddPiece(std::move(joint));
    }
}
}  // namespace

// The handler belongs to the whole body, so it also catches what the Painter's constructor throws.
// The image's sides must not be 0, which ParseSvg ensures for those it returns.
std::optional<Pixels> RasterizeSvg(const SvgImage& image, int width, int height) try {
    Painter painter(width, height);
    float scaleX = float(width) / image.width, scaleY = float(height) / image.height;
    for (const SvgShape& shape : image.shapes) {
        std::vector<std::vector<SvgPoint>> outlines;
        for (const SvgPath& path : shape.paths) {
            // Flattening comes before scaling, so the tolerance is made smaller by the larger
            // scale. A picture of 100 drawn at 400 uses 0.025, which is a tenth of a pixel once
            // drawn.
            outlines.push_back(FlattenSvgPath(path, 0.1f / std::max(scaleX, scaleY)));
            for (SvgPoint& point : outlines.back()) point = {point.x * scaleX, point.y * scaleY};
        }
        if (shape.fill.a > 0) {
            for (const auto& outline : outlines) painter.AddOutline(outline);
            painter.Fill(shape.fill, shape.evenOdd);
        }
        if (shape.stroke.a > 0 && shape.strokeWidth > 0) {
            for (size_t i = 0; i < outlines.size(); i++)
                AddStroke(painter, outlines[i], shape.paths[i].closed, shape.strokeWidth * std::sqrt(scaleX * scaleY));
            // Painted after the fill and by winding, whatever rule the shape has: with even-odd,
            // overlapping pieces would leave holes.
            painter.Fill(shape.stroke, false);
        }
    }
    return painter.Finish();
} catch (const TooMuchToPaint&) {
    LogWarning("A drawing of %d x %d points is too large, or has too much to paint\n", width, height);
    return {};
}
