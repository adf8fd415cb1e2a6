#pragma once

// The world to look at until the player leaves it.
void RunOpeningView();
