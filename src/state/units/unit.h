#pragma once

#include <array>
#include <cstdint>
#include <list>
#include <memory>
#include <optional>
#include <vector>

#include "core/geometry/globe.h"
#include "core/memory/by_player.h"
#include "core/memory/deep_ptr.h"
#include "core/memory/of_one_world.h"
#include "core/memory/player_set.h"
#include "core/memory/slim_vector.h"
#include "core/text/pooled_string.h"
#include "core/threads/relaxed.h"
#include "state/map/elevation.h"
#include "state/map/owner_memory.h"
#include "state/missile_list.h"
#include "state/unit_type_list.h"
#include "state/units/hosted_list.h"
#include "state/units/lasting_effect.h"
#include "state/units/order.h"
#include "state/units/range_rings.h"
#include "state/units/route.h"
#include "state/units/schedule.h"
#include "state/units/unit_visibility.h"

struct AIPlan;
struct City;
struct CoverageEntry;
struct MissileAnimationData;
struct MissileType;
struct ModelInstance;
struct Movie;
struct Region;
struct Trail;
struct UnitGroup;
struct UnitType;
struct UnitWarPlanState;
struct WeaponConfig;

// Bits of Unit::AutoFlags.
enum UnitAutoFlag : uint8_t {
    AutoAttackSatellites = 1,
    PatrolFollowsCarrier = 2,
    AutoEngage = 4,
    AllAutoFlags = 7,
};

// Bits of Unit::NotifyFlags: changes of this step that the head world must still announce.
enum UnitNotifyFlag : int32_t {
    NotifyOrders = 0x1,
    NotifyRoute = 0x2,  // with the orders
    NotifyDelays = 0x4,
    NotifyLastAttacked = 0x8,
    NotifySiege = 0x10,
    NotifyUnitTaken = 0x20,
    NotifyStateDown = 0x40,  // asks for the low state
    NotifyStateUp = 0x80,
    NotifyRouteAlone = 0x100,
    NotifyCityTaken = 0x200,
};

// Bits of Unit::State.
enum UnitStateBit : uint8_t {
    InAttackState = 1,
    WaitsForGuests = 2,
    WaitsForMissiles = 4,
    CalledBack = 8,  // a guest whose automatic attack was ended by a command: it gets no other one
};

// What a unit has above it.
enum UnitMedium : int8_t { MediumUnknown, UnderIce, OpenWater, NeverSubmerged };

// A launch that must wait: of a loaded weapon, from a hosting slot, or of the sensors.
struct WeaponDelay {
    static constexpr int32_t SensorsKey = 6;
    static constexpr int32_t WeaponKey(int entry) { return entry * 65536 + 1; }
    static constexpr int32_t HostingKey(int slot) { return slot * 65536 + 3; }
    static constexpr int8_t NoLaunchPoint = -1;
    static constexpr int8_t Activation = -2;  // blocks its key, however many launches are allowed at once

    int32_t key = 0;
    float time = 0;  // game time left
    int8_t O = NoLaunchPoint;
};
using WeaponDelayList = SlimVector<WeaponDelay>;

// Where a guest that was launched or a missile went; look-ups skip records made before the last world copy.
struct LaunchRecord {
    int64_t key = 0;  // the tick of the launch message
    GlobePoint point;
    int32_t generation = 0;
};

// The Bezier flight of a ballistic missile, with its profile of heights.
struct FlightCurve {
    GlobePoint points[3];
    struct Height {
        float t = 0;
        float height = 0;
    } heights[4];
};

// Where and how the unit was last drawn. Screen placement writes it, unit drawing reads it.
struct UnitDrawState {
    bool drawn = false;  // placed on screen in this frame
    float x = -1;        // the sprite's corner
    float y = 0;
    float depth = -256;
    float projectedX = -1;
    float projectedY = 0;
    float width = 0;
    float height = 0;
    float lift = 0;           // pixels above the sea in the tilted view
    float nearness = 1;       // how much larger than its width and height that view shows it
    GlobePoint place;         // where it is shown: between two ticks, or where it was last seen
    float screenHeading = 0;  // from the right over the top
    float tilt = 0;
    float deathFade = 1;   // what is left to see of a destroyed unit
    int8_t plateFade = 0;  // of its nameplate, 0 to 30
    int32_t movieFrame = 0;
    // Where it headed on the screen when its frame was chosen, and how far the frame must be turned now. Below -2 pi
    // while not known.
    float heading = -12.566371f;
    float frameTurn = -12.566371f;
    float HeadTurnAngle = 0;
    float TurrelTurnAngle = 0;
    std::list<LaunchRecord> launches;  // oldest first
    bool visible = true;               // to the viewer
    bool modelShown = false;           // perhaps growing or shrinking still, see fade
    uint8_t fade = 0;                  // 0 to 20
    Vec2 aside;                        // how far from its place the model stands, in map coordinates
    int64_t placedFrame = -1;
};

// What stands under the unit, looked up when first asked for after a move, by whatever thread asks.
struct UnitPlaceCache {
    static constexpr int16_t NotLookedUp = -1;

    Relaxed<int16_t> territoryOwner = NotLookedUp;  // 0 to 9 a player, 10 unowned
    Relaxed<int16_t> regionIndex = NotLookedUp;
    Relaxed<int32_t> connectionArea = NotLookedUp;
    struct {
        int32_t x = -1, y = 0;
        uint8_t code = 0;
        uint8_t type = 0;
    } terrain;
    Relaxed<bool> heightIsKnown = false;  // the sample is that of the present position
    ElevationSample heightCell;           // outlasts a move
};

// Everything that acts in a world: units on land, at sea, in the air and in orbit, missiles in flight, and the objects
// that stand for cities. It belongs to one world; its copy in another world is another Unit with the same UID, which
// has all that isn't OfOneWorld. What each tick reads of every unit stands in front, in the order in which the tick
// comes to it.
struct alignas(64) Unit {
    Unit() = default;
    explicit Unit(const Unit&) = default;  // for CopyUnit, which leads it to the other copies
    Unit& operator=(Unit&&) = default;     // for a stand-in that becomes the unit

    uint32_t UID = 0;
    float power = 0;    // hit points: alive above 0, -1 once destroyed
    bool OnMap = true;  // false inside a host, in the reserve and after destruction
    bool Withdrawn = false;
    uint8_t State = 0;              // bit 0 chooses the attack situation
    OfOneWorld<uint8_t> KillFlags;  // an end that was ordered and what it is due to do, see KillFlag
    int32_t Owner = -1;
    UnitType* Type = nullptr;              // of a missile: the companion type
    ::MissileType* MissileType = nullptr;  // set for missiles alone
    GlobePoint Position;
    UnitMedium Medium = MediumUnknown;
    bool HasMissilesInRange = false;  // as the steps of units begin, in the head world
    // Another player may remember a place where he no longer sees it. LearnsOf sets it, a full look finds out.
    bool MayBeMisjudged = true;
    // Players who may see it or know where it was: the others' records need not be read. LearnsOf adds one.
    SlimPlayerSet KnownTo = SlimPlayerSet::Everybody;
    OfOneWorld<uint8_t> TargetedCount;
    uint8_t EngageCountdown = 0;
    uint8_t PatrolCountdown = 0;
    bool CarriesFollowers = true;  // as its guests were tidied
    // While the head world carries out its orders: only friends are near it.
    bool IsAmongFriends = false;
    OfOneWorld<uint32_t> GuestsTidiedAt;  // the count of guests' changes then, see NoteGuestChange

    OfOneWorld<std::unique_ptr<::ContactSchedule>> ContactSchedule;  // in the head world
    OfOneWorld<::ContactSubject*> ContactSubject;                    // while it has a schedule
    OrderList CurrentOrder;
    OfOneWorld<std::unique_ptr<::Route>> Route;
    Unit* Host = nullptr;  // who carries it; of a missile: who launched it

    // Of most objects that stand for cities a tick reads this line alone.
    UnitRefList PotentialBlockers;  // troops near enough to take it, to hold it, or to bar its way
    int64_t BesiegedSince = -1;     // the tick of the siege's begin
    LastingExplosionEffects AffectedByExplosion;
    OfOneWorld<int32_t> NotifyFlags;
    bool MayBeAwaited = true;  // in the reference world: somebody waits for it to show up again
    uint8_t PatrolEnabledBitscale = 0;
    uint8_t AutoFlags = AllAutoFlags;
    float RangeLeft = 0;  // fuel, in km
    float InactiveTime = 0;
    WeaponDelayList Delays;
    UnitRefList LastAttacked;  // its attackers, with the tick of the last attack

    Vec3 HeadingNormal{0, 0, 1};
    Vec3 TargetHeadingNormal{0, 0, 1};
    float AttackReadiness = 0;
    float AttackReadinessBase = 0;  // as it was when the unit's step began
    OfOneWorld<UnitGroup*> Group;
    HostedList Hosted;           // sorted by UID but for those put in front while they boarded
    UnitRefList LaunchedHosted;  // away, but at home here
    PatrolPointList PatrolPoints;

    // Of most units that stand still a tick reads no further.
    mutable UnitPlaceCache Place;
    DeepPtr<::MissileAnimationData> MissileAnimationData;  // of a missile that leaves its launcher

    // What others ask of it.
    ::City* City = nullptr;  // set for the objects that stand for cities
    mutable OwnerMemory Territory;
    // For whom it is shown or hidden in the next visibility pass.
    OfOneWorld<PlayerSet> ForceRevealNextTurn;
    OfOneWorld<PlayerSet> ForceHideNextTurn;
    MissileList Missiles;  // ready to launch
    WeaponConfig* ConfigUsed = nullptr;
    mutable Relaxed<bool> Armed = false;  // the last answer to whether the unit has a usable weapon
    float Tilt = 0;

    alignas(64) ByPlayer<VisibilityRecord> Visibility;  // by player, each record in a line of its own
    mutable std::array<int64_t, 8> Timestamps{};        // visit stamps, one for each traversal that may run at once

    uint8_t RequestedPatrolBitscale = 0;        // as the interface shows it until the applied value arrives
    uint8_t RequestedAutoFlags = AllAutoFlags;  // likewise
    MissileList StoredMissiles;
    OfOneWorld<UnitTypeCountList> PendingHostedRequests;  // asked for from the reserve; they count against the capacity
    std::vector<GuestConfig> HostedConfigs;
    OfOneWorld<WeaponConfig*> ChosenConfig;  // the player's choice, kept when ConfigUsed changes by itself
    bool LaunchedNuke = false;
    // Of a missile: who is struck wasn't meant, or joined or got the land since. Neither sent nor stored.
    bool IsPardoned = false;
    uint16_t AircraftLaunchIndex = 0;
    uint16_t MissileLaunchIndex = 0;
    int32_t AttackedByNukeCutoffTime = -1;
    DeepPtr<FlightCurve> BBez;              // of a ballistic missile
    OfOneWorld<DeepPtr<Trail>> Trajectory;  // of a missile in flight

    float SatelliteTraverseProgress = 0;
    Vec3 SatelliteTraverseVector{0, 0, 1};
    PlayerSet BesiegedBy;
    float _Experience = 0;
    // The formation that a leader laid out last.
    int32_t FormationGroundCount = -1;
    int32_t FormationAirCount = -1;
    float FormationRadius = 0;

    Unit* DestroyedByThisUnit = nullptr;
    ::MissileType* DestroyedByThisMissileType = nullptr;
    // Name the two while a world is being read.
    uint32_t HostUID = 0;
    uint32_t DestroyedByUID = 0;
    OfOneWorld<Unit*> CopyTarget;  // while a world is being copied, this unit's copy
    bool MadeInHeadWorld = false;

    bool AISuspended = false;
    uint8_t ExcludedFromStrikePlan = 0;  // bits 0 to 4: plans that must not use the unit
    OfOneWorld<AIPlan*> AIGroup;         // the computer player's force group that holds the unit
    OfOneWorld<DeepPtr<UnitWarPlanState>> WarPlanState;

    OfOneWorld<DeepPtr<std::vector<CoverageEntry>>> Coverage;  // of the local player's coverage checks
    // Bit n: a shooter with checked missile type n has the unit in range.
    int32_t InRangeBitscale = 0;        // enemies
    int32_t InRangeBitscaleAllies = 0;  // own and allied ones

    // What players see and ask for.
    PooledString OwnName;
    OfOneWorld<std::optional<OrderList>> PendingOrders;  // asked for but not yet confirmed; empty for a stop
    OfOneWorld<OrderList> DoneOrders;                    // in the head world, of late; `created` says when
    OfOneWorld<std::list<::Route>> QueuedRoutes;         // for display: from one order's point to the next
    OfOneWorld<std::unique_ptr<::RangeDisplays>> RangeDisplays;
    bool DrawFlightRange = true;
    bool DrawSafeRange = true;
    bool DrawSubmergedRangesEnabled = false;
    bool Selected = false;
    OfOneWorld<UnitDrawState> DrawState;
    OfOneWorld<DeepPtr<::ModelInstance>> ModelInstance;  // made when the unit is first drawn
};
