#pragma once

#include <chrono>
#include <cstdlib>
#include <mutex>
#include <thread>
#include <utility>

#include <allegro5/allegro.h>
#include <allegro5/allegro_audio.h>
#include <gtest/gtest.h>

// Before the sound starts: a device of real time that nobody hears.
inline void UseUnheardDevice() { setenv("ALSOFT_DRIVERS", "null", 1); }

inline bool WaitUntil(auto condition) {
    for (int i = 0; i < 3000; i++) {
        if (condition()) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    return false;
}

// What the mixer gives out. Times are counted in its samples, which a busy machine doesn't change.
class Loudness {
  public:
    Loudness() { al_set_mixer_postprocess_callback(al_get_default_mixer(), Listen, this); }
    ~Loudness() { al_set_mixer_postprocess_callback(al_get_default_mixer(), nullptr, nullptr); }

    double Seconds() {
        std::lock_guard guard(lock);
        return double(mixed) / al_get_mixer_frequency(al_get_default_mixer());
    }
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

  private:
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

    std::mutex lock;
    double left = 0, right = 0;
    int64_t mixed = 0, from = 0, until = 0;
};
