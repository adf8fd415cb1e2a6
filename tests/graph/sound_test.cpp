#include "graph/sound.h"

#include <chrono>
#include <thread>

#include <allegro5/allegro.h>
#include <allegro5/allegro_audio.h>

#include "build_folders.h"
#include "core/files/settings.h"
#include "core/ui_clock.h"
#include "core_folders.h"
#include "graph/music_player.h"
#include "test_display.h"
#include "ui/music.h"

namespace {

using namespace std::chrono_literals;

bool WaitUntil(auto condition) {
    for (int i = 0; i < 3000; i++) {
        if (condition()) return true;
        std::this_thread::sleep_for(20ms);
    }
    return false;
}

// A tone as 16-bit PCM.
std::string MakeWav(double seconds, double pitch) {
    constexpr int Rate = 22050;
    auto count = uint32_t(seconds * Rate);
    std::string bytes;
    auto number = [&](uint32_t value, int size) { bytes.append(reinterpret_cast<const char*>(&value), size_t(size)); };
    bytes += "RIFF";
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
        number(uint32_t(int32_t(20000 * std::sin(i * pitch * 2 * ALLEGRO_PI / Rate))), 2);
    }
    return bytes;
}

// What the mixer gives out. Times are counted in its samples, which a busy machine doesn't change.
struct Loudness {
    std::mutex lock;
    double left = 0, right = 0;
    int64_t mixed = 0, from = 0, until = 0;

    // Of both sides, over a tenth of a second that begins after so many seconds.
    std::pair<double, double> Measure(double delay) {
        const double rate = al_get_mixer_frequency(al_get_default_mixer());
        {
            std::lock_guard guard(lock);
            left = right = 0;
            from = mixed + int64_t(delay * rate);
            until = from + int64_t(0.1 * rate);
        }
        EXPECT_TRUE(WaitUntil([this] {
            std::lock_guard guard(lock);
            return mixed >= until;
        }));
        return {left, right};
    }
    static void Listen(void* buffer, unsigned samples, void* data) {
        auto* heard = static_cast<Loudness*>(data);
        auto* values = static_cast<float*>(buffer);
        std::lock_guard guard(heard->lock);
        for (unsigned i = 0; i < samples; i++, heard->mixed++) {
            if (heard->mixed < heard->from || heard->mixed >= heard->until) continue;
            heard->left = std::max<double>(heard->left, std::abs(values[2 * i]));
            heard->right = std::max<double>(heard->right, std::abs(values[2 * i + 1]));
        }
    }
};

class SoundTest : public testing::Test {
  protected:
    void SetUp() override {
        ASSERT_TRUE(al_init());
        setenv("ALSOFT_DRIVERS", "null", 1);  // a device that nobody hears
        ASSERT_TRUE(StartSoundSystem());
        al_set_mixer_postprocess_callback(al_get_default_mixer(), Loudness::Listen, &heard);
        UITick = 10000;
        ActiveScreen = 0;
        SetSoundListener(0.5, 0.5, 0.1);
    }
    void TearDown() override {
        FreeMusicTrackLists();
        FreeSoundSlots();
        StopSoundSystem();
        al_uninstall_audio();
    }
    std::pair<double, double> Hear() { return heard.Measure(0.15); }  // after the device's buffers have passed

    TestFolders folders;
    Loudness heard;
};

TEST_F(SoundTest, EffectsKeepTheirRateLimitAndEmptySlotsAreSilent) {
    folders.Put(folders.Data() + "SOUND/A/3.wav", MakeWav(0.5, 440));
    folders.Put(folders.Data() + "SOUND/A/4.wav", "RIFF but broken");
    folders.Put(folders.Data() + "SOUND/A/5.wav", MakeWav(0.5, 440));
    LoadSoundSlots();
    ASSERT_TRUE(WaitUntil([] { return SoundSlots[5].sample != nullptr; }));

    PlaySoundEffect(3, true);
    EXPECT_EQ(SoundSlots[3].lastPlayedTick, UITick);
    EXPECT_GT(Hear().first, 0.1);
    struct {
        int later;
        bool plays;
    } cases[] = {{5, false}, {6, true}};
    int64_t start = UITick;
    for (auto& c : cases) {
        UITick = start + c.later;
        PlaySoundEffect(3, true);
        EXPECT_EQ(SoundSlots[3].lastPlayedTick == UITick, c.plays) << c.later;
    }

    UITick += 100;
    for (int slot : {4, 200, -1, 256}) PlaySoundEffect(slot);
    for (int slot : {4, 200}) EXPECT_NE(SoundSlots[slot].lastPlayedTick, UITick) << slot;
    EXPECT_THAT(folders.Log(), testing::HasSubstr("SOUND/A/4.wav can't be read"));

    ButtonClickSound = false;
    PlayButtonSound(5);
    ButtonClickSound.Reset();
    SoundMuted = true;
    PlaySoundEffect(5);
    SoundMuted.Reset();
    EXPECT_NE(SoundSlots[5].lastPlayedTick, UITick);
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
    PlayPositionalSound(0.97, 0.5, 10);
    UpdatePositionalSounds();
    std::tie(left, right) = Hear();
    EXPECT_GT(left, right * 1.5);
    StopPositionalSounds();
    UITick += 60;
    PlayPositionalSound(0.5, 0.5, 10);
    UpdatePositionalSounds();
    EXPECT_EQ(Hear().first, 0);

    // An engine goes on while it is refreshed and fades out after that.
    for (int tick = 0; tick < 40; tick++, UITick++) {
        RefreshAmbientSound(0.01, 0.5, 10);
        UpdatePositionalSounds();
    }
    EXPECT_GT(heard.Measure(0.65).first, 0.05);  // later than the sample's end
    for (int tick = 0; tick < 60; tick++, UITick++) UpdatePositionalSounds();
    EXPECT_EQ(Hear().first, 0);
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

    ActiveScreen = ScreenGame;
    UpdateMusic();
    EXPECT_TRUE(WaitUntil([] { return GetPlayingTrack() == "ogg/calm.wav"; }));
    SetMusicVolume(0);
    EXPECT_EQ(Hear().first, 0);
    SetMusicVolume(200);
    EXPECT_TRUE(WaitUntil([&] { return Hear().first > 0.05; }));
}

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
