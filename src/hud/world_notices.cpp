#include "hud/world_notices.h"

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/ui_clock.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "graph/sound.h"
#include "hud/diplomacy/panel.h"
#include "hud/hud_skin.h"
#include "net/network_session.h"
#include "players/offers.h"
#include "players/player.h"
#include "players/votes.h"
#include "session/event_monitor.h"
#include "session/world_events.h"
#include "ui/message_popup.h"
#include "ui/timed_message.h"
#include "world/region.h"

namespace {

constexpr int GamePausedSound = 41, GameResumedSound = 42, WarheadsSound = 76;
constexpr int WorldNoticeSize = 8;

// They may lie over names on the map.
TimedMessage* ShowNotice(const std::string& text, Color color, int size = WorldNoticeSize) {
    TimedMessage* message = ShowTimedMessage(text, FindNoticeSize(text, size));
    message->color = color;
    message->background = true;
    return message;
}

void AnnounceRegion(const Region& region, bool ceded) {
    constexpr int OccupiedText = 2950, CededText = 3142, DestroyedText = 3452;
    constexpr int RegionSize = 9, RegionTicks = 240;
    if (!GetDisplay()) return;
    const Player* owner = region.IsOwned() ? &PlayerTable[region.Owner] : nullptr;
    int text = !owner ? DestroyedText : ceded ? CededText : OccupiedText;
    TimedMessage* message =
        ShowNotice(FormatText(GetUIString(text), region.DisplayName, owner ? owner->ResolvedName : ""),
                   owner ? owner->CurrentColor : CityColors.neutral, RegionSize);
    message->expiry = UITick + RegionTicks;
    message->y = static_cast<float>(DisplaySize.height - 2 * GetFontLineHeight(RegionSize)) - HudBottomPanelHeight();
}

void ShowAnswer(const DiplomaticOffer& offer) {
    if (offer.OfferingSide != LocalPlayer) return;
    bool accepted = offer.State == OfferAccepted, countered = offer.State == OfferCountered;
    if (GetDiplomacyPanelPlayer() == offer.ReceivingSide) return ShowOfferAnswerInPanel(accepted, countered);
    const Player& receiver = PlayerTable[offer.ReceivingSide];
    const char* answer = GetUIString(accepted ? 3157 : countered ? 3252 : 3158);
    ShowNotice(receiver.DisplayName + ": " + answer, receiver.CurrentColor);
}

void AnnounceVote(const DiplomaticVote& vote, int text, Color color) {
    ShowNotice(std::string(GetUIString(text)) + " " + vote.Describe().text, color);
}

void PlaySoundOfEvent(EventCode& code) {
    constexpr int PauseTicks = 10;
    if (UITick - code.lastSoundTime < PauseTicks) return;
    code.lastSoundTime = UITick;
    PlaySoundEffect(code.sound);
}

void ShowScriptMessage(const ScriptMessage& message) {
    if (Session.replayPlayer) return;  // who watches a recording has nothing to answer
    MessagePopup& popup = MessagePopupState;
    if (message.text.empty()) {
        if (popup.gameOnly) CloseMessagePopup();  // not a question that the player is being asked
        return;
    }
    ShowMessagePopup(message.text, message.dim);
    popup.okButton = message.okButton;
    popup.anchor = message.anchor;
    popup.textAlignment = message.textAlignment;
    popup.icon = message.portrait.empty() ? nullptr : GetLazyImage(message.portrait);
    popup.gameOnly = true;
}

}  // namespace

void ListenForWorldNotices() {
    Happened.regionChangesHands.Tell(AnnounceRegion);
    Happened.offerAnswered.Tell(ShowAnswer);
    Happened.voteAwaited.Tell([](const DiplomaticVote& vote) { AnnounceVote(vote, 3237, Rgb(255, 255, 0)); });
    Happened.voteEnded.Tell([](const DiplomaticVote& vote) {
        AnnounceVote(vote, vote.passed ? 2339 : 2340, vote.passed ? Rgb(37, 255, 69) : Rgb(255, 0, 0));
    });
    Happened.missilesOrdered.Tell([] { ShowTimedMessage(GetUIString(2630), 7); });
    Happened.scriptSpeaks.Tell(ShowScriptMessage);

    Happened.journalSounds.Tell(PlaySoundOfEvent);
    Happened.warheadsAreComing.Tell([] { PlaySoundEffect(WarheadsSound); });
    Happened.paused.Tell([] { PlaySoundEffect(GamePausedSound); });
    Happened.resumed.Tell([] { PlaySoundEffect(GameResumedSound); });
}
