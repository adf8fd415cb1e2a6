#pragma once

#include <bit>
#include <cstdint>
#include <utility>

#include "core/memory/by_player.h"

// A set of players. Nobody, be it -1 or 10, is in none.
template <class Number>
struct PlayerBits {
    Number bits = 0;  // bit n stands for player n; files and messages hold this number, and may bring further bits

    constexpr PlayerBits() = default;
    constexpr explicit PlayerBits(int player) : bits(Number(IsOne(player) ? 1u << player : 0)) {}
    explicit PlayerBits(uint32_t) = delete;  // no player
    template <class Other>
    constexpr explicit(sizeof(Other) > sizeof(Number)) PlayerBits(PlayerBits<Other> players)
        : bits(Number(players.bits)) {}
    static constexpr PlayerBits FromBits(Number bits) {
        PlayerBits players;
        players.bits = bits;
        return players;
    }
    static const PlayerBits Everybody;

    constexpr bool Has(int player) const { return IsOne(player) && bits >> player & 1; }
    constexpr int Count() const { return std::popcount(bits); }
    constexpr int First() const { return bits ? std::countr_zero(bits) : -1; }  // -1 for none
    constexpr explicit operator bool() const { return bits; }
    constexpr bool operator==(const PlayerBits&) const = default;

    constexpr void Add(int player) { *this |= PlayerBits(player); }
    constexpr void Remove(int player) { *this -= PlayerBits(player); }
    constexpr PlayerBits& operator|=(PlayerBits others) { return bits |= others.bits, *this; }
    constexpr PlayerBits& operator&=(PlayerBits others) { return bits &= others.bits, *this; }
    constexpr PlayerBits& operator^=(PlayerBits others) { return bits ^= others.bits, *this; }
    constexpr PlayerBits& operator-=(PlayerBits others) { return bits &= Number(~others.bits), *this; }
    friend constexpr PlayerBits operator|(PlayerBits a, PlayerBits b) { return a |= b; }
    friend constexpr PlayerBits operator&(PlayerBits a, PlayerBits b) { return a &= b; }
    friend constexpr PlayerBits operator-(PlayerBits a, PlayerBits b) { return a -= b; }

    // for (int player : players)
    struct Iterator {
        using value_type = int;
        using difference_type = int;
        uint32_t left = 0;
        constexpr int operator*() const { return std::countr_zero(left); }
        constexpr Iterator& operator++() { return left &= left - 1, *this; }
        constexpr Iterator operator++(int) { return {std::exchange(left, left & (left - 1))}; }
        constexpr bool operator==(const Iterator&) const = default;
    };
    constexpr Iterator begin() const { return {bits & AllBits}; }
    constexpr Iterator end() const { return {}; }

  private:
    static constexpr uint32_t AllBits = (1u << MaxPlayers) - 1;
    static constexpr bool IsOne(int player) { return player >= 0 && player < MaxPlayers; }
};
template <class Number>
constexpr PlayerBits<Number> PlayerBits<Number>::Everybody = FromBits(AllBits);

using PlayerSet = PlayerBits<uint32_t>;
using SlimPlayerSet = PlayerBits<uint16_t>;  // where room is short, or a message has it so
