#pragma once

#include <cstdint>
#include <functional>

#include "core/memory/by_world.h"

struct GlobePoint;
struct MapStruct;
struct PathRequest;
struct Route;

// Two threads beside the game: one searches ways for the strategy thread, which lets the world go on while it waits;
// one does other long work, in the reference world.
void StartPathWorkers();
// Queued work stays.
void StopPathWorkerThreads();
// Ends the threads and all work: queued jobs are cancelled, and whoever waits for a way gets none.
void StopPathWorkers();

// False, with the route as it was, when the work was ended meanwhile. Without a worker the caller searches itself.
bool FindPathOnWorker(const PathRequest& query, Route& route);
// The same for a way over a layer that minds nobody's territory.
bool SearchGraphOnWorker(Route& route, const MapStruct& map, int layer, const GlobePoint& from, const GlobePoint& to);

// A way can also be fetched later. After each tick of a world, PurgePathJobs drops what its threads have left lying for
// more than 100 ticks.
int SubmitFindPathRequest(const PathRequest& query);
// Waits. False when there is no such job any more; the route is then as it was.
bool WaitForPathJob(int job, Route& route, bool& found);
void PurgePathJobs(WorldHalf half, int64_t tick);

// Jobs of the second thread are run in order.
struct BackgroundJob {
    std::function<void()> run;
    std::function<void()> cancel;  // in place of it, when all work is ended
};
void QueueBackgroundJob(BackgroundJob job);
