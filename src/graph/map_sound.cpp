// Sounds on the map: a fixed set of channels that the loudest sounds near the view share.
#include <algorithm>
#include <array>
#include <cmath>
#include <mutex>
#include <random>
#include <vector>

#include <allegro5/allegro.h>
#include <allegro5/allegro_audio.h>

#include "core/ui_clock.h"
#include "graph/map_mixer.h"
#include "graph/sound.h"
#include "graph/sound_mixing.h"

namespace {

constexpr int OnceChannels = 16;
constexpr int AmbientChannels = 8;    // one for each kind of engine
constexpr int AmbientHoldTicks = 15;  // without being refreshed
constexpr float AmbientChangePerTick = 0.05f;
constexpr float SilentGain = 0.02f;
constexpr float PitchChance = 0.04f;  // or salvoes sound like one shot, played again and again
constexpr int TicksPerSecond = 60;

struct MapSound {
    double x = 0, y = 0;
    int sound = -1;
    float size = 1, volume = 1, speed = 1;
    int priority = 0;
    float muteLength = 0;
    bool ambient = false;
};

struct Heard {
    float gain = 0, pan = 0;
};

// The instance is made on first use and kept. The sound stays noted in playing after it has run
// out, so IsPlaying has to ask Allegro too.
struct Channel {
    ALLEGRO_SAMPLE_INSTANCE* instance = nullptr;
    MapSound playing;
    int64_t refreshedTick = 0;
    Heard heard;  // of ambient sounds, which change gently

    bool IsPlaying() const { return instance && playing.sound >= 0 && al_get_sample_instance_playing(instance); }
};

// The first 16 play sounds once, the last 8 loop; code that walks them tells the two kinds apart
// by index alone.
std::array<Channel, OnceChannels + AmbientChannels> channels;

std::mutex requestsLock;
std::vector<MapSound> requests;  // from any thread

double listenerX = 0.5, listenerY = 0.5, listenerWidth = 1;
MapMixer mix(0.4f);  // softer than the alarms, whatever happens

Heard HearAt(const MapSound& sound) {
    double aside = sound.x - listenerX;
    // 0.95 seen from 0.05 is 0.9 aside, which becomes -0.1, the short way.
    aside -= std::round(aside);  // around the globe
    double along = (sound.y - listenerY) / 2;
    double halfView = listenerWidth / 2;
    // Full inside the view, gone a view's width outside of it.
    double beyond = std::max(0.0, std::hypot(aside, along) - halfView) / (listenerWidth * std::max(0.1f, sound.size));
    double nearness = std::clamp(1 - beyond, 0.0, 1.0);
    // From high up only what is large is heard well.
    double height = std::min(1.0, std::sqrt(0.15 * sound.size / listenerWidth));
    return {float(nearness * nearness * height) * sound.volume, float(std::clamp(aside / halfView * 0.8, -0.8, 0.8))};
}

void Apply(const Channel& channel, const Heard& heard) {
    al_set_sample_instance_gain(channel.instance, heard.gain);
    al_set_sample_instance_pan(channel.instance, heard.pan);
}

// Without a sample the channel goes on with what it had. A later failure leaves it free, since
// nothing plays on it then.
bool Start(Channel& channel, const MapSound& sound, const Heard& heard, ALLEGRO_PLAYMODE mode) {
    ALLEGRO_SAMPLE* sample = GetSoundSample(sound.sound);
    if (!sample) return false;
    if (!channel.instance) {
        channel.instance = al_create_sample_instance(nullptr);
        if (!channel.instance) return false;
        al_attach_sample_instance_to_mixer(channel.instance, mix.Open());
    }
    al_stop_sample_instance(channel.instance);
    if (!al_set_sample(channel.instance, sample)) return false;
    al_set_sample_instance_playmode(channel.instance, mode);
    al_set_sample_instance_speed(channel.instance, std::clamp(sound.speed, 0.1f, 8.f));
    channel.playing = sound;
    channel.refreshedTick = UITick;
    channel.heard = heard;
    Apply(channel, heard);
    return al_play_sample_instance(channel.instance);
}

void Stop(Channel& channel) {
    if (channel.instance) al_stop_sample_instance(channel.instance);
    channel.playing = {};
}

// Tells whether the same sound began less than muteLength seconds ago, wherever on the map, and if
// not, notes this tick as its start. A length of 0.5 blocks 30 ticks; blocked calls don't prolong
// it. The index needs no check here because Request has turned bad ones away.
bool IsMuted(const MapSound& sound) {
    static std::array<int64_t, SoundSlotCount> startedTick;
    static bool prepared = false;
    if (!prepared) startedTick.fill(-1'000'000);
    prepared = true;
    int64_t& started = startedTick[sound.sound];
    if (float(UITick - started) < sound.muteLength * TicksPerSecond && UITick >= started) return true;
    started = UITick;
    return false;
}

void StartOnce(MapSound sound) {
    static std::minstd_rand chance;
    const Heard heard = HearAt(sound);
    // Silence is tested first: a sound too far away to hear must not mute the next one nearby.
    if (heard.gain < SilentGain || IsMuted(sound)) return;
    // A free channel, else the least important sound, the quietest of these.
    Channel* best = nullptr;
    for (int i = 0; i < OnceChannels; i++) {
        Channel& channel = channels[i];
        if (!channel.IsPlaying()) {
            best = &channel;
            break;
        }
        // Pairs compare priority first and gain only between equals: at priority 0 even a loud
        // sound gives way to a faint one of priority 1.
        auto rank = [](const Channel& c) { return std::pair(c.playing.priority, HearAt(c.playing).gain); };
        if (!best || rank(channel) < rank(*best)) best = &channel;
    }
    if (best->IsPlaying() &&
        std::pair(best->playing.priority, HearAt(best->playing).gain) >= std::pair(sound.priority, heard.gain)) {
        return;
    }
    sound.speed *= std::uniform_real_distribution(1 - PitchChance, 1 + PitchChance)(chance);
    Start(*best, sound, heard, ALLEGRO_PLAYMODE_ONCE);
}

// Of each kind of engine only the nearest is heard: a hundred of them hum like one.
void RefreshAmbient(const MapSound& sound) {
    const float gain = HearAt(sound).gain;
    if (gain < SilentGain) return;
    Channel* free = nullptr;
    for (int i = OnceChannels; i < int(channels.size()); i++) {
        Channel& channel = channels[i];
        if (!channel.IsPlaying()) {
            free = &channel;
        } else if (channel.playing.sound == sound.sound) {
            // Within one tick the loudest request wins. In a later tick the first one takes over
            // and may be outdone again, so the hum follows whichever engine is loudest now.
            if (channel.refreshedTick == UITick && HearAt(channel.playing).gain >= gain) return;
            // Nothing is restarted: the loop runs on, and ChangeGently brings gain and pan over
            // without a jump.
            channel.playing = sound;
            channel.refreshedTick = UITick;
            return;
        }
    }
    // Starts at gain 0 and grows by at most 0.05 an update. With no free channel the request is
    // dropped, and the next refresh tries again.
    if (free) Start(*free, sound, {0, HearAt(sound).pan}, ALLEGRO_PLAYMODE_LOOP);
}

// False when it has faded out.
bool ChangeGently(Channel& channel) {
    // Refreshes may skip a few frames without a gap: at 60 ticks a second the hold lasts a quarter
    // of a second.
    const bool held = UITick - channel.refreshedTick <= AmbientHoldTicks;
    Heard wanted = HearAt(channel.playing);
    if (!held) wanted.gain = 0;
    auto approach = [](float& value, float target) {
        value += std::clamp(target - value, -AmbientChangePerTick, AmbientChangePerTick);
    };
    approach(channel.heard.gain, wanted.gain);
    approach(channel.heard.pan, wanted.pan);
    return held || channel.heard.gain > 0;
}

void Request(const MapSound& sound) {
    if (sound.sound < 0 || sound.sound >= SoundSlotCount || !IsSoundAvailable() || IsSoundMuted()) return;
    std::lock_guard lock(requestsLock);
    // The limit keeps the list from growing without end while nobody empties it.
    if (requests.size() < 4096) requests.push_back(sound);
}

}  // namespace

void PlayPositionalSound(double x, double y, int sound, float size, float volume, float speed, int priority,
                         float muteLength) {
    Request({x, y, sound, size, volume, speed, priority, muteLength, false});
}

void RefreshAmbientSound(double x, double y, int sound, float volume) {
    Request({x, y, sound, 0.5f, volume, 1, 0, 0, true});
}

void UpdatePositionalSounds(bool worldMoves) {
    static std::vector<MapSound> due;
    due.clear();
    {
        std::lock_guard lock(requestsLock);
        due.swap(requests);
    }
    // The requests have been taken by now even if nothing plays, so old ones don't burst out once
    // sound returns.
    if (!IsSoundAvailable()) return;
    UpdateWorldSignals(worldMoves);
    mix.SetVolume(GetEffectGain());
    if (!mix.LetThrough(worldMoves && !IsSoundMuted())) return;
    for (const MapSound& sound : due) sound.ambient ? RefreshAmbient(sound) : StartOnce(sound);

    for (size_t i = 0; i < channels.size(); i++) {
        Channel& channel = channels[i];
        if (!channel.IsPlaying()) continue;
        if (i < OnceChannels)
            Apply(channel, HearAt(channel.playing));
        else if (ChangeGently(channel))
            Apply(channel, channel.heard);
        else
            Stop(channel);
    }
}

void SetSoundListener(double x, double y, double viewWidth) {
    listenerX = x;
    listenerY = y;
    // HearAt divides by the width, which therefore must not reach 0.
    listenerWidth = std::clamp(viewWidth, 1e-4, 1.0);
}

void StopPositionalSounds() {
    {
        std::lock_guard lock(requestsLock);
        requests.clear();
    }
    StopWorldSignals();
    // Waves cut off in mid-swing click, so the mixer fades first; with nothing playing there is no
    // wait.
    if (std::ranges::any_of(channels, &Channel::IsPlaying)) mix.FadeOutNow();
    for (Channel& channel : channels) Stop(channel);
}

// Instances go before the mixer they are attached to. Emptied channels get new ones on their next
// Start, on a new mixer.
void ReleaseMapChannels() {
    StopPositionalSounds();
    for (Channel& channel : channels) {
        if (channel.instance) al_destroy_sample_instance(channel.instance);
        channel = {};
    }
    mix.Close();
    ReleaseWorldSignals();
}
