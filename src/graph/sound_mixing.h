#pragma once

struct ALLEGRO_SAMPLE;

// What the sounds on the map need of the table of effects.

// The sample to play now, or null when the sound is silent.
ALLEGRO_SAMPLE* GetSoundSample(int sound);
// The configured volume of effects, 1 for the loudest.
float GetEffectGain();
// Lets go of the channels of sounds on the map, before the device closes.
void ReleaseMapChannels();

// Signals follow the sounds on the map: they halt, end and are let go of with them.
void UpdateWorldSignals(bool worldMoves);
void StopWorldSignals();
void ReleaseWorldSignals();
