#pragma once

#include <cstddef>

// Memory that is needed soon comes into the processor's caches while something else is done. In assembler, since the
// compiler leaves out calls of functions that do nothing but __builtin_prefetch.

constexpr size_t LineOfCache = 64;

inline void Fetch(const void* from) { asm volatile("prefetcht0 (%0)" : : "r"(from)); }

template <size_t Bytes>
inline void FetchMemory(const void* from) {
#pragma GCC unroll 16
    for (size_t at = 0; at < Bytes; at += LineOfCache) Fetch(static_cast<const char*>(from) + at);
    if constexpr (Bytes % LineOfCache) Fetch(static_cast<const char*>(from) + Bytes - 1);
}

// For what is going to change: the other threads' copies of it are taken back at once.
template <size_t Bytes>
inline void FetchToWrite(const void* from) {
#pragma GCC unroll 16
    for (size_t at = 0; at < Bytes; at += LineOfCache)
        asm volatile("prefetchw %0" : : "m"(static_cast<const char*>(from)[at]));
}
