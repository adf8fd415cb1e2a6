/*
 * Holds the table of start-up steps, the functions behind many of its rows, and RunProgram, which
 * works through it. Steps start from top to bottom and stop in the opposite order, so a step may
 * rely on what the rows above it have set up, both when it starts and when it stops. The game
 * itself is the last row: RunMainMenu is a start like the others, and the stops begin once it has
 * returned. A row without a start or a stop just has nothing to do at that end.
 */
#include "start_up_steps.h"

#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <ctime>
#include <filesystem>

#include <allegro5/allegro.h>
#include <allegro5/allegro_font.h>
#include <allegro5/allegro_image.h>
#include <allegro5/allegro_primitives.h>
#include <allegro5/allegro_ttf.h>

#include "ai/strategy/definition.h"
#include "core/failure.h"
#include "core/files/default_map.h"
#include "core/files/folders.h"
#include "core/files/mods.h"
#include "core/files/pack.h"
#include "core/files/settings.h"
#include "core/hotkeys.h"
#include "core/log.h"
#include "core/log_line.h"
#include "core/stop_hooks.h"
#include "core/text/language.h"
#include "core/text/text.h"
#include "core/threads/parallel.h"
#include "core/threads/thread_settings.h"
#include "core/version.h"
#include "effects/view/blast_drawing.h"
#include "effects/view/trail_drawing.h"
#include "graph/bitmap.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "graph/movie.h"
#include "graph/sound.h"
#include "menus/game_data.h"
#include "menus/main/main_menu.h"
#include "menus/options/display_change.h"
#include "menus/single_player.h"
#include "online/user_management.h"
#include "platform/crash_report.h"
#include "players/portraits.h"
#include "render/occupation_areas.h"
#include "render/tile_streaming.h"
#include "render/water.h"
#include "rules/technologies/registry.h"
#include "rules/units/unit_type.h"
#include "seams/loading.h"
#include "session/game_limits.h"
#include "session/game_speed_table.h"
#include "session/simulation_thread.h"
#include "session/view/loading_screen.h"
#include "session/view/world_listeners.h"
#include "ui/desktop.h"
#include "ui/event_pump.h"
#include "ui/hud_skin.h"
#include "ui/music.h"
#include "ui/video_links.h"

constexpr int WindowTitleText = 4056;
constexpr Size2 SmallestWindow{640, 480};

static Setting<std::string> DataPath{"DataPath", ""};  // in place of the user folder
static Setting<std::string> GamePath{"GamePath", ""};  // in place of "data" beside the program

// The null pointer keeps Allegro from registering its own clean-up at exit; the table's first row
// uninstalls it instead, after all other stops.
static void StartAllegro() {
    if (!al_install_system(ALLEGRO_VERSION_INT, nullptr)) FatalError("al_install_system failed\n");
}

// The settings in the system's own user folder may name other folders; those in the chosen one then hold.
static void MoveToChosenFolders() {
    if (!DataPath.Get().empty()) {
        // A relative path counts from the program's folder, an absolute one replaces it: beside a
        // program in /opt/game, "user" gives /opt/game/user, while "/srv/user" stays as it is.
        SetUserFolder(std::filesystem::path(ProgramFolder()) / DataPath.Get());
        // Read again from the folder just chosen, and before GamePath is looked at, so that a
        // GamePath set there counts. Another DataPath found there is not followed.
        ReadConfigFile();
    }
    if (!GamePath.Get().empty()) SetDataFolder(std::filesystem::path(ProgramFolder()) / GamePath.Get());
}

// The folders have to be settled before hotkeys, graphics settings and mods are read, or these
// could come from the wrong place.
static void ReadPlayersSettings() {
    ReadConfigFile();
    MoveToChosenFolders();
    ReadHotkeysFile();
    ReadGraphicsFile();
    RescanMods();
}

// From X11, whose header takes names such as Region and None for itself.
struct _XDisplay;
using DisplayLossHandler = int (*)(_XDisplay*);
// _XDisplay is the structure behind Xlib's own Display type, so this declaration fits the
// library's function.
extern "C" DisplayLossHandler XSetIOErrorHandler(DisplayLossHandler);

// Without a handler the program would end by `exit` while all its threads run, and crash. The war leaves a replay.
static int LeaveLostDisplay(_XDisplay*) {
    const GuardedLoad final(false);
    FatalError("The display is gone\n");
}

// Comes after the settings, since they may move the user folder where crash reports go. The X11
// handler belongs to the whole process, not to one connection, and can be set before the display
// is opened.
static void BeginLog() {
    AppendLogText("----------------------------------------------------------------\n");
    LogInfo("Starting, %s, Steam %s\n", VersionText, "none");
    InstallCrashReports(UserPath("crashinfo_"));
    XSetIOErrorHandler(LeaveLostDisplay);
}

// The font add-on has to come before the TTF add-on, which registers its loader with it.
static void StartAllegroAddons() {
    if (!al_init_image_addon()) FatalError("al_init_image_addon failed\n");
    if (!al_init_font_addon()) FatalError("al_init_font_addon failed\n");
    if (!al_init_ttf_addon()) FatalError("al_init_ttf_addon failed\n");
    if (!al_init_primitives_addon()) FatalError("al_init_primitives_addon failed\n");
}

// The folder may come from the GamePath setting. Testing it first gives a message that names it,
// before any pack is looked for.
static void OpenData() {
    if (!std::filesystem::is_directory(DataFolder()))
        FatalError("The game's data folder %s is missing\n", DataFolder().c_str());
    OpenDataPacks();
}

static void SeedRandom() { std::srand(unsigned(std::time(nullptr))); }

// The stop hook for tasks. A thread that waited for a task which it is running itself would never
// get on, so other threads only cancel.
static void HaltTasks() {
    GlobalTaskGroup().Cancel();
    if (IsMainThread()) WaitTaskGroup();  // another thread may be running one of the tasks
}

// Starts nothing by itself, but makes sure that tasks are halted when the program stops by way of
// the hooks. CloseTasks is the ordinary end.
static void StartTasks() { AddStopHook(StopOrder::Tasks, "tasks", HaltTasks); }

static void CloseTasks() {
    LogInfo("Closing tasks...  \n");
    GlobalTaskGroup().Cancel();
    WaitTaskGroup();
}

// A size in the settings is raised to the smallest window, each side by itself: 300 x 900 becomes
// 640 x 900. If either side is zero or less, the size goes to CreateDisplay as it is, and success
// then means full screen. If that display can't be made, a 1920 x 1080 one is tried.
static void OpenDisplay() {
    al_set_new_window_title(GetUIString(WindowTitleText));
    auto [width, height] = ScreenSize.Get();
    if (width > 0 && height > 0) {
        width = std::max(width, SmallestWindow.width);
        height = std::max(height, SmallestWindow.height);
    }
    if (!CreateDisplay(width, height, true))
        CreateDisplay(1920, 1080);
    else if (width < 1 || height < 1)
        FullScreen = true;
    // Loading stages can be shown from here on, as there is a display now; the "loading screen"
    // row ends them.
    BeginLoadingStages(1);
    AvailableVideoMem = SetVideoMemoryBudget(AvailableVideoMem);
}

// Without a sound system no sound slots are loaded, but the track lists are, so StopSound has to
// cope with both cases.
static void StartSound() {
    if (StartSoundSystem()) LoadSoundSlots();
    LoadMusicTrackLists();
}

// Undoes StartSound backwards. It is the stop of the "silence" row near the end of the table, not
// of "sound", so that the sound ends before the other subsystems.
static void StopSound() {
    FreeMusicTrackLists();
    FreeSoundSlots();
    StopSoundSystem();
}

// Who logs out or shuts the machine down closes the window too. A second signal ends the program at once.
static void CloseOnSignal(int signal) {
    std::signal(signal, SIG_DFL);
    WindowCloseRequested = true;
}

static void OpenInterface() {
    BuildDesktop();
    LoadHudSkin(DefaultSkinPath().c_str());
    LoadVideoLinks();
    // Raised once desktop, skin and video links are loaded; CloseInterface lowers it before the
    // desktop is freed.
    InterfaceReady = true;
    WindowResized = FitToDisplaySize;
    MayCloseWindow = SaveForResumingOnClose;
    // std::signal returns the handler that it replaces. A signal that was ignored before, as
    // SIGHUP is under nohup, is set back to ignored, so the program still outlives its terminal.
    for (const int signal : {SIGTERM, SIGHUP})
        if (std::signal(signal, CloseOnSignal) == SIG_IGN) std::signal(signal, SIG_IGN);
    TellMissingSkin();
    SetReloadQuestion(AskAboutMistake);
}

// The hooks are taken away first, so that nothing calls into the interface while the desktop is
// being freed.
static void CloseInterface() {
    SetReloadQuestion(nullptr);
    MayCloseWindow = nullptr;
    WindowResized = nullptr;
    InterfaceReady = false;
    FreeDesktop();
}

// Its row stands above sound, display and interface, so the file is written after those have
// stopped and includes what their stops may still change.
static void SaveSettings() { WriteConfigFile(); }

// {name, start, stop, readsData}. A new row goes where its start belongs; its stop then comes before the stops
// of everything above it.
static const StartUpStep Steps[] = {
    {"Allegro", StartAllegro, al_uninstall_system},
    {"listeners", ListenToWorld},
    {"tasks", StartTasks, CloseTasks},
    {"settings and mods", ReadPlayersSettings, FreeMods},
    {"log", BeginLog},
    {"Allegro's add-ons", StartAllegroAddons},
    {"random numbers", SeedRandom},
    {"data packs", OpenData, CloseDataPacks},
    {"language", LoadLanguageTables, FreeLanguageTables},
    {"default map", ReadDefaultMapFile},
    {"animations", CreateMovieTable, FreeMovieTable},
    {"keeping the settings", nullptr, SaveSettings},
    {"sound", StartSound},
    {"display", OpenDisplay, DestroyDisplay},
    {"fonts", LoadFonts, FreeFonts},
    {"interface", OpenInterface, CloseInterface},
    {"technologies", LoadTechnologies, FreeTechnologies, true},
    {"unit database", LoadUnitTypes, FreeUnitTypes, true},
    {"computer players' groups", LoadAIDefinitions, FreeAIDefinitions, true},
    {"computer players' strategies", LoadAIStrategyConfig, FreeAIStrategyDefs, true},
    {"game speeds", ReadSpeedConfig, nullptr, true},
    {"limits", LoadGameLimits, nullptr, true},
    {"portraits", LoadLeaderPortraitsAndIcons, nullptr, true},
    {"simulation", nullptr, StopSimulationThread},
    {"sea", InitWater, ReleaseWaterResources},
    {"terrain tiles", StartBigTextureStreaming, StopBigTextureStreaming},
    {"effects", StartExplosionEffectThread, StopExplosionEffectThread},
    {"trails", StartTrailThread, StopTrailThread},
    {"occupation areas", StartOccupationAreaThread, StopOccupationAreaThread},
    {"user management", InitUserManagement, ReleaseUserManagement},
    {"loading screen", EndLoadingStages},
    {"silence", nullptr, StopSound},  // before anything else ends
    {"main menu", RunMainMenu},
};

std::span<const StartUpStep> StartUpSteps() { return Steps; }

int RunProgram(int argc, char** argv) {
    WatchForOutOfMemory();
    // Only the first argument counts, in upper or lower case.
    MipsSwitch = argc > 1 && EqualNoCase(argv[1], "-MIPS");
    // Returns when the main menu, the last start, has ended.
    StartSteps(StartUpSteps());
    StopSteps(StartUpSteps());
    LogInfo("Normal exit\n\n");
    return 0;
}
