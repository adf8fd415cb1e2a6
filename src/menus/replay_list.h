#pragma once

constexpr int ReplaysText = 1175;

// The player chooses one of the replays of the user folder and watches it; a game in progress is put aside for that.
void ChooseAndWatchReplay();
