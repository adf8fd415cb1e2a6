/*
 * Reads skin files into sprites by number, sprites by free name and a table of offsets. UseHudSkin
 * decides whether a map needs anything read, and LoadHudSkin parses a file over what is already
 * there, with ReadElement and ReadOffset filling the tables. Pointers to the sprites are given out
 * and must survive a change of skin, so sprites are overwritten in place and not removed.
 */
#include "ui/hud_skin.h"

#include <algorithm>
#include <map>
#include <string>
#include <utility>

#include "core/failure.h"
#include "core/files/default_map.h"
#include "core/log.h"
#include "core/text/language.h"
#include "core/text/parser.h"
#include "core/text/text.h"
#include "core/text/text_format.h"
#include "graph/display.h"
#include "graph/lazy_image.h"
#include "graph/sprite.h"
#include "ui/cursors.h"
#include "ui/message_popup.h"

AtlasSprite* SkinSpriteTable[SkinElementCount];
SkinOffset SkinOffsetTable[SkinElementCount];

constexpr char StandardSkin[] = "UI/UI.txt";

// The sprites never move, since unit types and the map keep pointers to them over a change of skin.
static AtlasSprite numbered[SkinElementCount];
struct NamedSprite {
    AtlasSprite sprite;
    bool defined = false;
};
// A std::map keeps its entries where they are when others are added, and nothing is erased here,
// so pointers from FindHudSkinElement stay good.
static std::map<std::string, NamedSprite> named;  // by name in capitals

void RegisterHudSkinElementNames(Parser& reader) {
    static const char* const names[] = {
#define SKIN(name) #name,
#include "ui/skin_elements.inc"
#undef SKIN
    };
    // The names and the enum come from the same list, so a name's position is its value.
    for (int i = 0; i < SkinElementCount; i++) reader.AddConstant(names[i], i);
}

static std::string AsKey(std::string text) {
    UpperCaseUtf8(text);
    return text;
}

// The number of an element, or -1 after an error.
static int ReadElementNumber(Parser& reader) {
    const int64_t number = reader.ReadInt();
    if (number >= 0 && number < SkinElementCount) return int(number);
    ReportParseError(reader, "There is no skin element %lld\n", (long long)number);
    return -1;
}

static int ReadLength(Parser& reader) { return int(std::clamp<int64_t>(reader.ReadInt(), -1 << 20, 1 << 20)); }

static void ReadElement(Parser& reader, LazyImage* image) {
    AtlasSprite ignored;
    // Takes the values of an element with an unknown number, so that its four lengths are still
    // read past.
    AtlasSprite* sprite = &ignored;
    std::string name;
    if (reader.TryReadString(name)) {
        NamedSprite& entry = named[AsKey(name)];
        entry.defined = true;
        sprite = &entry.sprite;
    } else if (const int number = ReadElementNumber(reader); number >= 0) {
        sprite = SkinSpriteTable[number] = &numbered[number];
    }
    *sprite = {};
    sprite->image = image;
    sprite->sourceX = float(ReadLength(reader));
    sprite->sourceY = float(ReadLength(reader));
    const int width = ReadLength(reader), height = ReadLength(reader);
    sprite->sourceWidth = float(width);
    sprite->sourceHeight = float(height);
    // A negative length keeps its sign in the source rectangle but gives no size: -40 becomes a
    // sourceWidth of -40 and a width of 0.
    sprite->width = std::max(width, 0);
    sprite->height = std::max(height, 0);
}

static void ReadOffset(Parser& reader) {
    const int number = ReadElementNumber(reader);
    const int x = ReadLength(reader);
    const int y = ReadLength(reader);
    if (number >= 0) SkinOffsetTable[number] = {x, y};
}

static std::string missingSkin;

void TellMissingSkin() {
    constexpr int MissingSkinText = 1178;
    static std::string told;
    // exchange stores the path and gives the one told before, so repeated calls report the same
    // path once.
    if (missingSkin.empty() || std::exchange(told, missingSkin) == missingSkin) return;
    ShowErrorPopup("%s", FormatText(GetUIString(MissingSkinText), missingSkin).c_str());
}

static std::string skinInForce;

void LoadHudSkin(const char* path) {
    // Set even if the file proves missing, so that UseHudSkin doesn't try it again on each call.
    skinInForce = path;
    for (auto& [name, entry] : named) entry = {};
    Parser reader;
    if (!reader.OpenFile(path)) {
        LogWarning("The interface %s is missing\n", path);
        missingSkin = path;
        if (InterfaceReady) TellMissingSkin();
        reader.OpenFile(StandardSkin);
    }
    RegisterHudSkinElementNames(reader);
    // Within a Source all Elements come before the Offsets. The first word that fits nowhere ends
    // the reading.
    while (reader.MatchKeyword("Source")) {
        LazyImage* image = GetLazyImage(reader.ReadString());
        while (reader.MatchKeyword("Element")) ReadElement(reader, image);
        while (reader.MatchKeyword("Offset")) ReadOffset(reader);
    }
    InitMouseCursors();
}

void UseHudSkin(const std::string& ownOfMap) {
    const std::string usual = DefaultSkinPath();
    if (skinInForce == (ownOfMap.empty() ? usual : ownOfMap)) return;
    LoadHudSkin(usual.c_str());
    // This second reading clears the free names that the first brought, so only the map's own are
    // found, while numbered elements that it leaves out keep the usual sprites.
    if (!ownOfMap.empty()) LoadHudSkin(ownOfMap.c_str());
}

AtlasSprite* FindHudSkinElement(const char* name) {
    const auto found = named.find(AsKey(name));
    return found != named.end() && found->second.defined ? &found->second.sprite : nullptr;
}

float SkinWidth(int element) { return float(GetSpriteWidth(Skin(element))); }
float SkinHeight(int element) { return float(GetSpriteHeight(Skin(element))); }
