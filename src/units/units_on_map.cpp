#include "units/units_on_map.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <limits>
#include <mutex>
#include <optional>
#include <utility>

#include "core/geometry/near_places.h"
#include "rules/units/values.h"
#include "state/relations.h"
#include "state/units/questions.h"
#include "state/units/unit_fetch.h"
#include "state/world_state.h"
#include "units/contacts/schedule.h"
#include "units/hosting/hosting.h"
#include "units/tick/outlook.h"
#include "units/unit_place.h"

namespace {

WorldState& ThisWorld() { return *GetCurrentWorld(); }

// A world's units by their owners. It is made when somebody asks, and follows who comes and goes.
struct OwnedUnits {
    const WorldState* world = nullptr;
    size_t count = 0;
    ByPlayer<std::vector<const Unit*>> lists;

    // Those that may come so near a point in a tick. While others take their turns, the same is asked again and again.
    struct Neighbours {
        int player = -1;
        Vec3 point;
        float km = 0;
        std::vector<const Unit*> units;
    };
    std::vector<Neighbours> neighbours;
    int64_t neighboursTick = -1;

    bool IsOf(const WorldState& other) const { return world == &other && count == other.units.size(); }
    void Add(const Unit& unit) {
        count++;
        neighbours.clear();
        if (unit.Owner >= 0) lists[unit.Owner].push_back(&unit);
    }
    void Remove(const Unit& unit) {
        count--;
        neighbours.clear();
        if (unit.Owner >= 0) std::erase(lists[unit.Owner], &unit);
    }

    const std::vector<const Unit*>& FindNeighbours(int player, const Vec3& point, float km) {
        if (std::exchange(neighboursTick, ThisWorld().tick) != ThisWorld().tick) neighbours.clear();
        for (const Neighbours& known : neighbours)
            if (known.player == player && known.point == point && known.km == km) return known.units;
        constexpr float farthestMoveKm = 100;  // satellites are the fastest
        std::vector<const Unit*> found;
        for (size_t i = 0; i < lists[player].size(); i++) {
            constexpr size_t lead = 8;
            if (i + lead < lists[player].size()) Fetch(lists[player][i + lead]);
            const Unit* unit = lists[player][i];
            if (MayBeWithinKm(GetTopCarrier(*unit).Position.vector, point, km + farthestMoveKm)) found.push_back(unit);
        }
        return neighbours.emplace_back(player, point, km, std::move(found)).units;
    }
};
ByWorld<OwnedUnits> ownedUnits;

// The same units in the order of the list, likewise.
struct OrderedUnits {
    const WorldState* world = nullptr;
    std::vector<Unit*> units;
    // For drawing: no unit up to there ever has a lower one with its type.
    std::vector<int32_t> lowestKeys;
    // Those whose type can have guests, and those whose type may serve others; nothing until somebody asks.
    std::optional<std::vector<Unit*>> hosts, servers;
    bool isWithoutDoubles = false;
    // By unit, of the head world: only friends stand around it, as the alliances were then. Others come near it only in
    // the contacts, which tell so anew in each tick; whoever joins the list, or is in a new one, hasn't been asked.
    std::vector<char> areAmongFriends;
    ByPlayer<PlayerSet> alliesThen{};

    static bool MayHost(const Unit& unit) { return unit.Type->HostingSlotCount > 0; }
    static bool MayServe(const Unit& unit) { return MayServeOthers(*unit.Type); }
    bool IsOf(const WorldState& other) const { return world == &other && units.size() == other.units.size(); }
    void Add(Unit& unit, size_t place) {
        const int32_t key = GetLowestDrawSortKey(*unit.Type);
        units.insert(units.begin() + ptrdiff_t(place), &unit);
        areAmongFriends.insert(areAmongFriends.begin() + ptrdiff_t(place), false);
        lowestKeys.insert(lowestKeys.begin() + ptrdiff_t(place), place ? lowestKeys[place - 1] : key);
        for (size_t i = place; i < lowestKeys.size() && lowestKeys[i] > key; i++) lowestKeys[i] = key;
        if (MayHost(unit)) hosts.reset();
        if (MayServe(unit)) servers.reset();
    }
    void Remove(size_t place) {
        if (hosts && MayHost(*units[place])) std::erase(*hosts, units[place]);
        if (servers && MayServe(*units[place])) std::erase(*servers, units[place]);
        units.erase(units.begin() + ptrdiff_t(place));
        areAmongFriends.erase(areAmongFriends.begin() + ptrdiff_t(place));
        lowestKeys.erase(lowestKeys.begin() + ptrdiff_t(place));
    }
};
ByWorld<OrderedUnits> orderedUnits;
std::mutex ownedUnitsLock;

// The lock must be held.
OrderedUnits& GetOrderedUnits() {
    OrderedUnits& ordered = orderedUnits[CurrentWorldHalf()];
    if (ordered.IsOf(ThisWorld())) return ordered;
    OrderedUnits old = std::exchange(ordered, {});
    ordered.world = &ThisWorld();
    ordered.units = ListUnits(ThisWorld().units);
    ordered.isWithoutDoubles = old.isWithoutDoubles && !old.units.empty() && old.units == ordered.units;
    ordered.areAmongFriends.resize(ordered.units.size());
    ordered.lowestKeys.reserve(ordered.units.size());
    const UnitType* type = nullptr;
    int32_t lowest = std::numeric_limits<int32_t>::max();
    for (const Unit* unit : ordered.units) {
        if (unit->Type != type) lowest = std::min(lowest, GetLowestDrawSortKey(*unit->Type));
        type = unit->Type;
        ordered.lowestKeys.push_back(lowest);
    }
    return ordered;
}

}  // namespace

// ---- Coming and going ----

static void AddToHash(Unit& unit) {
    UnitHash& hash = ThisWorld().unitHash;
    if (!hash.Holds(unit)) hash.BucketOf(unit).push_back({unit.UID, &unit});
}

void AddUnitToWorldList(Unit& unit) {
    if (unit.City) return;                          // it lives with the map
    if (unit.Host) RemoveHosted(*unit.Host, unit);  // nobody is on the map and aboard
    NoteNewcomer(unit);
    AddToHash(unit);
    for (const HostedEntry& guest : unit.Hosted)
        if (guest.unit) HashUnit(ThisWorld(), guest.unit);

    const int32_t key = GetDrawSortKey(unit);
    std::lock_guard hold(ownedUnitsLock);
    OrderedUnits& ordered = GetOrderedUnits();
    const std::vector<Unit*>& units = ordered.units;
    const std::vector<int32_t>& lowest = ordered.lowestKeys;
    if (std::ranges::find(units, &unit) != units.end()) return;
    // In front of the first that has a lower key now. Few that stand before it must be asked for theirs.
    size_t place = size_t(std::ranges::lower_bound(lowest, key, std::greater()) - lowest.begin());
    while (place < units.size() && (lowest[place] >= key || GetDrawSortKey(*units[place]) >= key)) place++;

    UnitList& list = ThisWorld().units;
    const auto fromEnd = ptrdiff_t(units.size() - place);
    auto next = fromEnd < ptrdiff_t(place) ? std::prev(list.end(), fromEnd) : std::next(list.begin(), ptrdiff_t(place));
    OwnedUnits& owned = ownedUnits[CurrentWorldHalf()];
    if (owned.IsOf(ThisWorld())) owned.Add(unit);
    ordered.Add(unit, place);
    list.insert(next, {&unit, 0});
}

UnitList::iterator TakeUnitFromWorldList(UnitList::iterator node, size_t place) {
    std::lock_guard hold(ownedUnitsLock);
    OwnedUnits& owned = ownedUnits[CurrentWorldHalf()];
    if (owned.IsOf(ThisWorld())) owned.Remove(*node->unit);
    OrderedUnits& ordered = orderedUnits[CurrentWorldHalf()];
    if (ordered.IsOf(ThisWorld())) ordered.Remove(place);
    return ThisWorld().units.erase(node);
}

// ---- Who is there ----

const std::vector<Unit*>& ListUnitsOnMap() {
    std::lock_guard hold(ownedUnitsLock);
    return GetOrderedUnits().units;
}

template <class IsOne>
static const std::vector<Unit*>& ListSome(std::optional<std::vector<Unit*>> OrderedUnits::*some, const IsOne& isOne) {
    std::lock_guard hold(ownedUnitsLock);
    OrderedUnits& ordered = GetOrderedUnits();
    std::optional<std::vector<Unit*>>& known = ordered.*some;
    if (!known) {
        known.emplace();
        std::ranges::copy_if(ordered.units, std::back_inserter(*known), [&](const Unit* unit) { return isOne(*unit); });
    }
    return *known;
}
const std::vector<Unit*>& ListHostsOnMap() { return ListSome(&OrderedUnits::hosts, OrderedUnits::MayHost); }
const std::vector<Unit*>& ListServersOnMap() { return ListSome(&OrderedUnits::servers, OrderedUnits::MayServe); }

static ByPlayer<PlayerSet> ListAllies() {
    ByPlayer<PlayerSet> allies;
    for (int player = 0; player < MaxPlayers; player++) allies[player] = GetAllyMask(player);
    return allies;
}

void NoteWhoIsAmongFriends(const std::vector<StepOutlook>& outlooks) {
    std::lock_guard hold(ownedUnitsLock);
    OrderedUnits& ordered = GetOrderedUnits();
    if (outlooks.size() != ordered.units.size()) return ordered.areAmongFriends.assign(ordered.units.size(), false);
    std::ranges::transform(outlooks, ordered.areAmongFriends.begin(), &StepOutlook::isAmongFriends);
    ordered.alliesThen = ListAllies();
}

std::vector<Unit*> ListUnitsNearStrangers() {
    std::lock_guard hold(ownedUnitsLock);
    const OrderedUnits& ordered = GetOrderedUnits();
    if (ordered.alliesThen != ListAllies()) return ordered.units;
    std::vector<Unit*> found;
    for (size_t i = 0; i < ordered.units.size(); i++)
        if (!ordered.areAmongFriends[i]) found.push_back(ordered.units[i]);
    return found;
}

bool MayHoldDoubles() {
    std::lock_guard hold(ownedUnitsLock);
    return !GetOrderedUnits().isWithoutDoubles;
}
void NoteWithoutDoubles() {
    std::lock_guard hold(ownedUnitsLock);
    GetOrderedUnits().isWithoutDoubles = true;
}

bool HasManyUnits() { return ThisWorld().units.size() >= ManyUnits; }

bool HasUnitsNear(int player, const GlobePoint& point, float km) {
    std::lock_guard hold(ownedUnitsLock);
    OwnedUnits& owned = ownedUnits[CurrentWorldHalf()];
    if (!owned.IsOf(ThisWorld())) {
        owned = {};
        owned.world = &ThisWorld();
        for (const Unit& unit : FetchFronts(ThisWorld().units)) owned.Add(unit);
    }
    return std::ranges::any_of(owned.FindNeighbours(player, point.vector, km), [&](const Unit* unit) {
        return MayBeWithinKm(GetTopCarrier(*unit).Position.vector, point.vector, km) &&
               DistanceKmToLocation(*unit, point) <= km;
    });
}

void ForgetNeighbours() {
    std::lock_guard hold(ownedUnitsLock);
    ownedUnits[CurrentWorldHalf()].neighbours.clear();
}

void ForgetOwnedUnits() {
    std::lock_guard hold(ownedUnitsLock);
    for (OwnedUnits& owned : ownedUnits) owned.world = nullptr;
    for (OrderedUnits& ordered : orderedUnits) ordered.world = nullptr;
}
