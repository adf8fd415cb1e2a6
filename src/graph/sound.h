#pragma once

#include <cstdint>

struct ALLEGRO_SAMPLE;

// Sound effects. Everything here is silent and harmless where no sound device exists.

inline constexpr int SoundSlotCount = 256;

// "SOUND/A/%d.wav" (or .ogg, .flac, .opus): one effect and when it last played.
struct SoundSlot {
    ALLEGRO_SAMPLE* sample = nullptr;
    int64_t lastPlayedTick = -1000;  // in ticks of the interface
};
extern SoundSlot SoundSlots[SoundSlotCount];

// Opens the device and starts the threads that load samples and feed the music. False without a device.
bool StartSoundSystem();
// Stops the threads and waits until they have stopped.
void StopSoundSystem();
bool IsSoundAvailable();

// The table of effects: the samples are read in the background. Part of every reload of the data.
void LoadSoundSlots();
void FreeSoundSlots();

// Plays a slot at the configured volume. With `skipWhenRecent` it does nothing when the slot played within the last
// five ticks; with `pan` it comes from where the mouse is.
void PlaySoundEffect(int slot, bool skipWhenRecent = false, bool pan = false);

// While muted, effects and sounds on the map are not started.
void SetSoundMuted(bool muted);
bool IsSoundMuted();

// Sounds on the map. x runs from 0 to 1 around the globe, y from 0 to 1 from north to south. `size` is the part of the
// view's width within which the sound is at its loudest, times the view; `muteLength` is for how many seconds the same
// sound stays silent near the same place; a higher priority takes a channel from a lower one. A source (the id of a
// unit, 0 for none) has one channel for each of its sounds, which follows it.
void PlayPositionalSound(double x, double y, int sound, float size = 1, float volume = 1, float speed = 1,
                         int priority = 0, float muteLength = 0.25f, uint32_t source = 0);
// Once every tick: ends what has played out and lets go of what its source no longer refreshes.
void UpdatePositionalSounds();
// Where the player looks: the view's centre and its width, as a part of the map's width.
void SetSoundListener(double x, double y, double viewWidth);
void StopPositionalSounds();
