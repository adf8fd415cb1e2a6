#pragma once

// While one lives, what the calling thread writes may be lost in a power cut. Waiting for the disk is left to somebody
// who has the time.
class UnsafeWriting {
  public:
    UnsafeWriting();
    ~UnsafeWriting();
    UnsafeWriting(const UnsafeWriting&) = delete;
    UnsafeWriting& operator=(const UnsafeWriting&) = delete;

  private:
    bool m_outer;
};
