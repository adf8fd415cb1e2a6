/*
 * Turns the starter list into picture files and map symbols. DrawUnitPictures reads the entries,
 * paints a picture for each one that has an outline, and for those that name a movie also writes a
 * PNG with the symbol's frames and a text that says where they lie. Nose decides between the two
 * kinds of movie: one upright frame in several sizes, or 64 frames turned round the circle. A last
 * table maps whole degrees to those 64 frames.
 */
#include "unit_pictures.h"

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <set>
#include <sstream>

#include "palette.h"

// One line of the starter list.
struct Entry {
    // In the order of the columns. An empty outline means no pictures at all, an empty movie no
    // map symbol.
    std::string kind, name, title, outline, image, movie;
};

// Cells are parted by tabs. A short line leaves its last cells empty, and a blank one gives an
// entry without an outline, which is skipped later. With no entries, be it a missing file or a
// lone heading, the program ends with 1.
static std::vector<Entry> ReadList(const std::string& path) {
    std::ifstream file(path);
    std::vector<Entry> entries;
    std::string line;
    // The first line holds headings and is dropped.
    std::getline(file, line);
    while (std::getline(file, line)) {
        std::istringstream cells(line);
        Entry e;
        for (std::string* cell : {&e.kind, &e.name, &e.title, &e.outline, &e.image, &e.movie})
            std::getline(cells, *cell, '\t');
        entries.push_back(e);
    }
    if (entries.empty()) {
        std::fprintf(stderr, "Cannot read %s\n", path.c_str());
        std::exit(1);
    }
    return entries;
}

// Leaves 3 percent free on each side: 7.68 pixels of 256.
static Canvas Plain(const Icons& icons, const std::string& outline, int size) {
    Canvas canvas(size, size);
    const double margin = size * 0.03;
    icons.Draw(canvas, outline, margin, margin, size - 2 * margin, kIcon);
    return canvas;
}

// A technology's picture fills its square, since the game cuts it to a circle.
static Canvas Technology(const Icons& icons, const std::string& name, const std::string& outline) {
    Canvas canvas(192, 192);
    canvas.Everywhere(Around({96, 60}, 0, Hex(0x34586B), 150, Hex(0x13242D)));
    // Centred on the square: 34 + 124 / 2 = 96.
    icons.Draw(canvas, outline, 34, 34, 124, kIcon);
    // What betters a thing wears a mark; what opens a new one doesn't.
    if (std::string("LNAIW").find(name[0]) != std::string::npos) {
        // Placed to survive the cut to a circle: its centre lies about 61 pixels from the middle,
        // and with its radius of 22 it reaches 83 of the 96 available.
        canvas.Fill(Disc({139, 139}, 22), Faded(kInk, 0.8));
        canvas.Fill(Disc({139, 139}, 18.5), kSand);
        icons.Draw(canvas, "up", 126, 126, 26, kInk);
    }
    return canvas;
}

// Which way a symbol's nose points, in degrees from the right, turning to the left; -1 for things that stand upright
// whichever way they go.
static int Nose(const std::string& outline) {
    static const std::set<std::string> up = {"fighter",
                                             "attack_plane",
                                             "bomber",
                                             "stealth_bomber",
                                             "patrol_plane",
                                             "awacs",
                                             "tanker",
                                             "transport_plane",
                                             "helicopter",
                                             "drone",
                                             "rocket",
                                             "sam",
                                             "interceptor",
                                             "antisatellite_missile",
                                             "tactical_missile",
                                             "nuclear_tactical_missile",
                                             "ballistic_missile",
                                             "sea_ballistic_missile",
                                             "nuclear_warhead",
                                             "chemical_warhead",
                                             "pulse_warhead",
                                             "biological_warhead"};
    static const std::set<std::string> right = {
        "shell", "air_missile", "cruise_missile", "antiship_missile", "antiradar_missile", "glide_vehicle", "torpedo"};
    static const std::set<std::string> down = {"bomb", "guided_bomb", "depth_charge"};
    // A new outline that isn't in one of the sets counts as upright, so add it above if it should
    // turn.
    return up.count(outline) ? 90 : right.count(outline) ? 0 : down.count(outline) ? 270 : -1;
}

// On the map symbols are white, to take their nation's colour, and leave room for the ring around them.
static void DrawOnMap(Canvas& canvas, const Icons& icons, const std::string& outline, double x, double y, double frame,
                      double share, double turn) {
    const Icon& icon = icons.Get(outline);
    const double size = frame * share, left = x + (frame - size) / 2, top = y + (frame - size) / 2;
    const Point centre{x + frame / 2, y + frame / 2};
    // Outlines are drawn on a grid of 20 units. They are scaled and moved first and turned last,
    // because the centre of the turn is given in the canvas's pixels.
    auto place = [&](const Outline& o) { return o.Scaled(size / 20).Moved(left, top).Turned(turn, centre); };
    const bool level = outline == "torpedo" || outline == "antiship_missile";  // their waves would turn with them
    const Outline body = place(icon.body), soft = level ? Outline() : place(icon.soft);
    // Body and soft parts cast one shadow together, laid down before either, so none falls from
    // one onto the other.
    Outline all = body;
    all.Add(soft);
    canvas.Shadow(all, frame / 64, Faded(kBlack, 0.75));
    canvas.Fill(soft, Hex(0xA8A8A8));
    canvas.Fill(body, kWhite);
    canvas.Fill(place(icon.shade), Hex(0x000000, 0.36));
    // Fine cuts would blur in small symbols. At a share of 0.67 a frame of 64 still gets them with
    // 42.9 pixels, one of 32 doesn't with 21.4.
    if (size >= 32) canvas.Fill(place(icon.cut), Hex(0x000000, 0.7));
}

// A symbol that stands upright: one frame in several sizes, each drawn for itself.
static std::string UprightMovie(const Icons& icons, const std::string& outline, const std::string& png,
                                const std::string& path) {
    const int sizes[] = {256, 128, 64, 32};
    Canvas canvas(256 + 128 + 64 + 32, 256);
    std::string text = "MOVIE\n";
    int x = 0;
    for (int size : sizes) {
        DrawOnMap(canvas, icons, outline, x, 0, size, 0.67, 0);
        const std::string side = std::to_string(size);
        text += "Level " + (size == 256 ? "0" : side) + "\n";
        if (size == 256) text += "Image \"" + png + "\"\n";
        text += "Frame " + std::to_string(x) + " 0 " + side + " " + side + "\n";
        x += size;
    }
    SavePng(canvas, path);
    return text + "[END]\n";
}

// Fills 8 rows of 8 frames. The canvas and the step between levels in TurningMovie count on that,
// and the table of degrees is built from this number too.
constexpr int kTurningFrames = 64;

// A symbol that points where it goes: its frames begin to the right and turn to the left by equal angles.
static std::string TurningMovie(const Icons& icons, const std::string& outline, int nose, int frame, double share,
                                const std::string& png, const std::string& path) {
    Canvas canvas(frame * 8, frame * 8 + frame * 4);
    std::string text = "MOVIE\n";
    int top = 0;
    for (int size : {frame, frame / 2}) {
        // Each step is 5.625 degrees. A symbol drawn nose up has nose = 90: frame 0 is turned by
        // 90 to point right, and frame 16 by 90 - 90 = 0, so it points up as drawn.
        for (int i = 0; i < kTurningFrames; i++)
            DrawOnMap(canvas, icons, outline, i % 8 * size, top + i / 8 * size, size, share,
                      nose - i * 360.0 / kTurningFrames);
        const std::string side = std::to_string(size);
        text += "Level " + (top == 0 ? "0\nImage \"" + png + "\"" : side) + "\n";
        text +=
            "Frames " + std::to_string(kTurningFrames) + " 8 0 " + std::to_string(top) + " " + side + " " + side + "\n";
        // Moves past the full frames and also marks the later level, since top == 0 picks level 0
        // above.
        top += frame * 8;
    }
    SavePng(canvas, path);
    return text + "[END]\n";
}

// The frame that comes nearest to each whole degree.
static std::string FramesOfDegrees() {
    std::string text;
    for (int degree = 0; degree < 360; degree++)
        text += std::to_string(std::lround(degree * kTurningFrames / 360.0) % kTurningFrames) +
                (degree % 30 == 29 ? "\n" : " ");
    return text;
}

void DrawUnitPictures(const std::string& list, const std::string& data, const Icons& icons) {
    for (const Entry& e : ReadList(list)) {
        if (e.outline.empty()) continue;
        const std::string image = data + "/" + e.image;
        // Technologies have no symbol on the map, so their movie cell is ignored.
        if (e.kind == "technology") {
            SavePng(Technology(icons, e.name, e.outline), image);
            continue;
        }
        SavePng(Plain(icons, e.outline, e.kind == "unit" ? 256 : 128), image);
        if (e.movie.empty()) continue;
        // Without a slash rfind gives npos, and adding 1 wraps to 0, so the whole string counts as
        // the name.
        const size_t folder = e.movie.rfind('/') + 1;
        // The PNG lies beside the movie, and the movie's text names it without a folder:
        // a/tank.txt leads to a/tank_map.png.
        const std::string png = e.movie.substr(folder, e.movie.rfind('.') - folder) + "_map.png";
        const std::string path = data + "/" + e.movie.substr(0, folder) + png;
        const int nose = Nose(e.outline);
        const bool unit = e.kind == "unit";
        SaveText(nose < 0 ? UprightMovie(icons, e.outline, png, path)
                          : TurningMovie(icons, e.outline, nose, unit ? 96 : 64, unit ? 0.67 : 0.8, png, path),
                 data + "/" + e.movie);
    }
    SaveText(FramesOfDegrees(), data + "/Units/Distort.txt");
}
