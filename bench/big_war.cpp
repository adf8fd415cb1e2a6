// What a war of thousands costs: ten nations at war on the Earth, in battles of fifty units, and a match of computer
// players. Each runs in a process of its own, so that its memory is its own. The same arguments give the same wars.

#include <cstdio>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <random>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

#include <allegro5/allegro.h>
#include <allegro5/allegro_font.h>
#include <allegro5/allegro_ttf.h>

#include "ai/groups/composition.h"
#include "ai/strategy/definition.h"
#include "ai/threads.h"
#include "core/failure.h"
#include "core/files/crc32.h"
#include "core/files/folders.h"
#include "core/files/mods.h"
#include "core/files/settings.h"
#include "core/memory/bit_stream.h"
#include "core/random.h"
#include "core/ui_clock.h"
#include "menus/save_games.h"
#include "net/messages/diplomacy.h"
#include "net/messages/unit_creation.h"
#include "net/network_game.h"
#include "net/network_session.h"
#include "players/land/ownership_jobs.h"
#include "players/votes.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/research.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "seams/loading.h"
#include "seams/turns.h"
#include "session/game_end.h"
#include "session/game_speed.h"
#include "session/game_speed_table.h"
#include "session/replay.h"
#include "session/simulation_thread.h"
#include "session/simulation_tick.h"
#include "state/game_parameters.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/orders/new_orders.h"
#include "units/tick/unit_tick.h"
#include "units/unit_life.h"
#include "units/unit_placing.h"

// It needs nothing of tests/, so that it can be laid into an older checkout for a comparison.
#if __has_include("session/side_by_side.h")
#include "core/threads/parallel.h"
#include "session/side_by_side.h"
#endif
#if __has_include("session/reference_step.h")
#include "session/reference_step.h"
#endif
#ifdef DATA_FOLDER
// Given by the build as a macro, or else taken from the build's header.
constexpr char BuiltDataFolder[] = DATA_FOLDER;
#else
#include "build_folders.h"
#include "players/relation_changes.h"
#include "rules/technologies/registry.h"
#include "session/head_world.h"
#include "session/loading.h"
#include "session/network_frame.h"
#endif

namespace {

constexpr char Usage[] =
    "bench_big_war [--data FOLDER] [--ticks N] [--match LAST_TICK] [--alone] [UNITS ...]\n"
    "  Without UNITS and --match: wars of 1000, 3000 and 10000 units, and an hour of Conquest (216000 ticks).\n"
    "  --ticks    how many are measured of each war; 1200 unless given\n"
    "  --alone    one thread does all of a war, without helpers; else the game's time is that of the busier world's\n";

// The processor's time, of all threads: a busy machine gives nearly the same figures.
double Milliseconds() { return 1000.0 * double(std::clock()) / CLOCKS_PER_SEC; }
// Of the calling thread alone: what a frame waits for.
double ThreadMilliseconds() {
    // The clock's zero has no meaning for callers, who use differences. 2 s and 500000000 ns give
    // 2500.
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return 1000.0 * double(time.tv_sec) + double(time.tv_nsec) / 1e6;
}

// Reads the file word by word; the number after the key is in kB. The key must include its colon,
// as in "VmRSS:". A key that isn't found gives 0.
long Megabytes(const std::string& key) {
    std::ifstream status("/proc/self/status");
    long kilobytes = 0;
    for (std::string word; status >> word;)
        if (word == key) status >> kilobytes;
    return kilobytes / 1024;
}

// ---- A game without a screen ----

void Load(GameParameters& setup, const WorldLoad& how) {
    // StartGame comes here twice, so the game of the first load has to be closed before the
    // second.
    CloseGame();
    ResetTechnologyResearchState();
    if (!LoadGameWorld(setup, how)) FatalError("The Earth can't be loaded\n");
}

// Conquest on the Earth at the fastest level; a negative level of technology is the mode's own.
void StartGame(int techLevel) {
    // The game mode's layer is mounted first, so that the definitions loaded below are read with
    // it in place.
    if (!al_init() || !al_init_font_addon() || !al_init_ttf_addon() || !MountDataLayer("GameMode/Conquest", false))
        FatalError("No game mode Conquest\n");
    LoadTechnologies();
    LoadUnitTypes();
    LoadAIDefinitions();
    LoadAIStrategyConfig();
    ReadSpeedConfig();
    // A fixed seed, set before anything is loaded, so that equal arguments start from equal random
    // numbers.
    GetRandomEngine().seed(1);
    KeepFPS = false;
    AutoSavePeriod = 0;

    GameParameters setup;
    setup.LoadNewGameSettings();
    setup.MapPath = "Maps/earth_8.txt";
    // The world is loaded twice: the active players are asked for after the first load, and the
    // second applies the setup completed with them.
    Load(setup, {.fromSetup = true});
    setup.ApplyTechLevel(techLevel < 0 ? setup.TechLevel : techLevel);
    setup.ApplyMapSettings();
    setup.SidesInGame = GetActivePlayerMask();
    setup.SelectedSide = -1;
    Load(setup, {.applySetup = true});

    LocalPlayer = -1;
    RecomputeProjectedValues(-1);
    // Values are recomputed first and then copied, so that both worlds begin with the same ones.
    CopyProjectedValuesToHeadWorld();
    TheSpeedDial = std::make_unique<SpeedDial>();
    // Every entry gets the same index, and NoPlayerGameSpeed below takes its ticks from that index
    // too, so the pace doesn't depend on which entry is asked.
    TheSpeedDial->speeds.fill(SpeedDial::Steps);
    CurrentMap->NoPlayerGameSpeed = GameSpeeds.ticks[SpeedDial::Steps];
    Session.sessionState = InGame;
    GameEndState = GameInProgress;
    displayWorld = referenceWorld;
    ResetSimulationPacing();
}

constexpr double LongFrame = 60;  // ms
// Set for the match alone; a war prints one row and no single frames.
bool TellsLongFrames = false;

// Set in the child process of a war, so it doesn't reach the other runs.
bool AreSideBySide = false;

#if __has_include("session/side_by_side.h")
// As in a fast game, the reference world steps beside a batch of the head world. Gives the time of the busier thread.
double RunBothWorlds() {
    std::thread simulation;
    // The new thread's processor clock begins at zero, so its reading at the end is already the
    // time it took. The calling thread has run before and needs a start to subtract.
    double ofSimulation = 0;
    const double start = ThreadMilliseconds();
    {
        // Made before the simulation thread starts, and gone before that thread is joined.
        Follower follower;
        simulation = std::thread([&] {
            SetThreadWorldSlot(SimulationWorldSlot);
            const SimulationRandomScope random;
            RunHeadWorldBatch();
            ofSimulation = ThreadMilliseconds();
        });
        // The calling thread steps the reference world here while the other runs the batch of the
        // head world.
        FollowBatch(follower);
    }
    // Until the join, the other thread may still be writing ofSimulation.
    simulation.join();
    return std::max(ofSimulation, ThreadMilliseconds() - start);
}

using OneThread = WorksAlone;

// The same steps as in Frame, but without the computer players. Where the batch is followed, the
// wait for both worlds counts as the busier thread's time: 2 ms before, 9 and 7 in the two threads
// and 3 after give 14, not 21.
double FrameSideBySide() {
    const double start = ThreadMilliseconds();
    UITick++;
    UpdateVotes();
    ProcessNetworkFrame();
    const double before = ThreadMilliseconds();
    double busier = 0;
    if (MayFollowBatch())
        busier = RunBothWorlds();
    else
        RunHeadWorldBatch();
    const double after = ThreadMilliseconds();
    StepOwnershipMapJobs();
    StepHandoff = MainTurn;
    StepReferenceWorld();
    return before - start + busier + ThreadMilliseconds() - after;
}

#else
// An empty type lets main be the same where there is no WorksAlone.
struct OneThread {};
double FrameSideBySide() { return 0; }
#endif

// One frame of the game loop, both worlds in turn. Gives its time.
double Frame() {
    if (AreSideBySide) return FrameSideBySide();
    // Kept from before the step, so that the report can tell how many ticks this frame took.
    const int64_t tick = referenceWorld->tick;
    // The start and five passes make six times; their neighbours' differences are the five shares
    // printed below. A new step needs its own pass and its own place in the report.
    std::vector<double> ends = {ThreadMilliseconds()};
    auto pass = [&] { ends.push_back(ThreadMilliseconds()); };
    UITick++;
    UpdateVotes();
    ProcessNetworkFrame();
    pass();
    RunHeadWorldBatch();
    pass();
    StepOwnershipMapJobs();
    pass();
    StepHandoff = MainTurn;
    StepReferenceWorld();
    pass();
    // The wars set AIDisabled, so there the last share is next to nothing.
    if (!CurrentMap->AIDisabled) RunAICyclesInTurn();
    pass();
    const double whole = ends.back() - ends.front();
    if (TellsLongFrames && whole > LongFrame)
        std::printf(
            "  tick %lld, %d ticks: %.0f ms: messages %.0f, head world %.0f, owners %.0f, reference world %.0f, "
            "computer players %.0f\n",
            static_cast<long long>(tick), int(referenceWorld->tick - tick), whole, ends[1] - ends[0], ends[2] - ends[1],
            ends[3] - ends[2], ends[4] - ends[3], ends[5] - ends[4]);
    return whole;
}

// milliseconds adds up what the frames report, while ofAllThreads is the processor's time of the
// whole process, helpers included. The means hold sums until Play divides them.
struct Stretch {
    int64_t ticks = 0;
    double milliseconds = 0, ofAllThreads = 0, longestFrame = 0;
    size_t meanUnits = 0, meanMissiles = 0;
};

// Runs frames until the ticks have passed or the game is over. One frame may step several ticks,
// so it can go past the goal, and stretch.ticks tells the true number. The limit on frames ends
// the loop even if the tick stands still.
Stretch Play(int64_t ticks) {
    const int64_t first = referenceWorld->tick;
    Stretch stretch;
    const double start = Milliseconds();
    size_t frames = 0;
    for (; referenceWorld->tick < first + ticks && !referenceWorld->gameOver && int64_t(frames) < ticks; frames++) {
        const double taken = Frame();
        stretch.milliseconds += taken;
        stretch.longestFrame = std::max(stretch.longestFrame, taken);
        stretch.meanUnits += referenceWorld->units.size();
        stretch.meanMissiles += referenceWorld->missiles.size();
    }
    stretch.ofAllThreads = Milliseconds() - start;
    stretch.ticks = referenceWorld->tick - first;
    // Without a single frame the divisor is 1 and the mean stays 0.
    stretch.meanUnits /= std::max<size_t>(frames, 1);
    stretch.meanMissiles /= std::max<size_t>(frames, 1);
    return stretch;
}

// Checks that two runs went alike. It takes positions and power as exact floats and the units in
// their list order, so the smallest deviation, or another order, gives another number.
uint32_t Fingerprint() {
    BitStream stream;
    for (const UnitList* list : {&referenceWorld->units, &referenceWorld->missiles})
        for (const UnitNode& node : *list) {
            stream.WriteUInt32(node.unit->UID);
            stream.WriteVec3(node.unit->Position.vector);
            stream.WriteFloat(node.unit->power);
            for (int player = 0; player < PlayerCount; player++) stream.WriteBit(node.unit->Visibility[player].ghost);
        }
    return ComputeCrc32(stream.Data(), stream.ByteCount());
}

// ---- The battles ----

struct Contingent {
    const char* type;
    int count;
};
using Force = std::vector<Contingent>;  // of one side
// Army and Fleet have 25 units each, so two sides make the 50 of Battles::UnitsOfOne. Whoever
// changes a count must keep the three in step, or the number of staged units is no longer the one
// asked for.
const Force Army = {{"Tank", 9},      {"Infantry", 7},   {"Artillery", 2},    {"RocketArtillery", 1},
                    {"MobileSam", 2}, {"RadarTruck", 1}, {"SupplyColumn", 1}, {"MissileTruck", 1},
                    {"AirBase", 1}};
const Force Fleet = {{"MissileBoat", 6},     {"Frigate", 6},    {"Destroyer", 4}, {"Cruiser", 2},
                     {"AttackSubmarine", 4}, {"SupplyShip", 2}, {"Carrier", 1}};

// Stages the battles as soon as it is made: it draws cities, looks for room around them and
// requests the units of both sides in the head world.
class Battles {
  public:
    static constexpr size_t UnitsOfOne = 50;

    // Every third is fought at sea. They are spread over the cities, evenly as far as these go.
    explicit Battles(size_t units) {
        // Only cities that belong to a player will do, since the owner becomes one of the two
        // sides. At least one is needed, as the loop below divides by their number.
        std::vector<const City*> cities;
        for (const auto& city : CurrentMap->Cities)
            if (city->Owner >= 0 && city->Owner < PlayerCount) cities.push_back(city.get());
        // Shuffled by hand: mt19937 gives the same numbers with any standard library, whereas
        // std::shuffle may use them differently.
        for (size_t i = cities.size(); i > 1; i--) std::swap(cities[i - 1], cities[m_random() % i]);
        HeadWorldScope scope;
        // 1000 units make 20 battles. A city without room moves tried on but not battles, so a
        // battle due at sea stays due until a city near enough to water turns up. The loop goes
        // round the cities until all are staged, so the map must have room for both kinds.
        for (size_t tried = 0, battles = 0; battles < units / UnitsOfOne; tried++)
            battles += Stage(*cities[tried % cities.size()], battles % 3 == 2);
    }

  private:
    // How far a place may lie from the centre to either side, so the whole field measures 500 km.
    static constexpr float FieldKm = 250;

    // From -1 to 1 in steps of 0.0001: a remainder of 0 gives -1, 10000 gives 0 and 20000 gives 1.
    float Random() { return float(m_random() % 20001) / 10000 - 1; }
    // The map is 40960 km wide at the equator and 20480 km high. At mapY 0.25, 45 degrees from the
    // equator, 250 km east are 250 / 40960 / 0.707 = 0.0086 of the width, and 250 km south are
    // 0.0122 of the height.
    static GlobePoint Beside(const GlobePoint& place, float eastKm, float southKm) {
        return GlobePoint(place.mapX + eastKm / 40960 / std::cos((place.mapY - 0.5f) * Pi),
                          place.mapY + southKm / 20480);
    }
    // In the western half of the field, or the eastern.
    std::optional<GlobePoint> FindPlace(const GlobePoint& centre, int side, bool atSea) {
        // The sign comes from the side alone: 0 lies west of the centre, 1 east.
        const float east = std::fabs(Random()) * FieldKm * (side ? 1 : -1), south = Random() * FieldKm;
        const GlobePoint place = Beside(centre, east, south);
        int32_t cell = 0;
        CurrentMap->SampleRaster(place.mapX, place.mapY, atSea ? WaterLayer : LandLayer, cell);
        if (DecodeCellTerrainClass(cell) != (atSea ? TerrainWater : TerrainLand)) return std::nullopt;
        return place;
    }
    // Tries without limit, so it may be called only for a centre that has passed HasRoom.
    GlobePoint ChoosePlace(const GlobePoint& centre, int side, bool atSea) {
        for (;;)
            if (const auto place = FindPlace(centre, side, atSea)) return *place;
    }
    bool HasRoom(const GlobePoint& centre, bool atSea) {
        // Twenty samples for each half. At least 14 must hit the right terrain in both, so that
        // later searches for a place end after a few tries.
        int places[2] = {};
        for (int i = 0; i < 40; i++) places[i % 2] += FindPlace(centre, i % 2, atSea).has_value();
        return std::min(places[0], places[1]) >= 14;
    }

    bool Stage(const City& city, bool atSea) {
        // Drawn for battles on land too, where they go unused; thus both kinds take as many
        // numbers here. At sea they move the centre up to 600 km from the city each way.
        const float east = Random() * 600, south = Random() * 600;
        const GlobePoint centre = atSea ? Beside(city.Position, east, south) : city.Position;
        if (!HasRoom(centre, atSea)) return false;
        // The second owner always differs from the first. With ten players and owner 7, the draws
        // 0 to 8 give 8, 9 and 0 to 6.
        const int owners[2] = {city.Owner, (city.Owner + 1 + int(m_random() % (PlayerCount - 1))) % PlayerCount};
        for (int side : {0, 1})
            for (const auto& [type, count] : atSea ? Fleet : Army)
                for (int i = 0; i < count; i++) Add(*FindUnitTypeByName(type, true), owners[side], centre, side, atSea);
        return true;
    }

    // Every second unit goes to and fro through the other side.
    void Add(UnitType& type, int owner, const GlobePoint& centre, int side, bool atSea) {
        Unit* unit = NewUnit(&type, owner, nullptr);
        const GlobePoint place = ChoosePlace(centre, side, atSea);
        PrepareUnitWithoutReserve(*unit, nullptr, place.mapX, place.mapY);
        // The counter runs on across sides and battles, and counts units that can't move as well.
        // For side 0 the four legs go to the halves 1, 0, 1, 0, so the unit ends up in its own
        // half again.
        if (m_added++ % 2 && type.Speed > 0)
            for (int leg = 1; leg <= 4; leg++)
                unit->CurrentOrder.push_back(InitMoveOrder(ChoosePlace(centre, (side + leg) % 2, atSea)));
        // The orders are filled in before this request, so that the unit is created with them.
        RequestCreate(*unit, nullptr, false);
    }

    // A generator of its own: staging takes no numbers from that of the game.
    std::mt19937 m_random{1};
    size_t m_added = 0;
};

// All but the first two, whose war is declared later.
void BeginTheWars() {
    // Relations are kept per world, so both must be told, or they would begin with different wars.
    for (WorldState* world : {referenceWorld, headWorld}) {
        WorldScope scope(world);
        world->peaceTimer = 0;
        // Each pair comes up once. Player 0 starts with 2 instead of 1, which leaves out just the
        // pair of 0 and 1; from player 2 on, the partner is the next one up.
        for (int player = 0; player < PlayerCount; player++)
            for (int other = std::max(2, player + 1); other < PlayerCount; other++)
                SetRelation(player, other, RelationWar, 0, false);
    }
}

// What something that makes everybody look around adds to the longest frame of twenty ticks.
template <class Event, class Done>
double MeasureStall(Event&& event, Done&& isDone) {
    constexpr int64_t Ticks = 60;
    // The longest frame before the event is the measure for those after it.
    const double ordinary = Play(Ticks).longestFrame;
    const double start = ThreadMilliseconds();
    event();
    // The event's own time is added to the longest frame right after it, as if both fell into one.
    double longest = ThreadMilliseconds() - start + Play(Ticks).longestFrame;
    // The effect may come later than the first stretch, so play goes on until it shows, for at
    // most 1000 stretches more.
    for (int tries = 0; tries < 1000 && !isDone(); tries++) longest = std::max(longest, Play(Ticks).longestFrame);
    // If the usual longest frame is 12 ms and the one with the event 40, the stall is 28; a
    // shorter one gives 0.
    return std::max(0.0, longest - ordinary);
}

void MeasureWar(size_t units, int64_t ticks) {
    constexpr int AllTechnologies = 4;
    constexpr int64_t TicksToEngage = 200;
    StartGame(AllTechnologies);
    CurrentMap->AIDisabled = true;
    BeginTheWars();
    Battles battles(units);
    // Not measured: the units are created and set off in these ticks.
    Play(TicksToEngage);
    const Stretch war = Play(ticks);
    // Taken before the renewal and the events below, so that it covers nothing but the war itself.
    const uint32_t fingerprint = Fingerprint();

    const double start = Milliseconds();
    // The head world is renewed from the reference world, and then steps one tick. The two are
    // timed apart, since the first tick after a copy may cost more than a usual one.
    RollbackHeadWorld(referenceWorld->tick - 1);
    const double copied = Milliseconds();
    {
        HeadWorldScope scope;
        StepWorld();
    }
    const double firstTick = Milliseconds() - copied;
    // BeginTheWars has left 0 and 1 out, so this declaration really changes something.
    const double declaration =
        MeasureStall([] { ChangeRelation(0, 1, RelationWar, 0); }, [] { return IsAtWarWith(0, 1); });
    StartOwnershipMapThread();  // the map of owners is made beside the game
    const Region& region = *GetRegionByIndex(CurrentMap->Cities.front()->RegionIndex);
    // Fixed before the event, while region.Owner is read anew in each test. The next player is
    // never the present owner, so the test can't hold too early.
    const int winner = (region.Owner + 1) % PlayerCount;
    const double changeOfHands = MeasureStall(
        [&] {
            HeadWorldScope scope;
            QueueRegionOwnerChange(region.Index, winner);
        },
        [&] { return region.Owner == winner; });
    StopOwnershipMapThread();
    std::printf("%6zu %7zu %9zu %8.2f %8.2f %8.1f %11.1f %9.0f %9.0f %7ld     %08x\n", units, war.meanUnits,
                war.meanMissiles, war.milliseconds / double(war.ticks), war.ofAllThreads / double(war.ticks),
                copied - start, firstTick, declaration, changeOfHands, Megabytes("VmHWM:"), fingerprint);
}

// A recording grows as long as the game goes on.
long GetReplayMegabytes() {
    // Counts the capacity of the blocks, not their size, because that is the memory they hold.
    size_t bytes = 0;
    constexpr size_t besideData = sizeof(ReplayBlock) + 2 * sizeof(size_t);
    if (Session.replayRecorder)
        for (const ReplayBlock& block : Session.replayRecorder->blocks) bytes += block.data.capacity() + besideData;
    return long(bytes >> 20);
}

void MeasureMatch(int64_t lastTick) {
    // In ticks, at 60 a second. Up to tick 216000 the table gets twelve rows of five minutes.
    constexpr int64_t Minute = 3600, Period = 5 * Minute;
    StartGame(-1);
    TellsLongFrames = true;
    NoteStartOfReplay();
    std::puts("Conquest on the Earth, computer players thinking");
    std::puts("minute  units  ticks/s  longest frame ms  save ms  memory MB  of it replay MB");
    while (referenceWorld->tick < lastTick) {
        const Stretch stretch = Play(std::min(Period, lastTick - referenceWorld->tick));
        // No tick has passed, as after the end of the game; without this the loop would never end.
        if (!stretch.ticks) break;
        const std::mt19937 random = GetRandomEngine();  // the first save draws from it
        const double start = ThreadMilliseconds();
        AutoSave(false);
        const double save = ThreadMilliseconds() - start;
        // Puts the generator back, so that saving doesn't change the course of the match.
        GetRandomEngine() = random;
        // 18000 ticks in 30000 ms are printed as 600 ticks a second. The memory is what is held
        // now, whereas a war shows its peak.
        std::printf("%6d %6zu %8.0f %17.0f %8.0f %10ld %16ld\n", int(referenceWorld->tick / Minute), stretch.meanUnits,
                    1000 * double(stretch.ticks) / stretch.milliseconds, stretch.longestFrame, save,
                    Megabytes("VmRSS:"), GetReplayMegabytes());
    }
    // The child leaves through _exit, which would cut off a save still being written.
    AwaitAutoSave();
    std::printf("fingerprint %08x at tick %lld\n", Fingerprint(), static_cast<long long>(referenceWorld->tick));
}

// Runs the measure in a forked child and tells whether it ended well. What the child sets or
// allocates is gone with it, so the next run starts from the parent's untouched state.
template <class Measure>
bool RunApart(Measure&& measure) {
    const pid_t child = fork();
    if (child == 0) {
        measure();
        // Leaves without destructors or flushing. The rows are out already, since main has set
        // stdout to be buffered by line.
        _exit(0);
    }
    // Stays 1 if the fork failed and there is nobody to wait for, which counts as a failure, just
    // like a child ended by a signal.
    int status = 1;
    waitpid(child, &status, 0);
    return status == 0;
}

struct Options {
    std::string data = BuiltDataFolder;
    std::vector<size_t> wars;
    int64_t ticks = 1200, matchTicks = 0;
    bool alone = false;
};

std::optional<Options> ReadOptions(const std::vector<std::string>& words) {
    Options options;
    for (size_t i = 0; i < words.size(); i++) {
        // An option with a value matches only if another word follows. A last "--ticks" falls
        // through to atoi, gives 0 and brings up the usage.
        auto is = [&](const char* name) { return words[i] == name && i + 1 < words.size(); };
        if (is("--data"))
            options.data = words[++i];
        else if (is("--ticks"))
            options.ticks = std::max(1, std::atoi(words[++i].c_str()));
        else if (words[i] == "--alone")
            options.alone = true;
        else if (is("--match"))
            options.matchTicks = std::atoll(words[++i].c_str());
        else if (const int units = std::atoi(words[i].c_str()); units > 0)
            options.wars.push_back(size_t(units));
        else
            return std::nullopt;
    }
    // The defaults apply only when neither was asked for: sizes alone run no match, and --match
    // alone runs no wars.
    if (options.wars.empty() && !options.matchTicks) {
        options.wars = {1000, 3000, 10000};
        options.matchTicks = 216000;
    }
    return options;
}

}  // namespace

int main(int count, char** arguments) {
    const std::optional<Options> options = ReadOptions({arguments + 1, arguments + count});
    if (!options) {
        std::fputs(Usage, stderr);
        return 2;
    }
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    std::string userFolder = std::filesystem::temp_directory_path() / "big_warXXXXXX";
    if (!mkdtemp(userFolder.data())) return 1;
    SetUserFolder(userFolder);
    SetDataFolder(options->data);

    bool ran = true;
    if (!options->wars.empty())
        std::puts(
            "Ten nations at war on the Earth; times are ms of both worlds\n"
            "                            ----- tick ----- ---- renewal ----  -- frame longer --\n"
            "staged  on map  missiles     game  threads     copy  first tick   new war    region      MB  fingerprint");
    // One process per size, so that the peak of memory of one war doesn't show in the next.
    for (size_t units : options->wars)
        ran &= RunApart([&] {
            AreSideBySide = !options->alone;
            std::optional<OneThread> one;
            // Lives until MeasureWar returns, so that it holds for the whole war.
            if (options->alone) one.emplace();
            MeasureWar(units, options->ticks);
        });
    if (options->matchTicks) ran &= RunApart([&] { MeasureMatch(options->matchTicks); });
    // After a failure the folder stays, because the log is in it.
    if (ran)
        std::filesystem::remove_all(userFolder);
    else
        std::printf("It failed. The log is in %s\n", userFolder.c_str());
    return !ran;
}
