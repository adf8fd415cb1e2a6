/*
 * Spoils byte strings and texts for tests of how broken input is read. Bytes and Text each take a
 * copy, try to damage it one to four times and return it. All choices come from one seeded
 * generator, so the result depends on the seed and on the order of calls, and for some numbers
 * also on the units in referenceWorld.
 */
#pragma once

#include <algorithm>
#include <random>
#include <string>

#include "state/units/unit.h"
#include "state/world_state.h"

// What disks, editors and foreign programs do to bytes and texts. A seed always does the same damage.
class Damage {
  public:
    explicit Damage(unsigned seed) : m_random(seed) {}

    size_t Below(size_t limit) { return limit ? m_random() % limit : 0; }
    template <class List>
    const auto& OneOf(const List& list) {
        // The list must not be empty, since Below gives 0 for it too. The result refers into the
        // list and lives no longer than it does.
        return list[Below(std::size(list))];
    }

    std::string Bytes(std::string bytes) {
        for (size_t times = 1 + Below(4); times > 0 && !bytes.empty(); times--) {
            // One to 16 bytes, but never beyond the end: at place 95 of 100 it is at most 5.
            const size_t place = Below(bytes.size()), length = std::min(1 + Below(16), bytes.size() - place);
            // Of eight cases one cuts off the rest, one removes a stretch, one repeats a stretch
            // from elsewhere, two overwrite with a number and three flip a single bit.
            switch (Below(8)) {
                case 0:
                    bytes.resize(place);
                    break;
                case 1:
                    bytes.erase(place, length);
                    break;
                case 2:
                    bytes.insert(place, bytes.substr(Below(bytes.size()), length));
                    break;
                case 3:
                case 4:
                    Write(bytes, place, Number());
                    break;
                default:
                    bytes[place] = char(bytes[place] ^ 1 << Below(8));
            }
        }
        return bytes;
    }

    // Of words and lines.
    std::string Text(std::string text) {
        for (size_t times = 1 + Below(4); times > 0; times--) {
            // A line is taken with the break before it and without the one after it, so the first
            // line of a text is never picked. If no second break follows, this round does nothing.
            const size_t start = text.find('\n', Below(text.size()));
            const size_t end = text.find('\n', start == text.npos ? start : start + 1);
            if (end == text.npos) continue;
            const std::string line = text.substr(start, end - start);
            // The search begins at a random place, so a later number in the line can be hit as
            // well as the first.
            const size_t digit = line.find_first_of("0123456789", Below(line.size()));
            if (Below(30) == 0)
                text.resize(end);
            else if (digit == line.npos || Below(6) == 0)
                Below(2) ? text.erase(start, line.size())
                         : text.insert(std::min(text.find('\n', Below(text.size())), text.size()), line);
            else
                text.replace(start + digit, line.find_first_not_of("0123456789", digit) - digit,
                             std::to_string(int32_t(Number())));
        }
        return text;
    }

  private:
    uint32_t Number() {
        constexpr uint32_t Edges[] = {0, 1, 255, 65535, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF, 0x7F800000, 0x7FC00000};
        if (Below(2)) return OneOf(Edges);
        // Half of the numbers are edge values. The rest are the UID of a unit in the list, so that
        // a spoiled reference can still lead to a unit, or any 32 bits if there are no units.
        const UnitList* units = referenceWorld ? &referenceWorld->units : nullptr;
        return units && !units->empty() ? std::next(units->begin(), long(Below(units->size())))->unit->UID : m_random();
    }
    static void Write(std::string& bytes, size_t place, uint32_t number) {
        // The highest byte goes first, so 255 is written as 0, 0, 0, 255. Bytes that would lie
        // beyond the end are dropped, and the length stays as it was.
        for (int shift = 24; shift >= 0 && place < bytes.size(); shift -= 8) bytes[place++] = char(number >> shift);
    }

    std::mt19937 m_random;
};
