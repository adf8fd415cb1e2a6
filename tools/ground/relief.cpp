#include "relief.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <map>

#include "core/memory/bit_stream.h"
#include "render/big_texture.h"
#include "render/height_mesh.h"

namespace {

// Lengths and heights are pixels of the level's pictures.
constexpr int Cell = 4, TileColumns = BigTextureTile::Width / Cell, TileRows = BigTextureTile::Height / Cell;
constexpr int Block = 16;  // cells; its two triangles are the largest, and small enough to bend around the globe
constexpr float Tolerance = 1.5f;

// At the corners of the cells. Plains lie as high as the game lifts what stands on them; mountains tower over their
// surroundings much more than they do, or they would be neither seen nor throw a shadow.
Grid RaiseRelief(const Grid& metres, const Outlines& coasts, int levelWidth) {
    const int width = levelWidth / Cell, height = width / 2;
    const Coverage coverage(coasts, width);
    Grid land(width, height);
    for (int y = 0; y < height; y++) coverage.FillRow(y, 0, width, &land.At(0, y));
    const Grid inland = Blurred(land, 2), smooth = Blurred(metres, 0.7), broad = Blurred(metres, 8);
    return MakeGrid(width, height + 1, [&](int x, int y) {
        constexpr float TowersPerKm = 1.0f / 2900;  // in widths of the map
        const double u = double(x) / width, v = double(y) / height;
        const float km = std::max(0.0f, smooth.Linear(u, v) / 1000), around = std::max(0.0f, broad.Linear(u, v) / 1000);
        const float plain = std::pow(around / 1000, 0.35f) / 256,
                    peak = std::max(0.0f, km - 0.85f * around - 0.1f) * TowersPerKm;
        const float nearPole = Smoothstep(float(std::min(v, 1 - v)), 0.02f, 0.12f);
        return float(levelWidth) * (plain + peak) * Smoothstep(inland.Linear(u, v), 0.5f, 0.98f) * nearPole;
    });
}

// Right triangles that are halved where the ground needs it. Whether the middle of a side becomes a corner is decided
// once for both of its triangles, so that neither they nor tiles leave cracks.
class Triangulation {
  public:
    explicit Triangulation(Grid relief) : heights(std::move(relief)), errors(heights.width, heights.height) {
        for (int half = 1; half < Block; half *= 2) {
            MeasureSides(half);
            MeasureDiagonals(half);
        }
    }

    // A tile that is so many times as wide as usual is squeezed into the usual width.
    HeightMesh MakeTile(int column, int row, int step) const {
        Tile tile{{column * step * TileColumns, row * TileRows}, step};
        for (int y = tile.origin.y; y < tile.origin.y + TileRows; y += Block)
            for (int x = tile.origin.x; x < tile.origin.x + step * TileColumns; x += Block) {
                Point corners[] = {{x, y}, {x + Block, y}, {x + Block, y + Block}, {x, y + Block}};
                if (!FallsEast(x, y, Block)) std::ranges::rotate(corners, corners + 1);
                AddTriangle(tile, corners[0], corners[2], corners[1]);
                AddTriangle(tile, corners[2], corners[0], corners[3]);
            }
        return std::move(tile.mesh);
    }

  private:
    struct Point {
        int x, y;
        auto operator<=>(const Point&) const = default;
    };
    struct Tile {
        Point origin;
        int step;
        HeightMesh mesh = {};
        std::map<Point, uint32_t> numbers = {};
    };

    // Of the diagonal of the square with this corner.
    static bool FallsEast(int x, int y, int side) { return (x / side + y / side) % 2 == 0; }

    float Miss(int x, int y, int toX, int toY) const {
        return std::fabs(heights.At(x, y) -
                         (heights.Wrapped(x - toX, y - toY) + heights.Wrapped(x + toX, y + toY)) / 2);
    }

    void MeasureSides(int half) {
        for (int y = 0; y < heights.height; y += half)
            for (int x = y / half % 2 ? 0 : half; x < heights.width; x += 2 * half) {
                float error = y / half % 2 ? Miss(x, y, 0, half) : Miss(x, y, half, 0);
                for (int i = 0; i < 4 && half > 1; i++)
                    error =
                        std::max(error, errors.Wrapped(x + (i & 1 ? half : -half) / 2, y + (i & 2 ? half : -half) / 2));
                errors.At(x, y) = error;
            }
    }

    void MeasureDiagonals(int half) {
        for (int y = half; y < heights.height; y += 2 * half)
            for (int x = half; x < heights.width; x += 2 * half)
                errors.At(x, y) =
                    std::max({Miss(x, y, half, FallsEast(x, y, 2 * half) ? half : -half), errors.Wrapped(x - half, y),
                              errors.Wrapped(x + half, y), errors.At(x, y - half), errors.At(x, y + half)});
    }

    // The right angle is at the third point.
    void AddTriangle(Tile& tile, Point a, Point b, Point c) const {
        const Point middle{(a.x + b.x) / 2, (a.y + b.y) / 2};
        if (std::abs(a.x - c.x) + std::abs(a.y - c.y) > 1 && errors.Wrapped(middle.x, middle.y) > Tolerance) {
            AddTriangle(tile, c, a, middle);
            AddTriangle(tile, b, c, middle);
            return;
        }
        for (Point point : {a, b, c}) {
            const auto [entry, fresh] = tile.numbers.try_emplace(point, uint32_t(tile.mesh.vertices.size()));
            const float squeeze = 1 / float(tile.step);
            if (fresh)
                tile.mesh.vertices.push_back({float((point.x - tile.origin.x) * Cell) * squeeze,
                                              float((point.y - tile.origin.y) * Cell),
                                              heights.Wrapped(point.x, point.y) * squeeze});
            tile.mesh.indices.push_back(entry->second);
        }
    }

    Grid heights, errors;
};

void WriteFile(const std::string& name, const void* data, size_t size) {
    std::ofstream file(name, std::ios::binary);
    file.write(static_cast<const char*>(data), std::streamsize(size));
    if (!file.flush()) throw std::runtime_error("Can't write " + name);
}

HeightMeshCounts WriteMesh(const std::string& name, HeightMesh& mesh, bool exact) {
    BitStream stream;
    BitExchange form = BitExchange::Writer(stream);
    HeightMeshForm packing{exact, exact, {int32_t(mesh.vertices.size()), int32_t(mesh.indices.size())}};
    Exchange(form, mesh, packing);
    WriteFile(name, stream.Data(), stream.ByteCount());
    return packing.counts;
}

bool IsLevel(const HeightMesh& mesh) {
    return mesh.indices.size() == 6 * TileColumns * TileRows / (Block * Block) &&
           std::ranges::all_of(mesh.vertices, [](const HeightMesh::Vertex& vertex) { return vertex.z == 0; });
}

}  // namespace

void WriteRelief(const Grid& heights, const Outlines& coasts, const std::string& folder, int level,
                 int (*rowStep)(int level, int row)) {
    const int width = 2048 << level, tiles = width / BigTextureTile::Width;
    const Triangulation triangulation(RaiseRelief(heights, coasts, width));
    const std::string lists = folder + "/HEIGHT_MESH/" + std::to_string(level);
    std::filesystem::create_directories(lists);
    std::vector<int32_t> plain, narrowed;
    for (int column = 0; column < tiles; column++)
        for (int row = 0; row < tiles; row++) {
            auto name = [&](int step) {
                return GetTileFileName(folder, "", TileFile::Relief, level, column, row, width / step);
            };
            if (HeightMesh mesh = triangulation.MakeTile(column, row, 1); IsLevel(mesh)) {
                plain.push_back(-1);
            } else {
                const HeightMeshCounts counts = WriteMesh(name(1), mesh, false);
                plain.insert(plain.end(), {counts.vertices, counts.indices});
            }
            // Without one of its own a narrowed tile would take the plain one's.
            if (const int step = rowStep(level, row); step > 1 && column < tiles / step) {
                HeightMesh mesh = triangulation.MakeTile(column, row, step);
                const HeightMeshCounts counts = WriteMesh(name(step), mesh, true);
                narrowed.insert(narrowed.end(), {column, row, width / step, counts.vertices, counts.indices});
            }
        }
    narrowed.push_back(-1);
    WriteFile(lists + "/meshinfo.bin", plain.data(), plain.size() * sizeof(int32_t));
    WriteFile(lists + "/_r_meshinfo.bin", narrowed.data(), narrowed.size() * sizeof(int32_t));
}
