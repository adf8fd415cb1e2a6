#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>

#include "state/map/raster.h"

// One thread's mark that it is reading published rasters. While it is set, nothing that the thread may hold is freed.
struct RasterReading {
    std::atomic<uint64_t> since{0};  // 0: not reading
    int depth = 0;
};
extern thread_local constinit RasterReading* ThreadRasterReading;
extern std::atomic<uint64_t> RasterEpoch;
RasterReading* RegisterRasterReading();

// Sets the calling thread's mark. Only the outermost one costs something: who reads often holds one all the while.
class RasterReadingScope {
  public:
    RasterReadingScope() : reading(ThreadRasterReading ? ThreadRasterReading : RegisterRasterReading()) {
        if (reading->depth++ == 0) reading->since.store(RasterEpoch.load());
    }
    ~RasterReadingScope() {
        if (--reading->depth == 0) reading->since.store(0, std::memory_order_release);
    }
    RasterReadingScope(const RasterReadingScope&) = delete;
    RasterReadingScope& operator=(const RasterReadingScope&) = delete;

  private:
    RasterReading* reading;
};

// A raster as it was when the reading began; it stays as it is, and alive, until the reader is gone.
class RasterReader {
  public:
    explicit RasterReader(const std::atomic<const EncodedMapRaster*>& published) : raster(published.load()) {}

    explicit operator bool() const { return raster; }
    const EncodedMapRaster& operator*() const { return *raster; }
    const EncodedMapRaster* operator->() const { return raster; }
    const EncodedMapRaster* Get() const { return raster; }

  private:
    RasterReadingScope reading;  // before the raster is looked up
    const EncodedMapRaster* raster;
};

// A raster that every thread reads without a lock while any thread replaces it. A published raster never changes;
// the one it replaces lives until its last reader is gone.
//
//     if (RasterReader raster = map->RegionRaster.Read()) value = raster->SampleAt(x, y);
class PublishedRaster {
  public:
    PublishedRaster() = default;
    ~PublishedRaster() { Publish(nullptr); }
    PublishedRaster(const PublishedRaster&) = delete;
    PublishedRaster& operator=(const PublishedRaster&) = delete;

    explicit operator bool() const { return current.load(std::memory_order_relaxed); }
    RasterReader Read() const { return RasterReader(current); }
    void Publish(std::unique_ptr<const EncodedMapRaster> raster);
    std::unique_ptr<EncodedMapRaster> Copy() const;
    // Publishes an edited copy. Edits and Replace exclude each other, so none is lost. Does nothing without a raster.
    void Edit(const std::function<void(EncodedMapRaster&)>& change);

  private:
    std::atomic<const EncodedMapRaster*> current{nullptr};
    std::mutex writing;
};
