#include "hud/world_notices.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <utility>
#include <vector>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/threads/thread_settings.h"
#include "core/threads/world_slot.h"
#include "core/ui_clock.h"
#include "graph/color.h"
#include "graph/lazy_image.h"
#include "graph/sound.h"
#include "hud/diplomacy/offer_composition.h"
#include "hud/diplomacy/panel.h"
#include "hud/hud_drawing.h"
#include "hud/hud_skin.h"
#include "hud/news.h"
#include "hud/score_panel.h"
#include "net/network_session.h"
#include "players/offers.h"
#include "players/vote_results.h"
#include "players/votes.h"
#include "rules/explosions/explosion_type.h"
#include "seams/turns.h"
#include "session/event_monitor.h"
#include "state/map/map_struct.h"
#include "state/map/region.h"
#include "state/player.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "ui/message_popup.h"
#include "units/unit_queries.h"

namespace {

constexpr int GamePausedSound = 41, GameResumedSound = 42, WarheadsSound = 76;

void AnnounceRegion(const Region& region, int oldOwner, bool ceded) {
    constexpr int OccupiedText = 2950, CededText = 3142, DestroyedText = 3452, LostText = 3550, TakenText = 3551;
    auto nameOf = [](int player) { return IsPlayer(player) ? PlayerTable[player].ResolvedName : std::string(); };
    const bool owned = region.IsOwned(), wasOurs = oldOwner == LocalPlayer, isOurs = region.Owner == LocalPlayer;
    const int text = !owned                         ? DestroyedText
                     : ceded                        ? CededText
                     : wasOurs                      ? LostText
                     : isOurs && IsPlayer(oldOwner) ? TakenText
                                                    : OccupiedText;
    const Color& lamp = wasOurs && !ceded ? WarColour
                        : owned           ? PlayerTable[region.Owner].CurrentColor
                                          : CityColors.neutral;
    const std::string news =
        FormatText(GetUIString(text), region.DisplayName, nameOf(text == TakenText ? oldOwner : region.Owner));
    const bool concernsUs = LocalPlayer >= 0 && (wasOurs || isOurs);
    if (concernsUs) NoteInJournal(news);
    ShowNews(news, lamp, concernsUs ? NewsOf::Us : NewsOf::Others);
}

// How far it was from what a computer player would take, which only the process knows where he thinks.
int FindHintOf(const DiplomaticOffer& offer) {
    constexpr int LittleMoreText = 3564, FarMoreText = 3565, NoPriceText = 3568;
    constexpr float NearlyEnough = -4, Unthinkable = -9000;
    if (!headWorld || offer.State != OfferDeclined || !PlayerTable[offer.ReceivingSide].AI) return 0;
    if (offer.AsksTooMuch) return NoPriceText;
    const bool asksForGifts =
        std::ranges::any_of(offer.Requests, [](const OfferItem& item) { return !IsMutualOfferItem(item.type); });
    if (offer.Value >= 0 || offer.Value < Unthinkable) return asksForGifts ? NoPriceText : 0;
    return offer.Value > NearlyEnough ? LittleMoreText : FarMoreText;
}

constexpr int OurOfferText = 3691, TheirOfferLapsedText = 3692, LapsedText = 3693;

void NoteFateOfOurOffer(const DiplomaticOffer& offer, const std::string& fate) {
    NoteInJournal(FormatText(GetUIString(OurOfferText), hudkit::NameOf(PlayerTable[offer.ReceivingSide]), fate));
}

// Whoever looks for an offer later finds here what became of it.
void NoteLapse(const DiplomaticOffer& offer) {
    if (offer.OfferingSide == LocalPlayer) return NoteFateOfOurOffer(offer, GetUIString(LapsedText));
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
    const bool haveAgreed = offer.ReceivingSide != LocalPlayer && PlayerSet(offer.Agreed).Has(LocalPlayer);
    if (!isPartnership || !haveAgreed || offer.State != OfferDeclined) return;
    const std::string news = FormatText(GetUIString(NoPartnersText), hudkit::NameOf(PlayerTable[offer.ReceivingSide]),
                                        hudkit::NameOf(PlayerTable[offer.OfferingSide]));
    NoteInJournal(news);
    ShowNews(news, WarColour, NewsOf::Us);
}

void ShowAnswer(const DiplomaticOffer& offer) {
    const bool timedOut = offer.State == OfferDeclined && !offer.IsAnswered;
    if (offer.ReceivingSide == LocalPlayer && timedOut) return NoteLapse(offer);
    if (offer.OfferingSide != LocalPlayer) return TellAlliesWhoDeclined(offer);
    bool accepted = offer.State == OfferAccepted, countered = offer.State == OfferCountered;
    const int hint = FindHintOf(offer);
    const std::string answer = GetUIString(accepted    ? 3157
                                           : countered ? 3252
                                                       : 3158) +
                               (hint ? std::string(". ") + GetUIString(hint) : std::string());
    NoteFateOfOurOffer(offer, answer);
    if (GetDiplomacyPanelPlayer() == offer.ReceivingSide) return ShowOfferAnswerInPanel(offer.State, hint);
    ShowNews(FormatText("%s: %s", hudkit::NameOf(PlayerTable[offer.ReceivingSide]), answer),
             accepted    ? PaletteGood
             : countered ? PaletteWarning
                         : WarColour,
             NewsOf::Us);
}

constexpr int NewVoteText = 3237;

std::string TellOfVote(const DiplomaticVote& vote, int text) {
    return FormatText("%s %s", GetUIString(text), vote.Describe().text);
}

void AnnounceVote(const DiplomaticVote& vote) { ShowNews(TellOfVote(vote, NewVoteText), PaletteWarning, NewsOf::Us); }

void AnnounceResult(const DiplomaticVote& vote) {
    constexpr int WaitsForUsText = 4746;
    WithdrawNews(TellOfVote(vote, NewVoteText));
    std::string news = TellOfVote(vote, vote.passed ? 2339 : 2340);
    if (vote.passed && vote.type == VoteAdmitPartner && vote.proposer == LocalPlayer && FindAwaitedOffer(vote)) {
        news = FormatText(GetUIString(WaitsForUsText), news);
        NoteInJournal(news);
    }
    ShowNews(news, vote.passed ? PaletteGood : WarColour, NewsOf::Us);
}

std::string ExplainPause(const EventLogEntry& reason) {
    constexpr int PausedText = 3675;
    return FormatText(GetUIString(PausedText), reason.text);
}

// Whoever presses the space bar now would let time run again.
void TellWhyGamePauses(const Unit*) {
    if (EventLog.empty() || IsPlayerPausing(LocalPlayer)) return;
    ShowPauseNews(ExplainPause(GetLatestNews()));
}

void TellWhoStruck(const StrikeFacts& strike, const Unit& city, int) {
    if (InHeadWorld()) return;
    EventLogEntry* news = FindNewsOfStrike(*city.City);
    if (!news) return;
    const std::string before = ExplainPause(*news);
    AddStriker(*news, strike);
    RewordPauseNews(before, ExplainPause(*news));
}

void TellOfNuclearBlast(const StrikeFacts& strike, const GlobePoint& place) {
    constexpr int NuclearBlastText = 3714;
    if (InHeadWorld()) return;
    NoteInJournal(FormatText(GetUIString(NuclearBlastText), hudkit::NameOf(PlayerTable[strike.attacker])), place);
}

void PlaySoundOfEvent(EventCode& code) {
    constexpr int PauseTicks = 10;
    if (UITick - code.lastSoundTime < PauseTicks) return;
    code.lastSoundTime = UITick;
    PlayWorldSignal(code.sound);
}

constexpr int SurrendersText = 2926;
ByPlayer<int64_t> ToldSurrenders{};  // until when they stand there

// What a saved game brings along is old news.
void ForgetOldSurrenders() {
    for (int player = 0; player < PlayerCount; player++) ToldSurrenders[player] = PlayerTable[player].SurrenderTick;
}

void NoteSurrender(int player) {
    if (!InHeadWorld() && player != LocalPlayer)
        NoteInJournal(FormatText(GetUIString(SurrendersText), hudkit::NameOf(PlayerTable[player])));
}

std::vector<std::function<void()>> ScriptsWait;  // until the player has answered a question

bool IsQuestionOpen() { return IsMessagePopupOpen() && !MessagePopupState.gameOnly; }

// What scripts say at the same moment stands in one message.
void SayForScript(const ScriptMessage& message) {
    MessagePopup& popup = MessagePopupState;
    AppendMessagePopup(message.text, message.dim);
    popup.modal |= message.dim;
    popup.okButton |= message.okButton;
    if (std::exchange(popup.gameOnly, true)) return;
    popup.anchor = message.anchor;
    popup.textAlignment = message.textAlignment;
    popup.icon = message.portrait.empty() ? nullptr : GetLazyImage(message.portrait);
}

void ShowScriptMessage(const ScriptMessage& message) {
    if (Session.replayPlayer) return;  // who watches a recording has nothing to answer
    if (message.text.empty()) {
        ScriptsWait.clear();
        if (MessagePopupState.gameOnly) CloseMessagePopup();
    } else if (IsQuestionOpen()) {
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
    for (const auto& say : std::exchange(ScriptsWait, {})) say();
}

// Whoever bombs a city that a partner besieges hits him too.
void TellOfTreason(int attacker, int victim) {
    constexpr int WeHitPartnerText = 3781, PartnerHitUsText = 3782;
    if (InHeadWorld() || !IsAlliedWith(attacker, victim)) return;
    if (attacker == LocalPlayer)
        NoteInJournal(FormatText(GetUIString(WeHitPartnerText), hudkit::NameOf(PlayerTable[victim])));
    else if (victim == LocalPlayer)
        NoteInJournal(FormatText(GetUIString(PartnerHitUsText), hudkit::NameOf(PlayerTable[attacker])));
}

}  // namespace

void TellOfSurrenders() {
    for (int player = 0; player < PlayerCount; player++) {
        const int64_t until = PlayerTable[player].SurrenderTick;
        if (until <= UITick || std::exchange(ToldSurrenders[player], until) == until || player == LocalPlayer) continue;
        ShowNews(FormatText(GetUIString(SurrendersText), hudkit::NameOf(PlayerTable[player])),
                 PlayerTable[player].CurrentColor, NewsOf::Us);
    }
}

void ListenForWorldNotices() {
    Happened.regionChangesHands.Tell(AnnounceRegion);
    Happened.offerAnswered.Tell(ShowAnswer);
    Happened.offerLapsed.Tell(NoteLapse);
    Happened.offerAnswered.Tell(NoteEndOfOffer);
    Happened.offerLapsed.Tell(NoteEndOfOffer);
    Happened.sideSurrendered.Tell(NoteSurrender);
    Happened.worldsOpened.Tell(ForgetOldSurrenders);
    Happened.reserveDeploys.Tell([](const Unit& unit) {
        constexpr int DeployedText = 3690;
        NoteInJournal(FormatText(GetUIString(DeployedText), hudkit::NameOf(*unit.Type)), unit.Position);
    });
    Happened.peopleKilled.Tell(TellWhoStruck);
    Happened.unitKilled.Tell(NoteDeath);
    Happened.allyStruck.Tell(TellOfTreason);
    Happened.nuclearBlast.Tell(TellOfNuclearBlast);
    Happened.voteAwaited.Tell(AnnounceVote);
    Happened.voteEnded.Tell(AnnounceResult);
    Happened.missilesOrdered.Tell([] { ShowNews(GetUIString(2630), PaletteCold, NewsOf::Us); });
    Happened.noPortInReach.Tell([](const Unit& ship) {
        constexpr int NoPortText = 4974;
        NoteInJournal(FormatText(GetUIString(NoPortText), GetDisplayName(ship)));
    });
    Happened.peaceStopsPlan.Tell([](const std::string& plan, int player) {
        constexpr int PlanStopsText = 4730;
        NoteInJournal(FormatText(GetUIString(PlanStopsText), plan, hudkit::NameOf(PlayerTable[player])));
    });
    Happened.scriptSpeaks.Tell(ShowScriptMessage);
    Happened.frameStepped.Tell(LetScriptsSpeak);
    Happened.gameEnded.Tell([] { ScriptsWait.clear(); });
    Happened.worldsClosing.Tell([] { ScriptsWait.clear(); });

    Happened.journalPauses.Tell(TellWhyGamePauses);
    Happened.journalSounds.Tell(PlaySoundOfEvent);
    Happened.warheadsAreComing.Tell([] { PlayWorldSignal(WarheadsSound); });
    Happened.speedChosen.Tell([](int speed) {
        if (speed == 0 && IsMainThread()) UpdatePositionalSounds(false);  // at once: the next frame may be slow
    });
    Happened.paused.Tell([] { PlaySoundEffect(GamePausedSound); });
    Happened.resumed.Tell([] { PlaySoundEffect(GameResumedSound); });
    Happened.resumed.Tell(WithdrawPauseNews);
}
