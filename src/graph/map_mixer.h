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

// Sounds of the world together. Their sum stays below a ceiling, however many there are, and they fade and halt as one,
// at the pace of what is heard: slow frames don't stretch it.
class MapMixer {
  public:
    // Before it fades out it goes on at its full volume for so many seconds.
    explicit MapMixer(float ceiling, float ringSeconds = 0)
        : m_limiter(ceiling), m_openLevel(1 + ringSeconds / ClosingSeconds) {}
    ALLEGRO_MIXER* Open();  // makes it when there is none
    void Close();
    void SetVolume(float volume);
    // Fades them out, or in again where they had halted. False while they rest in silence.
    bool LetThrough(bool open);
    // Returns in silence, some hundredths of a second later.
    void FadeOutNow();

  private:
    static constexpr float OpeningSeconds = 0.15f, ClosingSeconds = 0.6f;
    static void Process(void* samples, unsigned count, void* mixer);

    ALLEGRO_MIXER* m_mixer = nullptr;
    Limiter m_limiter;
    const float m_openLevel;                                               // what is above 1 is heard as 1
    std::atomic<float> m_level = 0, m_wantedLevel = 0, m_fadeSeconds = 1;  // from a level of 1 to silence
};
