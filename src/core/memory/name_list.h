#pragma once

#include <cstdint>
#include <string_view>

#include "core/text/pooled_string.h"

struct NameNode {
    PooledString name;
    int32_t value = 0;
    NameNode* next = nullptr;
};

// A short list of names, each with a number. It owns its nodes; a copy has the same order.
class NameList {
  public:
    NameList() = default;
    NameList(const NameList& other);
    NameList(NameList&& other) noexcept : m_first(other.m_first) { other.m_first = nullptr; }
    ~NameList() { Clear(); }
    NameList& operator=(NameList other) noexcept;

    NameNode* Append(std::string_view name, int32_t value = 0);
    // Puts the name at its place in the alphabet; one that is there already is given back as it is.
    NameNode* Insert(std::string_view name, int32_t value = 0);
    bool Remove(std::string_view name);
    NameNode* Find(std::string_view name) const;
    bool Contains(std::string_view name) const { return Find(name); }
    void Clear();
    bool Empty() const { return !m_first; }
    int Count() const;

    struct Iterator {
        NameNode* node;
        NameNode& operator*() const { return *node; }
        NameNode* operator->() const { return node; }
        Iterator& operator++() {
            node = node->next;
            return *this;
        }
        bool operator==(const Iterator& other) const = default;
    };
    Iterator begin() const { return {m_first}; }
    Iterator end() const { return {nullptr}; }

  private:
    NameNode* m_first = nullptr;
};
