/*
 * Scatters a list of towns into small grains of light, then draws those that reach a requested
 * rectangle of the map as soft spots. The constructor files the grains in bands of latitude and
 * also adds them to a coarse grid, blurred for the glow. Paint reads both and changes neither, so
 * threads can share one object once it is built.
 */
#include "lights.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <numbers>
#include <random>
#include <stdexcept>
#include <string_view>

constexpr int Rows = 1024;

// How much more light a town of the same size has than the world's average, by the country's two letters.
static float Wealth(std::string_view country) {
    struct Group {
        float light;
        std::string_view countries;
    };
    static constexpr Group groups[] = {
        {1.7f, "US CA"},
        {1.3f, "KR JP TW SA AE QA KW BH OM IL SG HK MO"},
        {1.15f, "GB IE FR ES PT IT DE AT CH BE NL LU DK NO SE FI IS PL CZ SK HU SI HR GR MT CY EE LV LT AU NZ"},
        {0.5f, "IN PK BD LK NP AF BT MM KH LA KP YE"},
        {0.4f,
         "CD CF TD NE ML BF SN GM GN GW SL LR CI TG BJ CM GQ GA CG RW BI UG SS SD ET ER SO DJ KE TZ MZ MW ZM ZW "
         "MG AO NG GH"},
    };
    // Codes take two letters and a space, hence the steps of 3: in "US CA" they start at 0 and 3.
    // A country in no group gets 0.85.
    for (const Group& group : groups)
        for (size_t at = 0; at < group.countries.size(); at += 3)
            if (group.countries.substr(at, 2) == country) return group.light;
    return 0.85f;
}

TownLights::TownLights(const std::string& towns) : m_rows(Rows), m_glow(2048, 1024) {
    std::ifstream file(towns);
    if (!file) throw std::runtime_error("The list of towns is missing: " + towns);
    std::minstd_rand random(1);
    // Twelve even numbers added up are close enough to a bell curve, and the same with every library.
    auto bell = [&random] {
        // Twelve draws from 0 to 1 have a mean of 6 and a variance of 1, so taking 6 away leaves a
        // mean near 0 and a deviation near 1.
        double sum = 0;
        for (int i = 0; i < 12; i++) sum += double(random() % 10000) / 10000;
        return sum - 6;
    };
    double latitude, longitude, people;
    std::string country;
    while (file >> latitude >> longitude >> people >> country) {
        if (people < 3000) continue;
        double light = std::pow(people / 10000, 0.86) * Wealth(country);
        // The grains share the town's light, so their number doesn't change its total: 60000
        // people give 5 grains, 7.2 million or more give 600.
        int grains = people > 40000 ? std::min(int(people / 12000), 600) : 1;
        double scatterKm = people > 40000 ? 3 * std::pow(people / 100000, 0.42) : 0;
        for (int i = 0; i < grains; i++) {
            double degrees = scatterKm / 111.2;
            double v = 0.5 - (latitude + degrees * bell()) / 180;
            // A degree of longitude shrinks with the cosine of the latitude; at 60 degrees the
            // scatter needs twice as many to stay round.
            double narrow = std::cos(latitude * std::numbers::pi / 180);
            double u = 0.5 + (longitude + degrees * bell() / narrow) / 360;
            u -= std::floor(u);
            // Keeps the band index below 1024: 0.9999 * 1024 is cut to 1023.
            v = std::clamp(v, 0.0, 0.9999);
            m_rows[size_t(v * Rows)].push_back({float(u), float(v), float(light / grains)});
            m_glow.At(std::min(int(u * 2048), 2047), int(v * 1024)) += float(light / grains);
        }
    }
    for (std::vector<Grain>& row : m_rows)
        std::sort(row.begin(), row.end(), [](const Grain& a, const Grain& b) { return a.u < b.u; });
    m_glow = BlurredByArc(m_glow, 0.25);
}

std::vector<float> TownLights::Paint(int mapWidth, int x, int y, int width, int height) const {
    std::vector<float> light(size_t(width) * size_t(height));
    int mapHeight = mapWidth / 2;
    // A map 16384 wide has a finer of 4, which gives a strength of 2.83, a radius of 1.12 pixels
    // and a reach of 3.
    float finer = float(mapWidth) / 4096;
    float strength = std::pow(finer, 0.75f);        // finer pixels share the same town
    float radius = std::max(0.45f, 0.28f * finer);  // pixels
    int reach = int(std::ceil(radius * 2.5f));
    int first = std::clamp((y - reach) * Rows / mapHeight, 0, Rows - 1);
    int last = std::clamp((y + height + reach) * Rows / mapHeight, 0, Rows - 1);
    for (int r = first; r <= last; r++) {
        for (const Grain& grain : m_rows[size_t(r)]) {
            float px = grain.u * float(mapWidth) - float(x) - 0.5f, py = grain.v * float(mapHeight) - float(y) - 0.5f;
            if (px < float(-reach - 1) || px > float(width + reach) || py < float(-reach - 1)) continue;
            float area = 2 * std::numbers::pi_v<float> * radius * radius;
            int left = int(std::floor(px)), top = int(std::floor(py));
            for (int j = std::max(0, top - reach); j <= std::min(height - 1, top + reach + 1); j++)
                for (int i = std::max(0, left - reach); i <= std::min(width - 1, left + reach + 1); i++) {
                    float dx = float(i) - px, dy = float(j) - py;
                    light[size_t(j) * size_t(width) + size_t(i)] +=
                        strength * grain.light / area * std::exp(-(dx * dx + dy * dy) / (2 * radius * radius));
                }
        }
    }
    for (int j = 0; j < height; j++)
        for (int i = 0; i < width; i++) {
            double u = (x + i + 0.5) / mapWidth;
            float& cell = light[size_t(j) * size_t(width) + size_t(i)];
            // Saturates, so that crowded grains approach 1 and don't pass it: a cell of 1 without
            // glow becomes 0.42. Wrapping u lets a piece start left of the map.
            cell = 1 - std::exp(-0.55f * cell - 0.02f * m_glow.Linear(u - std::floor(u), (y + j + 0.5) / mapHeight));
        }
    return light;
}
