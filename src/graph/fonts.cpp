#include "graph/fonts.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <memory>
#include <string>

#include <allegro5/allegro.h>
#include <allegro5/allegro_font.h>
#include <allegro5/allegro_ttf.h>

#include "core/files/file.h"
#include "core/files/paths.h"
#include "core/files/settings.h"
#include "core/log.h"
#include "core/text/text.h"
#include "graph/display.h"
#include "graph/font_faces.h"
#include "graph/glyphs.h"
#include "graph/memory_file.h"

namespace {

// Font files are looked for in the language's folder, in "Fonts" and among the system's own.
std::array<Setting<std::string>, FontFaceCount> FontFiles{{
    {"FontBasic", "DejaVuSans.ttf"},
    {"FontItalic", "DejaVuSans-Oblique.ttf"},
    {"FontBold", "DejaVuSans-Bold.ttf"},
    {"FontCondensed", "DejaVuSansCondensed.ttf"},
    {"FontAlt", "DejaVuSansCondensed-Bold.ttf"},
}};
constexpr const char* SystemFontFolder = "/usr/share/fonts/truetype/dejavu/";

// Heights of the em square in units of the reference layout.
constexpr float EmUnits[FontSizeCount] = {24, 26, 28, 31, 34, 38, 44, 52, 62, 74, 92, 116};
constexpr int SmallestPixelHeight = 11;  // smaller letters can't be read
constexpr int MaxPassingSets = 64;       // of letters drawn at other heights than the twelve
constexpr int MaxGlyphPages = 4;

struct Face {
    SharedBytes file;  // null: the stand-in
    std::map<int, std::unique_ptr<GlyphSet>> sets;
    FontTable table;
};

std::array<Face, FontFaceCount> faces;
bool loaded = false;
float loadedScale = 0;
int selectedFace = FontBasic;

int CutHeight(int size) { return std::max(SmallestPixelHeight, int(std::lround(EmUnits[size] * loadedScale))); }
int ClampSize(int size) { return std::clamp(size, 0, FontSizeCount - 1); }
int ClampFace(int face) { return face < 0 || face >= FontFaceCount ? FontBasic : face; }

float FontScaleOfDisplay() { return std::min(UIScale.x, UIScale.y); }

bool ReadSystemFont(const std::string& name, std::vector<uint8_t>& bytes) {
    std::string text;
    if (name.find('/') != std::string::npos || !ReadDiskFile(SystemFontFolder + name, text)) return false;
    bytes.assign(text.begin(), text.end());
    return !bytes.empty();
}

ALLEGRO_FONT* OpenFont(const SharedBytes& bytes, int pixelHeight) {
    // Letters are cut into plain memory; the atlas takes them from there.
    ALLEGRO_STATE state;
    al_store_state(&state, ALLEGRO_STATE_NEW_BITMAP_PARAMETERS);
    al_set_new_bitmap_flags(ALLEGRO_MEMORY_BITMAP);
    al_set_config_value(al_get_system_config(), "ttf", "max_page_size", "512");
    ALLEGRO_FONT* font = bytes ? al_load_ttf_font_f(OpenMemoryFile(bytes), nullptr, pixelHeight, 0) : nullptr;
    al_restore_state(&state);
    return font;
}

SharedBytes ReadFontFile(const std::string& name) {
    std::string folder = "Lang/" + Locale.Get() + "/";
    std::vector<uint8_t> bytes;
    if (!ReadWholeFile((folder + name).c_str(), bytes) && !ReadWholeFile(("Fonts/" + name).c_str(), bytes) &&
        !ReadSystemFont(name, bytes)) {
        LogWarning("Font %s not found.\n", name.c_str());
        return nullptr;
    }
    auto shared = std::make_shared<const std::vector<uint8_t>>(std::move(bytes));
    ALLEGRO_FONT* trial = OpenFont(shared, 16);
    if (!trial) {
        LogWarning("Font %s can't be read.\n", name.c_str());
        return nullptr;
    }
    al_destroy_font(trial);
    return shared;
}

std::unique_ptr<GlyphSet> MakeStandInSet(int pixelHeight) {
    ALLEGRO_STATE state;
    al_store_state(&state, ALLEGRO_STATE_NEW_BITMAP_PARAMETERS);
    al_set_new_bitmap_flags(ALLEGRO_MEMORY_BITMAP);
    ALLEGRO_FONT* font = al_create_builtin_font();
    al_restore_state(&state);
    int enlargement = std::max(1, int(std::lround(float(pixelHeight) / 11)));  // its letters fill their 8 pixels
    return std::make_unique<GlyphSet>(font, pixelHeight, enlargement);
}

void FillTable(int face) {
    FontTable& table = faces[face].table;
    int largest = CutHeight(FontSizeCount - 1);
    for (int size = 0; size < FontSizeCount; size++) {
        int pixelHeight = CutHeight(size);
        const GlyphSet& set = GetGlyphSet(face, pixelHeight);
        table.sizes[size] = {.height = float(pixelHeight),
                             .scale = float(pixelHeight) / float(largest),
                             .lineHeight = set.lineHeight,
                             .ascent = set.ascent};
        table.masterFont = set.font;
    }
}

GlyphSet& SetOfSize(int face, int size) {
    return GetGlyphSet(face, int(GetFontTable(face).sizes[ClampSize(size)].height));
}

}  // namespace

GlyphSet& GetGlyphSet(int face, int pixelHeight) {
    std::unique_ptr<GlyphSet>& set = faces[face].sets[pixelHeight];
    if (!set) {
        ALLEGRO_FONT* font = OpenFont(faces[face].file, pixelHeight);
        // Letters that a face lacks come from the basic one.
        if (font && face != FontBasic) al_set_fallback_font(font, GetGlyphSet(FontBasic, pixelHeight).font);
        set = font ? std::make_unique<GlyphSet>(font, pixelHeight) : MakeStandInSet(pixelHeight);
    }
    return *set;
}

void TrimFonts() {
    size_t sets = 0;
    for (const Face& face : faces) sets += face.sets.size();
    if (sets <= FontFaceCount * FontSizeCount + MaxPassingSets && CountGlyphPages() <= MaxGlyphPages) return;
    DropGlyphAtlas();
    auto isPassing = [](const auto& set) {
        for (int size = 0; size < FontSizeCount; size++) {
            if (set.first == CutHeight(size)) return false;
        }
        return true;
    };
    for (Face& face : faces) std::erase_if(face.sets, isPassing);
}

void LoadFonts() {
    FreeFonts();
    if (!al_is_font_addon_initialized()) al_init_font_addon();
    if (!al_is_ttf_addon_initialized()) al_init_ttf_addon();
    loaded = true;
    loadedScale = FontScaleOfDisplay();
    for (int face = 0; face < FontFaceCount; face++) faces[face].file = ReadFontFile(FontFiles[face].Get());
    // A face without a file borrows one that has, the basic one first.
    for (Face& face : faces) {
        for (const Face& other : faces) {
            if (!face.file) face.file = other.file;
        }
    }
    for (int face = 0; face < FontFaceCount; face++) FillTable(face);

    static bool registered = false;
    if (registered) return;
    registered = true;
    RegisterGpuResources(
        "letters", [] {},
        [] {
            DropQueuedText();
            DropGlyphAtlas();
        });
}

void EnsureFontsLoaded() {
    if (!loaded || loadedScale != FontScaleOfDisplay()) LoadFonts();
}

void FreeFonts() {
    DropQueuedText();
    DropGlyphAtlas();
    faces = {};
    loaded = false;
}

void SelectFontFace(int face) { selectedFace = ClampFace(face); }
int GetSelectedFontFace() { return selectedFace; }
void SelectBasicFont() { selectedFace = FontBasic; }
void SelectBoldFont() { selectedFace = FontBold; }
void SelectCondensedFont() { selectedFace = FontCondensed; }
void SelectAltFont() { selectedFace = FontAlt; }

const FontTable& GetFontTable(int face) {
    EnsureFontsLoaded();
    return faces[ClampFace(face)].table;
}
const FontTable& GetFontTable() { return GetFontTable(selectedFace); }
int GetFontLineHeight(int size) { return GetFontTable().sizes[ClampSize(size)].lineHeight; }
int GetFontEmWidth(int size) { return SetOfSize(selectedFace, size).Measure('W').advance; }

int GetTextWidthInFace(std::string_view text, int size, int face) {
    GlyphSet& set = SetOfSize(ClampFace(face), size);
    int width = 0, before = -1;
    while (!text.empty()) {
        int letter = int(TakeUtf8(text));
        if (before >= 0) width += set.Kerning(before, letter);
        width += set.Measure(letter).advance;
        before = letter;
    }
    return width;
}

int GetTextWidth(std::string_view text, int size) { return GetTextWidthInFace(text, size, selectedFace); }

int GetTextPrefixWidth(std::string_view text, int letters, int size) {
    std::string_view rest = text;
    while (letters-- > 0 && !rest.empty()) TakeUtf8(rest);
    return GetTextWidth(text.substr(0, text.size() - rest.size()), size);
}

int FindFontSizeForWidth(std::string_view text, float width, int start, int smallest) {
    int size = start;
    while (size > smallest && float(GetTextWidth(text, size)) >= width) size--;
    return size;
}

int PickFontSizeIndex(float height, int limit) {
    int size = 1;
    while (size < limit && float(GetFontLineHeight(size)) < height) size++;
    return std::min(size, limit);
}
