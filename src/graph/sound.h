#pragma once

#include <atomic>
#include <cstdint>

struct ALLEGRO_SAMPLE;

// Sound effects. Everything here is silent and harmless where no sound device exists.

inline constexpr int SoundSlotCount = 256;

// "SOUND/A/%d.wav", or .flac, .ogg or .opus: one effect and when it last played. A slot without a file is silent, and
// so is one with a broken file, which costs a line in the log.
struct SoundSlot {
    std::atomic<ALLEGRO_SAMPLE*> sample = nullptr;  // null until it is read
    int64_t lastPlayedTick = -1000;                 // in ticks of the interface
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

extern float MouseSide;  // from -1 at the left edge of the screen to 1; whoever follows the mouse sets it

// Plays a slot at the configured volume. With `skipWhenRecent` it does nothing when the slot played within the last
// five ticks; with `pan` it comes from where the mouse is.
void PlaySoundEffect(int slot, bool skipWhenRecent = false, bool pan = false);

// A signal of what happens in the world: an alarm, a loss. In a pause it rings on for a moment, then rests; what comes
// later is heard when the world goes on.
void PlayWorldSignal(int slot);

// The click of a button, unless the player has switched those off.
void PlayButtonSound(int slot);

// While muted, effects and sounds on the map are not started.
bool IsSoundMuted();

// Sounds on the map. x runs from 0 to 1 around the globe, y from 0 to 1 from north to south. They fade and move aside
// with their distance from the view; a larger `size` carries further and is heard from higher up. The same sound isn't
// started again within `muteLength` seconds, and a full set of channels makes room for a higher priority. May be called
// from any thread; heard with the next UpdatePositionalSounds.
void PlayPositionalSound(double x, double y, int sound, float size = 1, float volume = 1, float speed = 1,
                         int priority = 0, float muteLength = 0.25f);
// A sound that goes on while it is refreshed, at least every few ticks: the engines of a unit. Of each sound only the
// loudest place is heard.
void RefreshAmbientSound(double x, double y, int sound, float volume = 1);
// Once every tick. While the world stands still, its sounds halt too.
void UpdatePositionalSounds(bool worldMoves = true);
// Where the player looks: the view's centre and its width, as a part of the map's width.
void SetSoundListener(double x, double y, double viewWidth);
void StopPositionalSounds();
