#pragma once

// The name of one of Allegro's key codes, 0 to 226, the same on every system: "A", "PAD 0", "F1", "ESCAPE", "LSHIFT".
const char* GetKeyName(int key);
// The key of a name, or -1.
int FindKeyCodeByName(const char* name);
