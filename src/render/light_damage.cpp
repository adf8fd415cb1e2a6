/*
 * Darkens the lights on the map where circular areas were damaged, in two separate
 * representations. For tiles, an area is noted on each one it may touch, later multiplied into a
 * picture of the light left, and used when the lights are blended into the ground. For the whole
 * map, areas wait in a queue, dim the stored pixels in place, and leave rectangles to copy to the
 * card. InvalidateBigTextureArea feeds both ways, and both share the same walk over the pixels of
 * a circle.
 */
#include "render/light_damage.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include <allegro5/allegro.h>

#include "core/geometry/globe.h"
#include "graph/bitmap.h"
#include "graph/lazy_image.h"
#include "graph/pixels.h"
#include "render/big_texture.h"
#include "render/tile_streaming.h"

namespace {

// The part of a row of the map that a circle on the globe covers, in map coordinates; negative for none.
float GetHalfWidth(const LightDamageArea& area, float v) {
    // mapY runs over Pi and mapX over 2 * Pi, and a row shrinks with the cosine of its latitude. A
    // radius of 0.1 covers 0.016 to each side in its middle row at the equator, and twice that at
    // 60 degrees. Right at a pole it takes the whole row.
    float away = (area.point.mapY - v) * Pi / area.radius, length = std::cos((0.5f - v) * Pi);
    // Also keeps the root below from a negative number. The -1 puts the start behind the end, so
    // the caller's loop over x doesn't run.
    if (std::fabs(away) >= 1) return -1;
    return length > 0.001f ? std::min(0.5f, std::sqrt(1 - away * away) * area.radius / length / (2 * Pi)) : 0.5f;
}

// Marks generously, by the widest reach in each row: a tile too many merely gets an area that
// changes no pixel.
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
            // The second variant has fewer, wider tiles in a row, by that row's own step.
            int around = variant ? level.across / level.rowSteps[size_t(row)] : level.across;
            int from = int(std::floor((u - reach) * float(around)));
            // A reach of half the map would meet its first tile again: with 8 around and u at 0.5,
            // columns 0 to 8 are cut to 0 to 7, so no tile gets the area twice.
            int to = std::min(int(std::floor((u + reach) * float(around))), from + around - 1);
            for (int column = from; column <= to; column++) {
                // Wraps over the date line, also for negative columns: -1 of 8 becomes 7.
                BigTextureTile::Variant& hit = level.At((column % around + around) % around, row).variants[variant];
                if (!hit.light) continue;
                hit.damage.areas.push_back(area);
                hit.damage.version++;
            }
        }
    }
}

// Calls visit(x, y, share of the light that is left) for the pixels of a picture of the part that the area covers. The
// turn says on which side of the date line.
template <class Visit>
void VisitDamagedPixels(const LightDamageArea& area, float turn, const MapPart& part, int width, int height,
                        float power, Visit&& visit) {
    const float perU = float(width) / (part.east - part.west), perV = float(height) / (part.south - part.north);
    const float half = area.radius / Pi, u = area.point.mapX + turn - part.west, v = area.point.mapY - part.north;
    // Rounds to the borders between pixels, so that those whose centre is inside are taken: 2.4 to
    // 5.6 gives 2 up to but not including 6.
    auto pixel = [](float place, int size) { return int(std::clamp(std::round(place), 0.0f, float(size))); };
    for (int y = pixel((v - half) * perV, height); y < pixel((v + half) * perV, height); y++) {
        const float row = part.north + (float(y) + 0.5f) / perV, reach = GetHalfWidth(area, row);
        for (int x = pixel((u - reach) * perU, width); x < pixel((u + reach) * perU, width); x++) {
            const float distance =
                AngularDistance(area.point.vector, MapCoordsToVector(part.west + (float(x) + 0.5f) / perU, row));
            // Nothing is left in the centre and nearly everything at the rim. With a power of 2,
            // halfway out, 1 - 0.5 * 0.5 leaves 0.75.
            if (distance < area.radius) visit(x, y, 1 - std::pow(1 - distance / area.radius, power));
        }
    }
}

// Dims either the opacity alone, so the ground shows through, or the three colours alone, so the
// light turns dark but still covers.
void Dim(uint8_t* pixel, float left, bool opacity) {
    for (int c = opacity ? 3 : 0; c < (opacity ? 4 : 3); c++) pixel[c] = uint8_t(float(pixel[c]) * left);
}

}  // namespace

void ApplyDamageAreas(TileDamage& damage, const MapPart& tile, float power) {
    constexpr int Width = BigTextureTile::Width, Height = BigTextureTile::Height;
    if (damage.areas.empty()) return;
    // Works on a copy, since the shared picture is constant and others may hold it. A first damage
    // starts from full light.
    std::vector<uint8_t> left = damage.lightLeft ? *damage.lightLeft : std::vector<uint8_t>(Width * Height, 255);
    // Taking the list out makes each area count once. An area at 0.99 reaching 0.03 also covers 0
    // to 0.02 beyond the date line; the turn of -1, which puts it at -0.01, finds that part.
    for (const LightDamageArea& area : std::exchange(damage.areas, {}))
        for (float turn : {-1.0f, 0.0f, 1.0f})
            VisitDamagedPixels(area, turn, tile, Width, Height, power, [&](int x, int y, float share) {
                uint8_t& pixel = left[size_t(y * Width + x)];
                // Damage multiplies: two areas that each leave half turn 255 into 127 and then 63.
                pixel = uint8_t(float(pixel) * share);
            });
    damage.lightLeft = std::make_shared<const std::vector<uint8_t>>(std::move(left));
}

void BlendLightTile(Pixels& colours, const Pixels& lights, const TileDamage& damage, bool dimsOpacity) {
    for (size_t i = 0; i < lights.data.size(); i += 4) {
        if (lights.data[i + 3] == 0) continue;
        uint8_t light[4];
        std::copy_n(&lights.data[i], 4, light);
        // Dims a copy of the pixel, so the same lights can be blended again with other damage.
        if (damage.lightLeft) Dim(light, float((*damage.lightLeft)[i / 4]) / 255, dimsOpacity);
        // Weighted by the light's opacity: 200 at opacity 51 over a ground of 100 gives (100 * 204
        // + 200 * 51) / 255 = 120.
        for (size_t c = 0; c < 3; c++)
            colours.data[i + c] = uint8_t((colours.data[i + c] * (255 - light[3]) + light[c] * light[3]) / 255);
    }
}

void WholeMapLights::Queue(const LightDamageArea& area, LightDimming dimming) {
    std::lock_guard guard(queueLock);
    queue.emplace_back(area, dimming);
}

void WholeMapLights::ApplyQueuedAreas() {
    // The queue's lock is held just for the swap, so whoever queues an area doesn't wait for the
    // pixels.
    std::unique_lock queued(queueLock);
    const auto areas = std::exchange(queue, {});
    queued.unlock();
    for (const auto& [area, dimming] : areas)
        for (float turn : {-1.0f, 0.0f, 1.0f}) {
            std::lock_guard guard(pixelLock);
            // Starts inside out and grows with the pixels visited. Rows come in rising order, so
            // the latest y is the bottom; a right edge still at -1 means nothing was touched.
            Piece piece{pixels.width, pixels.height, -1, -1};
            VisitDamagedPixels(
                area, turn, {}, pixels.width, pixels.height, dimming.power, [&](int x, int y, float left) {
                    Dim(pixels.At(x, y), left, dimming.opacity);
                    piece = {std::min(piece.left, x), std::min(piece.top, y), std::max(piece.right, x), y};
                });
            if (piece.right >= 0) changed.push_back(piece);
        }
}

int64_t WholeMapLights::CopyLightImageToGpu(LoadedImage& image) {
    std::lock_guard guard(pixelLock);
    // An image without content needs everything, which makes the smaller pieces pointless.
    if (image.blank || neverCopied) changed = {{0, 0, pixels.width - 1, pixels.height - 1}};
    image.blank = neverCopied = false;
    int64_t written = 0;
    for (const Piece& piece : std::exchange(changed, {})) {
        // The edges of a piece are inclusive, hence the + 1.
        Pixels part(piece.right - piece.left + 1, piece.bottom - piece.top + 1);
        for (int y = 0; y < part.height; y++)
            std::copy_n(pixels.At(piece.left, piece.top + y), size_t(part.width) * 4, part.At(0, y));
        // Contrast goes on the copy; the stored pixels stay as they are for further dimming.
        ApplyContrast(part, image.contrast);
        WriteBitmapPixels(image.bitmap, part, piece.left, piece.top);
        written += part.width * part.height;
    }
    return written;
}

ALLEGRO_BITMAP* GetLightBitmap(BigTexture& set) {
    LoadedImage* image = set.lights ? AcquireLazyImage(set.LightImage) : nullptr;
    if (image) set.copiedLightPixels += set.lights->CopyLightImageToGpu(*image);
    return GetLoadedImageBitmap(image);
}

void InvalidateBigTextureArea(BigTexture& set, const LightDamageArea& area) {
    for (BigTexture::Level& level : set.Levels)
        if (!level.tiles.empty()) MarkTiles(level, area);
    if (!set.lights) return;
    set.lights->Queue(area, {set.LightBlendAlpha, set.LightBlendPower});
    RequestDimming(set.lights);
}

// Versions count on instead of going back to 0: a tile at 3 becomes 4, so its picture made at 3 no
// longer matches.
void ResetLightDamage(BigTexture& set) {
    // Pictures with damage differ from what is wanted now, and are read again.
    for (BigTexture::Level& level : set.Levels)
        for (BigTextureTile& tile : level.tiles)
            for (BigTextureTile::Variant& variant : tile.variants)
                if (variant.damage.version > 0) variant.damage = {nullptr, {}, variant.damage.version + 1};
    // The whole map's pixels were dimmed in place, so clearing the tiles doesn't bring them back.
    LoadLights(set);
}
