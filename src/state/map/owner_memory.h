#pragma once

#include <cstdint>

#include "core/threads/relaxed.h"

class PublishedRaster;

// The owner that a raster held at the place asked about last, so that one who stays in a cell needn't search for it
// again until some raster changes. Several threads may ask at once.
class OwnerMemory {
  public:
    int GetOwnerAt(const PublishedRaster& published, float x, float y);  // 0 without a raster

  private:
    Relaxed<uint64_t> m_known = 0;  // epoch, cell and owner
};
