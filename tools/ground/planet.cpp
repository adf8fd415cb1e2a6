/*
 * Builds the grids that describe the Earth from pictures, a list of towns and the coastlines.
 * ReadRows turns a picture's channel into numbers row by row, ReadChannel and ReadShare make grids
 * of them, and a function for each subject smooths and combines those into the fields of one
 * Planet. The coasts are read first and MakeSea runs last, because it needs both them and the ice
 * that MakeWaters leaves in the planet.
 */
#include "planet.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <fstream>
#include <memory>
#include <numbers>
#include <png.h>
#include <stdexcept>

// Cells are paired by column and row, not by place on the globe, so both grids must have the same
// size.
static Grid Combine(const Grid& a, const Grid& b, float (*cell)(float, float)) {
    return MakeGrid(a.width, a.height, [&](int x, int y) { return cell(a.At(x, y), b.At(x, y)); });
}

// Calls row(y, numbers) for each row of a picture's channel, of any depth of grey, colour or colour index; an index
// counts as the number itself. `start` gets the width and height before.
template <class Start, class Row>
static void ReadRows(const std::string& name, int channel, Start start, Row row) {
    // The file is closed on each way out, exceptions included.
    std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(name.c_str(), "rb"), std::fclose);
    if (!file) throw std::runtime_error("An input picture is missing: " + name);
    png_structp png = png_create_read_struct(
        PNG_LIBPNG_VER_STRING, nullptr, [](png_structp, png_const_charp text) { throw std::runtime_error(text); },
        nullptr);
    png_infop info = png_create_info_struct(png);
    png_init_io(png, file.get());
    png_read_info(png, info);
    // Samples of fewer than 8 bits get a byte each. This must be set before the info is updated,
    // or the row size below would be that of packed rows.
    png_set_packing(png);
    int width = int(png_get_image_width(png, info)), height = int(png_get_image_height(png, info));
    int channels = png_get_channels(png, info), bytes = png_get_bit_depth(png, info) == 16 ? 2 : 1;
    png_read_update_info(png, info);
    start(width, height);
    std::vector<unsigned char> samples(png_get_rowbytes(png, info));
    std::vector<float> numbers(size_t(width), 0);
    for (int y = 0; y < height; y++) {
        png_read_row(png, samples.data(), nullptr);
        for (int x = 0; x < width; x++) {
            // In a picture of three channels with 8 bits, channel 1 of pixel 2 is byte 7.
            const unsigned char* sample = &samples[size_t((x * channels + channel) * bytes)];
            // PNG stores the high byte first: the bytes 43 and 8 make 11016.
            numbers[size_t(x)] = bytes == 2 ? float(sample[0] * 256 + sample[1]) : float(sample[0]);
        }
        row(y, numbers);
    }
    png_destroy_read_struct(&png, &info, nullptr);
}

static Grid ReadChannel(const std::string& name, int channel) {
    Grid grid;
    ReadRows(
        name, channel, [&](int width, int height) { grid = Grid(width, height); },
        [&](int y, const std::vector<float>& row) { std::copy(row.begin(), row.end(), &grid.At(0, y)); });
    return grid;
}

// How much of each cell has this colour index; `coarser` pixels a side make a cell.
static Grid ReadShare(const std::string& name, float index, int coarser) {
    Grid grid;
    ReadRows(
        name, 0, [&](int width, int height) { grid = Grid(width / coarser, height / coarser); },
        [&](int y, const std::vector<float>& row) {
            // With 2 pixels a side each match adds a quarter, so three matches make 0.75.
            float share = 1 / float(coarser * coarser);
            for (size_t x = 0; x < row.size(); x++)
                if (row[x] == index) grid.At(int(x) / coarser, y / coarser) += share;
        });
    return grid;
}

// The heights above and below the sea, moved half a row so that rows lie as in all other grids.
static Grid ReadElevation(const std::string& inputs) {
    Grid raw = ReadChannel(inputs + "/heights.png", 0);
    return MakeGrid(raw.width, raw.height, [&](int x, int y) {
        // Heights are stored with 11000 added, so that the sea floor fits numbers without a sign:
        // 11016 is 16 m above the sea. The last row has none below it and is averaged with itself.
        return (raw.At(x, y) + raw.At(x, std::min(y + 1, raw.height - 1))) / 2 - 11000;
    });
}

// Positive in the south: about -90 in the first row and 90 in the last.
static float SouthLatitude(const Grid& grid, int y) { return ((float(y) + 0.5f) / float(grid.height) - 0.5f) * 180; }

// Some countries were surveyed coarsely: half as finely as the grid, or only by contour lines. Their right angles and
// steps are smoothed away; everywhere else the mountains stay sharp and the plains lose their steps.
static void MakeHeights(Planet& planet, const std::string& inputs) {
    Grid raw = ReadChannel(inputs + "/heights.png", 0);
    // The sea floor is cut off at 0 here, so it can't pull down the coasts when the heights are
    // blurred.
    Grid z = MakeGrid(raw.width, raw.height, [&](int x, int y) { return std::max(raw.At(x, y) - 11000, 0.f); });
    Grid land = MakeGrid(z.width, z.height, [&](int x, int y) { return z.At(x, y) > 0 ? 1.f : 0.f; });

    // The share among the land nearby, not among all cells, so that coasts count like inland: 0.2
    // marked out of 0.4 land gives 0.5. Where there is hardly any land the quotient would be
    // noise, so it is 0.
    auto shareOfLand = [&](double radius, auto property) {
        Grid marked =
            MakeGrid(z.width, z.height, [&](int x, int y) { return land.At(x, y) > 0 && property(x, y) ? 1.f : 0.f; });
        return Combine(Blurred(marked, radius), Blurred(land, radius),
                       [](float share, float of) { return of > 0.02f ? share / of : 0.f; });
    };
    // A cell within 1 m of the mean of its neighbours to the west and east looks filled in between
    // them, as 105 does between 100 and 110. Level ground would pass too, so the cell must differ
    // from its western neighbour.
    Grid half = shareOfLand(5, [&](int x, int y) {
        float centre = z.At(x, y);
        return std::abs(2 * centre - z.Wrapped(x - 1, y) - z.Wrapped(x + 1, y)) <= 2 && centre != z.Wrapped(x - 1, y);
    });
    // Between contour lines the ground forms level terraces, where cells repeat the height to the
    // west or north.
    Grid contours = shareOfLand(4, [&](int x, int y) {
        float centre = z.At(x, y);
        return centre == z.Wrapped(x - 1, y) || centre == z.Wrapped(x, y - 1);
    });

    // Two versions of the ground: a is sharpened by half of what a blur takes away, b is smoothed.
    // d tells how far they differ nearby, which is much in mountains and little on plains.
    Grid a = Combine(z, Blurred(z, 0.9), [](float z, float soft) { return z + 0.5f * (z - soft); });
    Grid b = Blurred(z, 1.6);
    Grid d = Blurred(Combine(a, b, [](float a, float b) { return std::abs(a - b); }), 1.5);
    Grid softer = Blurred(z, 1.7), softest = Blurred(z, 3.2), polar = BlurredByArc(z, 0.83);
    // The mean of the squares less the square of the mean is the variance. Both blurs need the
    // same radius for that.
    Grid squares = MakeGrid(z.width, z.height, [&](int x, int y) { return z.At(x, y) * z.At(x, y); });
    Grid meanSquare = Blurred(squares, 1.5), mean = Blurred(z, 1.5);

    // Later steps cover earlier ones: first plain or mountain by d, then the two kinds of coarse
    // survey, and last the far south, which is smoothed whatever the others found.
    Grid height = MakeGrid(z.width, z.height, [&](int x, int y) {
        float base = Mix(b.At(x, y), a.At(x, y), Smoothstep(d.At(x, y), 9, 54));
        base = Mix(base, softer.At(x, y), Smoothstep(half.At(x, y), 0.2f, 0.45f));
        base = Mix(base, softest.At(x, y), Smoothstep(contours.At(x, y), 0.15f, 0.5f));
        return Mix(base, polar.At(x, y), Smoothstep(SouthLatitude(z, y), 61, 65));
    });
    Grid rough = MakeGrid(z.width, z.height, [&](int x, int y) {
        // Rounding can leave this slightly below 0, which the square root wouldn't bear.
        float variance = std::max(meanSquare.At(x, y) - mean.At(x, y) * mean.At(x, y), 0.f);
        // Heights filled in between others vary too little, so their roughness is raised.
        return std::sqrt(variance) * Mix(1, 1.7f, Smoothstep(half.At(x, y), 0.2f, 0.45f));
    });
    Grid roughSoft = Blurred(rough, 4);
    planet.roughness = MakeGrid(z.width, z.height, [&](int x, int y) {
        // Terraces are rough at their steps and smooth between them; the wider blur evens that
        // out.
        float value = Mix(rough.At(x, y), roughSoft.At(x, y), Smoothstep(contours.At(x, y), 0.15f, 0.5f));
        // The cap falls from 520 m to 25 m between 61 and 65 degrees south.
        return std::min(value, Mix(520, 25, Smoothstep(SouthLatitude(z, y), 61, 65)));
    });
    // Half a row: the source's rows lie on whole latitudes, all other grids' between them.
    auto moved = [](const Grid& grid) {
        return MakeGrid(grid.width, grid.height, [&](int x, int y) {
            return (grid.At(x, y) + grid.At(x, std::min(y + 1, grid.height - 1))) / 2;
        });
    };
    planet.roughness = moved(planet.roughness);
    planet.height = MakeGrid(height.width, height.height, [&](int x, int y) {
        // A cell's middle would be at y + 0.5. The cubic lookup keeps the mountains sharper than
        // the plain mean that does for the roughness.
        double v = (y + 1.0) / height.height;  // half a row further south in the source
        return std::max(height.Cubic((x + 0.5) / height.width, v), 0.f);
    });
    // This and the hills come from the moved heights, so they must follow the shift.
    planet.broad = BlurredByArc(planet.height, 1.25);
    Grid near = BlurredByArc(planet.height, 0.18);
    planet.hill = Blurred(Combine(planet.height, near, [](float a, float b) { return std::abs(a - b); }), 2);
}

static void MakeClimate(Planet& planet, const std::string& inputs) {
    auto channel = [&](int index, auto value) {
        Grid grid = ReadChannel(inputs + "/climate.png", index);
        for (float& cell : grid.cells) cell = value(cell);
        return grid;
    };
    // A stored 150 is 0 degrees and 200 is 20 degrees.
    auto celsius = [](float stored) { return stored / 2.5f - 60; };
    planet.july = channel(0, celsius);
    planet.january = channel(1, celsius);
    // Rain is stored as a root, which leaves finer steps for dry lands: 100 stands for about 1000
    // mm.
    planet.rain = channel(2, [](float stored) { return stored / 3.16f * (stored / 3.16f); });
}

static void MakeWaters(Planet& planet, const std::string& inputs) {
    std::string surface = inputs + "/surface.png";
    planet.lakes = Blurred(ReadShare(surface, 1, 2), 0.5);  // smooth shores of what is drawn with hard edges
    planet.ice = Blurred(ReadShare(surface, 2, 2), 0.5);
    planet.rivers = Blurred(ReadShare(surface, 3, 4), 0.6);
    // Rivers are thin and fill little of a cell. An eighth after the blur is enough for a full
    // river.
    for (float& cell : planet.rivers.cells) cell = std::min(cell * 8, 1.f);
}

static void MakeFields(Planet& planet, const std::string& inputs) {
    std::ifstream file(inputs + "/towns.tsv");
    if (!file) throw std::runtime_error("The list of towns is missing: " + inputs + "/towns.tsv");
    // Cells of a quarter of a degree.
    Grid people(1440, 720);
    double latitude, longitude, inhabitants;
    std::string country;
    // Reading ends at the first entry that doesn't fit. The country is read only to step over it
    // and must be a single word.
    while (file >> latitude >> longitude >> inhabitants >> country) {
        // Longitude 180 would give column 1440 and latitude -90 row 720, both one too far.
        int x = std::clamp(int((longitude + 180) * 4), 0, 1439), y = std::clamp(int((90 - latitude) * 4), 0, 719);
        // Many small towns mean more fields than one city: forty of 10,000 people add about
        // 63,400, one of 400,000 about 30,300. Larger cities add no more than that.
        people.At(x, y) += float(std::pow(std::min(inhabitants, 400000.0), 0.8));
    }
    for (int y = 0; y < people.height; y++) {
        // Cells shrink towards the poles, so dividing by their width turns sums into densities.
        // Rows lie between the latitudes and never on a pole, so this isn't 0.
        float narrow = std::cos(SouthLatitude(people, y) * std::numbers::pi_v<float> / 180);
        for (int x = 0; x < people.width; x++) people.At(x, y) /= narrow;
    }
    // A lone town counts little unless the wider country is settled too: the near value may exceed
    // the wide one by 0.25, a factor of about 1.8. Adding 1 makes empty land 0.
    planet.fields = Combine(BlurredByArc(people, 0.55), BlurredByArc(people, 2.2), [](float near, float wide) {
        return std::min(std::log10(1 + near), std::log10(1 + wide) + 0.25f);
    });
}

static void MakeSea(Planet& planet, const std::string& inputs) {
    Grid floor = ReadElevation(inputs);
    // Land becomes level at 0, so mountains by the coast don't raise the floor beside them in the
    // blurs.
    for (float& cell : floor.cells) cell = std::min(cell, 0.f);
    planet.floor = Blurred(floor, 1.6);
    planet.ridges = Blurred(floor, 2.6);
    Coverage land(planet.coasts, 4096);
    Grid mask(4096, 2048);
    // Each row is written straight into the grid's cells.
    for (int y = 0; y < mask.height; y++) land.FillRow(y, 0, mask.width, &mask.At(0, y));
    // Floating ice belongs to the land behind it, and so do the gaps between the two.
    Grid frozen = MakeGrid(mask.width, mask.height, [&](int x, int y) {
        // The limit that RaiseLand uses for the shelves, so this grid is empty north of it.
        if (y < mask.height * 0.83) return 0.f;
        return std::max(mask.At(x, y), planet.ice.Linear((x + 0.5) / mask.width, (y + 0.5) / mask.height));
    });
    planet.shelves = BlurredByArc(frozen, 0.2);
    // The blur fills narrow gaps and this makes the edge firm again. A straight edge is about 0.5
    // after the blur, above the upper limit, so the ice keeps its full extent.
    for (float& cell : planet.shelves.cells) cell = Smoothstep(cell, 0.3f, 0.45f);
    planet.coastNear = BlurredByArc(mask, 0.35);
    planet.coastMiddle = BlurredByArc(mask, 1.3);
    planet.coastFar = BlurredByArc(mask, 5);
}

Planet ReadPlanet(const std::string& inputs) {
    Planet planet;
    planet.coasts = ReadOutlines(inputs + "/land-10m.json");
    MakeHeights(planet, inputs);
    MakeClimate(planet, inputs);
    MakeWaters(planet, inputs);
    MakeFields(planet, inputs);
    MakeSea(planet, inputs);
    return planet;
}
