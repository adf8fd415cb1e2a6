#include "core/hotkeys.h"

#include "core/unbuilt.h"

HotkeyBinding Hotkeys[HotkeyCount];

void ResetHotkeys() { UNBUILT(); }
void ReadHotkeysFile() { UNBUILT(); }
bool WriteHotkeysFile() { return true; }
void UpdateHotkeyConflicts(int) { UNBUILT(); }
std::string FormatHotkeySlot(int, int) { return ""; }
std::string GetHotkeyText(int) { return ""; }
bool MatchesHotkeySlot(const HotkeySlot&, int, bool, bool, bool) { return false; }
