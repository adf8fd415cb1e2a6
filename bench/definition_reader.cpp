/*
 * Measures how fast unit definitions are read in two ways: through a table that ties keywords to
 * the fields of a struct, and through a chain of keyword tests. Both go over the same generated
 * text of some 20 MB. A loop that only finds the words gives the speed that a reader can hardly
 * pass. The text is made once and shared, and opening the parser is kept out of the measured time.
 */
#include <random>
#include <string>

#include <benchmark/benchmark.h>

#include "core/text/definition_format.h"

// How fast definitions are read, beside a bare loop that only parts the same text into words.

static const std::string& Definitions() {
    static const std::string text = [] {
        constexpr const char* Numbers[] = {"Speed", "Range", "TurnSpeed", "OccupationRadius"};
        constexpr const char* Counts[] = {"HitPoints", "SlotLaunch", "TimeToBuild", "Points"};
        constexpr const char* Kinds[] = {"escort ship", "tank", "strategic bomber", "radar picket"};
        // With a fixed seed the text is the same in each run, so figures can be compared.
        std::mt19937 random(1);  // every unit has other lines
        std::string definitions;
        for (int i = 0; definitions.size() < 20'000'000; ++i) {
            definitions += "[UNIT] \"Destroyer " + std::to_string(i) + "\" // one of many\n";
            for (int line = 0; line < 10; ++line) {
                definitions += "    ";
                // Leaves between 24 and 5 bits, so the numbers have from one to eight digits. The
                // greatest, 16777215, still fits an int.
                unsigned value = random() >> (8 + random() % 20);
                // Of six equal chances, counts and fractions get two each, the kind and the flag
                // one each.
                switch (random() % 6) {
                    case 0:
                        definitions += std::string("MinorType \"") + Kinds[value % 4] + "\"\n";
                        break;
                    case 1:
                        definitions += value % 2 ? "CanOccupy true\n" : "CanOccupy false\n";
                        break;
                    case 2:
                    case 3:
                        definitions += std::string(Counts[value % 4]) + " " + std::to_string(value) + "\n";
                        break;
                    default:
                        // to_string writes six decimals: 12345 becomes "12.345000".
                        definitions += std::string(Numbers[value % 4]) + " " + std::to_string(value / 1000.0) + "\n";
                }
            }
            definitions += "\n";
        }
        return definitions;
    }();
    return text;
}

static void SplitWords(benchmark::State& state) {
    const std::string& text = Definitions();
    for (auto _ : state) {
        size_t words = 0;
        // Bytes up to the space part the words. Without the cast to unsigned, bytes from 128 on
        // could be negative and pass for spaces.
        for (const char *at = text.data(), *end = at + text.size(); at < end; ++words) {
            while (at < end && static_cast<unsigned char>(*at) <= ' ') ++at;
            while (at<end&& static_cast<unsigned char>(*at)> ' ') ++at;
        }
        benchmark::DoNotOptimize(words);
    }
    state.SetBytesProcessed(state.iterations() * text.size());
}
BENCHMARK(SplitWords)->Unit(benchmark::kMillisecond);

// Takes the fields of a unit. One is reused for the whole text, so a later unit overwrites what an
// earlier one set.
struct Ship {
    std::string kind;
    float speed = 0, range = 0, turnSpeed = 0, occupationRadius = 0;
    int hitPoints = 0, slots = 0, timeToBuild = 0, points = 0;
    bool canOccupy = false;
};

static Parser Open() { return Parser::FromText(Definitions(), "units"); }

static void ReadByFormat(benchmark::State& state) {
    // The entries stand in the same order as the tests in ReadByKeywords. Their order doesn't
    // follow that of the lines, which is random.
    const DefinitionFormat<Ship> format{
        {"Points", &Ship::points},           {"Range", &Ship::range, Kilometres},
        {"HitPoints", &Ship::hitPoints},     {"Speed", &Ship::speed},
        {"MinorType", &Ship::kind},          {"SlotLaunch", &Ship::slots},
        {"CanOccupy", &Ship::canOccupy},     {"TurnSpeed", &Ship::turnSpeed},
        {"TimeToBuild", &Ship::timeToBuild}, {"OccupationRadius", &Ship::occupationRadius, Kilometres},
    };
    Parser reader;
    for (auto _ : state) {
        // Opening is not part of the comparison, and the former parser is also given up while the
        // clock stands.
        state.PauseTiming();
        reader = Open();
        state.ResumeTiming();
        Ship ship;
        while (reader.MatchKeyword("[UNIT]")) {
            // The name isn't kept, but it must be read to get to the fields.
            reader.ReadString();
            format.Read(reader, ship);
        }
        // A keyword that nobody knows would end the loop early and make the reader look fast; this
        // turns it into an error.
        if (!reader.AtEnd()) state.SkipWithError("the reader stopped early");
        benchmark::DoNotOptimize(ship);
    }
    state.SetBytesProcessed(state.iterations() * Definitions().size());
}
BENCHMARK(ReadByFormat)->Unit(benchmark::kMillisecond);

// The same through a row of keyword tests, as readers with order rules have it.
static void ReadByKeywords(benchmark::State& state) {
    Parser reader;
    for (auto _ : state) {
        state.PauseTiming();
        reader = Open();
        state.ResumeTiming();
        Ship ship;
        while (reader.MatchKeyword("[UNIT]")) {
            reader.ReadString();
            // Each field starts again at the first test, so a line with OccupationRadius fails
            // nine before it matches. A word that fits none, such as the next [UNIT], ends the
            // unit and is left to the outer loop.
            while (true) {
                if (reader.MatchKeyword("Points")) {
                    ship.points = static_cast<int>(reader.ReadInt());
                } else if (reader.MatchKeyword("Range")) {
                    ship.range = reader.ReadFloat();
                } else if (reader.MatchKeyword("HitPoints")) {
                    ship.hitPoints = static_cast<int>(reader.ReadInt());
                } else if (reader.MatchKeyword("Speed")) {
                    ship.speed = reader.ReadFloat();
                } else if (reader.MatchKeyword("MinorType")) {
                    ship.kind = reader.ReadString();
                } else if (reader.MatchKeyword("SlotLaunch")) {
                    ship.slots = static_cast<int>(reader.ReadInt());
                } else if (reader.MatchKeyword("CanOccupy")) {
                    ship.canOccupy = reader.ReadBoolValue();
                } else if (reader.MatchKeyword("TurnSpeed")) {
                    ship.turnSpeed = reader.ReadFloat();
                } else if (reader.MatchKeyword("TimeToBuild")) {
                    ship.timeToBuild = static_cast<int>(reader.ReadInt());
                } else if (reader.MatchKeyword("OccupationRadius")) {
                    ship.occupationRadius = reader.ReadFloat();
                } else {
                    break;
                }
            }
        }
        if (!reader.AtEnd()) state.SkipWithError("the reader stopped early");
        // The fields are otherwise unused, and the compiler could drop the work of filling them.
        benchmark::DoNotOptimize(ship);
    }
    state.SetBytesProcessed(state.iterations() * Definitions().size());
}
BENCHMARK(ReadByKeywords)->Unit(benchmark::kMillisecond);
