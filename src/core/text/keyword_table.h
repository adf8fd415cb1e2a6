#pragma once

#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Finds a word in a fixed list of keywords, without regard to case, in one step. Of equal keywords the first counts.
class KeywordTable {
  public:
    KeywordTable(std::initializer_list<const char*> keywords);
    explicit KeywordTable(std::span<const char* const> keywords);
    explicit KeywordTable(std::vector<std::string> keywords);

    int Find(std::string_view word) const;  // its position, or -1
    const char* operator[](int index) const { return m_keywords[index].c_str(); }
    int Count() const { return static_cast<int>(m_keywords.size()); }

  private:
    struct Ends {  // of a word: its first and last letters, and how many it has
        uint64_t first;
        uint64_t last;
        size_t size;
        bool operator==(const Ends&) const = default;
    };
    struct Slot {
        Ends ends{};
        int keyword = -1;  // none
    };
    static Ends EndsOf(std::string_view word);
    size_t FirstSlot(const Ends& ends) const;
    void Build();

    std::vector<std::string> m_keywords;
    std::vector<Slot> m_slots;  // open addressing
};
