/*
 * Decides how many ticks a frame runs and puts the game's timers into words. ReadSpeedConfig fills
 * one table for games and one for replays, and GetSpeedChoice picks a row by the replay's index or
 * the level of the speed dial. The texts measure time against displayWorld, which has to exist
 * when they are asked for.
 */
#include "session/game_speed_table.h"

#include <algorithm>
#include <cstdio>

#include "core/text/language.h"
#include "core/text/parser.h"
#include "core/text/text_format.h"
#include "core/text/tick_text.h"
#include "net/network_session.h"
#include "session/game_speed.h"
#include "session/replay.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"

SpeedTable GameSpeeds, ReplaySpeeds;

namespace {

// The first entry, 10, is no level of the dial and isn't read from the file. Levels 1 to 4 follow
// it.
constexpr SpeedTable NormalGameSpeeds{{10, 1, 3, 6, 20}}, NormalReplaySpeeds{{10, 1, 5, 20, 2000}};

// With less than 1 the game would stand still.
int ReadSpeed(Parser& reader) {
    constexpr int Fastest = 100'000;
    const int64_t speed = reader.ReadInt();
    if (speed < 1 || speed > Fastest)
        ReportParseError(reader, "A speed lies between 1 and %d, not at %lld\n", Fastest,
                         static_cast<long long>(speed));
    return static_cast<int>(std::clamp<int64_t>(speed, 1, Fastest));
}

void ReadTable(Parser& reader, const char* name, SpeedTable& table) {
    reader.ExpectKeyword(name);
    for (int level = 1; level <= 4; level++) table.ticks[level] = ReadSpeed(reader);
    reader.ExpectKeyword("Divider");
    for (int level = 1; level <= 4; level++) {
        int divider = ReadSpeed(reader);
        // A divider counts only with a single tick: 3 ticks with divider 2 are stored with divider
        // 1, while 1 tick with divider 4 takes four frames. It is read in either case, to keep the
        // parser in step.
        table.dividers[level] = table.ticks[level] > 1 ? 1 : divider;
    }
}

std::string Countdown(int textNumber, int64_t end) {
    // The end is a tick, not a duration: an end of 5000 at tick 3800 leaves 1200 ticks, which is
    // 20 seconds.
    return FormatText(GetUIString(textNumber), FormatWait(end - displayWorld->tick, false));
}

}  // namespace

void ReadSpeedConfig() {
    // Set before the file is opened, so that without one the built-in speeds hold.
    GameSpeeds = NormalGameSpeeds;
    ReplaySpeeds = NormalReplaySpeeds;
    Parser reader;
    if (!reader.OpenFile("speed.txt")) return;
    ReadTable(reader, "Speed", GameSpeeds);
    ReadTable(reader, "ReplaySpeed", ReplaySpeeds);
}

SpeedChoice GetSpeedChoice() {
    if (const Replay* replay = Session.replayPlayer.get())
        return {ReplaySpeeds.ticks[replay->speedIndex], ReplaySpeeds.dividers[replay->speedIndex]};
    int level = GetGameSpeedLevel();
    // Level 0 has no row of its own here and falls through to the map's speed, or to one tick
    // without a map.
    if (level > 0) return {GameSpeeds.ticks[level], GameSpeeds.dividers[level]};
    return {CurrentMap ? CurrentMap->NoPlayerGameSpeed : 1, 1};
}

std::string FormatElapsedGameTime() { return FormatElapsedTicks(displayWorld->tick); }

std::string FormatEndGameCountdownText() {
    return displayWorld->EndGameCountdown == -1 ? "" : Countdown(2363, displayWorld->EndGameCountdown);
}

std::string FormatNoNukesCountdownText() {
    return IsOnlyNoNukesTimerActive() ? Countdown(2816, displayWorld->noNukesTimer) : "";
}

std::string FormatShortPeaceCountdown() {
    return IsPeaceTimerActive() ? Countdown(3674, displayWorld->peaceTimer) : "";
}
std::string FormatPeaceCountdownText() { return IsPeaceTimerActive() ? Countdown(2814, displayWorld->peaceTimer) : ""; }
