/*
 * Renders views of the Earth into picture files: wide slides for the menu and the loading screen,
 * and smaller tiles for the game's modes. DrawSlides loads one Earth and shares it, read only,
 * among threads that each paint a canvas of their own. The tiles are finished before the slides
 * begin, and both groups are joined before the data they refer to goes away. A picture is built
 * from back to front: Earth, stars, arcs, then marks or shading.
 */
#include <cmath>
#include <functional>
#include <thread>

#include "globe.h"
#include "palette.h"
#include "pictures.h"

// Pictures of the menu and the loading screen, all of them views of the Earth.

constexpr int kWide = 1920, kHigh = 1080;
constexpr double kPanel = 1270;  // from here on the slide lies under glass and leaves room for the menu's buttons

// Saves two pictures of one view: the Earth centred on the whole width for loading, and centred on
// the part left of kPanel for the menu. Folders Loading and Slide must lie in the given folder
// under these names.
static void Slide(const View& view, uint32_t seed, const Earth& earth, const std::string& folder) {
    Canvas canvas(kWide, kHigh);
    // The seed names the files as well as choosing the stars: seed 3 gives Loading/3.jpg and
    // Slide/3.jpg.
    const std::string file = "/" + std::to_string(seed) + ".jpg";

    const Camera whole(view, kWide / 2, kHigh);
    DrawEarth(canvas, whole, earth);
    DrawStars(canvas, whole, seed);
    for (const Arc& arc : view.arcs) DrawArc(canvas, whole, arc);
    canvas.Fill(Rect(0, 0, kWide, kHigh), Hex(0x05090D, 0.35));  // words lie over it
    SaveJpeg(canvas, folder + "/Loading" + file, 88);

    // Half of kPanel puts the Earth's middle at x = 635, clear of the menu. The canvas is used
    // again without clearing, so the Earth has to be drawn first to cover the loading picture and
    // its shade.
    const Camera camera(view, kPanel / 2, kHigh);
    DrawEarth(canvas, camera, earth);
    DrawStars(canvas, camera, seed);
    for (const Arc& arc : view.arcs) DrawArc(canvas, camera, arc);
    // A soft shadow over the last 40 pixels before the glass, from 1230 to 1270.
    canvas.Fill(Rect(kPanel - 40, 0, 40, kHigh), Across(kPanel - 40, Faded(kBlack, 0), kPanel, Faded(kBlack, 0.3)));
    canvas.Fill(Rect(kPanel, 0, kWide - kPanel, kHigh), Hex(0x081117, 0.8));
    canvas.Fill(Rect(kPanel, 0, 1.8, kHigh), Downwards(0, Faded(kCold, 0.65), kHigh, Faded(kFrame, 0.35)));
    SaveJpeg(canvas, folder + "/Slide" + file, 92);
}

// The tiles of the game's modes. Words lie over their upper half.
constexpr int kTileWide = 1136, kTileHigh = 702;

// Indexed by side. The capitals in DrawTiles use the same numbers, so each capital needs a colour
// here.
static const Ink kSides[] = {Hex(0x4FA3D8), Hex(0xD8503F), Hex(0xD9A441), Hex(0x6DB56A), Hex(0x9A78C8)};

// Three layers of one ink: a faint fill, a halo three times as wide as the line, and the line
// itself on top.
static void Ring(Canvas& canvas, const Camera& camera, double latitude, double longitude, double radius, Ink ink,
                 double width = 2) {
    const Outline ring = GroundCircle(camera, latitude, longitude, radius);
    canvas.Fill(ring, Faded(ink, 0.12));
    canvas.Fill(Line(ring.loops[0], width * 3, true), Faded(ink, 0.16));
    canvas.Fill(Line(ring.loops[0], width, true), Faded(ink, 0.9));
}
// A glow six times the size of the dot, 30 pixels for the usual 5, under a dot mixed with white.
// Places the camera cannot project are left out.
static void Spot(Canvas& canvas, const Camera& camera, double latitude, double longitude, Ink ink, double size = 5) {
    Point p;
    if (!camera.Project(Place(latitude, longitude), p)) return;
    canvas.Shine(Disc(p, size * 6), Around(p, 0, Faded(ink, 0.6), size * 6, Faded(ink, 0)));
    canvas.Fill(Disc(p, size), Mixed(ink, kWhite, 0.6));
}

// Two sides look at each other across the pole.
static void Standoff(Canvas& canvas, const Camera& camera) {
    const double west[][2] = {{47, -101}, {41, -105}, {48, -111}, {61, -149}, {44, -88}, {55, -115}};
    const double east[][2] = {{57, 60}, {52, 46}, {56, 93}, {62, 75}, {53, 110}, {66, 40}};
    for (auto& p : west) Ring(canvas, camera, p[0], p[1], 4, kSides[0]), Spot(canvas, camera, p[0], p[1], kSides[0]);
    for (auto& p : east) Ring(canvas, camera, p[0], p[1], 4, kSides[1]), Spot(canvas, camera, p[0], p[1], kSides[1]);
}
// Joins the places in their order by dotted legs, then lays rings and spots on top, so the order
// of the table is the route.
static void Campaign(Canvas& canvas, const Camera& camera) {
    const double way[][2] = {{38.3, -0.5}, {36, -5.4}, {35.7, -0.6}, {36.8, 10.2}, {32.9, 13.2}, {32.1, 20.1}};
    for (size_t i = 0; i + 1 < std::size(way); i++) {
        const V3 a = Place(way[i][0], way[i][1]), b = Place(way[i + 1][0], way[i + 1][1]), d = b - a;
        // The number of dots follows the leg's length, which keeps them evenly spaced. A chord of
        // 0.11 gives 17 steps and, since both ends are left to the spots, 16 dots.
        const int dots = int(std::sqrt(d.x * d.x + d.y * d.y + d.z * d.z) * 160);
        for (int k = 1; k < dots; k++) {
            const V3 on = a + d * (double(k) / dots);
            Point p;
            // A point on the straight chord lies below the ground, so it is stretched back to
            // length 1 before it is projected.
            if (camera.Project(on * (1 / std::sqrt(on.x * on.x + on.y * on.y + on.z * on.z)), p))
                canvas.Fill(Disc(p, 2.2), kSand);
        }
    }
    for (auto& p : way) Ring(canvas, camera, p[0], p[1], 0.8, kSand), Spot(canvas, camera, p[0], p[1], kSand, 4);
}
static void Radar(Canvas& canvas, const Camera& camera) {
    for (double r : {6.0, 12.0, 18.0, 24.0}) Ring(canvas, camera, 34, 20, r, Faded(kCold, 0.55), 1.6);
    const double found[][2] = {{48, 2}, {52, 13}, {41, 29}, {30, 31}, {38, 24}, {24, 45}, {36, 3}, {50, 30}};
    // There are more finds than sides, so the colours start over: the sixth find takes the first
    // one again.
    for (int i = 0; i < int(std::size(found)); i++)
        Spot(canvas, camera, found[i][0], found[i][1], kSides[i % int(std::size(kSides))], 5);
}

// Works out who holds each region, then paints each tile in a thread of its own. The region table
// is complete before the first thread starts and isn't changed afterwards, so the threads need no
// lock.
static void DrawTiles(const Earth& earth, const std::string& folder) {
    // Who holds a region: the nearest of a few capitals.
    struct Sum {
        V3 middle{0, 0, 0};
    };
    // One sum for each region number from 0 to 255.
    std::vector<Sum> sums(256);
    // One cell in 16 is enough to find a region's middle; starting at 2 samples near the centre of
    // each 4 by 4 block.
    for (int y = 2; y < earth.regions.height; y += 4)
        for (int x = 2; x < earth.regions.width; x += 4) {
            const V3 p = Place(90 - 180.0 * y / earth.regions.height, 360.0 * x / earth.regions.width - 180);
            Sum& sum = sums[earth.regions.Cell(OnMap(p))];
            // Rows of the map shrink towards the poles, so a sample weighs the cosine of its
            // latitude: 1 at the equator, 0.5 at 60 degrees. Without it, northern parts would pull
            // the middle too far.
            sum.middle = sum.middle + p * std::sqrt(1 - p.z * p.z);
        }
    const V3 capitals[] = {Place(50, 5), Place(56, 42), Place(38, 32), Place(32, 5), Place(22, 42)};
    std::vector<int> owners(256, -1);
    for (int i = 0; i < 255; i++) {
        double best = -1e9;
        for (int k = 0; k < int(std::size(capitals)); k++) {
            // The middle isn't scaled to length 1. Its length is the same factor for all capitals
            // and doesn't change which one wins. A region without samples has a middle of zero and
            // falls to the first capital.
            const V3 m = sums[i].middle, c = capitals[k];
            const double near = m.x * c.x + m.y * c.y + m.z * c.z;
            if (near > best) best = near, owners[i] = k;
        }
    }
    auto held = [&](OnMap place) {
        const int region = earth.regions.Cell(place);
        // 255 stands for no region and stays clear. It also has no owner: the loop above stops
        // before it and leaves -1, which must not reach kSides.
        if (region == 255) return Faded(kBlack, 0);
        return Faded(kSides[owners[region]], 0.42);
    };

    struct Tile {
        const char* name;
        View view;
        std::function<void(Canvas&, const Camera&)> draw;
        bool territories = false;
    };
    // The name becomes the file's name, so its spelling and case matter.
    const Tile tiles[] = {
        {"Standoff", {78, -172, 1.35, 85, -172, 44, 0, {}}, Standoff},
        {"Blitz",
         {26,
          20,
          0.5,
          47,
          18,
          44,
          -4,
          {{64, -8, 47, 19, 0.1, 0.9},
           {66, 30, 47, 19, 0.12, 0.8},
           {66, 60, 47, 19, 0.14, 0.7},
           {40, -12, 47, 19, 0.1, 0.75},
           {36, 46, 47, 19, 0.12, 0.8},
           {62, 76, 47, 19, 0.16, 0.55}}},
         [](Canvas& canvas, const Camera& camera) { Ring(canvas, camera, 47, 19, 2.5, kDanger, 2.4); }},
        {"Conquest", {24, 22, 0.75, 42, 22, 46, 0, {}}, [](Canvas&, const Camera&) {}, true},
        {"Campaign", {24, 8, 0.35, 36, 8, 46, 0, {}}, Campaign},
        {"multiplayer",
         {26,
          -38,
          1.7,
          30,
          -38,
          44,
          0,
          {{40, -74, 51, 0, 0.12, 1},
           {51, 0, -23, -46, 0.2, 1},
           {-23, -46, 34, -100, 0.16, 1},
           {40, -74, 6, 3, 0.16, 1}}},
         [](Canvas& canvas, const Camera& camera) {
             const double who[][2] = {{40, -74}, {51, 0}, {-23, -46}, {34, -100}, {6, 3}};
             for (int i = 0; i < 5; i++)
                 Ring(canvas, camera, who[i][0], who[i][1], 3.5, kSides[i]),
                     Spot(canvas, camera, who[i][0], who[i][1], kSides[i]);
         }},
        {"find_game", {14, 20, 0.9, 36, 20, 46, 0, {}}, Radar}};
    std::vector<std::thread> threads;
    for (const Tile& tile : tiles)
        threads.emplace_back([&] {
            Canvas canvas(kTileWide, kTileHigh);
            const Camera camera(tile.view, kTileWide / 2, kTileHigh);
            // The lambda is wrapped by hand because a lambda and nullptr have no common type;
            // nullptr then becomes an empty function.
            DrawEarth(canvas, camera, earth, tile.territories ? std::function<Ink(OnMap)>(held) : nullptr);
            DrawStars(canvas, camera, 5);
            for (const Arc& arc : tile.view.arcs) DrawArc(canvas, camera, arc);
            tile.draw(canvas, camera);
            SavePng(canvas, folder + tile.name + ".png");
        });
    for (std::thread& thread : threads) thread.join();
}

void DrawSlides(const std::string& root, const std::string& data) {
    const Earth earth(root);
    // DrawTiles appends names directly and needs the closing slash; Slide adds its own and gets
    // the folder without one.
    DrawTiles(earth, data + "/Images/VM/");
    // A view's position is its seed and file number, 0 to 4. Putting a new one in the middle
    // renames those after it and changes their stars.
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
    // The counter is copied, since it moves on while the thread runs; the rest is shared by
    // reference.
    for (int i = 0; i < int(std::size(views)); i++)
        threads.emplace_back([&, i] { Slide(views[i], i, earth, data + "/Images/VM"); });
    for (std::thread& thread : threads) thread.join();
}
