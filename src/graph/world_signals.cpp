// Signals of what happens in the world.
#include <algorithm>
#include <array>

#include <allegro5/allegro.h>
#include <allegro5/allegro_audio.h>

#include "graph/map_mixer.h"
#include "graph/sound.h"
#include "graph/sound_mixing.h"

namespace {

struct Signal {
    ALLEGRO_SAMPLE_INSTANCE* instance = nullptr;
    int slot = -1;

    bool IsPlaying() const { return instance && al_get_sample_instance_playing(instance); }
};

std::array<Signal, 8> signals;  // the one that began last comes first
MapMixer signalMix(0.97f, 1.1f);
// Set by UpdateWorldSignals while the mixer lets nothing through.
bool resting = true;

}  // namespace

void PlayWorldSignal(int slot) {
    ALLEGRO_SAMPLE* const sample = GetSoundSample(slot);
    if (!sample) return;
    // While the mixer rests, a signal whose slot is already waiting in it is not begun a second
    // time.
    const bool waits = resting && std::ranges::any_of(signals, [&](const Signal& signal) {
                           return signal.slot == slot && signal.IsPlaying();
                       });
    if (waits) return;
    // Takes the first free place, or with all eight playing the last, which began longest ago.
    auto chosen = std::ranges::find_if_not(signals, &Signal::IsPlaying);
    if (chosen == signals.end()) --chosen;
    // Brings the chosen place to the front and keeps the order of the rest: with place 3 chosen, 0
    // 1 2 3 4 becomes 3 0 1 2 4.
    std::rotate(signals.begin(), chosen, chosen + 1);
    Signal& signal = signals.front();
    // Instances are made at first use and kept for later signals; on failure the place stays free.
    if (!signal.instance) {
        signal.instance = al_create_sample_instance(nullptr);
        if (!signal.instance) return;
        al_attach_sample_instance_to_mixer(signal.instance, signalMix.Open());
    }
    al_stop_sample_instance(signal.instance);
    signal.slot = slot;
    if (al_set_sample(signal.instance, sample)) al_play_sample_instance(signal.instance);
}

void UpdateWorldSignals(bool worldMoves) {
    signalMix.SetVolume(GetEffectGain());
    resting = !signalMix.LetThrough(worldMoves && !IsSoundMuted());
}

void StopWorldSignals() {
    if (std::ranges::any_of(signals, &Signal::IsPlaying)) signalMix.FadeOutNow();
    for (Signal& signal : signals)
        if (signal.instance) al_stop_sample_instance(signal.instance);
}

void ReleaseWorldSignals() {
    // The instances go before the mixer they are attached to, and the cleared entries let
    // PlayWorldSignal make new ones.
    for (Signal& signal : signals) {
        if (signal.instance) al_destroy_sample_instance(signal.instance);
        signal = {};
    }
    signalMix.Close();
}
