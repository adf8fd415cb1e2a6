#pragma once

#include <atomic>

struct ALLEGRO_MIXER;

// Turns stereo sound down as far as it would go over the ceiling, and slowly up again.
class Limiter {
  public:
    explicit Limiter(float ceiling) : m_ceiling(ceiling) {}
    void Apply(float* samples, unsigned count);  // of both sides

  private:
    float m_ceiling, m_loudest = 0;
};

// All sounds on the map together. Their sum stays softer than the alarms of the interface, however many there are, and
// they fade and halt as one.
class MapMixer {
  public:
    ALLEGRO_MIXER* Open();  // makes it when there is none
    void Close();
    void SetVolume(float volume);
    // Fades them out, or in again where they had halted. False while they rest in silence.
    bool LetThrough(bool open);
    // Returns in silence, some hundredths of a second later.
    void FadeOutNow();

  private:
    static void Process(void* samples, unsigned count, void* mixer);

    ALLEGRO_MIXER* m_mixer = nullptr;
    Limiter m_limiter{0.4f};
    std::atomic<float> m_gain = 0, m_wantedGain = 0, m_fadeSeconds = 1;
};
