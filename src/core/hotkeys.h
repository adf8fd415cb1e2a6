#pragma once

#include <string>

enum class KeyRule : signed char { Any = 0, Held = 1, NotHeld = 2 };

struct HotkeySlot {
    int Key = -1;  // Allegro's key code; -1: none
    KeyRule Shift = KeyRule::Any;
    KeyRule Alt = KeyRule::Any;
    KeyRule Ctrl = KeyRule::Any;

    bool IsEmpty() const { return Key < 0 && Shift != KeyRule::Held && Alt != KeyRule::Held && Ctrl != KeyRule::Held; }
    bool operator==(const HotkeySlot&) const = default;
};

// An action of the game screen and the keys that start it.
struct HotkeyBinding {
    HotkeySlot Slots[3];
    int TextNumber = 0;       // the UI text that names the action
    int CollidingIndex = -1;  // the action that has the same keys; such a binding never matches
};

constexpr int HotkeyCount = 56;
extern HotkeyBinding Hotkeys[HotkeyCount];

void ResetHotkeys();
void ReadHotkeysFile();
void WriteHotkeysFile();  // a failure is fatal

// Empties doubled slots of one action (-1: of none), then finds the colliding ones anew.
void UpdateHotkeyConflicts(int action);
// "Shift + Ctrl + G"; slot 0 may be modifiers alone.
std::string FormatHotkeySlot(int action, int slot);
std::string GetHotkeyText(int action);

// Whether a slot's rules hold for a pressed key.
bool MatchesHotkeySlot(const HotkeySlot& slot, int key, bool shift, bool alt, bool ctrl);
