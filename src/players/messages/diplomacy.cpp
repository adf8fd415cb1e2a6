#include "net/messages/diplomacy.h"

#include <algorithm>

#include "core/memory/by_player.h"
#include "core/threads/world_slot.h"
#include "net/messages/departure.h"
#include "net/messages/events.h"
#include "players/alliance_members.h"
#include "players/offers.h"
#include "players/relation_changes.h"
#include "state/player_kind.h"
#include "state/player_world_state.h"
#include "state/relations.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/contacts/schedule.h"

namespace {

constexpr int CeaseFireLevel = 4;  // in place of a relation

// Whoever decides asks first: what comes after a side has given up in the same tick would reach the others behind that.
bool IsTooLateFor(int player, int other) { return IsGivingUp(player) || IsGivingUp(other); }

// ---- Relations ----

// Tells people of war and peace, those among them whom an alliance draws in. Who has asked for a war knows of it;
// others declare it without a word, when they are shot at or stand by their allies.
class WarNews {
  public:
    WarNews() {
        for (int i = 0; i < PlayerCount; i++) m_enemies[i] = GetEnemyMask(i);
    }
    void Tell(int player, int other, bool answersAttack, int asker) const {
        constexpr int peaceMade = 2162;
        for (int i = 0; i < PlayerCount; i++) {
            if (!IsActiveHuman(i)) continue;
            const PlayerSet enemies = GetEnemyMask(i);
            // The value names those whom it concerns.
            if (const PlayerSet newEnemies = enemies - m_enemies[i]; newEnemies && i != asker) {
                const WarBeginning war = Explain(i, newEnemies, player, other, answersAttack);
                SendEventNotify(i, WarBegunEvent, 0, 0, nullptr, nullptr, war.ToValue());
            }
            if (const PlayerSet former = m_enemies[i] - enemies)
                SendEventNotify(i, peaceMade, 0, 0, nullptr, nullptr, int(former.bits));
        }
    }

  private:
    // The player has declared it on the other.
    WarBeginning Explain(int listener, PlayerSet enemies, int player, int other, bool answersAttack) const {
        using enum WarBeginning::Cause;
        if (listener == player && !answersAttack) return JoinsAllies(player, enemies, other);
        if (listener == player) return {enemies, AttackedUs, std::max(other, 0)};
        if (listener == other) return {enemies, answersAttack ? AttackedByUs : DeclaredIt, player};
        if (enemies.Has(other)) return {enemies, IsOurAlly, player};
        if (enemies.Has(player)) return {enemies, IsOurAlly, other};
        return {enemies};
    }

    // Whoever has promised to defend his partners also enters the wars that they are in already.
    WarBeginning JoinsAllies(int player, PlayerSet enemies, int other) const {
        if (AllianceHasPolicy(player, PolicyMutualDefence))
            for (int ally : GetAllyMask(player))
                if (m_enemies[ally].Has(other)) return {enemies, WarBeginning::IsOurAlly, ally};
        return {enemies};
    }

    ByPlayer<PlayerSet> m_enemies;
};

void ApplyRelation(int player, int other, int level, int parameter, int asker = -1) {
    if (level == CeaseFireLevel) return ExtendCeaseFire(player, other, parameter);
    const WarNews news;
    bool sharesContacts = true;
    if (other == -1) {
        const bool isTreason = level == RelationWar && parameter == AnswersAttack;
        Happened.relationChanges(isTreason ? AllianceIsBetrayed : AllianceIsLeft, player,
                                 level == RelationPeace ? player : -1);
        LeaveAlliance(player);
    } else {
        sharesContacts = IsAlliedWith(player, other) != (level >= RelationPartnership);
        Happened.relationChanges(level, player, other);
        SetRelation(player, other, level, parameter, false);
    }
    if (sharesContacts) ResetContactSchedules();
    ResetOccupationContacts();  // pairs at peace aren't kept
    if (InHeadWorld()) news.Tell(player, other, asker < 0 && other >= 0 && parameter == AnswersAttack, asker);
}

constexpr MessageKind DiplomacyKinds[] = {
    MessageRow<RelationChange>("ID_RELATION_CHANGE", BlockingMessage),
    MessageRow<AllianceUpdate>("ID_ALLIANCE_UPDATE", AuthorityMessage),
    MessageRow<Payment>("ID_PAYMENT", BlockingMessage),
    MessageRow<OfferStep>("ID_OFFER", MemberMessage),
    MessageRow<AgreementChange>("ID_SET_AGREEMENT"),
};

}  // namespace

constexpr MessageFamily DiplomacyMessages = DiplomacyKinds;

// ---- Relations ----

void RelationChange::Form(MessageForm& form) {
    form.Speaker(player);
    form.SignedByte(other);
    form(level, parameter);
    if (!form.Writing())
        form.Require(other >= -1 && other < PlayerCount && level >= RelationWar && level <= CeaseFireLevel);
}

void RelationChange::Apply() { ApplyRelation(player, other, level, parameter); }

// Alone a player can leave his alliance and declare war. All else takes an offer, which the host carries out.
bool RelationChange::Allows(int sender) const {
    if (other == -1) return bool(GetAllyMask(sender));
    return level == RelationWar && CanDeclareWar(sender, other);
}

void RelationChange::Answer(const MessageSender&) {
    if (IsTooLateFor(player, other)) return;
    ApplyRelation(player, other, level, parameter, player);
    Tell(*this);
}

void ChangeRelation(int player, int other, int level, int parameter) {
    if (player < 0 || player >= PlayerCount || other < -1 || other >= PlayerCount) return;
    const bool isSo = other == -1 ? GetAllyMask(player) == GetPermanentAllyMask(player)  // nobody is left to leave
                                  : level != CeaseFireLevel && StateOf(player).Relations[other] == level;
    if (isSo) return;
    RelationChange change{player, other, level, parameter};
    if (InHeadWorld()) {
        if (IsTooLateFor(player, other)) return;
        change.Apply();
    }
    TellOrAsk(change);
}

// ---- Alliances ----

void AllianceUpdate::Form(MessageForm& form) {
    form.As<uint16_t>(alliance);
    form(policies, renames);
    if (renames) form(name);
    if (!form.Writing()) form.Require(alliance < std::ssize(GetCurrentWorld()->alliances));
}

void AllianceUpdate::Apply() {
    if (renames)
        RenameAlliance(alliance, name);
    else
        SetAlliancePolicies(alliance, policies);
}
void AllianceUpdate::Answer(const MessageSender&) {
    Apply();
    Tell(*this);
}

void RequestAllianceUpdate(int alliance, int policies, const char* name) {
    TellOrAsk(AllianceUpdate{alliance, static_cast<uint16_t>(policies), name != nullptr, name ? name : ""});
}

// ---- Reparations and agreements: either side may end them, beginning them takes an offer ----

void Payment::Apply() {
    if (amount > 0)
        Happened.contributionChanges(payer, payee, amount);
    else
        Happened.contributionEnds(payer, payee);
    SetReparation(StateOf(payer), payee, amount);
}

bool Payment::Allows(int sender) const {
    return amount == 0 && (payee == sender || (payer == sender && !MustGoOnPaying(payer, payee)));
}

void Payment::Answer(const MessageSender&) {
    if (IsTooLateFor(payer, payee)) return;
    Apply();
    Tell(*this);
}

void TransferPayment(int payer, int payee, float amount) {
    if (InHeadWorld()) {
        if (IsTooLateFor(payer, payee)) return;
        SetReparation(StateOf(payer), payee, amount);
    }
    TellOrAsk(Payment{payer, payee, amount});
}

void AgreementChange::Apply() {
    kind &= 15;
    (on ? Happened.agreementMade : Happened.agreementEnds)(kind, player, other);
    SetAgreement(StateOf(player), other, kind, on);
    SetAgreement(StateOf(other), player, kind, on);
}

bool AgreementChange::Allows(int sender) const { return (player == sender || other == sender) && !on; }

void AgreementChange::Answer(const MessageSender&) {
    Apply();
    Tell(*this);
}

void ChangeAgreement(int player, int other, int kind, bool on) {
    if (InHeadWorld()) {
        if (HasAgreementWith(player, other, kind) == on) return;
        SetAgreement(StateOf(player), other, kind, on);
        SetAgreement(StateOf(other), player, kind, on);
    }
    TellOrAsk(AgreementChange{player, other, kind, on});
}

// ---- Offers ----

void OfferStep::Form(MessageForm& form) {
    form(action);
    form.Require(action <= EnableOfferType);
    if (action != SubmitNewOffer) return form(subject);
    if (!offer) offer = MakeDeep<DiplomaticOffer>();
    ExchangeOffer(form.Fields(), *offer);
}
void OfferStep::Receive(const MessageSender&) { HandleOfferStep(*this, -1); }
void OfferStep::Answer(const MessageSender& sender) {
    if (!sender.remote || sender.slot >= 0) HandleOfferStep(*this, sender.remote ? sender.slot : -1);
}

// Whoever decides the game numbers offers and answers for their state, so this is a request even there.
void SubmitOffer(const DiplomaticOffer& offer, uint32_t action) { SendOffer(offer, action, true); }

void SendOffer(const DiplomaticOffer& offer, uint32_t action, bool request) {
    OfferStep step{.action = action, .subject = offer.GlobalOfferID};
    if (action == SubmitNewOffer) step.offer = MakeDeep<DiplomaticOffer>(offer);
    Say(std::move(step), request);
}

void SendOfferTypeSwitch(int itemType, uint32_t action) { Tell(OfferStep{.action = action, .subject = itemType}); }
