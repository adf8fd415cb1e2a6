/*
 * Works out which units and missiles could matter to one another before either is looked at again,
 * so that callers need to examine only those pairs. BeginTick must come first in a tick: it takes
 * in the newcomers and, when the stored places are too old, lays out all the others by band and
 * sector. During the tick, BeginSearch marks what a unit's queues already know, and the Find
 * methods then collect the rest through one shared routine. That routine first gathers candidates
 * with the widest bounds of a group, then tests each body with its own reach. Distances are
 * deliberately generous, because stored places may be out of date and both sides may move until
 * the next search.
 */
#include "units/contacts/field.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <utility>

#include "core/geometry/near_places.h"
#include "rules/missiles/missile_type.h"
#include "rules/modifiers/values.h"
#include "rules/radars/radar_type.h"
#include "rules/units/reach.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "state/units/unit.h"
#include "state/units/unit_bits.h"
#include "state/units/unit_fetch.h"
#include "state/world_state.h"
#include "units/contacts/pass.h"
#include "units/contacts/schedule.h"
#include "units/unit_queries.h"

namespace {

// This is also added to the search period in every approach estimate, since a stored place may
// already be this old when a search reads it.
constexpr int64_t PlacesAge = 16;                              // ticks for which the places are good enough
constexpr float WideKm = 1000, WideBlockKm = 100, FastKm = 1;  // beyond these a body stands apart

// After so many ticks an object searches again.
constexpr int64_t LongestPeriod = 256;
// Estimates of approach use this period, so a search must not come later than it promises, or
// something could arrive unnoticed.
int64_t GetSearchPeriod(const Unit& unit) { return unit.MissileType ? 64 : LongestPeriod; }

float GetKmPerTick(const Unit& unit) { return GetSpeed(unit) * TickTime; }

// What two objects that move so fast may come nearer until the next search.
float GetApproach(const Unit& unit, float speeds) { return speeds * float(GetSearchPeriod(unit) + PlacesAge); }
// Who is out of fuel comes no nearer.
float GetApproach(const Unit& unit, float speed, const ContactBody& other) {
    // A unit at 0.25 km a tick and a missile at 2 km a tick with 30 ticks left give 2.25 * 30 =
    // 67.5 km. Over the full 272 ticks it would be 612 km.
    return (speed + other.speed) * std::min(float(GetSearchPeriod(unit) + PlacesAge), other.ticksLeft);
}
float GetWay(const ContactBody& body) {
    // Uses the longest period whoever searches, so the result holds as an upper bound for
    // searching missiles and units alike.
    return body.speed * std::min(float(LongestPeriod + PlacesAge), body.ticksLeft);
}

// A body can count as another class while it attacks, so the better of the two reaches applies.
// The result stays negative only if neither class can be reached.
float GetOfClasses(const ReachByClass& reach, const ContactBody& body) {
    return std::max(reach[size_t(body.unitClass)], reach[size_t(body.otherClass)]);
}

void Raise(float& most, float value) { most = std::max(most, value); }

void AddWeapon(ReachByClass& reach, const MissileType& weapon, float way) {
    // `way` is what the carrier can travel before it fires; callers that want the bare weapon pass
    // 0.
    const float range = weapon.FarthestRange + way;
    uint32_t classes = weapon.CanBeUsedAgainst;
    // A weapon for positions is taken to reach ground and naval units as well, which keeps the
    // result an upper bound.
    if (classes & ClassBit(AbstractPositionClass)) classes |= ClassBit(GroundClass) | ClassBit(NavalClass);
    for (const UnitTypeCountNode& target : weapon.SpecificTargets) classes |= ClassBit(target.type->UnitClass);
    for (int unitClass = 0; unitClass < UnitClassCount; unitClass++)
        if (classes & ClassBit(unitClass)) Raise(reach[size_t(unitClass)], range);
}

// The subjects that a thread's present search leaves out.
class LeftOut {
  public:
    // Raising the number makes all earlier marks stale at once, so nothing has to be cleared. It
    // must run before the first Add, because untouched marks are 0 and would otherwise equal the
    // initial search number.
    void Begin() { m_search++; }
    // Whether the subject had been added before.
    bool Add(const ContactSubject& subject) {
        // Doubling keeps regrowth rare as indices rise; the 1 makes room for index 0.
        if (subject.index >= m_marks.size()) m_marks.resize(2 * size_t(subject.index) + 1);
        return std::exchange(m_marks[subject.index], m_search) == m_search;
    }

  private:
    std::vector<uint32_t> m_marks;  // by subject: the last search that it was added to
    uint32_t m_search = 0;
};
// Each thread has its own marks, so units can search side by side. A search must therefore begin
// and collect on the same thread, with no other search begun in between.
thread_local LeftOut leftOut;

// Where a player believes a target to be while it is somewhere else.
constexpr float GhostKm = 20;  // nearer ones are found with the target itself

// Gives null if there is no player, if he sees the target, if he holds no ghost of it, or if the
// ghost is within GhostKm of the true place. Otherwise the pointer leads into the target's own
// record, so it must not outlive that.
const Vec3* GetGhostPlace(const Unit& target, int player) {
    if (player < 0) return nullptr;
    const VisibilityRecord& record = target.Visibility[size_t(player)];
    const Vec3& place = record.pos.vector;
    const bool elsewhere = record.ghost && !record.vis && !MayBeWithinKm(place, target.Position.vector, GhostKm);
    return elsewhere ? &place : nullptr;
}

}  // namespace

// ---- What is on the field ----

static ContactReach WorkOutReach(const UnitType& type) {
    // A reach of -1 means none at all, which differs from a reach of 0. Later tests for `>= 0` or
    // `< 0` rely on this.
    ContactReach reach;
    reach.sight.fill(-1);
    reach.weapons.fill(-1);
    for (const RadarEntry& entry : type.RadarEntries)
        for (const RadarReference& reference : entry.references) {
            if (!reference.radar) continue;
            const RadarType& radar = *reference.radar;
            // Takes the upper bound over the modifiers, because one entry per type has to serve
            // all owners.
            const float range = GetUpperBound(radar.Modifiers.get(), RangeProperty, radar.Range);
            for (int unitClass = 0; unitClass < UnitClassCount; unitClass++)
                if (CanDetectClass(radar, unitClass)) Raise(reach.sight[size_t(unitClass)], range);
        }
    for (const WeaponConfig& config : type.WeaponConfigs) {
        for (const MissileLoadEntry& entry : config.Missiles) AddWeapon(reach.weapons, *entry.type, 0);
        for (const WeaponConfigVariant& variant : config.Variants)
            for (const MissileLoadEntry& entry : variant.weapons) AddWeapon(reach.weapons, *entry.type, 0);
    }
    for (const MissileType* weapon : type.CheckedWeapons) Raise(reach.cover, weapon->FarthestRange);
    // Infinite speed fails the slowness test in HasNewTargetsNear, so these types always get the
    // real search instead of the quick answer.
    if (type.UnitClass == SatelliteClass || type.CompanionMissile) reach.speed = std::numeric_limits<float>::infinity();
    // Starts at -1 to include the speed without an owner.
    for (int player = -1; player < PlayerCount; player++) Raise(reach.speed, GetSpeed(type, player) * TickTime);
    return reach;
}

const ContactReach& ContactField::GetReach(const UnitType& type) const { return m_reaches[size_t(type.PoolIndex)]; }

// As IsBeyondFuel has it, also for those on a curve; missiles get no more.
static float GetTicksLeft(const Unit& unit, float speed) {
    // Infinity drops out of the `std::min` in the approach estimates, which leaves the plain
    // period. `!(speed > 0)` also keeps the division below from dividing by zero.
    if (!unit.MissileType || unit.Type->Range <= 0 || !(speed > 0)) return std::numeric_limits<float>::infinity();
    constexpr float margin = 1.01f;
    // The margin and the extra tick round upwards: with 100 km left at 2 km a tick, 50.5 is
    // divided by the haste and 1 is added. Too small a value would hide a missile that can still
    // arrive.
    return margin * std::max(0.0f, unit.RangeLeft) / speed / float(CurveHaste) + 1;
}

// The unit must have a contact subject, since its generation is read here. The body also points
// into m_reaches, so it is valid only until that table is rebuilt.
ContactBody ContactField::MakeBody(const Unit& unit) const {
    ContactBody body;
    body.place = unit.Position.vector;
    body.speed = GetKmPerTick(unit);
    body.ticksLeft = GetTicksLeft(unit, body.speed);
    body.occupation = unit.Type->OccupationRadius;
    body.owner = int8_t(unit.Owner);
    body.unitClass = int8_t(unit.Type->UnitClass);
    body.otherClass = int8_t(ResolveStateForSituation(*unit.Type, AttackShift)->UnitClass);
    body.reach = &GetReach(*unit.Type);
    body.subject = unit.ContactSubject;
    // A copy, so that Find can tell when the subject has changed hands since this body was made.
    body.generation = body.subject->generation;
    return body;
}

// May be -1 for a type without radars or covering weapons, so callers that add to it raise it to 0
// first.
static float GetWidest(const ContactBody& body) {
    return std::max(*std::ranges::max_element(body.reach->sight), body.reach->cover);
}

void ContactField::Bodies::Clear() {
    list.clear();
    places.Clear();
    widest = broadest = fastest = farthestWay = 0;
}

// `list` and `places` grow together and share their indices. The maxima bound every body added
// since the last Clear, and a group search relies on them to miss nobody.
void ContactField::Bodies::Add(const ContactBody& body) {
    list.push_back(body);
    places.Add(body.place);
    Raise(widest, GetWidest(body));
    Raise(broadest, body.occupation);
    Raise(fastest, body.speed);
    Raise(farthestWay, GetWay(body));
}

// Clamps to 0 to 31: coordinate 0 gives cell 16, 1 gives 32 and is cut to 31, and anything below
// -1 gives 0.
size_t NearbyNews::CellOf(float coordinate) {
    // Every unit asks for its cell several times in a tick: no branches.
    const float cell = (coordinate + 1) / 2 * Side, below = cell < Side - 1 ? cell : Side - 1;
    return size_t(int(below > 0 ? below : 0));
}

void NearbyNews::Add(const Vec3& place, float km) {
    // An arc is never shorter than its chord, so the angle bounds the difference in each
    // coordinate. No two points of a unit globe are more than 2 apart.
    const float chord = std::min(km * RadiansPerKm, 2.0f);
    auto first = [&](float coordinate) { return CellOf(coordinate - chord); };
    auto last = [&](float coordinate) { return CellOf(coordinate + chord); };
    // Sets the bits from first to last: for 3 to 5 it is 64 - 8 = 56. If last is 31 the shift
    // yields 0 and the unsigned subtraction wraps to the right mask.
    const uint32_t column = (2u << last(place.z)) - (1u << first(place.z));
    for (size_t x = first(place.x); x <= last(place.x); x++)
        for (size_t y = first(place.y); y <= last(place.y); y++) m_cells[x][y] |= column;
    m_any = true;
}

// Until the next search, of those for whom there are news.
constexpr float SlowKm = 0.25f, CloseKm = 150;
// These come to 272 km and 68 km. TakeIn builds them into the cells, so the quick checks may be
// trusted only for units that stay within them.
constexpr float UsualApproach = FastKm * (LongestPeriod + PlacesAge),
                SlowApproach = SlowKm * (LongestPeriod + PlacesAge);

// False means that no newcomer can matter; true only means that a real search is worth while.
bool ContactField::HasNewUnitsNear(const Unit& unit) const {
    if (!HasNewUnits()) return false;
    // The cells allow for 272 km of the unit's own movement. Whoever may cover more has to search;
    // a missile, with its shorter period, stays below that up to 3.4 km a tick.
    if (unit.City || !(GetApproach(unit, GetKmPerTick(unit)) <= UsualApproach)) return true;
    if (m_units.sight.Touches(unit.Position.vector)) return true;
    // A player may look for the unit where he believes it to be, so newcomers near such a ghost
    // count too.
    for (const int player : GetWhoMayMisjudge(unit)) {
        const VisibilityRecord& record = unit.Visibility[size_t(player)];
        if (record.ghost && !record.vis && m_units.sight.Touches(record.pos.vector)) return true;
    }
    return false;
}

bool ContactField::HasNewTargetsNear(const Unit& unit, bool missiles) const {
    const Layer& layer = missiles ? m_missiles : m_units;
    if (layer.fresh.list.empty()) return false;
    const float farthest = std::ranges::max(unit.ContactSchedule->strike);
    // The cells were filled for units of at most 0.25 km a tick and weapons of at most 1000 km;
    // beyond either limit they could miss a newcomer.
    if (!(GetReach(*unit.Type).speed <= SlowKm && farthest <= WideKm)) return true;
    return (farthest <= CloseKm ? layer.closeReach : layer.reach).Touches(unit.Position.vector);
}

// Consumes m_bodies: those without a subject are dropped, the outstanding ones go to `apart`, and
// the rest are sorted by band and sector with two counting sorts.
void ContactField::Lay(Layer& layer) {
    layer.banded.Clear();
    layer.apart.Clear();
    layer.bandStart.fill(0);
    std::erase_if(m_bodies, [&](const ContactBody& body) {
        if (!body.subject) return true;
        // A single such body among the banded would raise the group's maxima and with them the
        // radius of every search there.
        if (GetWidest(body) > WideKm || body.occupation > WideBlockKm || body.speed > FastKm) {
            layer.apart.Add(body);
            return true;
        }
        // Counted one entry further on, so that the running sum below turns counts into starts.
        layer.bandStart[GetBand(body.place.z, Bands) + 1]++;
        return false;
    });
    // Bands with 3, 0 and 2 bodies give the starts 0, 3, 3, 5. A band is the range from its own
    // entry up to the next one.
    for (size_t band = 0; band < Bands; band++) layer.bandStart[band + 1] += layer.bandStart[band];
    std::array<size_t, Bands + 1> next = layer.bandStart;
    std::array<uint32_t, Bands * Sectors + 1> place{};  // of the first of each cell, then of the next
    auto cellOf = [](const ContactBody& body) {
        return GetBand(body.place.z, Bands) * Sectors + GetSector(body.place, Sectors);
    };
    for (ContactBody& body : m_bodies) {
        // Remembers the order of the list within the band, which sorting by sector is about to
        // lose; Find restores it.
        body.rank = uint32_t(next[GetBand(body.place.z, Bands)]++);
        place[cellOf(body) + 1]++;
    }
    std::partial_sum(place.begin(), place.end(), place.begin());
    m_sorted.resize(m_bodies.size());
    // Cells are numbered band by band, so the sorted bodies still match bandStart.
    for (const ContactBody& body : m_bodies) m_sorted[place[cellOf(body)]++] = body;
    for (const ContactBody& body : m_sorted) layer.banded.Add(body);
}

// In the order of the list.
template <class Action>
static void ForEachNewcomer(const std::vector<Unit*>& list, const std::vector<const Unit*>& newcomers,
                            Action&& action) {
    // The bits are a cheap filter that may let others through; the binary search decides, and
    // needs `newcomers` sorted by address. Walking the list rather than the newcomers keeps the
    // order independent of addresses.
    UnitBits bits;
    for (const Unit* newcomer : newcomers) bits.Add(newcomer);
    if (bits.IsEmpty()) return;
    for (Unit* unit : list)
        if (bits.MayHold(unit) && std::ranges::binary_search(newcomers, unit)) action(*unit);
}

void ContactField::TakeIn(const std::vector<Unit*>& units, const std::vector<Unit*>& missiles,
                          const std::vector<const Unit*>& newcomers, bool all) {
    if (all) {
        m_laidAt = m_tick;
        // Rebuilding may move the table, which leaves the older bodies' pointers invalid. That is
        // why both layers are laid anew in the same call.
        m_reaches.clear();
        for (int i = 0; i < GetUnitTypeCount(); i++) m_reaches.push_back(WorkOutReach(*GetUnitTypeByPoolIndex(i)));
    }
    newMissiles.clear();
    for (Layer* layer : {&m_units, &m_missiles}) {
        const std::vector<Unit*>& list = layer == &m_missiles ? missiles : units;
        layer->fresh.Clear();
        for (NearbyNews* news : {&layer->sight, &layer->reach, &layer->closeReach}) news->Clear();
        ForEachNewcomer(list, newcomers, [&](Unit& unit) {
            if (!IsOperational(unit)) return;
            const ContactBody body = MakeBody(unit);
            layer->fresh.Add(body);
            const float way = GetWay(body);
            // A newcomer that stands still and sees 300 km marks 300 + 20 + 272 = 592 km around
            // it.
            if (layer == &m_units)
                layer->sight.Add(body.place, std::max(0.0f, GetWidest(body)) + GhostKm + UsualApproach + way);
            // Occupation is included because FindBlockers asks closeReach as well. For a small
            // newcomer at rest the radii are 1068 km and 218 km.
            for (auto [news, km] : {std::pair(&layer->reach, WideKm), {&layer->closeReach, CloseKm}})
                news->Add(body.place, km + std::max(0.0f, body.occupation) + SlowApproach + way);
            if (layer == &m_missiles) newMissiles.push_back(&unit);
        });
        if (!all) {
            // Until the next full layout newcomers stay apart, since putting them into bands would
            // shift the sorted order.
            for (const ContactBody& body : layer->fresh.list) layer->apart.Add(body);
            continue;
        }
        // Each index gets its own slot, so the loop can fill them side by side. Slots left empty
        // have no subject, and Lay removes them.
        m_bodies.assign(list.size(), {});
        SideBySide(list.size(), [&](size_t i) {
            // The unit itself is fetched 16 ahead, so that 6 ahead its subject pointer can be read
            // without waiting for memory.
            constexpr size_t soon = 6, later = 16;
            if (i + later < list.size()) FetchMemory<2 * LineOfCache>(list[i + later]);
            if (i + soon < list.size()) Fetch(list[i + soon]->ContactSubject);
            if (list[i]->ContactSubject && IsOperational(*list[i])) m_bodies[i] = MakeBody(*list[i]);
        });
        Lay(*layer);
    }
}

void ContactField::BeginTick(const std::vector<Unit*>& units, const std::vector<Unit*>& missiles) {
    const WorldState& world = *GetCurrentWorld();
    m_tick = world.tick;
    const int64_t age = m_tick - m_laidAt;
    // The exchange stands first so that m_world is updated whatever the other tests say. A
    // negative age means that the world's tick lies before the last layout.
    const bool isOld = std::exchange(m_world, &world) != &world || age < 0 || age >= PlacesAge;
    const std::vector<const Unit*> newcomers = ListNewcomers();
    TakeIn(units, missiles, newcomers, isOld);
    constexpr size_t few = 64;
    // Searches go through all of `apart`, so many newcomers would slow each of them. The second
    // call clears what the first put there and sorts them into bands.
    if (!isOld && m_units.fresh.list.size() + m_missiles.fresh.list.size() > few)
        TakeIn(units, missiles, newcomers, true);

    ByPlayer<std::array<PlayerSet, 2>> sharing{};
    for (int player = 0; player < MaxPlayers; player++)
        sharing[player] = {GetAgreementMask(world.players[player], RadarDataAgreementKind),
                           GetAgreementMask(world.players[player], NuclearAssetsAgreementKind)};
    sharingChanged = std::exchange(m_sharing, sharing) != sharing;
}

// ---- Searches ----

void ContactField::LeaveOutKnown(const Unit& unit, ContactKind kind) {
    ContactSchedule& schedule = *unit.ContactSchedule;
    const int64_t now = GetCurrentWorld()->tick, period = GetSearchPeriod(unit);
    int32_t& next = schedule.nextSearch[kind];
    const bool isFirst = next == 0;  // all may begin at once, but not go on so
    // Only the first interval is shortened, by up to 127 ticks for units and 31 for missiles. UID
    // 206848 at tick 1000 gives 1000 + 256 - 101 = 1155. Lengthening it instead would break the
    // approach estimates.
    next = int32_t(now + period - (isFirst ? unit.UID / 2048 % (period / 2) : 0));

    LeftOut& known = leftOut;
    known.Begin();
    // The unit counts as known, so it never finds itself.
    known.Add(*schedule.subject);
    for (int slot = SlotsOfKind[kind].first; slot <= SlotsOfKind[kind].last; slot++)
        if (MayHoldEvents(schedule, slot))
            for (const ContactEvent& event : schedule.queues[size_t(slot)].events)
                if (IsCurrent(event)) known.Add(*event.subject);
}

// All that may be of interest are so near to one of the centres as `reach` tells of the bodies among which they are,
// and the banded ones not far to the north or south of the first.
template <class Reach, class May>
ScratchList<Unit*> ContactField::Find(const Layer& layer, Among among, std::span<const Vec3> centres,
                                      const Reach& reach, const May& may) const {
    constexpr float roundingKm = 1;
    struct Found {
        uint32_t rank;
        Unit* unit;
    };
    ScratchList<Found> inBands;
    ScratchList<Unit*> found;
    LeftOut& known = leftOut;
    // Uses the group's own maxima for the radius, so the few wide or fast bodies don't widen the
    // search among the banded.
    auto collect = [&](const Bodies& bodies, size_t begin, size_t end, const auto& add) {
        bodies.places.ForEachNear(begin, end, centres, reach(bodies) + roundingKm, [&](size_t i) {
            const ContactBody& body = bodies.list[i];
            // Must come before the marking below: a body refused here stays unmarked and can still
            // be found by a second pass around another centre.
            if (!may(body)) return;
            const ContactSubject& subject = *body.subject;
            // The generation is compared first, so that an outdated body doesn't mark a subject
            // that now stands for something else.
            if (subject.generation != body.generation || (among == Unknown && known.Add(subject))) return;
            if (IsOperational(*subject.unit)) add(body);
        });
    };
    auto add = [&](const ContactBody& body) { found.items.push_back(body.subject->unit); };
    // Newcomers are few enough to go through without bands, and no marks are used, so this works
    // without BeginSearch.
    if (among == New) {
        collect(layer.fresh, 0, layer.fresh.list.size(), add);
        return found;
    }
    // The difference in z is never more than the arc, so these bands hold all that is near the
    // first centre. Other centres may lie outside them.
    const float z = centres.front().z, across = std::max(0.0f, std::min(reach(layer.banded) * RadiansPerKm, 2.0f));
    collect(layer.banded, layer.bandStart[GetBand(z - across, Bands)], layer.bandStart[GetBand(z + across, Bands) + 1],
            [&](const ContactBody& body) {
                inBands.items.push_back({body.rank, body.subject->unit});
            });
    // Brings back the order of the list within each band, so that results don't depend on sectors.
    std::ranges::sort(inBands.items, {}, &Found::rank);
    for (const Found& one : inBands) found.items.push_back(one.unit);
    collect(layer.apart, 0, layer.apart.list.size(), add);
    return found;
}

// Looks around the true place and around the places where players wrongly believe the target to
// be, as each owner searches by his own belief.
ScratchList<Unit*> ContactField::FindSpotters(const Unit& target, Among among) const {
    const float speed = GetKmPerTick(target);
    const Vec3& place = target.Position.vector;
    std::array<Vec3, 1 + MaxPlayers> places{place};  // with those where somebody believes it to be
    size_t count = 1;
    for (const int player : GetWhoMayMisjudge(target))
        if (const Vec3* ghost = GetGhostPlace(target, player)) places[count++] = *ghost;
    const std::span<const Vec3> centres(places.data(), count);

    const size_t unitClass = size_t(target.Type->UnitClass);
    const size_t otherClass = size_t(ResolveStateForSituation(*target.Type, AttackShift)->UnitClass);
    auto getReach = [&](const ContactBody& spotter) {
        // A negative reach rules a spotter out; units of the target's owner need not find it.
        if (spotter.owner == target.Owner) return -1.0f;
        const ReachByClass& sight = spotter.reach->sight;
        const float range = std::max(sight[unitClass], sight[otherClass]);
        return range < 0 ? range : range + GetApproach(target, speed + spotter.speed);
    };
    auto getFarthest = [&](const Bodies& spotters) {
        return spotters.widest + GhostKm + GetApproach(target, speed + spotters.fastest);
    };
    ScratchList<Unit*> found = Find(m_units, among, centres, getFarthest, [&](const ContactBody& body) {
        const float reach = getReach(body);
        if (reach < 0) return false;
        // GhostKm is added because ghosts closer than that are not treated as places of their own.
        if (MayBeWithinKm(body.place, place, reach + GhostKm)) return true;
        const Vec3* ghost = count > 1 ? GetGhostPlace(target, body.owner) : nullptr;
        return ghost && MayBeWithinKm(body.place, *ghost, reach);
    });
    // Newcomers were tested against all centres already. The banded were taken only from bands
    // around the true place, so each ghost needs its own pass; the marks keep spotters from being
    // listed twice.
    if (among == New || count == 1) return found;
    for (int player = 0; player < MaxPlayers; player++)
        if (const Vec3* ghost = GetGhostPlace(target, player))
            for (Unit* spotter : Find(m_units, among, {ghost, 1}, getFarthest, [&](const ContactBody& body) {
                     return body.owner == player && MayBeWithinKm(body.place, *ghost, getReach(body));
                 }))
                found.items.push_back(spotter);
    return found;
}

ScratchList<Unit*> ContactField::FindShooters(const Unit& target, Among among) const {
    const float speed = GetKmPerTick(target);
    const Vec3& place = target.Position.vector;
    // The group's `widest` includes cover, so it bounds the exact test below it.
    return Find(
        m_units, among, {&place, 1},
        [&](const Bodies& shooters) { return shooters.widest + GetApproach(target, speed + shooters.fastest); },
        [&](const ContactBody& body) {
            return body.reach->cover >= 0 &&
                   MayBeWithinKm(body.place, place, body.reach->cover + GetApproach(target, speed + body.speed));
        });
}

// Adds movement to weapon range: a unit with an attack radius of 500 km and a 100 km weapon
// strikes at 600 km. Guests count with all weapons their type may carry, the unit itself only with
// those it has loaded.
ReachByClass ContactField::GetStrikeReach(const Unit& unit) const {
    ReachByClass strike;
    strike.fill(-1);
    const UnitType& type = *unit.Type;
    const float way = type.Range > 0 ? std::max(0.0f, GetEffectiveAttackRadius(type, unit.Owner)) : 0;
    for (const MissileLoadEntry& entry : unit.Missiles) AddWeapon(strike, *entry.type, way);
    for (int slot = 0; slot < type.HostingSlotCount; slot++) {
        if (slot == type.CarrySlot) continue;
        for (const UnitTypeCountNode& guest : type.HostingLists[size_t(slot)]) {
            const ReachByClass& weapons = GetReach(*guest.type).weapons;
            const float flight = std::max(0.0f, GetEffectiveAttackRadius(*guest.type, unit.Owner));
            // Without the test, -1 plus a flight of 300 km would turn a missing weapon into a
            // reach of 299 km.
            for (size_t i = 0; i < weapons.size(); i++)
                if (weapons[i] >= 0) Raise(strike[i], weapons[i] + flight);
        }
    }
    return strike;
}

ScratchList<Unit*> ContactField::FindTargets(const Unit& unit, const ReachByClass& strike, bool missiles,
                                             Among among) const {
    const float speed = GetKmPerTick(unit), farthest = *std::ranges::max_element(strike);
    const Vec3& place = unit.Position.vector;
    const Layer& layer = missiles ? m_missiles : m_units;
    if (farthest < 0) return {};
    // The group bound adds the unit's way and the farthest way of any target separately. The exact
    // test then limits both by the target's remaining fuel.
    return Find(
        layer, among, {&place, 1},
        [&](const Bodies& targets) { return farthest + GetApproach(unit, speed) + targets.farthestWay; },
        [&](const ContactBody& body) {
            const float range = GetOfClasses(strike, body);
            return range >= 0 && body.owner != unit.Owner &&
                   MayBeWithinKm(body.place, place, range + GetApproach(unit, speed, body));
        });
}

// Distances are between centres, so both radii are added to what the two may travel towards each
// other.
ScratchList<Unit*> ContactField::FindBlockers(const Unit& unit, Among among) const {
    const float speed = GetKmPerTick(unit), radius = std::max(0.0f, unit.Type->OccupationRadius);
    auto getReach = [&](float occupation, float other) {
        return radius + occupation + GetApproach(unit, speed + other);
    };
    const Vec3& place = unit.Position.vector;
    const bool isUsual = speed <= SlowKm && radius <= CloseKm;
    // closeReach allows for a radius of 150 km and the movement of a slow unit, so within those
    // limits an untouched cell proves that no newcomer can be in the way.
    if (among == New && isUsual && !m_units.closeReach.Touches(place)) return {};
    return Find(
        m_units, among, {&place, 1},
        [&](const Bodies& blockers) { return getReach(blockers.broadest, blockers.fastest); },
        [&](const ContactBody& body) {
            return body.occupation > 0 && MayBeWithinKm(body.place, place, getReach(body.occupation, body.speed));
        });
}

bool ContactField::HasNewBlockers() const {
    return std::ranges::any_of(m_units.fresh.list, [](const ContactBody& body) { return body.occupation > 0; });
}
