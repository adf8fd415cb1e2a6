#include <algorithm>
#include <cmath>
#include <ranges>

#include "core/clock.h"
#include "core/color.h"
#include "core/files/settings.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/ui_clock.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/text.h"
#include "hud/hud.h"
#include "hud/hud_drawing.h"
#include "net/network_session.h"
#include "state/player.h"
#include "state/world_state.h"
#include "ui/hud_skin.h"
#include "ui/timed_message.h"

namespace {

constexpr int NoticeSize = 10, StatusSize = 5, ChatSize = 4;
constexpr int TicksOfASecond = 60;
constexpr int64_t SilenceTicks = 90, HostSilenceTicks = 180;
constexpr float ChatWidth = 0.5f;  // of the screen: clear of the corners' controls
constexpr int64_t ChatTicks = 420, ChatFadesAfter = 300;

// Notices go down from the top, lines about the connection and the chat up from the bottom.
struct Lines {
    float top = 1.5f * static_cast<float>(GetFontLineHeight(NoticeSize));
    float bottom;

    void Notice(int text, int slot, const std::string& name, int64_t ticksLeft) {
        float strength = std::min(1.0f, static_cast<float>(ticksLeft) * 2 / 120);
        if (strength <= 0) return;
        std::string line = FormatText(GetUIString(text), name);
        float x = (static_cast<float>(DisplaySize.width) - static_cast<float>(GetTextWidth(line, NoticeSize))) / 2;
        QueueTextColored(x, top, 0, line, ScaledColor(PlayerTable[slot].CurrentColor, std::sqrt(strength)), NoticeSize);
        top += static_cast<float>(GetFontLineHeight(NoticeSize));
    }
    void Status(const std::string& line, const Color& color, int size) {
        bottom -= static_cast<float>(GetFontLineHeight(size));
        float x = (static_cast<float>(DisplaySize.width) - static_cast<float>(GetTextWidth(line, size))) / 2;
        QueueTextColored(x, bottom, 0, line, color, size);
    }
};

bool IsOther(const NetPeer& peer) { return peer.slot != -1 && peer.slot != LocalPlayer; }

void ShowNotices(Lines& lines) {
    for (int i = 0; i < PlayerCount; i++)
        if (PlayerTable[i].SurrenderTick != -1)
            lines.Notice(2926, i, hudkit::NameOf(PlayerTable[i]), PlayerTable[i].SurrenderTick - UITick);
    for (const NetPeer& peer : Session.leftPeers)
        if (IsOther(peer)) lines.Notice(2096, peer.slot, peer.name, peer.lastHeard - GetRealTick());
    for (const NetPeer& peer : Session.connectedPeers)
        if (IsOther(peer) && peer.noticeUntil != -1)
            lines.Notice(2766, peer.slot, peer.name, peer.noticeUntil - GetRealTick());
}

void ShowChat(Lines& lines) {
    for (const ChatLogEntry& entry : Session.chatLog) {
        int64_t age = UITick - entry.uiTick;
        if (age > ChatTicks) break;
        float strength = age <= ChatFadesAfter ? 1 : 1 - static_cast<float>(age - ChatFadesAfter) / 120;
        Color color = entry.sender != -1 ? PlayerTable[entry.sender].CurrentColor : PaletteText;
        const std::string text = entry.prefix + entry.text;
        std::vector<std::string_view> wrapped;
        SplitWrappedText(ChatWidth * static_cast<float>(DisplaySize.width), text, ChatSize, wrapped);
        for (std::string_view line : wrapped | std::views::reverse)
            lines.Status(std::string(line), ScaledColor(color, strength), ChatSize);
    }
}

}  // namespace

void DrawNetworkOverlay() {
    if (!Session.gameInfoReceived) {
        ShowTimedMessage(GetUIString(2341), StatusSize);
        return;
    }
    constexpr Color White{1, 1, 1, 1};
    const int64_t now = GetRealTick();
    Lines lines;
    // Above the round buttons, which reach into the middle of a small screen.
    lines.bottom = static_cast<float>(DisplaySize.height) + hudkit::OffsetY(MiniMenu2_Background) +
                   hudkit::OffsetY(Main2_Research_Button);
    if (displayWorld && !displayWorld->gameOver) ShowNotices(lines);
    for (const NetPeer& peer : Session.laggingPeers) {
        if (peer.peerId == Session.hostPeerId || peer.lastHeard == -1 || peer.lastHeard + SilenceTicks >= now) continue;
        int64_t left = (peer.lastHeard + ConnectionTimeout - now + SilenceTicks) / TicksOfASecond;
        if (left >= 1)
            lines.Status(FormatText(GetUIString(2095), peer.name, static_cast<int>(left)), White, StatusSize);
    }
    if (!Session.isHost && Session.lastPingTick != -1 && Session.lastPingTick + HostSilenceTicks < now) {
        int seconds = static_cast<int>((now - Session.lastPingTick) / TicksOfASecond);
        lines.Status(FormatText(GetUIString(2463), seconds), White, StatusSize);
    }
    ShowChat(lines);
}
