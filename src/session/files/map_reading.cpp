#include "session/files/map_reading.h"

#include <algorithm>
#include <cmath>

#include "ai/map/places.h"
#include "core/failure.h"
#include "core/files/file.h"
#include "core/files/layers.h"
#include "core/files/mods.h"
#include "core/log.h"
#include "core/text/keyword_table.h"
#include "core/text/language.h"
#include "core/text/parser.h"
#include "core/text/text_format.h"
#include "core/threads/world_slot.h"
#include "nav/layer_graph.h"
#include "players/player_names.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/registry.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "seams/loading.h"
#include "seams/places.h"
#include "session/distribution.h"
#include "session/files/region_files.h"
#include "session/map_highlight.h"
#include "state/count_limits.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/map/terrain_type_map.h"
#include "state/player.h"
#include "state/player_world_state.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "world/landing.h"
#include "world/outline_editor.h"

// ---- The section ----

// A map is played with what was read of it. A saved game is refused: it would come without its units.
static void ReportUnknownKey(const Parser& reader, bool newGame) {
    const std::string text =
        FormatText("Error reading map %s, formatting error line %d\n", reader.FileName(), reader.LineNumber());
    if (!newGame) FatalError("%s", text.c_str());
    LogWarning("%s", text.c_str());
    MistakeFound(text);
}

void MapStruct::ReadMap(Parser& reader, GameParameters* setup, bool newGame, bool setupRead, OwnerGrid& ownerGrid,
                        bool loadMapMod) {
    static const KeywordTable keywords = [] {
        std::vector<std::string> names;
        for (const MapSectionKey& key : MapSectionKeys()) names.push_back(key.keyword);
        return KeywordTable(names);
    }();
    UnitMips = false;
    GenerateLandingPairs = false;
    MissingNamesTolerated = false;
    MapOutlineEditor = {};
    MapSectionReading in{*this, reader, setup, newGame, setupRead, ownerGrid, loadMapMod};

    // Keys take effect in the order of the file. One that stands before its predecessor in the table begins a new pass,
    // and a pass that doesn't name the map again forgets the numbers of its texts.
    int last = -1;
    auto beginPass = [&] {
        last = -1;
        NameTextId = DescriptionTextId = -1;
    };
    while (!reader.AtEnd() && !reader.MatchKeyword("END") && !reader.MatchKeyword("UID", false)) {
        if (reader.SkipConditionals()) {
            if (last >= 0) beginPass();
            continue;
        }
        if (std::unique_ptr<Parser> used = reader.ReadUseDirective()) {
            ReadMap(*used, setup, newGame, setupRead, ownerGrid, loadMapMod);
            continue;
        }
        int key = keywords.Find(reader.ReadWord());
        if (key < 0) {
            reader.Rewind();
            ReportUnknownKey(reader, newGame);
            break;
        }
        const MapSectionKey& row = MapSectionKeys()[key];
        if (row.readsKeyword)
            reader.Rewind();
        else
            reader.Commit();
        if (key < last || (key == last && !row.repeats)) beginPass();
        last = key;
        row.read(in);
    }
    MissingNamesTolerated = false;
    if (!setupRead) Happened.shadersNamed(*this);
}

void MapStruct::WriteMapSection(FileStruct& file, const char* remapPath) const {
    for (const MapSectionKey& key : MapSectionKeys())
        if (key.write) key.write(file, *this);
    if (!remapPath || MultiCountryFile.empty() || Regions.empty()) return;
    FileStruct remap;
    remap.Open(remapPath, "wt", true);
    WriteRegionState(remap, *this);
    remap.Close();
}

ViewRestrictions ReadRestrictions(Parser& reader) {
    ViewRestrictions limits;
    struct {
        const char* keyword;
        float& value;
    } values[] = {{"MinScale", limits.MinScale}, {"MaxScale", limits.MaxScale}, {"CenterX", limits.CenterX},
                  {"CenterY", limits.CenterY},   {"ShiftX", limits.ShiftX},     {"ShiftY", limits.ShiftY}};
    for (auto& [keyword, value] : values) {
        reader.ExpectKeyword(keyword);
        value = reader.ReadFloat();
    }
    return limits;
}

// ---- The map's own mod ----

void ReadMapSpecificMod(MapSectionReading& in) {
    in.map.MapSpecificMod = in.reader.ReadString();
    if (in.setupRead && in.setup) in.setup->ClearDistribution();
    bool forced = in.reader.MatchKeyword("ForceLoading");
    if (!in.loadMapMod && !forced) {
        MissingNamesTolerated = true;
        return;
    }
    // Loading it reloads the game's data; what the loading screen shows stays.
    int text = LoadingTexts.Current, image = LoadingImages.Current;
    LoadMapSpecificMod(in.map.MapSpecificMod.c_str(), &in.map, true);
    for (auto [list, position] : {std::pair(&LoadingTexts, text), std::pair(&LoadingImages, image)}) {
        if (position == -1)
            list->ChooseRandom();
        else
            list->Choose(position);
    }
    if (!in.setupRead && in.setup) in.setup->RestoreDistributionSnapshot();
}

void ReadEditSvg(MapSectionReading& in) {
    std::string outline = in.reader.ReadString();
    int size = in.reader.MatchKeyword("Size") ? static_cast<int>(in.reader.ReadInt()) : -1;
    std::string save = in.reader.MatchKeyword("Save") ? in.reader.ReadString() : outline;
    MapOutlineEditor.Open(outline.c_str(), size, save.c_str());
    if (in.reader.MatchKeyword("Second")) {
        std::string second = in.reader.ReadString();
        save = in.reader.MatchKeyword("Save") ? in.reader.ReadString() : second;
        MapOutlineEditor.OpenSecond(second.c_str(), save.c_str());
    }
    if (in.reader.MatchEitherKeyword("Mask", "Additional")) MapOutlineEditor.ReadMaskLayer(in.reader);
}

// ---- Data files ----

void MapStruct::ReadWaterMapKey(Parser& reader, bool setupRead, int layer) {
    VectorMapNames[layer] = reader.ReadString();
    if (!setupRead && LayerRasterNames[layer].empty()) LayerRasterNames[layer] = VectorMapNames[layer] + ".cmap";
    if (reader.MatchKeyword("generate")) {
        LayerSource source;
        reader.ExpectKeyword("from");
        source.picture = reader.ReadString();
        if (reader.MatchKeyword("SVG")) source.outlines = reader.ReadString();
        if (reader.MatchKeyword("smooth")) source.smooth = reader.ReadFloat();
        if (reader.MatchKeyword("filter")) source.filter = reader.ReadFloat();
        if (reader.MatchKeyword("MapSize")) {
            source.mapSize = static_cast<int>(reader.ReadInt());
            if (reader.MatchKeyword("ShiftX")) source.shiftX = static_cast<int>(reader.ReadInt());
            if (reader.MatchKeyword("ShiftY")) source.shiftY = static_cast<int>(reader.ReadInt());
        }
        if (reader.MatchKeyword("water")) source.black = reader.MatchKeyword("black");
        if (!setupRead) {
            Generated = true;
            OwnershipDisplayLayer = layer;
            DrawOwnershipOverlay = ~0u;
            GenerateWaterLayer(layer, source);
        }
    } else if (!setupRead) {
        LoadLayerVectorMap(*this, layer, VectorMapNames[layer].c_str());
    }
    if (reader.MatchKeyword("pfcache")) {
        PathCacheNames[layer] = reader.ReadString();
        reader.MatchKeyword("generate");
    }
}

void MapStruct::ReloadMovementLayer(int layer) {
    const char* name = LayerRasterNames[layer].c_str();
    if (!FileExists(name)) return;
    FileStruct file;
    file.Open(name, "rb", true);
    MovementRasters[layer].Publish(EncodedMapRaster::Read(file));
}

void MapStruct::WriteLayerRasterCache(std::unique_ptr<EncodedMapRaster> raster, int layer) {
    if (LayerRasterNames[layer].empty()) return;
    FileStruct file;
    CheckNameFromMap(LayerRasterNames[layer]);
    file.Open(LayerRasterNames[layer].c_str(), "wb", true);
    raster->Write(file);
    file.Close();
    MovementRasters[layer].Publish(std::move(raster));
}

void ReadConditionalWaterMap(MapSectionReading& in) {
    in.map.ConditionalWaterMap = in.reader.ReadString();
    if (!in.reader.MatchKeyword("generate") && !in.setupRead)
        ReadConditionalFile(in.map, in.map.ConditionalWaterMap.c_str());
}

void ReadLandingPairsKey(MapSectionReading& in) {
    in.map.LandingPairs = in.reader.ReadString();
    in.map.GenerateLandingPairs = in.reader.MatchKeyword("generate");
    if (!in.setupRead && !in.map.GenerateLandingPairs) ReadLandingPairs(in.map, in.map.LandingPairs.c_str());
}

void ReadHeightMapKey(MapSectionReading& in) {
    in.map.HeightMap = in.reader.ReadString();
    bool generate = in.reader.MatchKeyword("generate") && in.reader.ReadInt() != 0;
    if (!in.setupRead && !generate) in.map.ReadHeightMap(in.map.HeightMap.c_str());
}

void MapStruct::ReadHeightMap(const char* name) {
    FileStruct file;
    if (file.Open(name, "rb")) HeightRaster.Publish(EncodedMapRaster::Read(file));
}

void ReadAICacheKey(MapSectionReading& in) {
    if (!in.setupRead) {
        ShowLoadingProgress(GetUIString(2356));
        in.map.ReadAICache(in.reader);
        return;
    }
    in.reader.ReadString();
    if (!in.reader.MatchKeyword("generate")) return;
    in.reader.ExpectKeyword("from");
    in.reader.ReadString();
}

void MapStruct::ReadAICache(Parser& reader) {
    AICache = reader.ReadString();
    if (reader.MatchKeyword("generate")) {
        reader.ExpectKeyword("from");
        std::string config = reader.ReadString();
        Parser settings;
        if (!settings.OpenFile(config.c_str())) FatalError("File not found: %s\n", config.c_str());
        CreateAIMaps(settings, *this);
        WriteAICache(AICache.c_str());
    } else {
        ::ReadAICache(AICache.c_str());
    }
    AICacheState = 0;
    MoveAIPointsToRegionTable();
    RebuildRegionOwnerTable();
    RefreshAIRegionData(*this);
}

// ---- What the players may have ----

static void ReadTechnologies(Parser& reader, bool mustExist, std::vector<TechnologyLink>& technologies) {
    technologies.clear();
    while (reader.MatchKeyword("tech"))
        if (Technology* technology = FindTechnologyByName(reader.ReadString(), mustExist))
            technologies.push_back({technology, technology->points});
}

void MapStruct::ReadDefaultLists(Parser& reader, bool setupRead) {
    if (reader.MatchKeyword("AvailableUnits")) {
        AvailableUnits.clear();
        while (reader.MatchKeyword("ut", false))
            if (UnitTypeCountNode node = UnitTypeCountNode::Read(reader, setupRead); node.type)
                AvailableUnits.push_back({node.type, LimitCount(reader, node.count, MostInReserve), node.tick});
    }
    if (reader.MatchKeyword("AvailableMissiles")) {
        AvailableMissiles.clear();
        while (reader.MatchKeyword("mt"))
            if (MissileLoadEntry entry = ReadMissileEntry(reader, setupRead); entry.type)
                AvailableMissiles.push_back(entry);
    }
    if (reader.MatchKeyword("AvailableTechnologies")) ReadTechnologies(reader, setupRead, AvailableTechnologies);
    if (reader.MatchKeyword("DisabledTechnologies")) ReadTechnologies(reader, setupRead, DisabledTechnologies);
    if (reader.MatchKeyword("TechLevel")) TechLevel.Give(reader.ReadFloat());
}

MissileLoadEntry ReadMissileEntry(Parser& reader, bool tolerant) {
    MissileType* type = FindMissileTypeByName(reader.ReadString(), !tolerant);
    MissileLoadEntry entry(type, ReadCount(reader, MostInReserve));
    if (reader.MatchKeyword("extra")) {
        entry.Launch = static_cast<int32_t>(reader.ReadInt());
        entry.Time = reader.ReadFloat();
        entry.AutoEngage = static_cast<int32_t>(reader.ReadInt());
    }
    if (reader.MatchKeyword("lp")) entry.LaunchPoint = static_cast<uint8_t>(reader.ReadInt());
    if (reader.MatchKeyword("Switched")) entry.Enabled = !entry.Enabled;
    return entry;
}

// What the level brings counts as well.
static void ApplyTechLevelAndPoints(MapStruct& map) {
    int32_t players = std::exchange(PlayerCount, MaxPlayers);
    RecomputeProjectedValues(-1);
    PlayerCount = players;
    if (WorldState* world = GetCurrentWorld())
        for (PlayerWorldState& player : world->players) player.TechLevel = std::trunc(map.TechLevel);
    map.AvailablePoints = ComputeDistributionCost(
        {map.AvailableUnits, map.AvailableMissiles, map.AvailableTechnologies}, std::max(0, LocalPlayer));
}

void ReadAvailablePoints(MapSectionReading& in) {
    float points = in.reader.ReadFloat();
    if (GetCurrentWorld()) ApplyTechLevelAndPoints(in.map);
    if (points < 0) return;
    in.map.AvailablePointsLeft = static_cast<int32_t>(std::max(0.0f, points - in.map.AvailablePoints));
    in.map.AvailablePoints.Give(points);
}

void UnitFilter::Read(Parser& parser) {
    parser.ExpectKeyword("FilterBitscale");
    FilterBitscale = static_cast<int32_t>(parser.ReadInt());
    parser.ExpectKeyword("FactionBitscale");
    FactionBitscale.bits = static_cast<uint32_t>(parser.ReadInt());
    parser.ExpectKeyword("UTStamper");
    Generation = parser.ReadInt();
    bool exclude = parser.MatchKeyword("exclude");
    Allowed.reset();
    if (exclude) Allowed.set();
    int64_t index;
    while (!parser.MatchKeyword("UTStamper_end") && parser.TryReadInt(index))
        if (index >= 0 && index < TypeCount) Allowed[index] = !exclude;
    UpdateActive();
}

void UnitFilter::Write(FileStruct& file) const {
    file.Printf("UnitFilter FilterBitscale %d FactionBitscale %d  ", FilterBitscale, FactionBitscale.bits);
    file.Printf("UTStamper %lld ", static_cast<long long>(Generation));
    // The shorter list of the two.
    bool exclude = Allowed.count() > TypeCount / 2;
    if (exclude) file.Printf("exclude ");
    for (int i = 0; i < TypeCount; i++)
        if (Allowed[i] != exclude) file.Printf("%d ", i);
    file.Printf("UTStamper_end\n");
}

void UnitFilter::UpdateActive() {
    Active = false;
    for (int player = 0; player < PlayerCount; player++)
        Active |= PlayerTable[player].Active && !FactionBitscale.Has(player);
    for (const UnitType* type : UnitTypes())
        Active |= !type->SpecialState && !Allowed[GetUnitTypePoolIndex(*type) % TypeCount];
}

void MapStruct::ReadHighlights(Parser& reader, bool discard) {
    if (!reader.MatchKeyword("Highlights")) return;
    std::vector<MapHighlight> read;
    while (reader.MatchKeyword("hl")) read.insert(read.begin(), ReadHighlight(reader));
    std::erase_if(read, [](const MapHighlight& highlight) { return highlight.id == 0; });
    if (!discard) Highlights.insert(Highlights.begin(), read.begin(), read.end());
}

void MapStruct::WriteHighlights(FileStruct& file) const {
    if (Highlights.empty()) return;
    file.Printf("  Highlights\n");
    for (const MapHighlight& highlight : Highlights) {
        file.Printf("    ");
        WriteHighlight(highlight, file);
    }
}

// ---- The set-up's part ----

// Production, science and espionage.
using Economy = std::array<float, 3>;

static std::array<float*, 3> BoostsOf(Player& player) {
    return {&player.ProductionBoost, &player.ScienceBoost, &player.EspionageBoost};
}

static ByPlayer<Economy> SumHomes(const RegionList& regions) {
    ByPlayer<Economy> homes{};
    for (const auto& region : regions) {
        if (region->OriginalOwner < 0 || region->OriginalOwner >= PlayerCount) continue;
        Economy& home = homes[region->OriginalOwner];
        home[0] += region->Production;
        home[1] += region->Science;
        home[2] += region->Espionage;
    }
    return homes;
}

// Regions bring each player as much as its home did, measured by the strongest.
static void ScaleEconomies(const RegionList& regions) {
    float strongest = 0;
    for (const Economy& home : SumHomes(regions)) strongest = std::max(strongest, (home[0] + home[1] + home[2]) / 3);
    if (strongest <= 0 || strongest >= 1.0001f) return;
    for (Player& player : std::span(PlayerTable).first(PlayerCount))
        for (float* boost : BoostsOf(player)) *boost /= strongest;
}

// Whatever regions they begin with, all who take part make as much.
static void EqualiseEconomies(const RegionList& regions, PlayerSet players) {
    const ByPlayer<Economy> homes = SumHomes(regions);
    for (size_t output = 0; output < Economy().size(); output++) {
        float sum = 0, nations = 0;
        auto makes = [&](int player) { return players.Has(player) && homes[player][output] > 0; };
        for (int player = 0; player < PlayerCount; player++)
            if (makes(player)) sum += homes[player][output], nations++;
        for (int player = 0; player < PlayerCount; player++)
            if (makes(player)) *BoostsOf(PlayerTable[player])[output] *= sum / nations / homes[player][output];
    }
}

void TakeSidesFromSetup(MapStruct& map, GameParameters& setup, bool setupRead) {
    for (int i = 0; i < PlayerCount; i++)
        if (setup.SidePortraits[i]) PlayerTable[i].Portrait = setup.SidePortraits[i];
    if (setupRead) {
        ByPlayer<float> homes{};
        for (const auto& region : map.Regions)
            if (region->IsOwned()) homes[region->Owner] += region->GetEconomy();
        if (const float strongest = std::ranges::max(homes); strongest > 0) map.StrongestHome = strongest;
        setup.Regions = std::move(map.Regions);
        setup.RemapEntries = std::move(map.RegionRenames);
        map.Regions.clear();
        map.RegionRenames.clear();
    } else {
        if (setup.Regions.empty() || map.Regions.empty()) return;
        CopyRegionOwners(map.Regions, setup.Regions);
        map.RegionRenames = setup.RemapEntries;
    }
    for (int i = 0; i < PlayerCount; i++) {
        ResolveDisplayName(PlayerTable[i], setup.RemapEntries);
        UpdateDisplayName(PlayerTable[i]);
    }
    if (setupRead) return;
    setup.EqualizeGDP ? EqualiseEconomies(map.Regions, setup.SidesInGame) : ScaleEconomies(map.Regions);
}

// ---- Requests to map making tools: read and left to them ----

void ReadProcessBorders(MapSectionReading& in) {
    Parser& reader = in.reader;
    auto expect = [&](std::initializer_list<const char*> keywords) {
        for (const char* keyword : keywords) {
            reader.ExpectKeyword(keyword);
            reader.ReadString();
        }
    };
    auto optional = [&](const char* keyword) {
        if (reader.MatchKeyword(keyword)) reader.ReadString();
    };
    if (reader.MatchKeyword("ReadSVG", false)) {
        expect({"ReadSVG", "Generate"});
        optional("SaveEdited");
    }
    if (reader.MatchKeyword("EditPoints", false)) {
        expect({"EditPoints"});
        optional("SaveEdited");
    }
    if (reader.MatchKeyword("GenerateSplit")) {
        expect({"Load", "Generate", "Names"});
        optional("SplitCenterPoints");
    }
    if (reader.MatchKeyword("GenerateOwnership")) {
        expect({"LoadBin", "LoadNames", "SaveDefaults", "Generate"});
        int64_t size = reader.MatchKeyword("MAP_SIZE") ? reader.ReadInt() : 1;
        if (!in.setupRead && size > 1 && size & (size - 1)) FatalError("MapSize must be power of 2!\n");
    }
    if (reader.MatchKeyword("GenerateDefaults")) expect({"Names", "Vec"});
}
