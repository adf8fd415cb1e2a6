/*
 * Fills a table of effect samples on a background thread and plays them by slot number.
 * StartSoundSystem has to succeed first: without it LoadSoundSlots leaves the table empty and
 * GetSoundSample gives null. The loader decodes files through SoundFile and publishes samples
 * through the slots' atomic pointers, so PlaySoundEffect finds either a finished sample or null.
 * StopSoundSystem ends the loader but leaves the samples in the table; FreeSoundSlots destroys
 * them.
 */
#include "graph/sound.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include <allegro5/allegro.h>
#include <allegro5/allegro_acodec.h>
#include <allegro5/allegro_audio.h>

#include "core/files/file.h"
#include "core/files/settings.h"
#include "core/log.h"
#include "core/stop_hooks.h"
#include "core/ui_clock.h"
#include "graph/display.h"
#include "graph/map_mixer.h"
#include "graph/music_player.h"
#include "graph/sound_file.h"
#include "graph/sound_mixing.h"

SoundSlot SoundSlots[SoundSlotCount];

namespace {

constexpr int RecentTicks = 5;
std::atomic<bool> available = false;
std::jthread loader;

// Music, interface and map may come together at their loudest.
void LimitOutput(void* samples, unsigned count, void*) {
    // Static, so that one limiter serves successive buffers. The cast below holds for a mixer of
    // float samples.
    static Limiter limiter(0.97f);
    limiter.Apply(static_cast<float*>(samples), count);
}

// In order of preference: a .wav wins over an .ogg of the same slot.
constexpr const char* SoundFormats[] = {".wav", ".flac", ".ogg", ".opus"};

std::string SoundFileName(int slot, const char* format) { return "SOUND/A/" + std::to_string(slot) + format; }

// Null for what can't be read.
ALLEGRO_SAMPLE* MakeSample(std::vector<uint8_t> bytes, const char* format) {
    constexpr int LongestSeconds = 120;
    const std::unique_ptr<SoundFile> file = SoundFile::Open(std::move(bytes), format);
    if (!file) return nullptr;
    const auto channels = size_t(file->Channels()), piece = size_t(file->Rate());
    std::vector<int16_t> samples;
    size_t frames = 0;
    // Goes on while the seconds before were full. At 44100 Hz, 2.5 seconds give 44100, 88200, then
    // 110250 frames, which isn't 3 * 44100, so it ends. Longer sounds are cut at the limit.
    for (int second = 0; second < LongestSeconds && frames == piece * size_t(second); second++) {
        samples.resize((frames + piece) * channels);
        frames += file->Read(samples.data() + frames * channels, piece);
    }
    const size_t size = frames * channels * sizeof samples[0];
    // From Allegro's own allocator, because the sample takes the buffer over and frees it.
    void* const buffer = size ? al_malloc(size) : nullptr;
    if (!buffer) return nullptr;
    std::memcpy(buffer, samples.data(), size);
    return al_create_sample(buffer, unsigned(frames), unsigned(file->Rate()), ALLEGRO_AUDIO_DEPTH_INT16,
                            channels == 1 ? ALLEGRO_CHANNEL_CONF_1 : ALLEGRO_CHANNEL_CONF_2, true);
}

void LoadSlot(int slot) {
    for (const char* format : SoundFormats) {
        std::string name = SoundFileName(slot, format);
        std::vector<uint8_t> bytes;
        if (!ReadWholeFile(name.c_str(), bytes)) continue;
        ALLEGRO_SAMPLE* sample = MakeSample(std::move(bytes), format);
        if (!sample) LogWarning("Sound %s can't be read.\n", name.c_str());
        SoundSlots[slot].sample = sample;
        // The first file found settles the slot, even a broken one; later formats aren't tried.
        return;
    }
}

void StopLoader() {
    loader.request_stop();
    // The loader looks for the stop between slots, so this waits for the slot in hand. A thread
    // can't join itself.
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
    // Also sets up the default mixer that the callback below is attached to.
    if (!al_reserve_samples(16) && !al_reserve_samples(8)) {
        LogWarning("No sound channels.\n");
        return false;
    }
    al_set_mixer_postprocess_callback(al_get_default_mixer(), LimitOutput, nullptr);
    available = true;
    StartMusicPlayer();
    AddStopHook(StopOrder::Sound, "sound", StopSoundSystem);
    return true;
}

void StopSoundSystem() {
    // The exchange lets one caller through and turns new sounds away before anything is torn down.
    if (!available.exchange(false)) return;
    StopMusicPlayer();
    StopLoader();
    ReleaseMapChannels();
    al_stop_samples();
}

bool IsSoundAvailable() { return available; }

void LoadSoundSlots() {
    // Ends an earlier loader too, so two never write the table.
    FreeSoundSlots();
    if (!available) return;
    loader = std::jthread([](std::stop_token stop) {
        for (int slot = 0; slot < SoundSlotCount && !stop.stop_requested(); slot++) LoadSlot(slot);
    });
}

void FreeSoundSlots() {
    // The loader goes first, or it could fill slots that were just emptied.
    StopLoader();
    StopPositionalSounds();
    for (SoundSlot& slot : SoundSlots) {
        if (ALLEGRO_SAMPLE* sample = slot.sample.exchange(nullptr)) al_destroy_sample(sample);
    }
}

ALLEGRO_SAMPLE* GetSoundSample(int sound) {
    if (sound < 0 || sound >= SoundSlotCount || !available || SoundMuted) return nullptr;
    return SoundSlots[sound].sample;
}

// 255 gives 1, 51 gives 0.2, and a negative setting gives silence.
float GetEffectGain() { return std::max(0.f, SoundVolume.Get()) / 255; }

float MouseSide = 0;

void PlaySoundEffect(int slot, bool skipWhenRecent, bool pan) {
    if (slot < 0 || slot >= SoundSlotCount) return;
    int64_t& lastTick = SoundSlots[slot].lastPlayedTick;
    // Last played at tick 100, it is skipped up to 105 and plays again at 106.
    if (skipWhenRecent && UITick - lastTick <= RecentTicks) return;
    ALLEGRO_SAMPLE* sample = GetSoundSample(slot);
    if (!sample) return;
    // Set after the sample is found, so a muted or unread slot doesn't count as played.
    lastTick = UITick;
    al_play_sample(sample, GetEffectGain(), pan ? MouseSide : 0, 1, ALLEGRO_PLAYMODE_ONCE, nullptr);
}

void PlayButtonSound(int slot) {
    if (ButtonClickSound) PlaySoundEffect(slot, true);
}

bool IsSoundMuted() { return SoundMuted; }
