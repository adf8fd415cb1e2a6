#pragma once

#include <cstdint>

struct PathQuery;
struct Route;
struct TransportJob;

// Two threads beside the game: one searches ways for the strategy thread, which lets the world go on while it waits;
// one works on the computer players' transport jobs, in the reference world.
void StartPathWorkers();
// Queued work stays.
void StopPathWorkerThreads();
// Ends the threads and all work: queued transport jobs are cancelled, and whoever waits for a way gets none.
void StopPathWorkers();

// False, with the route as it was, when the work was ended meanwhile. Without a worker the caller searches itself.
bool RunOnPathWorker(const PathQuery& query, Route& route);

// A way can also be fetched later. After each tick of a world, PurgePathJobs drops what its threads have left lying for
// more than 100 ticks.
int SubmitPathQuery(const PathQuery& query);
// Waits. False when there is no such job any more; the route is then as it was.
bool CollectPath(int job, Route& route, bool& found);
void PurgePathJobs(bool headWorld, int64_t tick);

// Jobs are run in order; they belong to their player.
void QueueTransportJob(TransportJob& job);
