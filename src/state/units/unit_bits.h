#pragma once

#include <cstdint>

#include "state/units/unit.h"

// A few units, told apart from the rest by one of 64 bits after their address: of most others it is known without a
// look at them that they aren't meant.
class UnitBits {
  public:
    static UnitBits Everybody() { return UnitBits(~uint64_t(0)); }

    UnitBits() = default;
    void Add(const Unit* unit) { m_bits |= BitOf(unit); }
    bool IsEmpty() const { return !m_bits; }
    bool MayHold(const Unit* unit) const { return m_bits & BitOf(unit); }
    UnitBits operator|(UnitBits others) const { return UnitBits(m_bits | others.m_bits); }

  private:
    explicit UnitBits(uint64_t bits) : m_bits(bits) {}
    // Units stand side by side in their pool.
    static uint64_t BitOf(const Unit* unit) {
        return uint64_t(1) << (reinterpret_cast<uintptr_t>(unit) / sizeof(Unit) % 64);
    }

    uint64_t m_bits = 0;
};
