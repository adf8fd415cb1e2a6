/*
 * Reads the phrases that several kinds of definitions share and writes them into containers and
 * numbers that the caller owns. Optional parts are matched by keyword, so a missing one leaves the
 * caller's value as it was. Achievement properties are matched by index, and the reader and the
 * query agree that the blocker means no check.
 */
#include "rules/definition_parts.h"

#include <algorithm>

#include "core/failure.h"
#include "core/text/parser.h"
#include "graph/variants.h"
#include "rules/achievement_names.h"
#include "rules/models/unit_model.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "state/player.h"

void ReadAchievementProperty(Parser& reader, std::vector<AchievementProperty>& properties) {
    AchievementProperty property{FindAchievementIndex(reader.ReadString()), Technologies.blocker};
    // The check is read even for an unknown achievement, so that the parser gets past the whole
    // phrase before the entry is dropped.
    if (reader.MatchKeyword("check")) property.check = FindTechnologyByName(reader.ReadString(), true);
    if (property.achievement >= 0) properties.push_back(property);
}

void DeleteAchievementProperty(Parser& reader, std::vector<AchievementProperty>& properties) {
    int achievement = FindAchievementIndex(reader.ReadString());
    // Finds the first match only; a duplicate of the same achievement stays.
    auto found = std::find_if(properties.begin(), properties.end(),
                              [&](const AchievementProperty& property) { return property.achievement == achievement; });
    if (found != properties.end()) properties.erase(found);
}

bool HasAchievementProperty(const std::vector<AchievementProperty>& properties, int achievement, int player) {
    return std::any_of(properties.begin(), properties.end(), [&](const AchievementProperty& property) {
        return property.achievement == achievement &&
               (property.check == Technologies.blocker ||
                IsTechnologyResearched(*property.check, player == -1 ? LocalPlayer : player));
    });
}

void ReadSoundAlternatives(Parser& reader, std::array<int32_t, 8>& sounds, int32_t& priority, float& size,
                           float& volume, float& speed, float& muteLength) {
    sounds.fill(-1);
    // One number is required, and the count ends the loop before it could write past the eighth
    // slot. "3 or 7" gives 3, 7 and six times -1.
    size_t count = 0;
    do sounds[count++] = static_cast<int32_t>(reader.ReadInt());
    while (reader.MatchKeyword("or") && count < sounds.size());
    if (reader.MatchKeyword("Priority")) priority = static_cast<int32_t>(reader.ReadInt());
    if (reader.MatchKeyword("SoundSize")) size = reader.ReadFloat();
    if (reader.MatchKeyword("Volume")) volume = reader.ReadFloat();
    if (reader.MatchKeyword("Speed")) speed = reader.ReadFloat();
    if (reader.MatchKeyword("MuteLength")) muteLength = reader.ReadFloat();
}

std::shared_ptr<ModelSet> ReadModel(Parser& reader) {
    std::string file = reader.ReadString();
    return LoadModelSet(file, IsModelVariantFile(file));
}

void RegisterRangeCategories(Parser& parser) {
    const char* names[] = {"JAMMER_RANGES", "OVERHORIZONT_RANGES", "LW_RANGES",        "SW_RANGES",
                           "SONAR_RANGES",  "SPACE_RANGES",        "SATELLITE_RANGES", "SAM_RANGES",
                           "ABM_RANGES",    "MRBM_RANGES",         "STRATEGIC_RANGES", "OPTICAL_RANGES"};
    int64_t value = 0;
    // The value is the position in the list, from 0 for JAMMER_RANGES to 11 for OPTICAL_RANGES, so
    // moving a name changes its number.
    for (const char* name : names) parser.AddConstant(name, value++);
}

float ReadSpeedModifier(Parser& reader) {
    const float modifier = reader.ReadFloat();
    // Written as a negation so that NaN is refused too, which a test for 0 or less would let
    // through.
    if (!(modifier > 0)) FatalError("GlobalSpeedModifier must be above 0, not %g\n", double(modifier));
    return modifier;
}
