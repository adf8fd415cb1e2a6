#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "warplan/sub_plan.h"

struct AtlasSprite;
struct SubPlanPanelState;

constexpr int PlanSlotCount = 5;
constexpr int PlanIconCount = 13;  // skin elements from Planner_Icon_Nuclear on
constexpr int NoPlanIcon = -1;

// What the player prepares under one name and starts with one click.
struct StrategicPlan {
    static constexpr size_t MaxNameLength = 127;

    StrategicPlan();  // with the first icon that no plan has, and one sub-plan
    ~StrategicPlan();

    std::string Name;  // empty: that of its icon
    int32_t Icon = NoPlanIcon;
    int32_t ReplanCountdown = 0;                            // steps of the main thread
    mutable std::shared_ptr<SubPlanPanelState> PanelState;  // made when it is first shown
    std::vector<std::unique_ptr<PlayerAISubPlan>> SubPlans;
    bool DetailedView = false;

    void CopyFrom(const StrategicPlan& other);  // how it is shown stays
    bool Read(Parser& reader);                  // behind the head of its section
    void Write(FileStruct& file, bool withRunState) const;

    std::string GetDisplayName() const;
    void Rename(const std::string& typed);  // the name of its icon stays no name
    bool NeedsDetailedView() const;
    void UpdateDetailedView() { DetailedView = DetailedView && NeedsDetailedView(); }

    bool Has(const PlayerAISubPlan* subPlan) const;
    bool IsRunning() const;
    bool IsAtRest() const;      // nor is it about to start
    float GetTimeLeft() const;  // of its longest wave, in game time; -1 without one
    void CommandAll(PlayerAISubPlan::Order command);
    void StopAll(bool replan);
    // Plans may share units, whose planned orders are those of the plan that prepared them last.
    bool HasPrepared(const Unit& unit) const;
    // On the map, for a frame, unless it runs. Those that another plan has prepared since are planned anew first.
    void HighlightAttackers();
};

// The local player's plans. Main thread only.
struct StrategicPlanTable {
    std::array<std::unique_ptr<StrategicPlan>, PlanSlotCount> Slots;  // may have holes
    StrategicPlan* HoveredPlan = nullptr;
    // A plan at rest is edited in its slot, where it is planned with what is edited. Of one that runs a copy is.
    StrategicPlan* OpenPlan = nullptr;
    int OpenSlot = 0;
    std::unique_ptr<StrategicPlan> Aside;  // that copy, or the plan at rest as it was; null for a new one

    std::vector<StrategicPlan*> List() const;  // in the order of their slots
    std::vector<StrategicPlan*> ListWithAside() const;
    bool EditsCopy() const { return OpenPlan && OpenPlan == Aside.get(); }
    PlayerAISubPlan* FindEditedCopy(const PlayerAISubPlan& part) const;  // null without one
    void EditInSlotAtRest();                                             // once the plan has ended
    StrategicPlan* GetShownPlan() const { return OpenPlan ? OpenPlan : HoveredPlan; }
};
extern StrategicPlanTable ThePlans;

int GetPlanSlotIndex(const StrategicPlan& plan);
// The plan that will replace the unit's orders by those of its next wave; null without one.
const StrategicPlan* FindPlanWithWaveFor(const Unit& unit);
// Among its attackers, whether or not there still is such a group.
bool IsSelectionGroupInPlan(int number);
void RenumberSelectionGroupInPlans(int before, int now);  // the same units have another key
std::array<bool, PlanIconCount> MarkFreeIcons();
void DeletePlanSlot(StrategicPlan& plan);  // later plans move up
