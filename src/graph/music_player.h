#pragma once

#include <string>
#include <vector>

// Plays tracks on a thread of its own, which alone touches the streams.

struct MusicTrack {
    std::string file;
    float volume = 1;
    double next = 0;  // seconds after which the next track joins in; 0 for a pause after the end
};

void StartMusicPlayer();
void StopMusicPlayer();

// What to choose from. A list of another number fades the current track out first; the same number changes nothing.
void SetMusicPlaylist(int number, const std::vector<MusicTrack>& tracks);
void SetMusicGain(float gain);
// Waits until the stream is closed. The next SetMusicPlaylist goes on from there.
void SuspendMusicPlayer();

// For tests and the log: the file that plays, empty for none.
std::string GetPlayingTrack();
