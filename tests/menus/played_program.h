#pragma once

#include <chrono>
#include <csignal>
#include <cstdio>
#include <functional>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

#include "core/files/folders.h"
#include "core_folders.h"

// The game itself in a window of 1280 x 720, played from outside with mouse and keys. Places are those of a screen of
// 1920 x 1080. Menus take input in its order, however slow they are; what happens in a game is told by its saves.
class PlayedProgram {
  public:
    struct Place {
        int x, y;
    };

    static constexpr Place ExitButton{330, 1042};  // underlined while the mouse is over it

    // Players who sit side by side have a screen each, and draw less often.
    explicit PlayedProgram(const std::string& player = "Player", const std::string& display = getenv("DISPLAY"),
                           int frameRate = 30)
        : m_display(display) {
        Put("VARN.CFG", "ScreenSize 1280 720\nAvailableVideoMem 1024\nCustomFrameRate " + std::to_string(frameRate) +
                            "\nPlayerName \"" + player + "\"\n");
    }
    ~PlayedProgram() {
        if (!IsRunning()) return;
        kill(m_process, SIGKILL);
        waitpid(m_process, nullptr, 0);
    }

    void Start() {
        Launch();
        WaitForMenu();
    }
    void Launch() {
        const std::string program = ProgramFolder() + "globalwar";
        setenv("XDG_DATA_HOME", m_folders.User().c_str(), true);
        if ((m_process = fork()) == 0) {
            setenv("DISPLAY", m_display.c_str(), true);
#ifndef __SANITIZE_THREAD__  // its reports count
            std::ignore = std::freopen("/dev/null", "w", stderr);
#endif
            execl(program.c_str(), program.c_str(), nullptr);
            _exit(1);
        }
    }
    // By the menu's button; gives the exit code.
    int Quit() {
        Click(ExitButton);
        return AwaitEnd();
    }
    int LogOut() {
        kill(m_process, SIGTERM);
        return AwaitEnd();
    }

    // A window manager turns the closing into a question to the program. Gives the exit code.
    int CloseWindow() {
        const std::string manager = Output("openbox >/dev/null & echo $!");
        const int code = AwaitEnd([this] { Output("wmctrl -i -c " + m_window); });
        Output("kill " + manager);
        return code;
    }

    void Click(Place place) { Hands(MoveTo(place) + " click 1"); }
    void Drag(Place from, Place to) { Hands(MoveTo(from) + " mousedown 1 " + MoveTo(to) + " mouseup 1"); }
    void Scroll(Place place, int steps) {
        Hands(MoveTo(place) + " click --delay 10 --repeat " + std::to_string(steps) + " 5");
    }
    void Press(const std::string& key) { Hands("key " + key); }
    void Type(const std::string& text) { Hands("type '" + text + "'"); }
    void ChooseEntry(int index) { Click({1590, 338 + 101 * index}); }  // of the main menu's column

    void WaitFor(const char* what, const std::function<bool()>& condition) {
        using namespace std::chrono;
        for (auto end = steady_clock::now() + 6min; !condition(); std::this_thread::sleep_for(100ms))
            if (steady_clock::now() > end || (!IsRunning() && !condition()))
                throw std::runtime_error(std::string("Waited in vain for ") + what + "\n" + Text("Fatal.txt"));
    }
    // The sand of its emblem is nowhere else in that place.
    bool ShowsMenu() {
        m_window = Output("xdotool search --onlyvisible --name 'Global War' | head -1");
        return !m_window.empty() && Sees("p{1026,61}.r > 0.7 && p{1026,61}.g > 0.65 && p{1026,61}.b < 0.5");
    }
    // A button or a picture, and no bare ground.
    bool ShowsSomethingAt(Place place) {
        return Sees("standard_deviation > 0.04",
                    "-crop 48x16+" + std::to_string(place.x * 2 / 3 - 24) + "+" + std::to_string(place.y * 2 / 3 - 8));
    }
    void WaitForMenu() {
        WaitFor("the menu", [this] { return ShowsMenu(); });
        Hands("windowfocus --sync " + m_window);
        // What was clicked before a window comes to the front is void, so it must have done so. From an earlier run the
        // mouse may still lie on the button.
        const auto isLit = [this] { return Sees("p{240,710}.r > 0.8"); };
        WaitFor("the mouse to leave", [&] { return Hands(MoveTo({700, 400})), !isLit(); });
        WaitFor("the mouse", [&] { return Hands(MoveTo(ExitButton)), isLit(); });
    }

    // Waits for the game to run, and gives the folder of a quick save of it. `keyBefore` gets past a screen on the way.
    std::string QuickSave(const std::string& keyBefore = "") {
        const std::string slot = "SAVES/QUICK1/";
        for (const char* old : {"SAVES/QUICK1", "SAVES/QUICK2", "SAVES/QUICK3"})
            WaitFor("the end of an earlier save", [&] {
                std::error_code error;
                std::filesystem::remove_all(Path(old), error);
                return !error;
            });
        WaitFor("a quick save", [&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(500));
            return Has(slot) || (Press(keyBefore + " F5"), false);
        });
        return slot;
    }
    void LeaveGame() {
        Press("Escape");
        WaitForMenu();
    }

    std::string Path(const std::string& name) const { return m_folders.User() + "VARN-Dovremarch/" + name; }
    bool Has(const std::string& name) const { return std::filesystem::exists(Path(name)); }
    std::string Text(const std::string& name) const { return TestFolders::Text(Path(name)); }
    void Put(const std::string& name, const std::string& text) const { TestFolders::Put(Path(name), text); }

  private:
    bool IsRunning() {
        if (m_process > 0 && waitpid(m_process, &m_status, WNOHANG) == m_process) m_process = 0;
        return m_process > 0;
    }
    int AwaitEnd(const std::function<void()>& ask = [] {}) {
        WaitFor("the end", [&] { return ask(), !IsRunning(); });
        return WIFEXITED(m_status) ? WEXITSTATUS(m_status) : -1;
    }
    std::string MoveTo(Place place) const {
        return "mousemove --window " + m_window + " " + std::to_string(place.x * 2 / 3) + " " +
               std::to_string(place.y * 2 / 3);
    }
    bool Sees(const std::string& condition, const std::string& part = "") {
        return Output("xwd -silent -id " + m_window + " | convert xwd:- " + part + " -format '%[fx:" + condition +
                      "]' info:") == "1";
    }
    void Hands(const std::string& command) { Output("xdotool " + command); }
    std::string Output(const std::string& command) {  // its first word
        FILE* pipe = popen(("export DISPLAY=" + m_display + "; (" + command + ") 2>/dev/null").c_str(), "r");
        char word[64] = "";
        std::ignore = std::fscanf(pipe, "%63s", word);
        pclose(pipe);
        return word;
    }

    TestFolders m_folders;
    const std::string m_display;
    pid_t m_process = 0;
    int m_status = 0;
    std::string m_window;
};
