/*
 * Picks a mood from the screen and the state of the world and hands that mood's track list to the
 * player in every frame. LoadMusicTrackLists fills the lists; until then they are empty. The mood
 * and its two ticks are kept between frames, so that the music doesn't waver with every change in
 * the world.
 */
#include "ui/music.h"

#include <algorithm>
#include <array>

#include "core/files/settings.h"
#include "core/log.h"
#include "core/text/parser.h"
#include "core/ui_clock.h"
#include "graph/music_player.h"
#include "graph/sound.h"
#include "players/land/region_statistics.h"
#include "session/music_queries.h"
#include "state/map/region.h"
#include "ui/event_pump.h"

namespace {

constexpr const char* TrackListFile = "ogg/music.txt";
constexpr std::array<const char*, MusicMoodCount> MoodNames{"MENU", "PEACE", "TENSION", "MISSILES", "AFTERMATH"};
constexpr int MoodTicks = 60;                // between two looks at the world
constexpr int MoodHoldTicks = 20 * 60;       // before a mood gives way to a calmer one
constexpr float AftermathPopulation = 0.6f;  // of what lived when the game began

std::array<std::vector<MusicTrack>, MusicMoodCount> tracks;
MusicMood mood = MusicMenu;
int64_t moodTick = 0;  // when it was last called for
int64_t lastLookTick = 0;

MusicMood LookAtWorld() {
    // The gravest state is asked for first. A population ratio of 0 or less counts as peace, not
    // as aftermath.
    if (IsStrikeUnderWay()) return MusicMissiles;
    if (IsWarNearLocalPlayer()) return MusicTension;
    float population = GetWorldPopulationRatio();
    return population > 0 && population < AftermathPopulation ? MusicAftermath : MusicPeace;
}

// Graver moods come at once, calmer ones after a while.
void UpdateGameMood() {
    // Coming from the menu there is no wait. A UITick below lastLookTick means that the clock was
    // set back, and then too the world is looked at again.
    if (mood != MusicMenu && UITick >= lastLookTick && UITick < lastLookTick + MoodTicks) return;
    lastLookTick = UITick;
    MusicMood wanted = LookAtWorld();
    // The order of the enum isn't that of gravity: aftermath comes last there, but ranks between
    // peace and tension.
    auto gravity = [](MusicMood m) { return std::array{0, 1, 3, 4, 2}[m]; };
    // As long as a mood is called for, moodTick moves along with it. If missiles were last seen at
    // tick 1000, peace may follow from tick 2200.
    if (gravity(wanted) < gravity(mood) && UITick < moodTick + MoodHoldTicks) return;
    if (gravity(wanted) >= gravity(mood)) moodTick = UITick;
    mood = wanted;
}

void PlayMood() {
    // Aftermath without tracks thus tries missiles, tension, peace and at last the menu, whose
    // list may be empty too.
    int source = mood;
    while (source > MusicMenu && tracks[source].empty()) source--;
    SetMusicPlaylist(source, tracks[source]);
}

}  // namespace

void LoadMusicTrackLists() {
    FreeMusicTrackLists();
    Parser parser;
    if (!parser.OpenFile(TrackListFile)) {
        LogWarning("Track list %s not found.\n", TrackListFile);
        return;
    }
    while (!parser.AtEnd()) {
        const std::optional<int> row = parser.MatchOneOf(MoodNames);
        if (!row) {
            std::string word(parser.ReadWord());
            LogWarning("(%s, %d) Unexpected ident found: %s\n", TrackListFile, parser.LineNumber(), word.c_str());
            // The tracks read before the unknown word are kept, the rest of the file is ignored.
            break;
        }
        MusicTrack track{.file = parser.ReadString()};
        // Volume must stand before Next, as each is looked for once and in this order.
        if (parser.MatchKeyword("Volume")) track.volume = std::clamp(parser.ReadFloat(), 0.f, 2.f);
        if (parser.MatchKeyword("Next")) track.next = parser.ReadFloat();
        if (!track.file.empty()) tracks[*row].push_back(track);
    }
}

void FreeMusicTrackLists() {
    for (auto& list : tracks) list.clear();
    SetMusicPlaylist(-1, {});
}

void UpdateMusic() {
    if (!IsSoundAvailable() || DisplayLost) return;
    // The other screens keep what plays.
    if (ActiveScreen == ScreenMainMenu) mood = MusicMenu;
    if (ActiveScreen == ScreenGame) UpdateGameMood();
    // Repeated in every frame, so that muting takes effect without a call of its own.
    SetMusicVolume(MusicVolume);
    PlayMood();
}

void SetMusicVolume(float volume) {
    MusicVolume = volume;
    SetMusicGain(IsSoundMuted() ? 0 : std::max(0.f, volume) / 255);
}

void ResetGameMusic() {
    if (mood != MusicMenu) mood = MusicPeace;
    moodTick = lastLookTick = 0;
}

void SuspendMusic() { SuspendMusicPlayer(); }
