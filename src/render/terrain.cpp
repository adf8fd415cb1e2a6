#include "render/terrain.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <vector>

#include <allegro5/allegro.h>

#include "graph/batch2d.h"
#include "graph/bitmap.h"
#include "graph/display.h"
#include "graph/gpu_buffer.h"
#include "graph/lazy_image.h"
#include "graph/shader.h"
#include "render/map_frame.h"
#include "render/map_render.h"
#include "render/tile_store.h"
#include "world/map_struct.h"
#include "world/visible_area.h"

namespace {

constexpr int TileWidth = BigTextureTile::Width, TileHeight = BigTextureTile::Height;
constexpr int FirstGlobeWidth = 8192;  // coarser levels are the whole map's picture
constexpr float FinerLevelZoom = 0.75f;

int FloorDivide(int a, int b) { return a >= 0 ? a / b : (a + 1) / b - 1; }
int Wrap(int column, int across) { return ((column % across) + across) % across; }

HeightMesh& Quad() {
    static auto* quad = new HeightMesh(MakeTileGrid(1, 1));  // its buffers outlive displays
    return *quad;
}
// For a tile of the globe that is so many times as wide as usual: its corners meet those of the next row's tiles.
HeightMesh& Grid(int step) {
    static auto* grids = new std::map<int, HeightMesh>;
    auto grid = grids->find(step);
    if (grid == grids->end()) grid = grids->emplace(step, MakeTileGrid(16 * step, 2)).first;
    return grid->second;
}

void DropTiles() {
    BigTexture* set = GetOpenBigTexture();
    if (set && set->Store) set->Store->Drop();
}
[[maybe_unused]] const bool registered = (RegisterGpuResources(
                                              "terrain tiles", [] {}, DropTiles),
                                          true);

TileStore& GetStore(BigTexture& set) {
    if (!set.Store) set.Store = std::make_shared<TileStore>(set);
    return *set.Store;
}

struct Rectangle {
    float x, y, width, height;
};

// Where in a texture the tile's picture lies, in its pixels.
struct Piece {
    float x = 0, y = 0, scale = 1, textureWidth = TileWidth;
};

void DrawTile(HeightMesh& mesh, const Rectangle& place, const Piece& piece, ALLEGRO_BITMAP* colour,
              ALLEGRO_BITMAP* normal) {
    if (normal) SetShaderTexture("normal_tex", normal, NormalTextureUnit);
    SetShaderUniform("vertex_shift", &place.x, 4);
    SetShaderUniform("texture_shift", &piece.x, 4);
    DrawHeightMesh(mesh, colour);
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
        int cx = int(std::lround((float(halfWidth) - x) * float(level.width) / width));
        int cy = int(std::lround((float(halfHeight) - y) * levelHeight / height));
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
            map.ProjectPointToScreen(0, GetTop(level, band.top), 0, sx, sy);
            if (sy <= 0) break;
            band.top--;
        }
        band.bottom = std::min(band.bottom + 1, level.down - 1);
        float farthest = GetTop(level, band.top);
        for (int limit = band.left - level.across / 2; band.left > limit; band.left--) {
            map.ProjectPointToScreen(GetLeft(level, band.left), farthest, 0, sx, sy);
            if (sx <= 0) break;
        }
        for (int limit = band.right + level.across / 2; band.right < limit; band.right++) {
            map.ProjectPointToScreen(GetLeft(level, band.right + 1), farthest, 0, sx, sy);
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

void NeedFlatLevel(TileStore& store, const BigTexture::Level& level, const FlatView::Band& band, int later) {
    for (int row = band.top; row <= band.bottom; row++)
        for (int column = band.left; column <= band.right; column++)
            store.Need(level.number, Wrap(column, level.across), row, false,
                       std::abs(column - band.centreColumn) + std::abs(row - band.centreRow) + later);
}

// From the whole map's picture, with its lights.
void DrawStandIn(BigTexture& set, HeightMesh& mesh, const Rectangle& place, const BigTexture::Level& level, int column,
                 int row) {
    auto pieceOf = [&](ALLEGRO_BITMAP* bitmap) {
        float width = float(al_get_bitmap_width(bitmap)), height = float(al_get_bitmap_height(bitmap));
        return Piece{width * float(column) / float(level.across), height * float(row) / float(level.down),
                     width / float(level.across) / TileWidth, width};
    };
    ALLEGRO_BITMAP* whole = GetLazyImageBitmap(set.Image);
    if (!whole) return;
    DrawTile(mesh, place, pieceOf(whole), whole, GetNormalBitmap(set));
    if (ALLEGRO_BITMAP* lights = GetLightBitmap(set)) {
        SetShaderUniform("use_specular", false);
        DrawTile(mesh, place, pieceOf(lights), lights, nullptr);
        SetShaderUniform("use_specular", true);
    }
}

void DrawFlatTile(const MapStruct& map, const BigTexture::Level& level, const Rectangle& place, int column, int row) {
    BigTexture& set = *map.Texture;
    const TilePictures* tile = level.At(column, row).variants[0].pictures.get();
    HeightMesh& mesh = map.TerrainView && tile && tile->relief ? *tile->relief : Quad();
    if (tile) return DrawTile(mesh, place, {}, tile->colour, tile->normal);
    if (level.number > 0) {
        const BigTexture::Level& coarser = set.Levels[size_t(level.number) - 1];
        if (const TilePictures* quarter = coarser.At(column / 2, row / 2).variants[0].pictures.get()) {
            Piece piece{float(column % 2 * TileWidth / 2), float(row % 2 * TileHeight / 2), 0.5f};
            return DrawTile(mesh, place, piece, quarter->colour, quarter->normal);
        }
    }
    DrawStandIn(set, mesh, place, level, column, row);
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
        for (int row : {0, 1})
            std::copy_n(static_cast<const uint8_t*>(region->data) + row * region->pitch, size_t(rows.width) * 4,
                        rows.At(0, half * 2 + row));
        al_unlock_bitmap(whole);
    }
    PaintLazyImage(extender, std::move(rows));
}

void DrawExtenderBands(MapStruct& map) {
    float top = map.FlatMapOffsetY + map.MapShiftY, bottom = top + map.FlatMapHeight;
    if (!map.AbstractTextureImage || (top <= 0 && bottom >= float(DisplaySize.height))) return;
    PaintExtender(map);
    static Shader* shader = CreateShader("map_extender", "std_vertex");
    map.UseShader(shader);
    SetShaderUniform("MapDiscolorBlend", map.GetDiscolorFactor());
    const float size[2] = {float(DisplaySize.width), float(DisplaySize.height)};
    SetShaderUniform("ScreenSize", size, 2);
    // As on the flat map beside it.
    SetShaderUniform("tint",
                     Color{map.SpecularColor.r * 0.7f, map.SpecularColor.g * 0.7f, map.SpecularColor.b * 0.7f, 1});
    for (float x : {map.MapShiftX, map.MapShiftX - map.FlatMapWidth, map.MapShiftX + map.FlatMapWidth}) {
        if (x >= float(DisplaySize.width) || x + map.FlatMapWidth <= 0) continue;
        BatchExtenderBandUp(map.AbstractTextureImage, PaletteWhite, x, top + 1, map.FlatMapWidth);
        BatchExtenderBandDown(map.AbstractTextureImage, PaletteWhite, x, bottom - 1, map.FlatMapWidth);
    }
    FlushSpriteBatch();
    map.UseShader(nullptr);
}

// A ring of tiles around the point below the screen's centre. Near the poles, where rows are short, it holds more of
// a row.
template <class Visit>
void VisitGlobeLevel(const MapStruct& map, const BigTexture::Level& level, float zoomWidth, const GlobeTiles& tiles,
                     Visit&& visit) {
    float ratio = zoomWidth / float(level.width);
    int centreColumn = int(float(level.width) * tiles.centreX / TileWidth);
    auto rowOf = [&](float y) { return std::clamp(int(float(level.width / 2) * y / TileHeight), 0, level.down - 1); };
    int centreRow = rowOf(tiles.centreY);
    int half = std::min(level.down, int(float(DisplaySize.height) * 1.4f / (ratio * TileHeight) * 0.5f) + 1);
    int first = std::min(centreRow - half, rowOf(tiles.northY)), last = std::max(centreRow + half, rowOf(tiles.southY));
    for (int row = std::max(0, first); row <= std::min(level.down - 1, last); row++) {
        int step = level.rowSteps[size_t(row)], around = level.across / step;
        int shortEdge = row >= level.down / 2 ? row + 1 : row;
        float length = std::cos((0.5f - float(shortEdge) / float(level.down)) * Pi);
        int reach = around / 2 + 1;
        if (length > 0.001f && !tiles.seesPole)
            reach = std::min(
                reach, int(float(DisplaySize.width) * 1.25f / (ratio * TileWidth * float(step)) * 0.5f / length) + 1 +
                           int(map.TerrainView));
        int centre = centreColumn / step;
        int from = centre - reach, to = std::min(centre + reach, from + around - 1);
        for (int column = from; column <= to; column++)
            visit(Wrap(column, around), row, std::abs(centre - column) + std::abs(centreRow - row));
    }
}

}  // namespace

ALLEGRO_BITMAP* GetLightBitmap(BigTexture& set) {
    if (!set.LightImage || !set.lightPixels) return nullptr;
    ALLEGRO_BITMAP* bitmap = GetLazyImageBitmap(set.LightImage);
    if (set.lightsChanged && bitmap) set.lightsChanged = !WriteBitmapPixels(bitmap, *set.lightPixels);
    return bitmap;
}

void UpdateFlatTerrain(MapStruct& map) {
    BigTexture& set = *map.Texture;
    int number = PickTileLevel(set, map.FlatMapWidth);
    if (number < 0) return;
    FlatView view(map);
    const BigTexture::Level& level = set.Levels[size_t(number)];
    TileStore& store = GetStore(set);

    constexpr float Margin = 1.25f;
    store.BeginFrame();
    FlatView::Band wanted = view.GetBand(level, view.GetWidth(), Margin);
    view.ExtendToHorizon(level, wanted);
    NeedFlatLevel(store, level, wanted, 0);
    if (number > 0) {
        const BigTexture::Level& coarser = set.Levels[size_t(number) - 1];
        NeedFlatLevel(store, coarser, view.GetBand(coarser, float(coarser.width), Margin), LaterTiles);
    }
    if (map.FlatMapWidth / float(level.width) > FinerLevelZoom && size_t(number) + 1 < set.Levels.size()) {
        const BigTexture::Level& finer = set.Levels[size_t(number) + 1];
        NeedFlatLevel(store, finer, view.GetBand(finer, float(level.width), Margin), LaterTiles);
    }
    store.EndFrame();

    FlatView::Band shown = view.GetBand(level, view.GetWidth(), 1);
    view.ExtendToHorizon(level, shown);
    for (int row = shown.top; row <= shown.bottom; row++)
        for (int column = shown.left; column <= shown.right; column++)
            DrawFlatTile(map, level, view.GetPlace(level, column, row), Wrap(column, level.across), row);
}

// The driver makes code of a shader when it is first drawn with: better now than when the player comes close.
void PrepareWaves(MapStruct& map) {
    MapRenderState& state = GetRenderState(map);
    if (state.wavesPrepared || map.MapShader) return;
    state.wavesPrepared = true;
    map.UseShader(CreateShader(map.Texture->NormalImage ? "map_normal+WATER" : "map+WATER", "ext_vertex"));
    DrawTile(Quad(), {0, 0, 0, 0}, {}, GetLazyImageBitmap(map.Texture->Image), GetNormalBitmap(*map.Texture));
}

void DrawFlatGround(MapStruct& map) {
    PrepareWaves(map);
    map.SetMapShaderUniforms();
    UpdateFlatTerrain(map);
    map.UseShader(nullptr);
    map.ResetDepthState();
    RestoreScreenProjection();
    DrawExtenderBands(map);
}

GlobeTiles NeedGlobeTiles(MapStruct& map) {
    GlobeTiles tiles;
    float width = float(DisplaySize.width), height = float(DisplaySize.height);
    map.ScreenToMap(width / 2, height / 2, true, tiles.centreX, tiles.centreY);
    // Around a pole the rows are circles, and the screen's corners lie the most rows away.
    tiles.northY = tiles.southY = tiles.centreY;
    for (Vec2 rim : {Vec2{0, 0}, {width / 2, 0}, {width, 0}, {0, height}, {width, height}}) {
        float x, y;
        if (!map.ScreenToMap(rim.x, rim.y, true, x, y) || !(y >= 0 && y <= 1)) continue;
        tiles.northY = std::min(tiles.northY, y);
        tiles.southY = std::max(tiles.southY, y);
        float toPole = std::min(tiles.centreY, 1 - tiles.centreY) * Pi;
        tiles.seesPole |= toPole < AngularDistanceBetweenMapCoords(x, y, tiles.centreX, tiles.centreY) / 2;
    }

    BigTexture& set = *map.Texture;
    int number = PickTileLevel(set, map.FlatMapWidth);
    if (number < 0) return tiles;
    TileStore& store = GetStore(set);
    store.BeginFrame();
    const BigTexture::Level& level = set.Levels[size_t(number)];
    if (level.width >= FirstGlobeWidth) {
        auto need = [&](const BigTexture::Level& wanted, float zoomWidth, int later) {
            bool complete = true;
            VisitGlobeLevel(map, wanted, zoomWidth, tiles, [&](int column, int row, int distance) {
                if (!store.Need(wanted.number, column, row, true, distance + later)) complete = false;
            });
            return complete;
        };
        tiles.complete = need(level, map.FlatMapWidth, 0);
        if (number > 0 && set.Levels[size_t(number) - 1].width >= FirstGlobeWidth) {
            tiles.coarser = &set.Levels[size_t(number) - 1];
            need(*tiles.coarser, float(tiles.coarser->width), LaterTiles);
            if (map.FlatMapWidth / float(level.width) > FinerLevelZoom && size_t(number) + 1 < set.Levels.size()) {
                const BigTexture::Level& finer = set.Levels[size_t(number) + 1];
                need(finer, float(finer.width), LaterTiles);
            }
        }
        tiles.level = &level;
    }
    store.EndFrame();
    return tiles;
}

void DrawGlobeTiles(MapStruct& map, const GlobeTiles& tiles) {
    const VisibleArea view(map);
    auto draw = [&](const BigTexture::Level& level) {
        VisitGlobeLevel(map, level, map.FlatMapWidth, tiles, [&](int column, int row, int) {
            const BigTextureTile& tile = level.At(column, row);
            const BigTextureTile::Variant& variant = tile.variants[tile.hasReduced];
            if (!variant.pictures) return;
            if (!map.TerrainView && !view.Shows(variant.west, variant.east, tile.north, tile.south)) return;
            const TilePictures& pictures = *variant.pictures;
            constexpr float overlap = 1e-5f;  // against pinholes where edges are rounded differently
            Rectangle place{variant.west * 2 * Pi, (tile.north - 0.5f) * Pi,
                            (variant.east - variant.west) * 2 * Pi + overlap, (tile.south - tile.north) * Pi + overlap};
            HeightMesh& mesh =
                map.TerrainView && pictures.relief ? *pictures.relief : Grid(level.rowSteps[size_t(row)]);
            DrawTile(mesh, place, {}, pictures.colour, pictures.normal);
        });
    };
    if (!tiles.complete && tiles.coarser) draw(*tiles.coarser);
    if (tiles.level) draw(*tiles.level);
}
