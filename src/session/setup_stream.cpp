#include "session/setup_stream.h"

#include <algorithm>
#include <cmath>

#include "core/failure.h"
#include "core/log.h"
#include "core/text/text.h"
#include "rules/missiles/missile_list.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/registry.h"
#include "rules/units/unit_type.h"
#include "session/files/player_stream.h"
#include "session/files/stream_file.h"
#include "session/game_modes.h"
#include "session/rule_editing.h"
#include "state/count_limits.h"
#include "state/map/map_settings.h"
#include "state/snapshot_version.h"
#include "state/world_state.h"

// ---- Lists ----

namespace {

constexpr size_t CountEntryBits = 64, NameBits = 16;

// Hands each id and count of a list to `take`.
template <class Take>
void ReadCountEntries(BitStream& stream, Take take) {
    uint32_t entries = 0;
    if (!stream.ReadCount(entries, CountEntryBits)) return;
    for (int32_t id, count; entries-- && stream.ReadInt32(id) && stream.ReadInt32(count);) take(id, count);
}

// A type may have several entries.
void AddWithinLimit(int32_t& total, int32_t count) {
    total = int32_t(std::clamp<int64_t>(int64_t{total} + count, -MostInReserve, MostInReserve));
}

void WriteMissileIds(BitStream& stream, const std::vector<int32_t>& ids) {
    stream.WriteUInt16(uint16_t(ids.size()));
    for (int32_t id : ids) stream.WriteUInt32(uint32_t(id));
}

std::vector<int32_t> ReadMissileIds(BitStream& stream) {
    std::vector<int32_t> ids;
    uint16_t count = 0;
    stream.ReadUInt16(count);
    for (int32_t id; count-- && stream.ReadInt32(id);) ids.push_back(id);
    return ids;
}

}  // namespace

void WriteUnitCountList(BitStream& stream, const UnitTypeCountList& list) {
    stream.WriteUInt32(uint32_t(list.size()));
    for (const UnitTypeCountNode& entry : list) {
        stream.WriteUInt32(entry.type ? uint32_t(entry.type->Id) : 0);
        stream.WriteUInt32(uint32_t(entry.count));
    }
}

void WriteMissileCountList(BitStream& stream, const MissileList& list) {
    stream.WriteUInt32(uint32_t(list.size()));
    for (const MissileLoadEntry& entry : list) {
        stream.WriteUInt32(entry.type ? uint32_t(entry.type->Id) : 0);
        stream.WriteUInt32(uint32_t(entry.Count));
    }
}

void WriteTechnologyList(BitStream& stream, const TechnologyLinkList& list, bool withValues) {
    stream.WriteUInt32(uint32_t(list.size()));
    for (const TechnologyLink& link : list) {
        stream.WriteString(link.technology->name);
        if (withValues) stream.WriteFloat(link.value);
    }
}

void ReadUnitCountList(BitStream& stream, UnitTypeCountList& list) {
    list.clear();
    ReadCountEntries(stream, [&](int32_t id, int32_t count) {
        UnitType* type = FindUnitTypeById(id);
        if (!type || type->CompanionMissile || type == CityUnitType) return;  // weapons have a list of their own
        AddWithinLimit(AddUnitTypeCount(list, type, 0)->count, count);
    });
}

void ReadMissileCountList(BitStream& stream, MissileList& list) {
    list.clear();
    ReadCountEntries(stream, [&](int32_t id, int32_t count) {
        if (MissileType* type = FindMissileTypeById(id)) AddWithinLimit(AddMissilesToList(list, type, 0)->Count, count);
    });
}

bool ReadTechnologyList(BitStream& stream, TechnologyLinkList& list, bool withValues) {
    list.clear();
    uint32_t entries = 0, unknown = 0;
    if (!stream.ReadCount(entries, NameBits)) return true;
    for (std::string name; entries-- && stream.ReadString(name);) {
        float value = 0;
        if (withValues) stream.ReadFloat(value);
        Technology* technology = FindTechnologyByName(name, false);
        if (!technology && !unknown++) LogWarning("Technology not found %s\n", name.c_str());
        if (technology && !IsTechnologyListed(list, *technology)) list.push_back({technology, value});
    }
    return unknown == 0;
}

void WriteDistributionLists(BitStream& stream, const DistributionLists& lists) {
    WriteUnitCountList(stream, lists.units);
    WriteMissileCountList(stream, lists.missiles);
    WriteTechnologyList(stream, lists.technologies, true);
}

void ReadDistributionLists(BitStream& stream, DistributionLists& lists) {
    ReadUnitCountList(stream, lists.units);
    ReadMissileCountList(stream, lists.missiles);
    ReadTechnologyList(stream, lists.technologies, true);
}

void WriteMissileMarks(BitStream& stream) {
    std::vector<int32_t> ids;
    for (const MissileType* type : MissileTypes())
        if (type->ChosenInWorld[CurrentWorldHalf()]) ids.push_back(type->Id);
    WriteMissileIds(stream, ids);
}

void ReadMissileMarks(BitStream& stream) {
    for (MissileType* type : MissileTypes()) type->ChosenInWorld.fill(false);
    for (int32_t id : ReadMissileIds(stream))
        if (MissileType* type = FindMissileTypeById(id)) type->ChosenInWorld.fill(true);
}

// ---- The whole set-up ----

namespace {

constexpr uint32_t MarkerWithSideLists = 0xFFFFFFFF, MarkerWithoutSideLists = 0x7FFFFFFF;
constexpr uint8_t SidesOfOldStreams = 7;
constexpr size_t MaxMapPathBytes = 511;

struct RegionOwners {
    uint8_t index = 0;
    int8_t owner = -1, originalOwner = -1;
};

// What the stream holds beside the set-up's own fields.
struct StreamExtras {
    bool sideLists = true;
    uint8_t sides = GameParameters::Sides;
    bool hasRegions = false;
    bool originalOwners = true;
    std::vector<RegionOwners> regions;
    NamePairList renames;
    std::vector<int32_t> disabledMissiles;
};

bool Holds(const BitExchange& form, SnapshotField field) { return form.Writing() || !AbsentSnapshotFields[field]; }

template <class... Values>
void Numbers(BitExchange& form, Values&... values) {
    (form(values), ...);
}

template <class... Values>
void Bits(BitExchange& form, Values&... values) {
    (form.Bit(values), ...);
}

void ExchangeHead(BitExchange& form, GameParameters& setup, StreamExtras& extras) {
    uint32_t marker = extras.sideLists ? MarkerWithSideLists : MarkerWithoutSideLists;
    Numbers(form, setup.MapPath, setup.SidesInGame, marker);
    extras.sideLists = marker != MarkerWithoutSideLists;
    if (marker == MarkerWithSideLists || marker == MarkerWithoutSideLists) {
        Numbers(form, extras.sides, setup.ComputerSides);
    } else {
        extras.sides = SidesOfOldStreams;
        setup.ComputerSides.bits = marker;
    }
}

void ExchangeLeaders(BitExchange& form, GameParameters& setup, int sides) {
    for (int side = 0; side < sides; side++) {
        form(setup.SideColourSlots[side]);
        if (form.Writing())
            WritePortraitAndIconStream(PlayerTable[side], form.Stream());
        else
            ReadPortraitAndIconStream(PlayerTable[side], form.Stream());
        setup.SidePortraits[side] = PlayerTable[side].Portrait;
    }
}

void ExchangeLists(BitExchange& form, GameParameters& setup, const StreamExtras& extras) {
    BitStream& stream = form.Stream();
    for (int side = 0; extras.sideLists && side < extras.sides; side++)
        form.Writing() ? WriteDistributionLists(stream, setup.Side[side])
                       : ReadDistributionLists(stream, setup.Side[side]);
    form.Writing() ? WriteTechnologyList(stream, setup.DisabledTechnologies, false)
                   : void(ReadTechnologyList(stream, setup.DisabledTechnologies, false));
}

void ExchangeRegionLayout(BitExchange& form, StreamExtras& extras) {
    form.Bit(extras.hasRegions);
    if (!extras.hasRegions) return;
    extras.originalOwners = Holds(form, SnapshotSetupOriginalOwners);
    auto owners = [&](BitExchange&, RegionOwners& region) {
        form(region.index);
        form.As<uint8_t>(region.owner);
        if (extras.originalOwners) form.As<uint8_t>(region.originalOwner);
    };
    form.List(extras.regions, owners, 16);
    auto names = [&](BitExchange&, NamePair& rename) { Numbers(form, rename.From, rename.To); };
    form.List(extras.renames, names, 2 * NameBits);
}

// All that follows the head.
void ExchangeBody(BitExchange& form, GameParameters& setup, StreamExtras& extras) {
    ExchangeLeaders(form, setup, extras.sides);
    Numbers(form, setup.ScoringMode, setup.AIDifficulty);
    form.Bit(setup.StartInAlliance);
    Numbers(form, setup.TotalPointsToDistribute, setup.MinAllowedRating, setup.PauseTime, setup.TimeToFinish,
            setup.TimeToAutoDeploy, setup.TimeToFullProductionAfterOccupation, setup.CeasefireTimeout,
            setup.PeaceTreatyTimeout, setup.MinPartnershipTimeToPermanentAlliance, setup.CountdownTrigger,
            setup.ContaminationSpeed);
    Bits(form, setup.AllowObservers, setup.EqualizePopulation, setup.RandomSide, setup.AllowAlliances,
         setup.AutoSlowDownAllowed, setup.PredefinedTeams, setup.RatedMatch, setup.DisableMaxRangeOptimization);
    for (int side = 0; setup.PredefinedTeams && side < extras.sides; side++) form(setup.SideTeams[side]);
    ExchangeLists(form, setup, extras);

    form.Bit(setup.ProductionDegradesWithLosses);
    if (Holds(form, SnapshotSetupLimitedExpansion))
        form.Bit(setup.LimitedProductionBenefitFromExpansion);
    else
        setup.LimitedProductionBenefitFromExpansion = false;
    form.Bit(setup.AllowBuildingOnAlliedTerritory);
    Numbers(form, setup.PeaceTimer, setup.NoNukesTimer, setup.MaxPointsToDistribute);
    bool tournament = !setup.TournamentId.empty();
    form.Bit(tournament);
    if (tournament) form(setup.TournamentId);
    ExchangeRegionLayout(form, extras);
    form.Bit(setup.EqualizeGDP);
    if (form.Writing())
        WriteMissileIds(form.Stream(), extras.disabledMissiles);
    else
        setup.UnresolvedDisabledMissiles = ReadMissileIds(form.Stream());

    Numbers(form, setup.OccupationThreshold, setup.MapTechLevel, setup.TechLevel, setup.AutoSurrenderThreshold,
            setup.ScenarioTotalScore);
    if (Holds(form, SnapshotSetupTechSharing)) Bits(form, setup.AllowInstantTechSharing, setup.AggressiveAISettings);
    if (Holds(form, SnapshotSetupConsensus)) {
        form.Bit(setup.GenevaRequiresConsensus);
        form(setup.RegionDestructionThreshold);
    }
    if (Holds(form, SnapshotSetupBoosts))
        Numbers(form, setup.GlobalProductionBoost, setup.GlobalScienceBoost, setup.GlobalEspionageBoost);
}

// Whether every value that indexes a table stays inside it.
bool IsSound(const GameParameters& setup, const StreamExtras& extras) {
    auto isOwner = [](int8_t owner) { return owner >= -1 && owner < GameParameters::Sides; };
    auto isRegion = [&](const RegionOwners& region) { return isOwner(region.owner) && isOwner(region.originalOwner); };
    return std::ranges::max(setup.SideColourSlots) < GameParameters::Sides &&
           std::ranges::max(setup.SideTeams) <= GameParameters::ObserversTeam && setup.AIDifficulty >= 0 &&
           setup.AIDifficulty < GameParameters::Difficulties && extras.regions.size() <= MaxRegions &&
           std::ranges::all_of(extras.regions, isRegion);
}

void TakeRegionLayout(GameParameters& setup, const StreamExtras& extras) {
    if (!extras.hasRegions) return setup.Regions.clear();
    if (setup.Regions.empty()) {
        try {
            const GuardedLoad guard;  // the stream may name any file
            setup.LoadMultiCountryDescription();
        } catch (const DataError& error) {
            LogWarning("%s\n", error.what());
            setup.Regions.clear();
        }
    }
    bool unknownMap = setup.Regions.empty();
    for (const RegionOwners& entry : extras.regions) {
        size_t position = unknownMap ? setup.Regions.size() : entry.index;
        if (unknownMap) setup.Regions.emplace_back(std::make_unique<Region>())->Init(int(position), "tmp");
        if (position >= setup.Regions.size()) continue;
        setup.Regions[position]->Owner = entry.owner;
        if (extras.originalOwners) setup.Regions[position]->OriginalOwner = entry.originalOwner;
    }
    setup.RemapEntries.insert(setup.RemapEntries.begin(), extras.renames.rbegin(), extras.renames.rend());
}

}  // namespace

void GameParameters::Write(BitStream& stream, bool withSideLists) {
    StreamExtras extras;
    extras.sideLists = withSideLists;
    extras.hasRegions = !Regions.empty();
    for (const auto& region : Regions)
        extras.regions.push_back({uint8_t(region->Index), int8_t(region->Owner), int8_t(region->OriginalOwner)});
    extras.renames = RemapEntries;
    extras.disabledMissiles = UnresolvedDisabledMissiles;
    for (const MissileLoadEntry& entry : DisabledMissiles)
        if (entry.type) extras.disabledMissiles.push_back(entry.type->Id);

    BitExchange form = BitExchange::Writer(stream);
    ExchangeHead(form, *this, extras);
    ExchangeBody(form, *this, extras);
}

bool GameParameters::Read(BitStream& stream) {
    GameParameters read;
    read.TechLevel = TechLevel;
    read.MapTechLevel = MapTechLevel;
    read.ScenarioTotalScore = ScenarioTotalScore;
    StreamExtras extras;
    BitExchange form = BitExchange::Reader(stream);
    ExchangeHead(form, read, extras);
    if (extras.sides > Sides) return false;
    ExchangeBody(form, read, extras);
    if (!IsSound(read, extras)) return false;

    read.MapPath.resize(CutText(read.MapPath, MaxMapPathBytes).size());
    read.GrantedTechnologies = std::move(GrantedTechnologies);
    if (EqualNoCase(read.MapPath, MapPath)) read.Regions = std::move(Regions);  // another map has regions of its own
    if (!extras.sideLists) {
        read.Wanted = std::move(Wanted);
        read.Working = std::move(Working);
        read.Side = std::move(Side);
    }
    TakeRegionLayout(read, extras);
    *this = std::move(read);
    return true;
}

void GameParameters::ResolveDisabledMissiles() {
    for (int32_t id : std::exchange(UnresolvedDisabledMissiles, {}))
        if (MissileType* type = FindMissileTypeById(id)) DisabledMissiles.emplace_back(type, 1);
}

// ---- Presets ----

constexpr int32_t PresetMarker = -2;
constexpr int32_t OldestPresetVersion = 10005;

void GameParameters::SavePreset(std::string_view name, FileStruct& file) {
    BitStream stream;
    Write(stream, false);
    WritePresetName(file, name);
    for (int32_t value : {PresetMarker, GetGameModeText(), DataVersion}) WriteFileInt(file, value);
    WriteFileStream(file, stream);
}

bool GameParameters::LoadPreset(FileStruct& file) {
    int32_t marker, mode, version, length;
    std::vector<uint8_t> bytes;
    if (!SkipPresetName(file) || !ReadFileInt(file, marker) || marker != PresetMarker) return false;
    if (!ReadFileInt(file, mode) || mode != GetGameModeText()) return false;
    if (!ReadFileInt(file, version) || version < OldestPresetVersion) return false;
    if (!ReadFileInt(file, length) || !ReadFileBytes(file, length, bytes)) return false;
    BitStream stream(bytes.data(), bytes.size());
    return Read(stream);
}

// ---- The snapshot of the lists ----

void GameParameters::SaveDistributionSnapshot() {
    DistributionSnapshot = std::make_unique<BitStream>();
    BitStream& stream = *DistributionSnapshot;
    for (const DistributionLists& lists : Side) WriteDistributionLists(stream, lists);
    WriteDistributionLists(stream, Wanted);
    WriteDistributionLists(stream, Working);
    WriteTechnologyList(stream, DisabledTechnologies, false);
    WriteMissileCountList(stream, DisabledMissiles);
    stream.WriteUInt32(uint32_t(TechLevel));
    stream.WriteUInt32(uint32_t(ScenarioTotalScore));
}

void GameParameters::RestoreDistributionSnapshot() {
    if (!DistributionSnapshot) return;
    BitStream& stream = *DistributionSnapshot;
    stream.SetReadPosition(0);
    for (DistributionLists& lists : Side) ReadDistributionLists(stream, lists);
    ReadDistributionLists(stream, Wanted);
    ReadDistributionLists(stream, Working);
    ReadTechnologyList(stream, DisabledTechnologies, false);
    ReadMissileCountList(stream, DisabledMissiles);
    stream.ReadInt32(TechLevel);
    stream.ReadInt32(ScenarioTotalScore);
}
