// Plays a match of computer players and tells how it went. The same arguments always give the same match.

#include <cstdio>
#include <ctime>
#include <filesystem>
#include <fstream>

#include "build_folders.h"
#include "core/files/folders.h"
#include "core/text/parser.h"
#include "free_match.h"
#include "invasion_report.h"
#include "match_record.h"
#include "nav/path_workers.h"
#include "players/economy/economy.h"
#include "players/land/ownership_jobs.h"
#include "session/game_parameters.h"
#include "session/journal/log.h"
#include "session/rule_editing.h"
#include "session/simulation_thread.h"
#include "war_report.h"
#include "warplan/plan_steps.h"

namespace {

constexpr char Usage[] =
    "bench_match MODE MAP SEED LAST_TICK [--person SIDE] [--speed LEVEL] [--worlds beside|behind|threads]\n"
    "            [--data FOLDER] [--nations] [--invasions] [--rules TEXT]\n"
    "  MODE       Conquest, Blitz or Standoff\n"
    "  MAP        earth_8, middle_sea or two_blocs\n"
    "  LAST_TICK  216000 is an hour\n"
    "  --person   this side, from 0, belongs to a person who does nothing\n"
    "  --speed    1 to 4; the fastest unless given\n"
    "  --worlds   beside: they step at the same time; behind: in turn, which gives the same match, though not that\n"
    "             without the option; threads: on the game's own, where no two matches are alike\n"
    "  --data     another data folder than the build's\n"
    "  --nations  the table of nations with every line, not only at the end\n"
    "  --invasions  why invasions are given up, and what the nations wait for\n"
    "  --rules    changes, as in NewGameSettings.txt: \"AllowAlliances 0 GlobalScienceBoost 4\"\n";
// In ticks, at 60 a second: a minute is 3600, and a report comes every 36000.
constexpr int64_t Minute = 3600, ReportPeriod = 10 * Minute;
// The limit on frames in a row that leave the tick where it was. Without it a game that stands
// still would keep PlayUntil in its loop for ever.
constexpr int MostFramesWithoutTick = 10000;

struct Options {
    MatchChoice match;
    int64_t lastTick = 0;
    std::string data = BuiltDataFolder;
    bool nations = false;
    bool invasions = false;
};

// Gives nothing when one of the four leading words is missing or an option is unknown, and main
// then prints the usage. Numbers go through atoi and atoll, which make 0 of a word that isn't a
// number.
std::optional<Options> ReadOptions(const std::vector<std::string>& words) {
    if (words.size() < 4) return std::nullopt;
    Options options;
    options.match.mode = words[0];
    options.match.map = "Maps/" + words[1] + ".txt";
    options.match.seed = std::atoi(words[2].c_str());
    options.lastTick = std::atoll(words[3].c_str());
    for (size_t i = 4; i < words.size(); i++) {
        // True only if a value follows the option. An option at the very end without its value
        // therefore drops through to the last branch and counts as unknown. The branches that take
        // a value step i past it.
        auto is = [&](const char* name) { return words[i] == name && i + 1 < words.size(); };
        if (words[i] == "--nations")
            options.nations = true;
        else if (words[i] == "--invasions")
            options.invasions = true;
        else if (is("--person"))
            options.match.idlePerson = std::max(-1, std::atoi(words[++i].c_str()));
        else if (is("--speed"))
            options.match.speedLevel = std::clamp(std::atoi(words[++i].c_str()), 1, SpeedDial::Steps);
        else if (is("--rules"))
            options.match.setUp = [text = words[++i]](GameParameters& setup) {
                // Starts from the rules the setup already has, so those the text doesn't name stay
                // as they are. The lambda holds its own copy of the text, because it runs after
                // the words are gone.
                GameRules rules = setup;
                Parser reader = Parser::FromText(text, "--rules");
                ReadRules(reader, rules);
                // ReadRules stops at a word it can't use, so anything left over is reported
                // instead of being passed over in silence.
                if (!reader.AtEnd()) FatalError("Unknown rule: %s\n", std::string(reader.NextWord()).c_str());
                ApplyAdvancedSettings(rules, setup);
            };
        else if (is("--worlds"))
            OrderOfWorlds = words[i + 1] == "beside"    ? WorldOrder::SideBySide
                            : words[i + 1] == "threads" ? WorldOrder::OnGameThreads
                                                        : WorldOrder::CloseBehind,
            i++;
        else if (is("--data"))
            options.data = words[++i];
        else
            return std::nullopt;
    }
    return options;
}

// The processor's time, so that a busy machine gives the same figures.
double ProcessorSeconds() { return static_cast<double>(std::clock()) / CLOCKS_PER_SEC; }

// Minutes and seconds: 5400 ticks give "1:30", padded on the left. Minutes run on past the hour,
// so 216000 ticks give "60:00".
std::string TimeOf(int64_t tick) {
    char text[32];
    std::snprintf(text, sizeof text, "%3d:%02d", static_cast<int>(tick / Minute), static_cast<int>(tick % Minute / 60));
    return text;
}

// ---- How things stand ----

int CountTechnologies(int player) {
    // Technologies that cost no points are left out, as they are in the list of PrintArms.
    return std::ranges::count_if(Technologies.all, [&](const Technology* technology) {
        return technology->points > 0 && IsTechnologyResearched(*technology, player);
    });
}

// Counts the player's own cities for which GetTakerMask names somebody, not cities that he holds
// of others.
int CountOccupiedCities(int player) {
    return std::ranges::count_if(CurrentMap->Cities, [&](const auto& city) {
        return city->Owner == player && bool(GetTakerMask(*city->CityUnit.reference, false));
    });
}

int CountWars() {
    int wars = 0;
    for (int player = 0; player < PlayerCount; player++)
        if (PlayerTable[player].Active) wars += GetLiveEnemyMask(player).Count();
    // Each war was counted from both sides. Three nations that all fight each other add up to 6,
    // which makes 3 wars.
    return wars / 2;
}

// The headings stand over the columns of PrintLine, so a change of a width or of the order there
// has to be made here too.
void PrintHead() {
    std::puts(
        "  time nations units wars cities regions landings approved dropped  fired shot down technologies pollution"
        " leader ticks/s");
}

void PrintLine(const MatchRecord& record, double ticksPerSecond) {
    // The smallest count starts at the top of the range, so that the first active player replaces
    // it. With nobody active it would stay there, which is why the smaller of the two is printed
    // below: "0 to 0".
    int fewest = INT32_MAX, most = 0;
    float lead = 0;
    for (int player = 0; player < PlayerCount; player++) {
        if (!PlayerTable[player].Active) continue;
        fewest = std::min(fewest, CountTechnologies(player));
        most = std::max(most, CountTechnologies(player));
        lead = std::max(lead, GetConquestLead(player));
    }
    std::printf("%s %7d %5zu %4d %6d %7d %8d %8d %7d %6d %9d %5d to %3d %9.3f %6.2f %7.0f\n",
                TimeOf(FreeMatch::Tick()).c_str(), CountActivePlayers(), referenceWorld->units.size(), CountWars(),
                record.citiesTaken, record.regionsTaken, record.landings, record.invasionsApproved,
                record.invasionsDropped, record.weaponsFired, record.interceptions, std::min(fewest, most), most,
                static_cast<float>(CurrentMap->GlobalPollution), lead, ticksPerSecond);
}

// Leaves out players who are no longer active, and prints nothing at all, not even the relation,
// if none remain.
void PrintPlayers(const char* relation, PlayerSet players) {
    players &= GetActivePlayerMask();
    if (players) std::printf("; %s", relation);
    for (int player : players) std::printf(" %s,", PlayerTable[player].Id.c_str());
}

void PrintNation(int player) {
    const PlayerWorldState& state = referenceWorld->players[player];
    std::map<std::string, int> units;
    // Airborne units are left out of the list. The map sorts the rest by name, so the same forces
    // always print in the same order.
    for (const UnitNode& node : referenceWorld->units)
        if (node.unit->Owner == player && node.unit->Type->UnitClass != AirborneClass) units[node.unit->Type->Name]++;
    int reserve = 0;
    for (const UnitTypeCountNode& node : state.AvailableUnits) reserve += node.count;
    // Null for a person, who is then printed as "person" in place of the name of a strategy.
    const AIStrategy* strategy = PlayerTable[player].AI ? GetStrategy(player) : nullptr;
    std::printf(
        "       %s (%s): %d regions, %d cities occupied, %d million (%.0f %%), %d technologies, %d in reserve;",
        PlayerTable[player].Id.c_str(), strategy ? strategy->definition->name.c_str() : "person",
        static_cast<int>(std::ranges::count(CurrentMap->Regions, player, [](auto& region) { return region->Owner; })),
        CountOccupiedCities(player), static_cast<int>(state.population / 1'000'000),
        100.0 * static_cast<double>(state.population) / PlayerTable[player].ReferencePopulation,
        CountTechnologies(player), reserve);
    for (const auto& [name, count] : units) std::printf(" %s %d", name.c_str(), count);
    if (!state.CurrentResearch.empty()) {
        // What is printed is the technology that FindNextPrerequisite gives for the head of the
        // queue, which needn't be the head itself. The queue must not be empty here, hence the
        // test above.
        const Technology& next = *FindNextPrerequisite(*state.CurrentResearch.front(), player);
        std::printf("; researches %s, %.0f of %.0f points at %.2f times the price", next.name.c_str(),
                    GetProgress(next, player), next.points, GetTechLevelCostMultiplier(player, next));
    }
    PrintPlayers("at war with", GetLiveEnemyMask(player));
    PrintPlayers("in a cease-fire with", GetCeaseFirePlayers(player));
    PrintPlayers("allied to", GetAllyMask(player) - PlayerSet(player));
    std::puts("");
}

// Tells who has joined or left whom since the last call.
void TellAlliances(ByPlayer<PlayerSet>& known) {
    for (int player = 0; player < PlayerCount; player++) {
        // A player who is out counts as having no allies, so his departure shows as parting. The
        // player himself is taken out of his own mask. As Play begins with empty sets, alliances
        // that exist from the start are told as joined on the first call.
        const PlayerSet allies = PlayerTable[player].Active ? GetAllyMask(player) - PlayerSet(player) : PlayerSet();
        if (allies == known[player]) continue;
        std::printf("%s   %s", TimeOf(FreeMatch::Tick()).c_str(), PlayerTable[player].Id.c_str());
        PrintPlayers("joins", allies - known[player]);
        PrintPlayers("parts with", known[player] - allies);
        std::puts("");
        known[player] = allies;
    }
}

void PrintNations() {
    for (int player = 0; player < PlayerCount; player++)
        if (PlayerTable[player].Active) PrintNation(player);
}

// ---- How it ended ----

const char* DescribeEnd(int64_t lastTick) {
    const WorldState& world = *referenceWorld;
    // PlayUntil ends at the wanted tick, at the end of the game, or after too many frames without
    // a tick. If the game isn't over and the tick falls short, only the last of these is left.
    if (!FreeMatch::IsOver()) return world.tick < lastTick ? "THE GAME STANDS STILL" : "not over";
    if (CurrentMap->GlobalPollution >= 1) return "over: the world is poisoned";
    if (world.EndGameCountdown != -1 && world.tick >= world.EndGameCountdown) return "over: the countdown ran out";
    if (LocalPlayer >= 0 && !PlayerTable[LocalPlayer].Active) return "over: the person is out";
    // Reached when no earlier cause applies, so with several nations still active they are taken
    // to be allied.
    return CountActivePlayers() > 1 ? "over: all are allied" : "over: one nation is left";
}

// Tells what was used and, by going through the full lists of types, what was not, which shows
// weapons, units and technologies that the match never touched.
void PrintArms(const MatchRecord& record) {
    std::printf("fired:");
    for (const auto& [name, count] : record.firedByName) std::printf(" %s %d", name.c_str(), count);
    std::printf("\nnever fired:");
    for (const MissileType* type : MissileTypes())
        if (!record.firedByName.contains(type->Name)) std::printf(" %s", type->Name.c_str());
    std::printf("\nnever built:");
    for (const UnitType* type : UnitTypes())
        if (!record.typesBuilt.contains(type->Name)) std::printf(" %s", type->Name.c_str());
    std::printf("\nnever researched:");
    for (const Technology* technology : Technologies.all)
        if (technology->points > 0 && !IsResearchedByAnyPlayer(*technology))
            std::printf(" %s", technology->name.c_str());
    std::puts("");
}

void PrintLog() {
    std::ifstream log(UserPath("Fatal.txt"));
    int lines = 0;
    // Lines with "INFO::" are neither printed nor counted. Of the others the first 20 are printed,
    // but the count goes on: 50 warnings give 20 lines and the number 50. Without a log the loop
    // ends at once with 0.
    for (std::string line; std::getline(log, line);)
        if (line.find("INFO::") == line.npos && lines++ < 20) std::printf("log: %s\n", line.c_str());
    std::printf("%d warnings in the log\n", lines);
}

// Gives the processor's seconds that the game took.
double PlayUntil(int64_t tick, MatchRecord& record, WarReport& wars, ByPlayer<PlayerSet>& allies,
                 InvasionReport* invasions) {
    double seconds = 0;
    for (int idle = 0; FreeMatch::Tick() < tick && !FreeMatch::IsOver() && idle < MostFramesWithoutTick;) {
        const int64_t before = FreeMatch::Tick();
        // Only the frame lies between the two readings, so the reports below don't weigh on the
        // ticks per second.
        const double start = ProcessorSeconds();
        FreeMatch::Frame();
        seconds += ProcessorSeconds() - start;
        // Any frame that moves the tick sets the count back to 0, so only an unbroken row of idle
        // frames ends the loop.
        idle = FreeMatch::Tick() == before ? idle + 1 : 0;
        record.Look();
        if (invasions) invasions->Look();
        TellAlliances(allies);
        wars.Look(
            [](const std::string& war) { std::printf("%s   %s\n", TimeOf(FreeMatch::Tick()).c_str(), war.c_str()); });
        // The exchange leaves the record with an empty list, so each event is told once.
        for (const MatchRecord::Event& event : std::exchange(record.events, {}))
            std::printf("%s   %s\n", TimeOf(event.tick).c_str(), event.text.c_str());
    }
    return seconds;
}

// Those that the game loop starts and stops.
struct GameThreads {
    GameThreads() {
        StartWarPlanThread();
        StartOwnershipMapThread();
        StartPathWorkers();
    }
    // Also stops the simulation thread, which the constructor doesn't start.
    ~GameThreads() {
        StopWarPlanThread();
        StopSimulationThread();
        StopOwnershipMapThread();
        StopPathWorkerThreads();
    }
};

void Play(const Options& options) {
    FreeMatch match(options.match);
    // Declared after the match, so the threads are stopped before the match is destroyed. It stays
    // empty unless the worlds run on the game's own threads.
    std::optional<GameThreads> threads;
    if (OrderOfWorlds == WorldOrder::OnGameThreads) threads.emplace();
    AutoPauseOff.fill(true);  // a person who does nothing wouldn't go on
    MatchRecord record;
    WarReport wars;
    InvasionReport invasions;
    PrintHead();
    ByPlayer<PlayerSet> allies{};
    double seconds = 0;
    // Each round plays up to the next report or the last tick, whichever comes first. With a last
    // tick of 50000 the rounds end at 36000 and 50000, and the second is the last.
    for (int64_t report = ReportPeriod;; report += ReportPeriod) {
        const int64_t from = FreeMatch::Tick();
        const double taken = PlayUntil(std::min(report, options.lastTick), record, wars, allies,
                                       options.invasions ? &invasions : nullptr);
        seconds += taken;
        // The lower bound keeps the division valid when the round took no measurable time.
        PrintLine(record, static_cast<double>(FreeMatch::Tick() - from) / std::max(taken, 1e-6));
        // A tick short of the report means that the last tick was reached, the game ended or it
        // stands still. The nations are printed after the loop in any case, so leaving here
        // doesn't lose them.
        if (FreeMatch::Tick() < report || FreeMatch::Tick() >= options.lastTick || FreeMatch::IsOver()) break;
        if (options.nations) PrintNations();
        if (options.invasions) InvasionReport::TellPlans();
    }
    PrintNations();
    PrintArms(record);
    std::printf("wars began:");
    for (const auto& [kind, count] : wars.kinds) std::printf(" %d %s;", count, kind.c_str());
    std::puts("");
    PrintLog();
    std::printf("%s at tick %lld; %d regions fell by arms, %d after a landing\n", DescribeEnd(options.lastTick),
                static_cast<long long>(FreeMatch::Tick()), record.regionsTaken, record.regionsTakenAfterLanding);
    // Two runs with the same arguments can be compared by this number, except with worlds on
    // threads.
    std::printf("fingerprint %08x, %.0f ticks a second\n", WorldFingerprint(*referenceWorld),
                static_cast<double>(FreeMatch::Tick()) / std::max(seconds, 1e-6));
}

}  // namespace

int main(int count, char** arguments) {
    const std::optional<Options> options = ReadOptions({arguments + 1, arguments + count});
    if (!options) {
        std::fputs(Usage, stderr);
        return 2;
    }
    // Writes line by line even into a file or pipe, so a long match can be followed. It has to
    // come before the first output.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    std::string userFolder = std::filesystem::temp_directory_path() / "matchXXXXXX";
    // Puts a unique name in place of the X letters, inside the string itself, so each run has a
    // folder of its own.
    if (!mkdtemp(userFolder.data())) return 1;
    SetUserFolder(userFolder);
    SetDataFolder(options->data);
    int result = 0;
    try {
        Play(*options);
    } catch (const DataError& error) {
        std::fputs(error.what(), stderr);
        // The log has to be read before the user folder is removed below.
        PrintLog();
        result = 1;
    }
    std::filesystem::remove_all(userFolder);
    return result;
}
