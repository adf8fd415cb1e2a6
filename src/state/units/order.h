#pragma once

#include <array>
#include <cstdint>
#include <initializer_list>
#include <list>
#include <utility>

#include "core/geometry/globe.h"
#include "core/memory/pool_allocator.h"
#include "core/memory/slim_vector.h"

struct Unit;

// The numbers are stored and sent; scripts name the kinds by these names. docs/architecture.md tells how to add one.
enum OrderKind : int16_t {
    otGoto = 0,
    otAttack = 1,
    otFollow = 2,
    otLaunchAircraft = 3,
    otStateUp = 4,
    otStateDown = 5,
    otTraverse = 6,  // only a file can bring this one and number 9: no command gives them
    otDisassemble = 7,
    otPatrolPoint = 8,
    otLaunchAircraftModDestination = 9,
    otWait = 10,
    otBoard = 11,
    otChangeAttackState = 12,
    otSelfDestruct = 13,
    otNone,  // their number, and what look-ups of a needed change of form give when none is needed
};

// What else an order says, each with the kinds that it belongs to. In files and messages it is one byte, which
// src/units/orders/forms.cpp packs.
struct OrderOptions {
    // Any kind: the unit is not expected back at its host. Lack of range is no reason to give the order up, and a goto
    // or an attack counts as already heading home.
    bool beyondReturnRange : 1 = false;
    bool queued : 1 = false;  // any kind: joins the list instead of replacing it

    // otGoto, otPatrolPoint
    bool toBase : 1 = false;  // leads to the unit's host, to one that takes it in, or to supplies
    bool wayBlocked : 1 = false;
    // otGoto, otDisassemble
    bool keepsPatrol : 1 = false;  // the patrol points stay
    // otGoto
    bool exactly : 1 = false;  // goes in front of the whole list and lasts until the unit stands exactly on its point

    // otAttack
    bool joinsAttacks : 1 = false;     // those that lead the list
    bool replacesAttacks : 1 = false;  // always, whatever the weapons
    bool once : 1 = false;             // finished once the unit has fired
    bool retreatsAfter : 1 = false;    // the unit may change its form for it even when further orders follow
    // otAttack, otLaunchAircraft
    bool rebuildsMissile : 1 = false;  // a costly missile fired for it is queued for construction again

    // otLaunchAircraft
    bool leadsLanding : 1 = false;   // the carrier goes to the water off a beach; two landing points follow
    bool landingPoint : 1 = false;   // the beach, or the guest's goal behind it
    bool nested : 1 = false;         // the subject in turn launches a unit that it carries
    bool keepsStriking : 1 = false;  // the next aircraft follows each that has left
    // otLaunchAircraftModDestination
    bool awaitsLaunch : 1 = false;
    // otLaunchAircraft, otBoard
    bool meeting : 1 = false;  // brings two units together
    // otBoard
    bool unitTravels : 1 = false;   // to the other one
    bool otherTravels : 1 = false;  // to this one

    // otChangeAttackState
    bool standsDown : 1 = false;  // else it gets ready
    // otSelfDestruct
    bool disbands : 1 = false;  // into the reserve

    bool operator==(const OrderOptions&) const = default;
};

// How an order has ended, which its owner is told.
enum OrdersEnd : uint8_t {
    CarriedOut,
    TargetEscaped,
    TargetAtPeace,
    OutOfAmmunition,
    NoWayThere,
    NoLandingThere,   // of a guest: the land is closed, or held by others
    NoRoomAboard,     // for it, or for whom it was to take in
    PartnerMissing,   // who was to come aboard, or to take it in
    StoppedToFire,    // and relocates no more
    NewPlaceLost,     // of a building
    NoSuppliesThere,  // for which it waited
    SentHomeByPeace,
    GivenUpByPeace,
    TargetShutOff,  // from attacks, by a script
    HostLost,       // to which it was on its way
    ShortOfFuel,    // and goes home
    StoppedByPeace,
    TargetTaken,      // by the unit's own side
    TargetAbandoned,  // in land that is nobody's now
    TooFarToLand,     // for a guest: the carrier has gone on, and gets no nearer
};

// One instruction of a unit. `target` is the unit it is aimed at, `subject` the hosted unit that a launch sends. What
// each tick asks of every order stands in front.
struct UnitOrder {
    OrderKind kind = otGoto;
    bool automatic = false;  // "auto": given by the unit's own reactions
    bool wp = false;         // given by the war planner
    GlobePoint point;
    OrderOptions opt;
    bool fresh = false;  // made or copied into a list since the unit's last step
    Unit* target = nullptr;
    Unit* subject = nullptr;
    // Name the two units while a world is being read, until the references are resolved.
    uint32_t targetUID = 0;
    uint32_t subjectUID = 0;
    uint8_t ConfigID = 0;        // weapon configuration, 1 and up; 0 the unit's current one
    uint8_t HostedTypeID = 0;    // whose configuration ConfigID names: hosted unit type, 1 and up; 0 the unit itself
    uint8_t FormationSlot = 0;   // of a follow order, 1 and up; 0 without a place of its own
    OrdersEnd end = CarriedOut;  // noted in the step that ends it, for the head world alone
    float compl_ = 0;            // "compl": game time still to run, seconds times SecondsAsGameTime
    int64_t created = 0;         // world tick
    // World tick of the last re-aiming at a moving target. Messages tell it as an age of 255 ticks at most; whoever
    // writes one goes on with what the readers get.
    mutable int64_t TimeToRecalc = 0;
};
static_assert(sizeof(UnitOrder) <= 80, "there are tens of thousands of them");

// Orders keep their addresses while others come and go. The first one is carried out. What kinds may be in the list,
// and whether one may be fresh or name a unit, is known without a walk over it, which in a war of thousands finds few
// orders in the processor's caches: so whatever puts orders in stands here. An order that is in a list keeps its kind,
// and a goto that names nobody goes on so.
class OrderList : private PooledList<UnitOrder> {
    using List = PooledList<UnitOrder>;

  public:
    using List::back, List::begin, List::clear, List::empty, List::end, List::erase, List::front, List::pop_back,
        List::pop_front, List::rbegin, List::remove_if, List::rend, List::size;
    using List::const_iterator, List::const_reference, List::difference_type, List::iterator, List::reference,
        List::size_type, List::value_type;

    OrderList() = default;
    OrderList(std::initializer_list<UnitOrder> orders) : List(orders) {
        for (const UnitOrder& order : orders) Note(order);
    }

    // Those that have left may still count, until the list is empty.
    bool MayHold(OrderKind kind) const { return !empty() && m_content.kinds >> kind & 1; }
    bool MayNameUnits() const { return !empty() && m_content.mayNameUnits; }
    // True when each order is of one of these kinds.
    bool HoldsOnly(const std::array<bool, otNone>& kinds) const {
        for (size_t kind = 0; kind < kinds.size(); kind++)
            if (m_content.kinds >> kind & 1 && !kinds[kind]) return false;
        return true;
    }
    // Whether some were fresh; they aren't any more.
    bool EndFreshness() {
        bool any = false;
        if (std::exchange(m_content.mayBeFresh, false))
            for (UnitOrder& order : *this) any |= std::exchange(order.fresh, false);
        return any;
    }

    void push_front(const UnitOrder& order) { insert(begin(), order); }
    void push_back(const UnitOrder& order) { insert(end(), order); }
    iterator insert(const_iterator place, const UnitOrder& order) {
        Note(order);
        return List::insert(place, order);
    }
    template <class Iterator>
    void assign(Iterator first, Iterator last) {
        clear();
        while (first != last) push_back(*first++);
    }
    // New ones are to be filled in, which may make any kind of them.
    void resize(size_type count) {
        m_content = Anything;
        List::resize(count);
    }
    UnitOrder& emplace_back() {
        m_content = Anything;
        return List::emplace_back();
    }
    void splice(const_iterator place, OrderList& orders) {
        if (orders.empty()) return;
        Note(orders.m_content);
        List::splice(place, orders);
    }
    void splice(const_iterator place, OrderList&& orders) { splice(place, orders); }
    void splice(const_iterator place, OrderList& orders, const_iterator order) {
        Note(*order);
        List::splice(place, orders, order);
    }

    friend void MoveTogether(OrderList& orders) { MoveTogether(static_cast<List&>(orders)); }

  private:
    struct Content {
        uint16_t kinds = 0;  // bits
        bool mayNameUnits = false;
        bool mayBeFresh = false;
    };
    static constexpr Content Anything{(1 << (otNone + 1)) - 1, true, true};

    void Note(const Content& added) {
        if (empty()) m_content = {};
        m_content.kinds |= added.kinds;
        m_content.mayNameUnits |= added.mayNameUnits;
        m_content.mayBeFresh |= added.mayBeFresh;
    }
    void Note(const UnitOrder& order) {
        const bool namesUnits =
            order.kind != otGoto || order.target || order.subject || order.targetUID || order.subjectUID;
        Note({uint16_t(1 << order.kind), namesUnits, order.fresh});
    }

    Content m_content;
};

struct PatrolPoint {
    GlobePoint point;
};
using PatrolPointList = SlimVector<PatrolPoint>;
