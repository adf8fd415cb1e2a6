// The diplomacy panel: the list of nations, and the choice of the page beside it.
#include "hud/diplomacy/panel.h"

#include <algorithm>

#include <allegro5/keycodes.h>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/text/tick_text.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "graph/sprite.h"
#include "hud/diplomacy/pages.h"
#include "hud/economy/research_tree.h"
#include "hud/hud.h"
#include "hud/hud_parts.h"
#include "hud/score_panel.h"
#include "menus/tutorial/tutorial.h"
#include "net/messages/votes.h"
#include "players/alliance_members.h"
#include "players/economy/statistics.h"
#include "players/portraits.h"
#include "players/votes.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/research.h"
#include "rules/units/pictures.h"
#include "rules/units/unit_type.h"
#include "session/game_speed_table.h"
#include "state/relations.h"
#include "state/technology.h"
#include "state/world_state.h"
#include "ui/input.h"
#include "ui/texts.h"
#include "ui/timed_message.h"

using namespace hudkit;

namespace {

// Runs the diplomacy panel: it draws the list of nations at the left and hands the rest of the
// screen to the page of the selected one. Drawing fills panel.hover and the hovered flags of the
// scrolled lists; clicks, scrolling and grabbing a bar work from these, so they act on what was
// drawn last. Selecting a nation goes through SelectDiplomacyPlayer, which clears whatever
// belonged to the page before. When a scenario suspends diplomacy, clicks on other nations and
// tabs bring a notice in place of the selection.
enum {
    UnknownText = 2655,
    NothingText = 2656,
    PeaceText = 3086,
    WarText = 3087,
    PartnershipText = 3088,
    AllianceText = 3139,
    CeaseFireThenWarText = 4955,
    NoTalksText = 3243,
    NoTalksYetText = 4723,
};
// RowPitch is a multiple of the row's height, leaving a tenth of it between rows. The list and the
// brackets beside it both use it and have to agree.
constexpr float RowWidth = 780, RowPitch = 1.1f;

// A vote list's scroll position, an open proposal and a half-typed name belong to the old tab and
// are dropped, even if the same tab is chosen again.
void SetDiplomacyTab(DiplomacyPanel& panel, DiplomacyTab tab) {
    panel.tab = tab;
    panel.votes = {};
    panel.proposal = -1;
    panel.nameEdit.reset();
}

void ShowNoTalksNotice() {
    constexpr int TextSize = 5;
    const bool hasBegun = displayWorld->tick > 0;  // the scripts may allow talks as soon as time runs
    TimedMessage* notice = ShowTimedMessage(GetUIString(hasBegun ? NoTalksText : NoTalksYetText), TextSize);
    notice->background = true;
    PositionTimedMessage(*notice, 0, -LineHeight(TextSize));
}

// Throws away the offer being put together and the state of the chooser, also when the nation is
// already selected. On the local player's page a waiting vote decides the tab, the alliance's
// before the global one; otherwise the tab stays as it was.
void SelectDiplomacyPlayer(DiplomacyPanel& panel, int player) {
    panel.player = player;
    panel.offer = {};
    panel.chooser = {};
    const bool voteWaits = player == LocalPlayer && LocalVotePending();
    SetDiplomacyTab(panel, !voteWaits ? panel.tab : LocalAllianceVotePending() ? AllianceTab : TreatiesTab);
}

// ---- The list of nations ----

std::string DescribeRelation(int player) {
    if (LocalPlayer < 0 || player == LocalPlayer) return "";
    if (IsAlliedWith(LocalPlayer, player))
        return GetUIString(IsPermanentAllyOf(LocalPlayer, player) ? AllianceText : PartnershipText);
    // The order matters: alliance is settled first, then war, and peace is what remains when no
    // cease-fire runs.
    if (IsAtWarWith(LocalPlayer, player)) return GetUIString(WarText);
    if (!IsCeaseFireActive(LocalPlayer, player)) return GetUIString(PeaceText);
    // It is enough that one side has a war to join against the other for the text to announce war
    // after the cease-fire.
    const bool war = GetWarsToJoin(LocalPlayer).Has(player) || GetWarsToJoin(player).Has(LocalPlayer);
    // CeaseFire holds the tick at which it ends, so at tick 4200 an end at 5000 leaves 800 ticks
    // to be written as a waiting time.
    return FormatText(GetUIString(war ? CeaseFireThenWarText : TreatyText),
                      FormatWait(GetLocalPlayerState().CeaseFire[player] - displayWorld->tick, true));
}

// The element that says that an offer or a vote waits; -1 for none.
int GetWaitingMark(int player) {
    if (LocalPlayer < 0) return -1;
    if (player == LocalPlayer) return LocalVotePending() ? Signal_Green : -1;
    // An offer from the other nation goes before one sent to it; the latter gets the transparent
    // mark.
    if (FindOfferFromTo(player, LocalPlayer)) return Signal_Green;
    return FindOfferFromTo(LocalPlayer, player) ? Signal_TranspGreen : -1;
}

void DrawRowStatistics(int player, const Box& box) {
    constexpr int OutputSharesText = 3971;
    constexpr int OutputIcons[] = {Overlay_Production, Overlay_Science, Overlay_Espionage};
    const float side = Sx(30), third = box.width / 3, lower = box.y + box.height / 2;
    // The upper figures start at 0, 1.6 and 2.2 thirds of the width, which leaves the population a
    // little more than half of it.
    DrawStatistic(box.x, box.y, side, Stat_Population, FormatPopulation(player));
    DrawStatistic(box.x + 1.6f * third, box.y, side, Stat_NumRegions,
                  std::to_string(ReferenceStatistics().ownedRegions[player]));
    DrawStatistic(box.x + 2.2f * third, box.y, side, Chart_Tab_Button_2, std::to_string(GetScore(player)));
    for (int output = 0; output < 3; output++)
        DrawStatistic(box.x + third * float(output), lower, side, OutputIcons[output],
                      FormatOutputShare(player, output));
    if (Box{box.x, lower, box.width, side}.HasMouse()) WriteHint(box.x, lower + 1.2f * side, OutputSharesText, Left);
}

void DrawDiplomacyPlayerRow(DiplomacyPanel& panel, int player, const Box& row) {
    const Player& nation = PlayerTable[player];
    const bool selected = player == panel.player;
    const Box portrait{row.x, row.y, std::round(0.8f * row.height), row.height};
    Paint(selected ? Main2_DiplomacyFactionBackgroundSelected : Main2_DiplomacyFactionBackground, row);
    // The background has to be drawn before the portrait is put on top of it.
    FlushSpriteBatch();
    DrawPortrait(nation, portrait.x, portrait.y, portrait.width, portrait.height, true);
    Fill({portrait.x, row.Bottom() - Sy(8), portrait.width, Sy(8)}, nation.CurrentColor);
    // Covers the whole row, including the icons. A click on an icon therefore selects the nation,
    // as the click handler looks at hover.player without regard to the unit or technology noted
    // there.
    if (row.HasMouse()) panel.hover.player = player;

    const float left = portrait.Right() + Sx(16), icons = Sx(76), right = row.Right() - Sx(12);
    // The relation is written first, from the right, because its width limits the room for the
    // name. The name then gets a size that fits, from 4 down to 1.
    const float relationWidth =
        Write(right, row.y + Sy(10), DescribeRelation(player), 2, GetRelationColour(player), Right);
    {
        FontFaceScope face(FontBold);
        const int size = FindFontSizeForWidth(NameOf(nation), right - relationWidth - Sx(64) - left, 4, 1);
        const Color color = selected ? PaletteTitle : row.HasMouse() ? PaletteHovered : PaletteText;
        const float width = Write(left, row.y + Sy(6), NameOf(nation), size, color);
        if (const int mark = GetWaitingMark(player); mark >= 0)
            DrawBlinkingMarker(mark, {left + width + Sx(12), row.y + Sy(6), LineHeight(4), LineHeight(4)});
    }
    // The two icons of 76 and the 12 between them take 164 units from the right edge. The figures
    // end at 176 and so stay 12 clear of them.
    DrawRowStatistics(player, {left, row.y + Sy(58), right - 2 * icons - Sx(24) - left, row.height - Sy(64)});
    DrawProductionAndResearchIcons(player, right - icons, row.Bottom() - Sy(10) - icons / 2, icons, panel);
}

void AddPlayerWithAllies(std::vector<std::vector<int>>& runs, PlayerSet& waiting, int first) {
    // Whoever has been placed in an earlier run is skipped, so each nation appears once.
    if (!waiting.Has(first)) return;
    runs.push_back({first});
    for (int other = 0; other < PlayerCount; other++)
        if (other != first && waiting.Has(other) && IsAlliedWith(other, first)) runs.back().push_back(other);
    for (int placed : runs.back()) waiting.Remove(placed);
}

// Joins the rows of allies.
void DrawAllianceBracket(const Box& firstRow, int members, bool marked) {
    // The bar runs from the middle of the first row to the middle of the last: with rows of 80 the
    // pitch is 88, and three members give a bar of 176. Each member gets a short stroke towards
    // its row.
    const float thickness = Sx(marked ? 8 : 4), x = firstRow.x - Sx(24), pitch = RowPitch * firstRow.height;
    const Color color = marked ? ScaledColor(PaletteGood, Pulse(90)) : PaletteCold;
    Fill({x, firstRow.CentreY(), thickness, pitch * float(members - 1)}, color);
    for (int i = 0; i < members; i++) Fill({x, firstRow.CentreY() + pitch * float(i), Sx(24), thickness}, color);
}

// Gives its right edge.
float DrawNationList(DiplomacyPanel& panel, float top) {
    FontFaceScope face(FontCondensed);
    // The height is rounded to whole pixels, and so is each step to the next row.
    Box row{Sx(64), top, Sx(RowWidth), std::round(0.081f * ScreenHeight())};
    for (const std::vector<int>& allies : OrderNationsByAlliance()) {
        if (allies.size() > 1)
            DrawAllianceBracket(row, int(allies.size()),
                                panel.markedAlliance >= 0 && GetAllianceIndex(allies[0]) == panel.markedAlliance);
        for (int player : allies) {
            DrawDiplomacyPlayerRow(panel, player, row);
            row.y += std::round(RowPitch * row.height);
        }
    }
    return row.Right();
}

// ---- What a nation works on ----

struct KnownWork {
    // Decides how a null below is read: with true the nation is working on nothing, with false
    // nothing has been found out.
    bool known;  // else only what spies found out, if anything
    UnitType* building = nullptr;
    Technology* researching = nullptr;
};

KnownWork GetKnownWork(int player) {
    // A nation that isn't allied shows what was last learned about it, which may be out of date. A
    // watcher and allies get the front of the real queues.
    if (LocalPlayer >= 0 && !IsAlliedWith(LocalPlayer, player))
        return {false, GetLocalPlayerState().LastKnownConstruction[player],
                GetLocalPlayerState().LastKnownResearch[player]};
    const PlayerWorldState& state = displayWorld->players[player];
    KnownWork work{true};
    if (!state.Construction.empty()) {
        const ConstructionItem& item = state.Construction.front();
        // Missiles are shown by their companion unit type, so the caller has to deal with one kind
        // of pointer.
        work.building = item.missileType ? item.missileType->CompanionUnitType : item.unitType;
    }
    // The queue holds the goal; the icon shows the step towards it that comes next. The first
    // place may be null and is tested for that.
    if (!state.CurrentResearch.empty() && state.CurrentResearch[0])
        work.researching = FindNextPrerequisite(*state.CurrentResearch[0], player);
    return work;
}

}  // namespace

// The local player's run comes first, the others follow by the lowest number among those not yet
// placed. With five nations, where 3 is local and allied with 1, the runs are {3, 1}, {0}, {2} and
// {4}.
std::vector<std::vector<int>> OrderNationsByAlliance() {
    std::vector<std::vector<int>> runs;
    PlayerSet waiting = GetActivePlayerMask();
    if (LocalPlayer >= 0) AddPlayerWithAllies(runs, waiting, LocalPlayer);
    for (int player = 0; player < PlayerCount; player++) AddPlayerWithAllies(runs, waiting, player);
    return runs;
}

void DrawProductionAndResearchIcons(int player, float x, float centreY, float side, DiplomacyPanel& panel) {
    const KnownWork work = GetKnownWork(player);
    // The given x is the left edge of the production icon; research stands to the left of it.
    const Box production{x, centreY - side / 2, side, side}, research{x - Sx(12) - side, production.y, side, side};
    // Used when there is nothing to show. Being null for a nation whose work is known, it leaves
    // the frame empty instead of painting the question sign.
    const AtlasSprite* unknown = work.known ? nullptr : Skin(CES_Espionage_Unknown_Sign);
    PaintScope(CES_Bld_Frame, production, work.building ? GetIconForPlayer(*work.building, player) : unknown, 0.65f);
    if (work.researching)
        PaintTechnology(*work.researching, research.Scaled(0.92f));
    else
        PaintScope(Main2_HostedDisabled, research.Scaled(0.92f), unknown, 0.7f);

    const std::string blank = GetUIString(work.known ? NothingText : UnknownText);
    auto explain = [](const Box& box, const std::string& text) {
        FinishLayer();
        WritePlate(box.CentreX(), box.y - LineHeight(2) / 2, text, 2, PaletteTitle);
    };
    if (production.HasMouse()) {
        explain(production, work.building ? NameOf(*work.building) : blank);
        panel.hover.unitType = work.building;
    } else if (research.HasMouse()) {
        explain(research, work.researching ? work.researching->localizedName : blank);
        panel.hover.technology = work.researching;
    }
}

// ---- For the pages ----

bool IsDiplomacyAllowed() { return LocalPlayer < 0 || !PlayerTable[LocalPlayer].AIDiplomacySuspended; }

void DrawPageTitle(const Box& page, float y, std::string_view title) {
    FontFaceScope face(FontCondensed);
    Write(page.CentreX(), y, title, 8, PaletteTitle, Centre);
}

void DrawBlinkingMarker(int element, const Box& box) { PaintFitted(Skin(element), box, Faded(Pulse(120))); }

void OfferChoice(DiplomacyPanel& panel, PickList& list, const Box& box, const std::vector<PickEntry>& entries,
                 const char* title) {
    list.Draw(box, entries, true, title);
    // Has to come after whatever the list covers, since it wipes what that has noted in the hover.
    // The choice and the closing button are noted afterwards for the same reason.
    if (list.list.hovered) {  // whatever lies below takes no click
        panel.hover = {};
        panel.hover.inside = true;
    }
    if (list.hovered >= 0) panel.hover.choice = entries[list.hovered].value;
    panel.hover.closeChoice = list.closeHovered;
}

// ---- The panel ----

int GetDiplomacyPanelPlayer() { return IsBottomPanelOpen() ? TheHud().diplomacy.player : -1; }

// What the player has put together and not sent; offers that have come or are on their way lie in the panel too.
static bool IsWritingOffer(const OfferComposition& offer) {
    if (offer.IsEmpty() || offer.received) return false;
    // A composition without a loaded offer is the player's own. One that started from an offer
    // counts if that still exists and was addressed to the local player, which makes it an answer
    // in the making.
    const OfferRef loaded = FindOfferById(offer.loadedOffer);
    return offer.loadedOffer < 0 || (loaded && loaded->ReceivingSide == LocalPlayer);
}

void ChooseFirstDiplomacyPage(DiplomacyPanel& panel, int player) {
    // Where diplomacy is suspended, the player's own page replaces any wish of the caller.
    if (!IsDiplomacyAllowed()) player = LocalPlayer;
    // Without a wish, an offer waiting to be shown goes before a vote. An unfinished composition
    // stops the search, because selecting a nation would erase it; the panel then keeps the nation
    // it had.
    if (player < 0 && LocalPlayer >= 0 && !IsWritingOffer(panel.offer)) {
        if (const OfferRef offer = FindOfferToShow(LocalPlayer))
            player = offer->OfferingSide;
        else if (LocalVotePending())
            player = LocalPlayer;
    }
    if (player >= 0) SelectDiplomacyPlayer(panel, player);
}

void DrawDiplomacyPanel(float top, bool& closeHovered, DiplomacyPanel& panel) {
    const Box screen{0, top, ScreenWidth(), ScreenHeight()};
    // The selected nation may have left the game since the last drawing. The local player takes
    // its place if still active, otherwise the first active nation.
    if (panel.player < 0 || panel.player >= PlayerCount || !PlayerTable[panel.player].Active)
        SelectDiplomacyPlayer(panel, LocalPlayer >= 0 && PlayerTable[LocalPlayer].Active
                                         ? LocalPlayer
                                         : FirstPlayerOfMask(GetActivePlayerMask()));
    panel.hover.inside = screen.HasMouse();
    // Lists that aren't drawn this time would keep an old flag and catch the scrolling meant for
    // another.
    panel.chooser.list.hovered = panel.picker.list.hovered = panel.votes.hovered = false;
    RefreshStatisticsDisplayCopy();
    DimMap(screen);
    // The negative width paints the picture mirrored from the right edge, beneath the upright one.
    Paint(Main2_Science_Background, {screen.Right(), top, -screen.width, screen.height});
    Paint(Main2_Science_Background, screen);

    const float contentTop = top + 0.05f * ScreenHeight() + Sy(32);
    const float left = DrawNationList(panel, contentTop) + Sx(64);
    // The brackets have been drawn with the mark by now. Whatever a page sets below shows in the
    // list at the next drawing.
    panel.markedAlliance = -1;
    // Added to the flag, so that a true from the caller isn't lost.
    closeHovered |= DrawPanelBottomButton(0, top);
    // The 420 units kept free at the right hold the strip of alert levels on the player's own
    // page.
    const Box page{left, contentTop, ScreenWidth() - Sx(420) - left, screen.Bottom() - Sy(192) - contentTop};
    if (panel.player < 0) return;
    if (panel.player == LocalPlayer)
        DrawOwnNationPage(page, panel);
    else
        DrawOtherNationPage(page, panel);
}

void HandleDiplomacyPanelClick(DiplomacyPanel& panel, bool doubleClick) {
    const DiplomacyHover& hover = panel.hover;
    // One click does one thing, the first in this chain that was hit; the pages get it when none
    // of the panel's own targets was.
    if (hover.filter) {
        Play(SwitchSound);
        *hover.filter = !*hover.filter;
    } else if (hover.vote != 0) {
        Play(SwitchSound);
        // The sign carries the answer and the size the vote: -7 says no to vote 7, and 0 means
        // that no vote was hit.
        CastVote(std::abs(hover.vote), hover.vote > 0);
    } else if (hover.player >= 0 && IsDiplomacyAllowed()) {
        Play(SwitchSound);
        SelectDiplomacyPlayer(panel, hover.player);
        RaiseTutorialEvent("FACTION SELECTED", hover.player);
        RaiseTutorialEventInt("FACTION SELECTED", hover.player, hover.player);
    } else if (hover.player >= 0) {
        if (hover.player != LocalPlayer) ShowNoTalksNotice();
    } else if (hover.tab != 0 && !IsDiplomacyAllowed()) {
        if (hover.tab != panel.tab) ShowNoTalksNotice();
    } else if (hover.tab != 0) {
        Play(PageSound);
        SetDiplomacyTab(panel, DiplomacyTab(hover.tab));
        if (hover.tab != AgreementsTab)
            RaiseTutorialEvent(hover.tab == AllianceTab ? "ALLIANCE SETTINGS" : "GENEVA CONVENTION");
    } else if (hover.allianceName && doubleClick) {
        Play(SwitchSound);
        BeginAllianceNameEdit(panel);
    } else if (panel.player == LocalPlayer) {
        // Called even when diplomacy is suspended, as the page also holds espionage and the level
        // of alert; it checks for itself before ending agreements.
        HandleOwnPageClick(panel);
        if (IsDiplomacyAllowed()) HandleProposalClick(panel);
    } else if (LocalPlayer >= 0) {
        HandleOfferClick(panel);
    }
}

bool HandleDiplomacyPanelKey(DiplomacyPanel& panel, const InputRecord& event) {
    // While a name is typed the field takes every event, Escape included, so nothing behind it
    // reacts.
    if (panel.nameEdit) {
        TextField& field = panel.nameEdit->field;
        HandleTextFieldEvent(field, &event);
        // A confirmed name starts a vote in the alliance instead of being set at once.
        if (field.finished && field.result == 1 && IsVisibleName(field.text))
            StartLocalVote(VoteRename, GetAllianceIndex(LocalPlayer), 0, field.text);
        // Destroys the field that the reference above points to, so it comes after its last use.
        if (field.finished) panel.nameEdit.reset();
        return true;
    }
    // With a choice and a proposal both open, the first Escape closes the choice and the second
    // the proposal, since the second exchange isn't reached if the first one succeeds. With
    // neither open, false leaves the key to the caller.
    if (!event.IsKeyPress(ALLEGRO_KEY_ESCAPE)) return false;
    // The innermost choice closes first; the panel itself is the game's to close.
    return std::exchange(panel.offer.choosing, -1) >= 0 || std::exchange(panel.proposal, -1) >= 0;
}

bool ScrollDiplomacyPanel(DiplomacyPanel& panel, float distance) {
    // The first list under the mouse takes the whole distance. GrabDiplomacyScrollBar goes through
    // them in the same order, so both act on the same list.
    for (ScrolledList* list : {&panel.chooser.list, &panel.picker.list, &panel.votes}) {
        if (!list->hovered) continue;
        list->Scroll(distance);
        break;
    }
    return true;  // the map lies hidden behind the panel
}

void GrabDiplomacyScrollBar(DiplomacyPanel& panel) {
    for (ScrolledList* list : {&panel.chooser.list, &panel.picker.list, &panel.votes})
        if (list->hovered) {
            list->GrabBar();
            return;
        }
}
