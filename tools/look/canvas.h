#pragma once

#include <functional>
#include <string>
#include <vector>

// A small vector painter for the game's pictures: outlines filled with exact edges, colours mixed as the screen mixes
// them, soft shadows. Lengths are units of the drawing; a canvas may hold more or fewer pixels than units.

struct Point {
    double x = 0, y = 0;
};
inline Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y}; }
inline Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y}; }
inline Point operator*(Point a, double f) { return {a.x * f, a.y * f}; }

// Straight alpha, 0 to 1.
struct Ink {
    double r = 0, g = 0, b = 0, a = 1;
};
Ink Hex(unsigned rgb, double alpha = 1);
Ink Faded(Ink ink, double factor);
Ink Mixed(Ink from, Ink to, double t);

// The colour at a place, in units.
using Paint = std::function<Ink(double x, double y)>;
Paint Plain(Ink ink);
Paint Downwards(double y0, Ink top, double y1, Ink bottom);
Paint Across(double x0, Ink left, double x1, Ink right);
Paint Around(Point centre, double r0, Ink inner, double r1, Ink outer);

class Outline {
  public:
    using Loop = std::vector<Point>;
    std::vector<Loop> loops;

    Outline() = default;
    explicit Outline(Loop loop) { loops.push_back(std::move(loop)); }

    Outline& Add(const Outline& other);
    Outline& Add(Loop loop);
    // x' = a x + c y + e, y' = b x + d y + f
    Outline Mapped(double a, double b, double c, double d, double e, double f) const;
    Outline Moved(double x, double y) const { return Mapped(1, 0, 0, 1, x, y); }
    Outline Scaled(double factor) const { return Mapped(factor, 0, 0, factor, 0, 0); }
    Outline Turned(double degrees, Point centre) const;
};
Outline Rect(double x, double y, double w, double h);
// A rectangle whose top left corner is cut at 45 degrees.
Outline Cut(double x, double y, double w, double h, double cut);
Outline RoundedRect(double x, double y, double w, double h, double radius);
Outline Disc(Point centre, double radius);
Outline Ellipse(Point centre, double rx, double ry);
// A band between two radii; degrees run clockwise from the top.
Outline Band(Point centre, double inner, double outer, double from = 0, double to = 360);
Outline Sector(Point centre, double radius, double from, double to);
// The area that a pen of this width covers. Corners are mitred; ends are flat unless round.
Outline Line(const Outline::Loop& points, double width, bool closed = false, bool round = false);
// The corners of every loop rounded off.
Outline Softened(const Outline& outline, double radius);

// How much of each pixel is covered, within a part of the canvas.
struct Mask {
    int left = 0, top = 0, width = 0, height = 0;
    std::vector<float> cover;

    Mask(int left, int top, int width, int height)
        : left(left), top(top), width(width), height(height), cover(size_t(width) * height) {}
    float Get(int x, int y) const {
        x -= left, y -= top;
        return x < 0 || y < 0 || x >= width || y >= height ? 0 : cover[size_t(y) * width + x];
    }
};
// The mask blurred by a bell of this deviation in pixels, with room around for it.
Mask Blurred(const Mask& mask, double deviation);
enum class Rule { Winding, EvenOdd };

class Canvas {
  public:
    int width, height;        // pixels
    double scale;             // pixels for a unit
    std::vector<float> rgba;  // multiplied by alpha

    Canvas(double unitsWide, double unitsHigh, double scale = 1);

    Mask Cover(const Outline& outline, Rule rule = Rule::Winding) const;
    void Fill(const Outline& outline, const Paint& paint, Rule rule = Rule::Winding);
    void Fill(const Outline& outline, Ink ink, Rule rule = Rule::Winding) { Fill(outline, Plain(ink), rule); }
    void Fill(const Mask& mask, const Paint& paint);
    void Fill(const Mask& mask, Ink ink) { Fill(mask, Plain(ink)); }
    // Like Fill, within the other mask only.
    void FillWithin(const Mask& limits, const Outline& outline, const Paint& paint, Rule rule = Rule::Winding);
    void FillWithin(const Mask& limits, const Mask& mask, const Paint& paint);
    // A blurred copy of the outline, before the thing itself is drawn.
    void Shadow(const Outline& outline, double blur, Ink ink, Point shift = {});
    // The same, only outside the outline.
    void OuterGlow(const Outline& outline, double blur, Ink ink);
    void Everywhere(const Paint& paint);
    // Light is added instead of laid over.
    void Shine(const Outline& outline, const Paint& paint);
    void Draw(const Canvas& other, int x, int y, double alpha = 1);
    void Erase(const Outline& outline, double strength = 1);
    Canvas Part(int x, int y, int w, int h) const;
    Canvas Mirrored() const;  // left to right
    Canvas Shrunk(int newWidth, int newHeight) const;
    const float* At(int x, int y) const { return &rgba[(size_t(y) * width + x) * 4]; }
    float* At(int x, int y) { return &rgba[(size_t(y) * width + x) * 4]; }
};

// Eight bits a channel, the same bytes for the same picture. Dither hides the steps of soft gradients. The folder is
// made when it is missing; a failure ends the program.
void SavePng(const Canvas& canvas, const std::string& path, bool dither = false);
void SaveJpeg(const Canvas& canvas, const std::string& path, int quality);
void SaveText(const std::string& text, const std::string& path);

// Letters as outlines, their base line at y 0.
class Face {
  public:
    explicit Face(const std::string& file);
    ~Face();
    Face(const Face&) = delete;
    double Width(const std::string& text, double em, double spacing = 0) const;
    Outline Text(const std::string& text, double em, Point start, double spacing = 0) const;
    Outline Centred(const std::string& text, double em, Point centre, double spacing = 0) const;  // middle of capitals
  private:
    struct Library;
    Library* library;
};
