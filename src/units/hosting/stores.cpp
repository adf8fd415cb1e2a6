/*
 * Moves missiles between a unit's lists, the stores of the hosts above it and a stockpile list.
 * Taking walks up the chain of hosts and turns to the stockpile last; putting away walks the same
 * chain and fills free room. Both functions empty the request they are given, so callers build a
 * new one for each call.
 */
#include "units/hosting/stores.h"

#include <algorithm>

#include "rules/missiles/missile_list.h"
#include "rules/missiles/values.h"
#include "rules/units/unit_type.h"
#include "state/units/questions.h"
#include "state/units/unit.h"
#include "units/hosting/supply.h"

// Missiles that cost nothing are never short, so nobody keeps stock of them.
bool ConsumeMissilesFromHosts(MissileList& result, MissileList& request, Unit* unit, MissileList* stockpile,
                              int player) {
    bool complete = true;
    for (MissileLoadEntry& wanted : request) {
        // Without a stockpile, or for missiles that cost nothing, this block is skipped and the
        // full count is granted.
        if (stockpile && IsCostly(*wanted.type, player)) {
            int32_t taken = 0;
            for (Unit* holder = unit; holder && taken < wanted.Count; holder = holder->Host) {
                taken += RemoveMissilesFromList(holder->StoredMissiles, wanted.type, wanted.Count - taken);
                // An operational holder ends the climb, but its own stores have been used by then.
                if (IsOperational(*holder)) break;
            }
            if (taken < wanted.Count) taken += RemoveMissilesFromList(*stockpile, wanted.type, wanted.Count - taken);
            // With 8 wanted, 3 in the holds and 4 in the stockpile, 7 are handed over and the
            // result is false.
            if (taken != wanted.Count) complete = false;
            wanted.Count = taken;
        }
        if (wanted.Count <= 0) continue;
        auto found = std::ranges::find(result, wanted.type, &MissileLoadEntry::type);
        if (found != result.end())
            found->Count += wanted.Count;
        else
            result.push_back(wanted);
    }
    request.clear();
    return complete;
}

static int32_t SumOfType(const MissileList& list, const MissileType* type) {
    int32_t sum = 0;
    for (const MissileLoadEntry& entry : list)
        if (entry.type == type) sum += entry.Count;
    return sum;
}

static void StoreMissiles(MissileType* type, int32_t count, Unit* unit, MissileList& stockpile) {
    if (!unit || unit->Type->CanAccessWeaponStockpile) {
        AddMissilesToList(stockpile, type, count);
        return;
    }
    for (Unit* holder = unit; holder && count > 0; holder = holder->Host) {
        // Room is negative when a holder has more than its type allows; such a holder is passed
        // over.
        int32_t room = SumOfType(holder->Type->CanStoreMissiles, type) - SumOfType(holder->StoredMissiles, type);
        int32_t stored = std::min(count, room);
        if (stored <= 0) continue;
        AddMissilesToList(holder->StoredMissiles, type, stored);
        count -= stored;
    }
    if (count <= 0) return;
    // What found no room goes to the stockpile if it is in reach, else into the unit's own stores
    // beyond their capacity.
    AddMissilesToList(CanReachWeaponStockpile(*unit) ? stockpile : unit->StoredMissiles, type, count);
}

void TransferMissilesToStorage(MissileList& list, MissileList& request, Unit* unit, MissileList* stockpile, bool exact,
                               int player) {
    for (const MissileLoadEntry& wanted : request) {
        auto found = std::ranges::find_if(list, [&](const MissileLoadEntry& entry) {
            return exact ? EntriesMatch(entry, wanted) : entry.type == wanted.type;
        });
        if (found == list.end()) continue;
        int32_t moved = std::min(wanted.Count, found->Count);
        found->Count -= moved;
        // The erase ends the use of `found`; the lines below rely on `moved` and `wanted` alone.
        if (found->Count <= 0) list.erase(found);
        // Missiles that cost nothing, or that have no stockpile to go to, are just dropped from
        // the list.
        if (moved > 0 && stockpile && IsCostly(*wanted.type, player))
            StoreMissiles(wanted.type, moved, unit, *stockpile);
    }
    request.clear();
}
