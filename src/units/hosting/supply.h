#pragma once

#include "state/missile_list.h"
#include "state/unit_type_list.h"

struct Unit;

// ---- Weapons and fuel ----
bool RefillWeapons(Unit& unit, bool carrierOnly);  // false when something was missing
bool RefillStoredMissiles(Unit& unit, bool carrierOnly);
void ShareHostedMissiles(Unit& carrier);
bool RefillRange(Unit& unit, bool force);
bool IsInFlight(const Unit& unit);  // weapons and fuel wait for it at home
bool CanReachWeaponStockpile(const Unit& unit);
// For requests of other players, who see the world some ticks behind: now or a moment ago, by itself or by its carrier.
bool CouldReachWeaponStockpile(const Unit& unit);
// Another load for itself: ammunition, which isn't built, comes with the supplies alone.
bool CanChooseLoad(const Unit& unit);
bool CouldChooseLoad(const Unit& unit);  // likewise for requests
void RequestResupply(Unit& unit, bool showMessage);
void RestockFromStockpile(Unit& unit, const MissileLoadEntry& fired);
void Repair(Unit& unit, float amount);

// While one lives, the units that this thread equips draw on a copy of the nation's stockpile: for those that serve as
// patterns and never enter a world.
class StockpileCopy {
  public:
    explicit StockpileCopy(int owner);
    ~StockpileCopy();
    StockpileCopy(const StockpileCopy&) = delete;
    StockpileCopy& operator=(const StockpileCopy&) = delete;

  private:
    MissileList m_list;
    MissileList* m_outer;
};

// ---- Guests from the reserve ----
bool MayDrawOnReserve(const Unit& host);
bool DeployReserveInto(Unit& host, UnitTypeCountList& shortfall);
struct HostedFilling {
    bool direct = false;  // out of nothing, for a new game
    bool order = false;   // what the reserve lacks is ordered
    bool ranges = true;   // how guests are made
    bool contacts = true;
    bool armed = true;  // false: the stockpile is left alone
};
void FillHostedUnits(Unit& host, const HostedFilling& filling);
void DismissExcessGuests(Unit& host);  // whom its hangars don't hold
bool FillHostFromReserve(Unit& host);
bool OrderHostedShortfall(Unit& host, const UnitTypeCountList& shortfall);
void OrderMissingMissiles(Unit& unit, bool allWaiting);
// Units that wait for supplies look again.
void RefreshDepotStock(Unit& unit);
void RefreshHostedIfCarrier(Unit& unit);
