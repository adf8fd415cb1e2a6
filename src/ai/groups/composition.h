#pragma once

#include <array>
#include <cstdint>
#include <limits>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "rules/placement_categories.h"
#include "state/player.h"
#include "state/unit_type_list.h"

class Parser;
struct AIGroupComposition;
struct WeaponConfig;

// Per-type tables go by GetGlobalTypeIndex. The companions of missiles lie beyond them.
constexpr int AITypeTableSize = 256;

enum AIPlacementFlag : uint16_t {
    PlaceSelf = 0x1,
    PlaceDistant = 0x2,
    PlaceClosest = 0x4,
    PlaceFree = 0x8,
    PlaceFarFromBorder = 0x10,
    PlaceFullCover = 0x20,
    PlaceFollow = 0x40,
    PlaceSafe = 0x80,
    PlaceByDefenceGroup = 0x100,
    PlaceNoNegative = 0x200,
};

// A kind of point, and how one of them is chosen.
struct AIPlacement {
    int32_t category = PlacementNotSet;
    uint16_t flags = 0;
    uint32_t followMask = 0;    // support types
    int32_t defenceGroup = -1;  // -1 none

    bool IsSet() const { return category != PlacementNotSet; }
    bool Has(AIPlacementFlag flag) const { return flags & flag; }
};

// How a group's placement changes while a mission builds up.
struct AIPositioning {
    enum Kind { None, Border, SafeBorder, Dynamic, Add, Block };
    Kind kind = None;
    AIPlacement placement;  // Dynamic: takes the place of the group's; Add: its flags and follow mask join the group's
};

// One group that a strategy asks for.
struct AIGroupEntry {
    const AIGroupComposition* composition = nullptr;
    std::vector<AIGroupEntry> alternatives;  // the same entry with other compositions
    AIPlacement placement;                   // when set, it takes the place of the composition's
    AIPositioning positioning;
};
using AIGroupList = std::vector<AIGroupEntry>;

// One place in a group, and the unit types that may fill it, best first.
struct AIGroupMember {
    enum Mode { Optional = 0, Required = 1, Leader = 2, Hosted = 3 };
    std::vector<UnitType*> types;
    Mode mode = Required;

    bool IsRequired() const { return mode != Optional; }
    UnitType* FindAvailableType(int player) const;
    UnitType* GetPreferredType(int player) const;  // the last one when none is available
    UnitType* GetLastType() const { return types.empty() ? nullptr : types.back(); }
    bool AcceptsType(const UnitType& type) const;  // in any of its forms
};
// A lone type as a member, in mode Hosted. It lasts as long as the compositions.
const AIGroupMember& GetSingleTypeMember(const UnitType& type);

enum class AttackStrategy { Lazy, Immediate, Defence, NotSet };

// What a group makes of targets of one type.
struct AITargetRule {
    float Priority = 1;
    float CutOff = 0;         // scores up to this are not worth an attack
    float Fade = 0.02f;       // what is left of a target's score once it has an attacker
    uint8_t attackTypes = 0;  // PlanAttackKind bits
    AttackStrategy strategy = AttackStrategy::NotSet;
    float MaxDist = 1000;  // km
    int32_t Max = std::numeric_limits<int32_t>::max();
};

enum AITransportKind : uint8_t { AirTransportKind = 2, SeaTransportKind = 4, SubwaterTransportKind = 8 };
constexpr uint8_t BySeaOrLand = 5;  // what ships are asked for

struct AIWeaponListEntry {
    WeaponConfig* config = nullptr;
    UnitType* type = nullptr;  // that carries it
};
using AIWeaponList = std::vector<AIWeaponListEntry>;
using AICompositionList = std::vector<const AIGroupComposition*>;

// The recipe of one kind of force. All computer players share it.
struct AIGroupComposition {
    enum DistanceKind { WeaponDistance, RadarDistance, FlightDistance };
    static constexpr int PatrolSlots = 5;

    std::string name;
    int32_t index = 0;                   // in AICompositions: passes keep their marks in a vector of their own
    std::vector<AIGroupMember> members;  // never empty
    int32_t leaderIndex = -1;

    AIPlacement PlacementType;
    std::vector<int32_t> AlternativePlacement;
    AIPlacement WaitType;
    AIPlacement AttackType;
    std::array<AIPlacement, PatrolSlots> PatrolType;
    AIGroupEntry ownEntry;  // for those who expect an entry

    const AIGroupComposition* LinkTo = nullptr;
    AICompositionList AirTransport, SeaTransport, SubwaterTransport;
    AICompositionList compatible;  // those that can stand in for this one
    AICompositionList SupportedBy;
    uint8_t transportRoles = 0;  // the kinds of transport for which others name it

    bool CanOccupy = false;
    bool CanAquireOptionalsFromExisting = false;
    bool CanJoinAnotherPlanWithSameDestination = false;
    bool CanDetachOptionals = true;
    bool ChangePositionAfterAttack = false;
    bool AvoidContact = false;

    std::array<AITargetRule, AITypeTableSize> targets;
    std::array<float, AITypeTableSize> avoidContactAngles{};
    float PriorityDivider = 50;
    int32_t MaxTargets = 1;
    int32_t extraMissiles = 0;
    UnitTypeCountList returnConditions;  // last written first
    UnitType* DistanceFrom = nullptr;
    DistanceKind DistanceType = WeaponDistance;
    std::vector<Technology*> ObsoleteIfTech;

    // By player; its plan job makes them anew when it has learnt something.
    mutable ByPlayer<AIWeaponList> targetWeapons;
    mutable ByPlayer<AIWeaponList> cityWeapons;

    const AIGroupMember* LeaderMember() const { return leaderIndex < 0 ? nullptr : &members[leaderIndex]; }
    const AIGroupMember& LeadingMember() const { return members[leaderIndex < 0 ? 0 : leaderIndex]; }
    bool LeaderAcceptsType(const UnitType& type) const { return LeadingMember().AcceptsType(type); }
    // A type beyond the tables has priority 0 and no distance.
    const AITargetRule& Target(const UnitType& type) const;
    float AvoidContactAngle(const UnitType& type) const;
    bool IsObsoleteFor(int player) const;
};

// In the order of the file.
const AICompositionList& AICompositions();
const AIGroupComposition* FindAIGroupCompositionByName(std::string_view name);  // letter case counts

// The support, nuclear and defence types and the compositions. After the unit types.
void LoadAIDefinitions();
void FreeAIDefinitions();
// The words that may follow a category.
void ReadAIPlacementOptions(Parser& reader, AIPlacement& placement);
void ReadAIPositioning(Parser& reader, AIPositioning& positioning);

// ---- Questions about compositions ----

// Appends those not yet in the list whose leader is of the type, or hosts it if it can't act alone.
void CollectCompositionsLedByType(const UnitType& type, AICompositionList& compositions);
bool IsCompatibleComposition(const AIGroupComposition& standIn, const AIGroupComposition& wanted);
bool CanCompositionCarry(const AIGroupComposition& carrier, const AIGroupComposition& cargo, int player, int kinds);
AICompositionList FindTransportCompositions(const AIGroupComposition& cargo, int player, int kinds);
float GetCompositionHangarCapacity(const AIGroupComposition& composition, int player);
const AIGroupComposition* PickLargestCapacityComposition(const AICompositionList& compositions, int player);
float GetCarriableHangarSpace(const AIGroupComposition& carrier, int player, const AIGroupComposition& cargo);
int64_t EstimateCompositionBuildTicks(const AIGroupComposition& composition, int player);
int32_t GetCompositionDistanceRange(const AIGroupComposition& composition, int player);  // km
float GetCompositionReferenceRange(const AIGroupComposition& composition, int player);   // km
void BuildAllCompositionWeaponLists(int player);
