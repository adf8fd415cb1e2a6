#pragma once

// Ends the threads that search ways; whoever waits for one gets none.
void StopPathWorkers();
