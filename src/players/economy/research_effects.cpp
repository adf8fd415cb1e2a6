/*
 * Finds the technology that is due in a player's queue, pays for it and carries out what its
 * completion changes. AddResearchPoints only reports that it is paid for; CompleteResearch
 * finishes it in the head world, while another world keeps it just short of complete.
 * ApplyResearchedTechnology makes the changes in play for a result that is already recorded.
 * Progress has to be recorded before these changes, because the loadout check compares present
 * research with a supposed one that lacks the technology. The last functions count and write a
 * technology's tree.
 */
#include "players/economy/research_effects.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "core/memory/bit_stream.h"
#include "core/threads/world_slot.h"
#include "net/senders.h"
#include "rules/missiles/missile_list.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/technologies/research_supposition.h"
#include "rules/units/hosting.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "rules/weapons/weapon_config.h"
#include "seams/leaders.h"
#include "seams/scripts.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/technology.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/contacts/contacts.h"
#include "units/hosting/supply.h"
#include "units/movement/motion.h"

// Spends research points, and changes everything in play that a finished technology changes.

namespace {

// Numbers of the event log's texts.
enum ResearchEvent { LastResearchedEvent = 2101, ResearchedEvent = 2102, ObtainedEvent = 2103 };

// What research completes in the reference world waits there for the message that makes it complete.
constexpr float WaitingShare = 0.99f;

template <class Visit>
void ForEachUnitOf(int player, Visit&& visit) {
    for (const UnitNode& node : GetCurrentWorld()->units)
        if (node.unit->Owner == player) visit(*node.unit);
}

// A host that keeps its type still passes the technology on, so guests of guests are reached at
// any depth.
void ChangeTypeWithGuests(Unit& unit, const Technology& technology) {
    if (unit.Type->ChangeTypeOnTech == &technology) ChangeType(unit, unit.Type->ChangeTypeOnTechTarget);
    for (const HostedEntry& hosted : unit.Hosted)
        if (hosted.unit) ChangeTypeWithGuests(*hosted.unit, technology);
}

// ---- Weapons ----

bool HasWeapons(const WeaponConfig* config) {
    return config && (!config->Missiles.empty() || !config->Variants.empty());
}

// A unit keeps its loadout unless that is none, the standard one or empty.
bool MayBeReplaced(const WeaponConfig* config) { return !config || config->Default || !HasWeapons(config); }

// Whether the technology makes another loadout the best for the type.
bool ChangesPreferredConfig(const Technology& technology, const UnitType& type, int player) {
    // Needs the technology to count as researched already: the present choice is the one after it,
    // and the one before is found by supposing it missing.
    const WeaponConfig* after = GetPreferredWeaponConfig(type, player, nullptr);
    const MissileList weaponsAfter = GetMissilesForPlayer(*after, player);
    const WeaponConfig* before;
    MissileList weaponsBefore;
    {
        // The supposition ends at the closing brace, so the earlier loadout and its missiles are
        // both fetched inside.
        const ResearchSupposition without{.missing = {&technology}};
        SupposeResearch suppose(without);
        before = GetPreferredWeaponConfig(type, player, nullptr);
        weaponsBefore = GetMissilesForPlayer(*before, player);
    }
    // A standard loadout with nothing buildable can stay the same object and still differ in
    // missiles or variants, so these are compared too. In this case a former loadout that was
    // armed and not standard speaks against replacing.
    if (after->Default && !FindBuildableMissile(*after, player) &&
        (after != before || !MissileListsEqual(weaponsAfter, weaponsBefore) ||
         HasVariantForTechnology(*after, &technology)))
        return before->Default || !HasWeapons(before);
    // Otherwise only the step from no weapons to some counts; one armed loadout after another
    // gives false.
    return HasWeapons(after) && !HasWeapons(before);
}

int CountAvailableConfigs(const UnitType& type, int player) {
    return static_cast<int>(
        std::count_if(type.WeaponConfigs.begin(), type.WeaponConfigs.end(),
                      [&](const WeaponConfig& config) { return IsAvailableToPlayer(config, player); }));
}

// The loadout that guests of the type take.
const WeaponConfig* GetGuestConfig(const Unit& host, const UnitType& guest) {
    // Null means that no loadout is set for these guests, which MayBeReplaced takes as free to
    // replace.
    for (const GuestConfig& entry : host.HostedConfigs)
        if (entry.type == &guest && entry.config) return entry.config;
    return nullptr;
}

// The reference world does the same when the message arrives. While a game is set up, every peer does it by itself.
void Rearm(Unit& unit, WeaponConfig* config) {
    const bool inHeadWorld = InHeadWorld();
    SetWeaponConfig(unit, config, true, !inHeadWorld);
    if (inHeadWorld) RequestUnitWeaponConfig(unit, nullptr, config);
}

void RearmGuests(Unit& host, UnitType& guest, WeaponConfig* config) {
    SetHostedTypeWeaponConfig(host, &guest, config);
    if (InHeadWorld()) RequestUnitWeaponConfig(host, &guest, config);
}

// The weapons aboard stay, and are handled as the loadout now says.
void RefreshSettings(Unit& unit) {
    RefreshLoadedWeaponSettings(unit);
    if (InHeadWorld()) RequestUnitWeaponConfig(unit, nullptr, nullptr);
}

// ---- Completion ----

// Everything that the finished technology changes in the calling thread's world.
void ChangeWhatIsInPlay(const Technology& technology, int player) {
    // Types change first, so that the loadout functions work on the types the units have
    // afterwards.
    ChangeUnitTypesOfUnits(technology, player);
    ChangeUnitTypesInQueue(technology, player);
    ChangeUnitTypesInReserve(technology, player);
    UpdateWeaponConfigsAfterResearch(technology, player);
    RefreshWeaponConfigVariants(technology, player);
}

// Takes it off the queue; gives whether nothing is left to research now.
bool RemoveFromQueue(std::vector<Technology*>& queue, const Technology& technology) {
    // A technology that was not queued gives false even if the queue is empty. This happens with
    // prerequisites, which are researched for a queued technology without having to stand in the
    // queue themselves.
    auto found = std::find(queue.begin(), queue.end(), &technology);
    if (found == queue.end()) return false;
    queue.erase(found);
    return queue.empty();
}

void ShareWithAllies(Technology& technology, int player, bool obtainedAnotherWay) {
    for (int ally = 0; ally < PlayerCount; ally++) {
        if (ally == player || !IsAlliedWith(player, ally) || IsTechnologyResearched(technology, ally)) continue;
        // An ally first gets what he lacks on the way: if A and B come before C, they are
        // completed in turn and C last. Should FindNextPrerequisite give the same one twice, the
        // loop stops instead of running forever. Sharing is off in these calls, so an ally's
        // completion starts no round of its own.
        const Technology* last = nullptr;
        for (Technology* next = FindNextPrerequisite(technology, ally); next != &technology && next != last;
             next = FindNextPrerequisite(technology, ally)) {
            CompleteResearch(*next, ally, obtainedAnotherWay, false);
            last = next;
        }
        CompleteResearch(technology, ally, obtainedAnotherWay, false);
    }
}

// Full progress is recorded before the steps that depend on it: projected values, types, loadouts
// and contacts. Sharing comes last, when the player's own completion is through.
void CompleteInHeadWorld(Technology& technology, int player, bool obtainedAnotherWay, bool shareWithAllies) {
    PlayerWorldState& state = GetCurrentWorld()->players[player];
    NoteResearchDone(player);
    if (technology.resetBlockedZoneMask) ClearBlockedZones(player, technology.resetBlockedZoneMask);
    SetTechnologyProgress(technology, player, technology.points);
    RecomputeProjectedValues(player);
    // Sent on its own, because the queue sent after the removal no longer holds the technology.
    Tell(ResearchQueue{player, {&technology}});
    bool queueEmpty = RemoveFromQueue(state.CurrentResearch, technology);
    Tell(ResearchQueue{player, state.CurrentResearch});
    // Obtained outranks last researched, even when the queue has just become empty.
    if (!PlayerTable[player].AI)
        SendEventNotifyTech(player,
                            obtainedAnotherWay ? ObtainedEvent
                            : queueEmpty       ? LastResearchedEvent
                                               : ResearchedEvent,
                            &technology, 0);
    ChangeWhatIsInPlay(technology, player);
    ResetContactsAfterResearch(&technology, player);
    PostTechnologyEvent(-1, ScriptEventTechnologyResearched, &technology, player);
    PostTechnologyEvent(player, ScriptEventTechnologyAvailable, &technology, player);
    if (shareWithAllies && AllianceHasPolicy(player, PolicyInstantResearchSharing))
        ShareWithAllies(technology, player, obtainedAnotherWay);
}

}  // namespace

// The result can be a prerequisite of the queued technology. A queued one whose next step is not
// available yet is passed over for the one behind it, so research need not stand still.
Technology* FindResearchUnderWay(int player) {
    for (Technology* queued : GetCurrentWorld()->players[player].CurrentResearch) {
        Technology* next = queued ? FindNextPrerequisite(*queued, player) : nullptr;
        if (next && TicksUntilAvailable(*next) == 0) return next;
    }
    return nullptr;
}

// Only reports a technology that is paid for; the caller has to complete it. When nothing is due,
// the points are not used.
Technology* AddResearchPoints(int player, float points) {
    WorldState& world = *GetCurrentWorld();
    std::vector<Technology*>& queue = world.players[player].CurrentResearch;
    while (!queue.empty() && queue.front() && IsTechnologyResearched(*queue.front(), player))
        queue.erase(queue.begin());
    Technology* underWay = FindResearchUnderWay(player);
    if (!underWay) return nullptr;
    if (player == LocalPlayer) AddLocalResearchPoints(world, points);

    Technology& technology = *underWay;
    float factor = GetTechLevelCostMultiplier(player, technology);
    float progress = GetProgress(technology, player);
    // Progress is kept in the technology's own points, and the factor turns these into the
    // player's price. With 100 points, progress 40 and factor 1.5, 90 are missing: 30 paid raise
    // progress to 60, and 90 or more finish it.
    float missing = (technology.points - progress) * factor;
    if (points < missing) {
        SetTechnologyProgress(technology, player, progress + points / factor);
        return nullptr;
    }
    // What is left over goes into this counter and not into another technology.
    if (player == LocalPlayer) world.localResearchPoints = points - missing;
    return &technology;
}

// Outside the head world a technology of 200 points is set to 198 and so stays unfinished. In
// either case it is no longer the one wanted from spying.
void CompleteResearch(Technology& technology, int player, bool obtainedAnotherWay, bool shareWithAllies) {
    WorldState& world = *GetCurrentWorld();
    if (world.isHead)
        CompleteInHeadWorld(technology, player, obtainedAnotherWay, shareWithAllies);
    else
        SetTechnologyProgress(technology, player, technology.points * WaitingShare);
    Technology*& wanted = world.players[player].SpecificTechToSpy;
    if (wanted == &technology) wanted = nullptr;
}

// Expects the progress to be recorded already, and renews the projected values before anything in
// play changes.
void ApplyResearchedTechnology(Technology& technology, int player) {
    RecomputeProjectedValues(player);
    CopyProjectedValuesToHeadWorld();
    ChangeWhatIsInPlay(technology, player);
    if (InHeadWorld()) ResetContactsAfterResearch(&technology, player);
}

void ChangeUnitTypesOfUnits(const Technology& technology, int player) {
    ForEachUnitOf(player, [&](Unit& unit) { ChangeTypeWithGuests(unit, technology); });
    // Withdrawn units stand in a list of their own and are visited separately.
    for (Unit* withdrawn : StateOf(player).DisassembledUnits) ChangeTypeWithGuests(*withdrawn, technology);
}

void ChangeUnitTypesInQueue(const Technology& technology, int player) {
    WorldState& world = *GetCurrentWorld();
    ConstructionQueue& queue = world.players[player].Construction;
    bool changed = false;
    for (ConstructionItem& item : queue) {
        if (!item.unitType || item.unitType->ChangeTypeOnTech != &technology) continue;
        UnitType* successor = item.unitType->ChangeTypeOnTechTarget;
        float oldCost = GetTotalProductionCost(*item.unitType, player);
        float newCost = GetTotalProductionCost(*successor, player);
        // An item's price is a hundredth of the production cost, and the paid share is kept: when
        // the cost goes from 400 to 600, an item with 2 of 4 left gets 3 of 6. With an old cost of
        // zero the remainder stays as it is.
        item.totalCost = newCost * 0.01f;
        if (oldCost > 0) item.remainingCost *= newCost / oldCost;
        item.unitType = successor;
        changed = true;
    }
    if (changed) SendConstructionQueue(player, queue, false, !world.isHead);
}

void ChangeUnitTypesInReserve(const Technology& technology, int player) {
    WorldState& world = *GetCurrentWorld();
    for (UnitTypeCountNode& entry : world.players[player].AvailableUnits) {
        if (entry.type->ChangeTypeOnTech != &technology) continue;
        // The old type is kept for the messages, since the entry already has the new one. Three
        // units give three additions of the new type, then three removals of the old.
        UnitType* old = std::exchange(entry.type, entry.type->ChangeTypeOnTechTarget);
        if (!world.isHead) continue;
        for (int i = 0; i < entry.count; i++) Tell(ReserveChange{.player = player, .unitType = entry.type, .count = 1});
        for (int i = 0; i < entry.count; i++) Tell(ReserveTaken{.unitType = old, .player = player});
    }
}

void UpdateWeaponConfigsAfterResearch(const Technology& technology, int player) {
    // Worked out once per type, as the answer depends on type and player but not on the unit.
    // Types without loadouts stay false.
    std::vector<bool> changed(GetUnitTypeCount());
    for (UnitType* type : UnitTypes())
        if (!type->WeaponConfigs.empty())
            changed[GetUnitTypePoolIndex(*type)] = ChangesPreferredConfig(technology, *type, player);
    auto isChanged = [&](const UnitType& type) { return changed[GetUnitTypePoolIndex(type)]; };

    ForEachUnitOf(player, [&](Unit& unit) {
        UnitType& type = *unit.Type;
        if (isChanged(type) && MayBeReplaced(unit.ConfigUsed) &&
            (CanReachWeaponStockpile(unit) || (!unit.Host && CountAvailableConfigs(type, player) <= 1)))
            Rearm(unit, GetPreferredWeaponConfig(type, player, nullptr));
        // Guests are judged by their own type, whether or not the host itself is rearmed.
        for (int slot = 0; slot < type.HostingSlotCount; slot++)
            for (const UnitTypeCountNode& node : type.HostingLists[slot]) {
                UnitType& guest = *node.type;
                if (isChanged(guest) && MayBeReplaced(GetGuestConfig(unit, guest)))
                    RearmGuests(unit, guest, GetPreferredWeaponConfig(guest, player, nullptr));
            }
    });
}

void RefreshWeaponConfigVariants(const Technology& technology, int player) {
    ForEachUnitOf(player, [&](Unit& unit) {
        if (!unit.ConfigUsed || !HasVariantForTechnology(*unit.ConfigUsed, &technology)) return;
        // The settings are renewed even when the missiles aboard cannot be exchanged.
        RefreshSettings(unit);
        // Old missiles are given up only when there are new ones to take their place.
        if (CanReachWeaponStockpile(unit) && HasMissilesForWeaponConfig(unit, *unit.ConfigUsed, nullptr))
            Rearm(unit, unit.ConfigUsed);
    });
}

// Groups have no progress of their own, and nobody finds what was removed.
static bool IsInResearchTree(const Technology& technology, bool asRoot) {
    return (technology.points > 0 || asRoot) && !IsRemoved(technology);
}

// Stops once most is passed, which saves walking a large tree. With most 2, a root and three
// single prerequisites, all with points, the count goes 1, 2, 3 and the last prerequisite is not
// visited. A technology reached by two ways counts twice, as WriteResearchTree also writes it
// twice.
int CountResearchTreeEntries(const Technology& technology, int most, bool countRoot) {
    int count = IsInResearchTree(technology, countRoot);
    for (const TechnologyLink& link : technology.prerequisites)
        if (count <= most) count += CountResearchTreeEntries(*link.technology, most - count, false);
    return count;
}

// Uses the same order and test as CountResearchTreeEntries, so a count that stayed within its
// limit fits what is written, provided the root flag is the same.
void WriteResearchTree(BitStream& stream, const Technology& technology, int player, bool writeRoot) {
    if (IsInResearchTree(technology, writeRoot)) {
        stream.WriteUInt16(technology.uid);
        stream.WriteFloat(GetProgress(technology, player));
    }
    for (const TechnologyLink& link : technology.prerequisites)
        WriteResearchTree(stream, *link.technology, player, false);
}
