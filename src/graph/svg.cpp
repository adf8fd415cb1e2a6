/*
 * Turns SVG text into cubic curves in pixels, and finished curves into short lines. ParseSvg hands
 * the XML tree to Reader, which walks down the groups with a matrix and a Style that are passed on
 * by value, so a group affects its descendants but not its siblings. For each shape, Scanner pulls
 * numbers out of the attributes, PathBuilder gathers them as curves in the element's own
 * coordinates, and Take moves the whole set into pixels. A faulty attribute doesn't fail the
 * picture: what came before the fault counts, or a default does.
 */
#include "graph/svg.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdlib>
#include <map>
#include <numbers>
#include <pugixml.hpp>

#include "core/files/file.h"
#include "core/log.h"
#include "graph/color.h"

namespace {
// Sums and products of such numbers are still numbers.
bool IsWithinReach(float value) { return std::abs(value) < 1e9f; }

// Starts as the identity, so an element without a transform leaves its points alone. The fields
// stand in the order of the six numbers of the SVG matrix() function, and e and f are the shift
// that Apply adds last.
struct Matrix {
    float a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;

    SvgPoint Apply(SvgPoint p) const { return {a * p.x + c * p.y + e, b * p.x + d * p.y + f}; }
    // What the other does comes first.
    Matrix Times(const Matrix& o) const {
        // With a shift by 10 as this and a doubling as the other, the point (1, 0) is doubled
        // first and ends at (12, 0), not at (22, 0).
        return {a * o.a + c * o.b, b * o.a + d * o.b,     a * o.c + c * o.d,
                b * o.c + d * o.d, a * o.e + c * o.f + e, b * o.e + d * o.f + f};
    }
    // The root of the determinant is a mean factor for lengths: stretching by 2 one way and 8 the
    // other gives 4, while turning or mirroring alone gives 1.
    float Scale() const { return std::sqrt(std::abs(a * d - b * c)); }
};

// Copied for each group and shape, then changed by the properties found there. Most fields are
// replaced by a new value, but opacity is a product gathered on the way down.
struct Style {
    Color fill{0, 0, 0, 1};
    Color stroke{0, 0, 0, 0};
    float fillOpacity = 1, strokeOpacity = 1, opacity = 1;
    float strokeWidth = 1;
    bool evenOdd = false;
};

// Numbers and words of attributes, with any mix of spaces and commas between them.
class Scanner {
  public:
    // The text is only borrowed: it must end in a zero and outlive the scanner. pugixml gives an
    // empty string for a missing attribute, which simply is at its end at once.
    explicit Scanner(const char* text) : at(text) {}

    void SkipSpace() {
        while (*at && (isspace(static_cast<unsigned char>(*at)) || *at == ',')) at++;
    }
    bool AtEnd() {
        SkipSpace();
        return !*at;
    }
    // Takes the longest number at this place, so numbers need no space between them: "1-2" is 1
    // and -2, and "1.5.5" is 1.5 and .5. Without a digit it fails and leaves both the value and
    // the sign or dot unread.
    bool ReadNumber(float& value) {
        SkipSpace();
        // By hand: strtof would take "inf" and hexadecimal numbers too.
        const char* p = at;
        if (*p == '+' || *p == '-') p++;
        bool digits = false;
        while (isdigit(static_cast<unsigned char>(*p))) p++, digits = true;
        if (*p == '.') p++;
        while (isdigit(static_cast<unsigned char>(*p))) p++, digits = true;
        if (!digits) return false;
        // An e belongs to the number only when an exponent follows. In "2em" it doesn't, so the
        // value is 2 and "em" is left for ReadWord.
        if ((*p == 'e' || *p == 'E') && (isdigit(static_cast<unsigned char>(p[1])) ||
                                         ((p[1] == '+' || p[1] == '-') && isdigit(static_cast<unsigned char>(p[2]))))) {
            p += 2;
            while (isdigit(static_cast<unsigned char>(*p))) p++;
        }
        // The copy ends where the scan above ended, so strtof can't read on into the characters
        // behind.
        value = strtof(std::string(at, p).c_str(), nullptr);
        at = p;
        // A number too large for a float comes back as infinity and is refused here, though the
        // scanner has already moved past it.
        return std::isfinite(value);
    }
    // A flag of an arc may touch the next number.
    bool ReadFlag(bool& value) {
        // In "0110" the first two characters are the flags 0 and 1, and the rest is the number 10;
        // ReadNumber would take all four at once.
        SkipSpace();
        if (*at != '0' && *at != '1') return false;
        value = *at++ == '1';
        return true;
    }
    char ReadCommand() {
        SkipSpace();
        return isalpha(static_cast<unsigned char>(*at)) ? *at++ : 0;
    }
    std::string ReadWord() {
        SkipSpace();
        const char* start = at;
        while (isalpha(static_cast<unsigned char>(*at))) at++;
        return {start, at};
    }
    // Moves on only when the character is there, so callers can test for a '%' or a bracket and go
    // on with something else if it is missing.
    bool Skip(char c) {
        SkipSpace();
        if (*at != c) return false;
        at++;
        return true;
    }

  private:
    const char* at;
};

// Gathers the subpaths of one element, in its own coordinates.
class PathBuilder {
  public:
    // Ends the subpath before it as an open one. The new point alone draws nothing until a curve
    // follows.
    void MoveTo(SvgPoint p) {
        End(false);
        points = {p};
    }
    void LineTo(SvgPoint p) {
        SvgPoint from = Current();
        // Control points at the thirds make a straight curve with no bend at all: from 0 to 3 they
        // are 1 and 2. FlattenSvgPath then needs a single step for it.
        CubicTo({from.x + (p.x - from.x) / 3, from.y + (p.y - from.y) / 3},
                {p.x - (p.x - from.x) / 3, p.y - (p.y - from.y) / 3}, p);
    }
    void CubicTo(SvgPoint c1, SvgPoint c2, SvgPoint p) {
        // A curve without a move before it starts at the origin. This keeps the rule that points
        // is either empty or one start followed by three points for each curve.
        if (points.empty()) points.push_back({0, 0});
        points.insert(points.end(), {c1, c2, p});
    }
    void QuadraticTo(SvgPoint c, SvgPoint p) {
        SvgPoint from = Current();
        // The same curve written as a cubic, with control points two thirds of the way from each
        // end to the old one: ends 0 and 6 with control 3 give 2 and 4.
        CubicTo({from.x + 2 * (c.x - from.x) / 3, from.y + 2 * (c.y - from.y) / 3},
                {p.x + 2 * (c.x - p.x) / 3, p.y + 2 * (c.y - p.y) / 3}, p);
    }
    void ArcTo(float radiusX, float radiusY, float rotation, bool large, bool sweep, SvgPoint p);
    void Close() {
        if (points.empty()) return;
        // Copies, since LineTo may move the vector's storage and End empties it.
        SvgPoint start = points.front(), end = points.back();
        // After this the last point equals the first exactly, so a closed path already holds its
        // closing line and AddStroke needn't add one.
        if (start.x != end.x || start.y != end.y) LineTo(start);
        End(true);
        points = {start};  // what follows without a move begins here
    }
    SvgPoint Current() const { return points.empty() ? SvgPoint{0, 0} : points.back(); }

    // Call it once, when the element is complete: the matrix is applied to the stored points in
    // place and the paths are moved out.
    std::vector<SvgPath> Take(const Matrix& matrix) {
        End(false);
        for (SvgPath& path : paths) {
            path.minX = path.minY = INFINITY;
            path.maxX = path.maxY = -INFINITY;
            for (SvgPoint& point : path.points) {
                point = matrix.Apply(point);
                // The box takes in control points too. A cubic never leaves the hull of its four
                // points, so the box surely holds the curve but may be larger than it.
                path.minX = std::min(path.minX, point.x);
                path.minY = std::min(path.minY, point.y);
                path.maxX = std::max(path.maxX, point.x);
                path.maxY = std::max(path.maxY, point.y);
            }
        }
        // One point that is too far away, infinite or not a number drops its whole subpath; the
        // comparison in IsWithinReach is false for all of these. Removing just the point would
        // break the groups of three.
        std::erase_if(paths, [](const SvgPath& path) {
            return !std::ranges::all_of(path.points,
                                        [](SvgPoint p) { return IsWithinReach(p.x) && IsWithinReach(p.y); });
        });
        return std::move(paths);
    }

  private:
    void End(bool closed) {
        // A lone start is dropped: it comes from a move that nothing followed, or is the one Close
        // leaves behind.
        if (points.size() > 1) paths.push_back({std::move(points), closed});
        points.clear();
    }
    std::vector<SvgPoint> points;
    std::vector<SvgPath> paths;
};

// Takes the rotation in radians. The ends are turned into the ellipse's own axes around the middle
// between them, the centre and the angles are found there, and the arc is then added as cubics of
// at most about a quarter turn.
void PathBuilder::ArcTo(float radiusX, float radiusY, float rotation, bool large, bool sweep, SvgPoint p) {
    SvgPoint from = Current();
    radiusX = std::abs(radiusX);
    radiusY = std::abs(radiusY);
    // The radii are divided by below, so a flat ellipse becomes a line to the end.
    if (radiusX < 1e-6f || radiusY < 1e-6f) return LineTo(p);
    // From end points to the centre, as the format's own notes derive it.
    float sine = std::sin(rotation), cosine = std::cos(rotation);
    float halfX = (from.x - p.x) / 2, halfY = (from.y - p.y) / 2;
    float x = cosine * halfX + sine * halfY, y = -sine * halfX + cosine * halfY;
    float excess = x * x / (radiusX * radiusX) + y * y / (radiusY * radiusY);
    // Nothing is drawn when both ends coincide, as no single ellipse is given by one point. This
    // also keeps the divisor below from being zero, and is why AddEllipse draws two halves.
    if (excess <= 0) return;
    // Above 1 the ellipse is too small to reach both ends and grows until it just does. Radii of 1
    // over a distance of 4 give an excess of 4, so both become 2 and the arc is a half circle.
    if (excess > 1) {
        radiusX *= std::sqrt(excess);
        radiusY *= std::sqrt(excess);
    }
    float rx2 = radiusX * radiusX, ry2 = radiusY * radiusY, divisor = rx2 * y * y + ry2 * x * x;
    // Rounding can make the quotient slightly negative after the radii have grown, and the maximum
    // keeps the root real. Two centres fit the ends; the sign picks the one for which the flags
    // hold.
    float factor = std::sqrt(std::max(0.f, (rx2 * ry2 - divisor) / divisor)) * (large == sweep ? -1.f : 1.f);
    float centreX = factor * radiusX * y / radiusY, centreY = -factor * radiusY * x / radiusX;
    float start = std::atan2((y - centreY) / radiusY, (x - centreX) / radiusX);
    float turn = std::atan2((-y - centreY) / radiusY, (-x - centreX) / radiusX) - start;
    constexpr float FullTurn = 2 * std::numbers::pi_v<float>;
    // The difference of two angles may go the wrong way round. With sweep the angle has to grow,
    // so a turn of -90 degrees becomes 270; without it, 90 becomes -270.
    if (sweep && turn < 0) turn += FullTurn;
    if (!sweep && turn > 0) turn -= FullTurn;

    // The small allowance keeps a half turn at two parts when rounding makes it a hair more than
    // two quarters.
    int parts = std::max(1, int(std::ceil(std::abs(turn) / (FullTurn / 4) - 0.001f)));
    // The usual distance of control points along the tangent for an arc of a unit circle, about
    // 0.552 for a quarter. It has the sign of the step, so the same code serves both directions.
    float step = turn / float(parts), reach = 4.f / 3 * std::tan(step / 4);
    float middleX = (from.x + p.x) / 2, middleY = (from.y + p.y) / 2;
    // Takes a point of the unit circle to the ellipse, turns it back and moves it from the middle
    // of the ends to where the path is.
    auto place = [&](float u, float v) {
        float ellipseX = centreX + radiusX * u, ellipseY = centreY + radiusY * v;
        return SvgPoint{cosine * ellipseX - sine * ellipseY + middleX, sine * ellipseX + cosine * ellipseY + middleY};
    };
    for (int i = 0; i < parts; i++) {
        float a = start + step * float(i), b = a + step;
        // The last part ends at the given point and not at a computed one, so rounding doesn't
        // build up over the arcs and a full ellipse meets its start.
        SvgPoint end = i + 1 == parts ? p : place(std::cos(b), std::sin(b));
        CubicTo(place(std::cos(a) - reach * std::sin(a), std::sin(a) + reach * std::cos(a)),
                place(std::cos(b) + reach * std::sin(b), std::sin(b) - reach * std::cos(b)), end);
    }
}

// Path data up to its first error, as viewers do.
void ReadPathData(const char* text, PathBuilder& path) {
    Scanner scanner(text);
    char command = 0;
    SvgPoint control{0, 0};  // of the curve before, for the smooth ones
    char before = 0;
    while (!scanner.AtEnd()) {
        // Numbers without a letter repeat the command before them, so "L 1 1 2 2" is two lines.
        // Text that doesn't begin with a command ends the reading, and so do numbers after a
        // close, which takes none; without that test the loop would close forever without moving
        // on.
        if (char next = scanner.ReadCommand())
            command = next;
        else if (!command || toupper(command) == 'Z')
            return;
        bool relative = islower(static_cast<unsigned char>(command));
        char kind = char(toupper(command));
        // The point before the command. In a relative curve the control points and the end all
        // count from here, not from each other.
        SvgPoint from = path.Current();
        auto readPoint = [&](SvgPoint& p) {
            if (!scanner.ReadNumber(p.x) || !scanner.ReadNumber(p.y)) return false;
            if (relative) p = {p.x + from.x, p.y + from.y};
            return true;
        };
        SvgPoint c1, c2, p = from;
        switch (kind) {
            case 'M':
                if (!readPoint(p)) return;
                path.MoveTo(p);
                command = relative ? 'l' : 'L';  // further pairs are lines
                break;
            case 'L':
                if (!readPoint(p)) return;
                path.LineTo(p);
                break;
            case 'H':
                if (!scanner.ReadNumber(p.x)) return;
                if (relative) p.x += from.x;
                path.LineTo(p);
                break;
            case 'V':
                if (!scanner.ReadNumber(p.y)) return;
                if (relative) p.y += from.y;
                path.LineTo(p);
                break;
            case 'C':
                if (!readPoint(c1) || !readPoint(c2) || !readPoint(p)) return;
                path.CubicTo(c1, c2, p);
                control = c2;
                break;
            case 'S':
                // Mirrors the last control point at the start so that the curves join smoothly: a
                // start of (10, 0) and a control of (8, 4) give (12, -4). After any other kind of
                // command the control is the start itself. It has to be worked out before control
                // is replaced.
                c1 = before == 'C' || before == 'S' ? SvgPoint{2 * from.x - control.x, 2 * from.y - control.y} : from;
                if (!readPoint(c2) || !readPoint(p)) return;
                path.CubicTo(c1, c2, p);
                control = c2;
                break;
            case 'Q':
                if (!readPoint(control) || !readPoint(p)) return;
                path.QuadraticTo(control, p);
                break;
            case 'T':
                // Stored even when there was no quadratic curve before, since a further T mirrors
                // this point in turn.
                control =
                    before == 'Q' || before == 'T' ? SvgPoint{2 * from.x - control.x, 2 * from.y - control.y} : from;
                if (!readPoint(p)) return;
                path.QuadraticTo(control, p);
                break;
            case 'A': {
                float radiusX, radiusY, degrees;
                bool large, sweep;
                if (!scanner.ReadNumber(radiusX) || !scanner.ReadNumber(radiusY) || !scanner.ReadNumber(degrees) ||
                    !scanner.ReadFlag(large) || !scanner.ReadFlag(sweep) || !readPoint(p))
                    return;
                path.ArcTo(radiusX, radiusY, degrees * std::numbers::pi_v<float> / 180, large, sweep, p);
                break;
            }
            case 'Z':
                path.Close();
                break;
            default:
                return;
        }
        // Set after the switch, so that S and T above still see the command before them.
        before = kind;
    }
}

// Reads steps such as "translate(10 0) scale(2)" from left to right, and the rightmost is the
// first to act on a point. At a fault in the syntax the steps before it remain; an unknown name
// counts as no change.
Matrix ReadTransform(const char* text) {
    Matrix result;
    Scanner scanner(text);
    while (!scanner.AtEnd()) {
        std::string name = scanner.ReadWord();
        if (name.empty() || !scanner.Skip('(')) break;
        // Zeros stand for numbers left out: translate(5) moves only across, and rotate with one
        // number turns around the origin.
        float v[6] = {};
        int count = 0;
        while (count < 6 && scanner.ReadNumber(v[count])) count++;
        if (!scanner.Skip(')')) break;
        constexpr float Degree = std::numbers::pi_v<float> / 180;
        Matrix step;
        if (name == "matrix" && count == 6) {
            step = {v[0], v[1], v[2], v[3], v[4], v[5]};
        } else if (name == "translate") {
            step = {1, 0, 0, 1, v[0], v[1]};
        } else if (name == "scale") {
            // One number scales both ways; a zero from the array would flatten the shape.
            step = {v[0], 0, 0, count > 1 ? v[1] : v[0], 0, 0};
        } else if (name == "rotate") {
            float sine = std::sin(v[0] * Degree), cosine = std::cos(v[0] * Degree);
            Matrix turn{cosine, sine, -sine, cosine, 0, 0};
            // Moves the centre to the origin, turns, and moves it back, read from the right. With
            // rotate(90 10 0) the point (10, 0) stays where it is.
            step = Matrix{1, 0, 0, 1, v[1], v[2]}.Times(turn).Times({1, 0, 0, 1, -v[1], -v[2]});
        } else if (name == "skewX") {
            step.c = std::tan(v[0] * Degree);
        } else if (name == "skewY") {
            step.b = std::tan(v[0] * Degree);
        }
        result = result.Times(step);
    }
    return result;
}

// A length in pixels, at 96 to the inch; percentages are of the reference.
float ReadLength(const char* text, float reference, float normal) {
    Scanner scanner(text);
    float value;
    // Missing or unreadable text gives the normal value, so each caller chooses its own default.
    if (!scanner.ReadNumber(value)) return normal;
    if (scanner.Skip('%')) return value / 100 * reference;
    static const std::map<std::string, float> units = {{"mm", 96 / 25.4f}, {"cm", 96 / 2.54f}, {"in", 96},
                                                       {"pt", 96 / 72.f},  {"pc", 16},         {"px", 1}};
    auto unit = units.find(scanner.ReadWord());
    // "1in" gives 96 and "25.4mm" the same, within rounding. A unit that isn't in the table counts
    // as pixels.
    return unit == units.end() ? value : value * unit->second;
}

// Names must match exactly, and text that fits none of the forms keeps the inherited colour.
Color ReadPaint(const std::string& text, const Color& inherited) {
    static const std::map<std::string, Color> names = {
        {"none", Rgb(0, 0, 0, 0)},     {"transparent", Rgb(0, 0, 0, 0)}, {"black", Rgb(0, 0, 0)},
        {"white", Rgb(255, 255, 255)}, {"red", Rgb(255, 0, 0)},          {"green", Rgb(0, 128, 0)},
        {"blue", Rgb(0, 0, 255)},      {"yellow", Rgb(255, 255, 0)},     {"gray", Rgb(128, 128, 128)},
        {"grey", Rgb(128, 128, 128)},  {"cyan", Rgb(0, 255, 255)},       {"magenta", Rgb(255, 0, 255)},
        {"currentColor", Rgb(0, 0, 0)}};
    if (auto name = names.find(text); name != names.end()) return name->second;
    if (text.rfind("#", 0) == 0 && text.size() == 4) {
        // Each digit of the short form stands for two: "#f80" becomes "ff8800". The zeros end the
        // string.
        const char digits[8] = {text[1], text[1], text[2], text[2], text[3], text[3], 0, 0};
        Color color = inherited;
        ParseHexColour(digits, color);
        return color;
    }
    if (text.rfind("#", 0) == 0) {
        Color color;
        if (!ParseHexColour(text.c_str(), color)) return inherited;
        return ScaledColor({color.r, color.g, color.b, 1}, color.a);
    }
    if (text.rfind("rgb(", 0) == 0) {
        Scanner scanner(text.c_str() + 4);
        float part[3] = {};
        for (float& value : part) {
            scanner.ReadNumber(value);
            // Each part chooses its own scale: in "rgb(255, 50%, 0)" they come to 1, 0.5 and 0. A
            // part that can't be read stays 0.
            value /= scanner.Skip('%') ? 100 : 255;
        }
        return {part[0], part[1], part[2], 1};
    }
    return inherited;
}

// Passes over names it doesn't know, which lets ReadStyle send it every attribute of an element. A
// number that can't be read leaves the style as it was.
void ApplyProperty(const std::string& name, const std::string& value, Style& style) {
    auto number = [&](float& target) {
        Scanner scanner(value.c_str());
        float read;
        if (!scanner.ReadNumber(read)) return;
        target = scanner.Skip('%') ? read / 100 : read;
    };
    if (name == "fill") style.fill = ReadPaint(value, style.fill);
    if (name == "stroke") style.stroke = ReadPaint(value, style.stroke);
    if (name == "fill-opacity") number(style.fillOpacity);
    if (name == "stroke-opacity") number(style.strokeOpacity);
    if (name == "stroke-width") style.strokeWidth = ReadLength(value.c_str(), 0, style.strokeWidth);
    if (name == "fill-rule") style.evenOdd = value == "evenodd";
    if (name == "opacity") {
        float own = 1;
        number(own);
        // Multiplied and not replaced: a shape of 0.5 in a group of 0.5 ends at 0.25. For the same
        // reason nothing inside an element with display none can become visible again.
        style.opacity *= own;
    }
    if (name == "display" && value == "none") style.opacity = 0;
}

std::string Trimmed(const std::string& text) {
    size_t start = text.find_first_not_of(" \t\r\n"), end = text.find_last_not_of(" \t\r\n");
    // Text of nothing but blanks has no first character to cut from and gives an empty string.
    return start == std::string::npos ? "" : text.substr(start, end - start + 1);
}

void ReadStyle(const pugi::xml_node& node, Style& style) {
    for (const pugi::xml_attribute& attribute : node.attributes())
        ApplyProperty(attribute.name(), Trimmed(attribute.value()), style);
    // It outranks the others, wherever it stands.
    const std::string text = node.attribute("style").value();
    for (size_t start = 0; start < text.size();) {
        // The last declaration may lack its semicolon, so a search that finds none stops at the
        // end of the text. A colon beyond the end belongs to a later declaration, which is how
        // empty pieces as in "fill:red;;stroke:blue" are skipped.
        size_t end = std::min(text.find(';', start), text.size()), colon = text.find(':', start);
        if (colon < end)
            ApplyProperty(Trimmed(text.substr(start, colon - start)), Trimmed(text.substr(colon + 1, end - colon - 1)),
                          style);
        start = end + 1;
    }
}

void AddEllipse(PathBuilder& path, float x, float y, float radiusX, float radiusY) {
    path.MoveTo({x + radiusX, y});
    path.ArcTo(radiusX, radiusY, 0, false, true, {x - radiusX, y});
    path.ArcTo(radiusX, radiusY, 0, false, true, {x + radiusX, y});
    path.Close();
}

class Reader {
  public:
    explicit Reader(SvgImage& image) : image(image) {}

    void ReadRoot(const pugi::xml_node& root) {
        float box[4] = {};
        Scanner scanner(root.attribute("viewBox").value());
        bool hasBox = true;
        for (float& value : box) hasBox = hasBox && scanner.ReadNumber(value);
        hasBox = hasBox && box[2] > 0 && box[3] > 0;
        // Without a width or height the box gives the size, and percentages are of the box. With
        // neither, the side is 0 for now and is found from the shapes below.
        image.width = ReadLength(root.attribute("width").value(), box[2], box[2]);
        image.height = ReadLength(root.attribute("height").value(), box[3], box[3]);
        // Has to be set before the children are read, as their percentages refer to it.
        view = hasBox ? SvgPoint{box[2], box[3]} : SvgPoint{image.width, image.height};
        Matrix matrix;
        if (hasBox && image.width > 0 && image.height > 0) {
            // The smaller factor fits the whole box into the picture, and what is left over is
            // shared between both sides. A box of 100 x 50 in a picture of 200 x 200 is doubled
            // and moved down by 50.
            float scale = std::min(image.width / box[2], image.height / box[3]);
            matrix = {scale,
                      0,
                      0,
                      scale,
                      (image.width - box[2] * scale) / 2 - box[0] * scale,
                      (image.height - box[3] * scale) / 2 - box[1] * scale};
        }
        ReadChildren(root, matrix, {}, 0);
        // If either side is still missing, both are widened to cover the boxes of all paths, which
        // are in pixels by now.
        if (image.width <= 0 || image.height <= 0) {
            for (const SvgShape& shape : image.shapes)
                for (const SvgPath& path : shape.paths) {
                    image.width = std::max(image.width, path.maxX);
                    image.height = std::max(image.height, path.maxY);
                }
        }
    }

  private:
    void ReadChildren(const pugi::xml_node& parent, const Matrix& matrix, Style style, int depth) {
        constexpr int DeepestGroup = 64;
        // The style is this call's own copy, so the parent's properties reach its children without
        // changing the caller's.
        ReadStyle(parent, style);
        for (const pugi::xml_node& node : parent.children()) {
            std::string name = node.name();
            // What these hold isn't drawn where it stands, only when something refers to it.
            if (name == "defs" || name == "symbol" || name == "clipPath" || name == "mask" || name == "pattern")
                continue;
            Matrix own = matrix.Times(ReadTransform(node.attribute("transform").value()));
            // Limits the recursion for deeply nested files. A group below the limit goes to
            // ReadShape, which doesn't know its name and leaves it out with all it holds.
            if ((name == "g" || name == "svg" || name == "a" || name == "switch") && depth < DeepestGroup)
                ReadChildren(node, own, style, depth + 1);
            else
                ReadShape(node, name, own, style);
        }
    }

    void ReadShape(const pugi::xml_node& node, const std::string& name, const Matrix& matrix, Style style) {
        auto length = [&](const char* attribute, float whole) {
            return ReadLength(node.attribute(attribute).value(), whole, 0);
        };
        auto x = [&](const char* attribute) { return length(attribute, view.x); };
        auto y = [&](const char* attribute) { return length(attribute, view.y); };
        PathBuilder path;
        if (name == "path") {
            ReadPathData(node.attribute("d").value(), path);
        } else if (name == "rect") {
            ReadRect(path, x("x"), y("y"), x("width"), y("height"), x("rx"), y("ry"));
        } else if (name == "circle") {
            // A percentage of a radius is of the diagonal divided by the root of 2, which for a
            // square view is just its side.
            float radius = length("r", std::hypot(view.x, view.y) / std::numbers::sqrt2_v<float>);
            AddEllipse(path, x("cx"), y("cy"), radius, radius);
        } else if (name == "ellipse") {
            AddEllipse(path, x("cx"), y("cy"), x("rx"), y("ry"));
        } else if (name == "line") {
            path.MoveTo({x("x1"), y("y1")});
            path.LineTo({x("x2"), y("y2")});
        } else if (name == "polygon" || name == "polyline") {
            Scanner scanner(node.attribute("points").value());
            SvgPoint point;
            // Stops at the first pair that isn't complete, so an odd number at the end is ignored.
            for (bool first = true; scanner.ReadNumber(point.x) && scanner.ReadNumber(point.y); first = false)
                first ? path.MoveTo(point) : path.LineTo(point);
            if (name == "polygon") path.Close();
        } else {
            return;
        }
        SvgShape shape;
        shape.paths = path.Take(matrix);
        if (shape.paths.empty()) return;
        ReadStyle(node, style);
        shape.id = node.attribute("id").value();
        shape.fill = ScaledColor(style.fill, std::clamp(style.fillOpacity * style.opacity, 0.f, 1.f));
        shape.stroke = ScaledColor(style.stroke, std::clamp(style.strokeOpacity * style.opacity, 0.f, 1.f));
        // The points have been through the matrix already but the width hasn't, so it grows by the
        // mean factor.
        shape.strokeWidth = style.strokeWidth * matrix.Scale();
        if (!IsWithinReach(shape.strokeWidth)) shape.strokeWidth = 0;
        shape.evenOdd = style.evenOdd;
        image.shapes.push_back(std::move(shape));
    }

    static void ReadRect(PathBuilder& path, float x, float y, float width, float height, float radiusX, float radiusY) {
        if (width <= 0 || height <= 0) return;
        // A corner radius given for one direction serves for both. With none at all they stay 0,
        // and ArcTo adds lines without length that leave the outline as it is.
        if (radiusX <= 0) radiusX = radiusY;
        if (radiusY <= 0) radiusY = radiusX;
        // Two corners share each side, so none may take more than half: a radius of 8 on a width
        // of 10 becomes 5.
        radiusX = std::clamp(radiusX, 0.f, width / 2);
        radiusY = std::clamp(radiusY, 0.f, height / 2);
        float right = x + width, bottom = y + height;
        path.MoveTo({x + radiusX, y});
        path.LineTo({right - radiusX, y});
        path.ArcTo(radiusX, radiusY, 0, false, true, {right, y + radiusY});
        path.LineTo({right, bottom - radiusY});
        path.ArcTo(radiusX, radiusY, 0, false, true, {right - radiusX, bottom});
        path.LineTo({x + radiusX, bottom});
        path.ArcTo(radiusX, radiusY, 0, false, true, {x, bottom - radiusY});
        path.LineTo({x, y + radiusY});
        path.ArcTo(radiusX, radiusY, 0, false, true, {x + radiusX, y});
        path.Close();
    }

    SvgImage& image;
    SvgPoint view{0, 0};  // its width and height in the units of the shapes
};
}  // namespace

std::optional<SvgImage> ParseSvg(const char* text, size_t size) {
    pugi::xml_document document;
    if (!document.load_buffer(text, size)) return {};
    pugi::xml_node root = document.child("svg");
    if (!root) return {};
    SvgImage image;
    Reader(image).ReadRoot(root);
    // RasterizeSvg divides by these sides, so they must be positive, and neither they nor their
    // inverses may be huge. A side that isn't a number fails here as well.
    for (float side : {image.width, image.height})
        if (side <= 0 || !IsWithinReach(side) || !IsWithinReach(1 / side)) return {};
    return image;
}

std::optional<SvgImage> ParseSvgFile(const std::string& name) {
    std::vector<uint8_t> data;
    // A missing file and one that can't be parsed both give nothing; only the warning tells them
    // apart.
    if (!ReadWholeFile(name.c_str(), data)) {
        LogWarning("Outlines not found: %s\n", name.c_str());
        return {};
    }
    auto image = ParseSvg(reinterpret_cast<const char*>(data.data()), data.size());
    if (!image) LogWarning("Outlines can't be read: %s\n", name.c_str());
    return image;
}

std::vector<SvgPoint> FlattenSvgPath(const SvgPath& path, float tolerance) {
    std::vector<SvgPoint> points;
    if (path.points.empty()) return points;
    points.push_back(path.points.front());
    // Each curve starts at the end of the one before, hence steps of three. An end is added once,
    // as the last point of its own curve.
    for (size_t i = 0; i + 3 < path.points.size(); i += 3) {
        const SvgPoint* p = &path.points[i];
        // The second differences bound how far a curve strays from its chords.
        float bendX = std::max(std::abs(p[0].x - 2 * p[1].x + p[2].x), std::abs(p[1].x - 2 * p[2].x + p[3].x));
        float bendY = std::max(std::abs(p[0].y - 2 * p[1].y + p[2].y), std::abs(p[1].y - 2 * p[2].y + p[3].y));
        // The error falls with the square of the number of steps, hence the root. A bend of 3 with
        // a tolerance of 0.25 gives the root of 9, so 3 steps; a straight curve has no bend and
        // gets 1. The upper limit bounds the work for huge curves.
        int steps = int(std::clamp(std::ceil(std::sqrt(0.75f * std::hypot(bendX, bendY) / tolerance)), 1.f, 256.f));
        for (int step = 1; step < steps; step++) {
            float t = float(step) / float(steps), s = 1 - t;
            float w0 = s * s * s, w1 = 3 * s * s * t, w2 = 3 * s * t * t, w3 = t * t * t;
            points.push_back({w0 * p[0].x + w1 * p[1].x + w2 * p[2].x + w3 * p[3].x,
                              w0 * p[0].y + w1 * p[1].y + w2 * p[2].y + w3 * p[3].y});
        }
        points.push_back(p[3]);
    }
    return points;
}
