/*
 * Builds the text of a confirmation question and shows it as a notice popup, holding an action
 * back until the player agrees. The public functions gather names from a mask of players, the open
 * offers or the items of an offer, and end in Ask, which puts the action behind the OK button.
 * Questions of war also go through DescribeFriends, once for each side. Where there is nothing to
 * warn of, the strike, lapse and cession questions skip the popup and call the action before they
 * return.
 */
#include "hud/diplomacy/questions.h"

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "hud/hud_drawing.h"
#include "session/view/game_loop.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/player_world_state.h"
#include "state/relations.h"
#include "ui/message_popup.h"

namespace {

enum {
    AttackText = 2004,
    DeclareItText = 3128,
    WarQuestionText = 3520,
    JoinsThemText = 3521,
    MayStayOutText = 3522,
    JoinsUsText = 3523,
    OursMayStayOutText = 3524,
    GiveLandText = 3530,
    LastLandText = 3531,
    GiveAwayText = 3532,
    AttackQuestionText = 3533,
    StrikeQuestionText = 3704,
    AcceptText = 3099,
    OthersLapseQuestionText = 3745,
};

void Ask(const std::string& question, int answer, std::function<void()> goAhead) {
    MessagePopup& popup = ShowNoticePopup(question);
    popup.okLabel = GetUIString(answer);
    popup.cancelButton = true;
    // Enter must not accept, or a stray key press could confirm something final.
    popup.enterAccepts = false;
    popup.onOk = WhenWorldIsFree(std::move(goAhead));
}

// Bit n stands for player n: 0b101 gives the names of players 0 and 2 in that order, and an empty
// mask gives an empty string.
std::string ListNations(uint32_t players) {
    std::string names;
    for (int player = 0; player < PlayerCount; player++)
        if (players >> player & 1) names += (names.empty() ? "" : ", ") + hudkit::NameOf(PlayerTable[player]);
    return names;
}

// A line on the player's friends: those who must help in a war with the other, or else those who needn't.
std::string DescribeFriends(int player, int other, int joinText, int stayOutText) {
    // With mutual defence, allies that have an active cease-fire with the other are left out. If 1
    // and 2 are allies and 2 has such a cease-fire, a bound alliance lists only 1, an unbound one
    // both.
    const bool bound = AllianceHasPolicy(player, PolicyMutualDefence);
    uint32_t friends = 0;
    for (int i = 0; i < PlayerCount; i++)
        if (i != player && i != other && PlayerTable[i].Active && IsAlliedWith(player, i) &&
            !(bound && IsCeaseFireActive(i, other)))
            friends |= 1u << i;
    return friends ? "\n" + FormatText(GetUIString(bound ? joinText : stayOutText), ListNations(friends)) : "";
}

void AskAboutWar(int other, int question, int answer, std::function<void()> goAhead) {
    Ask(FormatText(GetUIString(question), hudkit::NameOf(PlayerTable[other])) +
            DescribeFriends(other, LocalPlayer, JoinsThemText, MayStayOutText) +
            DescribeFriends(LocalPlayer, other, JoinsUsText, OursMayStayOutText),
        answer, std::move(goAhead));
}

int CountRegionsOf(int player) {
    return int(std::ranges::count_if(CurrentMap->Regions, [&](const auto& region) { return region->Owner == player; }));
}

}  // namespace

void AskBeforeWar(int other, std::function<void()> goAhead) {
    AskAboutWar(other, WarQuestionText, DeclareItText, std::move(goAhead));
}

void AskBeforeFirstShot(int other, std::function<void()> goAhead) {
    AskAboutWar(other, AttackQuestionText, AttackText, std::move(goAhead));
}

void AskBeforeStrikes(uint32_t others, std::function<void()> goAhead) {
    if (!others) return goAhead();
    Ask(FormatText(GetUIString(StrikeQuestionText), ListNations(others)), AttackText, std::move(goAhead));
}

void AskBeforeLapse(const DiplomaticOffer& accepted, std::function<void()> goAhead) {
    std::string others;
    for (const OfferRef& offer : GetOffers()) {
        if (offer->ReceivingSide != LocalPlayer || offer->State != OfferOpen) continue;
        // Compared by global id, so that the offer being accepted doesn't warn about itself.
        if (offer->GlobalOfferID == accepted.GlobalOfferID) continue;
        others += (others.empty() ? "" : ", ") + hudkit::NameOf(PlayerTable[offer->OfferingSide]);
    }
    if (others.empty()) return goAhead();
    Ask(FormatText(GetUIString(OthersLapseQuestionText), others), AcceptText, std::move(goAhead));
}

void AskBeforeCession(int receiver, const OfferItemList& given, std::function<void()> goAhead) {
    std::string regions;
    int count = 0;
    for (const OfferItem& item : given) {
        // Items of other types, and numbers without a region, are neither named nor counted.
        const Region* region = item.type == OfferTerritory ? GetRegionByIndex(item.value) : nullptr;
        if (!region) continue;
        regions += (count++ ? ", " : "") + region->DisplayName;
    }
    if (!count) return goAhead();
    std::string question = FormatText(GetUIString(GiveLandText), regions, hudkit::NameOf(PlayerTable[receiver]));
    // Of three regions owned, giving three adds this line, giving two doesn't.
    if (count >= CountRegionsOf(LocalPlayer)) question += std::string("\n") + GetUIString(LastLandText);
    Ask(question, GiveAwayText, std::move(goAhead));
}
