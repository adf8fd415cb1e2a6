/*
 * Works out whether a host has room for a guest, how many more of a type it can take, and what it
 * lacks or has too many of. FindSlotFor picks the slot, and from its capacity the guests aboard,
 * the launched ones whose places are kept, and planned or requested ones are taken off.
 * CanHostUnit and FindHostFor call each other, so a guest that doesn't fit the host itself may
 * still fit one of the host's guests, at any depth. CountRoom goes down in the same way for types.
 * The shortfall methods compare the lists of the host's type with what is aboard and launched.
 */
#include <algorithm>
#include <limits>

#include "rules/units/availability.h"
#include "rules/units/hosting.h"
#include "rules/units/states.h"
#include "rules/visit_stamps.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/hosting/hosting.h"
#include "units/hosting/supply.h"
#include "units/movement/reach.h"
#include "units/orders/new_orders.h"
#include "units/unit_queries.h"
#include "units/units_on_map.h"

namespace {

UnitType* BaseOf(const Unit& unit) { return GetBaseStateType(*unit.Type); }
int32_t SpaceOf(const Unit& unit) { return unit.Type->HangarSpaceRequired; }
bool IsVariant(const Unit& unit, const UnitType& type) { return IsStateVariantOf(*unit.Type, type); }

// The first slot that takes the type decides. A hangar is measured in space, an airway in units of a type.
struct Slot {
    int32_t capacity = 0;
    bool hangar = false;
};

// Entries of the same type in one slot add up, so 2 and 3 make 5 places, while a hangar gives its
// whole load at the first match. A slot with no capacity for the type is passed over, and a
// capacity of 0 means that no slot takes it.
Slot FindSlotFor(const UnitType& hostType, const UnitType* base) {
    for (int slot = 0; slot < hostType.HostingSlotCount; slot++) {
        Slot found;
        for (const UnitTypeCountNode& entry : hostType.HostingLists[slot]) {
            if (entry.type != base) continue;
            found.hangar = slot == hostType.CarrySlot;
            found.capacity = found.hangar ? hostType.HangarMaxLoad : found.capacity + entry.count;
            if (found.hangar) break;
        }
        if (found.capacity > 0) return found;
    }
    return {};
}

// The types that share the hangar.
class HangarTypes {
  public:
    // Reads the list of the carry slot, so it may be made only for a host type that has one; the
    // callers check that the slot found is a hangar first. With forms, the whole family of each
    // listed type is marked.
    HangarTypes(const UnitType& hostType, bool withForms) {
        for (const UnitTypeCountNode& entry : hostType.HostingLists[hostType.CarrySlot])
            if (withForms)
                m_marks->MarkUnitTypeFamily(entry.type);
            else
                m_marks->MarkUnitType(entry.type);
    }
    bool Has(const UnitType* type) const { return m_marks->IsUnitTypeMarked(type); }

  private:
    HeldVisitStamps m_marks;
};

template <class Action>
void ForEachLaunched(const Unit& host, const Unit* except, Action action) {
    for (const UnitRefNode& launched : host.LaunchedHosted)
        if (launched.unit && launched.unit != except) action(*launched.unit);
}

// The guest in question is left out, so that the place it holds already counts as free for it;
// null counts everybody. A load of 10 with two guests of 3 aboard and one of 2 launched leaves 2.
// Launched units are looked up by their base type, those aboard by their present one.
int32_t GetSpaceLeft(const Unit& host, const HangarTypes& types, const Unit* guest) {
    int32_t space = host.Type->HangarMaxLoad;
    for (const HostedEntry& hosted : host.Hosted)
        if (hosted.unit != guest && types.Has(hosted.unit->Type)) space -= SpaceOf(*hosted.unit);
    ForEachLaunched(host, guest, [&](const Unit& launched) {
        if (types.Has(BaseOf(launched))) space -= SpaceOf(launched);
    });
    return space;
}

int32_t CountFamily(const HostedList& guests, const UnitType& type) {
    return int32_t(
        std::ranges::count_if(guests, [&](const HostedEntry& guest) { return IsVariant(*guest.unit, type); }));
}

int32_t CountLaunchedFamily(const Unit& host, const UnitType& type) {
    int32_t count = 0;
    ForEachLaunched(host, nullptr, [&](const Unit& launched) { count += IsVariant(launched, type); });
    return count;
}

// Those that take up room get count 0, so that a second look doesn't count them again.
bool HasRoomFor(const Unit& host, const Unit& guest, PlannedBoarders* boarders) {
    const Slot slot = FindSlotFor(*host.Type, BaseOf(guest));
    if (slot.capacity <= 0) return false;
    PlannedBoarders none;
    PlannedBoarders& planned = boarders ? *boarders : none;
    if (slot.hangar) {
        HangarTypes types(*host.Type, true);
        int32_t space = GetSpaceLeft(host, types, &guest);
        for (auto& [unit, count] : planned) {
            // A boarder that is too big for what is left is skipped and keeps its count, so that
            // another host can still account for it. With space 5 and boarders of 3, 4 and 2, the
            // first and last get in and nothing is left.
            if (count <= 0 || !types.Has(BaseOf(*unit)) || SpaceOf(*unit) > space) continue;
            space -= SpaceOf(*unit);
            count = 0;
        }
        return space >= SpaceOf(guest);
    }
    int32_t places = slot.capacity;
    // Guests aboard count if they have exactly this type, launched ones also as variants of it.
    for (const HostedEntry& hosted : host.Hosted) places -= hosted.unit != &guest && hosted.unit->Type == guest.Type;
    ForEachLaunched(host, &guest, [&](const Unit& launched) { places -= IsVariant(launched, *guest.Type); });
    for (auto& [unit, count] : planned) {
        // Once the places are gone, the remaining boarders keep their counts for the next host
        // that is looked at.
        if (places <= 0) break;
        if (count <= 0 || !IsVariant(*unit, *guest.Type)) continue;
        places--;
        count = 0;
    }
    return places > 0;
}

// Measures the batch against the full capacity; guests that are aboard or launched aren't taken
// off.
bool HasRoomBesideBatch(const Unit& host, const Unit& guest, const std::vector<Unit*>& batch) {
    const Slot slot = FindSlotFor(*host.Type, BaseOf(guest));
    int32_t space = slot.capacity;
    if (space <= 0) return false;
    if (slot.hangar) {
        HangarTypes types(*host.Type, true);
        for (const Unit* unit : batch)
            if (types.Has(BaseOf(*unit))) space -= SpaceOf(*unit);
        return space >= SpaceOf(guest);
    }
    for (const Unit* unit : batch)
        if (IsVariant(*unit, *guest.Type)) space -= SpaceOf(*unit);
    return space > 0;
}

bool CanTakeGuests(const Unit& host, bool inactiveHost) {
    // An inactive host has to be asked for explicitly, and even then it must be alive and of a
    // type its owner can have.
    return IsOperational(host) || (inactiveHost && IsAlive(host) && IsAvailableToPlayer(*host.Type, host.Owner));
}

// The marked ones first.
template <class Test>
Unit* FindGuest(const Unit& host, Test test) {
    for (bool marked : {true, false})
        for (const HostedEntry& hosted : host.Hosted)
            if (bool(hosted.priority) == marked && test(*hosted.unit)) return hosted.unit;
    return nullptr;
}

int32_t CountRoomInSlots(const Unit& host, UnitType& base) {
    const Slot slot = FindSlotFor(*host.Type, &base);
    if (slot.capacity <= 0) return 0;
    if (slot.hangar) {
        const HangarTypes types(*host.Type, false);
        int32_t space = GetSpaceLeft(host, types, nullptr);
        for (const UnitTypeCountNode& pending : host.PendingHostedRequests)
            if (types.Has(pending.type)) space -= pending.count * pending.type->HangarSpaceRequired;
        // Space 7 for a type that needs 3 gives 2. The inner minimum of 1 avoids a division by
        // zero for types that need no space, and the outer one still grants them a place when the
        // space is 0.
        return space < base.HangarSpaceRequired ? 0 : std::max(space / std::max(base.HangarSpaceRequired, 1), 1);
    }
    // A capacity of 4 with one launched, one aboard and one requested leaves 1. More guests than
    // places give 0, not a negative count.
    int32_t places = slot.capacity - CountLaunchedFamily(host, base);
    for (const HostedEntry& hosted : host.Hosted) places -= hosted.unit->Type == &base;
    for (const UnitTypeCountNode& pending : host.PendingHostedRequests)
        if (pending.type == &base) places -= pending.count;
    return std::max(places, 0);
}

// For so many more of the type, with the places on its own guests.
int32_t CountRoom(const Unit& host, UnitType& base, bool inactiveHost, bool ignoreZones) {
    if (!CanTakeGuests(host, inactiveHost)) return 0;
    // Room in the host's own slots settles the matter, even if the result is 0 because it may not
    // draw on the reserve. The guests are asked only if there is no such room and the type doesn't
    // belong in the hangar, so a full hangar isn't made up for by them. They are asked as inactive
    // hosts and without regard to zones.
    if (const int32_t room = CountRoomInSlots(host, base)) return ignoreZones || MayDrawOnReserve(host) ? room : 0;
    int32_t room = 0;
    if (!FindSlotFor(*host.Type, &base).hangar)
        for (const HostedEntry& hosted : host.Hosted) room += CountRoom(*hosted.unit, base, true, true);
    return room;
}

}  // namespace

// Tries the host's own slots before its guests. Boarders that find a place get count 0 in the
// caller's list, also when the answer is no, so a list should serve one question. A host without
// slots is still asked as long as it has guests aboard.
bool CanHostUnit(const Unit& host, const Unit& guest, bool inactiveHost, PlannedBoarders* boarders) {
    if (host.Type->HostingSlotCount == 0 && host.Hosted.empty()) return false;  // most guests
    if (!CanTakeGuests(host, inactiveHost) || host.Owner != guest.Owner) return false;
    return HasRoomFor(host, guest, boarders) || FindHostFor(host, guest, boarders);
}

Unit* FindLandingPlace(const Unit& aircraft) {
    // The own host may be inactive here, while the others have to be operational. If it can't be
    // reached it stays the fallback, and another one must be strictly nearer to replace it. The
    // result is null if nobody has room.
    Unit* nearest = aircraft.Host && CanHostUnit(*aircraft.Host, aircraft, true) ? aircraft.Host : nullptr;
    if (nearest && CanReachHost(aircraft)) return nearest;
    float best = nearest ? DistanceKmToUnit(aircraft, nearest) : std::numeric_limits<float>::max();
    for (Unit* host : ListHostsOnMap()) {
        if (host == &aircraft || host->Owner != aircraft.Owner) continue;
        const float distance = DistanceKmToUnit(aircraft, host);
        // The distance is compared first, so that the search through a host's guests is made only
        // for one that would win.
        if (distance >= best || !CanHostUnit(*host, aircraft)) continue;
        nearest = host;
        best = distance;
    }
    return nearest;
}

bool HasRoomLeft(const Unit& host, const Unit& aircraft) {
    if (!CanHostUnit(host, aircraft)) return false;
    if (aircraft.Host == &host) return true;  // its place is kept
    PlannedBoarders coming;
    for (const UnitNode& node : GetCurrentWorld()->units) {
        Unit& other = *node.unit;
        if (other.Owner != host.Owner) continue;
        const OrderList& orders = GetLatestOrders(other);
        // Units that have this host already are left out, as their places are taken off through
        // its lists of guests. The aircraft itself is left out too, or it would compete with
        // itself.
        if (&other != &aircraft && other.Host != &host && HasOrderOfKind(orders, otGoto, &host))
            coming.emplace_back(&other, 1);
        for (const UnitOrder& order : orders)
            if (order.kind == otLaunchAircraft && order.target == &host && order.subject && order.subject != &aircraft)
                coming.emplace_back(order.subject, 1);
    }
    return CanHostUnit(host, aircraft, false, &coming);
}

bool CouldHost(const Unit& host, const Unit& guest) {
    // Goes by owner and types alone; neither the state of the host nor the room left matters.
    return host.Owner == guest.Owner && CanHostThroughChain(*host.Type, guest.Type, host.Owner, 0);
}

Unit* FindHostFor(const Unit& unit, const Unit& guest, PlannedBoarders* boarders) {
    // The guest may be aboard this very unit and must not be offered itself as host. The others
    // are asked as inactive hosts, since they are aboard.
    return FindGuest(unit,
                     [&](const Unit& host) { return &host != &guest && CanHostUnit(host, guest, true, boarders); });
}

bool CanHostUnitInBatch(const Unit& host, const Unit& guest, bool inactiveHost, const std::vector<Unit*>& batch) {
    if (!CanTakeGuests(host, inactiveHost) || host.Owner != guest.Owner) return false;
    return HasRoomBesideBatch(host, guest, batch) ||
           FindGuest(host, [&](const Unit& inner) { return CanHostUnitInBatch(inner, guest, true, batch); });
}

bool CanHostUnitType(const Unit& host, const UnitType& type, bool inactiveHost, bool ignoreZones) {
    // Room is counted for the base type, whichever state of it was asked for.
    return CountRoom(host, *GetBaseStateType(const_cast<UnitType&>(type)), inactiveHost, ignoreZones) > 0;
}

Unit* FindLocalHostForType(const UnitType& type, bool ignoreZones) {
    for (const UnitNode& node : GetCurrentWorld()->units)
        if (node.unit->Owner == LocalPlayer && CanHostUnitType(*node.unit, type, false, ignoreZones)) return node.unit;
    return nullptr;
}

int CountLocalRoomForType(const UnitType& type, bool ignoreZones) {
    UnitType& base = *GetBaseStateType(const_cast<UnitType&>(type));
    int room = 0;
    for (const UnitNode& node : GetCurrentWorld()->units)
        if (node.unit->Owner == LocalPlayer) room += CountRoom(*node.unit, base, false, ignoreZones);
    return room;
}

void ComputeHostedShortfall(const Unit& host, UnitTypeCountList& missing, std::vector<Unit*>& excess,
                            bool includeHangar) {
    const UnitType& type = *host.Type;
    for (int slot = 0; slot < type.HostingSlotCount; slot++) {
        if (slot == type.CarrySlot && !includeHangar) continue;
        for (const UnitTypeCountNode& entry : type.HostingLists[slot]) {
            // Launched guests still fill their places: 4 listed, 2 aboard and 1 launched make 1
            // lacking.
            int32_t lacking =
                entry.count - CountFamily(host.Hosted, *entry.type) - CountLaunchedFamily(host, *entry.type);
            if (lacking > 0) missing.push_back(MakeUnitTypeCount(entry.type, lacking));
        }
    }
    for (auto guest = host.Hosted.begin(); guest != host.Hosted.end(); ++guest) {
        const UnitType& family = *guest->unit->Type;
        // Each family is dealt with once, at its first member in the list; later members are
        // skipped here.
        if (std::any_of(host.Hosted.begin(), guest,
                        [&](const HostedEntry& earlier) { return IsVariant(*earlier.unit, family); }))
            continue;
        // Only guests aboard can be too many. With 5 of a family aboard and 3 listed, the first 2
        // in the list become excess. A family that none of the slots looked at lists is excess as
        // a whole.
        int32_t tooMany = CountFamily(host.Hosted, family);
        for (int slot = 0; slot < type.HostingSlotCount; slot++) {
            if (slot == type.CarrySlot) continue;
            auto entry = std::ranges::find_if(type.HostingLists[slot], [&](const UnitTypeCountNode& listed) {
                return IsStateVariantOf(family, *listed.type);
            });
            if (entry != type.HostingLists[slot].end()) tooMany -= entry->count;
        }
        for (auto other = guest; other != host.Hosted.end() && tooMany > 0; ++other)
            if (IsVariant(*other->unit, family)) {
                excess.push_back(other->unit);
                tooMany--;
            }
    }
}

// Adds to the lists and to worstRatio rather than starting them afresh, as it calls itself for the
// guests with the same ones; the first caller has to set them up. The result is the number of
// guests that the lists call for, over the whole tree.
int CollectMissingHostedTypes(const Unit& host, std::vector<int32_t>& allLacking, std::vector<int32_t>& mostLacking,
                              std::vector<int32_t>& someLacking, float& worstRatio) {
    constexpr float Most = 0.65f;
    int sum = 0;
    for (int slot = 0; slot < host.Type->HostingSlotCount; slot++) {
        if (slot == host.Type->CarrySlot) continue;
        for (const UnitTypeCountNode& entry : host.Type->HostingLists[slot]) {
            // Also keeps the ratio below from dividing by zero.
            if (entry.count <= 0) continue;
            sum += entry.count;
            int32_t lacking =
                entry.count - CountFamily(host.Hosted, *entry.type) - CountLaunchedFamily(host, *entry.type);
            float ratio = float(lacking) / float(entry.count);
            worstRatio = std::max(worstRatio, ratio);
            // Of 4 listed, 4 lacking go to allLacking, 3 (0.75) to mostLacking and 2 (0.5) to
            // someLacking. The id is entered once for each one that lacks. With more than listed
            // the ratio is negative and nothing is entered.
            std::vector<int32_t>& list = ratio >= 1 ? allLacking : ratio > Most ? mostLacking : someLacking;
            if (lacking > 0) list.insert(list.end(), lacking, entry.type->Id);
        }
    }
    auto addFrom = [&](const Unit& unit) {
        sum += CollectMissingHostedTypes(unit, allLacking, mostLacking, someLacking, worstRatio);
    };
    for (const HostedEntry& hosted : host.Hosted) addFrom(*hosted.unit);
    // Launched guests are looked into as well, since what they lack themselves counts though they
    // are away.
    ForEachLaunched(host, nullptr, addFrom);
    return sum;
}

bool HostedTreesMatch(const HostedList& a, const HostedList& b) {
    // The order counts: A, B doesn't match B, A, and neither do lists of different length. The
    // descent ends at guests that have none aboard, as two empty lists match.
    return std::ranges::equal(a, b, [](const HostedEntry& one, const HostedEntry& other) {
        return one.unit->Type == other.unit->Type && HostedTreesMatch(one.unit->Hosted, other.unit->Hosted);
    });
}
