/*
 * Keeps entries in chained buckets chosen by a hash of the key, with the nodes of all tables drawn
 * from one shared pool. Insert puts an entry at the head of its chain, and Find walks from there,
 * so a newer entry hides an older one of the same key. Remove, Clear and eviction all end in Drop,
 * which unlinks, destroys the value and frees the node.
 */
#include "core/memory/hash_table.h"

#include <algorithm>

#include "core/memory/pool.h"
#include "core/text/text.h"

namespace {

ObjectPool<StringHashEntry>& Entries() {
    static auto* pool = new ObjectPool<StringHashEntry>;  // never destroyed: tables may be static
    return *pool;
}

uint32_t Hash(std::string_view key) {
    uint32_t hash = 5381;
    // Wraps at 32 bits. The cast gives bytes above 127 the same hash whether char is signed or
    // not. "ab" gives 5863208, which is bucket 41 of 131.
    for (char c : key) hash = hash * 33 + static_cast<uint8_t>(c);
    return hash;
}

}  // namespace

void StringHashTable::Init(int bucketCount, ValueDestructor destructor) {
    // Must come first: the old entries need the old buckets and the old destructor.
    Clear();
    m_buckets.assign(std::max(bucketCount, 1), nullptr);
    m_destructor = destructor;
}

StringHashEntry*& StringHashTable::Bucket(std::string_view key) const {
    return m_buckets[Hash(key) % m_buckets.size()];
}

StringHashEntry* StringHashTable::Find(std::string_view key) const {
    for (StringHashEntry* entry = Bucket(key); entry; entry = entry->next) {
        if (entry->key == key) {
            if (onFind) onFind(*entry);
            return entry;
        }
    }
    return nullptr;
}

// Finds keys stored as given or wholly in capitals: "Abc" finds "ABC" but not "abc".
StringHashEntry* StringHashTable::FindNoCase(std::string_view key) const {
    if (StringHashEntry* entry = Find(key)) return entry;
    std::string capitals(key.substr(0, 63));
    UpperCaseAscii(capitals);
    return Find(capitals);
}

// With a limit of 0 the table is emptied and the new entry still goes in.
StringHashEntry* StringHashTable::Insert(std::string_view key, int64_t value) {
    while (m_count >= limit && m_count > 0) EvictLowest();
    StringHashEntry*& bucket = Bucket(key);
    bucket = Entries().AllocLocked(PooledString(key), value, bucket);
    ++m_count;
    if (onInsert) onInsert(*bucket);
    return bucket;
}

// Takes the link instead of the entry, so that the head and the middle of a chain are unlinked
// alike. Afterwards the link holds the next entry, on which the loop in Clear relies.
void StringHashTable::Drop(StringHashEntry*& link) {
    StringHashEntry* entry = link;
    link = entry->next;
    --m_count;
    if (m_destructor) m_destructor(entry->value);
    Entries().FreeLocked(entry);
}

void StringHashTable::EvictLowest() {
    StringHashEntry** lowest = nullptr;
    double lowestScore = 0;
    for (StringHashEntry*& bucket : m_buckets) {
        for (StringHashEntry** link = &bucket; *link; link = &(*link)->next) {
            double entryScore = score ? score(**link) : 0;
            // On equal scores the first one found goes, as it does when no score is set.
            if (!lowest || entryScore < lowestScore) {
                lowest = link;
                lowestScore = entryScore;
            }
        }
    }
    if (lowest)
        Drop(*lowest);
    else
        m_count = 0;
}

// Takes out the newest entry of the key; an older one then answers again.
bool StringHashTable::Remove(std::string_view key) {
    for (StringHashEntry** link = &Bucket(key); *link; link = &(*link)->next) {
        if ((*link)->key == key) {
            Drop(*link);
            return true;
        }
    }
    return false;
}

void StringHashTable::Clear() {
    for (StringHashEntry*& bucket : m_buckets)
        while (bucket) Drop(bucket);
    m_count = 0;
}
