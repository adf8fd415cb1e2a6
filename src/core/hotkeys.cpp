/*
 * Holds the key bindings of the game's actions: fills them with defaults, lays the player's file
 * over these, writes them back, and tells whether a pressed key satisfies a slot. The shared array
 * Hotkeys is indexed by action number, and the file uses the same numbers. Code that changes slots
 * has to call UpdateHotkeyConflicts afterwards, because CollidingIndex is stored and not worked
 * out on demand.
 */
#include "core/hotkeys.h"

#include <algorithm>
#include <charconv>
#include <iterator>

#include <allegro5/allegro.h>

#include "core/files/file.h"
#include "core/files/folders.h"
#include "core/files/paths.h"
#include "core/key_names.h"
#include "core/text/text_lines.h"

HotkeyBinding Hotkeys[HotkeyCount];

namespace {
struct DefaultKey {
    int action;
    int key;
};
}  // namespace

// The names of the actions are the UI texts from this number on.
constexpr int FirstActionText = 4000;

static const DefaultKey DefaultKeys[] = {
    {0, ALLEGRO_KEY_SPACE},                                                                           // pause
    {1, ALLEGRO_KEY_F1},                                                                              // game speeds
    {2, ALLEGRO_KEY_F2},        {3, ALLEGRO_KEY_F3},  {4, ALLEGRO_KEY_F4},    {5, ALLEGRO_KEY_PGDN},  // zoom out, in
    {6, ALLEGRO_KEY_PGUP},      {7, ALLEGRO_KEY_X},                                                   // cancel orders
    {8, ALLEGRO_KEY_BACKSPACE},  // close the journal
    {9, ALLEGRO_KEY_J},          // journal
    {10, ALLEGRO_KEY_G},         // globe or flat map
    {11, ALLEGRO_KEY_T},         // what regions produce
    {12, ALLEGRO_KEY_R},         // radar coverage
    {13, ALLEGRO_KEY_P},         // production
    {14, ALLEGRO_KEY_O},         // diplomacy
    {15, ALLEGRO_KEY_F5},        // quick save
    {16, ALLEGRO_KEY_Q},         // launch from the selected unit's places 1 to 5
    {17, ALLEGRO_KEY_W},        {18, ALLEGRO_KEY_E},  {19, ALLEGRO_KEY_C},    {20, ALLEGRO_KEY_V},
    {21, ALLEGRO_KEY_U},                                                       // surface or climb, dive or descend
    {22, ALLEGRO_KEY_D},        {23, ALLEGRO_KEY_L},                           // load missiles, load aircraft
    {24, ALLEGRO_KEY_K},        {25, ALLEGRO_KEY_M},                           // held: move, attack, follow
    {26, ALLEGRO_KEY_A},        {27, ALLEGRO_KEY_F},  {28, ALLEGRO_KEY_LEFT},  // scroll
    {29, ALLEGRO_KEY_RIGHT},    {30, ALLEGRO_KEY_UP}, {31, ALLEGRO_KEY_DOWN}, {32, ALLEGRO_KEY_ENTER},  // chat
    {33, ALLEGRO_KEY_Y},                                                                                // terrain
    {34, ALLEGRO_KEY_S},                                                                                // research
    {53, ALLEGRO_KEY_TAB},                                                                              // all units
    {54, ALLEGRO_KEY_B},  // keep an eye on a unit
    {55, ALLEGRO_KEY_H},  // unit filter
};
// Actions 35 to 43 select a group and 44 to 52 assign one, which fills the gap that DefaultKeys
// leaves between 34 and 53.
constexpr int FirstGroupSelection = 35, FirstGroupAssignment = 44, GroupCount = 9;

void ResetHotkeys() {
    // The defaults set slot 0 alone, so slots 1 and 2 have to be emptied here or earlier bindings
    // would survive a reset.
    std::fill(std::begin(Hotkeys), std::end(Hotkeys), HotkeyBinding());
    for (int i = 0; i < HotkeyCount; ++i) Hotkeys[i].TextNumber = FirstActionText + i;
    for (const DefaultKey& key : DefaultKeys) Hotkeys[key.action].Slots[0].Key = key.key;
    for (int i = 0; i < GroupCount; ++i) {
        // Both sets use the keys 1 to 9 and differ only in the rule for Ctrl, which keeps their
        // slots unequal and so free of collisions. For i = 2, the key 3 without Ctrl is action 37,
        // and with Ctrl action 46.
        Hotkeys[FirstGroupSelection + i].Slots[0] = {ALLEGRO_KEY_1 + i, KeyRule::Any, KeyRule::Any, KeyRule::NotHeld};
        Hotkeys[FirstGroupAssignment + i].Slots[0] = {ALLEGRO_KEY_1 + i, KeyRule::Any, KeyRule::Any, KeyRule::Held};
    }
    UpdateHotkeyConflicts(-1);
}

static const char HotkeysFile[] = "hotkeys.txt";

// Checks the whole line before it touches the table, so a refused line changes nothing.
static bool ReadHotkeyLine(const TextLine& line) {
    std::vector<int> numbers;
    for (const std::string& word : line.words) {
        int& number = numbers.emplace_back();
        const char* const end = word.data() + word.size();
        // The number must reach the word's last character: "12a" stops early and the line is
        // refused.
        if (std::from_chars(word.data(), end, number).ptr != end) return false;
    }
    // The action and four numbers for each of three slots: 1 + 3 * 4 = 13. The slots begin at
    // positions 1, 5 and 9.
    if (numbers.size() != 13 || numbers[0] < 0 || numbers[0] >= HotkeyCount) return false;
    HotkeySlot slots[3];
    for (int i = 0; i < 3; ++i) {
        const int* const slot = &numbers[1 + 4 * i];
        if (slot[0] < -1 || slot[0] >= ALLEGRO_KEY_MAX) return false;
        if (std::any_of(slot + 1, slot + 4, [](int rule) { return rule < 0 || rule > 2; })) return false;
        slots[i] = {slot[0], KeyRule(slot[1]), KeyRule(slot[2]), KeyRule(slot[3])};
    }
    std::copy(slots, slots + 3, Hotkeys[numbers[0]].Slots);
    return true;
}

void ReadHotkeysFile() {
    // The defaults come first, with their conflicts already worked out, so the table is complete
    // even when the file can't be read and the function returns early.
    ResetHotkeys();
    std::string text;
    if (!ReadDiskFile(FindBelow(UserFolder(), HotkeysFile), text)) return;
    const TextLines file = SplitTextLines(HotkeysFile, text);
    for (const TextLine& line : file.lines)
        if (!ReadHotkeyLine(line)) file.Complain(line, "Unexpected key binding: the action keeps its usual keys");
    // Once after all lines, since a collision depends on every action's final slots. With -1,
    // doubled slots within an action stay as the file has them.
    UpdateHotkeyConflicts(-1);
}

void WriteHotkeysFile() {
    FileStruct file;
    file.Open(HotkeysFile, "w", true);
    file.Printf(
        "// The action, then for each of its three keys: key code (-1 none), Shift, Alt, Ctrl (0 any, 1 held, 2 "
        "not)\n");
    // Every action is written, changed or not, in the layout ReadHotkeyLine expects. The default
    // of action 35 becomes "35  28 0 0 2  -1 0 0 0  -1 0 0 0".
    for (int i = 0; i < HotkeyCount; ++i) {
        file.Printf("%d", i);
        for (const HotkeySlot& slot : Hotkeys[i].Slots)
            file.Printf("  %d %d %d %d", slot.Key, int(slot.Shift), int(slot.Alt), int(slot.Ctrl));
        file.Printf("\n");
    }
    file.Close();
}

void UpdateHotkeyConflicts(int action) {
    if (action >= 0 && action < HotkeyCount) {
        auto& slots = Hotkeys[action].Slots;
        // Each slot is compared with those before it, so of equal ones the first stays.
        for (int i = 1; i < 3; ++i)
            if (std::find(slots, slots + i, slots[i]) != slots + i) slots[i] = {};
    }
    for (HotkeyBinding& binding : Hotkeys) binding.CollidingIndex = -1;
    for (int i = 0; i < HotkeyCount; ++i)
        for (int j = i + 1; j < HotkeyCount; ++j) {
            const auto& a = Hotkeys[i].Slots;
            const auto& b = Hotkeys[j].Slots;
            // Only exactly equal slots collide. Two that differ in one rule, such as Any against
            // NotHeld for Shift, don't, even though one key press can satisfy both. Empty slots
            // are passed over, or nearly all actions would collide.
            const bool collide = std::any_of(std::begin(a), std::end(a), [&b](const HotkeySlot& slot) {
                return !slot.IsEmpty() && std::find(std::begin(b), std::end(b), slot) != std::end(b);
            });
            if (!collide) continue;
            // One partner is kept for each action, the last one found. If 1, 2 and 3 share a key,
            // 1 and 2 end up pointing at 3, and 3 at 2.
            Hotkeys[i].CollidingIndex = j;
            Hotkeys[j].CollidingIndex = i;
        }
}

// Only modifiers that must be held are shown; NotHeld leaves no trace. So the default of action 35
// reads "1" and that of 44 "Ctrl + 1". Numbers out of range give an empty text.
std::string FormatHotkeySlot(int action, int index) {
    if (action < 0 || action >= HotkeyCount || index < 0 || index > 2) return "";
    const HotkeySlot& slot = Hotkeys[action].Slots[index];
    std::string text;
    const auto add = [&text](const std::string& name) { text += (text.empty() ? "" : " + ") + name; };
    if (slot.Shift == KeyRule::Held) add("Shift");
    if (slot.Alt == KeyRule::Held) add("Alt");
    if (slot.Ctrl == KeyRule::Held) add("Ctrl");
    if (slot.Key >= 0) add(GetKeyName(slot.Key));
    return text;
}

std::string GetHotkeyText(int action) { return FormatHotkeySlot(action, 0); }

static bool Allows(KeyRule rule, bool held) { return rule == KeyRule::Any || (rule == KeyRule::Held) == held; }

bool MatchesHotkeySlot(const HotkeySlot& slot, int key, bool shift, bool alt, bool ctrl) {
    // A slot of modifiers alone has Key -1 and matches when the caller passes -1 as the key. A
    // slot with neither key nor rule has to be kept out, or it would match each such call.
    const bool bare =
        slot.Key < 0 && slot.Shift == KeyRule::Any && slot.Alt == KeyRule::Any && slot.Ctrl == KeyRule::Any;
    return !bare && slot.Key == key && Allows(slot.Shift, shift) && Allows(slot.Alt, alt) && Allows(slot.Ctrl, ctrl);
}
