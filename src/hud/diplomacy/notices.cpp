/*
 * Turns events of diplomacy into lines of news, some with a sound or an entry in the journal.
 * ListenForDiplomacyNotices registers a handler for each kind of event. Those for relations,
 * agreements and payments compare the event with the current world, so they have to run before the
 * change is written there. What concerns the local player is worded and coloured from its side;
 * changes of relation between others are reported too.
 */
#include <algorithm>
#include <cmath>
#include <vector>

#include "ai/strategy/votes.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/threads/world_slot.h"
#include "graph/sound.h"
#include "hud/hud_drawing.h"
#include "hud/news.h"
#include "hud/score_panel.h"
#include "hud/world_notices.h"
#include "session/journal/log.h"
#include "state/player_kind.h"
#include "state/player_world_state.h"
#include "state/relations.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "ui/texts.h"

namespace {

enum {
    WeAreExpelledText = 2392,
    LeavesAllianceText = 2394,
    LeavesUsText = 2395,
    WeHaveLeftText = 2396,
    NewWarText = 3135,
    NewPeaceText = 3136,
    NewPartnersText = 3137,
    NewAlliesText = 3138,
    SharesWithUsText = 3168,
    SharesNoLongerText = 3169,
    WePayReparationsText = 3170,
    PaysReparationsText = 3171,
    WePayNoLongerText = 3172,
    PaysNoLongerText = 3173,
    IsExpelledText = 4604,
    BetraysPartnerText = 4940,
    WeBetrayedPartnerText = 4941,
    TooStrongText = 4975,
};
constexpr int AllianceMadeSound = 59, AllianceLeftSound = 60;

bool IsActivePlayer(int player) { return IsPlayer(player) && PlayerTable[player].Active; }
std::string NameOfNation(int player) { return hudkit::NameOf(PlayerTable[player]); }

// As it stands by default it has no text and no sound, which ShowRelationChange takes as nothing
// to tell.
struct Notice {
    std::string text;
    Color lamp = PaletteFrame;
    int sound = 0;
    NewsOf whom = NewsOf::Others;
};

// When `other` is the player itself, the nation goes of its own accord; with another value, -1
// included, it is put out. Treason is looked at before either.
Notice LeavingNotice(int player, int other, bool isTreason) {
    int alliance = GetAllianceIndex(player);
    // The guards on the numbers are needed: two negative indices would be equal too and make
    // strangers partners.
    const bool isOurs =
        player == LocalPlayer || (LocalPlayer >= 0 && alliance >= 0 && alliance == GetAllianceIndex(LocalPlayer));
    Notice notice{"", WarColour, AllianceLeftSound, isOurs ? NewsOf::Us : NewsOf::Others};
    if (player != LocalPlayer) notice.lamp = PaletteWarning;
    if (isTreason) {
        notice.text = player == LocalPlayer ? GetUIString(WeBetrayedPartnerText)
                                            : FormatText(GetUIString(BetraysPartnerText), NameOfNation(player));
    } else if (other != player && IsTooStrongForPartners(player)) {
        notice.text = FormatText(GetUIString(TooStrongText), NameOfNation(player));
    } else if (player == LocalPlayer) {
        notice.text = GetUIString(other == LocalPlayer ? WeHaveLeftText : WeAreExpelledText);
    } else if (alliance >= 0 && alliance < static_cast<int>(GetCurrentWorld()->alliances.size())) {
        // The founder may serve as an index into PlayerTable below, so it is held under
        // MaxPlayers.
        int founder = std::min<int>(GetCurrentWorld()->alliances[alliance].founder, MaxPlayers - 1);
        const std::string name = NameOfNation(player);
        if (other != player)
            notice.text = FormatText(GetUIString(IsExpelledText), name);
        else
            notice.text = founder == player ? FormatText(GetUIString(LeavesUsText), name)
                                            : FormatText(GetUIString(LeavesAllianceText), name, NameOfNation(founder));
    }
    return notice;
}

Notice ChangeNotice(int relation, int player, int other) {
    int before = GetCurrentWorld()->players[player].Relations[other];
    bool concernsLocal = player == LocalPlayer || other == LocalPlayer;
    auto about = [&](int text, Color colorForLocal, int sound = 0) {
        return Notice{FormatText(GetUIString(text), NameOfNation(player), NameOfNation(other)),
                      concernsLocal ? colorForLocal : PaletteFrame, sound, concernsLocal ? NewsOf::Us : NewsOf::Others};
    };
    // The relations are ordered from war up to alliance. War is news when coming down to it,
    // partnership and alliance when rising to them; a fall from alliance to partnership gives an
    // empty notice.
    switch (relation) {
        case RelationWar:
            return before > RelationWar ? about(NewWarText, WarColour) : Notice{};
        case RelationPeace:
            // Peace has two meanings: from below a partnership it is newly made, from a
            // partnership or higher it is the end of that bond, with other words and a sound.
            if (before < RelationPartnership) return about(NewPeaceText, PaletteGood);
            return {FormatText(GetUIString(LeavesUsText), NameOfNation(player)), PaletteWarning, AllianceLeftSound};
        case RelationPartnership:
            return before < RelationPartnership ? about(NewPartnersText, PaletteGood, AllianceMadeSound) : Notice{};
        case RelationAlliance:
            return before < RelationAlliance ? about(NewAlliesText, PaletteGood, AllianceMadeSound) : Notice{};
        default:
            return {};
    }
}

void ShowAgreementNotice(int text, Color color, int kind, int player, int other, bool before) {
    if (InHeadWorld() || !IsPlayer(player) || !IsPlayer(other) || kind < 0 || kind >= AgreementKinds) return;
    // Puts the local player first, whichever side it was on, so a pair of strangers fails the next
    // test.
    if (other == LocalPlayer) std::swap(player, other);
    // `before` is what the world must still say: false for an agreement being made, true for one
    // that ends. An event that has already taken effect is dropped that way.
    if (player != LocalPlayer || HasAgreementWith(player, other, kind) != before) return;
    const std::string matter = GetUIString(FirstAgreementText + kind);
    // AddToNews gets the sentence with its matter left blank, and the matter apart. A full line of
    // its own is shown when that returns false.
    if (!AddToNews(FormatText(GetUIString(text), NameOfNation(other), ""), matter))
        ShowNews(FormatText(GetUIString(text), NameOfNation(other), matter), color, NewsOf::Us);
}

float GetShare(int payer, int payee) { return GetReparationAmount(GetCurrentWorld()->players[payer], payee); }

void ShowRelationChange(int relation, int player, int other) {
    if (InHeadWorld() || !IsActivePlayer(player) || (other != -1 && !IsActivePlayer(other))) return;
    const bool leaves = relation == AllianceIsLeft || relation == AllianceIsBetrayed;
    // Without a second nation there is just the leaving of an alliance to tell; ChangeNotice would
    // use -1 as an index.
    if (other == -1 && !leaves) return;
    Notice notice =
        leaves ? LeavingNotice(player, other, relation == AllianceIsBetrayed) : ChangeNotice(relation, player, other);
    // The sound comes before the test for text, so a nation that leaves an alliance which can't be
    // found is heard but not written about.
    if (notice.sound) PlaySoundEffect(notice.sound, true, true);
    if (notice.text.empty()) return;
    // Of wars and of their end the journal tells by itself.
    const bool isWar = relation == RelationWar || (relation == RelationPeace && IsAtWarWith(player, other));
    notice.whom == NewsOf::Us && !isWar ? ShowNews(NoteInJournal(notice.text), notice.lamp)
                                        : ShowNews(notice.text, notice.lamp, notice.whom);
}

void ShowPartnerLost(int player, int other) {
    if (other == LocalPlayer) std::swap(player, other);
    if (player != LocalPlayer || !IsActivePlayer(other)) return;
    ShowNews(NoteInJournal(FormatText(GetUIString(LeavesUsText), NameOfNation(other))), PaletteWarning);
}

void ShowAgreementMade(int kind, int player, int other) {
    ShowAgreementNotice(SharesWithUsText, PaletteGood, kind, player, other, false);
}
void ShowAgreementEnd(int kind, int player, int other) {
    ShowAgreementNotice(SharesNoLongerText, WarColour, kind, player, other, true);
}

void ShowContribution(int payer, int payee, float share) {
    if (InHeadWorld() || !IsPlayer(payer) || !IsPlayer(payee) || GetShare(payer, payee) == share) return;
    // A share of 0.2899 gives 29 percent, where cutting off would give 28.
    int percent = static_cast<int>(std::lround(share * 100));
    if (payer == LocalPlayer)
        ShowNews(FormatText(GetUIString(WePayReparationsText), percent, NameOfNation(payee)), WarColour, NewsOf::Us);
    if (payee == LocalPlayer)
        ShowNews(FormatText(GetUIString(PaysReparationsText), NameOfNation(payer), percent), PaletteGood, NewsOf::Us);
}

void ShowContributionEnd(int payer, int payee) {
    // The share is still in the world when its end is told; without one there is nothing to end.
    if (InHeadWorld() || !IsPlayer(payer) || !IsPlayer(payee) || GetShare(payer, payee) <= 0) return;
    if (payer == LocalPlayer)
        ShowNews(FormatText(GetUIString(WePayNoLongerText), NameOfNation(payee)), PaletteGood, NewsOf::Us);
    if (payee == LocalPlayer)
        ShowNews(FormatText(GetUIString(PaysNoLongerText), NameOfNation(payer)), WarColour, NewsOf::Us);
}

}  // namespace

void ListenForDiplomacyNotices() {
    Happened.relationChanges.Tell(ShowRelationChange);
    Happened.partnersTornApart.Tell(ShowPartnerLost);
    Happened.agreementMade.Tell(ShowAgreementMade);
    Happened.agreementEnds.Tell(ShowAgreementEnd);
    Happened.contributionChanges.Tell(ShowContribution);
    Happened.contributionEnds.Tell(ShowContributionEnd);
}
