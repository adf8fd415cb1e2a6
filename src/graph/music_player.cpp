/*
 * Plays the tracks of a playlist one after another on a thread of its own. Run calls Step over and
 * over and sleeps in between: a Step feeds the streams, moves the fade and starts the next track
 * when its time has come. Other threads change the shared state through the public functions under
 * m_lock, which the player thread gives up while it waits or reads a file. Two performances can
 * sound at once, the current one and the one before it.
 */
#include "graph/music_player.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <random>
#include <thread>
#include <utility>

#include <allegro5/allegro.h>
#include <allegro5/allegro_audio.h>

#include "core/files/file.h"
#include "core/log.h"
#include "core/text/text.h"
#include "graph/memory_file.h"
#include "graph/sound_file.h"

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

constexpr auto FadeStep = 50ms;
constexpr float FadePerStep = 0.05f / 1.5f;  // a second and a half from full to silent
constexpr auto PauseBetweenTracks = 3s;
constexpr unsigned FragmentCount = 8, FragmentFrames = 8192;  // more than a second ahead

// A track that is heard.
struct Performance {
    ALLEGRO_AUDIO_STREAM* stream = nullptr;
    std::unique_ptr<SoundFile> sound;  // what it plays
    int64_t fedFrames = 0;
    bool ended = false;
    float volume = 1;

    void Close() {
        if (stream) al_destroy_audio_stream(stream);
        *this = {};
    }
    // Hands what has been decoded over; false when all of it was heard.
    bool Feed() {
        // A tracker has no SoundFile: Allegro feeds it, and it is over when the stream stops.
        if (!sound) return al_get_audio_stream_playing(stream);
        const auto channels = size_t(sound->Channels());
        while (!ended) {
            auto* const samples = static_cast<int16_t*>(al_get_audio_stream_fragment(stream));
            if (!samples) break;
            const size_t frames = sound->Read(samples, FragmentFrames);
            // A fragment is played whole, so a short last one is filled up with silence.
            std::fill(samples + frames * channels, samples + FragmentFrames * channels, int16_t{0});
            al_set_audio_stream_fragment(stream, samples);
            fedFrames += FragmentFrames;
            ended = frames < FragmentFrames;
        }
        // After the last read the stream still plays what is queued; it is done when all 8
        // fragments are free again.
        return !ended || al_get_available_audio_stream_fragments(stream) < FragmentCount;
    }
    double HeardSeconds() const {
        if (!sound) return al_get_audio_stream_position_secs(stream);
        // What was fed is not yet heard: after 10 fragments, with 2 free, 6 still wait, so 4 x
        // 8192 = 32768 frames count, 0.74 seconds at a rate of 44100.
        const int64_t waiting = FragmentCount - al_get_available_audio_stream_fragments(stream);
        return double(std::max<int64_t>(0, fedFrames - waiting * FragmentFrames)) / sound->Rate();
    }
    void SetGain(float gain) const {
        if (stream) al_set_audio_stream_gain(stream, gain * volume);
    }
};

class MusicPlayer {
  public:
    void Run(std::stop_token stop) {
        std::unique_lock lock(m_lock);
        while (!stop.stop_requested()) {
            Step(lock);
            const bool fading = m_now.stream && (m_fade < 1 || m_number != m_playingNumber);
            auto wait = std::chrono::duration_cast<Clock::duration>(fading ? FadeStep : 250ms);
            // Wakes in time for the track that joins in, or sooner for feeding; the minimum of 1
            // ms keeps the wait positive when that time has passed.
            if (m_now.stream) wait = std::clamp<Clock::duration>(m_joinTime - Clock::now(), 1ms, wait);
            // The flag keeps a wake that came while Step had the lock open; a stop request ends
            // the wait too.
            m_changed.wait_for(lock, stop, wait, [this] { return m_wake; });
            m_wake = false;
        }
        Close();
    }

    void SetPlaylist(int number, const std::vector<MusicTrack>& tracks) {
        std::lock_guard lock(m_lock);
        // The same number changes nothing, even with other tracks, unless the player was
        // suspended: then this call sets it going again.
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
        if (m_now.stream) {
            m_resumeFile = m_playing;
            m_resumeSeconds = m_now.HeardSeconds();
        }
        Close();
    }

    std::string PlayingFile() {
        std::lock_guard lock(m_lock);
        return m_now.stream ? m_playing.file : "";
    }

  private:
    void Wake() {
        m_wake = true;
        m_changed.notify_all();
    }

    void ApplyGain() const {
        m_now.SetGain(m_fade * m_gain);
        m_before.SetGain(m_fade * m_gain);
    }
    void Close() {
        m_now.Close();
        m_before.Close();
    }

    void Step(std::unique_lock<std::mutex>& lock) {
        if (m_suspended) return;
        if (m_before.stream && !m_before.Feed()) m_before.Close();
        if (m_now.stream && m_number != m_playingNumber) {
            // Another playlist was set: the old one fades by a thirtieth a step, then the new one
            // starts without a pause.
            m_fade -= FadePerStep;
            if (m_fade > 0) return ApplyGain();
            Close();
            m_nextStart = Clock::now();
        }
        if (m_now.stream) {
            const bool goesOn = m_now.Feed();
            if (goesOn && Clock::now() < m_joinTime) {
                m_fade = std::min(1.f, m_fade + FadePerStep);
                return ApplyGain();
            }
            // The track has ended or its joining time has come. If it still sounds it moves to
            // m_before, and the next one can start in this same step; if it has ended, 3 seconds
            // of quiet follow.
            m_nextStart = Clock::now();
            m_before.Close();
            if (goesOn)
                std::swap(m_before, m_now);
            else
                m_now.Close(), m_nextStart += PauseBetweenTracks;
        }
        if (!m_tracks.empty() && Clock::now() >= m_nextStart) StartTrack(lock);
    }

    MusicTrack ChooseTrack() {
        MusicTrack before = m_playing;
        // A suspended track goes on only in the playlist it was playing in.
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
        // SetPlaylist may come while the lock is open. The number the track was chosen for is
        // kept, so the next Step sees the difference and fades it out.
        int number = m_number;
        lock.unlock();
        std::unique_ptr<SoundFile> sound;
        ALLEGRO_AUDIO_STREAM* const stream = OpenStream(track.file, start, sound);
        lock.lock();
        m_playing = track;
        m_playingNumber = number;
        if (!stream) {
            // Without this an unplayable file would be tried again and again. A list left empty
            // stays silent until another is set.
            std::erase_if(m_tracks, [&](const MusicTrack& other) { return other.file == track.file; });
            return;
        }
        m_now = {.stream = stream, .sound = std::move(sound), .volume = track.volume};
        // Suspend came during the reading and found no new stream to remember, so the place is
        // noted here.
        if (m_suspended) {
            m_resumeFile = track;
            m_resumeSeconds = start;
            return Close();
        }
        // Counting from the start offset makes HeardSeconds a position in the file.
        m_now.fedFrames = m_now.sound ? int64_t(start * m_now.sound->Rate()) : 0;
        m_now.Feed();
        // With next at 100 and a start at 40 the following track joins in 60 seconds from now;
        // without next it waits for the end.
        m_joinTime = track.next > 0 ? Clock::now() + std::chrono::milliseconds(int64_t((track.next - start) * 1000))
                                    : Clock::time_point::max();
        // Joining a track that still sounds, it begins at full volume; alone it fades in from
        // silence.
        m_fade = m_before.stream ? 1 : 0;
        ApplyGain();
        // Attached last, once fragments and gain are set, or it could be heard at the wrong
        // volume.
        al_attach_audio_stream_to_mixer(stream, al_get_default_mixer());
    }

    static ALLEGRO_AUDIO_STREAM* OpenStream(const std::string& name, double start, std::unique_ptr<SoundFile>& sound) {
        std::vector<uint8_t> bytes;
        if (!ReadWholeFile(name.c_str(), bytes)) {
            LogWarning("Music %s not found.\n", name.c_str());
            return nullptr;
        }
        ALLEGRO_AUDIO_STREAM* stream = nullptr;
        if (IsTracker(name)) {
            stream = OpenTracker(std::move(bytes), name, start);
        } else if ((sound = SoundFile::Open(std::move(bytes), name))) {
            sound->Seek(int64_t(start * sound->Rate()));
            stream = al_create_audio_stream(FragmentCount, FragmentFrames, unsigned(sound->Rate()),
                                            ALLEGRO_AUDIO_DEPTH_INT16,
                                            sound->Channels() == 1 ? ALLEGRO_CHANNEL_CONF_1 : ALLEGRO_CHANNEL_CONF_2);
        }
        if (!stream) LogWarning("Music %s can't be read.\n", name.c_str());
        return stream;
    }

    // Music in notes and instruments, which Allegro plays by itself.
    static bool IsTracker(std::string_view name) {
        return std::ranges::any_of(std::array{".mod", ".xm", ".it", ".s3m"}, [&](std::string_view ending) {
            return name.size() > ending.size() && EqualNoCase(name.substr(name.size() - ending.size()), ending);
        });
    }
    static ALLEGRO_AUDIO_STREAM* OpenTracker(std::vector<uint8_t> bytes, const std::string& name, double start) {
        ALLEGRO_FILE* const file = OpenMemoryFile(std::move(bytes));
        ALLEGRO_AUDIO_STREAM* const stream = al_load_audio_stream_f(file, name.c_str() + name.rfind('.'), 4, 4096);
        if (!stream) {  // else it owns the file
            al_fclose(file);
            return nullptr;
        }
        // Feed waits for the stream to stop, which a looping one wouldn't do.
        al_set_audio_stream_playmode(stream, ALLEGRO_PLAYMODE_ONCE);
        if (start > 0) al_seek_audio_stream_secs(stream, start);
        return stream;
    }

    std::mutex m_lock;
    std::condition_variable_any m_changed;
    bool m_wake = false;

    int m_number = -1;
    std::vector<MusicTrack> m_tracks;
    float m_gain = 1;

    Performance m_now, m_before;   // whose end still sounds
    Clock::time_point m_joinTime;  // when the next track joins in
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
// Declared after the player and so destroyed before it: the thread is joined while the player
// still exists.
std::jthread playerThread;

}  // namespace

void StartMusicPlayer() {
    if (playerThread.joinable()) return;
    playerThread = std::jthread([](std::stop_token stop) { player.Run(stop); });
}

void StopMusicPlayer() {
    playerThread.request_stop();
    // A thread can't join itself. After the join StartMusicPlayer can begin anew.
    if (playerThread.joinable() && playerThread.get_id() != std::this_thread::get_id()) playerThread.join();
}

void SetMusicPlaylist(int number, const std::vector<MusicTrack>& tracks) { player.SetPlaylist(number, tracks); }
void SetMusicGain(float gain) { player.SetGain(gain); }
void SuspendMusicPlayer() { player.Suspend(); }
std::string GetPlayingTrack() { return player.PlayingFile(); }
