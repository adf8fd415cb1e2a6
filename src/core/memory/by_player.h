#pragma once

#include <array>
#include <cstddef>
#include <memory>

constexpr int MaxPlayers = 10;

// A table with an entry for each player. "Nobody" is -1 in records and 10 in rasters, and both may come as an index:
// nobody's entry is always blank, and what is written into it is forgotten.
template <class T>
struct ByPlayer : std::array<T, MaxPlayers> {
    constexpr T& operator[](size_t player) { return player < MaxPlayers ? this->data()[player] : Nobody(); }
    constexpr const T& operator[](size_t player) const { return player < MaxPlayers ? this->data()[player] : Nobody(); }

  private:
    [[gnu::cold, gnu::noinline]] static T& Nobody() {
        thread_local T entry{};
        std::destroy_at(&entry);
        return *std::construct_at(&entry);
    }
};
