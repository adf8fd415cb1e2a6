// Plays the long game of the tests for as long as it is told, and says whether the worlds stayed one game.

#include "long_game.h"

#include <cstdio>
#include <filesystem>

#include "build_folders.h"

// The linker puts these in the place of functions of the game.
extern "C" {
void __real__Z16UpdateExplosionsf(float dt);
void __wrap__Z16UpdateExplosionsf(float dt) {  // the first step of a world's tick
    LongGame::NoteTick();
    __real__Z16UpdateExplosionsf(dt);
}

// What follows the clock, like the votes of a network game, repeats from a seed too.
int64_t __wrap__Z14SteadyClockNowv() { return LongGame::rounds * 1'000'000'000 / 60; }
int64_t __wrap__Z15GetMicrosecondsv() { return LongGame::rounds * 1'000'000 / 60; }
int64_t __wrap__Z11GetRealTickv() { return LongGame::rounds; }
}

namespace {

constexpr char Usage[] =
    "bench_long_game alone|client SEED [LAST_TICK [UPHEAVAL_TICKS [RENEWAL_TICKS]]]\n"
    "  LAST_TICK      216000, an hour, unless given\n"
    "  UPHEAVAL_TICKS between two things that happen to the game: it is saved, joined, left or taken over; 0 for none\n"
    "  RENEWAL_TICKS  between two renewals of the head world\n";

bool Play(const LongGameChoice& choice) {
    LongGame game(choice);
    LongGameReport report = game.Play();
    if (report.failure.empty() && choice.upheavalPeriod > 0) report.failure = game.DescribeReplayDifferences();
    std::printf(
        "%s\n%lld ticks, %zu units at the end, %d commands, %d pauses, %d rebuilds of the head world, %d comparisons "
        "with it and %d with the client, %d upheavals, fingerprint %08x\n",
        report.failure.empty() ? "It holds." : report.failure.c_str(), static_cast<long long>(report.tick),
        report.units, report.commands, report.pauses, report.rebuilds, report.comparisons, report.clientComparisons,
        report.upheavals, report.fingerprint);
    return report.failure.empty();
}

}  // namespace

int main(int count, char** arguments) {
    const std::string company = count > 2 ? arguments[1] : "";
    if (company != "alone" && company != "client") {
        std::fputs(Usage, stderr);
        return 2;
    }
    LongGameChoice choice{
        .seed = unsigned(std::atoi(arguments[2])), .withClient = company == "client", .explained = true};
    if (count > 3) choice.ticks = std::atoll(arguments[3]);
    if (count > 4) choice.upheavalPeriod = std::atoll(arguments[4]);
    if (count > 5) choice.renewalTicks = std::atoi(arguments[5]);
    std::string userFolder = std::filesystem::temp_directory_path() / "long_gameXXXXXX";
    if (!mkdtemp(userFolder.data())) return 1;
    SetUserFolder(userFolder);
    SetDataFolder(BuiltDataFolder);
    const bool held = Play(choice);
    if (held)
        std::filesystem::remove_all(userFolder);
    else
        std::printf("The log is in %s\n", userFolder.c_str());
    return !held;
}
