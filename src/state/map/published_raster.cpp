/*
 * Lets threads read rasters without a lock while others replace them, and frees a replaced raster
 * only once no reading that may hold it is left. A reading notes the current epoch in its thread's
 * mark; publishing swaps the pointer, retires the old raster and looks for the oldest reading
 * among the marks. One freed raster is kept as memory for the next copy. The owner lookup uses the
 * epoch too, to tell whether its remembered answer still holds.
 */
#include "state/map/published_raster.h"

#include <algorithm>
#include <vector>

#include "state/map/owner_memory.h"

constinit thread_local RasterReading* ThreadRasterReading = nullptr;
std::atomic<uint64_t> RasterEpoch{1};

namespace {

// Every thread that ever reads a raster has a mark of its own, on cache lines of its own. Marks are reused by later
// threads and never freed.
struct alignas(128) Mark : RasterReading {
    std::atomic<bool> taken{true};
    Mark* next = nullptr;
};
std::atomic<Mark*> marks{nullptr};

struct MarkOfThread {
    Mark* mark = nullptr;
    ~MarkOfThread() {
        ThreadRasterReading = nullptr;
        if (mark) mark->taken.store(false, std::memory_order_release);
    }
};

struct Retired {
    std::unique_ptr<const EncodedMapRaster> raster;
    uint64_t epoch;  // readings that began later can't hold it
};
std::mutex retiredLock;
std::vector<Retired>& RetiredRasters() {
    static std::vector<Retired> retired;
    return retired;
}
// The last one that nobody read any more. Its memory serves the next copy: fresh pages take longer than the copying.
std::unique_ptr<const EncodedMapRaster>& SpareRaster() {
    static std::unique_ptr<const EncodedMapRaster> spare;
    return spare;
}

// The caller holds retiredLock. A raster that is still being read waits here until a later
// Publish, of whichever raster, calls this again.
void FreeUnreadRasters() {
    uint64_t oldest = UINT64_MAX;
    for (Mark* mark = marks.load(); mark; mark = mark->next)
        if (uint64_t since = mark->since.load()) oldest = std::min(oldest, since);
    std::erase_if(RetiredRasters(), [&](Retired& old) {
        // A raster retired at epoch 7 stays while a mark shows 7 or less; a reading marked 8 began
        // after the swap. Without readings the oldest is the maximum, so all go.
        if (old.epoch >= oldest) return false;
        SpareRaster() = std::move(old.raster);
        return true;
    });
}

}  // namespace

RasterReading* RegisterRasterReading() {
    static thread_local MarkOfThread own;
    for (Mark* mark = marks.load(); mark && !own.mark; mark = mark->next) {
        bool taken = false;
        if (mark->taken.compare_exchange_strong(taken, true)) own.mark = mark;
    }
    if (!own.mark) {
        own.mark = new Mark;
        own.mark->next = marks.load();
        while (!marks.compare_exchange_weak(own.mark->next, own.mark)) {
        }
    }
    return ThreadRasterReading = own.mark;
}

void PublishedRaster::Publish(std::unique_ptr<const EncodedMapRaster> raster) {
    std::scoped_lock lock(retiredLock);
    // The swap comes before the epoch rises, so that a reading which sees the raised epoch must
    // find the new raster.
    std::unique_ptr<const EncodedMapRaster> old(current.exchange(raster.release()));
    if (old) RetiredRasters().push_back({std::move(old), RasterEpoch.fetch_add(1)});
    FreeUnreadRasters();
}

int OwnerMemory::GetOwnerAt(const PublishedRaster& published, float x, float y) {
    // Epoch, 27 bits of cell and 12 of owner share one word, so threads asking at once can't mix
    // two answers. A width of 16384 just fits: 16384 * 8192 cells are 2^27. Epochs start at 1, so
    // the initial 0 matches no place.
    constexpr int ownerBits = 12, cellBits = 27, widest = 1 << (cellBits + 1) / 2;
    const uint64_t epoch = RasterEpoch;  // before the raster, so that no answer counts for a later one
    RasterReader raster = published.Read();
    if (!raster) return 0;
    auto search = [&] { return DecodeCellOwner(raster->SampleAt(x, y)); };
    if (raster->Width() > widest) return search();
    const RasterCell cell = raster->NormalisedToCell(x, y);
    const uint64_t place = epoch << cellBits | static_cast<uint64_t>(cell.row * raster->Width() + cell.column);
    uint64_t known = m_known;
    if (known >> ownerBits != place) m_known = known = place << ownerBits | static_cast<uint64_t>(search());
    return static_cast<int>(known & ((1 << ownerBits) - 1));
}

std::unique_ptr<EncodedMapRaster> PublishedRaster::Copy() const {
    RasterReader raster = Read();
    if (!raster) return nullptr;
    std::unique_ptr<const EncodedMapRaster> spare;
    {
        std::scoped_lock lock(retiredLock);
        spare.swap(SpareRaster());
    }
    if (!spare) return std::make_unique<EncodedMapRaster>(*raster);
    std::unique_ptr<EncodedMapRaster> copy(const_cast<EncodedMapRaster*>(spare.release()));
    *copy = *raster;
    return copy;
}

// The change must not call Edit on the same raster, since the lock is held while it runs.
void PublishedRaster::Edit(const std::function<void(EncodedMapRaster&)>& change) {
    std::scoped_lock lock(writing);
    std::unique_ptr<EncodedMapRaster> edited = Copy();
    if (!edited) return;
    change(*edited);
    Publish(std::move(edited));
}
