#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <unordered_set>
#include <vector>

#include "core/geometry/globe.h"

struct AIGroupComposition;
struct AIGroupMember;
struct AIPoint;
struct AIStrategy;
struct City;
struct MissileType;
struct TransportOrder;
struct Unit;
struct UnitType;
struct WeaponConfig;
class FileStruct;
class Parser;

// A time or cost that is not known. Anything from half of it on counts as such.
constexpr float NoEstimate = 2147483648.0f;
constexpr bool IsEstimated(float time) { return time < NoEstimate / 2; }

// The numbers are saved.
enum PlanType : int32_t { InvasionPlan = 0, DefencePlan = 1, NuclearPlan = 2, TransportPlan = 3, DomesticPlan = 5 };

// Where the force allocation sends a plan: to a region as a whole, or to a city, a unit or a point.
struct PlanDestination {
    static constexpr int32_t NotAssigned = 256;

    int32_t Region = NotAssigned;  // -1: one of the following
    bool Invasion = false;
    uint32_t TargetUID = 0;
    ::City* City = nullptr;
    GlobePoint Point{};
    bool PointSet = false;
};

// Bits of AITargetEntry::flags and of a composition's attack types.
enum PlanAttackKind : uint8_t { ConventionalAttackKind = 1, NuclearAttackKind = 2, SpecialAttackKind = 0x20 };

struct AIPlan;
struct AITargetEntry {
    Unit* target = nullptr;
    Unit* attacker = nullptr;
    WeaponConfig* config = nullptr;
    AIPlan* plan = nullptr;
    float score = 0;
    uint8_t flags = 0;
    uint8_t hostedType = 0;  // whose configuration it is: a hosted type's ordinal, 0 the attacker itself
};

// A unit that was bought for a plan and is still to be put on the map.
struct AIPlanPendingType {
    UnitType* type = nullptr;
    int32_t mode = 0;  // of the composition's member that it fills
};

// What a saved plan names, until the world is loaded.
struct PlanReferences {
    struct Point {
        bool present = false;
        bool copy = false;  // of the table of border points
        uint64_t key = 0;
    };
    Point target, wait, deployment;
    std::vector<uint32_t> members;
    uint32_t specificTarget = 0;
};

using PlanNeeds = std::vector<const AIGroupMember*>;

// One group of a computer player: a composition with the units that fill it, its places and its targets.
struct AIPlan {
    // The creator gives it its ID and puts it into the strategy's list.
    AIPlan(AIStrategy& strategy, const AIGroupComposition* composition, int planType);
    AIPlan(const AIPlan&) = delete;
    AIPlan& operator=(const AIPlan&) = delete;

    // Its block in a saved game. The reader is behind the word Plan, and gives null when the composition is unknown;
    // the version is that of the section's point keys.
    void Write(FileStruct& file) const;
    static std::unique_ptr<AIPlan> Read(AIStrategy& strategy, Parser& reader, int keyVersion);

    AIStrategy* Strategy;
    int32_t Player;
    const AIGroupComposition* Composition;
    int32_t plan_type;
    int64_t ID = 0;
    int64_t Parent = 0;          // ID of the plan that it is linked to; 0 none
    bool ListsReleased = false;  // retired: missions may still point at it

    std::vector<Unit*> Members;  // in the order in which they joined
    Unit* Leader = nullptr;
    bool LeaderIsPrimary = false;  // of the type that leads the composition

    // ---- Places ----
    const AIPoint* Target = nullptr;  // what it attacks from, or patrols
    const AIPoint* Wait = nullptr;
    const AIPoint* Deployment = nullptr;  // where its units appear
    bool NeedChangeTheTarget = false;     // chosen anew when it can attack again
    bool NeedNewPoints = false;           // chosen anew by the next update, whatever the plan is doing
    bool NeedRecharge = false;
    int32_t Region = -1;
    bool SpecificDestination = false;  // it goes to SpecificPoint instead of its places
    GlobePoint SpecificPoint;
    int32_t RetreatingToRegion = -1;
    int32_t ForceRedeploymentForAttack = -1;  // the region for whose invasion its members are free
    PlanDestination MissionDestination;

    // ---- Targets. The lists last for one update ----
    Unit* SpecificTarget = nullptr;
    std::vector<AITargetEntry> PrimaryCandidates;
    std::vector<AITargetEntry> SecondaryCandidates;
    std::vector<AITargetEntry> ChosenTargets;
    std::vector<AITargetEntry> AttackTargets;  // of the attack orders that its units have
    bool PrimaryTargetsPresent = false;
    bool AttackingCity = false;
    MissileType* NeededMissile = nullptr;  // what the last choice of weapons lacked

    // ---- What it lacks ----
    bool BuildRequestsValid = false;
    PlanNeeds MissingEntries;   // required members, or guests of slots that are fairly full
    PlanNeeds HostedNeedsMost;  // guests of slots that are mostly empty
    PlanNeeds HostedNeedsAll;   // guests of empty slots
    PlanNeeds MissingOptionalEntries;
    std::vector<AIPlanPendingType> PendingTypes;
    bool Assembled = false;
    bool UnitsLacking = false;  // a leader could be had, but not all that it needs
    bool OnceAssembled = false;
    bool MinRequired = false;
    bool Optional = false;
    bool Obsolete = false;
    bool Disband = false;  // it can never be completed: the next planning retires it
    bool Dynamic = false;  // made for a need of the moment, not by the strategy's definition
    int32_t BuildCount = 0;
    int32_t Priority = 0;

    // ---- Transport ----
    std::vector<TransportOrder*> TransportOrders;  // that carry it, or that it serves in this order
    int32_t TransportSuggestion = 1;               // above 0: asks for a lift even where it could walk
    float TransportCutOffTime = NoEstimate;        // a lift that takes longer is not worth it
    bool TransportSettled = false;
    int32_t TransportJobIndex = -1;

    PlanReferences Loaded;
};

// The plans that one pass has met. Never walked, as its order differs from run to run.
using PlanSet = std::unordered_set<const AIPlan*>;

// The plan that holds a unit, or null.
AIPlan* GetPlan(const Unit& unit);
void SetPlan(Unit& unit, AIPlan* plan);
