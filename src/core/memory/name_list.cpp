/*
 * A singly linked list of names whose nodes come from a pool shared by all lists. The changing
 * methods walk with a pointer to the link, not to the node, so the first node needs no special
 * case. Append keeps the order of calls, while Insert relies on a list that is already sorted.
 */
#include "core/memory/name_list.h"

#include <utility>

#include "core/memory/pool.h"

namespace {

// Never destroyed: lists in other static records may be freed after it.
ObjectPool<NameNode>& NameNodes() {
    static auto* pool = new ObjectPool<NameNode>;
    return *pool;
}

}  // namespace

NameList::NameList(const NameList& other) {
    NameNode** end = &m_first;
    for (const NameNode& node : other) {
        *end = NameNodes().AllocLocked(node.name, node.value);
        end = &(*end)->next;
    }
}

// The parameter is already a copy or a moved list; after the swap its destructor frees the old
// nodes, which also makes self-assignment work.
NameList& NameList::operator=(NameList other) noexcept {
    std::swap(m_first, other.m_first);
    return *this;
}

// Doesn't look for duplicates; Find and Remove then meet the earliest one.
NameNode* NameList::Append(std::string_view name, int32_t value) {
    NameNode** end = &m_first;
    while (*end) end = &(*end)->next;
    return *end = NameNodes().AllocLocked(PooledString(name), value);
}

NameNode* NameList::Insert(std::string_view name, int32_t value) {
    NameNode** place = &m_first;
    while (*place && (*place)->name.View() < name) place = &(*place)->next;
    // The value passed in is ignored here; the node keeps its own.
    if (*place && (*place)->name == name) return *place;
    return *place = NameNodes().AllocLocked(PooledString(name), value, *place);
}

bool NameList::Remove(std::string_view name) {
    for (NameNode** place = &m_first; *place; place = &(*place)->next) {
        if ((*place)->name == name) {
            NameNode* node = *place;
            *place = node->next;
            NameNodes().FreeLocked(node);
            return true;
        }
    }
    return false;
}

NameNode* NameList::Find(std::string_view name) const {
    for (NameNode& node : *this)
        if (node.name == name) return &node;
    return nullptr;
}

void NameList::Clear() {
    while (NameNode* node = m_first) {
        // Read before the node goes back to the pool, where its next is no longer ours.
        m_first = node->next;
        NameNodes().FreeLocked(node);
    }
}

int NameList::Count() const {
    int count = 0;
    for (NameNode* node = m_first; node; node = node->next) ++count;
    return count;
}
