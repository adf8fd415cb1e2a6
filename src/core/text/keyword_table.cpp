/*
 * Finds keywords through a hash table with open addressing that is built once and then only read.
 * EndsOf packs the outer bytes of a word into two numbers, FirstSlot hashes them without case, and
 * Find probes from there until it meets the word or an empty slot. Build uses Find itself to leave
 * out repeated keywords.
 */
#include "core/text/keyword_table.h"

#include <bit>
#include <cstring>

#include "core/text/text.h"

template <class T>
static T Load(const char* bytes) {
    T value;
    std::memcpy(&value, bytes, sizeof value);
    return value;
}

inline KeywordTable::Ends KeywordTable::EndsOf(std::string_view word) {
    const char* first = word.data();
    const char* end = first + word.size();
    if (word.size() >= 8) return {Load<uint64_t>(first), Load<uint64_t>(end - 8), word.size()};
    // The two halves may overlap: "range" gives "rang" and "ange", which together still hold every
    // letter.
    if (word.size() >= 4) return {Load<uint32_t>(first), Load<uint32_t>(end - 4), word.size()};
    uint64_t letters = 0;
    for (; first < end; ++first) letters = letters << 8 | static_cast<uint8_t>(*first);
    return {letters, 0, word.size()};
}

// Where to look first, whatever the case of the letters. Words that begin or end in another alphabet share one place.
inline size_t KeywordTable::FirstSlot(const Ends& ends) const {
    // The mask clears the bit 0x20, in which 'a' (0x61) and 'A' (0x41) differ.
    constexpr uint64_t NoCase = 0xDFDFDFDFDFDFDFDF;
    constexpr uint64_t OtherAlphabet = 0x8080808080808080;
    if ((ends.first | ends.last) & OtherAlphabet) return 0;
    uint64_t hash =
        ((ends.first & NoCase) * 0x9E3779B97F4A7C15 ^ (ends.last & NoCase)) * 0xC2B2AE3D27D4EB4F + ends.size;
    return hash >> 32 & (m_slots.size() - 1);
}

KeywordTable::KeywordTable(std::initializer_list<const char*> keywords) : m_keywords(keywords.begin(), keywords.end()) {
    Build();
}

KeywordTable::KeywordTable(std::span<const char* const> keywords) : m_keywords(keywords.begin(), keywords.end()) {
    Build();
}

KeywordTable::KeywordTable(std::vector<std::string> keywords) : m_keywords(std::move(keywords)) { Build(); }

void KeywordTable::Build() {
    // A power of two lets a mask wrap the index. At least half of the slots stay empty, which ends
    // each probe: 3 keywords get 8 slots.
    m_slots.assign(std::bit_ceil(m_keywords.size() * 2 + 2), {});
    for (int i = 0; i < Count(); ++i) {
        if (Find(m_keywords[i]) >= 0) continue;
        Ends ends = EndsOf(m_keywords[i]);
        size_t slot = FirstSlot(ends);
        while (m_slots[slot].keyword >= 0) slot = (slot + 1) & (m_slots.size() - 1);
        m_slots[slot] = {ends, i};
    }
}

int KeywordTable::Find(std::string_view word) const {
    Ends ends = EndsOf(word);
    for (size_t i = FirstSlot(ends); m_slots[i].keyword >= 0; i = (i + 1) & (m_slots.size() - 1)) {
        const Slot& slot = m_slots[i];
        // The ends of a word of up to 16 letters are all of it.
        if ((slot.ends == ends && word.size() <= 16) || EqualNoCase(m_keywords[slot.keyword], word))
            return slot.keyword;
    }
    return -1;
}
