#include <cstdlib>
#include <ctime>

#include <allegro5/allegro.h>
#include <allegro5/allegro_font.h>
#include <allegro5/allegro_image.h>
#include <allegro5/allegro_primitives.h>
#include <allegro5/allegro_ttf.h>

#include "core/default_map.h"
#include "core/failure.h"
#include "core/folders.h"
#include "core/hotkeys.h"
#include "core/language.h"
#include "core/log.h"
#include "core/log_line.h"
#include "core/mods.h"
#include "core/pack.h"
#include "core/parallel.h"
#include "core/settings.h"
#include "core/start_up.h"
#include "core/thread_settings.h"
#include "core/version.h"
#include "menus/main_menu.h"
#include "platform/crash_report.h"

static void StartAllegro() {
    // The graphics driver may need it later than the game's own exit.
    if (!al_install_system(ALLEGRO_VERSION_INT, nullptr)) FatalError("al_install_system failed\n");
}

static void ReadPlayersSettings() {
    ReadConfigFile();
    ReadHotkeysFile();
    ReadGraphicsFile();
    RescanMods();
}

static void BeginLog() {
    AppendLogText("----------------------------------------------------------------\n");
    LogInfo("Starting, %s, Steam %s\n", VersionText, "none");
    InstallCrashReports(UserPath("crashinfo_"));
}

static void StartAllegroAddons() {
    if (!al_init_image_addon()) FatalError("al_init_image_addon failed\n");
    if (!al_init_font_addon()) FatalError("al_init_font_addon failed\n");
    if (!al_init_ttf_addon()) FatalError("al_init_ttf_addon failed\n");
    if (!al_init_primitives_addon()) FatalError("al_init_primitives_addon failed\n");
}

static void SeedRandom() { std::srand(unsigned(std::time(nullptr))); }

static void HaltTasks() {
    GlobalTaskGroup().Cancel();
    if (IsMainThread()) WaitTaskGroup();  // another thread may be running one of the tasks
}

static void CloseTasks() {
    LogInfo("Closing tasks...  \n");
    GlobalTaskGroup().Cancel();
    WaitTaskGroup();
}

static void SaveSettings() { WriteConfigFile(); }

// {name, start, stop, halt, readsData}. A new row goes where its start belongs; its stop then comes before the stops
// of everything above it.
static const StartUpStep Steps[] = {
    {"Allegro", StartAllegro, al_uninstall_system},
    {"tasks", nullptr, CloseTasks, HaltTasks},
    {"settings and mods", ReadPlayersSettings, FreeMods},
    {"log", BeginLog},
    {"Allegro's add-ons", StartAllegroAddons},
    {"random numbers", SeedRandom},
    {"data packs", OpenDataPacks, CloseDataPacks},
    {"language", LoadLanguageTables, FreeLanguageTables},
    {"default map", ReadDefaultMapFile},
    {"keeping the settings", nullptr, SaveSettings},
    {"main menu", RunMainMenu},
};

std::span<const StartUpStep> StartUpSteps() { return Steps; }
