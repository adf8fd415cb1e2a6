#include "menus/setup/distribution_presets.h"

#include "core/files/crc32.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/unit_type.h"
#include "session/distribution.h"
#include "session/files/stream_file.h"
#include "session/game_modes.h"
#include "session/setup_stream.h"

constexpr int32_t Marker = -1;

uint32_t ComputeDistributionChecksum() {
    BitStream prices;
    for (const UnitType* type : UnitTypes()) {
        prices.WriteUInt32(uint32_t(type->Id));
        prices.WriteFloatMilli(type->ProductionCost);
    }
    for (const MissileType* type : MissileTypes()) {
        prices.WriteUInt32(uint32_t(type->Id));
        prices.WriteFloatMilli(type->CompanionUnitType ? type->CompanionUnitType->ProductionCost
                                                       : type->ProductionCost);
    }
    for (const Technology* technology : Technologies.all) {
        prices.WriteUInt16(technology->uid);
        prices.WriteFloatMilli(technology->points);
    }
    return ComputeBitStreamCrc(prices);
}

void WriteDistributionPreset(FileStruct& file, std::string_view name, const DistributionLists& lists) {
    BitStream stream;
    WriteDistributionLists(stream, lists);
    WritePresetName(file, name);
    for (int32_t value : {Marker, GetGameModeText(), Marker, int32_t(ComputeDistributionChecksum())})
        WriteFileInt(file, value);
    WriteFileStream(file, stream);
}

bool ReadDistributionPreset(FileStruct& file, const GameParameters& setup, DistributionLists& lists) {
    int32_t marker, mode, length, checksum = 0;
    std::vector<uint8_t> bytes;
    if (!SkipPresetName(file) || !ReadFileInt(file, marker) || marker != Marker) return false;
    if (!ReadFileInt(file, mode) || mode != GetGameModeText() || !ReadFileInt(file, length)) return false;
    // Older files have the length here, and no checksum.
    if (length == Marker && !(ReadFileInt(file, checksum) && ReadFileInt(file, length))) return false;
    if (uint32_t(checksum) != ComputeDistributionChecksum() || !ReadFileBytes(file, length, bytes)) return false;

    BitStream stream(bytes.data(), bytes.size());
    DistributionLists read;
    ReadUnitCountList(stream, read.units);
    ReadMissileCountList(stream, read.missiles);
    // The checksum covers no names.
    if (!ReadTechnologyList(stream, read.technologies, true) || stream.Exhausted()) return false;
    std::erase_if(read.technologies,
                  [&](const TechnologyLink& link) { return IsGrantedAtTechLevel(*link.technology, setup.TechLevel); });
    FitSideDistribution(setup, setup.SelectedSide, read);
    lists = std::move(read);
    return true;
}
