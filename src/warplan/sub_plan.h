#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "warplan/gathering.h"
#include "warplan/group_collection.h"

struct StrikeComputation;
struct WeaponConfig;

enum SubPlanType : int32_t { StrikePlan = 0, OccupationPlan = 1, HomeOccupationPlan = 2 };

constexpr float UnlimitedPlanRange = 20000;  // km

// Why nothing is to be struck or taken.
enum class StrikeObstacle {
    None,
    NoAttackers,
    AttackersTaken,
    AttackersLeftOut,
    NoTargets,
    AllUnderAttack,
    NoWeapons,
    OtherWeapons,
    OutOfReach,
    NoMissiles,
    AttackersAboard,
    WeaponsBanned,
    NoRegion,
    AttackersInOtherPart,  // of the same plan
    TargetsBesieged,       // by our own side
    GroupGone,             // of attackers
    HarmlessShells,        // guns alone, against cities
    NoCities,              // to take
    TargetsUnderTreaty,    // all of them, for a while
    LandStays,             // no region changes hands in this war
    TooNear                // for all that could strike
};

// What the player sets of a sub-plan.
struct SubPlanSettings {
    SubPlanSettings();

    int32_t PlanType = StrikePlan;
    PlayerAIGroupCollection Attackers;
    PlayerAIGroupCollection Targets;
    std::vector<int16_t> RegionsToDefendFrom;  // only kept
    PlayerSet EnemyBitscale;
    bool ExcludeAllies = true;
    bool IncludeEnemies = false;  // whoever is at war with the local player
    bool AllowNuclear = true;
    bool AllowSpecial = true;
    bool InternalSync = true;             // the strikes of each unit arrive together
    bool SimultaneousDestruction = true;  // with it, those of all units do
    bool AutoContinue = true;             // wave follows wave
    bool SaturateAttack = false;          // targets are struck again while missiles are left
    bool RebuildWarhead = false;
    bool SelectBestConfig = false;
    bool SuicideAttack = false;  // aircraft keep no fuel for the way back
    float MaxPlanRange = UnlimitedPlanRange;

    bool operator==(const SubPlanSettings&) const = default;
    PlayerSet GetTargetPlayerMask() const;
    PlayerSet GetPlayersAimedAt() const;  // also those whom a treaty protects for a while
    bool IsUnitTypeEligible(const UnitType& type, bool attackerSide) const;
    bool AllowsWeapons(const WeaponConfig& config) const;
    bool IsWithinRange(float km) const { return km <= MaxPlanRange || MaxPlanRange >= UnlimitedPlanRange; }
    void ApplyPlanType(bool resetPlayers);  // after a change of the type
    void StrikeAtOnce() { InternalSync = SimultaneousDestruction = false; }
    bool IsComplex() const;  // more than the simple form can show
    GatheredUnits GatherAttackerPreview() const;
    GatheredUnits GatherTargetPreview() const;
    // Some of these attackers, as what carries them isn't chosen.
    bool LeavesAboard(const UnitTypeCountList& attackers) const;
};

// One part of a strategic plan. It is carried out in waves, each of which goes through these states:
//   Idle       Command prepares it: for the player, for the plan's upkeep, or in Tick when the wave before is over;
//   Requested  DispatchPlanning queues a strike, and works out an occupation itself;
//   Queued     the planner's thread computes the strike, the only step that isn't the main thread's;
//   Computed   Poll makes planned orders of the result, and carries out the PendingCommand: Start sends them.
struct PlayerAISubPlan : SubPlanSettings {
    enum State { Idle, Requested, Queued, Computed };
    enum Order {
        NoCommand = 0,
        Start = 1,     // sends the planned orders
        Refresh = 2,   // plans anew from nothing
        Restart = 3,   // the same, then starts
        Continue = 4,  // plans on, then starts
        Replan = 5,    // plans on
    };

    PlayerAISubPlan() = default;
    PlayerAISubPlan(const PlayerAISubPlan& other) : SubPlanSettings(other) {}  // at rest
    PlayerAISubPlan& operator=(const PlayerAISubPlan&) = delete;
    ~PlayerAISubPlan() { ResetRun(); }

    // The wave that runs. Times are game time.
    std::vector<Unit*> Attacker;
    std::vector<Unit*> Target;
    std::vector<Unit*> CurrentTarget;  // under attack
    float Duration = -1;
    float Elapsed = 0;  // below 0 until it may begin
    bool Started = false;
    int64_t StartTick = 0;

    State ComputeState = Idle;
    Order PendingCommand = NoCommand;  // waits for the computation
    StrikeObstacle Obstacle = StrikeObstacle::None;
    std::string HolderName;  // of the plan that has taken the attackers
    std::shared_ptr<StrikeComputation> Computation;

    const PlayerAISubPlan* Original = nullptr;  // of a part that is edited while its plan runs

    // The view of the planner's map. A zoom below 1 has not been fitted yet.
    float PreviewZoom = 0;
    Vec2 PreviewPan;

    void Read(Parser& reader);  // behind the word PlayerAISubPlan
    void ReadWaveTime(Parser& reader);
    void ReadUnitLists(Parser& reader);
    void Write(FileStruct& file, bool withUnits) const;
    void StampUnits(int slot, int64_t stamp) const;

    bool IsAboutToStart() const {
        return PendingCommand == Start || PendingCommand == Restart || PendingCommand == Continue;
    }
    bool IsAtRest() const { return !Started && !IsAboutToStart(); }
    bool IsHeldBack() const { return Started && Elapsed < 0; }
    void Command(Order command);
    void Prepare();
    void DispatchPlanning();
    bool Poll();  // applies a finished computation; true when it is idle
    void Tick(float dt);
    void Stop(bool replan);
    void ReleaseLeftOut(int slot);                 // whom the player has taken out of that plan
    void ChangeTo(const SubPlanSettings& edited);  // all that were sent stand down, and the next wave is planned
    void ResetRun();                               // gives up the computation and forgets all units
    void EndWave();
};
