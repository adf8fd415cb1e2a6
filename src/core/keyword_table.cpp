/*
 * A hash table over a list of words that stays fixed after construction. Each constructor fills
 * m_keywords and calls Build, which enters the words' positions in m_slots; Find walks the same
 * path from the hash to the first empty slot.
 */
#include "core/keyword_table.h"

#include <bit>

#include "core/text.h"

namespace {

// Letters count without regard to case; bytes of other alphabets count alike, the comparison tells them apart.
uint32_t HashNoCase(std::string_view word) {
    uint32_t hash = 2166136261u;
    for (char c : word) {
        uint8_t byte = c;
        // Clearing bit 0x20 turns 'a' (0x61) into 'A' (0x41). It also merges pairs such as '[' and
        // '{', which costs an extra comparison at most.
        hash = (hash ^ (byte >= 0x80 ? 0x80 : byte & 0xDF)) * 16777619u;
    }
    return hash ^ hash >> 15;
}

}  // namespace

KeywordTable::KeywordTable(std::initializer_list<const char*> keywords) : m_keywords(keywords.begin(), keywords.end()) {
    Build();
}

KeywordTable::KeywordTable(std::span<const char* const> keywords) : m_keywords(keywords.begin(), keywords.end()) {
    Build();
}

KeywordTable::KeywordTable(std::vector<std::string> keywords) : m_keywords(std::move(keywords)) { Build(); }

void KeywordTable::Build() {
    // A power of two, so that the mask works as a remainder, and more than twice the words, so
    // that each walk meets a -1 and ends. Five words get bit_ceil(12) = 16 slots.
    m_slots.assign(std::bit_ceil(m_keywords.size() * 2 + 2), -1);
    for (int i = 0; i < Count(); ++i) {
        // Find already works on the half-filled table; a repeated word gets no slot.
        if (Find(m_keywords[i]) >= 0) continue;
        size_t slot = HashNoCase(m_keywords[i]) & (m_slots.size() - 1);
        while (m_slots[slot] >= 0) slot = (slot + 1) & (m_slots.size() - 1);
        m_slots[slot] = i;
    }
}

int KeywordTable::Find(std::string_view word) const {
    for (size_t slot = HashNoCase(word) & (m_slots.size() - 1); m_slots[slot] >= 0;
         slot = (slot + 1) & (m_slots.size() - 1)) {
        if (EqualNoCase(m_keywords[m_slots[slot]], word)) return m_slots[slot];
    }
    return -1;
}
