#pragma once

// Music from the track list "ogg/music.txt", a line for each track:
//
//     MENU "ogg/night_watch.ogg"
//     PEACE "ogg/long_orbit.opus" Volume 0.8
//     TENSION "ogg/border.ogg" Next 120
//
// The first word is the mood: MENU, PEACE, TENSION (war near the player), MISSILES (missiles in flight that call for an
// answer) or AFTERMATH (much of the world has died). A mood without tracks borrows from the one before it in this row.
// After a track there is a pause, but Next lets the next one begin so many seconds after it, over its last notes.
// Ogg Vorbis, Opus, FLAC and tracker modules are played.

enum MusicMood { MusicMenu, MusicPeace, MusicTension, MusicMissiles, MusicAftermath, MusicMoodCount };

void LoadMusicTrackLists();
void FreeMusicTrackLists();

// Once every frame of every screen: chooses the mood from the screen and the state of the game.
void UpdateMusic();
// 0 to 250, as the options show it. Heard at once.
void SetMusicVolume(float volume);
// For a new or loaded game: forget how the last one sounded.
void ResetGameMusic();
// Remembers the track and its place and lets the stream go; UpdateMusic goes on from there.
void SuspendMusic();
