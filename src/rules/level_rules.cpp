/*
 * Reads two sets of level rules from text files and works out what a player's slowly growing value
 * is worth under his research. The loaders fill two global rule sets, and the other functions read
 * them along with the research state. A stored value is first raised by research and held between
 * the minimum and the player's cap, then bent by the normalizing curve, then stretched onto the
 * numbered levels. Technologies are looked up by name while the files are read, so they have to be
 * loaded first.
 */
#include "rules/level_rules.h"

#include <algorithm>
#include <cmath>

#include "core/failure.h"
#include "core/text/parser.h"
#include "rules/definition_files.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "state/player.h"
#include "state/world_state.h"

LevelProgressionRules ProductionEfficiencyRules;
LevelProgressionRules TechLevelRules;

// ---- Files ----

enum EffectKind { CapEffect = 1, AddEffect = 2, GrowthMultEffect = 3 };

// An entry is the technology's name, the kind of effect and the number, in that order. The kind
// picks the list that the pair goes to.
static void ReadEffect(Parser& reader, LevelProgressionRules& rules) {
    Technology* technology = FindTechnologyByName(reader.ReadString(), true);
    int64_t kind = reader.ReadConstant(0);
    LevelProgressionRules::Entries* entries = kind == CapEffect          ? &rules.Cap
                                              : kind == AddEffect        ? &rules.Add
                                              : kind == GrowthMultEffect ? &rules.GrowthMult
                                                                         : nullptr;
    if (!entries) FatalError("Error reading ProductionEfficiency settings file.\n");
    entries->emplace_back(technology, reader.ReadFloat());
}

// Takes one setting and tells whether the word was known. Single values overwrite earlier ones,
// while each "Level" and "tech" adds an entry. The order of the "Level" lines is the numbering
// that GetLevelIndex returns.
static bool ReadRule(Parser& reader, LevelProgressionRules& rules) {
    if (reader.MatchKeyword("MinLevel")) {
        rules.MinLevel = reader.ReadFloat();
    } else if (reader.MatchKeyword("MaxLevel")) {
        rules.MaxLevel = reader.ReadFloat();
    } else if (reader.MatchKeyword("NormalizeLevel")) {
        rules.NormalizeLevel = reader.ReadFloat();
    } else if (reader.MatchKeyword("NormalizePower")) {
        rules.NormalizePower = reader.ReadFloat();
    } else if (reader.MatchKeyword("NumLevels")) {
        rules.NumLevels = int32_t(reader.ReadInt());
    } else if (reader.MatchKeyword("AutoGrowth")) {
        rules.AutoGrowth = reader.ReadFloat();
    } else if (reader.MatchKeyword("NextLevelMultiplier")) {
        rules.NextLevelMultiplier = reader.ReadFloat();
    } else if (reader.MatchKeyword("Level")) {
        Technology* technology = FindTechnologyByName(reader.ReadString(), true);
        rules.Level.emplace_back(technology, reader.ReadFloat());
    } else if (reader.MatchKeyword("tech")) {
        ReadEffect(reader, rules);
    } else {
        return false;
    }
    return true;
}

static void ReadLevelProgressionRules(Parser& reader, LevelProgressionRules& rules) {
    // ReadEffect reads these words as constants, so they must be known before the first line is
    // read. Included files add to the same rules.
    reader.AddConstant("Cap", CapEffect);
    reader.AddConstant("Add", AddEffect);
    reader.AddConstant("GrowthMult", GrowthMultEffect);
    ReadDefinitionFile(
        reader, [&](Parser& included) { ReadLevelProgressionRules(included, rules); },
        [&] { return ReadRule(reader, rules); });
}

static void LoadRules(LevelProgressionRules& rules, const char* file) {
    // Cleared even if the file can't be opened: the defaults then apply, and no technology of an
    // earlier load stays behind.
    rules = {};
    Parser reader;
    if (reader.OpenFile(file)) ReadLevelProgressionRules(reader, rules);
}

void LoadProductionRules() {
    LoadRules(ProductionEfficiencyRules, "ProductionEfficiency.txt");
    LoadRules(TechLevelRules, "TechLevels.txt");
}

// ---- Levels ----

static float SumOfResearched(const LevelProgressionRules::Entries& entries, int player) {
    float sum = 0;
    for (auto [technology, value] : entries)
        if (IsTechnologyResearched(*technology, player)) sum += value;
    return sum;
}

// What the player can reach with his research.
static float GetCap(const LevelProgressionRules& rules, int player) {
    // With neither list there is nothing to research and MaxLevel holds. Otherwise MaxLevel plays
    // no part: the highest researched Cap counts and every researched Add goes on top. Researched
    // caps of 0.4 and 0.7 with an Add of 0.05 give 0.75.
    if (rules.Cap.empty() && rules.Add.empty()) return rules.MaxLevel;
    float cap = rules.MinLevel;
    for (auto [technology, value] : rules.Cap)
        if (value > cap && IsTechnologyResearched(*technology, player)) cap = value;
    return cap + SumOfResearched(rules.Add, player);
}

// The highest level of the scale: research may lead beyond the one that the rules name.
static float GetTopLevel(const LevelProgressionRules& rules) {
    // Taken over all players, so one player's research can stretch the scale and shift the others'
    // numbered levels.
    float top = rules.MaxLevel;
    for (int player = 0; player < PlayerCount; player++) top = std::max(top, GetCap(rules, player));
    return top;
}

float GetEffectiveLevel(const LevelProgressionRules& rules, float value, int player) {
    float raised = value + SumOfResearched(rules.Add, player);
    float level = std::max(std::min(GetCap(rules, player), raised), rules.MinLevel);
    // Below NormalizeLevel the level is bent by a power, with both ends of the stretch staying
    // where they are. From 0 to 1 with power 2, a level of 0.5 becomes 0.25. A range of 0 or less,
    // as with the defaults, turns this off and avoids the division.
    float range = rules.NormalizeLevel - rules.MinLevel;
    if (range <= 0 || rules.NormalizePower == 1 || level >= rules.NormalizeLevel) return level;
    return std::pow((level - rules.MinLevel) / range, rules.NormalizePower) * range + rules.MinLevel;
}

// The effective level on the scale of the numbered ones.
static float GetScaledLevel(const LevelProgressionRules& rules, float value, int player) {
    // The 1 makes the top level a step of its own. With levels 0 to 4 and NumLevels 5 the range is
    // 5, so level 4 gives 4.0 and not 5.0.
    float range = GetTopLevel(rules) - rules.MinLevel + 1;
    return (GetEffectiveLevel(rules, value, player) - rules.MinLevel) / range * rules.NumLevels;
}

int GetLevelIndex(const LevelProgressionRules& rules, float value, int player) {
    // Held to the last entry of the list; an empty list gives -1.
    return std::min(int(GetScaledLevel(rules, value, player)), int(rules.Level.size()) - 1);
}

void Grow(const LevelProgressionRules& rules, float amount, int player, float& value) {
    // Researched factors multiply one another: 1.5 and 2 triple the growth. A value above the cap
    // is pulled down to it, even when the amount is 0.
    amount *= rules.AutoGrowth;
    for (auto [technology, factor] : rules.GrowthMult)
        if (IsTechnologyResearched(*technology, player)) amount *= factor;
    value = std::max(std::min(value + amount, GetCap(rules, player)), rules.MinLevel);
}

void GetTechLevelAndFraction(float value, int player, int& level, float& fraction) {
    float scaled = GetScaledLevel(TechLevelRules, value, player);
    float last = float(TechLevelRules.Level.size());
    // Past the end it stops at the last level with no fraction: with 5 entries 5.3 gives level 4
    // and 0, while 4.6 gives level 4 and 0.6.
    if (last <= scaled) scaled = last - 1;
    level = int(scaled);
    fraction = scaled - std::floor(scaled);
}

void GetPlayerTechLevel(int player, int& level, float& fraction) {
    const WorldState* world = GetCurrentWorld();
    GetTechLevelAndFraction(world ? world->players[player].TechLevel : 0, player, level, fraction);
}

void SetPlayerTechLevel(int player, float value) {
    PlayerWorldState& state = GetCurrentWorld()->players[player];
    state.TechLevel = value;
    // The index is stored beside the value, so both have to change together. A current world is
    // required here, unlike in GetPlayerTechLevel.
    state.techLevelValue = GetLevelIndex(TechLevelRules, value, player);
}

Technology* GetTechLevelTechnology(int index) { return TechLevelRules.Level[index].first; }

bool IsTechLevelTechnology(const Technology* technology) {
    return std::ranges::any_of(TechLevelRules.Level, [=](const auto& entry) { return entry.first == technology; });
}
