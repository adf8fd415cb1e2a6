/*
 * Carries what a player sets for his economy, espionage, research and DEFCON, and the intelligence
 * he gains or shares. A request function passes the choice to TellOrAsk, Answer applies or refuses
 * it and tells the outcome, and Apply writes it into the current world. Shares, espionage and
 * research are also noted in LocalChoicesOnTheWay when they go out as requests, so that an answer
 * to an older choice does not undo a newer one. Research goes furthest: finished technologies also
 * refresh projected values and the ranges of units.
 */
#include "net/messages/player_settings.h"

#include <algorithm>

#include "core/threads/world_slot.h"
#include "net/messages/construction.h"
#include "players/economy/economy.h"
#include "players/economy/espionage_actions.h"
#include "players/economy/research_effects.h"
#include "players/player_status.h"
#include "rules/espionage.h"
#include "rules/technologies/research.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "seams/plans.h"
#include "state/awaited_answers.h"
#include "state/player.h"
#include "state/technology.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/contacts/contacts.h"
#include "units/ranges/rings.h"

namespace {

void RefreshUnitAfterResearch(Unit& unit, int player) {
    if (unit.Owner == player) {
        RefreshWeaponRanges(unit);
        RebuildRadarRings(unit);
        if (player == LocalPlayer) ForgetCoverageEntries(unit);
    }
    // Stands outside the test of the owner, so that the player's units are also reached aboard a
    // carrier of someone else. Guests of guests follow by recursion.
    for (const HostedEntry& guest : unit.Hosted)
        if (guest.unit) RefreshUnitAfterResearch(*guest.unit, player);
}

void WriteQueue(BitStream& stream, const ResearchQueue& research) {
    stream.WriteUInt16(static_cast<uint16_t>(research.queue.size()));
    for (const Technology* technology : research.queue) {
        const int records = technology ? CountResearchTreeEntries(*technology, UINT8_MAX, true) : 0;
        // The number of records has to fit in one byte. A tree of 255 goes out whole; from 256 on
        // the technology goes alone, with a count of 1. An empty entry has a count of 0, and the
        // reader puts nothing in the queue for it.
        if (records > UINT8_MAX) {
            // Its own progress alone: the rest is no news.
            stream.WriteByte(1);
            stream.WriteUInt16(technology->uid);
            stream.WriteFloat(GetProgress(*technology, research.player));
            continue;
        }
        stream.WriteByte(static_cast<uint8_t>(records));
        if (technology) WriteResearchTree(stream, *technology, research.player, true);
    }
}

// Each technology stands in front of all that leads to it.
void ReadQueue(MessageForm& form, ResearchQueue& research) {
    uint16_t entries = 0;
    form(entries);
    // No queue is longer than the list of all technologies. A larger number makes the form
    // invalid, which also stops the loops below.
    form.Require(entries <= Technologies.all.size());
    for (int i = 0; i < entries && form.Valid(); i++) {
        uint8_t records = 0;
        form(records);
        for (int record = 0; record < records && form.Valid(); record++) {
            TechnologyLink& link = research.progress.emplace_back();
            form(link.technology);
            form(link.value);
            // The first record names the queued technology, the others bring progress alone. A
            // count of 5 adds one technology to the queue and five links to progress.
            if (record == 0) research.queue.push_back(link.technology);
        }
    }
}

constexpr MessageKind PlayerSettingKinds[] = {
    MessageRow<DivideOutput>("ID_SET_AP_SPLIT"),
    MessageRow<ChooseEspionage>("ID_ESPIONAGE_SETTINGS"),
    MessageRow<ResearchQueue>("ID_RESEARCH_UPDATE"),
    MessageRow<Intelligence>("ID_INTELLIGENCE_UPDATE", AuthorityMessage),
    MessageRow<TargetDefcon>("ID_SET_TARGET_DEFCON", BlockingMessage),
};

DivideOutput GetOutput(int player) { return {player, StateOf(player).APValue}; }

ChooseEspionage GetEspionage(int player) {
    const PlayerWorldState& state = StateOf(player);
    return {player, state.SpyingOn, state.SpyingTypeEnabledBitscale, state.SpecificTechToSpy};
}

}  // namespace

constexpr MessageFamily PlayerSettingMessages = PlayerSettingKinds;

// ---- How the output is divided ----

void DivideOutput::Apply() {
    // If the player sets A and then B before A is answered, the answer to A finds B newer.
    // Applying it would set his shares back to A until B is answered.
    if (IsLocalChoice(player) && LocalChoicesOnTheWay.shares.HasNewerThan(shares))
        return TakeAnswerUnseen(player, shares);
    NoteAnswer(player, EconomyChoice::Shares);
    SetAPDistribution(player, shares[0], shares[1], shares[2], false);
}

// With the shares go the queues that they pay for.
void DivideOutput::Answer(const MessageSender&) {
    // Comes first because everything told below is read back from the state. The others get the
    // shares as SetAPDistribution left them, not as they were asked for.
    Apply();
    Tell(GetOutput(player));
    SendConstructionQueue(player, StateOf(player).Construction, false, false);
    Tell(ResearchQueue{player, StateOf(player).CurrentResearch});
    Tell(GetEspionage(player));
}

void RequestAPSplit(int player) {
    const DivideOutput choice = GetOutput(player);
    // The request may be for another player, whose choices are not awaited here.
    if (IsRequest() && player == LocalPlayer) LocalChoicesOnTheWay.shares.Add(choice.shares);
    TellOrAsk(choice);
}

// ---- Espionage ----

void ChooseEspionage::Apply() {
    if (IsLocalChoice(player) && LocalChoicesOnTheWay.espionage.HasNewerThan({targets, kinds, wanted})) return;
    PlayerWorldState& state = StateOf(player);
    state.SpyingOn = targets;
    state.SpyingTypeEnabledBitscale = kinds;
    state.SpecificTechToSpy = wanted;
}
void ChooseEspionage::Answer(const MessageSender&) {
    Apply();
    Tell(*this);
}

void RequestEspionageSettings() {
    const ChooseEspionage choice = GetEspionage(LocalPlayer);
    if (IsRequest()) LocalChoicesOnTheWay.espionage.Add({choice.targets, choice.kinds, choice.wanted});
    TellOrAsk(choice);
}

void Intelligence::Form(MessageForm& form) {
    form.Player(receiver);
    form.Player(target);
    form(kind);
    bool copied = source >= 0;
    form(copied);
    if (copied) {
        // The source travels one higher, so player 0 goes out as 1. A 0 that is read becomes -1
        // and fails the check; Apply would take a negative source for an espionage result.
        uint8_t number = static_cast<uint8_t>(source + 1);
        form(number);
        source = number - 1;
        if (!form.Writing()) form.Require(source >= 0 && source < PlayerCount);
        // CopyIntelligence works from the source alone, so a copy carries no unit type and no
        // technology.
        return;
    }
    bool hasType = type, hasTechnology = technology;
    form(hasType, hasTechnology);
    if (hasType) form.IfKnown(type);
    if (hasTechnology) form.Maybe(technology);
}

void Intelligence::Apply() {
    if (source < 0)
        ApplyEspionageResult(kind, receiver, target, type, technology);
    else
        CopyIntelligence(kind, receiver, target, source);
}
void Intelligence::Answer(const MessageSender&) {
    Apply();
    Tell(*this);
}

void RequestShareIntelligence(int receiver, int target, int kind, int source) {
    Intelligence shared{.receiver = receiver, .target = target, .kind = uint8_t(kind), .source = source};
    // Whoever has to ask changes nothing yet; the answer brings the change through Apply.
    if (!IsRequest()) shared.Apply();
    TellOrAsk(shared);
}

// ---- Research ----

void ResearchQueue::Form(MessageForm& form) {
    uint8_t whole = 0;
    form.Speaker(player);
    form(whole);
    form.Require(whole == 0);
    form.Writing() ? WriteQueue(form.Stream(), *this) : ReadQueue(form, *this);
}

void ResearchQueue::Apply() {
    PlayerWorldState& state = StateOf(player);
    // An outdated queue is held back, but the progress below is still applied, because it is no
    // choice of the player.
    if (IsLocalChoice(player) && LocalChoicesOnTheWay.research.HasNewerThan(queue)) {
        TakeAnswerUnseen(player, queue);
    } else {
        NoteAnswer(player, EconomyChoice::Research);
        // The queue is moved into the state, so this message cannot be relied on to hold it
        // afterwards.
        state.CurrentResearch = std::move(queue);
    }
    bool completed = false;
    for (const TechnologyLink& record : progress) {
        Technology& technology = *record.technology;
        // Read before the new value is set, so that a technology counts as completed only in the
        // update that finishes it, not in each later one that repeats its record.
        bool before = IsTechnologyResearched(technology, player);
        SetTechnologyProgress(technology, player, record.value);
        if (before || !IsTechnologyResearched(technology, player)) continue;
        completed = true;
        if (state.SpecificTechToSpy == &technology) state.SpecificTechToSpy = nullptr;
        if (player == LocalPlayer && !InHeadWorld()) FollowResearchInPlans(technology);
    }
    // Progress that finishes nothing leaves projected values and units alone, which spares a pass
    // over all units.
    if (!completed) return;
    RecomputeProjectedValues(player);
    for (const UnitNode& node : GetCurrentWorld()->units) RefreshUnitAfterResearch(*node.unit, player);
}

// Strikes out what the sender cannot obtain and lets the rest pass, so one such entry does not
// cost him the whole queue.
bool ResearchQueue::Allows(int sender) {
    std::erase_if(queue, [&](const Technology* wanted) { return !IsObtainable(*wanted, sender); });
    return true;
}

// The head world knows better how far its research has come: what it has finished or banned since is asked for no more.
// Each technology goes out with all that leads to it, so it stands in the queue once.
void ResearchQueue::Answer(const MessageSender& sender) {
    if (!sender.remote) Allows(player);  // out of reach for the host is what others can't have either
    std::vector<Technology*>& research = StateOf(player).CurrentResearch;
    research.clear();
    // Keeps the order that was asked for. A, B, A, C with B already finished becomes A, C. The
    // result is told from the state, as the queue in this message may still hold the entries left
    // out.
    for (Technology* wanted : queue)
        if (!IsTechnologyResearched(*wanted, player) && !BannedInCurrentWorld(*wanted) &&
            !std::ranges::count(research, wanted))
            research.push_back(wanted);
    Tell(ResearchQueue{player, research});
}

void RequestLocalResearchUpdate() {
    const std::vector<Technology*>& research = StateOf(LocalPlayer).CurrentResearch;
    if (IsRequest()) LocalChoicesOnTheWay.research.Add(research);
    TellOrAsk(ResearchQueue{LocalPlayer, research});
}

// ---- DEFCON ----

void TargetDefcon::Apply() { SetTargetDefcon(StateOf(player), level); }
void TargetDefcon::Answer(const MessageSender& sender) {
    // A refused request leaves the level as it was and tells nobody; the sender alone gets a note.
    // The test is for remote senders.
    if (sender.remote && !CanSetDefcon(StateOf(player))) return NoteRefusal(Id, sender);
    Apply();
    Tell(*this);
}

void RequestTargetDefcon(int level) {
    // The level travels as one byte, so it has to lie between 0 and 255; 256 would arrive as 0.
    TargetDefcon target{LocalPlayer, static_cast<uint8_t>(level)};
    if (!IsRequest()) target.Apply();
    TellOrAsk(target);
}
