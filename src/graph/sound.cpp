#include "graph/sound.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include <allegro5/allegro.h>
#include <allegro5/allegro_acodec.h>
#include <allegro5/allegro_audio.h>

#include "core/file.h"
#include "core/log.h"
#include "core/settings.h"
#include "core/stop_hooks.h"
#include "graph/display.h"
#include "graph/memory_file.h"
#include "graph/music_player.h"
#include "graph/sound_mixing.h"
#include "ui/input.h"
#include "ui/ui_clock.h"

SoundSlot SoundSlots[SoundSlotCount];

namespace {

constexpr int RecentTicks = 5;
std::atomic<bool> available = false;
std::atomic<bool> muted = false;
std::jthread loader;

// What stands in for a sound that can't be had: a soft tick of 30 ms.
ALLEGRO_SAMPLE* MakeStandInSample() {
    constexpr int Rate = 22050, Length = Rate * 3 / 100;
    auto* samples = static_cast<int16_t*>(al_malloc(Length * sizeof(int16_t)));
    for (int i = 0; i < Length; i++) {
        double time = double(i) / Rate;
        samples[i] = int16_t(6000 * std::exp(-time * 150) * std::sin(time * 2 * ALLEGRO_PI * 900));
    }
    return al_create_sample(samples, Length, Rate, ALLEGRO_AUDIO_DEPTH_INT16, ALLEGRO_CHANNEL_CONF_1, true);
}

constexpr const char* SoundFormats[] = {".wav", ".flac", ".ogg", ".opus"};

std::string SoundFileName(int slot, const char* format) { return "SOUND/A/" + std::to_string(slot) + format; }

bool HasSoundFile(int slot) {
    return std::any_of(std::begin(SoundFormats), std::end(SoundFormats),
                       [&](const char* format) { return FileExists(SoundFileName(slot, format).c_str()); });
}

void LoadSlot(int slot) {
    for (const char* format : SoundFormats) {
        std::string name = SoundFileName(slot, format);
        std::vector<uint8_t> bytes;
        if (!ReadWholeFile(name.c_str(), bytes)) continue;
        ALLEGRO_FILE* file = OpenMemoryFile(std::move(bytes));
        ALLEGRO_SAMPLE* sample = al_load_sample_f(file, format);
        al_fclose(file);
        if (!sample) {
            LogWarning("Sound %s can't be read.\n", name.c_str());
            sample = MakeStandInSample();
        }
        SoundSlots[slot].sample = sample;
        return;
    }
}

void StopLoader() {
    loader.request_stop();
    if (loader.joinable() && loader.get_id() != std::this_thread::get_id()) loader.join();
}

}  // namespace

bool StartSoundSystem() {
    if (available) return true;
    if (!al_is_audio_installed() && !al_install_audio()) {
        LogWarning("al_install_audio failed\n");
        return false;
    }
    if (!al_is_acodec_addon_initialized() && !al_init_acodec_addon()) {
        LogWarning("al_init_acodec_addon failed\n");
        return false;
    }
    if (!al_reserve_samples(16) && !al_reserve_samples(8)) {
        LogWarning("No sound channels.\n");
        return false;
    }
    available = true;
    StartMusicPlayer();
    AddStopHook(StopOrder::Sound, "sound", StopSoundSystem);
    return true;
}

void StopSoundSystem() {
    if (!available.exchange(false)) return;
    StopMusicPlayer();
    StopLoader();
    ReleaseMapChannels();
    al_stop_samples();
}

bool IsSoundAvailable() { return available; }

void LoadSoundSlots() {
    FreeSoundSlots();
    if (!available) return;
    loader = std::jthread([](std::stop_token stop) {
        for (int slot = 0; slot < SoundSlotCount && !stop.stop_requested(); slot++) LoadSlot(slot);
    });
}

void FreeSoundSlots() {
    StopLoader();
    StopPositionalSounds();
    for (SoundSlot& slot : SoundSlots) {
        if (ALLEGRO_SAMPLE* sample = slot.sample.exchange(nullptr)) al_destroy_sample(sample);
    }
}

ALLEGRO_SAMPLE* GetSoundSample(int sound) {
    if (sound < 0 || sound >= SoundSlotCount || !available || muted) return nullptr;
    SoundSlot& slot = SoundSlots[sound];
    if (!slot.sample && !HasSoundFile(sound)) {
        LogWarning("Sound %s not found.\n", SoundFileName(sound, SoundFormats[0]).c_str());
        slot.sample = MakeStandInSample();
    }
    return slot.sample;  // null while the loader is on its way there
}

float GetEffectGain() { return std::max(0.f, SoundVolume.Get()) / 255; }

void PlaySoundEffect(int slot, bool skipWhenRecent, bool pan) {
    if (slot < 0 || slot >= SoundSlotCount) return;
    int64_t& lastTick = SoundSlots[slot].lastPlayedTick;
    if (skipWhenRecent && UITick - lastTick <= RecentTicks) return;
    ALLEGRO_SAMPLE* sample = GetSoundSample(slot);
    if (!sample) return;
    lastTick = UITick;
    float side = 0;
    if (pan && DisplaySize.width > 0) {
        side = std::clamp(float(Input.mouse.x) / float(DisplaySize.width) * 2 - 1, -1.f, 1.f);
    }
    al_play_sample(sample, GetEffectGain(), side, 1, ALLEGRO_PLAYMODE_ONCE, nullptr);
}

void SetSoundMuted(bool mute) { muted = mute; }
bool IsSoundMuted() { return muted; }
