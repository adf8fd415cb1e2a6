#pragma once

#include <cstdint>

struct GlobePoint;
struct MapStruct;
struct Route;
struct TransportJob;
struct UnitType;

// Two threads beside the game, both in the reference world: one searches ways for the strategy thread, which lets the
// world go on while it waits; one works on the computer players' transport jobs.
void StartPathWorkers();
// Queued work stays.
void StopPathWorkerThreads();
// Ends the threads and all work: queued transport jobs are cancelled, and whoever waits for a way gets none.
void StopPathWorkers();

// FindPath on the worker. False, with the route as it was, when the workers are stopped meanwhile.
bool FindPathOnWorker(Route& route, const MapStruct& map, const GlobePoint& start, const GlobePoint& end, int player,
                      const UnitType* type, bool allowGeneral, bool includeEnemies);

// A result can also be fetched later. Nobody has to: after each tick of a world, PurgePathJobs throws away what its
// threads left lying for more than 100 ticks.
int SubmitFindPathRequest(const GlobePoint& start, const GlobePoint& end, int player, const UnitType* type,
                          bool allowGeneral, bool includeEnemies);
bool CollectPath(int job, Route& route, bool& found);  // waits; false when there is no such job any more
void PurgePathJobs(bool headWorld, int64_t tick);

// Jobs are run in order; they belong to their player.
void QueueTransportJob(TransportJob& job);
