#pragma once

// The first words of a new war: what to do first, that the game is paused, and what wins. They go when time runs.
void ShowOpeningWords();
void CloseOpeningWords();
