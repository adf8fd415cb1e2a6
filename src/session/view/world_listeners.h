#pragma once

// From now on everything that shows the game hears what happens in the world. Again it does nothing.
void ListenToWorld();
