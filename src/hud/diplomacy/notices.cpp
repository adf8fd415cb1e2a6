#include <algorithm>
#include <cmath>
#include <vector>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/threads/world_slot.h"
#include "core/ui_clock.h"
#include "graph/display.h"
#include "graph/sound.h"
#include "hud/world_notices.h"
#include "players/player_kind.h"
#include "players/relations.h"
#include "session/player_world_state.h"
#include "session/world_events.h"
#include "session/world_state.h"
#include "ui/timed_message.h"

namespace {

constexpr Color Red = Rgb(255, 0, 0), Green = Rgb(0, 255, 0), Yellow = Rgb(255, 255, 0), White = Rgb(255, 255, 255);
constexpr float BottomMargin = 320;  // clear of the buttons
constexpr int AllianceMadeSound = 59, AllianceLeftSound = 60;

TimedMessage& Show(const std::string& text, Color color, int size) {
    TimedMessage& message = *ShowTimedMessage(text, size);
    message.color = color;
    message.background = true;  // it may lie over the diplomacy panel
    return message;
}

// At the foot of the screen, for twice the usual time.
void ShowAtBottom(const std::string& text, Color color, int size) {
    TimedMessage& message = Show(text, color, FindNoticeSize(text, size));
    message.expiry = UITick + 240;
    message.y = static_cast<float>(DisplaySize.height) - BottomMargin * UIScale.y;
}

bool IsActivePlayer(int player) { return IsPlayer(player) && PlayerTable[player].Active; }
const std::string& DisplayNameOf(int player) { return PlayerTable[player].DisplayName; }

struct Notice {
    std::string text;
    Color color = White;
    int sound = 0;
    int size = 8;
};

Notice LeavingNotice(int player, int other) {
    Notice notice{"", Red, AllianceLeftSound};
    int alliance = GetAllianceIndex(player);
    if (player == LocalPlayer) {
        notice.text = GetUIString(other == LocalPlayer ? 2396 : 2392);
    } else if (alliance >= 0 && alliance < static_cast<int>(GetCurrentWorld()->alliances.size())) {
        int founder = std::min<int>(GetCurrentWorld()->alliances[alliance].founder, MaxPlayers - 1);
        notice.text = FormatText(GetUIString(2394), DisplayNameOf(player), PlayerTable[founder].LocalizedName);
        notice.color = Yellow;
    }
    return notice;
}

Notice ChangeNotice(int relation, int player, int other) {
    int before = GetCurrentWorld()->players[player].Relations[other];
    bool concernsLocal = player == LocalPlayer || other == LocalPlayer;
    auto about = [&](int text, Color colorForLocal, int sound = 0) {
        constexpr int SizeForOthers = 5;  // at which all names fit, as many such lines may stand together
        return Notice{FormatText(GetUIString(text), DisplayNameOf(player), DisplayNameOf(other)),
                      concernsLocal ? colorForLocal : White, sound, concernsLocal ? 8 : SizeForOthers};
    };
    switch (relation) {
        case RelationWar:
            return before > RelationWar ? about(3135, Red) : Notice{};
        case RelationPeace:
            if (before < RelationPartnership) return about(3136, Green);
            return {FormatText(GetUIString(2395), DisplayNameOf(player)), Yellow, AllianceLeftSound};
        case RelationPartnership:
            return before < RelationPartnership ? about(3137, Green, AllianceMadeSound) : Notice{};
        case RelationAlliance:
            return before < RelationAlliance ? about(3138, Green, AllianceMadeSound) : Notice{};
        default:
            return {};
    }
}

void ShowAgreementNotice(int text, Color color, int kind, int player, int other, bool before) {
    if (InHeadWorld() || !IsPlayer(player) || !IsPlayer(other) || kind < 0 || kind >= AgreementKinds) return;
    if (other == LocalPlayer) std::swap(player, other);
    if (player != LocalPlayer || HasAgreementWith(player, other, kind) != before) return;
    Show(FormatText(GetUIString(text), DisplayNameOf(other), GetUIString(3145 + kind)), color, 6);
}

float GetShare(int payer, int payee) { return GetReparationAmount(GetCurrentWorld()->players[payer], payee); }

void ShowRelationChange(int relation, int player, int other) {
    if (InHeadWorld() || !IsActivePlayer(player) || (other != -1 && !IsActivePlayer(other))) return;
    if (other == -1 && relation != AllianceIsLeft) return;
    Notice notice = relation == AllianceIsLeft ? LeavingNotice(player, other) : ChangeNotice(relation, player, other);
    if (notice.sound) PlaySoundEffect(notice.sound, true, true);
    if (!notice.text.empty()) ShowAtBottom(notice.text, notice.color, notice.size);
}

void ShowAgreementMade(int kind, int player, int other) {
    ShowAgreementNotice(3168, Green, kind, player, other, false);
}
void ShowAgreementEnd(int kind, int player, int other) { ShowAgreementNotice(3169, Red, kind, player, other, true); }

void ShowContribution(int payer, int payee, float share) {
    if (InHeadWorld() || !IsPlayer(payer) || !IsPlayer(payee) || GetShare(payer, payee) == share) return;
    int percent = static_cast<int>(std::lround(share * 100));
    if (payer == LocalPlayer) ShowAtBottom(FormatText(GetUIString(3170), percent, DisplayNameOf(payee)), Red, 6);
    if (payee == LocalPlayer) ShowAtBottom(FormatText(GetUIString(3171), DisplayNameOf(payer), percent), Green, 6);
}

void ShowContributionEnd(int payer, int payee) {
    if (InHeadWorld() || !IsPlayer(payer) || !IsPlayer(payee) || GetShare(payer, payee) <= 0) return;
    if (payer == LocalPlayer) Show(FormatText(GetUIString(3172), DisplayNameOf(payee)), Green, 6);
    if (payee == LocalPlayer) Show(FormatText(GetUIString(3173), DisplayNameOf(payer)), Red, 6);
}

}  // namespace

void ListenForDiplomacyNotices() {
    Happened.relationChanges.Tell(ShowRelationChange);
    Happened.agreementMade.Tell(ShowAgreementMade);
    Happened.agreementEnds.Tell(ShowAgreementEnd);
    Happened.contributionChanges.Tell(ShowContribution);
    Happened.contributionEnds.Tell(ShowContributionEnd);
}
