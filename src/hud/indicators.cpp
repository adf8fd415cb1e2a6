// What stands along the upper and the right edge: the journal's newest line, the radiation, the chat's button.
#include <algorithm>
#include <cmath>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/text/tick_text.h"
#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "graph/sprite.h"
#include "hud/hud_parts.h"
#include "net/chat_log.h"
#include "session/game_speed_table.h"
#include "session/journal/log.h"
#include "session/view/event_log_panel.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"

using namespace hudkit;

namespace {

constexpr int RadiationText = 2031, JournalText = 2305, MessagesText = 2306, EndBeginsText = 3970,
              EndsAtOnceText = 4942;

Box GetJournalBand(const GameHud& hud) {
    return {-hud.GetPush(), 0, OffsetX(Main2_Journal_Background_Center), OffsetY(Main2_Journal_Background_Center)};
}

// It makes way for research and diplomacy.
Box GetRadiationSign(const GameHud& hud) {
    return SquareAround(2 * ScreenWidth() + hud.leftPanel.position.x + OffsetX(Main2_Radiation_Sign),
                        hud.bottomPanel.position.y - ScreenHeight() + OffsetY(Main2_Radiation_Sign),
                        SkinWidth(Main2_Radiation_Sign));
}

}  // namespace

void DrawJournalStrip(GameHud& hud) {
    const Box band = GetJournalBand(hud);
    Paint(Main2_Journal_Background_Center, band);
    if (!EventLog.empty())
        Paint(Main2_Journal_Background_Bottom,
              {band.x, band.Bottom(), band.width, SkinHeight(Main2_Journal_Background_Bottom)}, Faded(0.4f));
    const Box icon = PaintAt(Main2_Journal_Icon, band.x + OffsetX(Main2_Journal_Icon), OffsetY(Main2_Journal_Icon));
    const Box arrow = PaintAt(Main2_Journal_Arrow_Right, icon.x + OffsetX(Main2_Journal_Arrow_Right),
                              icon.y + OffsetY(Main2_Journal_Arrow_Right));
    if (!Box{band.x, 0, arrow.Right() - band.x, icon.Bottom()}.HasMouse()) return;
    hud.hoveredButton = HudButton::Journal;
    Write(icon.x, icon.Bottom() + Sy(8), GetUIString(JournalText), 2, PaletteTitle);
}

void DrawLatestEventLine(const GameHud& hud) {
    constexpr int FlashTicks = 134, FlashPeriod = 90;
    if (EventLog.empty()) return;
    FontFaceScope face(FontCondensed);
    const EventLogEntry& event = GetLatestNews();
    const Box band = GetJournalBand(hud);
    const int64_t age = UITick - event.postTime;
    const float flash = age < FlashTicks ? std::abs(std::cos(2 * Pi * float(age) / FlashPeriod)) : 0;
    float x = band.x + OffsetX(Main2_Journal_Icon) + OffsetX(Main2_Journal_Arrow_Right) + Sx(36);
    const std::string time = FormatElapsedTicks(event.tick) + ": ";
    const float indent = TextWidth(time, 3), room = band.Right() - x - indent, margin = Sx(10);
    BatchRoundedRect(x - margin, Sy(24) - margin, x + indent + std::min(TextWidth(event.text, 3), room) + margin,
                     Sy(24) + WrappedHeight(room, event.text, 3) + margin, margin, {0.02f, 0.035f, 0.045f, 0.9f});
    Write(x, Sy(24), time, 3, PaletteSand);
    WriteWrapped(x + indent, Sy(24), room, event.text, 3,
                 LerpColor(GetEventColour(event, PaletteText), PaletteWhite, flash));
}

void DrawJournalOpenButton(GameHud& hud) {
    const float width = 4 * OffsetX(Journal_Open_Button), height = SkinHeight(Journal_BlueBackround_Mid);
    const Box band{ScreenWidth() - width, (ScreenHeight() - height) / 2, width, height};
    const Box button = band.Resized(SkinWidth(Journal_Open_Button), SkinHeight(Journal_Open_Button));
    Paint(Journal_BlueBackround_Mid, band);
    PaintAt(Journal_BlueBackround_Left, band.x - SkinWidth(Journal_BlueBackround_Left), band.y);
    const bool hovered = IsSpriteOpaqueAt(Skin(Journal_Open_Button), button.x, button.y, button.width, button.height,
                                          MouseX(), MouseY());
    Paint(hovered ? Journal_Open_Button_Selected : Journal_Open_Button, button);
    if (const int unread = CountUnreadChatEntries(); unread > 0) WriteRoundBadge(button.x, button.y, unread);
    if (!hovered) return;
    hud.hoveredButton = HudButton::Chat;
    Write(band.x - Sx(24), band.CentreY() - LineHeight(4) / 2, GetUIString(MessagesText), 4, PaletteTitle, Right);
}

bool DrawRadiationIndicator(const GameHud& hud) {
    constexpr int Size = 6;
    FontFaceScope face(FontAlt);
    const Box sign = GetRadiationSign(hud);
    const float y = sign.CentreY() - LineHeight(Size) / 2;
    const int percent = std::min(int(std::lround(100 * CurrentMap->GlobalPollution)), 99);
    Paint(Main2_Radiation_Sign, sign);
    Write(sign.CentreX(), y, FormatText("%d%%", percent), Size, PaletteWarning, Centre, TextOutlined);
    if (!IsMouseWithin(sign.width / 2, sign.CentreX(), sign.CentreY())) return false;
    Write(sign.x - Sx(12), y, GetUIString(RadiationText), Size, PaletteWarning, Right, TextOutlined);
    float below = y + LineHeight(Size);
    auto add = [&](const std::string& line) {
        Write(sign.x - Sx(12), below, line, 3, PaletteWarning, Right, TextOutlined);
        below += LineHeight(3);
    };
    if (CurrentMap->TimeToFinish > 0 && displayWorld->EndGameCountdown == -1)
        add(FormatText(GetUIString(EndBeginsText), std::lround(100 * CurrentMap->CountdownTrigger)));
    if (!CurrentMap->ScenarioInfo) add(GetUIString(EndsAtOnceText));
    return true;
}

void DrawRadiationPulses(GameHud& hud) {
    constexpr int RingTicks = 40;
    std::erase_if(hud.radiationPulses, [](int64_t end) { return end <= UITick; });
    const Box sign = GetRadiationSign(hud);
    for (int64_t end : hud.radiationPulses) {
        for (int lead : {0, 10, 20}) {
            const int64_t left = end - UITick - lead;
            if (left < 0 || left >= RingTicks) continue;
            const float grown = 1 - float(left) / RingTicks, radius = sign.width / 2 * (1 + 1.5f * grown);
            BatchEllipseRing(sign.CentreX(), sign.CentreY(), 0, radius, radius,
                             ScaledColor(PaletteRed, 1 - grown * grown), Sx(4));
        }
    }
}
