#pragma once

#include <cstdint>
#include <functional>
#include <limits>
#include <string_view>
#include <vector>

#include "core/text/pooled_string.h"

struct StringHashEntry {
    PooledString key;
    int64_t value = 0;
    StringHashEntry* next = nullptr;

    template <class T>
    T* Pointer() const {
        return reinterpret_cast<T*>(value);
    }
};

// Numbers or pointers by text. The newest entry of a key answers. Not locked.
class StringHashTable {
  public:
    using ValueDestructor = void (*)(int64_t value);

    explicit StringHashTable(int bucketCount = 131, ValueDestructor destructor = nullptr) {
        Init(bucketCount, destructor);
    }
    StringHashTable(const StringHashTable&) = delete;
    StringHashTable& operator=(const StringHashTable&) = delete;
    ~StringHashTable() { Clear(); }

    void Init(int bucketCount, ValueDestructor destructor = nullptr);
    StringHashEntry* Find(std::string_view key) const;
    // As written, else in capitals (the first 63 bytes).
    StringHashEntry* FindNoCase(std::string_view key) const;
    StringHashEntry* Insert(std::string_view key, int64_t value);
    template <class T>
    StringHashEntry* Insert(std::string_view key, T* value) {
        return Insert(key, reinterpret_cast<int64_t>(value));
    }
    bool Remove(std::string_view key);
    void Clear();
    void Free() { Clear(); }

    int Count() const { return m_count; }
    void SetCount(int count) { m_count = count; }
    // Calls visit(entry) on every entry.
    template <class Visit>
    void ForEach(Visit&& visit) const {
        for (StringHashEntry* first : m_buckets)
            for (StringHashEntry* entry = first; entry; entry = entry->next) visit(*entry);
    }

    // At the limit an insertion throws out the entry with the lowest score first.
    int limit = std::numeric_limits<int>::max();
    std::function<double(const StringHashEntry&)> score;
    std::function<void(StringHashEntry&)> onInsert;
    std::function<void(StringHashEntry&)> onFind;

  private:
    StringHashEntry*& Bucket(std::string_view key) const;
    void Drop(StringHashEntry*& link);
    void EvictLowest();

    mutable std::vector<StringHashEntry*> m_buckets;
    ValueDestructor m_destructor = nullptr;
    int m_count = 0;
};
