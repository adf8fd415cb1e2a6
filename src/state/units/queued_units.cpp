#include "state/units/queued_units.h"

#include "seams/units.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"

QueuedUnits PendingCreatedUnits;
QueuedUnits PendingLaunchedMissiles;

void QueuedUnits::Add(Unit* unit, TickKey key) {
    std::lock_guard hold(m_lock);
    m_units.push_back({unit, key, unit->UID});
}

void QueuedUnits::Remove(const Unit* unit) {
    std::lock_guard hold(m_lock);
    std::erase_if(m_units, [&](const Entry& entry) { return entry.unit == unit; });
}

void QueuedUnits::DestroyAfter(TickKey key) {
    std::vector<Entry> destroyed;
    {
        std::lock_guard hold(m_lock);
        std::ranges::copy_if(m_units, std::back_inserter(destroyed),
                             [&](const Entry& entry) { return entry.key > key; });
        std::erase_if(m_units, [&](const Entry& entry) { return entry.key > key; });
    }
    for (const Entry& entry : destroyed) FreeUnit(entry.unit);
}

bool QueuedUnits::IsEmpty() const {
    std::lock_guard hold(m_lock);
    return m_units.empty();
}

Unit* QueuedUnits::Find(uint32_t uid) const {
    std::lock_guard hold(m_lock);
    if (auto named = std::ranges::find(m_units, uid, &Entry::uid); named != m_units.end()) return named->unit;
    for (const Entry& entry : m_units)
        if (Unit* guest = FindHostedByUID(*entry.unit, uid)) return guest;
    return nullptr;
}

Unit* FindQueuedUnit(uint32_t uid, bool missile) {
    return (missile ? PendingLaunchedMissiles : PendingCreatedUnits).Find(uid);
}
