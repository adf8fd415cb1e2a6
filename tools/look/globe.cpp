/*
 * Draws a globe of radius 1 around the origin, with z towards the north pole and x towards
 * latitude 0, longitude 0. A Camera turns places of the picture into rays and points in space back
 * into places of the picture, so ground, stars, arcs and circles agree when they share one.
 * DrawEarth follows rays to the ground and looks up its maps through OnMap. Its ink is opaque, so
 * stars and arcs belong after it.
 */
#include "globe.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <numbers>
#include <png.h>

#include "noise.h"
#include "palette.h"

static double Dot(V3 a, V3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
static V3 Cross(V3 a, V3 b) { return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x}; }
static V3 Unit(V3 a) { return a * (1 / std::sqrt(Dot(a, a))); }
V3 Place(double latitude, double longitude) {
    const double f = std::acos(-1) / 180, a = latitude * f, o = longitude * f;
    return {std::cos(a) * std::cos(o), std::cos(a) * std::sin(o), std::sin(a)};
}

OnMap::OnMap(V3 p) {
    constexpr double kTurn = 2 * std::numbers::pi;
    // Longitude 90 east gives 0.25 + 0.5 = 0.75. Longitude 180 can give exactly 1, which the
    // lookups have to take.
    x = std::atan2(p.y, p.x) * (1 / kTurn) + 0.5;
    // The pole at z = 1 gives 0, the equator 0.5. Rounding can push z just past 1, where asin has
    // no answer, hence the clamp.
    y = 0.5 - std::asin(std::clamp(p.z, -1.0, 1.0)) * 2 * (1 / kTurn);
}

static const std::array<double, 256> kShares = [] {
    std::array<double, 256> shares;
    for (int byte = 0; byte < 256; byte++) shares[byte] = byte / 255.0;
    return shares;
}();

std::array<double, 3> EarthMap::At(OnMap place) const {
    // Values belong to the middles of pixels. On a map 4 wide, x = 0.5 gives u = 1.5, halfway
    // between columns 1 and 2.
    const double u = place.x * width - 0.5, v = place.y * height - 0.5;
    const int x = int(std::floor(u)), y = int(std::floor(v));
    const double fx = u - x, fy = v - y;
    // Columns wrap, since both side edges are the same meridian; rows stop at the poles.
    const size_t left = x < 0 ? width - 1 : x, right = x + 1 < width ? x + 1 : 0;
    const unsigned char* above = &bytes[size_t(std::max(y, 0)) * width * channels];
    const unsigned char* below = &bytes[size_t(std::min(y + 1, height - 1)) * width * channels];
    // Room for three channels, so a map must not have more. Those that a grey map lacks stay 0.
    std::array<double, 3> values{};
    for (int c = 0; c < channels; c++) {
        auto get = [&](const unsigned char* row, size_t column) { return kShares[row[column * channels + c]]; };
        values[c] = (get(above, left) * (1 - fx) + get(above, right) * fx) * (1 - fy) +
                    (get(below, left) * (1 - fx) + get(below, right) * fx) * fy;
    }
    return values;
}
// Takes one pixel without blending, because the mean of two region numbers would name some third
// region. The remainder brings x = 1 back to column 0.
int EarthMap::Cell(OnMap place) const {
    const int x = int(place.x * width) % width, y = std::clamp(int(place.y * height), 0, height - 1);
    return bytes[(size_t(y) * width + x) * channels];
}

static EarthMap ReadMap(const std::string& path) {
    std::FILE* file = std::fopen(path.c_str(), "rb");
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    // Errors in the libpng calls below come back to this line. The file is tested first, so a
    // missing one never reaches them.
    if (!file || setjmp(png_jmpbuf(png))) {
        std::fprintf(stderr, "Cannot read %s\n", path.c_str());
        std::exit(1);
    }
    png_init_io(png, file);
    png_read_info(png, info);
    // Gives pixels of 1, 2 or 4 bits a byte each with their value unchanged, so region numbers
    // survive. The update must follow before the layout is asked for. Samples of 16 bits would not
    // fit the buffer below.
    png_set_packing(png);
    png_read_update_info(png, info);
    EarthMap map;
    map.width = int(png_get_image_width(png, info));
    map.height = int(png_get_image_height(png, info));
    map.channels = int(png_get_channels(png, info));
    map.bytes.resize(size_t(map.width) * map.height * map.channels);
    std::vector<png_bytep> rows(map.height);
    for (int y = 0; y < map.height; y++) rows[y] = &map.bytes[size_t(y) * map.width * map.channels];
    png_read_image(png, rows.data());
    png_destroy_read_struct(&png, &info, nullptr);
    std::fclose(file);
    return map;
}

// The land starts as a copy of the regions, which works because regions is declared, and so built,
// before it.
Earth::Earth(const std::string& root)
    : regions(ReadMap(root + "/tools/earth/inputs/regions.png")),
      land(regions),
      lights(ReadMap(root + "/tools/earth/earth-night.png")) {
    // Becomes a plain mask, 255 on land and 0 elsewhere, so that At blends it into a share of
    // land, about 0.5 on a coast.
    for (unsigned char& b : land.bytes) b = b == 255 ? 0 : 255;
}

Camera::Camera(const View& v, double middle, double height) : middle(middle), half(height / 2) {
    eye = Place(v.latitude, v.longitude) * (1 + v.altitude);
    forward = Unit(Place(v.lookLatitude, v.lookLongitude) - eye);
    // The place looked at must not lie straight below the eye: both directions would then be
    // parallel and their cross product has no length.
    right = Unit(Cross(forward, Unit(eye)));
    up = Cross(right, forward);
    const double a = v.roll * std::acos(-1) / 180;
    // Kept apart from right, because the next line still needs the direction before the roll.
    const V3 r = right * std::cos(a) + up * std::sin(a);
    up = up * std::cos(a) - right * std::sin(a);
    right = r;
    // The distance of the picture plane in units of the picture. The angle spans the whole height:
    // 90 degrees over a height of 1080 gives 540 / tan 45 = 540.
    lens = half / std::tan(v.angle * std::acos(-1) / 360);
}
V3 Camera::Ray(double x, double y) const { return Unit(forward * lens + right * (x - middle) - up * (y - half)); }
bool Camera::Project(V3 p, Point& out) const {
    const V3 d = p - eye;
    const double depth = Dot(d, forward);
    // Level with the eye or behind it there is no picture, and out stays untouched.
    if (depth <= 0) return false;
    out = {middle + Dot(d, right) / depth * lens, half - Dot(d, up) / depth * lens};
    // Finds where the line from the eye to p passes closest to the globe's centre. At -b >= 1 that
    // is at p or beyond, so nothing lies between. Eye (2, 0, 0) sees (1, 0, 0), where -b is 2; for
    // (-1, 0, 0) it is 2/3, the line runs through the centre and p is hidden. The limit just below
    // 1 forgives points that graze the rim.
    const double b = Dot(eye, d) / Dot(d, d);
    const V3 nearest = eye + d * std::clamp(-b, 0.0, 1.0);
    return -b >= 1 || Dot(nearest, nearest) >= 0.998;
}

void DrawEarth(Canvas& canvas, const Camera& camera, const Earth& earth, const std::function<Ink(OnMap)>& tint) {
    // The sun is tied to the camera, so the brighter side of the rim is on the right from any
    // viewpoint.
    const V3 sun = Unit(camera.right * 0.75 + camera.forward * 0.9 + camera.up * 0.1);
    canvas.Everywhere([&](double x, double y) {
        double sum[3] = {};
        for (int s = 0; s < 4; s++) {
            const V3 ray = camera.Ray(x + (s % 2) * 0.5 - 0.25, y + (s / 2) * 0.5 - 0.25);
            // The ray meets the globe where t * t + 2 * b * t + c = 0. Its closest distance to the
            // centre, squared, is c + 1 - b * b; below 1 the ray, taken as a full line, hits.
            const double b = Dot(camera.eye, ray), c = Dot(camera.eye, camera.eye) - 1;
            const double nearest = std::sqrt(std::max(0.0, c + 1 - b * b));
            const V3 rim = Unit(camera.eye - ray * b);
            const double dawn = 0.35 + 0.65 * Rise(-0.25, 0.85, Dot(rim, sun));
            double colour[3];
            if (nearest >= 1) {
                const double h = nearest - 1;
                // Three layers of air that fade at different rates. At h = 0.02 about 0.02 of the
                // thin one, 0.37 of the wide one and 0.77 of the haze are left.
                const double thin = std::exp(-h / 0.005), wide = std::exp(-h / 0.02), haze = std::exp(-h / 0.075);
                const double glow[3] = {0.07 * haze + 0.24 * wide + 0.6 * thin, 0.16 * haze + 0.46 * wide + 0.6 * thin,
                                        0.22 * haze + 0.56 * wide + 0.5 * thin};
                const double space[3] = {0.028, 0.042, 0.056};
                for (int i = 0; i < 3; i++) colour[i] = space[i] + glow[i] * dawn;
            } else {
                // The smaller root is the near side of the globe. The root is real, since b * b -
                // c equals 1 - nearest * nearest.
                const double distance = -b - std::sqrt(b * b - c);
                const V3 p = camera.eye + ray * distance;
                const OnMap place(p);
                // The slant is 1 looking straight down and 0 at the rim.
                const double ground = earth.land.At(place)[0], slant = -Dot(p, ray);
                // Peaks at 1 where land and sea share the pixel evenly and is 0 on pure land or
                // sea, which draws the coast line.
                const double coast = 1 - std::abs(ground * 2 - 1);
                const Ink base = Mixed(Hex(0x0C161D), Hex(0x1C252B), ground);
                const double edge = 0.5 * coast;
                colour[0] = base.r + (0x2C / 255.0 - base.r) * edge;
                colour[1] = base.g + (0x45 / 255.0 - base.g) * edge;
                colour[2] = base.b + (0x51 / 255.0 - base.b) * edge;
                const double air = std::pow(1 - std::clamp(slant, 0.0, 1.0), 5),
                             line = std::pow(1 - std::clamp(slant, 0.0, 1.0), 22);
                // Air dims tint and city lights towards the rim, down to a fifth.
                const double clear = 1 - 0.8 * air;
                if (tint) {
                    const Ink over = tint(place);
                    colour[0] += (over.r - colour[0]) * over.a * clear;
                    colour[1] += (over.g - colour[1]) * over.a * clear;
                    colour[2] += (over.b - colour[2]) * over.a * clear;
                }
                const std::array<double, 3> lights = earth.lights.At(place);
                for (int i = 0; i < 3; i++) colour[i] += std::pow(lights[i], 1.35) * 1.5 * clear;
                colour[0] += dawn * (0.2 * air + 0.5 * line);
                colour[1] += dawn * (0.4 * air + 0.55 * line);
                colour[2] += dawn * (0.52 * air + 0.5 * line);
            }
            // Capped before averaging, so that one glaring sample counts for a quarter of the
            // pixel at most.
            for (int i = 0; i < 3; i++) sum[i] += std::min(1.0, colour[i]) / 4;
        }
        return Ink{sum[0], sum[1], sum[2], 1};
    });
}

void DrawStars(Canvas& canvas, const Camera& camera, uint32_t seed) {
    Dice dice(seed);
    for (int i = 0; i < 420; i++) {
        // The numbers are drawn before the test below, so a star that is left out does not shift
        // the ones after it.
        const Point p{dice.Between(0, canvas.width), dice.Between(0, canvas.height)};
        const V3 ray = camera.Ray(p.x, p.y);
        const double b = Dot(camera.eye, ray), size = 0.5 + 0.7 * std::pow(dice.Next(), 6),
                     light = dice.Between(0.1, 0.55);
        // Only rays that pass the centre at more than 1.06 radii get a star, which keeps them off
        // the globe and its brightest air.
        if (Dot(camera.eye, camera.eye) - b * b > 1.06 * 1.06) canvas.Fill(Disc(p, size), Hex(0xCFE4EE, light));
    }
}

void DrawArc(Canvas& canvas, const Camera& camera, const Arc& arc) {
    const V3 a = Place(arc.fromLatitude, arc.fromLongitude), b = Place(arc.toLatitude, arc.toLongitude);
    const double angle = std::acos(std::clamp(Dot(a, b), -1.0, 1.0));
    constexpr int kSteps = 220;
    Point last{};
    bool seen = false;
    for (int i = 0; i <= kSteps; i++) {
        const double t = arc.flown * i / kSteps;
        // Steps evenly along the great circle. The ends must be neither the same place nor
        // opposite ones, as sin(angle) would be 0.
        const V3 ground = (a * std::sin((1 - t) * angle) + b * std::sin(t * angle)) * (1 / std::sin(angle));
        Point now;
        // The height is 0 at both ends and arc.height at t = 0.5. An arc flown to 0.5 therefore
        // stops at its top.
        const bool visible = camera.Project(ground * (1 + arc.height * 4 * t * (1 - t)), now);
        if (visible && seen) {
            const double strength = std::pow(double(i) / kSteps, 1.4);
            canvas.Fill(Line({last, now}, 7), Hex(0xFFB37A, 0.05 * strength));
            canvas.Fill(Line({last, now}, 2.2), Hex(0xF3D3B4, 0.75 * strength));
        }
        last = now, seen = visible;
    }
    if (!seen) return;
    canvas.Shine(Disc(last, 26), Around(last, 0, Hex(0xFFD2A0, 0.55), 26, Hex(0xFFD2A0, 0)));
    canvas.Fill(Disc(last, 3.2), kWhite);
}

Outline GroundCircle(const Camera& camera, double latitude, double longitude, double radius) {
    const V3 centre = Place(latitude, longitude), east = Unit(Cross({0, 0, 1}, centre)), north = Cross(centre, east);
    const double a = radius * std::acos(-1) / 180;
    Outline::Loop loop;
    for (int i = 0; i < 180; i++) {
        const double turn = i * std::acos(-1) / 90;
        Point p;
        // Hidden points keep their projected place, as the answer is ignored; points behind the
        // eye would stay at 0, 0.
        camera.Project(centre * std::cos(a) + (east * std::cos(turn) + north * std::sin(turn)) * std::sin(a), p);
        loop.push_back(p);
    }
    return Outline(loop);
}
