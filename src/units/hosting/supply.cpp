/*
 * Equips units: it compares what a unit has with what its config or type wants, puts the surplus
 * away and fetches what is missing. The sources are the stores of the carriers and a stockpile
 * list, which a small helper chooses for the length of one exchange. A thread may redirect that
 * helper to a copy of the nation's stockpile, so that nothing is taken from the world. Surplus
 * goes out before missing missiles are fetched, and guests are refilled after their host.
 */
#include "units/hosting/supply.h"

#include <algorithm>

#include "core/threads/world_slot.h"
#include "rules/missiles/missile_list.h"
#include "rules/missiles/values.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "rules/weapons/weapon_config.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/contacts/schedule.h"
#include "units/hosting/hosting.h"
#include "units/hosting/stores.h"
#include "units/unit_queries.h"

namespace {

// Set by the outermost StockpileCopy on this thread; while it is null, the world's own list is
// used.
thread_local MissileList* CopiedStockpile = nullptr;

// Where missiles come from and go to beside the stores of the carriers: the nation's stockpile, or nothing.
class Stockpile {
  public:
    Stockpile(Unit& unit, bool carrierOnly) : m_unit(unit) {
        // Otherwise the list stays the empty `m_none`. It isn't null, so missiles that cost
        // something are still limited to what the carriers hold.
        if (!carrierOnly && unit.Owner >= 0 && GetCurrentWorld())
            m_list = CopiedStockpile ? CopiedStockpile : &GetCurrentWorld()->players[unit.Owner].AvailableMissiles;
    }
    // Leftovers that were put into `m_none` end up in the unit's own stores, so the unit must
    // outlive this object.
    ~Stockpile() { AddMissileListCounts(m_unit.StoredMissiles, m_none); }
    Stockpile(const Stockpile&) = delete;
    Stockpile& operator=(const Stockpile&) = delete;

    MissileList* List() { return m_list; }

  private:
    Unit& m_unit;
    MissileList m_none;  // what nobody had room for
    MissileList* m_list = &m_none;
};

const MissileList& GetWantedWeapons(Unit& unit) {
    static const MissileList none;
    // The choice is kept in the unit, so asking for the wanted weapons can change it.
    if (!unit.ConfigUsed) unit.ConfigUsed = GetPreferredWeaponConfig(*unit.Type, unit.Owner, nullptr);
    return unit.ConfigUsed ? GetMissilesForUnit(*unit.ConfigUsed, unit) : none;
}

void ReturnSurplusStores(Unit& unit) {
    MissileList missing, surplus;
    DiffMissileLists(CopyTypeCountListToMissileList(unit.Type->CanStoreMissiles),
                     CopyTypeCountListToMissileList(unit.StoredMissiles), missing, surplus);
    if (surplus.empty()) return;
    Stockpile stockpile(unit, false);
    // Without a carrier the surplus goes straight to the stockpile.
    TransferMissilesToStorage(unit.StoredMissiles, surplus, GetCarrier(unit), stockpile.List(), false, unit.Owner);
}

}  // namespace

// Guests share the copy of their host.
StockpileCopy::StockpileCopy(int owner) : m_outer(CopiedStockpile) {
    if (m_outer) return;
    if (owner >= 0 && GetCurrentWorld()) m_list = GetCurrentWorld()->players[owner].AvailableMissiles;
    CopiedStockpile = &m_list;
}

// An inner copy puts back the pointer it found; the outermost one puts back null.
StockpileCopy::~StockpileCopy() { CopiedStockpile = m_outer; }

bool RefillWeapons(Unit& unit, bool carrierOnly) {
    const MissileList before = unit.Missiles;
    Unit& source = GetCarrier(unit) ? *GetCarrier(unit) : unit;
    MissileList missing, surplus;
    DiffMissileLists(GetWantedWeapons(unit), unit.Missiles, missing, surplus);
    ApplyDefaultMissileSwitches(unit.Owner, *unit.Type, missing);
    bool complete;
    {
        // The inner scope ends the exchange here, so that leftovers have reached the source's
        // stores before surplus stores are returned below.
        Stockpile stockpile(source, carrierOnly);
        // Surplus is matched exactly, not just by type, and goes first, so that it can serve the
        // request that follows.
        TransferMissilesToStorage(unit.Missiles, surplus, &source, stockpile.List(), true, unit.Owner);
        complete = ConsumeMissilesFromHosts(unit.Missiles, missing, &source, stockpile.List(), unit.Owner);
    }
    if (CanReachWeaponStockpile(unit)) ReturnSurplusStores(unit);
    if (!unit.Hosted.empty()) {
        ShareHostedMissiles(unit);
        for (const HostedEntry& hosted : unit.Hosted) RefillWeapons(*hosted.unit, false);
    }
    if (unit.ContactSchedule && !MissileListsEqual(before, unit.Missiles)) ResetProximity(*unit.ContactSchedule);
    // Tells about the unit's own load; what its guests lack isn't reported.
    return complete;
}

// Out of reach of the stockpile a ship still has its hold.
void RestockFromStockpile(Unit& unit, const MissileLoadEntry& fired) {
    MissileList wanted{fired};
    wanted.front().Count = 1;
    Unit& source = GetCarrier(unit) ? *GetCarrier(unit) : unit;
    // The temporary lives until the call has ended, which keeps its list valid and returns any
    // leftovers afterwards.
    ConsumeMissilesFromHosts(unit.Missiles, wanted, &source, Stockpile(source, !CanReachWeaponStockpile(unit)).List(),
                             unit.Owner);
}

void ShareHostedMissiles(Unit& carrier) {
    MissileList pool;
    for (const HostedEntry& hosted : carrier.Hosted)
        std::erase_if(hosted.unit->Missiles, [&](const MissileLoadEntry& entry) {
            // Missiles that cost nothing stay with their guest; the rest goes into the pool.
            if (GetProjectedValue(*entry.type, ProductionCostProperty, carrier.Owner) <= 0) return false;
            AddMissilesToList(pool, entry.type, entry.Count);
            return true;
        });
    for (const HostedEntry& hosted : carrier.Hosted) {
        if (pool.empty()) return;
        MissileList missing, surplus;
        DiffMissileLists(GetWantedWeapons(*hosted.unit), hosted.unit->Missiles, missing, surplus);
        // The pool stands in for the stockpile and there is no host to search. Guests are served
        // in the order of the list, so the last ones bear a shortage.
        ConsumeMissilesFromHosts(hosted.unit->Missiles, missing, nullptr, &pool, carrier.Owner);
    }
}

bool RefillStoredMissiles(Unit& unit, bool carrierOnly) {
    MissileList missing, surplus;
    const MissileList& wanted = unit.Type->CanStoreMissiles;
    DiffMissileLists(CopyTypeCountListToMissileList(wanted), CopyTypeCountListToMissileList(unit.StoredMissiles),
                     missing, surplus);
    // From the carrier alone, types marked as off by default aren't fetched.
    if (carrierOnly)
        std::erase_if(missing, [&](const MissileLoadEntry& entry) {
            return std::ranges::any_of(
                wanted, [&](const MissileLoadEntry& other) { return other.type == entry.type && other.DefaultOff; });
        });
    Stockpile stockpile(unit, carrierOnly);
    TransferMissilesToStorage(unit.StoredMissiles, surplus, GetCarrier(unit), stockpile.List(), false, unit.Owner);
    ConsumeMissilesFromHosts(unit.StoredMissiles, missing, GetCarrier(unit), stockpile.List(), unit.Owner);
    return true;
}

bool IsInFlight(const Unit& unit) { return unit.OnMap && IsFlyingClass(unit.Type->UnitClass); }

bool RefillRange(Unit& unit, bool force) {
    // A unit in flight keeps the range it has left unless the refill is forced.
    if (force || !IsInFlight(unit)) unit.RangeLeft = GetRangeForUnit(*unit.Type, unit);
    return true;
}
