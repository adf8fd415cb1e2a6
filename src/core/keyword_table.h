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
    void Build();
    std::vector<std::string> m_keywords;
    std::vector<int> m_slots;  // open addressing, -1 for empty
};
