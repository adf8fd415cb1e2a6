#include <algorithm>
#include <cmath>
#include <filesystem>

#include "ai/map/places.h"
#include "core/files/file.h"
#include "core/files/layers.h"
#include "core/files/pack.h"
#include "core/files/paths.h"
#include "core/text/language.h"
#include "core/text/parser.h"
#include "core/text/text.h"
#include "core/threads/world_slot.h"
#include "graph/bitmap.h"
#include "graph/display.h"
#include "graph/lazy_image.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/registry.h"
#include "seams/loading.h"
#include "session/files/alliance_forms.h"
#include "session/files/map_reading.h"
#include "session/files/map_section.h"
#include "session/files/player_block.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/map/terrain_type_map.h"
#include "state/player.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "world/city_list.h"
#include "world/color_bytes.h"
#include "world/scenario_info.h"

namespace {

using Reading = MapSectionReading;

// ---- Plain values: one row says the keyword, the field and what follows the value in a save ----

void ReadValue(Parser& reader, bool& value) { value = reader.ReadBoolValue(); }
void ReadValue(Parser& reader, int32_t& value) { value = static_cast<int32_t>(reader.ReadInt()); }
void ReadValue(Parser& reader, uint32_t& value) { value = static_cast<uint32_t>(reader.ReadInt()); }
void ReadValue(Parser& reader, int64_t& value) { value = reader.ReadInt(); }
void ReadValue(Parser& reader, float& value) { value = reader.ReadFloat(); }
template <class T>
void ReadValue(Parser& reader, MapRule<T>& rule) {
    T value;
    ReadValue(reader, value);
    rule.Give(value);
}

void WriteValue(FileStruct& file, const char* keyword, bool value) {
    file.Printf("%s %s", keyword, value ? "true" : "false");
}
void WriteValue(FileStruct& file, const char* keyword, int32_t value) { file.Printf("%s %d", keyword, value); }
void WriteValue(FileStruct& file, const char* keyword, uint32_t value) {
    file.Printf("%s %d", keyword, static_cast<int32_t>(value));
}
void WriteValue(FileStruct& file, const char* keyword, int64_t value) {
    file.Printf("%s %lld", keyword, static_cast<long long>(value));
}
void WriteValue(FileStruct& file, const char* keyword, float value) { file.Printf("%s %f", keyword, value); }
template <class T>
void WriteValue(FileStruct& file, const char* keyword, const MapRule<T>& rule) {
    WriteValue(file, keyword, rule.Value);
}

template <class T, class Part>
MapSectionKey Value(const char* keyword, T Part::*field, const char* tail = "\n") {
    return {keyword, [field](Reading& in) { ReadValue(in.reader, in.map.*field); },
            [=](FileStruct& file, const MapStruct& map) {
                WriteValue(file, keyword, map.*field);
                file.Printf("%s", tail);
            }};
}

// Read and kept, but never written by a save.
template <class T, class Part>
MapSectionKey ReadOnly(const char* keyword, T Part::*field) {
    return {keyword, [field](Reading& in) { ReadValue(in.reader, in.map.*field); }};
}

// Within limits.
template <class Part>
MapSectionKey Clamped(const char* keyword, float Part::*field, float highest) {
    MapSectionKey key = Value(keyword, field);
    key.read = [=](Reading& in) { in.map.*field = std::clamp(in.reader.ReadFloat(), 0.0f, highest); };
    return key;
}

void WriteName(FileStruct& file, const char* keyword, const std::string& name, const char* tail = "\n\n") {
    if (!name.empty()) file.Printf("%s \"%s\"%s", keyword, EscapeQuotedText(name).c_str(), tail);
}

MapSectionKey Ignored(const char* keyword, bool isNumber) {
    return {keyword,
            [isNumber](Reading& in) { isNumber ? void(in.reader.ReadInt()) : void(in.reader.ReadBoolValue()); }};
}

// ---- Layers, texture and shaders ----

MapSectionKey WaterMap(const char* keyword, int layer) {
    return {keyword,
            [layer](Reading& in) {
                in.map.ReadWaterMapKey(in.reader, in.setupRead, layer);
                if (in.setupRead) return;
                in.map.ReloadMovementLayer(layer);
                if (layer == WaterLayer) in.map.BaseWaterRaster.Publish(in.map.MovementRasters[layer].Copy());
            },
            [=](FileStruct& file, const MapStruct& map) {
                if (map.VectorMapNames[layer].empty()) return;
                WriteName(file, keyword, map.VectorMapNames[layer], "");
                if (map.PathCacheNames[layer].empty())
                    file.Printf("\n\n");
                else
                    WriteName(file, "  pfcache", map.PathCacheNames[layer]);
            }};
}

MapSectionKey ShaderPair(const char* keyword, MapFileNames::ShaderNames MapFileNames::*names,
                         Shader* MapStruct::*shader) {
    return {keyword,
            [names](Reading& in) {
                in.reader.MatchKeyword("vertex");
                MapFileNames::ShaderNames read;
                read.Vertex = in.reader.ReadString();
                in.reader.MatchKeyword("fragment");
                in.reader.MatchKeyword("pixel");
                read.Pixel = in.reader.ReadString();
                if (!in.setupRead) in.map.*names = read;
            },
            [=](FileStruct& file, const MapStruct& map) {
                const MapFileNames::ShaderNames& pair = map.*names;
                if (map.*shader && !pair.Vertex.empty())
                    file.Printf("%s \"%s\" \"%s\"\n\n", keyword, EscapeQuotedText(pair.Vertex).c_str(),
                                EscapeQuotedText(pair.Pixel).c_str());
            }};
}

void ReadTextureMap(Reading& in) {
    MapStruct& map = in.map;
    map.TextureMap = in.reader.ReadString();
    if (in.reader.MatchKeyword("LightBlendAlpha")) map.Lights.BlendAlpha = in.reader.ReadBoolValue();
    if (in.reader.MatchKeyword("LightBlendPower")) map.Lights.BlendPower = in.reader.ReadFloat();
    OpenMapPack(map.TextureMap.c_str());
    if (in.setupRead) {
        map.TextureImage = GetLazyImage(map.TextureMap + "/default_small.png");
        map.TextureImage->usesMapContrast = true;
    } else {
        Happened.groundChosen(map);
        KeepConnectionsAlive();
    }
    while (in.reader.MatchKeyword("AffectedArea")) {
        float area[4];
        for (float& value : area) value = in.reader.ReadFloat();
        DimLightsAround(map, GlobePoint(Vec3{area[0], area[1], area[2]}), area[3]);
    }
}

void WriteTextureMap(FileStruct& file, const MapStruct& map) {
    if (map.TextureMap.empty()) return;
    WriteName(file, "TextureMap", map.TextureMap, "\n");
    if (map.Lights.BlendAlpha) file.Printf("  LightBlendAlpha 1\n");
    if (map.Lights.BlendPower != 0.5f) file.Printf("  LightBlendPower %f\n", map.Lights.BlendPower);
    for (const LightDamageArea& area : map.Lights.AffectedAreas)
        file.Printf("  AffectedArea %f %f %f %f\n", area.point.vector.x, area.point.vector.y, area.point.vector.z,
                    area.radius);
    file.Printf("\n");
}

// ---- Who takes part, and what they may have ----

void ReadOwnershipMap(Reading& in) {
    MapStruct& map = in.map;
    GameParameters* setup = in.setup;
    if (in.setupRead) {
        map.ReadSetupOwnership(in.reader, in.ownerGrid);
    } else {
        std::array<uint8_t, MaxMapPlayers> order = GameParameters().SideColourSlots;
        map.ReadCountries(in.reader, setup ? setup->SidesInGame : PlayerSet::Everybody,
                          setup ? setup->SideColourSlots : order, setup ? setup->ScoringMode : ScoringDefault);
    }
    if (setup) TakeSidesFromSetup(map, *setup, in.setupRead);
}

void WriteOwnershipMap(FileStruct& file, const MapStruct& map) {
    WriteName(file, "OwnershipMap", map.OwnershipName);
    if (!map.MultiCountryFile.empty() && !map.Regions.empty()) {
        WriteName(file, "  MultiCountry", map.MultiCountryFile, "\n");
        WriteName(file, "  Borders", map.BordersFile, "\n");
        WriteName(file, "  Ownership", map.RegionRasterFile, "\n");
        file.Printf("  Default AUTO_FROM_SAVE // \"%s.remap.txt\"\n\n", file.Name().c_str());
        WriteName(file, "  GDPInfo", map.GDPInfo);
    }
    for (int player = 0; player < PlayerCount; player++) WritePlayerBlock(PlayerTable[player], file, false);
}

void ReadAlliances(Reading& in) {
    Alliance alliance;
    ReadAlliance(alliance, in.reader);
    if (WorldState* world = GetCurrentWorld(); world && !in.setupRead) world->alliances.push_back(alliance);
}

void WriteAlliances(FileStruct& file, const MapStruct&) {
    if (const WorldState* world = GetCurrentWorld())
        for (const Alliance& alliance : world->alliances) WriteAlliance(alliance, file);
}

void WriteTechnologyNames(FileStruct& file, const char* heading, const std::vector<const Technology*>& technologies) {
    if (technologies.empty()) return;
    file.Printf("%s", heading);
    for (const Technology* technology : technologies)
        file.Printf("    tech \"%s\"\n", EscapeQuotedText(technology->name).c_str());
    file.Printf("\n");
}

void WriteDisabledTechnologies(FileStruct& file, const MapStruct&) {
    std::vector<const Technology*> disabled;
    for (const Technology* technology : Technologies.all)
        if (technology->banned.reference && technology->banned.head && technology->points > 0)
            disabled.push_back(technology);
    WriteTechnologyNames(file, "Default\n  DisabledTechnologies\n", disabled);
}

void ReadBannedTechnologies(Reading& in) {
    while (in.reader.MatchKeyword("tech"))
        if (Technology* technology = FindTechnologyByName(in.reader.ReadString(), false))
            in.map.BannedTechnologies.push_back(technology);
}

void ReadBannedMissiles(Reading& in) {
    std::string name;
    while (in.reader.TryReadString(name))
        if (MissileType* type = FindMissileTypeByName(name, true))
            in.map.LimitedModeDisabledMissiles.push_back(MissileLoadEntry(type, 1));
}

void WriteBannedMissiles(FileStruct& file, const MapStruct&) {
    auto isBanned = [](const MissileType* type) -> bool { return type->ChosenInWorld.reference; };
    if (std::ranges::none_of(MissileTypes(), isBanned)) return;
    file.Printf("LimitedModeDisabledMissiles ");
    for (const MissileType* type : MissileTypes())
        if (isBanned(type)) file.Printf("\"%s\" ", EscapeQuotedText(type->Name).c_str());
    file.Printf("\n");
}

void ReadMissilesDisabledForAI(Reading& in) {
    std::string name;
    while (in.reader.TryReadString(name)) {
        MissileType* type = FindMissileTypeByName(name, true);
        const auto players = SlimPlayerSet::FromBits(static_cast<uint16_t>(in.reader.ReadInt()));
        if (type) type->DisabledForPlayers.reference = players;
    }
}

void WriteMissilesDisabledForAI(FileStruct& file, const MapStruct&) {
    auto playersOf = [](const MissileType* type) -> SlimPlayerSet { return type->DisabledForPlayers.reference; };
    auto isDisabled = [&](const MissileType* type) { return bool(playersOf(type)); };
    if (std::ranges::none_of(MissileTypes(), isDisabled)) return;
    file.Printf("DisabledForAIMissiles\n");
    for (const MissileType* type : MissileTypes())
        if (isDisabled(type)) file.Printf("  \"%s\" %d\n", EscapeQuotedText(type->Name).c_str(), playersOf(type).bits);
}

// ---- Cities ----

void ReadCitiesKey(Reading& in) {
    MapStruct& map = in.map;
    while (in.reader.MatchKeyword("ModelsPath")) {
        map.ModelsPath.push_back(in.reader.ReadString());
        in.reader.MatchKeyword("Generate");
    }
    if (map.ModelsPath.empty()) map.ModelsPath.emplace_back("Units/Images/City");
    if (in.setupRead) {
        map.ReadCities(in.reader, PlayerSet::Everybody, false, true, false);
    } else {
        ShowLoadingProgress(GetUIString(2351));
        map.ReadCities(in.reader, in.setup ? in.setup->SidesInGame : PlayerSet::Everybody,
                       in.setup && in.setup->EqualizePopulation, false, in.newGame);
    }
    if (!in.reader.MatchKeyword("SetTotalInitialPopulation")) return;
    map.SetTotalInitialPopulation = !in.setupRead;
    std::string id;
    for (int player = 0; in.reader.TryReadString(id); player++) {
        const auto population = static_cast<int32_t>(in.reader.ReadInt());
        if (!in.setupRead && player < PlayerCount) PlayerTable[player].ReferencePopulation = population;
    }
}

void WriteCities(FileStruct& file, const MapStruct& map) {
    file.Printf("Cities\n");
    for (const std::string& folder : map.ModelsPath) WriteName(file, "  ModelsPath", folder, "\n");
    WriteCityList(map, file, true);
    file.Printf("SetTotalInitialPopulation\n");
    for (int player = 0; player < PlayerCount; player++)
        file.Printf("\"%s\" %d\n", EscapeQuotedText(PlayerTable[player].Id).c_str(),
                    PlayerTable[player].ReferencePopulation);
    file.Printf("\n");
}

void ReadDefaultEnemy(Reading& in) {
    int player = GetPlayerIndexById(in.reader.ReadString(), true);
    int enemy = GetPlayerIndexById(in.reader.ReadString(), true);
    if (!in.setupRead) AddDefaultEnemy(player, enemy);
}

// ---- Colours ----

template <bool WithAlpha, class Part>
MapSectionKey ColourValue(const char* keyword, Color Part::*field) {
    return {keyword, [field](Reading& in) { in.reader.ReadColor(in.map.*field); },
            [=](FileStruct& file, const MapStruct& map) {
                const Color& c = map.*field;
                file.Printf("%s %s %d %d %d", keyword, WithAlpha ? "RGBA" : "RGB", ColorByte(c.r), ColorByte(c.g),
                            ColorByte(c.b));
                if (WithAlpha) file.Printf(" %d", ColorByte(c.a));
                file.Printf("\n");
            }};
}

// ---- Timers ----

MapSectionKey WorldTimer(const char* keyword, MapRule<int64_t> MapSettings::*field, int64_t WorldState::*timer) {
    return {keyword, [field](Reading& in) { ReadValue(in.reader, in.map.*field); },
            [=](FileStruct& file, const MapStruct& map) {
                const WorldState* world = GetCurrentWorld();
                WriteValue(file, keyword, world ? world->*timer : (map.*field).Value);
                file.Printf("\n");
            }};
}

// What is named after a map is written by the maps of its folder alone: its campaign goes on with it.
bool IsResultOfOthers(const std::filesystem::path& result, const std::string& played) {
    auto find = [](const std::string& map) { return FindFile(map.c_str(), {}, false); };
    auto folderOf = [](const FoundFile& map) { return std::filesystem::path(FoldName(map.name)).parent_path(); };
    const FoundFile map = find(result.parent_path() / result.stem());
    return map && folderOf(map) != folderOf(find(played));
}

void ReadScenarioInfo(Reading& in) {
    const std::string played = in.setup ? in.setup->MapPath : "";
    in.map.ScenarioInfo = ScenarioInfo::Read(in.reader, played.c_str());
    std::string& result = in.map.ScenarioInfo->ResultFileName;
    const std::filesystem::path name = FoldName(result);
    if (name.extension() != ".RESULT")
        CheckNameFromMap(result);
    else if (in.newGame && IsResultOfOthers(name, played))
        result = played + ".result";
}

void ReadModifications(Reading& in) {
    while (in.reader.MatchKeyword("mod")) {
        MapModification edit{};
        for (int32_t* part : {&edit.column, &edit.row, &edit.terrainClass, &edit.area}) ReadValue(in.reader, *part);
        if (in.reader.MatchKeyword("wmap")) ReadValue(in.reader, edit.layer);
        in.map.Modifications.push_back(edit);
    }
}

void WriteModifications(FileStruct& file, const MapStruct& map) {
    file.Printf("Modifications\n");
    for (const MapModification& edit : map.Modifications)
        file.Printf("  mod %d %d %d %d wmap %d\n", edit.column, edit.row, edit.terrainClass, edit.area, edit.layer);
}

// ---- The table ----

std::vector<MapSectionKey> MakeKeys() {
    using M = MapStruct;
    auto writeNothing = nullptr;
    return {
        {"MAP", [](Reading&) {},
         [](FileStruct& file, const M& map) {
             if (map.NameTextId != -1)
                 file.Printf("MAP Name ID %d\n\n", map.NameTextId);
             else
                 file.Printf("MAP Name \"%s\"\n\n", EscapeQuotedText(map.Name).c_str());
         }},
        {"Name", [](Reading& in) { in.map.NameTextId = in.reader.ReadLocalizedText("Name", in.map.Name); },
         writeNothing, true},
        {"Description",
         [](Reading& in) { in.map.DescriptionTextId = in.reader.ReadLocalizedText("Description", in.map.Description); },
         writeNothing, true},
        {"Restrictions",
         [](Reading& in) {
             ViewRestrictions limits = ReadRestrictions(in.reader);
             in.map.MinScale = limits.MinScale;
             in.map.MaxScale = limits.MaxScale;
             in.map.CenterX = limits.CenterX;
             in.map.CenterY = limits.CenterY;
             in.map.ShiftX = limits.ShiftX;
             in.map.ShiftY = limits.ShiftY;
         },
         [](FileStruct& file, const M& map) {
             file.Printf("Restrictions MinScale %f MaxScale %f CenterX %f CenterY %f ShiftX %f ShiftY %f\n\n",
                         map.MinScale, map.MaxScale, map.CenterX, map.CenterY, map.ShiftX, map.ShiftY);
         }},
        {"MapSpecificMod", ReadMapSpecificMod,
         [](FileStruct& file, const M& map) { WriteName(file, "MapSpecificMod", map.MapSpecificMod); }},
        {"EditSVG", ReadEditSvg},
        WaterMap("WaterMap", WaterLayer),
        WaterMap("WaterMapNoIce", SubmergedLayer),
        WaterMap("WaterMapLand", LandLayer),
        {"ConditionalWaterMap", ReadConditionalWaterMap,
         [](FileStruct& file, const M& map) { WriteName(file, "ConditionalWaterMap", map.ConditionalWaterMap); }},
        {"TerrainTypeMap", [](Reading& in) { in.map.TerrainTypeMap = TerrainTypeMap::Read(in.reader, in.setupRead); },
         [](FileStruct& file, const M& map) {
             if (map.TerrainTypeMap) map.TerrainTypeMap->Write(file);
         }},
        {"LandingPairs", ReadLandingPairsKey,
         [](FileStruct& file, const M& map) { WriteName(file, "LandingPairs", map.LandingPairs); }},
        {"HeightMap", ReadHeightMapKey,
         [](FileStruct& file, const M& map) { WriteName(file, "HeightMap", map.HeightMap); }},
        {"TextureMap", ReadTextureMap, WriteTextureMap},
        ShaderPair("MapShader", &M::MapShaderNames, &M::MapShader),
        ShaderPair("TerrainShader", &M::TerrainShaderNames, &M::TerrainShader),
        ShaderPair("UnitShader", &M::UnitShaderNames, &M::UnitShader),
        ShaderPair("SilhouetteShader", &M::SilhouetteShaderNames, &M::SilhouetteShader),
        {"EdgesMap", [](Reading& in) { in.map.EdgesMap = in.reader.ReadString(); },
         [](FileStruct& file, const M& map) { WriteName(file, "EdgesMap", map.EdgesMap); }},
        {"Default", [](Reading& in) { in.map.ReadDefaultLists(in.reader, in.setupRead); }, WriteDisabledTechnologies,
         false, true},
        {"AvailablePoints", ReadAvailablePoints},
        {"ScenarioInfo", ReadScenarioInfo,
         [](FileStruct& file, const M& map) {
             if (!map.ScenarioInfo) return;
             map.ScenarioInfo->Write(file);
             file.Printf("\n");
         }},
        {"OwnershipMap", ReadOwnershipMap, WriteOwnershipMap},
        {"Alliance", ReadAlliances, WriteAlliances, false, true},
        {"AIVoting", [](Reading& in) { ReadAIVotingEntries(in.reader); },
         [](FileStruct& file, const M&) { WriteAIVotingEntries(file); }, true, true},
        {"BannedTechnologies", ReadBannedTechnologies,
         [](FileStruct& file, const M& map) {
             WriteTechnologyNames(file, "  BannedTechnologies\n",
                                  {map.BannedTechnologies.begin(), map.BannedTechnologies.end()});
         }},
        {"Cities", ReadCitiesKey, WriteCities},
        {"AICache", ReadAICacheKey, [](FileStruct& file, const M& map) { WriteName(file, "AICache", map.AICache); }},
        {"AIDisabled",
         [](Reading& in) {
             if (!in.setupRead) in.map.AIDisabled = true;
         },
         [](FileStruct& file, const M& map) {
             if (map.AIDisabled) file.Printf("AIDisabled\n\n");
         }},
        {"DefaultEnemy", ReadDefaultEnemy, writeNothing, false, true},
        {"DefaultAlly",
         [](Reading& in) {
             for (int i = 0; i < 2; i++) GetPlayerIndexById(in.reader.ReadString(), true);
         },
         writeNothing, false, true},

        Value("GlobalPollution", &M::GlobalPollution),
        Value("TicksWithoutWarheads", &M::TicksWithoutWarheads),
        Value("TicksWithoutWarheadsForPlayer", &M::TicksWithoutWarheadsForPlayer),
        Value("NuclearWarningPlayed", &M::NuclearWarningPlayed),
        ReadOnly("MapShiftX", &M::MapShiftX),
        ReadOnly("MapShiftY", &M::MapShiftY),
        Value("MapScale", &M::MapScale),
        {"MapShiftXRel", [](Reading& in) { in.map.MapShiftX = in.reader.ReadFloat() * DisplaySize.width; },
         [](FileStruct& file, const M& map) {
             file.Printf("MapShiftXRel %f\n", map.MapShiftX / std::max(1, DisplaySize.width));
         }},
        {"MapShiftYRel", [](Reading& in) { in.map.MapShiftY = in.reader.ReadFloat() * DisplaySize.height; },
         [](FileStruct& file, const M& map) {
             file.Printf("MapShiftYRel %f\n\n", map.MapShiftY / std::max(1, DisplaySize.height));
         }},
        Value("CameraFollowMeUnitUID", &M::CameraFollowMeUnitUID),
        Value("GlobeView", &M::GlobeView),
        Value("DrawOwnershipOverlay", &M::DrawOwnershipOverlay),
        Value("DrawRadarCoverage", &M::DrawRadarCoverage),
        Value("DrawRadarCoverageForAllies", &M::DrawRadarCoverageForAllies),
        Value("CoverageBitScale", &M::CoverageBitScale),
        Value("DrawOverlayType", &M::DrawOverlayType),
        ReadOnly("DrawTerrainTypeOverlay", &M::DrawOverlayType),
        Clamped("DrawInternalBorders", &M::DrawInternalBorders, 2),
        Clamped("DynamicBorderScaling", &M::DynamicBorderScaling, 1),
        {"UIToUse",
         [](Reading& in) {
             in.map.UIToUse = in.reader.ReadString();
             Happened.skinChosen(in.map.UIToUse.c_str());
         },
         [](FileStruct& file, const M& map) { WriteName(file, "UIToUse", map.UIToUse); }},
        Value("MinDiscolorZoom", &M::MinDiscolorZoom, "  "),
        Value("MaxDiscolorZoom", &M::MaxDiscolorZoom),
        {"SpecularHighlight", [](Reading& in) { in.reader.ReadBoolValue(); },
         [](FileStruct& file, const M& map) {
             WriteValue(file, "SpecularHighlight", map.SpecularHighlight);
             file.Printf("\n");
         }},
        ColourValue<false>("SpecularColor", &M::SpecularColor),
        Value("UseAtmoGlow", &M::UseAtmoGlow),
        ColourValue<true>("AtmoGlow", &M::AtmoGlow),
        Value("OwnershipOverlayAlpha", &M::OwnershipOverlayAlpha),
        Value("MapContrastAdjustment", &M::MapContrastAdjustment),
        Value("UnitsInPlayerColor", &M::UnitsInPlayerColor, "\n\n"),
        Value("UnitScaling", &M::UnitScaling),
        Value("CityScaling", &M::CityScaling),
        Value("ExplosionScaling", &M::ExplosionScaling, "\n\n"),
        Value("OrdersScaling", &M::OrdersScaling, "\n\n"),
        Value("DrawZoomHelper", &M::DrawZoomHelper),
        Value("StartHelperZoom", &M::StartHelperZoom),
        Value("MinUnitZoom", &M::MinUnitZoom),
        Value("MaxUnitZoom", &M::MaxUnitZoom),
        Value("MinExplosionZoom", &M::MinExplosionZoom),
        Value("MaxExplosionZoom", &M::MaxExplosionZoom),
        Value("ZoomFadeLimit", &M::ZoomFadeLimit),
        Value("ZoomFadePower", &M::ZoomFadePower),
        Value("ZoomFadePowerExtra", &M::ZoomFadePowerExtra),
        Value("MinHelperTransparency", &M::MinHelperTransparency),
        Value("FullHelperZoomTime", &M::FullHelperZoomTime, "\n\n"),
        ColourValue<true>("HelperColor", &M::HelperColor),
        {"UnitMips",
         [](Reading& in) {
             bool on = in.reader.ReadBoolValue();
             if (!in.setupRead) UnitMips = on;
         },
         [](FileStruct& file, const M&) {
             if (UnitMips) file.Printf("UnitMips true\n\n");
         }},
        {"DrawPollution", [](Reading& in) { ReadValue(in.reader, in.map.DrawPollution); },
         [](FileStruct& file, const M& map) {
             if (!map.DrawPollution) file.Printf("DrawPollution false\n\n");
         }},
        {"UnitFilter",
         [](Reading& in) {
             if (!in.map.UnitFilter) in.map.UnitFilter = std::make_unique<UnitFilter>();
             in.map.UnitFilter->Read(in.reader);
         },
         [](FileStruct& file, const M& map) {
             if (map.UnitFilter) map.UnitFilter->Write(file);
         }},
        {"Modifications", ReadModifications, WriteModifications},

        Value("MIN_POSITIONING_DISTANCE", &M::MIN_POSITIONING_DISTANCE, "\n\n"),
        Value("BOARD_TOLERANCE", &M::BOARD_TOLERANCE, "\n\n"),
        Value("AIR_BOARD_TOLERANCE", &M::AIR_BOARD_TOLERANCE, "\n\n"),
        Value("GROUND_BOARD_TOLERANCE", &M::GROUND_BOARD_TOLERANCE, "\n\n"),
        Value("HOST_TOLERANCE", &M::HOST_TOLERANCE, "\n\n"),
        Value("MIN_SHORE_DIST", &M::MIN_SHORE_DIST),
        Value("MIN_BORDER_DIST", &M::MIN_BORDER_DIST),
        Value("SHORE_VERTICAL_SHIFT", &M::SHORE_VERTICAL_SHIFT),
        Value("BORDER_VERTICAL_SHIFT", &M::BORDER_VERTICAL_SHIFT, "\n\n"),
        Value("MinKilledToReport", &M::MinKilledToReport, "\n\n"),

        {"ScoringMode", [](Reading& in) { in.map.ScoringMode.Give(ReadScoringMode(in.reader)); },
         [](FileStruct& file, const M& map) { file.Printf("ScoringMode %d\n", map.ScoringMode.Value); }},
        {"AIDifficulty", [](Reading& in) { in.map.Difficulty.Give(ReadDifficulty(in.reader)); }},
        Value("ScoreByKillCoeff", &M::ScoreByKillCoeff),
        Value("ScoreByLossCoeff", &M::ScoreByLossCoeff),
        Value("ScoreByPollutionCoeff", &M::ScoreByPollutionCoeff),
        Value("ScoreByOccupationCoeff", &M::ScoreByOccupationCoeff),
        Value("ScoreByTerritoryLossCoeff", &M::ScoreByTerritoryLossCoeff),
        Value("PollutionSpeedCoeff", &M::PollutionSpeedCoeff),
        Value("TimeToFinish", &M::TimeToFinish),
        {"ScenarioTotalScore", [](Reading& in) { ReadValue(in.reader, in.map.ScenarioTotalScore); },
         [](FileStruct& file, const M& map) {
             if (map.ScenarioTotalScore > 0) file.Printf("ScenarioTotalScore %d\n", map.ScenarioTotalScore);
         }},
        Ignored("ScoringFrom", true),
        WorldTimer("PeaceTimer", &M::PeaceTimer, &WorldState::peaceTimer),
        {"LimitedModeDisabledMissiles", ReadBannedMissiles, WriteBannedMissiles},
        {"DisabledForAIMissiles", ReadMissilesDisabledForAI, WriteMissilesDisabledForAI},
        WorldTimer("NoNukesTimer", &M::NoNukesTimer, &WorldState::noNukesTimer),
        Value("PeaceTimerAddedNum", &M::PeaceTimerAddedNum),
        Value("NoNukeTimerAddedNum", &M::NoNukeTimerAddedNum),
        Ignored("ConfigurableTimer", true),
        Value("TimeToAutoDeploy", &M::TimeToAutoDeploy),
        Value("TimeToFullProductionAfterOccupation", &M::TimeToFullProductionAfterOccupation),
        Value("CeasefireTimeout", &M::CeasefireTimeout),
        Value("PeaceTreatyTimeout", &M::PeaceTreatyTimeout),
        Value("MinPartnershipTimeToPermanentAlliance", &M::MinPartnershipTimeToPermanentAlliance),
        Value("CountdownTrigger", &M::CountdownTrigger),
        Value("NoPlayerGameSpeed", &M::NoPlayerGameSpeed),
        Value("ProductionDegradesWithLosses", &M::ProductionDegradesWithLosses),
        Value("LimitedProductionBenefitFromExpansion", &M::LimitedProductionBenefitFromExpansion),
        Value("AllowAlliances", &M::AllowAlliances),
        Value("AllowInstantTechSharing", &M::AllowInstantTechSharing),
        Value("GenevaRequiresConsensus", &M::GenevaRequiresConsensus),
        Value("AggressiveAISettings", &M::AggressiveAISettings),
        Value("PredefinedTeams", &M::PredefinedTeams),
        Value("AllowBuildingOnAlliedTerritory", &M::AllowBuildingOnAlliedTerritory),
        Value("OccupationThreshold", &M::OccupationThreshold),
        Value("RegionDestructionThreshold", &M::RegionDestructionThreshold),
        Value("AutoSurrenderThreshold", &M::AutoSurrenderThreshold),
        Value("GlobalProductionBoost", &M::GlobalProductionBoost),
        Value("GlobalScienceBoost", &M::GlobalScienceBoost),
        Value("GlobalEspionageBoost", &M::GlobalEspionageBoost),
        {"DisableMaxRangeOptimization", [](Reading& in) { ReadValue(in.reader, in.map.DisableMaxRangeOptimization); },
         [](FileStruct& file, const M& map) {
             if (map.DisableMaxRangeOptimization) file.Printf("DisableMaxRangeOptimization true\n");
         }},
        Value("AutoSlowDownAllowed", &M::AutoSlowDownAllowed),
        {"UseIntermediatePointForInvasion", [](Reading& in) { ReadValue(in.reader, UseIntermediatePointForInvasion); },
         [](FileStruct& file, const M&) {
             WriteValue(file, "UseIntermediatePointForInvasion", UseIntermediatePointForInvasion);
             file.Printf("\n");
         }},
        {"ProcessBorders", ReadProcessBorders},
    };
}

}  // namespace

std::span<const MapSectionKey> MapSectionKeys() {
    static const std::vector<MapSectionKey> keys = MakeKeys();
    return keys;
}
