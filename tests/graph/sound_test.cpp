/*
 * Plays made-up tones and the game's own sounds into an unheard device and judges the sound code
 * by the left and right levels that Loudness measures. The fixture starts the sound system, then
 * the measuring; tests put files into a scratch data folder, load slots or track lists, and wait
 * for them to arrive, because loading goes on after the call returns. Two clocks are at work:
 * UITick is moved by hand and drives rate limits, while the measuring waits in seconds. Screen,
 * volume and mute are globals shared with the sound code.
 */
#include "graph/sound.h"

#include <allegro5/allegro.h>

#include "build_folders.h"
#include "core/files/settings.h"
#include "core/ui_clock.h"
#include "core_folders.h"
#include "damage.h"
#include "graph/music_player.h"
#include "graph/sound_file.h"
#include "loudness.h"
#include "running_game.h"
#include "test_display.h"
#include "ui/music.h"

namespace {

// A tone as 16-bit PCM.
std::string MakeWav(double seconds, double pitch) {
    constexpr int Rate = 22050;
    // Cut to whole samples: 0.5 seconds give 11025 samples, or 22050 bytes of data.
    auto count = uint32_t(seconds * Rate);
    std::string bytes;
    // Appends the lowest bytes of the value, which yields the file's byte order only on a
    // little-endian machine.
    auto number = [&](uint32_t value, int size) { bytes.append(reinterpret_cast<const char*>(&value), size_t(size)); };
    bytes += "RIFF";
    // RIFF counts what follows its first 8 bytes: the 44-byte header leaves 36, plus two bytes a
    // sample.
    number(36 + count * 2, 4);
    bytes += "WAVEfmt ";
    number(16, 4);
    number(1, 2);
    number(1, 2);
    number(Rate, 4);
    number(Rate * 2, 4);
    number(2, 2);
    number(16, 2);
    bytes += "data";
    number(count * 2, 4);
    for (uint32_t i = 0; i < count; i++) {
        // Goes through a signed integer first, since converting a negative double straight to
        // unsigned is undefined. The low two bytes are then the 16-bit sample; the peak of 20000
        // is about 0.61 of full scale.
        number(uint32_t(int32_t(20000 * std::sin(i * pitch * 2 * ALLEGRO_PI / Rate))), 2);
    }
    return bytes;
}

// Order matters at both ends: the measuring object exists only while the sound system runs, so it
// is made after the start and dropped before slots, system and audio go.
class SoundTest : public testing::Test {
  protected:
    void SetUp() override {
        ASSERT_TRUE(al_init());
        UseUnheardDevice();
        ASSERT_TRUE(StartSoundSystem());
        heard.emplace();
        UITick = 10000;
        ActiveScreen = 0;
        // The tests of places count from here: 0.54 lies to the right of this listener.
        SetSoundListener(0.5, 0.5, 0.1);
    }
    void TearDown() override {
        heard.reset();
        FreeMusicTrackLists();
        FreeSoundSlots();
        StopSoundSystem();
        al_uninstall_audio();
    }
    std::pair<double, double> Hear() { return heard->Measure(0.15); }  // after the device's buffers have passed

    TestFolders folders;
    std::optional<Loudness> heard;
};

TEST_F(SoundTest, EffectsKeepTheirRateLimitAndEmptySlotsAreSilent) {
    folders.Put(folders.Data() + "SOUND/A/3.wav", MakeWav(0.5, 440));
    folders.Put(folders.Data() + "SOUND/A/4.wav", "RIFF but broken");
    folders.Put(folders.Data() + "SOUND/A/5.wav", MakeWav(0.5, 440));
    LoadSoundSlots();
    // Slots 3 and 4 are taken as settled once 5 is there, so this relies on slots loading in
    // ascending order.
    ASSERT_TRUE(WaitUntil([] { return SoundSlots[5].sample != nullptr; }));

    PlaySoundEffect(3, true);
    EXPECT_EQ(SoundSlots[3].lastPlayedTick, UITick);
    EXPECT_GT(Hear().first, 0.1);
    struct {
        int later;
        bool plays;
    } cases[] = {{5, false}, {6, true}};
    // Both cases count from the first play. Five ticks later the call is refused and leaves
    // lastPlayedTick alone, so the sixth tick still measures from the start and plays.
    int64_t start = UITick;
    for (auto& c : cases) {
        UITick = start + c.later;
        PlaySoundEffect(3, true);
        EXPECT_EQ(SoundSlots[3].lastPlayedTick == UITick, c.plays) << c.later;
    }

    // Far beyond the rate limit, so an unchanged tick below can only mean that the slot itself was
    // refused.
    UITick += 100;
    // Slot 4 holds a broken file and 200 has none; -1 and 256 only have to do no harm, as there is
    // no slot to look at afterwards.
    for (int slot : {4, 200, -1, 256}) PlaySoundEffect(slot);
    for (int slot : {4, 200}) EXPECT_NE(SoundSlots[slot].lastPlayedTick, UITick) << slot;
    EXPECT_THAT(folders.Log(), testing::HasSubstr("SOUND/A/4.wav can't be read"));

    ButtonClickSound = false;
    PlayButtonSound(5);
    ButtonClickSound.Reset();
    SoundMuted = true;
    PlaySoundEffect(5);
    SoundMuted.Reset();
    // One check covers both the button switch and the mute: slot 5 has not played before, so
    // either call getting through would have set its tick.
    EXPECT_NE(SoundSlots[5].lastPlayedTick, UITick);
}

// Round 0 reads each file undamaged and must succeed; in the other rounds Open may refuse or the
// samples may end early, but reading has to come to an end.
TEST(SoundFileTest, DamagedOnesEndEarlyAndEndNothingElse) {
    const std::string data = std::string(BuiltDataFolder) + "/";
    const std::pair<const char*, std::string> files[] = {{".wav", MakeWav(0.1, 440)},
                                                         {".flac", TestFolders::Text(data + "SOUND/A/3.flac")},
                                                         {".ogg", TestFolders::Text(data + "ogg/inbound.ogg")}};
    Damage damage(1);
    for (const auto& [format, whole] : files)
        for (int round = 0; round < 400; round++) {
            std::string bytes = whole.substr(0, 20000);
            // Damaging the first 200 bytes separately gives the headers a share of their own,
            // however long the data is.
            if (round > 0) bytes = damage.Bytes(bytes.substr(0, 200)) + damage.Bytes(bytes.substr(200));
            const auto file = SoundFile::Open({bytes.begin(), bytes.end()}, format);
            ASSERT_TRUE(file || round > 0) << format;
            // Room for 4096 frames of two channels, the number asked of each Read.
            std::vector<int16_t> samples(2 * 4096);
            size_t frames = 0;
            // At most 20000 bytes go in, so a million frames mean a decoder that never ends; the
            // cap turns that into a failure instead of a hang.
            while (file && frames < 1'000'000) {
                const size_t more = file->Read(samples.data(), 4096);
                if (more == 0) break;
                frames += more;
            }
            ASSERT_LT(frames, 1'000'000u) << format << " " << round;
            // The tone of 0.1 seconds has 2205 frames, enough to pass undamaged.
            EXPECT_TRUE(frames > 1000 || round > 0) << format;
        }
}

// The game's own effects, in whatever form they come.
TEST_F(SoundTest, ReadsTheGamesEffects) {
    SetDataFolder(BuiltDataFolder);
    LoadSoundSlots();
    EXPECT_TRUE(WaitUntil([] { return SoundSlots[3].sample && SoundSlots[86].sample && SoundSlots[123].sample; }));
    PlaySoundEffect(123);
    EXPECT_GT(Hear().first, 0.01);
    EXPECT_EQ(folders.Log().find("Sound "), std::string::npos);
}

TEST_F(SoundTest, MapSoundsComeFromTheirPlace) {
    folders.Put(folders.Data() + "SOUND/A/10.wav", MakeWav(0.4, 300));
    LoadSoundSlots();
    ASSERT_TRUE(WaitUntil([] { return SoundSlots[10].sample != nullptr; }));

    PlayPositionalSound(0.54, 0.5, 10);
    UpdatePositionalSounds();
    auto [left, right] = Hear();
    EXPECT_GT(right, left * 1.5);
    EXPECT_GT(right, 0.05);
    StopPositionalSounds();
    UITick += 60;

    // Round the globe the nearest way; too far away nothing is heard.
    SetSoundListener(0.01, 0.5, 0.1);
    // From 0.01 this is 0.04 to the left across the map's edge but 0.96 to the right, so the left
    // side must be louder.
    PlayPositionalSound(0.97, 0.5, 10);
    UpdatePositionalSounds();
    std::tie(left, right) = Hear();
    EXPECT_GT(left, right * 1.5);
    StopPositionalSounds();
    UITick += 60;
    // At 0.49 from the listener, nearly half the globe away, the level must be exactly zero.
    PlayPositionalSound(0.5, 0.5, 10);
    UpdatePositionalSounds();
    EXPECT_EQ(Hear().first, 0);

    // An engine goes on while it is refreshed and fades out after that.
    for (int tick = 0; tick < 40; tick++, UITick++) {
        RefreshAmbientSound(0.01, 0.5, 10);
        UpdatePositionalSounds();
    }
    EXPECT_GT(heard->Measure(0.65).first, 0.05);  // later than the sample's end
    for (int tick = 0; tick < 60; tick++, UITick++) UpdatePositionalSounds();
    EXPECT_EQ(Hear().first, 0);
}

// With the game's own effects: a front of tanks hums evenly below a gun, and no barrage drowns the alarm.
TEST_F(SoundTest, AWarLeavesRoomForTheAlarm) {
    constexpr int Tracks = 110, Gun = 100, NuclearBlast = 123, Alarm = 76;
    SetDataFolder(BuiltDataFolder);
    LoadSoundSlots();
    // Slot 139 is not played here; it stands for all lower slots having been gone through.
    ASSERT_TRUE(WaitUntil([] { return SoundSlots[139].sample != nullptr; }));
    SoundVolume = 255;
    auto play = [&](int sound) {
        UITick += 60;
        for (int i = 0; i < 16; i++) PlayPositionalSound(0.5, 0.5, sound, 8, 1, 1, 0, 0);
        UpdatePositionalSounds();
    };
    auto hum = [&] {
        for (int tick = 0; tick < 30; tick++, UITick++) {
            // Fifty engines from 0.49 to 0.5096 surround the listener at 0.5, all sharing one
            // clip.
            for (int i = 0; i < 50; i++) RefreshAmbientSound(0.49 + i * 0.0004, 0.5, Tracks);
            UpdatePositionalSounds();
        }
    };
    hum();
    double softest = 1, loudest = 0;
    for (int part = 0; part < 12; part++) {  // more than a round of the clip
        const double level = heard->Measure(part ? 0.3 : 0.15).first;
        softest = std::min(softest, level);
        loudest = std::max(loudest, level);
    }
    EXPECT_GT(softest, loudest / 2);
    PlayPositionalSound(0.5, 0.5, Gun);
    UpdatePositionalSounds();
    EXPECT_GT(heard->Measure(0).first, loudest * 3);

    play(NuclearBlast);
    const double barrage = heard->Measure(0.2).first;
    // The blasts must be gone first, so that the alarm alone is compared with the barrage.
    StopPositionalSounds();
    PlaySoundEffect(Alarm);
    EXPECT_GT(heard->Measure(0.2).first, barrage);
    SoundVolume.Reset();
}

// One frame tells of the pause; the next may take seconds.
TEST_F(SoundTest, SignalsRingOnForAMomentInAPause) {
    // Six seconds outlast the waits of 0.5, 0.6 and 1.2 below, so the silence comes from the pause
    // and not from the end of the tone.
    folders.Put(folders.Data() + "SOUND/A/3.wav", MakeWav(6, 440));
    LoadSoundSlots();
    ASSERT_TRUE(WaitUntil([] { return SoundSlots[3].sample != nullptr; }));
    UpdatePositionalSounds();
    PlayWorldSignal(3);
    EXPECT_GT(heard->Measure(0.5).first, 0.05);
    UpdatePositionalSounds(false);
    EXPECT_GT(heard->Measure(0.6).first, 0.05);
    EXPECT_EQ(heard->Measure(1.2).first, 0);
    UpdatePositionalSounds(false);
    // Even a signal given during the pause stays silent, yet sound must be back after the next
    // unpaused update without another call.
    PlayWorldSignal(3);
    EXPECT_EQ(heard->Measure(0.1).first, 0);
    UpdatePositionalSounds();
    EXPECT_GT(heard->Measure(0.5).first, 0.05);
}

TEST_F(SoundTest, MusicFollowsTheScreenAndSurvivesBadTracks) {
    folders.Put(folders.Data() + "ogg/menu.wav", MakeWav(30, 220));
    folders.Put(folders.Data() + "ogg/calm.wav", MakeWav(30, 330));
    folders.Put(folders.Data() + "ogg/broken.ogg", "no music");
    folders.Put(folders.Data() + "ogg/music.txt",
                "MENU \"ogg/menu.wav\"\n"
                "PEACE \"ogg/broken.ogg\" Volume 0.5  // a comment\n"
                "PEACE \"ogg/nowhere.ogg\"\n"
                "PEACE \"ogg/calm.wav\" Volume 0.8\n");
    LoadMusicTrackLists();
    ActiveScreen = ScreenMainMenu;
    UpdateMusic();
    EXPECT_TRUE(WaitUntil([] { return GetPlayingTrack() == "ogg/menu.wav"; }));

    // The device was lost: the track comes back.
    SuspendMusic();
    EXPECT_EQ(GetPlayingTrack(), "");
    UpdateMusic();
    EXPECT_TRUE(WaitUntil([] { return GetPlayingTrack() == "ogg/menu.wav"; }));

    // Two of the three PEACE tracks can't play, so whichever is tried first, the player has to end
    // up at calm.wav.
    ActiveScreen = ScreenGame;
    UpdateMusic();
    EXPECT_TRUE(WaitUntil([] { return GetPlayingTrack() == "ogg/calm.wav"; }));
    SetMusicVolume(0);
    EXPECT_EQ(Hear().first, 0);
    SoundMuted = true;
    // Mute wins over any volume set meanwhile.
    SetMusicVolume(200);
    EXPECT_EQ(Hear().first, 0);
    SoundMuted.Reset();
    SetMusicVolume(200);
    EXPECT_TRUE(WaitUntil([&] { return Hear().first > 0.05; }));
}

TEST_F(SoundTest, MusicRunsOnOverTheTail) {
    folders.Put(folders.Data() + "ogg/first.wav", MakeWav(3, 220));
    folders.Put(folders.Data() + "ogg/second.wav", MakeWav(3, 330));
    // Each track lasts 3 seconds but hands over after 2, so the next one starts over the last
    // second of the old.
    folders.Put(folders.Data() + "ogg/music.txt", "MENU \"ogg/first.wav\" Next 2\nMENU \"ogg/second.wav\" Next 2\n");
    LoadMusicTrackLists();
    ActiveScreen = ScreenMainMenu;
    UpdateMusic();
    ASSERT_TRUE(WaitUntil([] { return GetPlayingTrack() != ""; }));
    const std::string first = GetPlayingTrack();
    const double start = heard->Seconds();
    EXPECT_TRUE(WaitUntil([&] { return GetPlayingTrack() != first && GetPlayingTrack() != ""; }));
    EXPECT_LT(heard->Seconds() - start, 4);  // a pause would last until the sixth second
}

TEST(SoundInAGame, EnginesFallSilentInAPause) {
    UseUnheardDevice();
    RunningGame game("Maps/middle_sea.txt");
    // Without music, any level above zero comes from the game's sounds.
    MusicVolume = 0;
    const GlobePoint& city = CurrentMap->Cities.front()->Position;
    game.AddUnit("Tank", LocalPlayer, city.mapX, city.mapY);
    game.LookAt(city.mapX, city.mapY, 100);
    {
        Loudness heard;
        for (const int speed : {1, 0, 1}) {
            game.SetSpeed(speed);
            // Running needs a level above zero and speed 0 needs exactly zero; the last round
            // shows that the engines come back.
            EXPECT_TRUE(game.RunUntil([&] { return (heard.Measure(0).first > 0) == (speed > 0); }, 100)) << speed;
        }
    }
    MusicVolume.Reset();
}

// Uses no fixture, so the sound system is never started here; each call has to return quietly.
TEST(SilentSoundTest, NothingHappensWithoutADevice) {
    ASSERT_TRUE(al_init());
    TestFolders folders;
    ASSERT_FALSE(IsSoundAvailable());
    LoadSoundSlots();
    PlaySoundEffect(3, true, true);
    PlayPositionalSound(0.5, 0.5, 3);
    UpdatePositionalSounds();
    LoadMusicTrackLists();
    UpdateMusic();
    SuspendMusic();
    StopSoundSystem();
}
}  // namespace
