/*
 * Builds a small 3D model of a city from its name and population and returns it as the bytes of a
 * model file. LayOutTown places houses in a spiral and gives each one five faces of four corners.
 * BuildCityModel then packs the corners into two bit streams, one with triangles, heights and
 * texture places and one with ground positions alone. Both go into the file behind their lengths,
 * followed by two scales.
 */
#include "cities.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <random>

#include "core/geometry/vector_math.h"
#include "core/memory/bit_stream.h"

namespace {

// x and y run from -0.5 to 0.5; the texture is a wall of 8 by 8 windows.
struct Corner {
    Vec3 place;
    // Texture place in pixels.
    int u, v;
};
constexpr int WindowSize = 32;

struct Town {
    std::vector<Corner> corners;  // four a face

    // Adds four walls and a roof, 20 corners in all. The corners of each face run anticlockwise
    // seen from outside, and the triangles built later keep that direction.
    void AddHouse(Vec2 centre, Vec2 half, float turn, float height, int firstWindow) {
        const Vec2 along{std::cos(turn), std::sin(turn)}, across{-along.y, along.x};
        auto at = [&](int corner, float z) {
            // The remainder lets side + 1 wrap from the last corner to the first.
            constexpr Vec2 Sides[] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
            const Vec2 point =
                centre + along * (Sides[corner % 4].x * half.x) + across * (Sides[corner % 4].y * half.y);
            return Vec3{point.x, point.y, z};
        };
        // A wall is two windows wide and one to five high: a height of 0.3 gives int(2.7) = 2
        // rows. With these remainders the furthest edges are 224 to the right and 224 down, inside
        // the texture's 256.
        const int left = firstWindow % 6 * WindowSize, right = left + 2 * WindowSize;
        const int top = firstWindow / 6 % 3 * WindowSize, bottom = top + std::clamp(int(height * 9), 1, 5) * WindowSize;
        for (int side = 0; side < 4; side++)
            corners.insert(corners.end(), {{at(side, 0), left, bottom},
                                           {at(side + 1, 0), right, bottom},
                                           {at(side + 1, height), right, top},
                                           {at(side, height), left, top}});
        // The roof is the bare wall between two windows.
        for (int corner = 0; corner < 4; corner++)
            corners.push_back({at(corner, height), left + WindowSize, top + WindowSize});
    }
};

Town LayOutTown(const std::string& name, float size) {
    // The name seeds the dice, so a city keeps its look from run to run. An added roll changes all
    // that follow it.
    std::seed_seq seed(name.begin(), name.end());
    std::mt19937 dice(seed);
    auto between = [&](float low, float high) { return low + (high - low) * float(dice() % 1000) / 1000; };
    // From 6 houses to 14, so houses - 1 below is never zero.
    const int houses = 6 + int(8 * size);
    const float streets = between(0.2f, 1.3f), first = between(0, 6), room = 0.42f / std::sqrt(float(houses));
    constexpr float WidestHouse = 0.8f;
    // The file holds nothing beyond half a width.
    const float reach = std::min(0.34f, 0.49f - std::hypot(WidestHouse, WidestHouse) * room);
    Town town;
    for (int i = 0; i < houses; i++) {
        constexpr float GoldenAngle = 2.39996f;
        // The square root spreads the houses evenly over the area: the first stands in the middle,
        // the last at the full reach. Heights fall off the same way outwards.
        const float out = std::sqrt(float(i) / float(houses - 1)), angle = first + GoldenAngle * float(i);
        const float height = between(0.08f, 0.16f) + (0.3f + 0.2f * size) * between(0.6f, 1) * std::pow(1 - out, 1.2f);
        const Vec2 half = Vec2{between(0.5f, WidestHouse), between(0.5f, WidestHouse)} * room;
        town.AddHouse(Vec2{std::cos(angle), std::sin(angle)} * (reach * out), half, streets, height, int(dice() % 18));
    }
    return town;
}

// The rounded value must not be negative and has to fit into the given bits.
void WriteBits(BitStream& stream, float value, size_t bits) {
    const auto whole = uint32_t(std::lround(value));
    stream.WriteBits(&whole, bits);
}
// Moves -0.5 to 0.5 onto 0 to 2048. The upper end needs the twelfth bit.
void WriteCoordinate(BitStream& stream, float value) { WriteBits(stream, (value + 0.5f) * 2048, 12); }

void Append(std::vector<uint8_t>& file, const void* data, size_t size) {
    file.insert(file.end(), static_cast<const uint8_t*>(data), static_cast<const uint8_t*>(data) + size);
}
void AppendBlock(std::vector<uint8_t>& file, const BitStream& stream) {
    const auto length = uint32_t(stream.ByteCount());
    Append(file, &length, sizeof length);
    Append(file, stream.Data(), length);
}

}  // namespace

std::vector<uint8_t> BuildCityModel(const std::string& name, double people) {
    // 200,000 people or fewer give 0, two million about 0.56, and some 12.6 million or more give
    // 1.
    const auto size = float(std::clamp(std::log10(people / 200'000) / 1.8, 0.0, 1.0));
    const Town town = LayOutTown(name, size);
    const auto count = uint32_t(town.corners.size());

    BitStream flat, globe;
    flat.WriteUInt32(count);
    flat.WriteUInt32(count / 4 * 6);
    // Two triangles a face, six indices for four corners. Their width follows from the count
    // written first: 120 corners take 7 bits, 280 take 9.
    for (uint32_t face = 0; face < count; face += 4)
        for (uint32_t corner : {0u, 1u, 2u, 0u, 2u, 3u}) WriteBits(flat, float(face + corner), std::bit_width(count));
    // Order and widths are the format: 55 bits a corner in the flat stream, 24 in the other.
    // Heights are in 512ths, so 11 bits hold nearly 4.
    for (const Corner& corner : town.corners) {
        flat.WriteZeroBit();
        WriteCoordinate(flat, corner.place.x);
        WriteCoordinate(flat, corner.place.y);
        flat.WriteZeroBit();
        WriteBits(flat, corner.place.z * 512, 11);
        WriteBits(flat, float(corner.u), 9);
        WriteBits(flat, float(corner.v), 9);
        WriteCoordinate(globe, corner.place.x);
        WriteCoordinate(globe, corner.place.y);
    }

    // Its width in 2^18ths of the map's, and its height in widths.
    const float scales[] = {330 + 260 * size, 1.35f};
    std::vector<uint8_t> file;
    AppendBlock(file, flat);
    AppendBlock(file, globe);
    // Written as raw floats with no length ahead of them, so they must stay last.
    Append(file, scales, sizeof scales);
    return file;
}
