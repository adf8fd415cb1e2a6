#include "ai/diplomacy/offer_outcomes.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "ai/diplomacy/offer_answers.h"
#include "ai/diplomacy/war_course.h"
#include "ai/strategy/strategy_record.h"
#include "ai/strategy/war_assessment.h"
#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/text/parser.h"
#include "core/threads/world_slot.h"
#include "net/messages/diplomacy.h"
#include "players/offers.h"
#include "seams/leaders.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/unit_type_list.h"
#include "state/world_state.h"

namespace {

constexpr int64_t NormalMemory = 36000;  // ticks
constexpr int64_t TimeToAnswer = 5400;

constexpr const char* EventNames[] = {"Attacked",   "NukeUsed",           "ChemUsed",       "BioUsed",     "CityNuked",
                                      "Betrayed",   "LandTaken",          "Allied",         "PeaceTreaty", "TechGiven",
                                      "UnitsGiven", "HelpedEconomically", "HelpedMilitary", "Dummy"};

int CeaseFireTime() { return CurrentMap ? std::max<int>(CurrentMap->CeasefireTimeout, 1) : 36000; }
int TreatyTime() { return CurrentMap ? std::max<int>(CurrentMap->PeaceTreatyTimeout, 1) : 90000; }

// Dearer wars are ended for longer.
int GetCeaseFireLength(float cost) {
    return CeaseFireTime() * std::min(6, static_cast<int>(cost) / CeaseFireTime() + 1);
}
int GetTreatyLength(float cost) { return TreatyTime() * std::min(4, static_cast<int>(cost) / TreatyTime() + 1); }

bool CoversTypes(const OfferItemList& outer, const OfferItemList& inner) {
    return std::ranges::all_of(inner, [&](const OfferItem& item) { return HasItem(outer, item.type); });
}

void AddMutual(DiplomaticOffer& offer, const OfferItem& item) {
    offer.Requests.push_back(item);
    offer.Offers.push_back(item);
}

// One that can't be renewed yet.
bool HasLongTreaty(int player, int other) {
    return GetCurrentWorld()->players[player].CeaseFire[other] >= CurrentWorldTick() + TreatyTime() / 4;
}

void AddPeaceTreatyItems(int player, int other, DiplomaticOffer& offer) {
    if (HasLongTreaty(player, other)) return;
    AddMutual(offer, {OfferPeaceTreaty, GetTreatyLength(MissionValueAgainst(player, other))});
}

DiplomaticOffer MakeDemand(int player, int other, int attackKind) {
    DiplomaticOffer offer = MakeOffer(player, other, {}, {});
    offer.AllowsAttackIfRejected = attackKind;
    offer.TimeoutTick = CurrentWorldTick() + TimeToAnswer;
    return offer;
}

// What is still open makes way.
void SubmitDemand(const DiplomaticOffer& demand) {
    WithdrawOffersTo(demand.OfferingSide, demand.ReceivingSide);
    SubmitOffer(demand, SubmitNewOffer);
}

}  // namespace

AIDiplomacy* GetAIDiplomacy(int player) {
    AIStrategy* strategy = GetStrategy(player);
    return strategy ? &strategy->diplomacy : nullptr;
}

float MissionValueAgainst(int player, int other) { return GetStrategy(player) ? GetMissionCost(player, other) : 0; }

AIDiplomacy::AIDiplomacy(const AIDiplomacy& other) { *this = other; }
AIDiplomacy& AIDiplomacy::operator=(const AIDiplomacy& other) {
    if (this == &other) return *this;
    std::scoped_lock hold(m_lock, other.m_lock);
    WithdrawalMargin = other.WithdrawalMargin;
    m_player = other.m_player;
    m_outcomes = other.m_outcomes;
    m_events = other.m_events;
    m_approvals = other.m_approvals;
    m_heldUpSince = other.m_heldUpSince;
    m_acceptedTimes = other.m_acceptedTimes;
    m_declinedTimes = other.m_declinedTimes;
    return *this;
}

void AIDiplomacy::Init(int player) {
    std::lock_guard hold(m_lock);
    m_player = player;
    m_outcomes.clear();
    m_events.clear();
    m_approvals = {};
    m_heldUpSince = {};
    ReadTimes();
}

void AIDiplomacy::ReadTimes() {
    m_acceptedTimes.fill(NormalMemory);
    m_declinedTimes.fill(NormalMemory);
    constexpr const char* File = "AI/DiplomacyTime.txt";
    if (!FileExists(File)) return;
    Parser reader;
    if (!reader.OpenFile(File)) return;
    auto readList = [&](const char* keyword, const char* end, auto& times) {
        if (!reader.MatchKeyword(keyword)) return;
        while (!reader.AtEnd() && !reader.MatchKeyword("END") && !reader.MatchKeyword(end, false)) {
            const std::optional<int> type = reader.MatchOneOf(OfferItemNames);
            if (!type) ReportParseError(reader, "Unexpected ident found: %s\n", std::string(reader.ReadWord()).c_str());
            reader.Commit();
            int64_t ticks = reader.ReadInt() * 60;
            if (type) times[*type] = ticks;
        }
    };
    readList("TimeToSustainAccept", "TimeToSustainDecline", m_acceptedTimes);
    readList("TimeToSustainDecline", "TimeToSustainAccept", m_declinedTimes);
}

bool AIDiplomacy::IsResting() const {
    return m_player < 0 || PlayerTable[m_player].Suspended || PlayerTable[m_player].AIDiplomacySuspended;
}

// ---- Memory of outcomes ----

void AIDiplomacy::RecordOutcome(const DiplomaticOffer& offer, int proposer, int other, bool accepted) {
    Outcome outcome;
    outcome.accepted = accepted;
    outcome.tick = CurrentWorldTick();
    outcome.proposer = proposer;
    outcome.other = other;
    outcome.received = offer.IsCounterOffer ? offer.Offers : offer.Requests;
    outcome.given = offer.IsCounterOffer ? offer.Requests : offer.Offers;

    std::lock_guard hold(m_lock);
    float longest = 0;
    for (Outcome& earlier : m_outcomes) {
        if (earlier.other != other) continue;
        if (!CoversTypes(earlier.received, outcome.received)) continue;
        if (earlier.expired && earlier.accepted == accepted) longest = std::max(longest, earlier.WaitMultiplier);
        if (earlier.expired || earlier.accepted != accepted) earlier.superseded = true;
    }
    if (longest > 0) outcome.WaitMultiplier = longest * 1.5f;
    m_outcomes.push_back(std::move(outcome));
}

const AIDiplomacy::Outcome* AIDiplomacy::FindOutcome(int other, int type) const {
    for (auto outcome = m_outcomes.rbegin(); outcome != m_outcomes.rend(); ++outcome)
        if (outcome->other == other && !outcome->expired && HasItem(outcome->received, type)) return &*outcome;
    return nullptr;
}
bool AIDiplomacy::RecentlyAccepted(int other, int type) const {
    std::lock_guard hold(m_lock);
    const Outcome* outcome = FindOutcome(other, type);
    return outcome && outcome->accepted;
}
bool AIDiplomacy::RecentlyDeclined(int other, int type) const {
    std::lock_guard hold(m_lock);
    const Outcome* outcome = FindOutcome(other, type);
    return outcome && !outcome->accepted;
}

void AIDiplomacy::ForgetOldOutcomes() {
    std::lock_guard hold(m_lock);
    for (Outcome& outcome : m_outcomes) {
        if (outcome.expired) continue;
        const auto& times = outcome.accepted ? m_acceptedTimes : m_declinedTimes;
        int64_t longest = 0;
        for (const OfferItemList* items : {&outcome.received, &outcome.given})
            for (const OfferItem& item : *items)
                if (item.type >= 0 && item.type < OfferItemTypes) longest = std::max(longest, times[item.type]);
        outcome.expired =
            outcome.tick + std::llround(static_cast<float>(longest) * outcome.WaitMultiplier) < CurrentWorldTick();
    }
    std::erase_if(m_outcomes, [](const Outcome& outcome) { return outcome.superseded; });
}

// ---- Approval of attacks ----

void AIDiplomacy::SetApproval(int target, int kind, int32_t state, int64_t tick) {
    if (target < 0 || target >= MaxPlayers) return;
    std::lock_guard hold(m_lock);
    for (int i = 0; i < 2; i++) {
        if (kind != i && kind != ApproveBoth) continue;
        m_approvals[target].state[i] = state;
        m_approvals[target].tick[i] = tick;
    }
}

int AIDiplomacy::GetApproval(int target, int kind) const {
    std::lock_guard hold(m_lock);
    return m_approvals[target].state[kind == ApproveMissions];
}

std::optional<int64_t> AIDiplomacy::FindAgreement(int target, int kind) const {
    std::lock_guard hold(m_lock);
    const Approval& approval = m_approvals[target];
    const bool holds = CurrentWorldTick() - approval.tick[kind] <= CeaseFireTime();
    return approval.state[kind] == ApprovalSettled && holds ? std::optional(approval.tick[kind]) : std::nullopt;
}

void AIDiplomacy::SettleApproval(int target, int kind) {
    SetApproval(target, kind, ApprovalSettled, CurrentWorldTick());
}
void AIDiplomacy::ResetApproval(int target, int kind) {
    SetApproval(target, kind, NotApproved, kind == ApproveBoth ? CurrentWorldTick() : 0);
}
void AIDiplomacy::ApproveAttack(int target, int kind, bool declareWar) {
    SetApproval(target, kind, AttackApproved, CurrentWorldTick());
    if (declareWar && CanDeclareWar(m_player, target)) ChangeRelation(m_player, target, RelationWar, 0);
}

bool AIDiplomacy::RequestAttackApproval(int target, int kind) {
    if (IsResting() || target < 0 || target >= MaxPlayers) return true;
    if (kind == ApproveBoth) {
        bool againstIntruders = RequestAttackApproval(target, ApproveAgainstIntruders);
        return RequestAttackApproval(target, ApproveMissions) && againstIntruders;
    }
    if (kind == ApproveAgainstIntruders && IsAlliedWith(m_player, target)) return false;  // he is only asked to leave
    const int slot = kind == ApproveMissions;
    int32_t state;
    int64_t age;
    {
        std::lock_guard hold(m_lock);
        state = m_approvals[target].state[slot];
        age = CurrentWorldTick() - m_approvals[target].tick[slot];
    }
    if (state == AttackApproved) return !AwaitsAnswer(m_player, target);
    if (state == ApprovalRequested) {
        if (age <= TimeToAnswer) return false;
        // What is open has its own time: a demand, or a proposal that one follows.
        if (!IsAtWarWith(m_player, target) && FindOpenOfferBetween(m_player, target)) {
            SetApproval(target, kind, ApprovalRequested, CurrentWorldTick());
            return false;
        }
        ApproveAttack(target, kind, kind == ApproveAgainstIntruders);
        return true;
    }
    if (!FindAgreement(target, slot)) SetApproval(target, kind, ApprovalRequested, CurrentWorldTick());
    return false;
}

// ---- Proposals ----

// An open proposal comes first, but one after the other they don't keep a demand away for ever.
bool AIDiplomacy::MustWaitWithDemand(int other) {
    const OfferRef open = FindOpenOfferBetween(m_player, other);
    std::lock_guard hold(m_lock);
    int64_t& since = m_heldUpSince[other];
    if (!open || open->IsDemand()) {
        since = 0;
        return bool(open);
    }
    if (since == 0) since = CurrentWorldTick();
    return CurrentWorldTick() <= since + TimeToAnswer;
}

void AIDiplomacy::Step() {
    ForgetOldOutcomes();
    if (IsResting()) return;
    for (int i = 0; i < PlayerCount; i++) {
        if (i == m_player || !PlayerTable[i].Active || MustWaitWithDemand(i)) continue;
        WarAssessment assessment;
        if (!AssessWar(assessment, m_player, i, true, true)) continue;
        if (assessment.engaged)
            WarDiplomacy(assessment);
        else
            DemandWithdrawal(assessment);
    }
}

bool AIDiplomacy::DemandWithdrawal(WarAssessment& assessment) {
    const int other = assessment.opponent;
    const OfferRef asked = FindOfferRequesting(OfferWithdrawForces, m_player, other);
    if (IsAtWarWith(m_player, other) || (asked && asked->IsDemand())) return false;
    if (!assessment.intruders) {
        if (GetApproval(other, ApproveAgainstIntruders) == ApprovalRequested)
            ResetApproval(other, ApproveAgainstIntruders);
        return false;
    }
    // Who has promised to leave and is there again breaks his word. Others have bought their stay.
    const std::optional<int64_t> agreed = FindAgreement(other, ApproveAgainstIntruders);
    const int64_t leaving = StateOf(other).ForceWithdrawTick[m_player];
    const bool brokeWord = agreed && leaving > *agreed && leaving <= CurrentWorldTick();
    if (agreed && !brokeWord) return false;
    const bool mayFight = !IsCeaseFireActive(m_player, other) && !IsAlliedWith(m_player, other);
    const bool hasRefused = RecentlyDeclined(other, OfferWithdrawForces) &&
                            (!mayFight || GetApproval(other, ApproveAgainstIntruders) == AttackApproved);
    DiplomaticOffer offer = MakeDemand(m_player, other, ApproveAgainstIntruders);
    if (assessment.GetAdvantage() < 0.5f && !RecentlyDeclined(other, OfferPeaceTreaty)) {
        AddPeaceTreatyItems(m_player, other, offer);
    } else if (!brokeWord && !hasRefused) {
        offer.Requests.push_back({OfferWithdrawForces, -1});
        offer.StartWarIfRejected = mayFight;
    }
    if (!offer.Requests.empty())
        SubmitDemand(offer);
    else if (mayFight)
        ApproveAttack(other, ApproveAgainstIntruders, true);
    return true;
}

void AIDiplomacy::WarDiplomacy(WarAssessment& assessment) {
    constexpr int64_t WarWithClaims = 9000, LongWar = 36000;
    if (DemandWithdrawal(assessment)) return;
    const int other = assessment.opponent;
    const bool atWar = IsAtWarWith(m_player, other), claims = assessment.Claims(), seeksPeace = assessment.stopWar;
    const int approval = GetApproval(other, ApproveMissions);
    // Nothing to ask for: in peace the matter rests, in war the attack goes on.
    auto conclude = [&] {
        if (approval == ApprovalRequested)
            SetApproval(other, ApproveMissions, atWar ? AttackApproved : ApprovalSettled, CurrentWorldTick());
    };
    if (!seeksPeace && !claims) return conclude();

    const int wanted = !seeksPeace ? OfferTerritory : atWar ? OfferCeaseFire : OfferPeaceTreaty;
    if (RecentlyDeclined(other, wanted)) {
        if (approval == ApprovalRequested) ApproveAttack(other, ApproveMissions, claims);
        return;
    }

    DiplomaticOffer offer = MakeDemand(m_player, other, ApproveMissions);
    const bool territoryRefused = RecentlyDeclined(other, OfferTerritory);
    if (seeksPeace && !atWar) {
        AddPeaceTreatyItems(m_player, other, offer);
    } else if (seeksPeace) {
        int64_t age = GetTicksSinceWarStart(m_player, other);
        bool longEnough = age > LongWar || (claims && (age > WarWithClaims || !PlayerTable[other].AI));
        if (longEnough && !(claims && territoryRefused))
            AddMutual(offer, {OfferCeaseFire, GetCeaseFireLength(MissionValueAgainst(m_player, other))});
    }
    const bool attackPlanned = approval == ApprovalRequested || approval == AttackApproved;
    const bool asksForLand =
        atWar ? seeksPeace || attackPlanned : attackPlanned && !RecentlyAccepted(other, OfferTerritory);
    if (claims && assessment.keyRegion >= 0 && !territoryRefused && asksForLand) {
        offer.Requests.push_back({OfferTerritory, assessment.keyRegion});
        offer.StartWarIfRejected = !atWar && !IsCeaseFireActive(m_player, other);
    }
    if (offer.Requests.empty()) return conclude();
    SubmitDemand(offer);
}

// ---- Offers of others ----

void AIDiplomacy::ReviewOffer(const DiplomaticOffer& offer, WarAssessment& assessment,
                              OfferObjections& objections) const {
    const int other = offer.OfferingSide;
    const bool allied = IsAlliedWith(m_player, other);
    const float confidence = assessment.GetAdvantage(), balance = assessment.GetForceRatio();
    const bool hasMission = assessment.keyRegion >= 0, fightsOn = assessment.engaged && !assessment.stopWar;

    auto refuses = [&](int type) {
        switch (type) {
            case OfferTerritory:
                return fightsOn || (confidence > 0.5f && balance > 0.3f && assessment.warTrend != WarTurnsAgainstFast);
            case OfferTechnology:
            case OfferHardware:
                return !allied && balance > 0.5f && !assessment.stopWar;
            case OfferContributions:
                return balance > 0.5f || fightsOn;
            case OfferWithdrawForces:
                return hasMission || (!allied && confidence > 0.95f - WithdrawalMargin);
            default:
                return false;
        }
    };
    for (const OfferItem& item : offer.Requests)
        if (refuses(item.type)) {
            objections.refused.push_back(item);
            objections.any = true;
        }

    auto demand = [&](int type, int value) {
        objections.demanded.push_back({type, value});
        objections.any = true;
    };
    if (assessment.Claims() && hasMission && !offer.FindOfferedItem(OfferTerritory))
        demand(OfferTerritory, assessment.keyRegion);
    if (!assessment.stopWar) return;

    // Peace has to last as long as the war was dear. A shorter one is replaced, which alone forbids nothing.
    const float cost = MissionValueAgainst(m_player, other);
    auto wantPeace = [&](int type, int length) {
        const OfferItem* offered = offer.FindOfferedItem(type);
        if (!offered) return demand(type, length);
        if (static_cast<float>(offered->value) >= cost) return;
        objections.replaced.push_back(*offered);
        objections.refused.push_back(*offered);
        objections.demanded.push_back({type, length});
    };
    if (IsAtWarWith(m_player, other))
        wantPeace(OfferCeaseFire, GetCeaseFireLength(cost));
    else if (!assessment.intruders && !HasLongTreaty(m_player, other))
        wantPeace(OfferPeaceTreaty, GetTreatyLength(cost));
    else if (assessment.intruders && !offer.FindOfferedItem(OfferWithdrawForces) &&
             !offer.FindOfferedItem(OfferPeaceTreaty))
        demand(OfferWithdrawForces, -1);
}

// ---- Saves ----

void AIDiplomacy::Write(FileStruct& file) const {
    std::lock_guard hold(m_lock);
    file.Printf("  Diplomacy\n");
    auto writeItems = [&](const char* keyword, const OfferItemList& items) {
        for (const OfferItem& item : items)
            if (item.type >= 0 && item.type < OfferItemTypes)
                file.Printf("      %s %s %d\n", keyword, OfferItemNames[item.type], item.value);
    };
    for (const Outcome& outcome : m_outcomes) {
        file.Printf("    %s %s %lld %d %d\n", outcome.accepted ? "AcceptedOffer" : "DeclinedOffer",
                    outcome.expired ? "Expired" : "", static_cast<long long>(outcome.tick), outcome.proposer,
                    outcome.other);
        if (outcome.WaitMultiplier > 1) file.Printf("      WaitMultiplier %f\n", outcome.WaitMultiplier);
        writeItems("Request", outcome.received);
        writeItems("Offer", outcome.given);
        file.Printf("    \n");
    }
    for (const Event& event : m_events)
        file.Printf("    DiplomacyEvent %s %lld %d\n", EventNames[event.kind], static_cast<long long>(event.tick),
                    event.value);
    for (int i = 0; i < MaxPlayers; i++) {
        const Approval& approval = m_approvals[i];
        if (i == m_player || (!approval.state[0] && !approval.state[1])) continue;
        file.Printf("    AttackApprovalState %d ", i);
        for (int kind = 0; kind < 2; kind++)
            if (approval.state[kind])
                file.Printf("st %d %d %lld\n", kind, approval.state[kind], static_cast<long long>(approval.tick[kind]));
    }
}

void AIDiplomacy::Read(Parser& reader) {
    std::lock_guard hold(m_lock);
    auto readInt = [&] { return static_cast<int32_t>(reader.ReadInt()); };
    auto readItems = [&](const char* keyword, OfferItemList& items) {
        const std::optional<int> type = reader.MatchOneOf(OfferItemNames);
        if (!type) {
            reader.ReadWord();
            reader.Commit();
        }
        int32_t value = readInt();
        if (type) items.push_back({*type, value});
        return reader.MatchKeyword(keyword);
    };
    m_outcomes.clear();
    while (true) {
        Outcome outcome;
        outcome.accepted = reader.MatchKeyword("AcceptedOffer");
        if (!outcome.accepted && !reader.MatchKeyword("DeclinedOffer")) break;
        outcome.expired = reader.MatchKeyword("Expired");
        outcome.tick = reader.ReadInt();
        outcome.proposer = readInt();
        outcome.other = readInt();
        if (reader.MatchKeyword("WaitMultiplier")) outcome.WaitMultiplier = reader.ReadFloat();
        for (bool more = reader.MatchKeyword("Request"); more;) more = readItems("Request", outcome.received);
        for (bool more = reader.MatchKeyword("Offer"); more;) more = readItems("Offer", outcome.given);
        m_outcomes.push_back(std::move(outcome));
    }
    m_events.clear();
    while (reader.MatchKeyword("DiplomacyEvent")) {
        Event event;
        event.kind = reader.MatchOneOf(EventNames).value_or(event.kind);
        event.tick = reader.ReadInt();
        event.value = readInt();
        m_events.push_back(event);
    }
    m_approvals = {};
    while (reader.MatchKeyword("AttackApprovalState")) {
        int player = readInt();
        while (reader.MatchKeyword("st")) {
            int kind = readInt();
            int32_t state = readInt();
            int64_t tick = reader.ReadInt();
            if (player < 0 || player >= MaxPlayers || kind < 0 || kind > 1 || state < 0 || state > ApprovalSettled)
                continue;
            m_approvals[player].state[kind] = state;
            m_approvals[player].tick[kind] = tick;
        }
    }
}

void AIDiplomacy::Exchange(BitExchange& form) {
    constexpr size_t LeastBits = 64;  // of an item; an outcome has more
    std::lock_guard hold(m_lock);
    auto exchangeItem = [](BitExchange& form, OfferItem& item) {
        form(item.type);
        form(item.value);
        item.type = std::clamp<int32_t>(item.type, 0, OfferItemTypes - 1);
    };
    auto exchangeOutcome = [&](BitExchange& form, Outcome& outcome) {
        form.Bit(outcome.accepted);
        form(outcome.tick);
        form(outcome.proposer);
        form(outcome.other);
        form.Bit(outcome.expired);
        form(outcome.WaitMultiplier);
        form.List(outcome.received, exchangeItem, LeastBits);
        form.List(outcome.given, exchangeItem, LeastBits);
    };
    form.List(m_outcomes, exchangeOutcome, LeastBits);
    for (Approval& approval : m_approvals)
        for (size_t kind = 0; kind < approval.state.size(); kind++) {
            form(approval.state[kind]);
            form(approval.tick[kind]);
        }
}

// For the player who began the negotiation: whoever refuses a demand may be attacked, and isn't asked again for a
// while.
void DrawConsequences(const DiplomaticOffer& offer) {
    int proposer = offer.IsCounterOffer ? offer.ReceivingSide : offer.OfferingSide;
    int other = offer.IsCounterOffer ? offer.OfferingSide : offer.ReceivingSide;
    AIDiplomacy* memory = PlayerTable[proposer].AI ? GetAIDiplomacy(proposer) : nullptr;
    if (!memory) return;
    const int attack = offer.AllowsAttackIfRejected;
    const bool justifiesAttack = attack != DiplomaticOffer::NoAttackIfRejected;
    switch (offer.State) {
        case OfferAccepted:
            if (justifiesAttack) memory->SettleApproval(other, attack);
            break;
        case OfferDeclined:
            // What a partner won't do is no reason to attack him when he is none any more.
            if (justifiesAttack && (offer.StartWarIfRejected || !IsAlliedWith(proposer, other)))
                memory->ApproveAttack(other, attack, offer.StartWarIfRejected && headWorld);
            break;
        case OfferCancelled:
            if (justifiesAttack) memory->ResetApproval(other, attack);
            return;
        default:
            break;
    }
    memory->RecordOutcome(offer, proposer, other, offer.State == OfferAccepted);
}

bool AwaitsAnswer(int player, int other) {
    return !IsAtWarWith(player, other) && !IsAlliedWith(player, other) && FindOpenDemand(player, other);
}

bool RequestAttackApproval(int player, int target) {
    AIDiplomacy* diplomacy = GetAIDiplomacy(player);
    return diplomacy && diplomacy->RequestAttackApproval(target, ApproveAgainstIntruders);
}
