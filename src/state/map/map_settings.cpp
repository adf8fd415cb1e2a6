/*
 * Turns the text of a rule, a name or a number, into the value that the settings hold. Both
 * readers share one helper and differ in their tables and range check.
 */
#include "state/map/map_settings.h"

#include <algorithm>
#include <span>

#include "core/text/parser.h"

static int ReadNamedRule(Parser& reader, std::span<const char* const> names, std::span<const int> values, int normal) {
    // The two tables run in parallel: "Genocide" is at index 2 and gives Modes[2].
    if (const std::optional<int> found = reader.MatchOneOf(names)) return values[size_t(*found)];
    int value = normal;
    // Moves past a word that is neither, so the next read doesn't meet it again.
    if (!reader.TryReadInt(value)) reader.SkipWord();
    return value;
}

int ReadScoringMode(Parser& reader) {
    constexpr const char* Names[] = {"Default", "Survival", "Genocide", "Conquest"};
    constexpr int Modes[] = {ScoringDefault, ScoringSurvival, ScoringGenocide, ScoringConquest};
    return ReadNamedRule(reader, Names, Modes, ScoringDefault);
}

int ReadDifficulty(Parser& reader) {
    constexpr const char* Names[] = {"VeryEasy", "Easy", "Normal", "Hard", "VeryHard", "Insane"};
    constexpr int Levels[] = {0, 1, 2, 3, 4, 5};
    // Names stay within range, but a number may not: 9 becomes 5.
    return std::clamp(ReadNamedRule(reader, Names, Levels, 2), 0, 5);
}
