/*
 * Reads the countries of a map into PlayerTable and the MapStruct, in one of two ways.
 * ReadCountries serves the map itself: it loads the regions, their rasters, the players and the
 * ownership raster, or generates that raster from an image. ReadSetupOwnership does without the
 * region rasters and turns such an image into a grid of owners. Both consume the text strictly in
 * order, so a step can't be moved without changing the format. Players come before borders and
 * painting, which concern their land.
 */
#include <algorithm>

#include <allegro5/allegro.h>

#include "core/failure.h"
#include "core/files/factions.h"
#include "core/files/file.h"
#include "core/files/layers.h"
#include "core/text/parser.h"
#include "graph/lazy_image.h"
#include "graph/pixels.h"
#include "nav/border_set.h"
#include "players/land/player_borders.h"
#include "players/land/player_colours.h"
#include "players/player_names.h"
#include "players/portraits.h"
#include "session/files/player_block.h"
#include "session/files/region_files.h"
#include "state/map/map_struct.h"
#include "state/player.h"

// The key "OwnershipMap": the countries of a map, its players, and who owns what at the start.

namespace {

// Without its owners, a saved game would be lost by everybody at once.
std::string FindSavedOwners(const Parser& save) {
    std::string name = save.FileName() + ".remap.txt";
    Parser owners;
    // The word END shows that the file was written to its end; one that was cut short is refused
    // like one that is missing.
    if (!owners.OpenFile(name.c_str()) || !owners.SkipTo("END"))
        FatalError("The end of the saved game is missing: %s\n", name.c_str());
    return name;
}

// Names the files of a map with regions; false for a map without.
bool ReadCountryFileNames(MapStruct& map, Parser& reader) {
    // Without the keyword nothing is consumed and the file names in the map stay as they were.
    if (!reader.MatchKeyword("MultiCountry")) return false;
    map.MultiCountryFile = reader.ReadString();
    reader.ExpectKeyword("Borders");
    map.BordersFile = reader.ReadString();
    reader.ExpectKeyword("Ownership");
    map.RegionRasterFile = reader.ReadString();
    reader.ExpectKeyword("Default");
    map.RegionRemapFile = reader.MatchKeyword("AUTO_FROM_SAVE") ? FindSavedOwners(reader) : reader.ReadString();
    map.GDPInfo = reader.MatchKeyword("GDPInfo") ? reader.ReadString() : "";
    return true;
}

void ReadRegions(MapStruct& map) {
    BorderSet lines;
    FileStruct file;
    file.Open(map.BordersFile.c_str(), "rb", true);
    lines.Read(file);
    file.Close();
    // The definitions need the border lines, and the remap works on the regions that the
    // definitions have filled in, hence this order.
    ReadRegionDefinitions(map.MultiCountryFile.c_str(), lines, map.Regions);
    ReadRegionRemap(map.RegionRemapFile.c_str(), map.Regions, map.RegionRenames, map.RegionVariants);
}

// Four bytes part the rasters of the file. It may end after any of them.
bool HasFurtherRaster(FileStruct& file) {
    uint32_t separator;
    // The value of the separator doesn't matter. Something must follow it: with exactly four bytes
    // left there is no further raster.
    return file.ReadUpTo(&separator, sizeof separator) == sizeof separator && file.Tell() < file.Size();
}

void ReadRegionRasters(MapStruct& map) {
    // All three are withdrawn first, since a file may end after the first or second raster, and
    // those of an earlier map would otherwise remain.
    for (PublishedRaster* raster : {&map.RegionRaster, &map.RegionShareRaster, &map.RegionSetRaster})
        raster->Publish(nullptr);
    map.RegionSets.clear();
    FileStruct file;
    file.Open(map.RegionRasterFile.c_str(), "rb", true);
    map.RegionRaster.Publish(EncodedMapRaster::Read(file));
    if (!HasFurtherRaster(file)) return;
    map.RegionShareRaster.Publish(EncodedMapRaster::Read(file));
    if (!HasFurtherRaster(file)) return;
    map.RegionSetRaster.Publish(EncodedMapRaster::Read(file));
    uint16_t sets, length;
    // Behind the third raster come a 16-bit count and, for each set, a 16-bit length and that many
    // bytes. Two sets of 3 and 1 bytes take 2 + (2 + 3) + (2 + 1) = 10 bytes.
    file.Read(&sets, sizeof sets);
    for (int i = 0; i < sets; i++) {
        file.Read(&length, sizeof length);
        map.RegionSets.emplace_back(length);
        file.Read(map.RegionSets.back().data(), length);
    }
}

// Calls read(player) for each entry "Player".
template <class Read>
void ReadPlayers(const MapStruct& map, Parser& reader, Read&& read) {
    PlayerCount = 0;
    while (reader.MatchKeyword("Player")) {
        // Checked before the table is touched, as PlayerCount would be one past the last slot.
        if (PlayerCount == MaxPlayers)
            FatalError("Too many players on the map %s. Maximum allowed %d\n", map.Name.c_str(), MaxPlayers);
        Player& player = PlayerTable[PlayerCount];
        player.SlotIndex = PlayerCount;
        // While this runs, PlayerCount is still the index of the player being read; the callbacks
        // rely on that, so it rises only afterwards.
        read(player);
        PlayerCount++;
    }
}

// The size is part of the name, so that maps of different widths ask for different images, such as
// "#abstract#4096#2048#generated".
LazyImage* GetAbstractImage(int width, int height, const std::string& source) {
    return GetLazyImage("#abstract#" + std::to_string(width) + "#" + std::to_string(height) + "#" + source);
}

// The players' borders, or an empty image to show their land on.
void ReadBordersOrNameImage(MapStruct& map) {
    FileStruct file;
    if (file.Open(map.OwnershipName.c_str(), "rb")) {
        map.ReadPlayerBorderSets(file);
        return;
    }
    // A missing border file is no error here. The image then takes the raster's width, or 4096
    // without one, and half of that as its height.
    RasterReader raster = map.OwnershipRaster.Read();
    int width = raster ? raster->Width() : 4096;
    map.OwnershipImage = GetAbstractImage(width, width / 2, "generated");
}

// Players may show one another's colours.
void ApplySideOrder(std::array<uint8_t, MaxMapPlayers>& sideOrder) {
    for (int i = 0; i < MaxPlayers; i++) PlayerTable[i].ColorRemap = i;
    for (int i = 0; i < MaxPlayers; i++) {
        // An entry outside the players means that the player shows himself. With the order 1, 0
        // the first two swap colours and names; that works in one pass because Color and
        // InitialName, which are read, are not the fields written here.
        int shown = sideOrder[i] < MaxPlayers ? sideOrder[i] : i;
        if (shown != i) {
            PlayerTable[i].CurrentColor = PlayerTable[shown].Color;
            PlayerTable[i].ColorRemap = shown;
        }
        PlayerTable[i].Name = PlayerTable[shown].InitialName;
        ResolveNationName(PlayerTable[i]);
    }
}

}  // namespace

void MapStruct::ReadCountries(Parser& reader, PlayerSet activePlayers, std::array<uint8_t, MaxMapPlayers>& sideOrder,
                              int scoringMode) {
    OwnershipName = reader.ReadString();
    OwnershipRasterName = OwnershipName + ".cmap";
    bool multiCountry = ReadCountryFileNames(*this, reader);
    if (multiCountry) {
        ReadRegions(*this);
        ReadRegionRasters(*this);
    }
    ReadPlayers(*this, reader, [&](Player& player) {
        ReadPlayerBlock(player, reader, &RegionRenames, scoringMode, false, multiCountry);
        // The caller's set can switch a player off but doesn't switch one on that his block left
        // inactive.
        if (!activePlayers.Has(PlayerCount)) player.Active = false;
        // The file's choice goes to sideOrder, as ApplySideOrder overwrites ColorRemap. With -1
        // the caller's entry stands.
        if (player.ColorRemap != -1) sideOrder[PlayerCount] = static_cast<uint8_t>(player.ColorRemap);
    });

    if (reader.MatchKeyword("Generate")) {
        Generated = true;
        reader.ExpectKeyword("from");
        std::string image = reader.ReadString();
        MapRaster owners = BuildOwnershipRasterFromImage(image.c_str(), true);
        // Both numbers are optional, but smooth must come before filter.
        float smooth = reader.MatchKeyword("smooth") ? reader.ReadFloat() : 36000;
        float filter = reader.MatchKeyword("filter") ? reader.ReadFloat() : 25000;
        GeneratePlayerBorders(*this, smooth, filter, owners);
        OwnershipImage = GetAbstractImage(owners.Width(), owners.Height(), "generated");
        auto encoded = EncodedMapRaster::FromMapRaster(owners);
        FileStruct file;
        // The name derives from the map's own text and is about to be opened for writing, so it is
        // checked first.
        CheckNameFromMap(OwnershipRasterName);
        file.Open(OwnershipRasterName.c_str(), "wb", true);
        encoded->Write(file);
        file.Close();
        // Must follow Write, for the move leaves nothing in encoded.
        OwnershipRaster.Publish(std::move(encoded));
    } else {
        FileStruct file;
        if (file.Open(OwnershipRasterName.c_str(), "rb")) OwnershipRaster.Publish(EncodedMapRaster::Read(file));
        // The water layer has to be published before the countries are read.
        if (!MovementRasters[WaterLayer])
            FatalError("%s file not found - WaterMap!\n", LayerRasterNames[WaterLayer].c_str());
        // Comes after the ownership raster is published, whose width it may need.
        ReadBordersOrNameImage(*this);
        if (Generated) {
            RasterReader shown = GetLayerRaster(OwnershipDisplayLayer).Read();
            // For layer 3 the raster isn't consulted; for another one it must be there by now.
            int width = OwnershipDisplayLayer == 3 ? 4096 : shown->Width();
            OwnershipImage = GetAbstractImage(width, width / 2, "generated");
        }
    }
    // Waits until all players are read, as one may show the colours of a later one.
    ApplySideOrder(sideOrder);
    AssignRandomPortraits();
    // Allegro has a current display only on a thread whose target bitmap belongs to one; elsewhere
    // the painting is left out.
    if (OwnershipImage && al_get_current_display()) PaintOwnershipImage(-1);
}

// Fills the grid only when the text says Generate; otherwise it stays as the caller passed it.
void MapStruct::ReadSetupOwnership(Parser& reader, OwnerGrid& grid) {
    OwnershipName = reader.ReadString();
    bool multiCountry = ReadCountryFileNames(*this, reader);
    if (multiCountry) ReadRegions(*this);
    ReadPlayers(*this, reader, [&](Player& player) {
        SetPlayerPrefix(PlayerCount, nullptr);
        ReadPlayerBlock(player, reader, nullptr, ScoringDefault, true, multiCountry);
    });
    if (!reader.MatchKeyword("Generate")) {
        ReadBordersOrNameImage(*this);
        return;
    }
    reader.ExpectKeyword("from");
    std::string image = reader.ReadString();
    // The numbers have no use here but must be consumed, or the reader would stop in front of
    // them.
    for (const char* unused : {"smooth", "filter"})
        if (reader.MatchKeyword(unused)) reader.ReadFloat();
    std::optional<Pixels> picture = LoadPixels(image);
    if (!picture) FatalError("File not found: %s\n", image.c_str());
    OwnershipSourceImage = GetLazyImage(image);
    OwnershipImage = GetAbstractImage(picture->width, picture->width / 2, image);
    OnePlayerOwnershipImage = GetAbstractImage(picture->width, picture->width / 2, image + "_one_player");
    grid = {picture->width, picture->height, {}};
    grid.owners.resize(static_cast<size_t>(grid.width) * grid.height);
    PlayerColourMatcher matcher;
    // The grid is stored column by column: with a height of 1024, column 2 and row 5 are at 2 *
    // 1024 + 5 = 2053.
    for (int column = 0; column < grid.width; column++)
        for (int row = 0; row < grid.height; row++)
            grid.owners[static_cast<size_t>(column) * grid.height + row] = matcher.Match(picture->At(column, row));
    if (al_get_current_display()) PaintOwnerGridImage(grid, -1);
}

void MapStruct::ReadPlayerBorderSets(FileStruct& file) {
    char tag[4];
    file.Read(tag, sizeof tag);
    // A file without a tag holds 7 sets. Its first four bytes then belong to the first set, which
    // is why the file goes back to the start.
    uint8_t count = 7;
    if (std::string_view(tag, 4) == "BMAP" || std::string_view(tag, 4) == "BMAR")
        file.Read(&count, 1);
    else
        file.Seek(0);
    // Sets beyond MaxMapPlayers are read and dropped.
    for (int i = 0; i < count; i++) {
        auto borders = std::make_shared<BorderSet>();
        borders->Read(file);
        if (i < MaxMapPlayers) PlayerBorderSets[i] = borders;
    }
}
