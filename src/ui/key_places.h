#pragma once

// Allegro numbers letters as they come when they aren't Latin. On such a keyboard each key is then what a Latin one has
// in its place; what it writes stays as it is. Before the keyboard is installed.
void NameKeysOfOtherAlphabets();
