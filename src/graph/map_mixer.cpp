/*
 * Runs the sum of the attached sounds through a limiter and a fade in a postprocess callback,
 * which Allegro calls on its audio thread. LetThrough and FadeOutNow set a wanted level and a
 * pace, the callback moves the level there, and the level tells them when silence is reached; both
 * threads use these three values, so they are atomic. Open makes the mixer on first use and again
 * after Close.
 */
#include "graph/map_mixer.h"

#include <algorithm>
#include <cmath>

#include <allegro5/allegro.h>
#include <allegro5/allegro_audio.h>

void Limiter::Apply(float* samples, unsigned count) {
    constexpr float Fall = 0.99995f;  // to a half in a third of a second
    for (unsigned i = 0; i < count; i++) {
        float &left = samples[2 * i], &right = samples[2 * i + 1];
        // With a ceiling of 0.4 a peak of 0.8 halves both sides, so the sound keeps its place
        // between them.
        m_loudest = std::max({m_loudest * Fall, std::abs(left), std::abs(right)});
        if (m_loudest <= m_ceiling) continue;
        left *= m_ceiling / m_loudest;
        right *= m_ceiling / m_loudest;
    }
}

ALLEGRO_MIXER* MapMixer::Open() {
    if (m_mixer) return m_mixer;
    ALLEGRO_MIXER* output = al_get_default_mixer();
    m_mixer = al_create_mixer(al_get_mixer_frequency(output), ALLEGRO_AUDIO_DEPTH_FLOAT32, ALLEGRO_CHANNEL_CONF_2);
    al_set_mixer_postprocess_callback(m_mixer, Process, this);
    al_attach_mixer_to_mixer(m_mixer, output);
    return m_mixer;
}

void MapMixer::Close() {
    if (m_mixer) al_destroy_mixer(m_mixer);
    m_mixer = nullptr;
    m_level = m_wantedLevel = 0;
}

void MapMixer::SetVolume(float volume) { al_set_mixer_gain(Open(), volume); }

bool MapMixer::LetThrough(bool open) {
    m_fadeSeconds = open ? OpeningSeconds : ClosingSeconds;
    m_wantedLevel = open ? m_openLevel : 0;
    // A halted mixer gets no callback, so it must play on until the level has reached 0.
    const bool heard = open || m_level > 0;
    if (al_get_mixer_playing(Open()) != heard) al_set_mixer_playing(m_mixer, heard);
    return heard;
}

void MapMixer::FadeOutNow() {
    constexpr int LongestWait = 40;
    m_fadeSeconds = 0.03f;
    m_wantedLevel = 0;
    // Waits some 0.2 seconds at the longest. Without a mixer the level is 0, so the null isn't
    // passed on.
    for (int i = 0; i < LongestWait && m_level > 0 && al_get_mixer_playing(m_mixer); i++) al_rest(0.005);
}

void MapMixer::Process(void* samples, unsigned count, void* mixer) {
    auto& self = *static_cast<MapMixer*>(mixer);
    auto* values = static_cast<float*>(samples);
    self.m_limiter.Apply(values, count);
    const float step = 1 / (self.m_fadeSeconds * float(al_get_mixer_frequency(self.m_mixer)));
    float level = self.m_level;
    for (unsigned i = 0; i < count; i++) {
        // With ringSeconds of 0.6 the level opens to 2; closing takes 0.6 seconds down to 1,
        // unheard, then 0.6 more to silence.
        level += std::clamp(self.m_wantedLevel - level, -step, step);
        values[2 * i] *= std::min(1.f, level);
        values[2 * i + 1] *= std::min(1.f, level);
    }
    self.m_level = level;
}
