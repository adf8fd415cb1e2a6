/*
 * Paints a rectangle of the world map from the planet's grids. Paint works on a patch that is
 * larger than the piece by a margin: RaiseLand fills in its shares of land and heights, Shade
 * turns the heights into light and slopes, and LandColor and SeaColor give the colours that Paint
 * mixes by the share of land. The steps hand their results on through the Patch, so Shade must
 * follow RaiseLand, and LandColor needs both. Colours are blended as encoded values and become
 * linear light at the end of LandColor and SeaColor.
 */
#include "painter.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <initializer_list>

#include "core/geometry/vector_math.h"
#include "light.h"
#include "noise.h"

namespace {

constexpr float EarthRadiusKm = 6371;
// Shade's widest blur has a radius of 7 and so reaches 21 pixels, and its slopes look one pixel
// further: 22. A wider blur there needs a larger margin, or seams appear between pieces.
constexpr int Margin = 22;  // pixels that the widest blur looks beyond the piece

Rgb32 Hex(uint32_t color) {
    return {float(color >> 16 & 255) / 255, float(color >> 8 & 255) / 255, float(color & 255) / 255};
}
// The colons reach the Mix for single numbers, which this one hides inside the namespace.
Rgb32 Mix(const Rgb32& a, const Rgb32& b, float share) {
    return {::Mix(a.r, b.r, share), ::Mix(a.g, b.g, share), ::Mix(a.b, b.b, share)};
}
Rgb32 Scaled(const Rgb32& c, float r, float g, float b) { return {c.r * r, c.g * g, c.b * b}; }

// Colours at rising values, blended between.
struct Ramp {
    struct Stop {
        float value;
        uint32_t color;
    };
    // The list only points at its stops. They live as long as the ramp because each constant below
    // is built in place with braces.
    std::initializer_list<Stop> stops;

    // Stops must rise. Below the first stop and from the last one on, the end colours hold; the
    // test for the first stop also avoids a division by zero. In OpenLandCool -2.4 lies halfway
    // between -2.9 and -1.9, so it gets half of both colours.
    Rgb32 At(float value) const {
        const Stop* last = stops.begin();
        for (const Stop& stop : stops) {
            if (value < stop.value)
                return &stop == last
                           ? Hex(stop.color)
                           : Mix(Hex(last->color), Hex(stop.color), (value - last->value) / (stop.value - last->value));
            last = &stop;
        }
        return Hex(last->color);
    }
};

// The open land ramps are read by wetness, a binary logarithm that is 0 where rain meets the need.
// Forest, Fields and Tundra are read by the year's mean temperature, Sea by a lightness from 0 to
// 1.
const Ramp OpenLandCool{{{-2.9f, 0x938460}, {-1.9f, 0x867a58}, {-1, 0x777451}, {-0.2f, 0x656a4b}}};
const Ramp OpenLandHot{{{-4.6f, 0x9a8b66}, {-3.2f, 0x938460}, {-2.3f, 0x867a58}, {-1.3f, 0x6c6947}, {-0.1f, 0x656a4b}}};
const Ramp Forest{{{2, 0x414c3d}, {9, 0x465438}, {17, 0x465438}, {24, 0x384a35}}};
const Ramp Fields{{{4, 0x6f7150}, {12, 0x7b7955}, {24, 0x747350}}};
const Ramp Tundra{{{4, 0x6c6e64}, {10, 0x6d6d5b}}};
const Ramp Sea{{{0, 0x0d1820}, {0.12f, 0x101e27}, {0.35f, 0x15262f}, {0.65f, 0x1c323c}, {1, 0x243d47}}};

// How light the sea is at a depth in metres.
float Shelf(float depth) {
    static constexpr std::array<std::array<float, 2>, 9> steps{{{0, 1},
                                                                {60, 0.8f},
                                                                {180, 0.62f},
                                                                {500, 0.45f},
                                                                {1500, 0.33f},
                                                                {2800, 0.24f},
                                                                {4000, 0.14f},
                                                                {5200, 0.05f},
                                                                {6500, 0}}};
    // Starts at 1 because a step is blended with the one before it. A depth of 120 m is halfway
    // from 60 to 180 and gives 0.71.
    for (size_t i = 1; i < steps.size(); i++)
        if (depth < steps[i][0])
            return ::Mix(steps[i - 1][1], steps[i][1], (depth - steps[i - 1][0]) / (steps[i][0] - steps[i - 1][0]));
    return 0;
}

struct Place {
    float x, y, z;  // on the globe, in km from its centre
};
// The noise is looked up at these points in space rather than on the map, so it neither breaks
// where the map's left and right edges meet nor stretches towards the poles.
Place OnGlobe(double u, double v) {
    float longitude = float(u) * 2 * Pi, latitude = (0.5f - float(v)) * Pi;
    float ring = std::cos(latitude) * EarthRadiusKm;
    return {std::cos(longitude) * ring, std::sin(longitude) * ring, std::sin(latitude) * EarthRadiusKm};
}

// A small picture blurred for the pieces alone; it doesn't wrap.
std::vector<float> BlurPatch(const std::vector<float>& from, int width, int height, float radius) {
    // Three radii hold nearly the whole bell curve. Only one half of it is stored, so all weights
    // but the middle one count twice in the sum.
    int reach = std::max(1, int(std::ceil(radius * 3)));
    std::vector<float> weights(size_t(reach) + 1);
    float sum = 0;
    for (int i = 0; i <= reach; i++) {
        weights[size_t(i)] = std::exp(-0.5f * float(i * i) / (radius * radius));
        sum += weights[size_t(i)] * (i ? 2 : 1);
    }
    for (float& weight : weights) weight /= sum;
    std::vector<float> across(from.size()), result(from.size());
    for (int y = 0; y < height; y++) {
        const float* row = &from[size_t(y) * size_t(width)];
        float* to = &across[size_t(y) * size_t(width)];
        for (int i = -reach; i <= reach; i++) {
            float weight = weights[size_t(std::abs(i))];
            // Pixels beyond the left and right edges are left out, so columns near them come out
            // too low. The margin keeps those columns out of the painted piece.
            for (int x = std::max(0, -i), end = std::min(width, width - i); x < end; x++) to[x] += weight * row[x + i];
        }
    }
    for (int y = 0; y < height; y++) {
        float* to = &result[size_t(y) * size_t(width)];
        for (int i = -reach; i <= reach; i++) {
            // Above and below, the edge row is repeated instead, which keeps the full weight.
            const float* row = &across[size_t(std::clamp(y + i, 0, height - 1)) * size_t(width)];
            float weight = weights[size_t(std::abs(i))];
            for (int x = 0; x < width; x++) to[x] += weight * row[x];
        }
    }
    return result;
}

}  // namespace

// A piece of the map with its margin.
struct Painter::Patch {
    // In pixels of the whole map, margin included. The corner may lie outside the map: columns
    // wrap and rows are held at the poles.
    int left, top, width, height;
    // While this is false, Shade is skipped and the light and slopes stay empty, so LandColor must
    // not be called.
    bool anyLand = false;
    std::vector<float> land;  // share of each pixel that is land
    // Metres, never below 0, and 0 where there is no land.
    std::vector<float> raised;
    std::vector<float> light;  // from -1 in the shade to 1 on slopes that face the light
    // Metres of rise per metre of ground, without the exaggeration used for the light.
    std::vector<float> slopeEast, slopeSouth;

    size_t Index(int column, int row) const { return size_t(row) * size_t(width) + size_t(column); }
};

// The planet is kept by reference and must outlive the painter. A pixel's size holds at the
// equator: a map 8192 wide has pixels of about 4.9 km. m_seaRelief is computed from m_kmPerPixel,
// which therefore has to stay declared before it.
Painter::Painter(const Planet& planet, int width)
    : m_planet(planet),
      m_land(planet.coasts, width),
      m_width(width),
      m_height(width / 2),
      m_kmPerPixel(2 * Pi * EarthRadiusKm / float(width)),
      m_seaRelief(9 * std::pow(m_kmPerPixel / 5, 0.35f)) {}

// Land and its height, with the fine relief that no survey of this size holds: ridges of 17 km and less, as rough as
// the country round them.
void Painter::RaiseLand(Patch& patch) const {
    patch.land.resize(size_t(patch.width) * size_t(patch.height));
    patch.raised.resize(patch.land.size());
    for (int row = 0; row < patch.height; row++) {
        int y = std::clamp(patch.top + row, 0, m_height - 1);
        double v = (y + 0.5) / m_height;
        float* land = &patch.land[patch.Index(0, row)];
        m_land.FillRow(y, patch.left, patch.width, land);
        for (int column = 0; column < patch.width; column++) {
            double u = (patch.left + column + 0.5) / m_width;
            u -= std::floor(u);
            // 0.83 is about 59 degrees south. From there on floating ice counts as land; LandColor
            // and MakeSea use the same limit, and the three must change together.
            if (v > 0.83) land[column] = std::max(land[column], m_planet.shelves.Linear(u, v));
            if (land[column] <= 0) continue;
            patch.anyLand = true;
            float height = m_planet.height.Cubic(u, v);
            float rough = m_planet.roughness.Linear(u, v);
            // On smoother ground than this the ridges could add no more than about 1.6 m, so the
            // costly noise is left out.
            if (rough > 2) {
                Place place = OnGlobe(u, v);
                float ridges = 0, weight = 1;
                for (float size : {17.f, 8.5f, 4.6f}) {
                    // Ridges fade out as they shrink from two pixels to one, below which they
                    // would only flicker. With pixels of 5 km the 17 km ridges show fully, those
                    // of 8.5 km at 0.7 and those of 4.6 km not at all.
                    float visible = std::clamp(size / m_kmPerPixel - 1, 0.f, 1.f);
                    // The noise counts by its distance from zero, so its zero lines become sharp
                    // crests.
                    if (visible > 0)
                        ridges += visible * weight *
                                  (0.75f - std::abs(GradientNoise(place.x / size, place.y / size, place.z / size,
                                                                  unsigned(size))));
                    weight *= weight == 1 ? 0.62f : 0.677f;
                }
                // Finer pixels make the same ridge steeper to the eye, so it is lowered: to half
                // at 1.25 km a pixel.
                height += 0.52f * rough * ridges * std::min(std::pow(m_kmPerPixel / 5, 0.5f), 1.f);
            }
            // Cubic lookup and ridges can both dip below the sea.
            patch.raised[patch.Index(column, row)] = std::max(height, 0.f);
        }
    }
}

// Light from the north-west, 35 degrees high, on the relief seen at three widths.
void Painter::Shade(Patch& patch) const {
    struct Width {
        float radius, weight, steepness;
    };
    // Radii are in pixels. A wider blur flattens the ground, which its greater steepness makes up
    // for.
    static constexpr Width widths[] = {{0.55f, 0.62f, 1.6f}, {2.2f, 0.36f, 2.9f}, {7, 0.22f, 5.5f}};
    // Flat is the light that level ground gets; side is the part of the light that comes from the
    // west and, equally, from the north.
    const float flat = std::sin(35 * Pi / 180), side = std::cos(35 * Pi / 180) * std::sqrt(0.5f);
    const float scale = 14 * std::pow(m_kmPerPixel / 5, 0.35f);
    patch.light.assign(patch.raised.size(), 0);
    patch.slopeEast.assign(patch.raised.size(), 0);
    patch.slopeSouth.assign(patch.raised.size(), 0);
    for (const Width& width : widths) {
        std::vector<float> soft = BlurPatch(patch.raised, patch.width, patch.height, width.radius);
        // The outermost ring has no neighbours on one side and keeps its zeros.
        for (int row = 1; row + 1 < patch.height; row++) {
            double latitude = (0.5 - (patch.top + row + 0.5) / m_height) * Pi;
            // The two neighbours are two pixels apart. Columns narrow towards the poles, to half
            // at 60 degrees; the lower limit keeps the division sound at the poles and in margin
            // rows beyond them.
            float metres = 2000 * m_kmPerPixel, narrow = std::max(float(std::cos(latitude)), 0.02f);
            for (int column = 1; column + 1 < patch.width; column++) {
                size_t i = patch.Index(column, row);
                float east = (soft[i + 1] - soft[i - 1]) / (metres * narrow);
                float south = (soft[i + size_t(patch.width)] - soft[i - size_t(patch.width)]) / metres;
                // Only the sharpest width gives the slopes that Paint hands out, and they must be
                // taken before the next line exaggerates them.
                if (&width == widths) patch.slopeEast[i] = east, patch.slopeSouth[i] = south;
                east *= scale * width.steepness, south *= scale * width.steepness;
                // The cosine between the light and the ground's normal. Ground that rises to the
                // east or south faces the light.
                float light = (side * (east + south) + flat) / std::sqrt(1 + east * east + south * south);
                // Level ground adds 0 and full shade takes off the whole weight, so plains keep
                // their colour whatever the weights are.
                patch.light[i] += width.weight * (std::max(light, 0.f) / flat - 1);
            }
        }
    }
    // The weights add up to 1.2, so the sum can pass -1; this bends it back smoothly. The deepest
    // shade ends near -0.88.
    for (float& light : patch.light) light = std::tanh(1.15f * light);
}

Rgb32 Painter::LandColor(const Patch& patch, int column, int row) const {
    const Planet& planet = m_planet;
    size_t i = patch.Index(column, row);
    double u = (patch.left + column + 0.5) / m_width, v = (patch.top + row + 0.5) / m_height;
    u -= std::floor(u);
    // A plateau at 3000 m in country just as high is 12.3 degrees colder than at sea level; a peak
    // of 3000 m in country of 500 m is 17.05 degrees colder.
    float h = patch.raised[i], broad = planet.broad.Linear(u, v);

    // Climate. High plateaus are warmer than peaks of the same height. Fine noise hides the lines of equal values.
    float cooling = (6 * h - 1.9f * broad) / 1000;
    float july = planet.july.Linear(u, v), january = planet.january.Linear(u, v);
    // The warmer of the two months is summer in either hemisphere.
    float warm = std::max(july, january) - cooling, mean = (july + january) / 2 - cooling;
    float swing = std::abs(july - january) / 2;
    float growth = 0;
    // Six points of a cosine, each for two months, stand for the year. Growth is their mean
    // warmth, with frost counted as 0 and heat above 30 as 30.
    for (float season : {0.966f, 0.707f, 0.259f, -0.259f, -0.707f, -0.966f})
        growth += std::clamp(mean + swing * season, 0.f, 30.f) / 6;
    // Each whole step is a doubling: with a growth of 10 the need is 589 mm, so 589 mm of rain
    // give 0 and 147 mm give -2. The lower limits keep zero out of the logarithm and the division.
    float wet = std::log2(std::max(planet.rain.Linear(u, v), 4.f) / std::max(58.9f * growth, 60.f));
    // Rivers only lift dry land, and at most to -0.9: enough for fields, but short of where forest
    // starts.
    if (wet < -0.9f) wet = ::Mix(wet, -0.9f, planet.rivers.Linear(u, v));
    Place place = OnGlobe(u, v);
    float noise = 0, weights[] = {0.45f, 0.3f, 0.25f}, degrees[] = {2.4f, 0.9f, 0.35f};
    for (int n = 0; n < 3; n++) {
        // Degrees along the globe become km: 2.4 degrees are about 267 km.
        float size = degrees[n] * Pi / 180 * EarthRadiusKm;
        noise += weights[n] * ValueNoise(place.x / size, place.y / size, place.z / size, unsigned(n));
    }
    wet += 0.34f * noise;
    warm += noise;

    // What grows or lies there, each over the one before.
    Rgb32 color = Mix(OpenLandCool.At(wet), OpenLandHot.At(wet), Smoothstep(mean, 17, 24));
    color = Mix(color, Forest.At(mean), 0.92f * Smoothstep(wet, -0.75f, 0.55f) * Smoothstep(warm, 9, 13.5f));
    // A product, so too few people, drought, cold or height alone rules fields out. Hills only
    // thin them, to 15 percent.
    float tilled = Smoothstep(planet.fields.Linear(u, v), 2.3f, 4.1f) * Smoothstep(wet, -1.7f, -0.5f) *
                   Smoothstep(warm, 13.5f, 18) * (1 - Smoothstep(h, 700, 1900)) *
                   (1 - 0.85f * Smoothstep(planet.hill.Linear(u, v), 28, 120));
    color = Mix(color, Fields.At(mean), 0.86f * tilled);
    color = Mix(color, Tundra.At(mean), 1 - Smoothstep(warm, 7.5f, 12.5f));
    float desert = 1 - Smoothstep(wet, -2.9f, -1.6f);
    color = Mix(color, Hex(0x7a6c50), 0.5f * desert * Smoothstep(h, 250, 1300));
    color = Mix(color, Hex(0x746d64), 0.5f * Smoothstep(h, 1700, 4200));
    // Snow lies where ice is mapped, or where it is both cold and high.
    float snow = std::max(Smoothstep(planet.ice.Linear(u, v), 0.3f, 0.7f),
                          (1 - Smoothstep(warm, -3, 2.5f)) * Smoothstep(h, 700, 2500));
    if (v > 0.83) snow = 1;
    color = Mix(color, Hex(0x9fb0ba), snow);

    float light = patch.light[i];
    // Red changes most and blue least, so lit slopes turn warmer and shaded ones bluer. Light
    // stays above -1, which keeps the factors positive.
    color = light > 0 ? Scaled(color, 1 + light * 0.62f, 1 + light * 0.58f, 1 + light * 0.50f)
                      : Scaled(color, 1 + light * 0.66f, 1 + light * 0.62f, 1 + light * 0.54f);

    // Dark and even enough for borders, units and names to stand out.
    Rgb32 linear{ToLinear(color.r), ToLinear(color.g), ToLinear(color.b)};
    float grey = Luminance(linear.r, linear.g, linear.b);
    linear = Mix(linear, {grey, grey, grey}, 0.13f);
    // Bright ground is dimmed more than dark: the factor falls from 0.68 at black to 0.33 at
    // white. One factor for the three channels keeps the hue.
    float tone = 0.64f * 1.06f / (1 + 1.7f * 0.64f * grey);
    return Scaled(linear, tone, tone, tone);
}

Rgb32 Painter::SeaColor(double u, double v) const {
    const Planet& planet = m_planet;
    float depth = -planet.floor.Cubic(u, v);
    float near = std::min(1.6f * planet.coastNear.Linear(u, v), 1.f);
    float middle = std::min(1.5f * planet.coastMiddle.Linear(u, v), 1.f);
    float far = std::min(1.3f * planet.coastFar.Linear(u, v), 1.f);
    // On a straight coast the blurs are about a half, which makes 0.8, 0.75 and 0.65 here and a
    // coast of 0.85. Narrow waters between lands reach the cap.
    float coast = std::min(0.45f * near + 0.35f * middle + 0.35f * far, 1.f);
    Rgb32 color = Sea.At(0.65f * Shelf(depth) + 0.35f * coast);

    double step = 1.0 / planet.ridges.width;
    float metres = 2 * 2 * Pi * EarthRadiusKm * 1000 * float(step);
    float narrow = std::max(std::cos((0.5f - float(v)) * Pi), 0.05f);
    // The neighbours may lie across the map's edge, so they are wrapped again below.
    double east = u + step, west = u - step;
    float slope =
        (planet.ridges.Linear(east - std::floor(east), v) - planet.ridges.Linear(west - std::floor(west), v)) /
            (metres * narrow) +
        (planet.ridges.Linear(u, v + step * 2) - planet.ridges.Linear(u, v - step * 2)) / (2 * metres);
    // However steep the floor is, its relief changes the colour by less than 16 percent.
    float light = 1 + 0.16f * std::tanh(m_seaRelief * slope);
    return {ToLinear(color.r * light), ToLinear(color.g * light), ToLinear(color.b * light)};
}

Painting Painter::Paint(int x, int y, int width, int height) const {
    Patch patch{x - Margin, y - Margin, width + 2 * Margin, height + 2 * Margin, {}, {}, {}, {}, {}, {}};
    RaiseLand(patch);
    std::vector<float> inland;
    if (patch.anyLand) {
        Shade(patch);
        // This tells how far a pixel is from the sea, which the sharp shares can't.
        inland = BlurPatch(patch.land, patch.width, patch.height, 1);
    }
    const Rgb32 lakeColor{ToLinear(Hex(0x1d323c).r), ToLinear(Hex(0x1d323c).g), ToLinear(Hex(0x1d323c).b)};
    Painting painting{width, height, std::vector<Rgb32>(size_t(width) * size_t(height)), {}, {}};
    painting.slopeEast.resize(painting.colors.size());
    painting.slopeSouth.resize(painting.colors.size());
    for (int row = 0; row < height; row++) {
        for (int column = 0; column < width; column++) {
            size_t to = size_t(row) * size_t(width) + size_t(column);
            size_t from = patch.Index(column + Margin, row + Margin);
            double u = (x + column + 0.5) / m_width, v = (y + row + 0.5) / m_height;
            u -= std::floor(u);
            float land = patch.land[from];
            Rgb32 color;
            // Pixels with a share between 0 and 1 need both colours; full land skips the sea's
            // lookups.
            if (land < 1) color = SeaColor(u, v);
            if (land > 0) {
                Rgb32 ground = LandColor(patch, column + Margin, row + Margin);
                // The last two pixels before the sea are darker: that makes the coast crisp.
                float edge = 1 - 0.22f * (1 - Smoothstep(inland[from], 0.9f, 0.985f));
                ground = Scaled(ground, edge, edge, edge);
                // Lakes come after the dark edge and the shading, so their colour stays even.
                ground = Mix(ground, lakeColor, Smoothstep(m_planet.lakes.Linear(u, v), 0.35f, 0.65f));
                color = Mix(color, ground, land);
                // Slopes fade with the share of land and stay 0 at sea.
                painting.slopeEast[to] = patch.slopeEast[from] * land;
                painting.slopeSouth[to] = patch.slopeSouth[from] * land;
            }
            painting.colors[to] = color;
        }
    }
    return painting;
}
