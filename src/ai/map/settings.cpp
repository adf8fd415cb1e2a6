/*
 * Reads the settings in a fixed order of stages: placement names, single settings, quotas of
 * points, then distance bands. Each stage repeats while its keywords match, so the first word that
 * belongs to a later stage ends it. Fields that aren't mentioned keep their defaults, and one
 * setting goes straight into the map instead of the returned settings.
 */
#include "ai/map/settings.h"

#include <algorithm>

#include "core/text/parser.h"
#include "state/map/map_struct.h"
#include "state/player.h"

namespace {

constexpr int NormalQuota = 60;

bool ReadSetting(Parser& reader, AIMapSettings& settings, MapStruct& map) {
    auto whole = [&](const char* key, auto& value) {
        if (!reader.MatchKeyword(key)) return false;
        value = static_cast<int>(reader.ReadInt());
        return true;
    };
    auto real = [&](const char* key, float& value) {
        if (!reader.MatchKeyword(key)) return false;
        value = reader.ReadFloat();
        return true;
    };
    int threads;  // the scheduler decides
    // The chain stops at the first keyword that matches, so one call reads at most one setting.
    // The number after MAX_THREADS is consumed but not kept.
    return whole("MAX_THREADS", threads) || whole("MIN_AI_LAND_POINTS", settings.MIN_AI_LAND_POINTS) ||
           whole("MIN_AI_SEA_POINTS", settings.MIN_AI_SEA_POINTS) ||
           whole("MIN_AI_SHORE_POINTS", settings.MIN_AI_SHORE_POINTS) ||
           whole("MIN_POSITIONING_DISTANCE", map.MIN_POSITIONING_DISTANCE) ||
           whole("MISSILE_DEFENCE_DIST", settings.MISSILE_DEFENCE_DIST) ||
           whole("SATELLITE_RANGE", settings.SATELLITE_RANGE) || whole("WATER_SEGMENT", settings.WATER_SEGMENT) ||
           real("BORDER_DIST", settings.BORDER_DIST) || real("WIDE_BORDER_DIST", settings.WIDE_BORDER_DIST) ||
           real("WIDE_BORDER_MIN_DIST", settings.WIDE_BORDER_MIN_DIST) || real("SHORE_DIST", settings.SHORE_DIST) ||
           real("INLAND_SHORE_DIST", settings.INLAND_SHORE_DIST);
}

int ReadCategory(Parser& reader) {
    // The result indexes the quotas and picks a bit of a band, so a number out of range is
    // reported and replaced by 0.
    int64_t category = reader.ReadInt();
    if (category >= 0 && category < AIPointCategoryCount) return static_cast<int>(category);
    ReportParseError(reader, "No points are made of category %d\n", static_cast<int>(category));
    return 0;
}

void SetAllQuotas(AIMapSettings& settings, int quota) {
    for (auto& category : settings.quotas) category.fill(quota);
}

void ReadQuota(Parser& reader, AIMapSettings& settings) {
    if (reader.MatchKeyword("DEFAULT")) return SetAllQuotas(settings, static_cast<int>(reader.ReadInt()));
    auto& quotas = settings.quotas[ReadCategory(reader)];
    // Without "for" the number applies to all sides of the category; otherwise each id has its own
    // number.
    if (!reader.MatchKeyword("for")) return quotas.fill(static_cast<int>(reader.ReadInt()));
    do {
        // A negative index is raised to side 0, as it would reach in front of the array.
        int side = std::max(0, GetPlayerIndexById(reader.ReadString(), false));
        quotas[side] = static_cast<int>(reader.ReadInt());
    } while (reader.MatchKeyword("for"));
}

AIDistanceBand ReadBand(Parser& reader) {
    AIDistanceBand band;
    band.maximum = static_cast<int>(reader.ReadInt());
    if (reader.MatchKeyword("min")) band.minimum = static_cast<int>(reader.ReadInt());
    while (reader.MatchKeyword("for")) band.categories |= 1u << ReadCategory(reader);
    return band;
}

}  // namespace

AIMapSettings ReadAIMapSettings(Parser& reader, MapStruct& map) {
    AIMapSettings settings;
    RegisterAIPlacementNames(reader);
    while (ReadSetting(reader, settings, map)) continue;
    // Has to come before the MAX entries, which it would overwrite.
    SetAllQuotas(settings, NormalQuota);
    while (reader.MatchKeyword("MAX")) ReadQuota(reader, settings);
    while (reader.MatchKeyword("dist")) {
        // Parsed even when the list is full, so that the reader gets past the entry.
        AIDistanceBand band = ReadBand(reader);
        if (settings.bands.size() < AIMapSettings::MostBands)
            settings.bands.push_back(band);
        else
            ReportParseError(reader, "More than %zu distances\n", AIMapSettings::MostBands);
    }
    return settings;
}
