#pragma once

// A computer players' thread that waits for something lets the world go on meanwhile. Gives false, and has nothing to
// end, when nobody wants the world or the caller is another thread.
bool ParkAIThread();
// Returns when it is the thread's turn again.
void UnparkAIThread();
