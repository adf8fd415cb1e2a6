/*
 * Takes changes of land from a queue to the map in stages, with the slow building of the raster
 * kept off the game's own thread where there is a worker. StepOwnershipMapJobs announces a queued
 * job, reports a finished raster and asks for the switch; SetPendingOwnershipJob begins the
 * announced job, and ApplyOwnershipJob puts it into effect. Their shared state lies in Ownership
 * under its lock, which is released during long work. The generation then tells whether the result
 * still belongs to the current job.
 */
#include "players/land/ownership_jobs.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include "core/clock.h"
#include "core/memory/bit_stream.h"
#include "core/stop_hooks.h"
#include "net/message_queue.h"
#include "net/messages/departure.h"
#include "net/messages/kinds.h"
#include "net/messages/map.h"
#include "net/network_game.h"
#include "net/network_session.h"
#include "players/land/owner_changes.h"
#include "seams/land.h"
#include "seams/leaders.h"
#include "seams/places.h"
#include "state/gate.h"
#include "state/map/cell.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/world_state.h"

namespace {

// Idle has no current job. Pending waits for someone to build, Built waits to be reported,
// Reported waits for the peers, and Switching lasts from the request to switch until
// ApplyOwnershipJob returns to Idle.
enum class Stage { Idle, Pending, Building, Built, Reported, Switching };

struct Jobs {
    std::mutex lock;
    std::condition_variable changed;
    std::deque<OwnershipMapJob> waiting;       // to be announced
    std::optional<OwnershipMapJob> announced;  // and not begun yet

    Stage stage = Stage::Idle;
    OwnershipMapJob current;
    int generation = 0;  // a raster that was begun for an earlier job is thrown away
    // The owners as they will be after the current job, worked out when it is set, so that the
    // builder needs only a copy of this.
    OwnerTable table{};
    std::unique_ptr<EncodedMapRaster> raster;
    std::vector<uint64_t> acks;
    int64_t reportedAt = 0;  // in nanoseconds

    // Null while there is no thread; the work is then done by whoever calls.
    std::thread* worker = nullptr;
    bool stopping = false;
    bool aiMapsStale = false;
} Ownership;

// Held while the computer players' places follow the owners, and while the owners change.
std::mutex AIMapRefreshMutex;

// Later changes of the same region override earlier ones. Regions that don't exist are passed
// over, and an owner who is no player becomes NoOwner.
OwnerTable ComputeTable(const OwnershipMapJob& job) {
    OwnerTable table = CurrentMap->RegionOwnerTable;
    for (auto [region, owner] : job.changes)
        if (GetRegionByIndex(region)) table[region] = owner >= 0 && owner < PlayerCount ? uint8_t(owner) : NoOwner;
    return table;
}

bool ChangesNothing(const OwnershipMapJob& job) {
    return ComputeTable(job) == OwnerTable(CurrentMap->RegionOwnerTable);
}

std::unique_ptr<EncodedMapRaster> BuildRaster(const OwnerTable& table) {
    RasterReader regions = CurrentMap->RegionRaster.Read(), shares = CurrentMap->RegionShareRaster.Read();
    return regions ? CurrentMap->BuildOwnershipRaster(*regions, shares.Get(), table) : nullptr;
}

// Entered and left with the lock held, but releases it while building. The stage is set to
// Building first, so that nobody else begins the same job meanwhile.
void BuildPendingJob(std::unique_lock<std::mutex>& lock) {
    const int generation = Ownership.generation;
    const OwnerTable table = Ownership.table;
    Ownership.stage = Stage::Building;
    lock.unlock();
    std::unique_ptr<EncodedMapRaster> raster = BuildRaster(table);
    lock.lock();
    // Another job may have been set, or this one applied or cleared. If the build began at
    // generation 7 and it is now 8, the stage belongs to the newer state and must stay as it is;
    // the raster is dropped.
    if (generation != Ownership.generation) return;
    Ownership.raster = std::move(raster);
    Ownership.stage = Stage::Built;
}

void RefreshAIMaps() {
    ExclusiveAIGate gate;
    std::lock_guard lock(AIMapRefreshMutex);
    ResetAIPlanPointReferences();
    RefreshAIRegionData(*CurrentMap);
}

// With a worker this only leaves a mark, so several requests before it wakes become one refresh.
// Without one the refresh runs here, after the lock is released.
void RequestAIMapRefresh() {
    std::unique_lock lock(Ownership.lock);
    if (Ownership.worker) {
        Ownership.aiMapsStale = true;
        return Ownership.changed.notify_one();
    }
    lock.unlock();
    RefreshAIMaps();
}

void RunWorker() {
    std::unique_lock lock(Ownership.lock);
    for (;;) {
        // The mark is cleared before the refresh, so a request that comes during it causes another
        // round. It is looked at before stopping, so a refresh already asked for is still done
        // when the thread ends.
        if (std::exchange(Ownership.aiMapsStale, false)) {
            lock.unlock();
            RefreshAIMaps();
            lock.lock();
        } else if (Ownership.stopping) {
            return;
        } else if (Ownership.stage == Stage::Pending) {
            BuildPendingJob(lock);
        } else {
            Ownership.changed.wait(lock);
        }
    }
}

void Queue(OwnershipMapJob job) {
    std::lock_guard lock(Ownership.lock);
    // Only a repetition of the last job is dropped. A region that goes to one player, to another
    // and back again needs all three jobs.
    if (Ownership.waiting.empty() || Ownership.waiting.back() != job) Ownership.waiting.push_back(std::move(job));
}

// Moves on to the next stage when the job is at this one.
bool Advance(Stage from, Stage to) {
    std::lock_guard lock(Ownership.lock);
    if (Ownership.stage != from) return false;
    Ownership.stage = to;
    return true;
}

// One at a time: an announcement that came while another is on its way would take that one's place.
std::optional<OwnershipMapJob> TakeJobToAnnounce() {
    std::lock_guard lock(Ownership.lock);
    if (Ownership.waiting.empty() || IsMessageWaiting(ID_MAP_REGION_UPDATE)) return std::nullopt;
    while (Ownership.stage == Stage::Idle && !Ownership.waiting.empty()) {
        OwnershipMapJob job = std::move(Ownership.waiting.front());
        Ownership.waiting.pop_front();
        // Compared with the map as it is now, since earlier jobs may already have brought about
        // what this one asks for.
        if (ChangesNothing(job)) continue;
        // Cleared here rather than when the job is begun, because a quick peer's report may arrive
        // before that.
        Ownership.acks.clear();
        // The job stays in announced until SetPendingOwnershipJob takes it over, so that
        // FindNextOwner still sees it in between.
        return Ownership.announced = std::move(job);
    }
    return std::nullopt;
}

// Who isn't ready after a while builds the raster when the others switch to it, and so he does from then on: else each
// change of land would take as long.
bool HaveAllReported() {
    constexpr int64_t LongestWait = 30'000'000'000;
    std::lock_guard lock(Ownership.lock);
    if (Ownership.stage != Stage::Reported) return false;
    if (!IsNetworkGame()) return true;
    const bool isOver = SteadyClockNow() > Ownership.reportedAt + LongestWait;
    bool all = true;
    for (NetPeer& peer : Session.connectedPeers) {
        // This process needs no report of its own: the stage Reported already means that its
        // raster is built.
        if (peer.peerId == GetOwnPeerId() || !peer.IsWaitedFor() || std::ranges::count(Ownership.acks, peer.peerId))
            continue;
        // The loop goes on after a missing peer, so that after 30 seconds all who are late get
        // marked. A marked peer no longer holds up this switch or the next ones.
        peer.buildsLate |= isOver;
        all &= peer.buildsLate;
    }
    return all;
}

// Whom a treaty or a script gives land takes part again, from the moment that he has it.
void BringBackNewOwners() {
    if (IsNetworkGame()) return;
    // The job is copied under the lock and the lock released before side changes are queued.
    std::unique_lock lock(Ownership.lock);
    const OwnershipMapJob job = Ownership.current;
    lock.unlock();
    PlayerSet returning;
    for (auto [region, owner] : job.changes)
        if (job.ceded && owner >= 0 && owner < PlayerCount && !PlayerTable[owner].Active) returning.Add(owner);
    for (int player : returning) QueueSideChange(player, SideChange::Returns);
}

}  // namespace

void QueueRegionOwnerChange(int region, int owner) { Queue({{{region, owner}}, false, false}); }

void QueueRegionOwnerChanges(const std::vector<std::pair<int, int>>& regionsAndOwners, bool alsoOriginal) {
    // An empty list is left out because the announcement and the exchange both read the first
    // change without asking.
    if (!regionsAndOwners.empty()) Queue({regionsAndOwners, true, alsoOriginal});
}

// The jobs are followed in the order in which they take effect, and the last one wins: if the
// current job gives region 12 to player 3 and a waiting one to player 5, the answer is 5. Without
// any such job there is no value.
std::optional<int> FindNextOwner(int region) {
    std::lock_guard lock(Ownership.lock);
    std::optional<int> next;
    auto follow = [&](const OwnershipMapJob& job) {
        for (auto [changed, owner] : job.changes)
            if (changed == region) next = owner;
    };
    if (Ownership.stage != Stage::Idle) follow(Ownership.current);
    if (Ownership.announced) follow(*Ownership.announced);
    std::ranges::for_each(Ownership.waiting, follow);
    return next;
}

void SetPendingOwnershipJob(OwnershipMapJob job) {
    std::lock_guard lock(Ownership.lock);
    Ownership.announced.reset();
    // Must come before the job is moved away. Raising the generation below makes a build still
    // running for an earlier job discard its raster.
    Ownership.table = ComputeTable(job);
    Ownership.current = std::move(job);
    Ownership.raster.reset();
    Ownership.generation++;
    Ownership.stage = Stage::Pending;
    Ownership.changed.notify_one();
}

void StepOwnershipMapJobs() {
    if (std::optional<OwnershipMapJob> job = headWorld ? TakeJobToAnnounce() : std::nullopt) {
        if (job->ceded)
            Tell(PrepareNewOwners{.changes = job->changes, .alsoOriginal = job->setsOriginalOwner});
        else
            Tell(PrepareNewOwners{job->changes[0].first, static_cast<uint8_t>(job->changes[0].second)});
    }
    // Without a worker the raster is built here, and the same pass can go on to report it.
    if (std::unique_lock lock(Ownership.lock); !Ownership.worker && Ownership.stage == Stage::Pending)
        BuildPendingJob(lock);
    if (Advance(Stage::Built, Stage::Reported)) {
        SendOwnershipMapReady();
        std::lock_guard lock(Ownership.lock);
        Ownership.reportedAt = SteadyClockNow();
    }
    // The switch holds the head world with the barrier, which a pause may be using.
    if (headWorld && !Session.PauseBarrierActive && HaveAllReported() && Advance(Stage::Reported, Stage::Switching)) {
        BringBackNewOwners();
        SendMapRebuild();
    }
}

// A peer may be done before the announcement has reached this process's own reference world.
void AddOwnershipAck(uint64_t peerId) {
    std::lock_guard lock(Ownership.lock);
    if (headWorld && !std::ranges::count(Ownership.acks, peerId)) Ownership.acks.push_back(peerId);
}

void RemoveOwnershipAck(uint64_t peerId) {
    std::lock_guard lock(Ownership.lock);
    std::erase(Ownership.acks, peerId);
}

// Going back to Built lets the next step send the report once more, and the waiting time starts
// anew. At other stages nothing happens.
void ReportOwnershipJobAgain() { Advance(Stage::Reported, Stage::Built); }

void ApplyOwnershipJob() {
    std::unique_lock lock(Ownership.lock);
    if (Ownership.stage == Stage::Idle) return;
    // The switch may come at any stage, even before the raster is done. Idle and the new
    // generation then make a running build throw its result away, and the raster is built below on
    // this thread.
    Ownership.stage = Stage::Idle;
    Ownership.acks.clear();
    Ownership.generation++;
    const OwnershipMapJob job = std::move(Ownership.current);
    std::unique_ptr<EncodedMapRaster> raster = std::move(Ownership.raster);
    lock.unlock();

    if (ChangesNothing(job)) return;
    if (!raster) raster = BuildRaster(ComputeTable(job));  // a replay waits for nobody
    {
        // Held only for the change itself. RequestAIMapRefresh may take the same mutex on this
        // thread, which would block forever if it were still held.
        std::lock_guard refresh(AIMapRefreshMutex);
        ChangeRegionOwners(job, std::move(raster));
    }
    RequestAIMapRefresh();
}

void RebuildOwnershipFromRegions(bool resetLabels) {
    {
        std::lock_guard refresh(AIMapRefreshMutex);
        // The table is made from the regions because they have their new owners already, while the
        // stored table may still have the old ones.
        FollowRegionOwners(BuildRaster(CurrentMap->MakeRegionOwnerTable()), resetLabels);
    }
    RequestAIMapRefresh();
}

void StartOwnershipMapThread() {
    AddStopHook(StopOrder::Territory, "ownership", StopOwnershipMapThread);
    std::lock_guard lock(Ownership.lock);
    if (Ownership.worker) return;
    Ownership.stopping = false;
    Ownership.worker = new std::thread(RunWorker);
}

void StopOwnershipMapThread() {
    std::unique_lock lock(Ownership.lock);
    // The worker can't join itself, so a call from its own thread returns.
    if (!Ownership.worker || Ownership.worker->get_id() == std::this_thread::get_id()) return;
    // Taking the pointer out under the lock makes a second call return at once, and lets later
    // work be done by its callers. The lock is released before the join, as the worker needs it to
    // see that it should stop.
    std::unique_ptr<std::thread> worker(std::exchange(Ownership.worker, nullptr));
    Ownership.stopping = true;
    Ownership.changed.notify_one();
    lock.unlock();
    worker->join();
}

void ClearOwnershipJobs() {
    std::lock_guard lock(Ownership.lock);
    Ownership.waiting.clear();
    Ownership.announced.reset();
    Ownership.raster.reset();
    Ownership.acks.clear();
    // A build still running finds another generation and drops its raster.
    Ownership.generation++;
    Ownership.stage = Stage::Idle;
}

static void Exchange(BitExchange form, OwnershipMapJob& job) {
    auto change = [](BitExchange& form, std::pair<int, int>& change) {
        form(change.first);
        form(change.second);
    };
    // Reads and writes with the same steps. The first change is always sent, the others only for a
    // ceded job: three changes go as one and a list of two. The job must already have one change,
    // also when reading, to receive the first.
    std::vector further(job.changes.begin() + 1, job.changes.end());
    change(form, job.changes[0]);
    form.Bit(job.ceded);
    form.Bit(job.setsOriginalOwner);
    if (job.ceded) form.List(further, change, 64);
    if (!form.Writing()) job.changes.insert(job.changes.end(), further.begin(), further.end());
}

void WriteOwnershipJobState(BitStream& stream) {
    std::lock_guard lock(Ownership.lock);
    const bool present = Ownership.stage != Stage::Idle;
    stream.WriteBit(present);
    if (present) Exchange(BitExchange::Writer(stream), Ownership.current);
}

std::optional<OwnershipMapJob> ReadOwnershipJobState(BitStream& stream) {
    if (!stream.ReadBit()) return std::nullopt;
    OwnershipMapJob job{{{0, 0}}, false, false};
    Exchange(BitExchange::Reader(stream), job);
    // A stream that ran out gives no job rather than one read in part.
    return stream.Exhausted() ? std::nullopt : std::optional(job);
}

void ExchangeQueuedOwnershipJobs(BitExchange& form) {
    std::lock_guard lock(Ownership.lock);
    std::vector<OwnershipMapJob> jobs(Ownership.waiting.begin(), Ownership.waiting.end());
    // Putting the announced job in front, and then the current one before it, gives the order in
    // which they take effect.
    if (form.Writing() && Ownership.announced) jobs.insert(jobs.begin(), *Ownership.announced);
    if (form.Writing() && Ownership.stage != Stage::Idle) jobs.insert(jobs.begin(), Ownership.current);
    // One change takes 64 bits and the two flags one each.
    constexpr size_t LeastBits = 66;
    form.List(
        jobs,
        [](BitExchange& form, OwnershipMapJob& job) {
            if (job.changes.empty()) job.changes.resize(1);
            Exchange(form, job);
        },
        LeastBits);
    // Other processes read the list too, which moves the stream on, but only the host keeps it.
    // There all jobs start again as waiting, whatever stage they had reached.
    if (!form.Writing() && Session.isHost) Ownership.waiting.assign(jobs.begin(), jobs.end());
}
