/*
 * Makes the rasters of heights and of terrain at a smaller size than the map. Heights reads metres
 * and roughness from one picture, Climate judges temperature and rain from another and needs the
 * metres for its cooling. WriteTerrain combines both, smooths the result twice and appends the
 * outlines of the areas to the raster in the same file.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/files/file.h"
#include "map_files.h"
#include "nav/border_set.h"
#include "nav/territory_making.h"
#include "state/map/raster.h"

namespace {

constexpr int Width = 1024, Height = Width / 2;  // of both rasters
// Map cells per raster cell, along each side. MapWidth has to be a multiple of Width for the two
// to line up.
constexpr int Shrink = MapWidth / Width;

// Metres above the sea, 0 beyond the coasts.
class Heights {
  public:
    Heights(const Geography& geography, const std::string& inputs)
        : geography(geography), source(ReadNumberPicture(inputs + "/heights.png")) {}

    double At(int column, int row) const {
        // The map cell in the middle decides whether this is land. WriteTerrain picks the same
        // cell, so the two agree on the coast.
        if (geography.land[CellIndex(column * Shrink + Shrink / 2, row * Shrink + Shrink / 2)] == NoRegion) return 0;
        return SourceAt(SourceColumn(column), SourceRow(row));
    }
    // How far the heights around a cell differ, as their standard deviation.
    double RoughnessAt(int column, int row) const {
        constexpr int reach = 4;
        double sum = 0, squares = 0, count = 0;
        for (int y = -reach; y <= reach; y++)
            for (int x = -reach; x <= reach; x++) {
                // Reads 9 by 9 cells of the source, not of this raster. Sea among them counts as 0
                // metres.
                double metres = SourceAt(SourceColumn(column) + x, SourceRow(row) + y);
                sum += metres, squares += metres * metres, count++;
            }
        // The mean of the squares less the square of the mean. Rounding can push this just below 0
        // on flat ground, and the root would then be no number.
        return std::sqrt(std::max(squares / count - sum * sum / count / count, 0.0));
    }

  private:
    static constexpr int SeaLevel = 11000;  // the source counts metres from the deepest sea

    int SourceColumn(int column) const { return int((column + 0.5) * source.width / Width); }
    // The source's rows begin at the pole itself.
    int SourceRow(int row) const { return int((row + 0.5) * source.height / Height + 0.5); }
    // Columns wrap in At, rows stop at the edge, as the search for roughness goes beyond it. A
    // number of 11500 gives 500 metres; anything below SeaLevel gives 0.
    double SourceAt(int x, int y) const {
        return std::max(source.At(x, std::clamp(y, 0, source.height - 1)) - SeaLevel, 0);
    }

    const Geography& geography;
    NumberPicture source;
};

// The order matters: WriteTerrain writes the kind plus 1, and Smoothed settles ties in favour of
// the lower number.
enum Terrain : uint8_t { Mountains, Ice, Desert, Jungle, Forest, TerrainCount, Plains = NoRegion };

class Climate {
  public:
    explicit Climate(const std::string& inputs)
        : july(ReadNumberPicture(inputs + "/climate.png", 0)),
          january(ReadNumberPicture(inputs + "/climate.png", 1)),
          rain(ReadNumberPicture(inputs + "/climate.png", 2)) {}

    Terrain At(int column, int row, double metres) const {
        double x = (column + 0.5) / Width, y = (row + 0.5) / Height, cooling = metres * 0.005;
        // A number of 200 means 20 degrees at sea level; at 2000 metres the cooling takes off 10.
        double summer = july.AtPlace(x, y) / 2.5 - 60 - cooling, winter = january.AtPlace(x, y) / 2.5 - 60 - cooling;
        // Taking the warmer of the two months makes the rules work on both halves of the Earth.
        double mean = (summer + winter) / 2, warmest = std::max(summer, winter);
        if (warmest < 7) return Ice;
        // What plants could use in a year, against what falls.
        double warmth = 0;
        // The year is a cosine around the mean with the warmest month first. With a mean of 10 and
        // a warmest month of 20, month 3 has 10 degrees and month 6 has 0. Frost counts as 0 and
        // heat above 30 as 30.
        for (int month = 0; month < 12; month++)
            warmth += std::clamp(mean + (warmest - mean) * std::cos(month * std::numbers::pi / 6), 0.0, 30.0) / 12;
        // The picture holds a scaled root of the rainfall: 100 stands for about 1000 millimetres.
        double millimetres = std::pow(rain.AtPlace(x, y) / 3.16, 2);
        // 0 means that rain and need are equal, and each step of 1 doubles the ratio. A warmth of
        // 17 needs about 1000 millimetres. The lower limits avoid a logarithm of 0 and a division
        // by 0.
        double wetness = std::log2(std::max(millimetres, 4.0) / std::max(58.9 * warmth, 60.0));
        // Less than about 29 percent of the need, as 2 to the power of -1.8 is 0.287.
        if (wetness < -1.8) return Desert;
        if (wetness > 0.1 && mean > 20) return Jungle;
        if (wetness > -0.1 && mean < 8) return Forest;
        return Plains;
    }

  private:
    NumberPicture july, january, rain;
};

// Each cell of land takes the terrain that most cells around it have.
std::vector<uint8_t> Smoothed(const std::vector<uint8_t>& cells, const std::vector<bool>& land) {
    constexpr int reach = 2;
    // Sea and the two outermost rows at top and bottom are skipped below and so stay Plains.
    std::vector<uint8_t> smooth(cells.size(), Plains);
    for (int row = reach; row < Height - reach; row++)
        for (int column = 0; column < Width; column++) {
            size_t cell = size_t(row) * Width + size_t(column);
            if (!land[cell]) continue;
            int count[Plains + 1] = {};
            for (int y = -reach; y <= reach; y++)
                for (int x = -reach; x <= reach; x++) {
                    size_t other = size_t(row + y) * Width + size_t((column + x + Width) % Width);
                    if (land[other]) count[cells[other]]++;
                }
            // The cell counts itself, so some kind has at least 1. Among equals the first wins:
            // Mountains beat Ice, and Plains, with the highest number, lose any tie.
            smooth[cell] = uint8_t(std::max_element(count, count + Plains + 1) - count);
        }
    return smooth;
}

}  // namespace

void WriteHeights(const Geography& geography, const std::string& inputs, const std::string& name) {
    Heights heights(geography, inputs);
    std::vector<int32_t> cells;
    for (int row = 0; row < Height; row++)
        for (int column = 0; column < Width; column++) {
            // Units and cities stand 1000 (value / 40960)^(20 / 7) kilometres high. Steps keep the file small.
            double kilometres = heights.At(column, row) / 1000;
            // The inverse of the formula above, since 0.35 is 7 / 20, rounded to steps of 64. At 1
            // kilometre it gives about 3651, stored as 57 * 64 = 3648; the sea stays 0.
            cells.push_back(int32_t(std::lround(40960 * std::pow(kilometres / 1000, 0.35) / 64)) * 64);
        }
    WriteRasterFile(name, Width, cells);
}

void WriteTerrain(const Geography& geography, const std::string& inputs, const std::string& name) {
    Heights heights(geography, inputs);
    Climate climate(inputs);
    std::vector<uint8_t> terrain;
    std::vector<bool> land;
    for (int row = 0; row < Height; row++)
        for (int column = 0; column < Width; column++) {
            double metres = heights.At(column, row);
            // The roughness reads 81 cells, so it is worked out only between 500 and 3500 metres.
            bool isMountain = metres > 3500 || (metres > 500 && heights.RoughnessAt(column, row) > 260);
            Terrain kind = climate.At(column, row, metres);
            bool isPolar = row < Height / 6 || row >= Height * 5 / 6;  // beyond 60 degrees
            // Ice sheets near the poles stay ice however high they are. Elsewhere high and icy
            // peaks become mountains.
            terrain.push_back(isMountain && !(isPolar && kind == Ice) ? Mountains : kind);
            size_t middle = CellIndex(column * Shrink + Shrink / 2, row * Shrink + Shrink / 2);
            land.push_back(geography.land[middle] != NoRegion);
        }
    // The second pass reads the finished result of the first; the land mask stays the same.
    for (int pass = 0; pass < 2; pass++) terrain = Smoothed(terrain, land);

    std::vector<int32_t> cells;
    // Plains and sea are both 0, the other kinds 1 to 5.
    for (uint8_t kind : terrain) cells.push_back(kind == Plains ? 0 : kind + 1);
    FileStruct file;
    file.Open(name.c_str(), "wb", true);
    EncodedMapRaster::FromCells(Width, cells)->Write(file);
    BorderSet areas = MakeBorderSet(TraceTerritories(terrain, Width, TerrainCount));
    for (BorderLine& line : areas.Lines) {
        BorderSet area;
        area.Lines.push_back(std::move(line));
        // A byte of 1 goes before each area, which is written as a border set with a single line.
        uint8_t hasArea = 1;
        file.Write(&hasArea, sizeof hasArea);
        area.Write(file);
    }
    file.Close();
}
