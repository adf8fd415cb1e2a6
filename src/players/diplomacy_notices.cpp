/*
 * Turns changes between players into timed messages and sounds for the local player, and
 * separately holds relation changes back until they are applied together. The notices compare the
 * announced change with what the world holds at the moment, so they must come before the change
 * itself; afterwards they would stay silent or pick the wrong wording. The head world shows none.
 */
#include "players/diplomacy_notices.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/language.h"
#include "core/text_format.h"
#include "core/world_slot.h"
#include "graph/sound.h"
#include "net/diplomacy_messages.h"
#include "players/player.h"
#include "players/relations.h"
#include "session/player_world_state.h"
#include "session/world_state.h"
#include "ui/timed_message.h"
#include "ui/ui_clock.h"

namespace {

constexpr Color Red = Rgb(255, 0, 0), Green = Rgb(0, 255, 0), Yellow = Rgb(255, 255, 0), White = Rgb(255, 255, 255);
constexpr int AllianceMadeSound = 59, AllianceLeftSound = 60;

void Show(const std::string& text, Color color, int size) {
    TimedMessage* message = ShowTimedMessage(text, size);
    if (!message) return;
    message->color = color;
    message->expiry = UITick + 240;
}

bool IsPlayer(int player) { return player >= 0 && player < PlayerCount; }
bool IsActivePlayer(int player) { return IsPlayer(player) && PlayerTable[player].Active; }
const std::string& NameOf(int player) { return PlayerTable[player].DisplayName; }
bool InHeadWorld() { return GetCurrentWorld()->isHead; }

// An empty text shows nothing and sound 0 plays nothing, so a default Notice is silence.
struct Notice {
    std::string text;
    Color color = White;
    int sound = 0;
};

Notice LeavingNotice(int player, int other) {
    // Red is for the local player's own leaving; the branch for others turns it yellow. Without a
    // valid alliance the text of another player stays empty, and only the sound remains.
    Notice notice{"", Red, AllianceLeftSound};
    int alliance = GetAllianceIndex(player);
    if (player == LocalPlayer) {
        notice.text = GetUIString(other == LocalPlayer ? 2396 : 2392);
    } else if (alliance >= 0 && alliance < static_cast<int>(GetCurrentWorld()->alliances.size())) {
        int founder = std::min<int>(GetCurrentWorld()->alliances[alliance].founder, MaxPlayers - 1);
        notice.text = FormatText(GetUIString(2394), NameOf(player), PlayerTable[founder].LocalizedName);
        notice.color = Yellow;
    }
    return notice;
}

Notice ChangeNotice(int relation, int player, int other) {
    // A higher relation is a closer one, so the comparisons below tell a step up from a step down.
    int before = GetCurrentWorld()->players[player].Relations[other];
    bool concernsLocal = player == LocalPlayer || other == LocalPlayer;
    auto about = [&](int text, Color colorForLocal, int sound = 0) {
        return Notice{FormatText(GetUIString(text), NameOf(player), NameOf(other)),
                      concernsLocal ? colorForLocal : White, sound};
    };
    switch (relation) {
        case RelationWar:
            return before > RelationWar ? about(3135, Red) : Notice{};
        case RelationPeace:
            // Coming from partnership or above, peace is a step down and gets the sound of
            // leaving, with only `player` named.
            if (before < RelationPartnership) return about(3136, Green);
            return {FormatText(GetUIString(2395), NameOf(player)), Yellow, AllianceLeftSound};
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
    // Puts the local player first; if he is neither of the two, the next line ends it.
    if (other == LocalPlayer) std::swap(player, other);
    // `before` is the state the world must still be in: false for a new agreement, true for an
    // ended one. A repeated announcement therefore shows nothing.
    if (player != LocalPlayer || HasAgreementWith(player, other, kind) != before) return;
    // The names of the kinds lie in a row from 3145: kind 2 is text 3147.
    Show(FormatText(GetUIString(text), NameOf(other), GetUIString(3145 + kind)), color, 6);
}

float GetShare(int payer, int payee) { return GetReparationAmount(GetCurrentWorld()->players[payer], payee); }

struct QueuedChange {
    int player, other, relation, parameter;
};
// The two worlds of a process are never stepped at the same time, so one thread at a time uses it.
std::vector<QueuedChange> queuedChanges;

}  // namespace

void RelationChangeNotice(int relation, int player, int other) {
    if (InHeadWorld() || !IsActivePlayer(player) || (other != -1 && !IsActivePlayer(other))) return;
    // -1 stands for nobody and is allowed only for leaving; ChangeNotice would use it as an index.
    if (other == -1 && relation != LeavingAllianceNotice) return;
    Notice notice =
        relation == LeavingAllianceNotice ? LeavingNotice(player, other) : ChangeNotice(relation, player, other);
    if (notice.sound) PlaySoundEffect(notice.sound, true, true);
    if (!notice.text.empty()) Show(notice.text, notice.color, 8);
}

void AgreementMadeNotice(int kind, int player, int other) {
    ShowAgreementNotice(3168, Green, kind, player, other, false);
}
void AgreementEndedNotice(int kind, int player, int other) {
    ShowAgreementNotice(3169, Red, kind, player, other, true);
}

void ContributionNotice(int payer, int payee, float share) {
    if (InHeadWorld() || !IsPlayer(payer) || !IsPlayer(payee) || GetShare(payer, payee) == share) return;
    // A share of 0.125 gives 12.5 and is shown as 13, as halves are rounded away from zero.
    int percent = static_cast<int>(std::lround(share * 100));
    if (payer == LocalPlayer) Show(FormatText(GetUIString(3170), percent, NameOf(payee)), Red, 6);
    if (payee == LocalPlayer) Show(FormatText(GetUIString(3171), NameOf(payer), percent), Green, 6);
}

void ContributionEndedNotice(int payer, int payee) {
    if (InHeadWorld() || !IsPlayer(payer) || !IsPlayer(payee) || GetShare(payer, payee) <= 0) return;
    if (payer == LocalPlayer) Show(FormatText(GetUIString(3172), NameOf(payee)), Green, 6);
    if (payee == LocalPlayer) Show(FormatText(GetUIString(3173), NameOf(payer)), Red, 6);
}

void QueueRelationChange(int player, int other, int relation, int parameter) {
    // A pair counts in either order: 1 and 4 with parameter 10, then 4 and 1 with 20 for the same
    // relation, stay one entry in its old place, now with 20. Another relation for the pair gets
    // an entry of its own.
    for (QueuedChange& queued : queuedChanges) {
        bool samePair =
            (queued.player == player && queued.other == other) || (queued.player == other && queued.other == player);
        if (samePair && queued.relation == relation) {
            queued.parameter = parameter;
            return;
        }
    }
    queuedChanges.push_back({player, other, relation, parameter});
}

void ApplyQueuedRelationChanges() {
    // The queue is emptied before the first change runs, so whatever is queued meanwhile waits for
    // the next call and doesn't disturb the loop.
    for (const QueuedChange& change : std::exchange(queuedChanges, {}))
        ChangeRelation(change.player, change.other, change.relation, change.parameter);
}
