#pragma once

#include <iterator>

// The reference world is the one that everybody sees, the head world runs ahead of it and decides.
enum class WorldHalf : bool { Reference, Head };
inline constexpr WorldHalf BothWorlds[] = {WorldHalf::Reference, WorldHalf::Head};

// What a record of both worlds keeps for each of them.
template <class T>
struct ByWorld {
    T reference{}, head{};

    constexpr T& operator[](WorldHalf half) { return half == WorldHalf::Head ? head : reference; }
    constexpr const T& operator[](WorldHalf half) const { return half == WorldHalf::Head ? head : reference; }

    constexpr void fill(const auto& value) {
        reference = value;
        head = value;
    }

    template <class Table>
    struct Iterator {
        Table* table;
        const WorldHalf* half;

        constexpr auto& operator*() const { return (*table)[*half]; }
        constexpr Iterator& operator++() { return ++half, *this; }
        constexpr bool operator==(const Iterator&) const = default;
    };
    constexpr Iterator<ByWorld> begin() { return {this, std::begin(BothWorlds)}; }
    constexpr Iterator<ByWorld> end() { return {this, std::end(BothWorlds)}; }
    constexpr Iterator<const ByWorld> begin() const { return {this, std::begin(BothWorlds)}; }
    constexpr Iterator<const ByWorld> end() const { return {this, std::end(BothWorlds)}; }
};
