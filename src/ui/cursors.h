#pragma once

// Takes the cursors' pictures from the skin. Called after a skin was loaded and when a game starts.
void InitMouseCursors();
