#pragma once

#include <functional>

#include <allegro5/allegro.h>
#include <allegro5/allegro_font.h>
#include <allegro5/allegro_ttf.h>

#include "ai/groups/composition.h"
#include "ai/strategy/definition.h"
#include "ai/threads.h"
#include "core/failure.h"
#include "core/files/mods.h"
#include "core/files/settings.h"
#include "core/random.h"
#include "headless_steps.h"
#include "net/network_session.h"
#include "players/votes.h"
#include "rules/technologies/registry.h"
#include "rules/units/values.h"
#include "seams/loading.h"
#include "session/game_end.h"
#include "session/game_speed.h"
#include "session/game_speed_table.h"
#include "session/loading.h"
#include "session/rule_editing.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "units/tick/unit_tick.h"

struct MatchChoice {
    std::string mode = "Conquest";  // a folder of GameMode; none for a scenario
    std::string map = "Maps/middle_sea.txt";
    unsigned seed = 1;
    int speedLevel = SpeedDial::Steps;
    int idlePerson = -1;                              // the side of a person who does nothing
    std::function<void(GameParameters&)> setUp = {};  // what is changed on the screen of the new game
};

// The data of a game mode (a folder of GameMode), while it lives.
class ModeRules {
  public:
    explicit ModeRules(const std::string& mode) {
        // The load measures names in the game's fonts.
        static const bool ready = al_init() && al_init_font_addon() && al_init_ttf_addon();
        const GuardedLoad guard;
        if (!ready || (!mode.empty() && !MountDataLayer(("GameMode/" + mode).c_str(), false)))
            FatalError("No game mode %s\n", mode.c_str());
        LoadTechnologies();
        LoadUnitTypes();
        LoadAIDefinitions();
        LoadAIStrategyConfig();
        ReadSpeedConfig();
    }
    ~ModeRules() {
        FreeAIStrategyDefs();
        FreeAIDefinitions();
        FreeUnitTypes();
        FreeTechnologies();
        FreeMods();
    }
};

// A game of a mode as the menu starts it, played by the computer without a screen; a seed always gives the same match.
// The caller has set the data and the user folder. Throws a DataError when the game can't be built.
class FreeMatch {
  public:
    explicit FreeMatch(const MatchChoice& choice) : m_rules(choice.mode) {
        GetRandomEngine().seed(choice.seed);
        KeepFPS = false;  // else the pace depends on the machine
        AutoSavePeriod = 0;
        Load(SetUp(choice), {.applySetup = true});
        Begin(choice);
    }
    ~FreeMatch() {
        StopSimulationThread();
        CloseGame();
        TheSpeedDial.reset();
        GameEndState = NoGame;
        PlayerCount = 0;
        LocalPlayer = -1;
        InitNetworkSession();
    }

    static void Frame() {
        UpdateVotes();
        RunHeadlessFrame();
        if (OrderOfWorlds != WorldOrder::OnGameThreads) RunAICyclesInTurn();
    }
    // In place of the running match.
    static void LoadSave(const std::string& worldText) {
        GameParameters setup;
        setup.MapPath = worldText;
        const int person = LocalPlayer;
        Load(setup, {});
        Begin({.idlePerson = person});
    }
    static int64_t Tick() { return referenceWorld->tick; }
    static bool IsOver() { return referenceWorld->gameOver || CountActivePlayers() <= 1; }

  private:
    static void Load(GameParameters& setup, const WorldLoad& how) {
        CloseGame();
        ResetTechnologyResearchState();
        if (!LoadGameWorld(setup, how)) throw DataError("The map " + setup.MapPath + " can't be loaded\n");
    }

    // What the screen of a new game hands over.
    static GameParameters& SetUp(const MatchChoice& choice) {
        GameParameters& setup = GetSessionSetup();
        setup.ResetToDefaults();
        if (!choice.mode.empty()) setup.LoadNewGameSettings();
        setup.MapPath = choice.map;
        Load(setup, {.fromSetup = true});
        setup.ApplyMapSettings();
        setup.SidesInGame = GetActivePlayerMask();
        if (choice.setUp) choice.setUp(setup);
        setup.SelectedSide = choice.idlePerson < PlayerCount ? choice.idlePerson : -1;
        setup.ComputerSides.Remove(setup.SelectedSide);
        DealForces(setup);
        return setup;
    }

    static void Begin(const MatchChoice& choice) {
        LocalPlayer = choice.idlePerson < PlayerCount ? choice.idlePerson : -1;
        if (LocalPlayer >= 0) PlayerTable[LocalPlayer].AI = false;
        RecomputeProjectedValues(-1);
        CopyProjectedValuesToHeadWorld();
        TheSpeedDial = std::make_unique<SpeedDial>();
        TheSpeedDial->speeds.fill(choice.speedLevel);
        CurrentMap->NoPlayerGameSpeed = GameSpeeds.ticks[choice.speedLevel];
        Session.sessionState = InGame;
        GameEndState = GameInProgress;
        displayWorld = referenceWorld;
        ResetSimulationPacing();
    }

    ModeRules m_rules;
};
