#include "render/light_damage.h"

#include <algorithm>
#include <cmath>

#include "core/globe.h"
#include "graph/pixels.h"
#include "render/big_texture.h"
#include "render/tile_streaming.h"

void BlendLights(Pixels& colours, const Pixels& lights) {
    size_t count = std::min(colours.data.size(), lights.data.size());
    for (size_t i = 0; i + 3 < count; i += 4) {
        const int opacity = lights.data[i + 3];
        if (opacity == 0) continue;
        for (size_t c = i; c < i + 3; c++)
            colours.data[c] = uint8_t((colours.data[c] * (255 - opacity) + lights.data[c] * opacity) / 255);
    }
}

float GetLightLeft(const std::vector<LightDamageArea>& areas, float power, const Vec3& point) {
    float left = 1;
    for (const LightDamageArea& area : areas) {
        float distance = AngularDistance(area.point.vector, point);
        if (distance < area.radius) left *= 1 - std::pow(1 - distance / area.radius, power);
    }
    return left;
}

void DimLights(Pixels& lights, const std::vector<LightDamageArea>& areas, float power, bool opacity, float west,
               float east, float north, float south) {
    for (int y = 0; y < lights.height; y++) {
        float v = north + (float(y) + 0.5f) / float(lights.height) * (south - north);
        // Only areas that reach this row.
        std::vector<LightDamageArea> near;
        for (const LightDamageArea& area : areas)
            if (std::fabs(area.point.mapY - v) * Pi < area.radius) near.push_back(area);
        if (near.empty()) continue;
        for (int x = 0; x < lights.width; x++) {
            uint8_t* pixel = lights.At(x, y);
            if (pixel[3] == 0) continue;
            float u = west + (float(x) + 0.5f) / float(lights.width) * (east - west);
            float left = GetLightLeft(near, power, MapCoordsToVector(u, v));
            if (left >= 1) continue;
            if (opacity)
                pixel[3] = uint8_t(float(pixel[3]) * left);
            else
                for (int c = 0; c < 3; c++) pixel[c] = uint8_t(float(pixel[c]) * left);
        }
    }
}

namespace {

// The part of a row of the map that a circle on the globe covers, in map coordinates; negative for none.
float GetHalfWidth(const LightDamageArea& area, float v) {
    float away = (area.point.mapY - v) * Pi / area.radius, length = std::cos((0.5f - v) * Pi);
    if (std::fabs(away) >= 1) return -1;
    return length > 0.001f ? std::min(0.5f, std::sqrt(1 - away * away) * area.radius / length / (2 * Pi)) : 0.5f;
}

void MarkTiles(BigTexture::Level& level, const LightDamageArea& area) {
    float half = area.radius / Pi, v = area.point.mapY, u = area.point.mapX;
    int first = std::max(0, int((v - half) * float(level.down)));
    int last = std::min(level.down - 1, int((v + half) * float(level.down)));
    for (int row = first; row <= last; row++) {
        // Where the row comes nearest to a pole a degree is shortest.
        float edge = std::max(std::fabs(0.5f - float(row) / float(level.down)),
                              std::fabs(0.5f - float(row + 1) / float(level.down)));
        float length = std::cos(edge * Pi);
        float reach = length > 0.001f ? std::min(0.5f, area.radius / length / (2 * Pi)) : 0.5f;
        for (int variant : {0, 1}) {
            int around = variant ? level.across / level.rowSteps[size_t(row)] : level.across;
            int from = int(std::floor((u - reach) * float(around)));
            int to = std::min(int(std::floor((u + reach) * float(around))), from + around - 1);
            for (int column = from; column <= to; column++)
                level.At((column % around + around) % around, row).variants[variant].damage++;
        }
    }
}

void DimWholeMap(BigTexture& set, const LightDamageArea& area) {
    Pixels& lights = *set.lightPixels;
    float half = area.radius / Pi, v = area.point.mapY;
    int first = std::max(0, int((v - half) * float(lights.height)));
    int last = std::min(lights.height - 1, int((v + half) * float(lights.height)));
    for (int y = first; y <= last; y++) {
        float row = (float(y) + 0.5f) / float(lights.height), reach = GetHalfWidth(area, row);
        int from = int(std::floor((area.point.mapX - reach) * float(lights.width)));
        int to = std::min(int((area.point.mapX + reach) * float(lights.width)), from + lights.width - 1);
        for (int x = from; x <= to; x++) {
            uint8_t* pixel = lights.At((x % lights.width + lights.width) % lights.width, y);
            float column = (float(x) + 0.5f) / float(lights.width);
            float left = GetLightLeft({area}, set.LightBlendPower, MapCoordsToVector(column, row));
            if (pixel[3] == 0 || left >= 1) continue;
            for (int c = set.LightBlendAlpha ? 3 : 0; c < (set.LightBlendAlpha ? 4 : 3); c++)
                pixel[c] = uint8_t(float(pixel[c]) * left);
        }
    }
    set.lightsChanged = true;
}

}  // namespace

void InvalidateBigTextureArea(BigTexture& set, const GlobePoint& point, float radius) {
    if (!(radius > 0)) return;
    set.AffectedAreas.push_back({point, radius});
    for (BigTexture::Level& level : set.Levels)
        if (!level.tiles.empty()) MarkTiles(level, set.AffectedAreas.back());
    if (set.lightPixels) DimWholeMap(set, set.AffectedAreas.back());
}

bool HasLightDamageArea(const BigTexture& set, const GlobePoint& point, float radius) {
    return std::ranges::any_of(set.AffectedAreas, [&](const LightDamageArea& area) {
        return ArePointsNearlyEqual(area.point, point) && std::fabs(area.radius - radius) < 1;
    });
}

void DropQueuedTextureUpdates(BigTexture&) { RequestTiles({}); }

void ResetLightDamage(BigTexture& set) {
    if (set.AffectedAreas.empty()) return;
    set.AffectedAreas.clear();
    // Pictures with damage differ from what is wanted now, and are read again.
    for (BigTexture::Level& level : set.Levels)
        for (BigTextureTile& tile : level.tiles)
            for (BigTextureTile::Variant& variant : tile.variants) variant.damage = 0;
    LoadLights(set);
}
