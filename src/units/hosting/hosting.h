#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "state/missile_list.h"
#include "state/unit_type_list.h"
#include "state/units/hosted_list.h"
#include "state/units/order.h"
#include "state/units/unit_visibility.h"

struct PlayerZoneList;
struct LandingPair;
struct Unit;
struct UnitType;
struct WeaponConfig;

// ---- Room ----
// Units that will board together with a guest; those that the check finds taking up room get count 0.
using PlannedBoarders = std::vector<std::pair<Unit*, int32_t>>;
bool CouldHost(const Unit& host, const Unit& guest);  // with room aboard
bool CanHostUnit(const Unit& host, const Unit& guest, bool inactiveHost = false, PlannedBoarders* boarders = nullptr);
bool HasRoomLeft(const Unit& host, const Unit& aircraft);  // when all who were sent there before have landed
// Its host, or the nearest with room where that has none or is beyond its fuel.
Unit* FindLandingPlace(const Unit& aircraft);
bool CanHostUnitInBatch(const Unit& host, const Unit& guest, bool inactiveHost, const std::vector<Unit*>& batch);
bool CanHostUnitType(const Unit& host, const UnitType& type, bool inactiveHost, bool ignoreZones);
// Among the local player's units, with `ignoreZones` also far from supplies, where nobody can come aboard from a
// reserve.
Unit* FindLocalHostForType(const UnitType& type, bool ignoreZones = false);
int CountLocalRoomForType(const UnitType& type, bool ignoreZones = false);
Unit* FindHostFor(const Unit& unit, const Unit& guest, PlannedBoarders* boarders);  // among its own guests
// What the slots lack, and who is too many.
void ComputeHostedShortfall(const Unit& host, UnitTypeCountList& missing, std::vector<Unit*>& excess,
                            bool includeHangar);
// Type ids, each as often as it is missing, by how much of a type is missing: all, most, or less. Gives the number of
// places, with those aboard guests.
int CollectMissingHostedTypes(const Unit& host, std::vector<int32_t>& allLacking, std::vector<int32_t>& mostLacking,
                              std::vector<int32_t>& someLacking, float& worstRatio);
bool HostedTreesMatch(const HostedList& a, const HostedList& b);
bool Contains(PlayerZoneList& zones, const GlobePoint& point);

// ---- Going aboard ----
// The unit's carrier from now on, or its base while it is away. None in place of one that is itself carried by the
// unit.
void SetHost(Unit& unit, Unit* host);
bool IsCarriedBy(const Unit& unit, const Unit& carrier);  // at any remove; also by itself
bool EnterHost(Unit& host, Unit& guest, bool notify, int reason);
void AddLaunchedHosted(Unit& host, Unit& guest);
bool RemoveLaunchedHosted(Unit& host, Unit& guest);
bool RemoveHosted(Unit& host, Unit& guest);
void RecallLaunchedHosted(Unit& host);
// Brings the two together: ships at the port, without which it may fail. Unless `giveNow`, at the end of the tick.
bool IssueBoardOrders(Unit& unit, Unit& carrier, bool bySea, const LandingPair* port, bool giveNow);
void HandOverGroupBoarding(Unit& leader, Unit& host);  // the members follow their leader aboard
void ApplyDefaultMissileSwitches(int player, const UnitType& type, MissileList& weapons);

// ---- Going out ----
struct Release {
    float waitTime = 0;
    WeaponConfig* weaponConfig = nullptr;
    const GlobePoint* point = nullptr;  // the destination
    Unit* target = nullptr;
    bool autoOrders = false;
    bool attackFirst = false;
    const OrderList* orders = nullptr;  // after the first move
    bool rebuildsMissile = false;
    bool deployAtPoint = false;
    bool rendezvous = false;
};
// False, and the guest untouched, when it isn't aboard or can't get there.
bool ReleaseHosted(Unit& host, Unit& guest, const Release& release);
void ReplaceMoveOrders(Unit& unit, const GlobePoint* destination);

// ---- Lists of references to units ----
bool PrependUnitRefUnique(UnitRefList& list, Unit& unit, int64_t value = 0);
bool RemoveUnitFromList(UnitRefList& list, const Unit& unit);
