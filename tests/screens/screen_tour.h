#pragma once

#include <atomic>
#include <deque>
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "core_folders.h"
#include "known_course.h"
#include "strokes.h"
#include "ui/input.h"

struct AtlasSprite;
struct Color;
struct MusicTrack;
class StateInWords;

// The whole program on a single thread, from its main menu on. Mouse and keys follow a list of steps, frame by frame,
// and what the screen shows is written down for one who knows it. A clock counts the frames, so each run is the same.
class ScreenTour {
  public:
    explicit ScreenTour(const std::string& name, const std::string& size = "1280 720");
    ~ScreenTour();

    // ---- The steps, in this order. Each begins some frames after the one before ----
    void Then(std::function<void()> step) { m_steps.push_back(std::move(step)); }
    void Click(const std::string& words, int which = 0);  // a text or picture that the screen shows, counted from 0
    void Click(ScreenPoint place, unsigned button = 1);   // as in a window of 1280 x 720
    void Press(int key, unsigned modifierKey = 0);
    void Hold(int key, bool down = true);  // until it is let go
    void Type(std::string_view letters);
    void Drag(ScreenPoint from, ScreenPoint to, unsigned button = 1);
    void Wait(int frames);
    // What stands there now that didn't when it was last told; of further lines only a sum.
    void Tell(const std::string& chapter, int mostLines = 60);

    void Run();  // and compares

    // ---- For the steps ----
    void MoveMouse(ScreenPoint place);
    void PressAndRelease(unsigned button = 1);
    void TurnWheel(ScreenPoint place, int steps);
    void TellNow(const std::string& chapter, int mostLines = 60);
    // What the HUD answers wherever the mouse stands: on a grid, and on each text and picture that is there.
    // Gives one place for each answer.
    std::vector<ScreenPoint> SweepHud(ScreenPoint from, ScreenPoint to, int step);
    void TellWorld();     // what has changed in it
    void TellSettings();  // and in the files that keep the player's choices
    void Say(const std::string& line) { m_known.Say(line); }
    // Steps that come before all others.
    void First(std::vector<std::function<void()>> steps);

    // ---- In place of the window system, by the linker ----
    static inline ScreenTour* running = nullptr;
    static inline int64_t nanoseconds = 1'000'000'000;
    static bool IsPainted();
    static bool IsSeen() { return running && running->m_seen; }
    static void Hear(const char* what, int sound);
    static void HearMusic(const std::vector<MusicTrack>& tracks);
    bool NextEvent(void* event);
    void EndFrame();
    static inline std::atomic<bool> lobbiesAnswer = false;
    static void LetLobbiesAnswer() {
        lobbiesAnswer = true;
        lobbiesAnswer.notify_all();
    }
    ScreenPoint mouse{640, 360};
    unsigned heldButtons = 0;
    std::set<int> heldKeys;

  private:
    struct Words {
        std::string text;
        int x, y;
        std::string colour;
    };
    static void Listen();
    static std::string Describe(const Words& words);
    // What the drawing shows, without a frame of its own.
    std::vector<std::string> Read(const std::function<void()>& draw);
    void SayNewLines(const std::vector<std::string>& now, const std::vector<std::string>& before, int most);
    std::vector<std::string> ListLines() const;
    void SayStrokes();
    void SayView();  // what is selected, and how the map is looked at, where that has changed
    void SendKey(unsigned type, int key, int letter = 0);
    void SendButton(unsigned type, unsigned button);

    struct Over {  // ends the program's loops
        Over() { LetLobbiesAnswer(); }
    };

    KnownCourse m_known;
    TestFolders m_folders;
    std::deque<std::function<void()>> m_steps;
    int m_wait = 0;
    bool m_seen = true;                  // the frame that is being drawn, by the next step
    std::deque<std::string> m_events;    // bytes of the window system's
    std::vector<Words> m_now, m_shown;   // while a frame is drawn, and of the last one
    std::vector<ScreenPoint> m_middles;  // of what is drawn
    struct Picture {
        std::string place;
        ScreenPoint middle;
    };
    std::map<std::string, std::vector<Picture>> m_picturesNow, m_pictures;  // by names
    std::vector<std::string> m_told;
    Strokes m_strokes;                                 // of the last frame
    std::map<std::string, std::string> m_strokesTold;  // by shaders
    std::map<std::string, int> m_heard;
    std::string m_music;  // what plays now
    std::map<std::string, int64_t> m_view;
    std::map<std::string, std::string> m_topics;
    const std::unique_ptr<StateInWords> m_state;
    std::map<std::string, std::vector<std::string>> m_settings;  // lines, by files
    size_t m_messages = 0;                                       // that were told
};
