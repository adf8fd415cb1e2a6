#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <png.h>
#include <thread>

#include "noise.h"
#include "palette.h"
#include "pictures.h"

// The menu's slides: the Earth at night from a low orbit, a cold rim, warm cities. The right third lies under glass and
// leaves room for the menu's buttons.

constexpr int kWide = 1920, kHigh = 1080;
constexpr double kPanel = 1270;
constexpr double kMiddle = kPanel / 2;  // of what stays clear

struct V3 {
    double x, y, z;
    V3 operator+(V3 o) const { return {x + o.x, y + o.y, z + o.z}; }
    V3 operator-(V3 o) const { return {x - o.x, y - o.y, z - o.z}; }
    V3 operator*(double f) const { return {x * f, y * f, z * f}; }
};
static double Dot(V3 a, V3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
static V3 Cross(V3 a, V3 b) { return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x}; }
static V3 Unit(V3 a) { return a * (1 / std::sqrt(Dot(a, a))); }
static V3 Place(double latitude, double longitude) {
    const double f = std::acos(-1) / 180, a = latitude * f, o = longitude * f;
    return {std::cos(a) * std::cos(o), std::cos(a) * std::sin(o), std::sin(a)};
}

// A map of the whole Earth, its left edge at 180 degrees west.
struct EarthMap {
    int width = 0, height = 0, channels = 0;
    std::vector<unsigned char> bytes;

    double At(V3 p, int channel) const {
        const double turn = 1 / (2 * std::acos(-1));
        const double u = (std::atan2(p.y, p.x) * turn + 0.5) * width - 0.5;
        const double v = (0.5 - std::asin(std::clamp(p.z, -1.0, 1.0)) * 2 * turn) * height - 0.5;
        const int x = int(std::floor(u)), y = int(std::floor(v));
        auto get = [&](int i, int k) {
            i = (i % width + width) % width, k = std::clamp(k, 0, height - 1);
            return bytes[(size_t(k) * width + i) * channels + channel] / 255.0;
        };
        const double fx = u - x, fy = v - y;
        return (get(x, y) * (1 - fx) + get(x + 1, y) * fx) * (1 - fy) +
               (get(x, y + 1) * (1 - fx) + get(x + 1, y + 1) * fx) * fy;
    }
};

static EarthMap ReadMap(const std::string& path, bool land) {
    std::FILE* file = std::fopen(path.c_str(), "rb");
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    if (!file || setjmp(png_jmpbuf(png))) {
        std::fprintf(stderr, "Cannot read %s\n", path.c_str());
        std::exit(1);
    }
    png_init_io(png, file);
    png_read_info(png, info);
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
    if (land)  // numbers of regions, 255 for none
        for (unsigned char& b : map.bytes) b = b == 255 ? 0 : 255;
    return map;
}

struct Arc {
    double fromLatitude, fromLongitude, toLatitude, toLongitude;
    double height, flown;  // in radii; the part of the way behind it
};
struct View {
    double latitude, longitude, altitude, lookLatitude, lookLongitude, angle, roll;
    std::vector<Arc> arcs;
};

struct Camera {
    V3 eye, forward, right, up;
    double lens;
    explicit Camera(const View& v) {
        eye = Place(v.latitude, v.longitude) * (1 + v.altitude);
        forward = Unit(Place(v.lookLatitude, v.lookLongitude) - eye);
        right = Unit(Cross(forward, Unit(eye)));
        up = Cross(right, forward);
        const double a = v.roll * std::acos(-1) / 180;
        const V3 r = right * std::cos(a) + up * std::sin(a);
        up = up * std::cos(a) - right * std::sin(a);
        right = r;
        lens = kHigh / 2.0 / std::tan(v.angle * std::acos(-1) / 360);
    }
    V3 Ray(double x, double y) const { return Unit(forward * lens + right * (x - kMiddle) - up * (y - kHigh / 2.0)); }
    bool Project(V3 p, Point& out) const {
        const V3 d = p - eye;
        const double depth = Dot(d, forward);
        if (depth <= 0) return false;
        // Hidden behind the globe?
        const double b = Dot(eye, d) / Dot(d, d);
        const V3 nearest = eye + d * std::clamp(-b, 0.0, 1.0);
        if (-b < 1 && Dot(nearest, nearest) < 0.998) return false;
        out = {kMiddle + Dot(d, right) / depth * lens, kHigh / 2.0 - Dot(d, up) / depth * lens};
        return true;
    }
};

static void Sky(Canvas& canvas, const Camera& camera, const EarthMap& land, const EarthMap& lights) {
    const V3 sun = Unit(camera.right * 0.75 + camera.forward * 0.9 + camera.up * 0.1);
    canvas.Everywhere([&](double x, double y) {
        double sum[3] = {};
        for (int s = 0; s < 4; s++) {
            const V3 ray = camera.Ray(x + (s % 2) * 0.5 - 0.25, y + (s / 2) * 0.5 - 0.25);
            const double b = Dot(camera.eye, ray), c = Dot(camera.eye, camera.eye) - 1;
            const double nearest = std::sqrt(std::max(0.0, c + 1 - b * b));
            const V3 rim = Unit(camera.eye - ray * b);
            const double dawn = 0.35 + 0.65 * Rise(-0.25, 0.85, Dot(rim, sun));
            double colour[3];
            if (nearest >= 1) {
                const double h = nearest - 1;
                const double thin = std::exp(-h / 0.005), wide = std::exp(-h / 0.02), haze = std::exp(-h / 0.075);
                const double glow[3] = {0.07 * haze + 0.24 * wide + 0.6 * thin, 0.16 * haze + 0.46 * wide + 0.6 * thin,
                                        0.22 * haze + 0.56 * wide + 0.5 * thin};
                const double space[3] = {0.028, 0.042, 0.056};
                for (int i = 0; i < 3; i++) colour[i] = space[i] + glow[i] * dawn;
            } else {
                const double distance = -b - std::sqrt(b * b - c);
                const V3 p = camera.eye + ray * distance;
                const double ground = land.At(p, 0), slant = -Dot(p, ray);
                const double coast = 1 - std::abs(ground * 2 - 1);
                const Ink base = Mixed(Hex(0x0C161D), Hex(0x1C252B), ground);
                const double edge = 0.5 * coast;
                colour[0] = base.r + (0x2C / 255.0 - base.r) * edge;
                colour[1] = base.g + (0x45 / 255.0 - base.g) * edge;
                colour[2] = base.b + (0x51 / 255.0 - base.b) * edge;
                const double air = std::pow(1 - std::clamp(slant, 0.0, 1.0), 5),
                             line = std::pow(1 - std::clamp(slant, 0.0, 1.0), 22);
                const double clear = 1 - 0.8 * air;
                for (int i = 0; i < 3; i++) colour[i] += std::pow(lights.At(p, i), 1.35) * 1.5 * clear;
                colour[0] += dawn * (0.2 * air + 0.5 * line);
                colour[1] += dawn * (0.4 * air + 0.55 * line);
                colour[2] += dawn * (0.52 * air + 0.5 * line);
            }
            for (int i = 0; i < 3; i++) sum[i] += std::min(1.0, colour[i]) / 4;
        }
        return Ink{sum[0], sum[1], sum[2], 1};
    });
}

static void DrawArc(Canvas& canvas, const Camera& camera, const Arc& arc) {
    const V3 a = Place(arc.fromLatitude, arc.fromLongitude), b = Place(arc.toLatitude, arc.toLongitude);
    const double angle = std::acos(std::clamp(Dot(a, b), -1.0, 1.0));
    constexpr int kSteps = 220;
    Point last{};
    bool seen = false;
    for (int i = 0; i <= kSteps; i++) {
        const double t = arc.flown * i / kSteps;
        const V3 ground = (a * std::sin((1 - t) * angle) + b * std::sin(t * angle)) * (1 / std::sin(angle));
        Point now;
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

static void Slide(const View& view, uint32_t seed, const EarthMap& land, const EarthMap& lights,
                  const std::string& path) {
    Canvas canvas(kWide, kHigh);
    const Camera camera(view);
    Sky(canvas, camera, land, lights);
    Dice dice(seed);
    for (int i = 0; i < 420; i++) {
        const Point p{dice.Between(0, kWide), dice.Between(0, kHigh)};
        const V3 ray = camera.Ray(p.x, p.y);
        const double b = Dot(camera.eye, ray), size = 0.5 + 0.7 * std::pow(dice.Next(), 6),
                     light = dice.Between(0.1, 0.55);
        if (Dot(camera.eye, camera.eye) - b * b > 1.06 * 1.06) canvas.Fill(Disc(p, size), Hex(0xCFE4EE, light));
    }
    for (const Arc& arc : view.arcs) DrawArc(canvas, camera, arc);
    canvas.Fill(Rect(kPanel - 40, 0, 40, kHigh), Across(kPanel - 40, Faded(kBlack, 0), kPanel, Faded(kBlack, 0.3)));
    canvas.Fill(Rect(kPanel, 0, kWide - kPanel, kHigh), Hex(0x081117, 0.8));
    canvas.Fill(Rect(kPanel, 0, 1.8, kHigh), Downwards(0, Faded(kCold, 0.65), kHigh, Faded(kFrame, 0.35)));
    SaveJpeg(canvas, path, 92);
}

void DrawSlides(const std::string& root, const std::string& data) {
    const EarthMap land = ReadMap(root + "/tools/earth/earth-regions.png", true);
    const EarthMap lights = ReadMap(root + "/tools/earth/earth-night.png", false);
    const View views[] = {
        {24,
         14,
         0.55,
         47,
         15,
         44,
         -6,
         {{66, -20, 30, 30, 0.1, 0.46},
          {64, -8, 34, 38, 0.11, 0.38},
          {68, 60, 42, 0, 0.12, 0.66},
          {66, 76, 44, 4, 0.13, 0.55}}},
        {20,
         -92,
         0.58,
         41,
         -90,
         44,
         5,
         {{62, -140, 30, -84, 0.1, 0.5}, {60, -60, 34, -112, 0.12, 0.6}, {66, -120, 36, -76, 0.11, 0.4}}},
        {12, 118, 0.55, 36, 121, 44, -6, {{58, 100, 22, 112, 0.1, 0.55}, {60, 140, 30, 122, 0.11, 0.5}}},
        {8, 72, 0.56, 30, 72, 44, 4, {{56, 50, 20, 76, 0.1, 0.6}}},
        {50,
         -34,
         1.15,
         60,
         -28,
         46,
         14,
         {{48, -100, 55, 38, 0.26, 0.38},
          {42, -96, 52, 44, 0.25, 0.55},
          {56, 44, 40, -80, 0.28, 0.42},
          {60, 52, 44, -90, 0.26, 0.6}}}};
    std::vector<std::thread> threads;
    for (int i = 0; i < int(std::size(views)); i++)
        threads.emplace_back(
            [&, i] { Slide(views[i], i + 3, land, lights, data + "/Images/VM/Slide/" + std::to_string(i) + ".jpg"); });
    for (std::thread& thread : threads) thread.join();
}
