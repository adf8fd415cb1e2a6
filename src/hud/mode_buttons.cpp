// The bar of buttons beside the speed dial, the two round buttons in front of it, and what all fixed buttons do.
#include <algorithm>
#include <cmath>

#include "core/text/language.h"
#include "core/text/tick_text.h"
#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "graph/shader.h"
#include "graph/sprite.h"
#include "hud/diplomacy/offer_composition.h"
#include "hud/diplomacy/panel.h"
#include "hud/economy/research_queue.h"
#include "hud/hud.h"
#include "hud/hud_parts.h"
#include "menus/tutorial/tutorial.h"
#include "online/chat_panel.h"
#include "players/economy/economy.h"
#include "players/economy/production.h"
#include "players/economy/research_effects.h"
#include "players/economy/statistics.h"
#include "players/portraits.h"
#include "players/votes.h"
#include "render/map_camera.h"
#include "rules/construction_items.h"
#include "rules/technologies/research.h"
#include "session/game_speed_table.h"
#include "session/view/event_log_panel.h"
#include "state/map/map_struct.h"
#include "state/technology.h"
#include "state/world_state.h"
#include "ui/icon_button.h"
#include "ui/skin_frame.h"
#include "ui/texts.h"

using namespace hudkit;

namespace {

enum {
    ModeNoText = -1,
    GlobeText = 2012,
    TerritoriesText = 2014,
    CoverageText = 2015,
    DiplomacyText = 2091,
    ResearchText = 2420,
    ProductionText = 2421,
    BriefingFirstText = 2882,
    AwaitsAnswerText = 3129,
};

struct ModeButton {
    HudButton id;
    bool active;
    int tooltip;
};

std::array<ModeButton, 5> ListModeButtons(const GameHud& hud) {
    const MapStruct& map = *CurrentMap;
    const bool overlay = map.DrawOwnershipOverlay & OverlayViewBit;
    return {{
        {HudButton::Diplomacy, hud.bottomPanel.StandsOpen(), IsBriefingPending() ? BriefingFirstText : DiplomacyText},
        {HudButton::Filter, map.UnitFilter && map.UnitFilter->IsRestricting(),
         map.FilterDialog ? ModeNoText : FilterText},
        {HudButton::Ownership, overlay, overlay ? ModeNoText : TerritoriesText},
        {HudButton::Coverage, map.DrawRadarCoverage, map.DrawRadarCoverage ? ModeNoText : CoverageText},
        {HudButton::Globe, map.GlobeView, GlobeText},
    }};
}

// Clear of the speed dial, and over the names of the map.
void WriteAbove(const Box& button, std::string_view text) {
    constexpr int Size = 4;
    const float width = TextWidth(text, Size) + Sx(24);
    const float left = std::min(button.CentreX() - width / 2, ScreenWidth() - SkinWidth(Clock2_Background) - width);
    const Box plate{std::round(left), button.y - OffsetY(Main_Button_Bar_Background) - LineHeight(Size) / 2, width,
                    LineHeight(Size)};
    Fill(plate, ScaledColor(PaletteInk, 0.85f));
    WriteCentred(plate, text, Size, PaletteTitle);
}

// ---- The round buttons ----

bool HoverRoundButton(GameHud& hud, const Box& box, HudButton id) {
    const bool hovered = IsMouseWithin(box.width / 2, box.CentreX(), box.CentreY());
    if (hovered) hud.hoveredButton = id;
    return hovered;
}

void DrawIdleButton(const Box& box, int icon, bool hovered, int tooltip) {
    FlushSpriteBatch();
    DrawIconButtonSized(box.x, box.y, Skin(icon), Skin(Main2_Research_Button),
                        hovered ? Skin(Main2_Research_Add) : nullptr, GetScaleOf(Main2_Research_Add, box), 1, 0.65f);
    if (hovered) WriteAbove(box, GetUIString(tooltip));
}

// A queue that has just been filled while time stands gets its share with the next tick, and tells already.
void WriteTimeLeft(const Box& box, PointKind kind, float points) {
    const RatePreview preview(NormalStatistics);
    WritePlate(box.CentreX(), box.Bottom() - Sy(8),
               FormatWait(EstimateTicksForPoints(LocalPlayer, kind, 100 * points), true), 2);
}

void DrawConstructionButton(GameHud& hud, const Box& box) {
    const bool hovered = HoverRoundButton(hud, box, HudButton::Production);
    const ConstructionQueue& queue = GetLocalPlayerState().Construction;
    if (queue.empty()) return DrawIdleButton(box, Main2_Construction_Icon, hovered, ProductionText);
    const ConstructionItem& item = queue.front();
    PaintScope(Main2_Research_Button, box, nullptr, 0);
    PaintScopeProgress(box, item.totalCost > 0 ? 1 - item.remainingCost / item.totalCost : 1);
    PaintFitted(GetIcon(item), box.Scaled(GetScopeIconPart(item.missileType)));
    WriteTimeLeft(box, ProductionPoints, item.remainingCost);
    if (hovered) WriteAbove(box, item.unitType ? NameOf(*item.unitType) : NameOf(*item.missileType));
}

// Cut to a circle.
void DrawTechnologyImage(const Technology& technology, const Box& place) {
    constexpr float Radius = 0.95f;  // of the frame's
    const AtlasSprite picture{technology.image};
    const Box box =
        place.Resized(place.width, technology.image ? place.width / GetSpriteAspect(&picture) : place.width);
    Paint(Main2_Research_Button, box);
    FlushSpriteBatch();
    if (!technology.image) return;
    ShaderScope round(ShaderSet.cutter);
    SetShaderUniform("border_squared", Radius * Radius);
    DrawLazyImageQuad(technology.image, box.x, box.y, 0, box.width, box.height);
    FlushSpriteBatch();
}

void DrawResearchButton(GameHud& hud, const Box& box) {
    const bool hovered = HoverRoundButton(hud, box, HudButton::Research);
    const std::vector<Technology*>& queue = GetLocalPlayerState().CurrentResearch;
    Technology* current = FindResearchUnderWay(LocalPlayer);
    if (!current && !queue.empty()) current = FindNextPrerequisite(*queue[0], LocalPlayer);
    if (!current) return DrawIdleButton(box, Main2_Research_Icon, hovered, ResearchText);
    Paint(Main2_Research_Button, box);
    DrawTechnologyImage(*current, box.Scaled(0.9f));
    PaintScopeProgress(box, current->points > 0 ? GetProgress(*current, LocalPlayer) / current->points : 1);
    WriteTimeLeft(box, SciencePoints, GetRemainingResearchPoints(*current, LocalPlayer));
    if (hovered) WriteAbove(box, current->localizedName);
}

// ---- News on the diplomacy button ----

// It grows out of the button. Gives whether it takes the mouse: while it still comes, a click is meant for the map.
bool DrawOfferCard(const DiplomaticOffer& offer, const Box& button) {
    constexpr float GrowTicks = 45;
    const Player& sender = PlayerTable[offer.OfferingSide];
    if (!sender.Portrait || offer.NoticeTick < 0) return false;
    const float growth = std::sqrt(std::clamp(float(UITick - offer.NoticeTick) / GrowTicks, 0.f, 1.f));
    std::vector<std::string> lines = ListOfferItems(offer);
    lines.insert(lines.begin(), {NameOf(sender), GetUIString(AwaitsAnswerText)});
    const std::string warning = WarnOfRefusal(offer);
    if (!warning.empty()) lines.push_back(warning);
    float textWidth = 0;
    for (const std::string& line : lines) textWidth = std::max(textWidth, TextWidth(line, 3));

    const AtlasSprite picture{sender.Portrait};
    const float pitch = 1.25f * LineHeight(3) * growth, margin = Sx(16) * growth, portraitHeight = Sy(256) * growth;
    const float portraitWidth = portraitHeight * GetSpriteAspect(&picture);
    const float height = std::max(portraitHeight, pitch * float(lines.size()) + 2 * margin);
    const float width = portraitWidth + textWidth + 2 * margin, dial = ScreenWidth() - SkinWidth(Clock2_Background);
    const Box card{std::min(button.x - portraitWidth, dial - width), button.y - Sy(96) - height, width, height};
    FinishLayer();
    DrawWindowFrame(card.x, card.y, card.width, card.height, 0, Faded(growth));
    DrawPortrait(sender, card.x, card.y, portraitWidth, portraitHeight, true);
    for (size_t i = 0; i < lines.size(); i++)
        Write(card.x + portraitWidth + margin, card.y + pitch * float(i), lines[i], 3,
              ScaledColor(i == 0                                      ? PaletteTitle
                          : i == 1                                    ? PaletteText
                          : !warning.empty() && i + 1 == lines.size() ? PaletteWarning
                                                                      : PaletteSand,
                          growth));
    return growth == 1 && card.HasMouse();
}

void DrawDiplomacyNews(GameHud& hud, const Box& button) {
    int count = CountOpenOffersTo(LocalPlayer);
    for (const VoteRef& vote : GetVotes()) count += !vote->closed && vote->Concerns(LocalPlayer);
    if (count > 0) WriteRoundBadge(button.Right(), button.y, count);
    const OfferRef offer = FindOfferToShow(LocalPlayer);
    if (!offer || IsAnySidePanelShown() || !DrawOfferCard(*offer, button)) return;
    hud.hoveredButton = HudButton::Diplomacy;
    hud.offerCardOf = offer->OfferingSide;
}

void ToggleDiplomacy(GameHud& hud) {
    if (!hud.bottomPanel.IsShown()) {
        OpenDiplomacyPanel();
        if (hud.offerCardOf >= 0) ChooseFirstDiplomacyPage(hud.diplomacy, hud.offerCardOf);
        return;
    }
    Play(ClickSound);
    CloseBottomPanel();
}

}  // namespace

void DrawModeButtonBar(GameHud& hud) {
    const HudButton hoveredBefore = std::exchange(hud.hoveredButton, HudButton::None);
    hud.hoveredMenuEntry = -1;
    const float x = ScreenWidth() + OffsetX(MiniMenu2_Background);
    const float y = ScreenHeight() + OffsetY(MiniMenu2_Background) + hud.GetPush();
    FinishLayer();
    if (LocalPlayer >= 0) {
        Box round =
            SkinBox(Main2_Research_Button, x + OffsetX(Main2_Research_Button), y + OffsetY(Main2_Research_Button));
        if (!PlayerTable[LocalPlayer].AIProductionSuspended) DrawConstructionButton(hud, round);
        round.x -= OffsetX(Main2_Construction_Icon);
        if (!PlayerTable[LocalPlayer].AIScienceSuspended) DrawResearchButton(hud, round);
    }

    BatchThreeSlice(MiniMenu2_Background_Left, x, y, OffsetX(MiniMenu2_Background_Center));
    const std::array<ModeButton, 5> buttons = ListModeButtons(hud);
    std::array<Box, 5> boxes;
    for (int i = 0; i < std::ssize(buttons); i++) {
        const ModeButton& button = buttons[i];
        boxes[i] =
            SkinBox(MiniMenu2_Button, x + OffsetX(MiniMenu2_Button) + float(i) * OffsetX(MiniMenu2_Button_Selected),
                    y + OffsetY(MiniMenu2_Button));
        // The skin calls the idle ones selected.
        Paint(button.active ? MiniMenu2_Button : MiniMenu2_Button_Selected, boxes[i]);
        PaintCentred((button.active ? MiniMenu2_Icon_Diplomacy : MiniMenu2_Icon_Diplomacy_Selected) + i, boxes[i]);
        if (!boxes[i].HasMouse()) continue;
        hud.hoveredButton = button.id;
        if (button.tooltip != ModeNoText) WriteAbove(boxes[i], GetUIString(button.tooltip));
    }
    if (LocalPlayer >= 0 && !hud.bottomPanel.StandsOpen() && !IsBriefingPending()) DrawDiplomacyNews(hud, boxes[0]);

    // A menu stays open while the mouse moves up into it.
    for (int i = 0; i < std::ssize(buttons); i++) {
        const HudButton id = buttons[i].id;
        if (id != hoveredBefore || !buttons[i].active) continue;
        if (id == HudButton::Ownership && DrawOwnershipMenu(hud, boxes[i])) hud.hoveredButton = id;
        if (id == HudButton::Coverage && DrawCoveragePopup(hud, boxes[i])) hud.hoveredButton = id;
    }
}

void ActivateHoveredHudButton(GameHud& hud) {
    switch (hud.hoveredButton) {
        case HudButton::Journal:
            if (!CheckTutorialControlAllowed(TutorialControl::Journal)) return;
            Play(JournalSound);
            return ToggleEventLog();
        case HudButton::Chat:
            Play(ChatSound);
            ToggleChatPanel();
            return;
        case HudButton::Diplomacy:
            if (MayOpenDiplomacy()) ToggleDiplomacy(hud);
            return;
        case HudButton::Filter:
            CurrentMap->FilterDialog = !CurrentMap->FilterDialog;
            return Play(ClickSound);
        case HudButton::Ownership:
            if (CheckTutorialControlAllowed(TutorialControl::TerritoryOverlay))
                HandleOwnershipClick(hud.hoveredMenuEntry);
            return;
        case HudButton::Coverage:
            if (CheckTutorialControlAllowed(TutorialControl::RadarCoverage)) HandleCoverageClick(hud.hoveredMenuEntry);
            return;
        case HudButton::Globe:
            if (!CheckTutorialControlAllowed(TutorialControl::ViewSwitch)) return;
            Play(GlobeSound);
            return ToggleGlobeView(*CurrentMap);
        case HudButton::Production:
            if (MayOpenProduction()) OpenRightPanel();
            return;
        case HudButton::Research:
            if (MayOpenResearch()) OpenLeftPanel();
            return;
        case HudButton::None:
            return;
    }
}
