/*
 * Has worker threads answer path requests and transport jobs and checks what happens when they are
 * stopped, started or not waited for. Requests go in with SubmitFindPathRequest, which returns a
 * number, and WaitForPathJob takes the answer out by it, once. After StopPathWorkerThreads work
 * can still be queued, while StopPathWorkers gives up what is waiting.
 */
#include "nav/path_workers.h"

#include <atomic>
#include <chrono>
#include <thread>

#include <gtest/gtest.h>

#include "ai/transport/job.h"
#include "core/threads/thread_settings.h"
#include "nav/connection_grid.h"
#include "nav/layer_making.h"
#include "nav/path_search.h"
#include "state/map/map_struct.h"
#include "state/units/route.h"

// A sea with an island in the middle.
class PathWorkers : public testing::Test {
  protected:
    PathWorkers() {
        ConnectionGrid grid(128);
        // The island covers columns 56 to 72 and rows 24 to 40. West and east lie on row 32 at
        // columns 51 and 76, so the straight way is blocked.
        for (int column = 0; column < 128; column++)
            for (int row = 0; row < 64; row++)
                grid.SetWater(column, row, std::abs(column - 64) > 8 || std::abs(row - 32) > 8);
        MadeLayer made = MakeLayer(grid, WaterLayer, 400, 0);
        map.CPGraphSlots[WaterLayer] = made.graph;
        map.MovementRasters[WaterLayer].Publish(std::move(made.raster));
    }
    // Runs before map is destroyed, so no worker is left that could still read it.
    ~PathWorkers() override { StopPathWorkers(); }

    bool Travel(Route& route) const { return FindPath(route, map, west, east, -1, nullptr, true, true); }

    MapStruct map;
    const GlobePoint west{0.4f, 0.5f}, east{0.6f, 0.5f};
};

TEST_F(PathWorkers, SearchForThreadsThatAskThem) {
    Route direct;
    ASSERT_TRUE(Travel(direct));
    ASSERT_GT(direct.steps.size(), 1u);
    StartPathWorkers();
    std::vector<std::thread> threads;
    std::atomic<int> right = 0;
    for (int i = 0; i < 4; i++)
        threads.emplace_back([&] {
            ThreadSettings().pathSearchContext = -1;
            for (int j = 0; j < 50; j++) {
                Route route;
                // Travel comes first, as it fills the route that is then compared with the one
                // found before the workers started. Four threads with 50 rounds make the 200
                // below.
                right += Travel(route) && route.total == direct.total && route.steps.size() == direct.steps.size();
            }
        });
    // Stopping and starting in between loses nothing: who waits searches itself.
    for (int i = 0; i < 5; i++) {
        StopPathWorkerThreads();
        StartPathWorkers();
    }
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(right, 200);
}

TEST_F(PathWorkers, DropWhatNobodyFetches) {
    StartPathWorkers();
    PathRequest query(map, west, east, WaterLayer);
    Route route;
    bool found = false;
    int fetched = SubmitFindPathRequest(query);
    EXPECT_TRUE(WaitForPathJob(fetched, route, found) && found);
    EXPECT_FALSE(WaitForPathJob(fetched, route, found));

    int left = SubmitFindPathRequest(query), last = SubmitFindPathRequest(query);
    ASSERT_TRUE(WaitForPathJob(last, route, found));  // they are run in order
    // Once the last request is answered, the left one is done too. Its answer survives purges at 5
    // and 105, a distance of 100, but further down not those at 5 and 106; the purge for Head does
    // not touch it.
    for (int64_t tick : {5, 105}) PurgePathJobs(WorldHalf::Reference, tick);
    PurgePathJobs(WorldHalf::Head, 1000);
    EXPECT_TRUE(WaitForPathJob(left, route, found));
    left = SubmitFindPathRequest(query);
    ASSERT_TRUE(WaitForPathJob(SubmitFindPathRequest(query), route, found));
    for (int64_t tick : {5, 106}) PurgePathJobs(WorldHalf::Reference, tick);
    EXPECT_FALSE(WaitForPathJob(left, route, found));

    StopPathWorkerThreads();
    left = SubmitFindPathRequest(query);
    StopPathWorkers();
    // No thread will run this request any more, so the wait must give up instead of blocking.
    EXPECT_FALSE(WaitForPathJob(left, route, found));
}

TEST_F(PathWorkers, RunOrCancelTransportJobs) {
    TransportJob first, second;
    first.JobState = second.JobState = TransportJob::Queued;
    QueueTransportJob(first);
    StartPathWorkers();
    // A limit, so that a job that never gets ready fails the test instead of hanging it.
    auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(20);
    while (first.JobState != TransportJob::Ready && std::chrono::steady_clock::now() < deadline)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_EQ(first.JobState, TransportJob::Ready);
    EXPECT_EQ(first.DueTick, 1);

    StopPathWorkerThreads();
    // Tasks are put in so that their removal on cancelling shows.
    second.Tasks.resize(2);
    QueueTransportJob(second);
    StopPathWorkers();
    EXPECT_EQ(second.JobState, TransportJob::Idle);
    EXPECT_EQ(second.DueTick, -1);
    EXPECT_TRUE(second.Tasks.empty());
}
