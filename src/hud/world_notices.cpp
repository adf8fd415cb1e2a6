/*
 * Turns events of the world into news over the map, journal entries, sounds and messages.
 * ListenForWorldNotices hooks the functions here to the events of Happened, which then drive them.
 * The end of an offer goes to the journal, the open diplomacy panel or the news, depending on the
 * local player's part in it. Messages of scripts share one popup and the queue ScriptsWait: while
 * a question is open they wait there, and LetScriptsSpeak lets them out on a later frame step.
 */
#include "hud/world_notices.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <utility>
#include <vector>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/threads/thread_settings.h"
#include "core/ui_clock.h"
#include "graph/color.h"
#include "graph/lazy_image.h"
#include "graph/sound.h"
#include "hud/diplomacy/offer_composition.h"
#include "hud/diplomacy/panel.h"
#include "hud/hud_drawing.h"
#include "hud/news.h"
#include "hud/score_panel.h"
#include "net/network_session.h"
#include "players/offers.h"
#include "players/vote_results.h"
#include "players/votes.h"
#include "seams/turns.h"
#include "session/journal/log.h"
#include "state/map/region.h"
#include "state/player.h"
#include "state/player_kind.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "ui/message_popup.h"
#include "ui/texts.h"

namespace {

constexpr int GamePausedSound = 41, GameResumedSound = 42, WarheadsSound = 76;

// The first case that fits picks the text, so a region without an owner counts as destroyed even
// if it was ours. If we are player 1, a region going from 1 to 2 is lost and names 2; from 2 to 1
// it is taken and also names 2, the old owner.
void AnnounceRegion(const Region& region, int oldOwner, bool ceded) {
    constexpr int CededText = 3142, DestroyedText = 3452, LostText = 3550, TakenText = 3551;
    auto nameOf = [](int player) { return IsPlayer(player) ? PlayerTable[player].ResolvedName : std::string(); };
    // Without the IsPlayer check an owner who is no player could match a LocalPlayer who is none
    // either.
    auto isUs = [](int player) { return IsPlayer(player) && player == LocalPlayer; };
    const bool owned = region.IsOwned(), wasOurs = isUs(oldOwner), isOurs = isUs(region.Owner);
    const int text = !owned                         ? DestroyedText
                     : ceded                        ? CededText
                     : wasOurs                      ? LostText
                     : isOurs && IsPlayer(oldOwner) ? TakenText
                                                    : FallsToText;
    // PlayerTable is read only for an owned region, since otherwise region.Owner is no index into
    // it.
    const Color& lamp = wasOurs && !ceded ? WarColour
                        : owned           ? PlayerTable[region.Owner].CurrentColor
                                          : CityColors.neutral;
    const std::string news =
        FormatText(GetUIString(text), region.DisplayName, nameOf(text == TakenText ? oldOwner : region.Owner));
    // Only what we gain or lose goes into the journal; the rest is passing news about others.
    wasOurs || isOurs ? ShowNews(NoteInJournal(news), lamp) : ShowNews(news, lamp, NewsOf::Others);
}

// How far it was from what a computer player would take, which only the process knows where he thinks.
int FindHintOf(const DiplomaticOffer& offer) {
    constexpr int LittleMoreText = 3564, FarMoreText = 3565, NoPriceText = 3568;
    constexpr float NearlyEnough = -4, Unthinkable = -9000;
    if (!headWorld || offer.State != OfferDeclined || !PlayerTable[offer.ReceivingSide].AI) return 0;
    if (offer.AsksTooMuch) return NoPriceText;
    const bool asksForGifts =
        std::ranges::any_of(offer.Requests, [](const OfferItem& item) { return !IsMutualOfferItem(item.type); });
    // Outside -9000 to 0 the value says nothing about a distance, so the hint is that there is no
    // price if gifts were asked for, else none at all. Within it, -3 lacks a little, while -4 and
    // below lack much.
    if (offer.Value >= 0 || offer.Value < Unthinkable) return asksForGifts ? NoPriceText : 0;
    return offer.Value > NearlyEnough ? LittleMoreText : FarMoreText;
}

constexpr int OurOfferText = 3691, TheirOfferLapsedText = 3692;

// Gives back the journal entry so that ShowAnswer can show the same one as news; NoteLapse needs
// only the note.
const EventLogEntry* NoteFateOfOurOffer(const DiplomaticOffer& offer, const std::string& fate) {
    return NoteInJournal(FormatText(GetUIString(OurOfferText), hudkit::NameOf(PlayerTable[offer.ReceivingSide]), fate));
}

// Whoever looks for an offer later finds here what became of it.
void NoteLapse(const DiplomaticOffer& offer) {
    if (offer.OfferingSide == LocalPlayer) NoteFateOfOurOffer(offer, GetUIString(LapsedText));
    if (offer.ReceivingSide != LocalPlayer) return;
    std::string items;
    for (const std::string& item : ListOfferItems(offer)) items += (items.empty() ? "" : "; ") + item;
    NoteInJournal(
        FormatText(GetUIString(TheirOfferLapsedText), hudkit::NameOf(PlayerTable[offer.OfferingSide]), items));
}

// Allies vote on a new partner before the one whom he asked has answered.
void TellAlliesWhoDeclined(const DiplomaticOffer& offer) {
    constexpr int NoPartnersText = 4724;
    const bool isPartnership = offer.RequestsItem(OfferPartnership) || offer.FindOfferedItem(OfferPartnership);
    // Concerns only those who had already agreed to the partnership, and not the one who declined
    // it.
    const bool haveAgreed = offer.ReceivingSide != LocalPlayer && PlayerSet(offer.Agreed).Has(LocalPlayer);
    if (!isPartnership || !haveAgreed || offer.State != OfferDeclined) return;
    const std::string news = FormatText(GetUIString(NoPartnersText), hudkit::NameOf(PlayerTable[offer.ReceivingSide]),
                                        hudkit::NameOf(PlayerTable[offer.OfferingSide]));
    ShowNews(NoteInJournal(news), WarColour);
}

void ShowAnswer(const DiplomaticOffer& offer) {
    // Declined without IsAnswered means that time ran out. The receiver then gets a journal note
    // and no news; whoever made the offer is told as of any declined one.
    const bool timedOut = offer.State == OfferDeclined && !offer.IsAnswered;
    if (offer.ReceivingSide == LocalPlayer && timedOut) return NoteLapse(offer);
    // An offer that the local player has answered himself also comes this way, and is dropped
    // there because he is its receiver.
    if (offer.OfferingSide != LocalPlayer) return TellAlliesWhoDeclined(offer);
    bool accepted = offer.State == OfferAccepted, countered = offer.State == OfferCountered;
    const int hint = FindHintOf(offer);
    const std::string answer = GetUIString(accepted    ? 3157
                                           : countered ? 3252
                                                       : 3158) +
                               (hint ? std::string(". ") + GetUIString(hint) : std::string());
    const EventLogEntry* news = NoteFateOfOurOffer(offer, answer);
    // The journal has its note by now in either case; an open panel of that player merely takes
    // the place of the news.
    if (GetDiplomacyPanelPlayer() == offer.ReceivingSide) return ShowOfferAnswerInPanel(offer.State, hint);
    ShowNews(news, accepted ? PaletteGood : countered ? PaletteWarning : WarColour);
}

constexpr int NewVoteText = 3237;

std::string TellOfVote(const DiplomaticVote& vote, int text) {
    return FormatText("%s %s", GetUIString(text), vote.Describe().text);
}

void AnnounceVote(const DiplomaticVote& vote) { ShowNews(TellOfVote(vote, NewVoteText), PaletteWarning, NewsOf::Us); }

void AnnounceResult(const DiplomaticVote& vote) {
    constexpr int WaitsForUsText = 4746;
    // The announcement is withdrawn by its text, so it must be built here just as AnnounceVote
    // built it.
    WithdrawNews(TellOfVote(vote, NewVoteText));
    const std::string news = TellOfVote(vote, vote.passed ? 2339 : 2340);
    // The vote has passed, but our offer to the new partner still waits, so this result gets a
    // longer text and a place in the journal.
    if (vote.passed && vote.type == VoteAdmitPartner && vote.proposer == LocalPlayer &&
        FindAwaitedOffer(vote.subject, LocalPlayer))
        return ShowNews(NoteInJournal(FormatText(GetUIString(WaitsForUsText), news)), PaletteGood);
    ShowNews(news, vote.passed ? PaletteGood : WarColour, NewsOf::Us);
}

// Whoever presses the space bar now would let time run again.
void TellWhyGamePauses(const Unit*) {
    if (!IsPlayerPausing(LocalPlayer)) ShowPauseNews(&GetLatestNews());
}

void PlaySoundOfEvent(EventCode& code) {
    constexpr int PauseTicks = 10;
    // The limit holds for each event code by itself. After a sound at tick 100 one at 105 is
    // dropped and one at 110 plays; a dropped one doesn't move the time on.
    if (UITick - code.lastSoundTime < PauseTicks) return;
    code.lastSoundTime = UITick;
    PlayWorldSignal(code.sound);
}

// In a network game it stands among the notices about the players.
void TellOfSurrender(int player) {
    constexpr int SurrendersText = 2926;
    if (player == LocalPlayer) return;
    const EventLogEntry* news =
        NoteInJournal(FormatText(GetUIString(SurrendersText), hudkit::NameOf(PlayerTable[player])));
    if (!IsNetworkGame()) ShowNews(news, PlayerTable[player].CurrentColor);
}

std::vector<std::function<void()>> ScriptsWait;  // until the player has answered a question

// gameOnly marks a popup that scripts have filled, which further messages may join. Any other open
// popup counts as a question.
bool IsQuestionOpen() { return IsMessagePopupOpen() && !MessagePopupState.gameOnly; }

// What scripts say at the same moment stands in one message.
void SayForScript(const ScriptMessage& message) {
    MessagePopup& popup = MessagePopupState;
    AppendMessagePopup(message.text, message.dim);
    popup.modal |= message.dim;
    popup.okButton |= message.okButton;
    // The first message sets gameOnly and goes on to choose anchor, alignment and portrait. Later
    // ones find it set and leave those alone, adding only their text and flags.
    if (std::exchange(popup.gameOnly, true)) return;
    popup.anchor = message.anchor;
    popup.textAlignment = message.textAlignment;
    popup.keysPass = !popup.modal;
    popup.icon = message.portrait.empty() ? nullptr : GetLazyImage(message.portrait);
}

void ShowScriptMessage(const ScriptMessage& message) {
    if (Session.replayPlayer) return;  // who watches a recording has nothing to answer
    // An empty text is the order to clear up: it drops the waiting messages and closes a popup of
    // scripts, but leaves a question open.
    if (message.text.empty()) {
        ScriptsWait.clear();
        if (MessagePopupState.gameOnly) CloseMessagePopup();
    } else if (IsQuestionOpen()) {
        // The lambda keeps the fields and not the reference, as message need not outlive this
        // call.
        ScriptsWait.push_back([text = message.text, dim = message.dim, okButton = message.okButton,
                               anchor = message.anchor, alignment = message.textAlignment,
                               portrait = message.portrait] {
            SayForScript({text, dim, okButton, anchor, alignment, portrait});
        });
    } else {
        SayForScript(message);
    }
}

void LetScriptsSpeak(int) {
    if (ScriptsWait.empty() || IsQuestionOpen()) return;
    // The queue is emptied before the first message speaks, so the loop runs over a list that
    // nothing else can change. They speak in the order they came.
    for (const auto& say : std::exchange(ScriptsWait, {})) say();
}

}  // namespace

void ListenForWorldNotices() {
    Happened.regionChangesHands.Tell(AnnounceRegion);
    Happened.offerAnswered.Tell(ShowAnswer);
    Happened.offerLapsed.Tell(NoteLapse);
    Happened.offerAnswered.Tell(NoteEndOfOffer);
    Happened.offerLapsed.Tell(NoteEndOfOffer);
    Happened.sideSurrendered.Tell(TellOfSurrender);
    Happened.voteAwaited.Tell(AnnounceVote);
    Happened.voteEnded.Tell(AnnounceResult);
    Happened.missilesOrdered.Tell([] { ShowNews(GetUIString(2630), PaletteCold, NewsOf::Us); });
    Happened.scriptSpeaks.Tell(ShowScriptMessage);
    Happened.frameStepped.Tell(LetScriptsSpeak);
    // What still waits belongs to the game that ends and must not turn up in the next.
    Happened.gameEnded.Tell([] { ScriptsWait.clear(); });
    Happened.worldsClosing.Tell([] { ScriptsWait.clear(); });

    Happened.journalPauses.Tell(TellWhyGamePauses);
    Happened.journalCleared.Tell(ClearNews);
    Happened.journalSounds.Tell(PlaySoundOfEvent);
    Happened.warheadsAreComing.Tell([] { PlayWorldSignal(WarheadsSound); });
    Happened.speedChosen.Tell([](int speed) {
        if (speed == 0 && IsMainThread()) UpdatePositionalSounds(false);  // at once: the next frame may be slow
    });
    Happened.paused.Tell([] { PlaySoundEffect(GamePausedSound); });
    Happened.resumed.Tell([] { PlaySoundEffect(GameResumedSound); });
    Happened.resumed.Tell(WithdrawPauseNews);
}
