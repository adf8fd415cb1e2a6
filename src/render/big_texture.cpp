/*
 * Opens the tile set of a map's ground: it finds the pictures of the whole map, then notes level
 * by level which tiles, narrowed tiles, lights, normals and relief meshes there are, so that later
 * code need not search the folders. One set is open at a time, owned by the holder in CurrentSet,
 * and the old one goes before the next is built. BuildSet settles the file extension before tile
 * names are made from it, and takes levels until the first without tiles. ListenForGround ties all
 * this to the map's events.
 */
#include "render/big_texture.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <unordered_set>

#include "core/failure.h"
#include "core/files/file.h"
#include "core/files/settings.h"
#include "core/log.h"
#include "core/text/language.h"
#include "core/text/parser.h"
#include "core/text/text_format.h"
#include "graph/display.h"
#include "graph/lazy_image.h"
#include "graph/pixels.h"
#include "render/light_damage.h"
#include "render/terrain.h"
#include "render/tile_store.h"
#include "render/tile_streaming.h"
#include "seams/loading.h"
#include "state/map/map_struct.h"
#include "state/world_events.h"

namespace {

constexpr int PreparingText = 2349;
constexpr int FirstWidth = 2048;
// The sum 4 + 8 + ... + 512 for the eight levels of BigTexture::MaxLevels, each with 4 << number
// rows. It has to change along with that limit, or the percentage is off.
constexpr int RowsOfAllLevels = 1020;

std::string Lower(std::string text) {
    // tolower is undefined for negative values, which a plain char above 127 may be; hence the
    // cast.
    for (char& c : text) c = char(std::tolower(static_cast<unsigned char>(c)));
    return text;
}

// The names of a folder's files; a tile's existence is then no question to the file system.
class FileNames {
  public:
    explicit FileNames(const std::string& folder) {
        for (const std::string& name : ListDataFolderFiles(folder.c_str())) names.insert(Lower(name));
    }
    // Without a slash rfind gives npos, and npos + 1 is 0, so the whole path is taken as the name.
    // Both sides are in lower case, which makes the lookup blind to case.
    bool Has(const std::string& path) const { return names.contains(Lower(path.substr(path.rfind('/') + 1))); }

  private:
    std::unordered_set<std::string> names;
};

const char* SubFolder(TileFile file) {
    switch (file) {
        case TileFile::Light:
            return "/LIGHTS";
        case TileFile::Normal:
            return "/NORMALS";
        case TileFile::Relief:
            return "/HEIGHT_MESH";
        default:
            return "";
    }
}

// The file's entries are read for their form alone.
void CheckConfigFile(const std::string& name) try {
    GuardedLoad guard;
    if (!FileExists(name.c_str())) return;
    Parser reader;
    if (!reader.OpenFile(name.c_str())) return;
    while (!reader.AtEnd()) {
        reader.ExpectKeyword("ID");
        // Pairs of a number and a string run until the next ID, which the outer loop then expects
        // for itself.
        while (!reader.AtEnd() && !reader.MatchKeyword("ID", false)) {
            reader.ReadInt();
            reader.ReadString();
        }
    }
} catch (const DataError& error) {
    // A malformed file costs only a warning; BuildSet goes on as if it had been fine.
    LogWarning("%s\n", error.what());
}

// How much narrower a row's tiles are for the globe: 1, 2, 4 ...
int GetRowStep(int width, int down, int row) {
    constexpr int FirstReducedWidth = 8192;
    if (width < FirstReducedWidth) return 1;
    double half = down / 2;
    double latitude = (half - (row + 0.5)) * (Pi / 2) / half;
    // The pixels that the row's middle covers around the globe. For width 8192 with 16 rows, row 0
    // lies at 84.4 degrees and gets 803. The loop below then doubles the step while 803 is less
    // than half the narrowed width, and stops at 8, a width of 1024.
    int around = int(std::lround(double(width) * std::cos(float(latitude))));
    int step = 1;
    while (around < width / step / 2) step *= 2;
    return step;
}

void ShowProgress(int rows) {
    ShowLoadingProgress(
        FormatText(GetUIString(PreparingText), (rows * 100 + RowsOfAllLevels / 2) / RowsOfAllLevels).c_str());
}

// Without tiles when the folder holds none of this level.
BigTexture::Level BuildLevel(const BigTexture& set, int number, int rowsBefore, bool showProgress) {
    BigTexture::Level level;
    level.number = number;
    level.width = FirstWidth << number;
    level.across = level.down = 4 << number;
    std::string folder = "/" + std::to_string(number);
    constexpr int FirstMarkedLevel = 5;
    // From this level on the tiles count only if the marker file is there. The level goes back
    // without tiles, which ends the loop in BuildSet.
    if (number >= FirstMarkedLevel && !FileExists((set.folder + folder + "/level.txt").c_str())) return level;

    FileNames colours(set.folder + folder);
    // With the lights switched off this list is of no account, since the flag is tested again at
    // each lookup. The same holds for the normals.
    FileNames lights(UseLightMaps ? set.folder + "/LIGHTS" + folder : "");
    FileNames normals(UseNormalMaps ? set.folder + "/NORMALS" + folder : "");
    level.tiles.resize(size_t(level.across) * size_t(level.down));
    bool any = false;
    for (int row = 0; row < level.down; row++) {
        if (showProgress) ShowProgress(rowsBefore + row);
        int step = GetRowStep(level.width, level.down, row);
        level.rowSteps.push_back(step);
        for (int column = 0; column < level.across; column++) {
            auto name = [&](TileFile file, int width) {
                return GetTileFileName(set.folder, set.extension, file, number, column, row, width);
            };
            BigTextureTile& tile = level.At(column, row);
            if (!colours.Has(name(TileFile::Colour, level.width))) continue;
            any = tile.exists = true;
            // A narrowed row has fewer tiles: with 16 across and a step of 8, only columns 0 and 1
            // have a narrowed name.
            bool named = step > 1 && column < level.across / step;
            tile.hasReduced = named && colours.Has(name(TileFile::Colour, level.width / step));
            for (int i : {0, 1}) {
                int width = i && named ? level.width / step : level.width;
                BigTextureTile::Variant& variant = tile.variants[i];
                variant.light = UseLightMaps && lights.Has(name(TileFile::Light, width));
                variant.normal = UseNormalMaps && normals.Has(name(TileFile::Normal, width));
                // The narrowed tile spans more of the map: column 1 of 16 reaches from 1/16 to
                // 2/16, but with step 8 from 1/2 to 1. Columns beyond the narrowed row get values
                // past 1 here, yet hasReduced stays false for them, so Get does not hand that
                // variant out.
                int across = i ? level.across / step : level.across;
                variant.west = float(column) / float(across);
                variant.east = float(column + 1) / float(across);
            }
            tile.north = float(row) / float(level.down);
            tile.south = float(row + 1) / float(level.down);
        }
    }
    // An empty list is the sign for BuildSet that the level is missing.
    if (!any) level.tiles.clear();
    return level;
}

// A list of whole numbers that may end early.
class NumberFile {
  public:
    explicit NumberFile(const std::string& name) : open(FileExists(name.c_str()) && file.Open(name.c_str(), "rb")) {}
    int32_t Next() {
        int32_t value;
        file.Read(&value, sizeof value);  // a short file is fatal
        return value;
    }
    explicit operator bool() const { return open; }

  private:
    // Has to be declared ahead of open, whose initializer already uses it.
    FileStruct file;
    bool open;
};

// What meshes of relief the level's tiles have.
void ReadReliefLists(const BigTexture& set, BigTexture::Level& level) {
    std::string folder = set.folder + "/HEIGHT_MESH/" + std::to_string(level.number);
    auto good = [](int32_t vertices, int32_t indices) {
        return vertices >= 3 && vertices <= HeightMesh::MaxVertices && indices >= 3 &&
               indices <= HeightMesh::MaxIndices;
    };
    std::string name = folder + "/meshinfo.bin";
    if (NumberFile file{name}) {
        level.hasRelief = true;
        // The file lists the tiles column by column without naming them, so this order of loops is
        // part of its format.
        for (int column = 0; column < level.across; column++)
            for (int row = 0; row < level.down; row++) {
                int32_t vertices = file.Next();
                // A tile without a mesh has the single number -1 and no count of indices after it.
                if (vertices == -1) continue;
                int32_t indices = file.Next();
                if (!good(vertices, indices)) FailFileOperation(name.c_str(), "read");
                // Both variants start with the plain mesh. The second list, read afterwards,
                // replaces the counts of the narrowed variant where that has its own file.
                for (BigTextureTile::Variant& variant : level.At(column, row).variants) {
                    variant.reliefVertices = vertices;
                    variant.reliefIndices = indices;
                }
            }
    }
    name = folder + "/_r_meshinfo.bin";
    if (NumberFile file{name}) {
        level.hasRelief = true;
        // Records of five numbers follow each other until a negative column ends the list. The
        // width is checked but not kept.
        for (int32_t column = file.Next(); column >= 0; column = file.Next()) {
            int32_t row = file.Next(), width = file.Next(), vertices = file.Next(), indices = file.Next();
            if (column >= level.across || row < 0 || row >= level.down || width < 1 || !good(vertices, indices))
                FailFileOperation(name.c_str(), "read");
            level.At(column, row).variants[1].ownRelief = true;
            level.At(column, row).variants[1].reliefVertices = vertices;
            level.At(column, row).variants[1].reliefIndices = indices;
        }
    }
}

std::unique_ptr<BigTexture> BuildSet(const std::string& folder, bool showProgress) {
    auto set = std::make_unique<BigTexture>();
    set->folder = folder;

    CheckConfigFile(folder + "/config.txt");
    set->extension = ".png";
    // The last one found wins: .jxl goes before .webp, and .png is left when neither exists.
    for (const char* extension : {".webp", ".jxl"})
        if (FileExists((folder + "/default" + extension).c_str())) set->extension = extension;
    set->Image = GetLazyImage(folder + "/default" + set->extension);
    set->Image->usesMapContrast = true;
    LoadLights(*set);
    std::string normals = folder + "/NORMALS/default" + set->extension;
    if (UseNormalMaps && FileExists(normals.c_str())) set->NormalImage = GetLazyImage(normals);
    // Large pictures, so now rather than in a frame.
    for (LazyImage* image : {set->Image, set->NormalImage}) AcquireLazyImage(image);
    GetLightBitmap(*set);
    if (GetDisplay()) TileStore::MakeSpareBitmaps(48);

    int rows = 0;
    for (int number = 0; number < BigTexture::MaxLevels; number++) {
        BigTexture::Level level = BuildLevel(*set, number, rows, showProgress);
        // Levels have no gaps, so a level's index in the list equals its number.
        if (level.tiles.empty()) break;
        ReadReliefLists(*set, level);
        rows += level.down;
        set->Levels.push_back(std::move(level));
        if (showProgress) ShowProgress(rows);
    }
    return set;
}

std::unique_ptr<BigTexture>& CurrentSet() {
    static auto* set = new std::unique_ptr<BigTexture>;  // its bitmaps go with the display, not with statics
    return *set;
}

}  // namespace

std::string GetTileFileName(const std::string& folder, const std::string& extension, TileFile file, int level,
                            int column, int row, int reducedWidth) {
    char name[64];
    // Two digits suffice up to level 4 with its 64 columns; level 5 has 128 and takes three.
    // Column 1, row 0 of level 2 at a reduced width of 1024 becomes "/2/_r1024_0100".
    int digits = (4 << level) < 100 ? 2 : 3;
    if (reducedWidth < FirstWidth << level)
        snprintf(name, sizeof name, "/%d/_r%d_%.*d%.*d", level, reducedWidth, digits, column, digits, row);
    else
        snprintf(name, sizeof name, "/%d/%.*d%.*d", level, digits, column, digits, row);
    return folder + SubFolder(file) + name + (file == TileFile::Relief ? ".bin" : extension);
}

void LoadLights(BigTexture& set) {
    static uint32_t sets = 0;
    // Counts up even when there are no lights to load, so each call makes the set distinguishable
    // from what it was before.
    set.number = ++sets;
    std::string name = set.folder + "/LIGHTS/default" + set.extension;
    if (!UseLightMaps || !FileExists(name.c_str())) return;
    std::optional<Pixels> pixels = LoadPixels(name);
    if (!pixels) return;
    // The size goes into the name here, before the pixels are moved away below.
    set.LightImage =
        GetLazyImage("#abstract#" + std::to_string(pixels->width) + "#" + std::to_string(pixels->height) + "#" + name);
    set.LightImage->usesMapContrast = true;
    set.lights = std::make_shared<WholeMapLights>(std::move(*pixels));
}

BigTexture* OpenBigTexture(const char* folder, bool showProgress) {
    AbortBigTextureCycle();
    // The store is shared, so destroying the set need not destroy it; it is therefore dropped
    // explicitly. After the reset, pointers to the old set are dangling, so whoever kept one must
    // take the new result.
    if (CurrentSet() && CurrentSet()->Store) CurrentSet()->Store->Drop();
    CurrentSet().reset();
    if (folder && *folder) CurrentSet() = BuildSet(folder, showProgress);
    return CurrentSet().get();
}

BigTexture* GetOpenBigTexture() { return CurrentSet().get(); }

int PickTileLevel(const BigTexture& set, float width) {
    // With levels of 2048, 4096 and 8192, a width of 3000 gives index 1 and one of 20000 the last,
    // 2. An empty list falls through to 0 - 1.
    for (size_t i = 0; i < set.Levels.size(); i++)
        if (float(set.Levels[i].width) >= width) return int(i);
    return int(set.Levels.size()) - 1;
}

int GetReliefStartWidth(const BigTexture& set) {
    for (const BigTexture::Level& level : set.Levels)
        if (level.hasRelief) return level.width;
    // Far wider than the widest possible level, 2048 << 7 = 262144, so no level's width reaches
    // it.
    return 1 << 26;
}

bool LevelHasRelief(const BigTexture& set, float width) {
    int level = PickTileLevel(set, width);
    return level >= 0 && set.Levels[size_t(level)].hasRelief;
}

static void OpenGround(MapStruct& map) {
    map.Texture = OpenBigTexture(map.TextureMap.c_str(), true);
    // Opening a set goes through all its levels in one call, so the connections get their turn
    // right after it, whether or not there is a ground.
    KeepConnectionsAlive();
    if (!map.Texture) return;
    map.Texture->LightBlendAlpha = map.Lights.BlendAlpha;
    map.Texture->LightBlendPower = map.Lights.BlendPower;
    map.TextureImage = map.Texture->Image;
    int width = 0, height = 0;
    if (map.TextureImage) GetLazyImageSize(map.TextureImage, width, height);
    map.AbstractTextureImage = GetLazyImage("#abstract#" + std::to_string(width) + "#4#" + map.TextureMap);
}

void ListenForGround() {
    Happened.groundChosen.Tell(OpenGround);
    // Both light events may come for a map without a ground, hence the tests for null.
    Happened.lightsWentOut.Tell([](MapStruct& map, const LightDamageArea& area) {
        if (map.Texture) InvalidateBigTextureArea(*map.Texture, area);
    });
    Happened.lightsCameBack.Tell([](MapStruct& map) {
        if (map.Texture) ResetLightDamage(*map.Texture);
    });
}
