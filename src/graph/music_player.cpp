#include "graph/music_player.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <random>
#include <thread>
#include <utility>

#include <allegro5/allegro.h>
#include <allegro5/allegro_audio.h>

#include "core/log.h"
#include "graph/memory_file.h"

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

constexpr auto FadeStep = 50ms;
constexpr float FadePerStep = 0.05f / 1.5f;  // a second and a half from full to silent
constexpr auto PauseBetweenTracks = 3s;

class MusicPlayer {
  public:
    void Run(std::stop_token stop) {
        std::unique_lock lock(m_lock);
        while (!stop.stop_requested()) {
            Step(lock);
            m_changed.wait_for(lock, stop, GetWait(), [this] { return m_wake; });
            m_wake = false;
        }
        Close();
    }

    void SetPlaylist(int number, const std::vector<MusicTrack>& tracks) {
        std::lock_guard lock(m_lock);
        if (m_number == number && !m_suspended) return;
        m_number = number;
        m_tracks = tracks;
        m_suspended = false;
        Wake();
    }

    void SetGain(float gain) {
        std::lock_guard lock(m_lock);
        if (m_gain == gain) return;
        m_gain = gain;
        ApplyGain();
    }

    void Suspend() {
        std::unique_lock lock(m_lock);
        if (m_suspended) return;
        m_suspended = true;
        if (m_stream) {
            m_resumeFile = m_playing;
            m_resumeSeconds = al_get_audio_stream_position_secs(m_stream);
        }
        Close();
    }

    std::string PlayingFile() {
        std::lock_guard lock(m_lock);
        return m_stream ? m_playing.file : "";
    }

  private:
    void Wake() {
        m_wake = true;
        m_changed.notify_all();
    }

    std::chrono::milliseconds GetWait() const {
        if (!m_stream) return 250ms;
        if (m_fade < 1 || m_number != m_playingNumber) return FadeStep;
        return std::clamp(std::chrono::milliseconds(int64_t(GetSecondsToTail() * 1000)), 5ms, 250ms);
    }

    void ApplyGain() {
        if (m_stream) al_set_audio_stream_gain(m_stream, m_fade * m_gain * m_playing.volume);
        if (m_tail) al_set_audio_stream_gain(m_tail, m_fade * m_gain * m_tailVolume);
    }

    static void Close(ALLEGRO_AUDIO_STREAM*& stream) {
        if (stream) al_destroy_audio_stream(stream);
        stream = nullptr;
    }
    void Close() {
        Close(m_stream);
        Close(m_tail);
    }

    double GetSecondsToTail() const {
        if (m_playing.tail <= 0) return 1;
        return al_get_audio_stream_length_secs(m_stream) - m_playing.tail - al_get_audio_stream_position_secs(m_stream);
    }

    void Step(std::unique_lock<std::mutex>& lock) {
        if (m_suspended) return;
        if (m_tail && !al_get_audio_stream_playing(m_tail)) Close(m_tail);
        if (m_stream && m_number != m_playingNumber) {
            m_fade -= FadePerStep;
            if (m_fade > 0) return ApplyGain();
            Close();
            m_nextStart = Clock::now();
        }
        if (m_stream) {
            if (al_get_audio_stream_playing(m_stream)) {
                if (m_fade < 1) {
                    m_fade = std::min(1.f, m_fade + FadePerStep);
                    ApplyGain();
                }
                if (GetSecondsToTail() > 0) return;
                Close(m_tail);
                m_tail = std::exchange(m_stream, nullptr);
                m_tailVolume = m_playing.volume;
                m_nextStart = Clock::now();
            } else {
                Close();
                m_nextStart = Clock::now() + PauseBetweenTracks;
            }
        }
        if (!m_tracks.empty() && Clock::now() >= m_nextStart) StartTrack(lock);
    }

    MusicTrack ChooseTrack() {
        MusicTrack before = m_playing;
        if (!m_resumeFile.file.empty() && m_playingNumber == m_number) return m_resumeFile;
        std::vector<const MusicTrack*> others;
        for (const MusicTrack& track : m_tracks) {
            if (track.file != before.file) others.push_back(&track);
        }
        return others.empty() ? m_tracks[0] : *others[m_random() % others.size()];
    }

    // Reading the file takes a while: the lock is open meanwhile.
    void StartTrack(std::unique_lock<std::mutex>& lock) {
        MusicTrack track = ChooseTrack();
        double start = track.file == m_resumeFile.file ? m_resumeSeconds : 0;
        m_resumeFile = {};
        int number = m_number;
        lock.unlock();
        ALLEGRO_AUDIO_STREAM* stream = OpenStream(track.file);
        lock.lock();
        m_playing = track;
        m_playingNumber = number;
        if (!stream) {
            std::erase_if(m_tracks, [&](const MusicTrack& other) { return other.file == track.file; });
            return;
        }
        m_stream = stream;
        if (m_suspended) {
            m_resumeFile = track;
            m_resumeSeconds = start;
            return Close();
        }
        al_set_audio_stream_playmode(stream, ALLEGRO_PLAYMODE_ONCE);
        if (start > 0) al_seek_audio_stream_secs(stream, start);
        m_fade = m_tail ? 1 : 0;
        ApplyGain();
        al_attach_audio_stream_to_mixer(stream, al_get_default_mixer());
    }

    static ALLEGRO_AUDIO_STREAM* OpenStream(const std::string& name) {
        ALLEGRO_FILE* file = OpenDataFile(name.c_str());
        if (!file) {
            LogWarning("Music %s not found.\n", name.c_str());
            return nullptr;
        }
        size_t dot = name.rfind('.');
        std::string extension = dot == std::string::npos ? "" : name.substr(dot);
        ALLEGRO_AUDIO_STREAM* stream = al_load_audio_stream_f(file, extension.c_str(), 4, 4096);
        if (!stream) {  // else it owns the file
            al_fclose(file);
            LogWarning("Music %s can't be read.\n", name.c_str());
        }
        return stream;
    }

    std::mutex m_lock;
    std::condition_variable_any m_changed;
    bool m_wake = false;

    int m_number = -1;
    std::vector<MusicTrack> m_tracks;
    float m_gain = 1;

    ALLEGRO_AUDIO_STREAM* m_stream = nullptr;
    ALLEGRO_AUDIO_STREAM* m_tail = nullptr;  // the end of the track before
    float m_tailVolume = 1;
    MusicTrack m_playing;
    int m_playingNumber = -1;
    float m_fade = 0;
    Clock::time_point m_nextStart{};
    bool m_suspended = false;
    MusicTrack m_resumeFile;
    double m_resumeSeconds = 0;
    std::minstd_rand m_random{std::random_device()()};
};

MusicPlayer player;
std::jthread playerThread;

}  // namespace

void StartMusicPlayer() {
    if (playerThread.joinable()) return;
    playerThread = std::jthread([](std::stop_token stop) { player.Run(stop); });
}

void StopMusicPlayer() {
    playerThread.request_stop();
    if (playerThread.joinable() && playerThread.get_id() != std::this_thread::get_id()) playerThread.join();
}

void SetMusicPlaylist(int number, const std::vector<MusicTrack>& tracks) { player.SetPlaylist(number, tracks); }
void SetMusicGain(float gain) { player.SetGain(gain); }
void SuspendMusicPlayer() { player.Suspend(); }
std::string GetPlayingTrack() { return player.PlayingFile(); }
