/*
 * Chooses, requests and draws the tiles of the ground, flat or on the globe, and tells the height
 * of their relief. UpdateFlatTerrain and UpdateGlobeTerrain pick a level for the map's width, ask
 * the tile store for what is visible and what may be wanted soon, and fill the render state's
 * draws with what there is so far, with coarser pictures in place of missing tiles.
 * DrawGroundTiles and DrawShadedSlopes go through those draws, so an update has to run before
 * them. The draws hold bare pointers to meshes and bitmaps and are made anew with each update.
 */
#include "render/terrain.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>
#include <vector>

#include <allegro5/allegro.h>

#include "graph/batch2d.h"
#include "graph/bitmap.h"
#include "graph/display.h"
#include "graph/gpu_buffer.h"
#include "graph/lazy_image.h"
#include "graph/opengl.h"
#include "graph/shader.h"
#include "render/light_damage.h"
#include "render/map_camera.h"
#include "render/map_drawing.h"
#include "render/map_frame.h"
#include "render/map_line.h"
#include "render/map_render.h"
#include "render/scene.h"
#include "render/still_ground.h"
#include "render/tile_store.h"
#include "render/visible_area.h"
#include "state/map/map_struct.h"

namespace {

constexpr int TileWidth = BigTextureTile::Width, TileHeight = BigTextureTile::Height;
constexpr int FirstGlobeWidth = 8192;  // coarser levels are the whole map's picture
// From this share of a level's own width on, the next finer one is fetched ahead: with 16384, once
// the map is wider than 12288 pixels.
constexpr float FinerLevelZoom = 0.75f;

// Plain division rounds towards zero, which would give pixel -1 the tile of pixel 0. Here, with b
// = 256, -1 and -256 give -1, and -257 gives -2; b must be positive.
int FloorDivide(int a, int b) { return a >= 0 ? a / b : (a + 1) / b - 1; }
int Wrap(int column, int across) { return ((column % across) + across) % across; }

HeightMesh& Quad() {
    static auto* quad = new HeightMesh(MakeTileGrid(1, 1));  // its buffers outlive displays
    return *quad;
}
// For a tile of the globe that is so many times as wide as usual: its corners meet those of the next row's tiles. The
// tilted view sees the globe's curve from the side too.
HeightMesh& Grid(int step, bool tilted) {
    // A std::map leaves its meshes where they are when others are added, and the draws keep
    // pointers to them.
    static auto* grids = new std::map<std::pair<int, bool>, HeightMesh>;
    auto [grid, fresh] = grids->try_emplace({step, tilted});
    if (fresh) grid->second = tilted ? MakeTileGrid(8 * step, 4) : MakeTileGrid(16 * step, 2);
    return grid->second;
}

void DropTiles() {
    BigTexture* set = GetOpenBigTexture();
    if (set && set->Store) set->Store->Drop();
}
[[maybe_unused]] const bool terrainRegistered = (RegisterGpuResources(
                                                     "terrain tiles", [] {}, DropTiles),
                                                 true);

TileStore& GetStore(BigTexture& set) {
    if (!set.Store) set.Store = std::make_shared<TileStore>(set);
    return *set.Store;
}

using Rectangle = std::array<float, 4>;  // left, top, width, height
using TileDraws = std::vector<GroundTiles::Draw>;
// A piece is left and top in the picture, the picture's pixels for each pixel of the tile, and the
// picture's width. This one is a tile's own picture, taken whole.
constexpr std::array<float, 4> OwnPicture{0, 0, 1, TileWidth};

void DrawTile(const GroundTiles::Draw& tile) {
    if (tile.normal) SetShaderTexture("normal_tex", tile.normal, NormalTextureUnit);
    SetShaderUniform("vertex_shift", tile.place.data(), 4);
    SetShaderUniform("texture_shift", tile.piece.data(), 4);
    DrawHeightMesh(*tile.mesh, tile.colour);
}

ALLEGRO_BITMAP* GetNormalBitmap(const BigTexture& set) {
    return set.NormalImage ? GetLazyImageBitmap(set.NormalImage) : nullptr;
}

// The flat map on the screen, and what of a level it shows.
class FlatView {
  public:
    explicit FlatView(const MapStruct& map)
        : map(map),
          x(map.MapShiftX),
          y(map.MapShiftY + map.FlatMapOffsetY),
          width(map.FlatMapWidth),
          height(map.FlatMapHeight) {}

    struct Band {
        int left, right, top, bottom;  // columns may lie beyond the level: the map repeats
        int centreColumn, centreRow;
    };

    // The tiles within so many screens of the centre, when the level is drawn with the whole map this wide.
    Band GetBand(const BigTexture::Level& level, float bandWidth, float margin) const {
        int halfWidth = DisplaySize.width / 2, halfHeight = DisplaySize.height / 2;
        float levelHeight = float(level.width) / 2;
        // The screen's middle in pixels of the level: with the map 4096 wide and its left edge at
        // -1000, a screen 1920 wide has (960 + 1000) * 8192 / 4096 = 3920 on a level of 8192.
        int cx = int(std::lround((float(halfWidth) - x) * float(level.width) / width));
        int cy = int(std::lround((float(halfHeight) - y) * levelHeight / height));
        // The reach depends on the width the level would be drawn with, not on the view's. A level
        // asked for at its own width has one pixel for each of the screen's.
        int rx = int(float(halfWidth) * margin * float(level.width) / bandWidth);
        int ry = int(float(halfHeight) * margin * levelHeight / (bandWidth * height / width));
        return {FloorDivide(cx - rx, TileWidth),
                FloorDivide(cx + rx, TileWidth),
                std::max(0, FloorDivide(cy - ry, TileHeight)),
                std::min(level.down - 1, FloorDivide(cy + ry, TileHeight)),
                FloorDivide(cx, TileWidth),
                cy / TileHeight};
    }

    // The tilted view shows more towards the horizon, and more there to both sides.
    void ExtendToHorizon(const BigTexture::Level& level, Band& band) const {
        if (!map.TerrainView || !level.hasRelief) return;
        float sx, sy;
        while (band.top > 0) {
            ProjectPointToScreen(map, 0, GetTop(level, band.top), 0, sx, sy);
            if (sy <= 0) break;
            band.top--;
        }
        band.bottom = std::min(band.bottom + 1, level.down - 1);
        float farthest = GetTop(level, band.top);
        // Tested at the farthest row, where tiles look smallest: what fills the screen's width
        // there fills it nearer by too. Each side grows by half a level at most, which also ends
        // the loop when the edge is not reached.
        for (int limit = band.left - level.across / 2; band.left > limit; band.left--) {
            ProjectPointToScreen(map, GetLeft(level, band.left), farthest, 0, sx, sy);
            if (sx <= 0) break;
        }
        for (int limit = band.right + level.across / 2; band.right < limit; band.right++) {
            ProjectPointToScreen(map, GetLeft(level, band.right + 1), farthest, 0, sx, sy);
            if (sx >= float(DisplaySize.width)) break;
        }
    }

    float GetLeft(const BigTexture::Level& level, int column) const {
        return x + float(column) * width / float(level.across);
    }
    float GetTop(const BigTexture::Level& level, int row) const { return y + float(row) * height / float(level.down); }
    Rectangle GetPlace(const BigTexture::Level& level, int column, int row) const {
        return {GetLeft(level, column), GetTop(level, row), width / float(level.across), height / float(level.down)};
    }
    float GetWidth() const { return width; }

  private:
    const MapStruct& map;
    float x, y, width, height;
};

// The last number of a request is the tile's distance from the centre, in columns plus rows; later
// is added for levels that are not shown yet. A column beyond the level is wrapped, so a wide band
// may ask for the same tile twice.
void NeedFlatLevel(TileStore& store, const BigTexture::Level& level, const FlatView::Band& band, int later) {
    for (int row = band.top; row <= band.bottom; row++)
        for (int column = band.left; column <= band.right; column++)
            store.Need(level.number, Wrap(column, level.across), row, false,
                       std::abs(column - band.centreColumn) + std::abs(row - band.centreRow) + later);
}

// From the whole map's picture, with its lights.
void AddStandIn(TileDraws& draws, BigTexture& set, HeightMesh& mesh, const Rectangle& place,
                const BigTexture::Level& level, int column, int row) {
    // A level 16 tiles across cuts a picture 2048 wide into pieces of 128 pixels, so column 3
    // starts at 384.
    auto pieceOf = [&](ALLEGRO_BITMAP* bitmap) {
        float width = float(al_get_bitmap_width(bitmap)), height = float(al_get_bitmap_height(bitmap));
        return std::array{width * float(column) / float(level.across), height * float(row) / float(level.down),
                          width / float(level.across) / TileWidth, width};
    };
    ALLEGRO_BITMAP* whole = GetLazyImageBitmap(set.Image);
    if (!whole) return;
    draws.push_back({&mesh, place, pieceOf(whole), whole, GetNormalBitmap(set)});
    if (ALLEGRO_BITMAP* lights = GetLightBitmap(set))
        draws.push_back({&mesh, place, pieceOf(lights), lights, nullptr, true});
}

void AddFlatTile(TileDraws& draws, const MapStruct& map, const BigTexture::Level& level, const Rectangle& place,
                 int column, int row) {
    BigTexture& set = *map.Texture;
    const BigTextureTile::Variant& tile = level.At(column, row).variants[0];
    HeightMesh& mesh = map.TerrainView && tile.relief ? *tile.relief : Quad();
    auto add = [&](const std::array<float, 4>& piece, const TilePictures& pictures) {
        draws.push_back({&mesh, place, piece, pictures.colour, pictures.normal, false, 0, pictures.number});
    };
    // The best there is: the tile's own picture, else its quarter of the coarser tile, else a
    // piece of the whole map. The mesh stays that of this tile in each case.
    if (tile.pictures) return add(OwnPicture, *tile.pictures);
    if (level.number > 0) {
        // Column 5 and row 2 lie in the coarser tile (2, 1), in its right and upper half, so the
        // piece starts at (TileWidth / 2, 0) and takes half a pixel for each pixel.
        const BigTexture::Level& coarser = set.Levels[size_t(level.number) - 1];
        if (const TilePictures* quarter = coarser.At(column / 2, row / 2).variants[0].pictures.get())
            return add({float(column % 2 * TileWidth / 2), float(row % 2 * TileHeight / 2), 0.5f, TileWidth}, *quarter);
    }
    AddStandIn(draws, set, mesh, place, level, column, row);
}

// The map's first and last two rows of pixels, for the bands.
void PaintExtender(MapStruct& map) {
    MapRenderState& state = GetRenderState(map);
    ALLEGRO_BITMAP* whole = GetLazyImageBitmap(map.TextureImage);
    LazyImage* extender = map.AbstractTextureImage;
    if (state.extenderPainted || !whole || !extender) return;
    state.extenderPainted = true;
    Pixels rows(al_get_bitmap_width(whole), 4);
    rows.multiplied = true;
    int height = al_get_bitmap_height(whole);
    for (int half : {0, 1}) {
        ALLEGRO_LOCKED_REGION* region = al_lock_bitmap_region(whole, 0, half ? height - 2 : 0, rows.width, 2,
                                                              ALLEGRO_PIXEL_FORMAT_ABGR_8888_LE, ALLEGRO_LOCK_READONLY);
        if (!region) return;
        // Row by row, since the pitch need not be the width times 4 and may be negative.
        for (int row : {0, 1})
            std::copy_n(static_cast<const uint8_t*>(region->data) + row * region->pitch, size_t(rows.width) * 4,
                        rows.At(0, half * 2 + row));
        al_unlock_bitmap(whole);
    }
    PaintLazyImage(extender, std::move(rows));
}

// They reach to the edges of the view, which lie farther out when it is tilted.
void DrawExtenderBands(MapStruct& map) {
    const float width = float(DisplaySize.width), height = float(DisplaySize.height);
    const float first = map.TerrainView ? ScreenToTerrainPlane(map, width / 2, 0).y : 0,
                last = map.TerrainView ? ScreenToTerrainPlane(map, width / 2, height).y : height;
    const float top = map.FlatMapOffsetY + map.MapShiftY, bottom = top + map.FlatMapHeight;
    if (!map.AbstractTextureImage || (top <= first && bottom >= last)) return;
    PaintExtender(map);
    static Shader* shader = CreateShader("map_extender", "std_vertex");
    UseShader(map, shader);
    SetShaderUniform("MapDiscolorBlend", GetDiscolorFactor(map));
    const float size[2] = {width, height};
    SetShaderUniform("ScreenSize", size, 2);
    // As on the flat map beside it.
    SetShaderUniform("tint",
                     Color{map.SpecularColor.r * 0.7f, map.SpecularColor.g * 0.7f, map.SpecularColor.b * 0.7f, 1});
    // The transform takes 0 to the view's first line and the screen's height to its last, and the
    // bands' edges are given in the units before it. With first -200, last 1000 and a height of
    // 1000, stretch is 1.2 and a map top at 100 becomes 301 / 1.2, about 251.
    const float stretch = (last - first) / height;
    Mat4 place;
    al_scale_transform(&place, 1, stretch);
    al_translate_transform(&place, 0, first);
    al_use_transform(&place);
    VisitMapCopies(map, map.MapShiftX, map.MapShiftX + map.FlatMapWidth, [&](float shift) {
        const float x = map.MapShiftX + shift;
        // One pixel over the map's edge, so that no gap shows.
        BatchExtenderBandUp(map.AbstractTextureImage, PaletteWhite, x, (top + 1 - first) / stretch, map.FlatMapWidth);
        BatchExtenderBandDown(map.AbstractTextureImage, PaletteWhite, x, (bottom - 1 - first) / stretch,
                              map.FlatMapWidth);
    });
    // The batch has to go out while this shader and transform are still in use.
    FlushSpriteBatch();
    UseShader(map, nullptr);
    UseViewProjection(map);
}

// Without narrowed tiles a row has the plain ones.
int GetRowStep(const BigTexture::Level& level, int row) {
    return level.At(0, row).hasReduced ? level.rowSteps[size_t(row)] : 1;
}

// Relief meets that of the next row at the same points, unless tiles are wider there: then it reaches a little under
// it.
float GetReliefOverlap(const BigTexture::Level& level, int row) {
    return row + 1 < level.down && GetRowStep(level, row) != GetRowStep(level, row + 1) ? 0.01f : 0;
}

// Calls visit(column, row, distance from the centre in tiles) for the tiles that the screen shows when the level is
// drawn with the whole map this wide. A wider one than the view's leaves out the outer tiles.
template <class Visit>
void VisitGlobeLevel(const MapStruct& map, const BigTexture::Level& level, float zoomWidth, Visit&& visit) {
    const VisibleArea view(map);
    const bool narrower = zoomWidth > map.FlatMapWidth;
    const float ratio = zoomWidth / float(level.width);
    const int centreRow = std::min(int(map.ViewCentre.mapY * float(level.down)), level.down - 1);
    // The tilt and the globe's curve bring more rows into view than the screen is high.
    const float rows = float(DisplaySize.height) * 1.4f / (ratio * TileHeight) * 0.5f;
    // Counted to each side of the centre: a screen 1000 high at a ratio of 0.5 takes in 1400 of
    // the level's pixels either way. For the view itself a wider bound does no harm, as Shows
    // sorts out the rest.
    const int half = narrower ? int(rows) : int(2 * rows) + 2;
    for (int row = std::max(0, centreRow - half); row <= std::min(level.down - 1, centreRow + half); row++) {
        const int around = level.across / GetRowStep(level, row), centre = int(map.ViewCentre.mapX * float(around));
        // Tiles shrink towards the poles with this sine, so more columns fit the screen: at 30
        // degrees from a pole it is 0.5 and the reach doubles. Measured at the middle of the row,
        // it stays above zero even in the first and last ones.
        const float parallel = std::sin((float(row) + 0.5f) / float(level.down) * Pi);
        const float reach = float(DisplaySize.width) * 1.25f * 0.5f / (zoomWidth / float(around)) / parallel;
        const float north = float(row) / float(level.down), south = float(row + 1) / float(level.down);
        // Goes once around from the side opposite the centre, so each column comes up once, and
        // distances from the centre take the shorter way.
        for (int column = centre - around / 2; column < centre - around / 2 + around; column++) {
            if (narrower && float(std::abs(column - centre)) > reach) continue;
            if (view.Shows(float(column) / float(around), float(column + 1) / float(around), north, south))
                visit(Wrap(column, around), row, std::abs(centre - column) + std::abs(centreRow - row));
        }
    }
}

void AddGlobeLevel(TileDraws& draws, const MapStruct& map, const BigTexture::Level& level) {
    VisitGlobeLevel(map, level, map.FlatMapWidth, [&](int column, int row, int) {
        const BigTextureTile& tile = level.At(column, row);
        const BigTextureTile::Variant& variant = tile.Get(true);
        HeightMesh* relief = map.TerrainView ? variant.relief.get() : nullptr;
        // A missing picture leaves a hole, through which the coarser level shows where it was
        // added first.
        if (!variant.pictures) return;
        constexpr float rounding = 1e-5f;  // edges are rounded differently: against pinholes
        const float overlap = relief ? GetReliefOverlap(level, row) : 0;
        // In radians, from the north pole at -pi / 2 down: a north edge of 0.25 is -pi / 4. Relief
        // that has to reach under the next row is stretched by the overlap.
        const Rectangle place{variant.west * 2 * Pi, (tile.north - 0.5f) * Pi,
                              (variant.east - variant.west) * 2 * Pi + rounding,
                              (tile.south - tile.north) * Pi * (1 + overlap) + rounding};
        draws.push_back({relief ? relief : &Grid(GetRowStep(level, row), map.TerrainView), place, OwnPicture,
                         variant.pictures->colour, variant.pictures->normal, false, overlap, variant.pictures->number});
    });
}

// The driver makes code of a shader when it is first drawn with: better now than when the player comes close.
void PrepareCloseShaders(MapStruct& map) {
    MapRenderState& state = GetRenderState(map);
    if (std::exchange(state.closeShadersPrepared, true)) return;
    const bool relief = GetReliefStartWidth(*map.Texture) < 2 * map.MaxScale * float(DisplaySize.width);
    if (relief) ResetDepthBuffer();
    for (const char* water : {"", "+WATER"}) {
        UseShader(map, GetGroundShader(map, relief, std::string("+CLOSE") + water + (relief ? "+SHADOWS" : "")));
        DrawTile({&Quad(), {}, OwnPicture, GetLazyImageBitmap(map.Texture->Image), GetNormalBitmap(*map.Texture)});
    }
    ResetDepthState(map);
}

}  // namespace

void UpdateFlatTerrain(MapStruct& map) {
    BigTexture& set = *map.Texture;
    GroundTiles& ground = GetRenderState(map).ground = {};
    GetLightBitmap(set);
    int number = PickTileLevel(set, map.FlatMapWidth);
    if (number < 0) return;
    FlatView view(map);
    const BigTexture::Level& level = set.Levels[size_t(number)];
    TileStore& store = GetStore(set);

    constexpr float Margin = 1.25f;
    store.BeginFrame();
    // Asked for a quarter farther out than shown, so tiles are on their way before they come into
    // view.
    FlatView::Band wanted = view.GetBand(level, view.GetWidth(), Margin);
    view.ExtendToHorizon(level, wanted);
    NeedFlatLevel(store, level, wanted, 0);
    if (number > 0) {
        const BigTexture::Level& coarser = set.Levels[size_t(number) - 1];
        // At the coarser level's own width the screen covers more of the map, as after zooming
        // out.
        NeedFlatLevel(store, coarser, view.GetBand(coarser, float(coarser.width), Margin), LaterTiles);
    }
    if (map.FlatMapWidth / float(level.width) > FinerLevelZoom && size_t(number) + 1 < set.Levels.size()) {
        const BigTexture::Level& finer = set.Levels[size_t(number) + 1];
        NeedFlatLevel(store, finer, view.GetBand(finer, float(level.width), Margin), LaterTiles);
    }
    store.EndFrame();

    FlatView::Band shown = view.GetBand(level, view.GetWidth(), 1);
    view.ExtendToHorizon(level, shown);
    const VisibleArea area(map);
    const float across = float(level.across), down = float(level.down);
    // Columns stay unwrapped for the place on the screen and are wrapped for the tile, so at the
    // map's seam the same tile can appear on both sides.
    for (int row = shown.top; row <= shown.bottom; row++)
        for (int column = shown.left; column <= shown.right; column++)
            if (area.Shows(float(column) / across, float(column + 1) / across, float(row) / down,
                           float(row + 1) / down))
                AddFlatTile(ground.draws, map, level, view.GetPlace(level, column, row), Wrap(column, level.across),
                            row);
}

void UpdateGlobeTerrain(MapStruct& map) {
    BigTexture& set = *map.Texture;
    GroundTiles& ground = GetRenderState(map).ground = {};
    const int number = PickTileLevel(set, map.FlatMapWidth);
    if (number < 0) return;
    TileStore& store = GetStore(set);
    store.BeginFrame();
    const BigTexture::Level& level = set.Levels[size_t(number)];
    // BeginFrame and EndFrame have to pair up even when the whole map's picture is enough and
    // nothing is asked for.
    if (level.width < FirstGlobeWidth) return store.EndFrame();

    auto need = [&](const BigTexture::Level& wanted, float zoomWidth, int later) {
        bool complete = true;
        // Goes on after the first missing tile, so that the others are asked for too.
        VisitGlobeLevel(map, wanted, zoomWidth, [&](int column, int row, int distance) {
            if (!store.Need(wanted.number, column, row, true, distance + later)) complete = false;
        });
        return complete;
    };
    ground.complete = need(level, map.FlatMapWidth, 0);
    const BigTexture::Level* coarser = level.width > FirstGlobeWidth ? &set.Levels[size_t(number) - 1] : nullptr;
    if (coarser) need(*coarser, map.FlatMapWidth, LaterTiles);
    // The finer level is asked for as if drawn at its full width, 32768 for a level of 16384, so
    // VisitGlobeLevel narrows it to the tiles near the centre.
    if (coarser && map.FlatMapWidth / float(level.width) > FinerLevelZoom && size_t(number) + 1 < set.Levels.size())
        need(set.Levels[size_t(number) + 1], float(2 * level.width), LaterTiles);
    store.EndFrame();

    // The coarser tiles go first, and firstOfLevel marks where the level's own begin;
    // DrawGroundTiles clears the depth there so that those cover them.
    if (!ground.complete && coarser) AddGlobeLevel(ground.draws, map, *coarser);
    ground.firstOfLevel = ground.draws.size();
    AddGlobeLevel(ground.draws, map, level);
}

void DrawGroundTiles(MapStruct& map) {
    const GroundTiles& ground = GetRenderState(map).ground;
    float overlap = 0;
    for (size_t i = 0; i < ground.draws.size(); i++) {
        const GroundTiles::Draw& tile = ground.draws[i];
        // What stands in for missing tiles hides none of the others.
        if (map.TerrainView && i == ground.firstOfLevel && i > 0) ResetDepthBuffer();
        if (tile.lights) {
            SetShaderUniform("use_specular", false);
            // Lights have the same mesh as the picture under them and so the same depth, which a
            // strict less would reject.
            al_set_render_state(ALLEGRO_DEPTH_FUNCTION, ALLEGRO_RENDER_LESS_EQUAL);
        }
        // The uniform is taken to be 0 at the start, set when a tile differs from the one before
        // and put back to 0 at the end.
        if (tile.overlap != overlap) SetShaderUniform("RowOverlap", overlap = tile.overlap);
        DrawTile(tile);
        if (tile.lights) SetShaderUniform("use_specular", HasGloss(map));
    }
    if (overlap != 0) SetShaderUniform("RowOverlap", 0.0f);
}

void DrawFlatGround(MapStruct& map) {
    PrepareCloseShaders(map);
    DrawStillGround(map, [&] {
        // All of this may be skipped while the kept picture still holds, so no later step may
        // count on it having run.
        UseViewProjection(map);
        SetMapShaderUniforms(map);
        DrawGroundTiles(map);
        UseShader(map, nullptr);
        ResetDepthState(map);
        UseViewProjection(map);
        DrawExtenderBands(map);
    });
}

// Slopes that face the light lie before them and change nothing.
void DrawShadedSlopes(MapStruct& map) {
    glEnable(GL_CULL_FACE);
    glCullFace(GL_FRONT);
    for (const GroundTiles::Draw& tile : GetRenderState(map).ground.draws) {
        // Lights repeat the mesh of the picture under them and would cast the same shadow twice.
        if (tile.lights || tile.mesh->steepIndices.empty()) continue;
        SetShaderUniform("vertex_shift", tile.place.data(), 4);
        DrawSteepTriangles(*tile.mesh);
    }
    glDisable(GL_CULL_FACE);
}

float GetReliefHeight(const MapStruct& map, float mapX, float mapY) {
    const int number = map.Texture ? PickTileLevel(*map.Texture, map.FlatMapWidth) : -1;
    // Written so that NaN fails too; 1 itself is outside, as it would give a column or row past
    // the last.
    if (number < 0 || !(mapX >= 0 && mapX < 1 && mapY >= 0 && mapY < 1)) return 0;
    const BigTexture::Level& level = map.Texture->Levels[size_t(number)];
    const float down = mapY * float(level.down);
    const int around = level.across / (map.GlobeView ? GetRowStep(level, int(down)) : 1);
    const float across = mapX * float(around);
    const HeightMesh* relief = level.At(int(across), int(down)).Get(map.GlobeView).relief.get();
    if (!relief) return 0;
    // Divided by the stretch that AddGlobeLevel gave the tile, to get back to the mesh's own rows.
    const float height = relief->HeightAt(
        (across - std::floor(across)) * TileWidth,
        (down - std::floor(down)) * TileHeight / (map.GlobeView ? 1 + GetReliefOverlap(level, int(down)) : 1));
    // From pixels of a tile to those of the screen: a globe of radius 1000 is 6283 around, so with
    // 8192 tile pixels around, a height of 10 becomes about 7.7.
    return height * (map.GlobeView ? 2 * Pi * map.GlobeRadius : map.FlatMapWidth) / float(around * TileWidth);
}
