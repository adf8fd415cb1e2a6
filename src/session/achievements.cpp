/*
 * Keeps one progress value per achievement and two kinds of counters that feed it: triggers
 * collect amounts up to a threshold or a deadline, accumulators sum only what fell into a sliding
 * window. Callers add amounts, and UpdateAchievements later checks the counters, hands what they
 * reached to RaiseProgress and drops those that are finished. It all lies in State, behind one
 * lock. AchievementDataChanged tells the writer of the reconnect file that there is something new;
 * that file holds the same text section as a saved game, below a head that names the lobby and the
 * mode.
 */
#include "session/achievements.h"

#include <algorithm>
#include <array>
#include <cinttypes>
#include <climits>
#include <deque>
#include <map>
#include <mutex>
#include <ranges>
#include <vector>

#include "core/failure.h"
#include "core/files/file.h"
#include "core/log.h"
#include "core/text/parser.h"
#include "core/ui_clock.h"
#include "net/network_session.h"
#include "rules/achievement_names.h"
#include "state/unit_type_list.h"
#include "state/world_state.h"

namespace {

constexpr char ReconnectFile[] = "reconnect.ach";
constexpr int64_t ReconnectWritePeriod = 1200;  // UI ticks
constexpr int AnyKey = -1;
constexpr int64_t Never = -1;

constexpr int PackedAchievement = 51;
// Masks for the packed fields and at the same time the counters' maxima, 1048575 and 1023. The
// shifts by 30 and 20 further down follow from these widths of 20 and 10 bits.
constexpr int64_t WideCounter = (1 << 20) - 1, NarrowCounter = (1 << 10) - 1;

struct AchievementProgress {
    int64_t value = 0;
    // Kept apart from the value because 0 can be a result: LowerAchievementProgress must tell a
    // recorded 0 from nothing recorded yet.
    bool set = false;
};

struct AchTrigger {
    int id = 0;
    int key = AnyKey;
    int64_t value = 0;
    int64_t threshold = 0;
    int64_t deadline = Never;
    // At the deadline the threshold itself is granted, whatever the value has come to.
    bool grantOnExpiry = false;
    int64_t serial = 0;  // the older has the lower
};

struct AchAccumulator {
    struct Entry {
        int64_t tick, amount;
    };
    int id = 0;
    int key = AnyKey;
    int64_t threshold = 0;
    int64_t window = 0;
    // The sum of the entries' amounts, kept up to date so that no step adds them all up. Who
    // removes an entry must subtract its amount.
    int64_t total = 0;
    std::deque<Entry> entries{};  // oldest first

    void Add(int64_t tick, int64_t amount) {
        entries.push_back({tick, amount});
        total += amount;
    }
};

struct AchievementState {
    std::array<AchievementProgress, AchievementCount> progress;
    std::multimap<std::pair<int, int>, AchTrigger> triggers;  // by id and key: units ask for theirs in every tick
    std::vector<AchAccumulator> accumulators;
    int64_t lastReconnectWrite = 0;
    int64_t triggersAdded = 0;

    // Numbers the triggers as they arrive. The multimap sorts by id and key, so a search over
    // several keys could not tell the oldest without the serial.
    void Add(AchTrigger trigger) {
        trigger.serial = triggersAdded++;
        triggers.emplace(std::pair(trigger.id, trigger.key), trigger);
    }
};

// Recursive because the functions here call each other with the lock held: UpdateAchievements, for
// one, gets to Record by way of StepTrigger and RaiseProgress.
std::recursive_mutex Lock;
AchievementState State;
bool AchievementDataChanged = false;

bool IsAchievement(int index) { return index >= 0 && index < AchievementCount; }

// Stores the value when `accept` agrees, given what stands there.
template <class Accept>
void Record(int achievement, int64_t value, Accept accept) {
    // Held over both the question and the store, so that no other thread's value gets between
    // them. The number is checked first, as accept already gets the array's element.
    std::lock_guard lock(Lock);
    if (!IsAchievement(achievement) || !accept(State.progress[achievement])) return;
    State.progress[achievement] = {value, true};
    AchievementDataChanged = true;
}

void RaiseProgress(int achievement, int64_t value) {
    if (value >= 0) Record(achievement, value, [&](const auto& old) { return !old.set || old.value < value; });
}

// Pairs sort by id first, so the keys from INT_MIN to INT_MAX cover the whole run of one id. The
// view holds iterators into State.triggers: the lock must stay held while it is used.
auto TriggersOf(int id, int firstKey, int lastKey) {
    return std::ranges::subrange(State.triggers.lower_bound({id, firstKey}),
                                 State.triggers.upper_bound({id, lastKey})) |
           std::views::values;
}

// The oldest of those that match.
AchTrigger* FindTrigger(int id, int key) {
    auto matching = key == AnyKey ? TriggersOf(id, INT_MIN, INT_MAX) : TriggersOf(id, key, key);
    return matching.empty() ? nullptr : &*std::ranges::min_element(matching, {}, &AchTrigger::serial);
}

// New ones go to the end and erasing keeps the order, so the first match is also the oldest. The
// pointer holds only until the vector changes.
AchAccumulator* FindAccumulator(int id, int key) {
    for (AchAccumulator& sum : State.accumulators)
        if (sum.id == id && (key == AnyKey || sum.key == key)) return &sum;
    return nullptr;
}

std::vector<AchTrigger> ListTriggersByAge() {
    std::vector<AchTrigger> triggers;
    for (const auto& [key, trigger] : State.triggers) triggers.push_back(trigger);
    std::ranges::sort(triggers, {}, &AchTrigger::serial);
    return triggers;
}

// Both tell whether the counter is done with.
bool StepTrigger(const AchTrigger& trigger, int64_t tick) {
    // The threshold comes before the deadline: a trigger that is filled by the very tick of its
    // deadline still counts.
    if (trigger.value >= trigger.threshold) {
        RaiseProgress(trigger.id, trigger.value);
        return true;
    }
    if (trigger.deadline == Never || tick < trigger.deadline) return false;
    // A countdown of 5 with deadline 100 is left alone at tick 99 and raises the progress to 5 at
    // tick 100. An ordinary trigger just goes.
    if (trigger.grantOnExpiry) RaiseProgress(trigger.id, trigger.threshold);
    return true;
}

bool StepAccumulator(AchAccumulator& sum, int64_t tick) {
    // Checked before old entries leave, so the total may still hold an amount whose window ends in
    // this tick.
    if (sum.total >= sum.threshold) {
        RaiseProgress(sum.id, sum.total);
        return true;
    }
    // With a window of 100, an amount of tick 50 is last kept at tick 149 and leaves at 150.
    // Stopping at the first that stays is enough because ticks are added in rising order.
    for (; !sum.entries.empty() && sum.entries.front().tick + sum.window <= tick; sum.entries.pop_front())
        sum.total -= sum.entries.front().amount;
    // An empty one is dropped, and the next amount starts another with the threshold and window
    // given then.
    return sum.entries.empty();
}

int ReadSmallInt(Parser& reader) { return static_cast<int>(reader.ReadInt()); }

}  // namespace

void SetAchievementProgress(int achievement, int64_t value) {
    Record(achievement, value, [](const auto&) { return true; });
}

// An achievement without progress reads as 0, so the first amount becomes its value. The lock
// spans reading and writing, or two threads could lose an amount.
void AddAchievementProgress(int achievement, int64_t amount) {
    std::lock_guard lock(Lock);
    SetAchievementProgress(achievement, GetAchievementValue(achievement) + amount);
}

void InitAchievementProgress(int achievement, int64_t value) {
    Record(achievement, value, [](const auto& old) { return !old.set; });
}

void LowerAchievementProgress(int achievement, int64_t value) {
    if (value >= 0) Record(achievement, value, [&](const auto& old) { return !old.set || value < old.value; });
}

void MarkAchievementSet(int achievement) { AddAchievementProgress(achievement, 0); }

void ClearAchievementProgress(int achievement) {
    std::lock_guard lock(Lock);
    if (IsAchievement(achievement)) State.progress[achievement] = {};
}

int64_t GetAchievementValue(int achievement) {
    std::lock_guard lock(Lock);
    return IsAchievement(achievement) ? State.progress[achievement].value : 0;
}

bool IsAchievementSet(int achievement) {
    std::lock_guard lock(Lock);
    return IsAchievement(achievement) && State.progress[achievement].set;
}

// The value 2150629381 is 2 << 30 | 3 << 20 | 5 and gives a = 2, b = 3, c = 5.
PackedAchievementCounters GetPackedAchievementCounters() {
    int64_t packed = GetAchievementValue(PackedAchievement);
    return {.a = packed >> 30 & WideCounter, .b = packed >> 20 & NarrowCounter, .c = packed & WideCounter};
}

int64_t AddPackedAchievementCounters(int64_t a, int64_t b, int64_t c) {
    std::lock_guard lock(Lock);
    PackedAchievementCounters old = GetPackedAchievementCounters();
    // Amounts may be negative. Clamping each counter at both ends keeps it from running into the
    // bits of its neighbour.
    a = std::clamp<int64_t>(old.a + a, 0, WideCounter);
    b = std::clamp<int64_t>(old.b + b, 0, NarrowCounter);
    c = std::clamp<int64_t>(old.c + c, 0, WideCounter);
    SetAchievementProgress(PackedAchievement, a << 30 | b << 20 | c);
    return b;
}

// Doesn't look for one with the same id and key: several may stand side by side, and amounts go to
// the oldest until it is done.
void AddAchievementTrigger(int achievement, int key, int64_t threshold, int64_t deadline) {
    std::lock_guard lock(Lock);
    State.Add({.id = achievement, .key = key, .threshold = threshold, .deadline = deadline});
    AchievementDataChanged = true;
}

void AddAchievementCountdown(int achievement, int64_t value, int64_t deadline) {
    std::lock_guard lock(Lock);
    State.Add({.id = achievement, .threshold = value, .deadline = deadline, .grantOnExpiry = true});
    AchievementDataChanged = true;
}

void AddToAchievementTrigger(int achievement, int key, int64_t amount) {
    std::lock_guard lock(Lock);
    AchTrigger* trigger = amount ? FindTrigger(achievement, key) : nullptr;
    if (!trigger) return;
    trigger->value += amount;
    AchievementDataChanged = true;
}

// The threshold counts only when a trigger is added here; one that exists keeps its own.
void AccumulateAchievementTrigger(int achievement, int key, int64_t threshold, int64_t amount) {
    std::lock_guard lock(Lock);
    if (amount && !FindTrigger(achievement, key)) AddAchievementTrigger(achievement, key, threshold, Never);
    AddToAchievementTrigger(achievement, key, amount);
}

// Removes all triggers under this key, not just the oldest. Countdowns are stored under AnyKey, so
// that is the key that cancels them.
void RemoveAchievementTrigger(int achievement, int key) {
    std::lock_guard lock(Lock);
    if (State.triggers.erase({achievement, key})) AchievementDataChanged = true;
}

bool FindAchievementTriggerThreshold(int achievement, int key, int64_t& threshold) {
    std::lock_guard lock(Lock);
    auto matching = TriggersOf(achievement, key, key);
    if (matching.empty()) return false;
    // When nothing matches, the caller's threshold stays as it was.
    threshold = std::ranges::max(matching, {}, &AchTrigger::threshold).threshold;
    return true;
}

void AccumulateAchievementWindow(int achievement, int64_t threshold, int64_t windowTicks, int64_t amount, int key) {
    if (!amount) return;
    std::lock_guard lock(Lock);
    AchAccumulator* sum = FindAccumulator(achievement, key);
    // Threshold and window are fixed by the first amount; later calls only add to what is there.
    if (!sum) sum = &State.accumulators.emplace_back(AchAccumulator{achievement, key, threshold, windowTicks});
    sum->Add(CurrentWorldTick(), amount);
    AchievementDataChanged = true;
}

void UpdateAchievements() {
    std::lock_guard lock(Lock);
    int64_t tick = CurrentWorldTick();
    // StepTrigger changes the progress but not the multimap, so it may run while erase_if walks
    // through that.
    size_t done = std::erase_if(State.triggers, [&](const auto& entry) { return StepTrigger(entry.second, tick); });
    done += std::erase_if(State.accumulators, [&](AchAccumulator& sum) { return StepAccumulator(sum, tick); });
    // A trigger that expires without a grant records nothing, yet the reconnect file must lose it
    // too.
    if (done) AchievementDataChanged = true;
    WriteReconnectAchievements(false);
}

void ResetAchievementState() {
    std::lock_guard lock(Lock);
    State = {};
}

void WriteAchievementSection(FileStruct& file) {
    std::lock_guard lock(Lock);
    for (int i = 0; i < AchievementCount; i++)
        if (State.progress[i].set)
            file.Printf("Ach %d %" PRId64 " // %s\n", i, State.progress[i].value, GetAchievementDisplayName(i));
    // Written by age, because reading numbers them anew in the file's order and so keeps which is
    // the oldest.
    for (const AchTrigger& trigger : ListTriggersByAge())
        file.Printf("AchTrigger %d %d %" PRId64 " %" PRId64 " %" PRId64 " %s // %s\n", trigger.id, trigger.key,
                    trigger.value, trigger.threshold, trigger.deadline,
                    trigger.grantOnExpiry ? "TriggerOnAutoDelete" : "", GetAchievementDisplayName(trigger.id));
    for (const AchAccumulator& sum : State.accumulators) {
        file.Printf("AchAccumulator %d %" PRId64 " %" PRId64 " // %s\n", sum.id, sum.threshold, sum.window,
                    GetAchievementDisplayName(sum.id));
        if (sum.key != AnyKey) file.Printf("  Option %d\n", sum.key);
        for (const auto& entry : sum.entries) file.Printf("  q %" PRId64 " %" PRId64 "\n", entry.tick, entry.amount);
    }
}

void ReadAchievementSection(Parser& reader) {
    // Filled apart and moved into State at the end: if reading is left by an exception, the old
    // progress stands. The three loops expect the order in which WriteAchievementSection writes.
    AchievementState read;
    while (reader.MatchKeyword("Ach")) {
        int index = ReadSmallInt(reader);
        int64_t value = reader.ReadInt();
        if (IsAchievement(index)) read.progress[index] = {value, true};
    }
    while (reader.MatchKeyword("AchTrigger"))
        read.Add({.id = ReadSmallInt(reader),
                  .key = ReadSmallInt(reader),
                  .value = reader.ReadInt(),
                  .threshold = reader.ReadInt(),
                  .deadline = reader.ReadInt(),
                  .grantOnExpiry = reader.MatchKeyword("TriggerOnAutoDelete")});
    while (reader.MatchKeyword("AchAccumulator")) {
        AchAccumulator sum{.id = ReadSmallInt(reader), .threshold = reader.ReadInt(), .window = reader.ReadInt()};
        if (reader.MatchKeyword("Option")) sum.key = ReadSmallInt(reader);
        while (reader.MatchKeyword("q")) {
            int64_t tick = reader.ReadInt();
            // The total isn't in the file; Add builds it again from the entries.
            sum.Add(tick, reader.ReadInt());
        }
        read.accumulators.push_back(std::move(sum));
    }
    std::lock_guard lock(Lock);
    State = std::move(read);
    AchievementDataChanged = false;
}

void WriteReconnectAchievements(bool force) {
    std::lock_guard lock(Lock);
    if (!IsNetworkGame() || !AchievementDataChanged) return;
    // After a write at UI tick 5000 the next unforced one comes at 6201 at the earliest. The flag
    // stays set meanwhile, so the change isn't forgotten.
    if (!force && State.lastReconnectWrite + ReconnectWritePeriod >= UITick) return;
    // Cleared before the attempt: a write that fails is tried again only after another change.
    AchievementDataChanged = false;
    State.lastReconnectWrite = UITick;
    try {
        GuardedLoad guard;  // a full disk must not end the game
        FileStruct file;
        file.Open(ReconnectFile, "wt", true);
        file.Printf("\"%s\"\nGameMode %d\n", PeerIdToText(Session.lobbyId).c_str(), Session.gameMode);
        WriteAchievementSection(file);
        file.Close();
    } catch (const DataError& error) {
        LogWarning("%s", error.what());
    }
}

void ReadReconnectAchievements() {
    Parser reader;
    if (!IsNetworkGame() || !FileExists(ReconnectFile) || !reader.OpenFile(ReconnectFile)) return;
    // Lobby and mode must both be those of the present session, or the file tells of another game
    // and is left unread.
    if (reader.ReadString() != PeerIdToText(Session.lobbyId)) return;
    int64_t mode = reader.MatchKeyword("GameMode") ? reader.ReadInt() : 0;
    if (mode == Session.gameMode) ReadAchievementSection(reader);
}
