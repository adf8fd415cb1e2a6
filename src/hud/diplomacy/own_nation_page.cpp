// The local player's page of the diplomacy panel: espionage, the level of alert, and the overview of agreements.
#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include <allegro5/allegro.h>

#include "core/geometry/transform.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/ui_clock.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "graph/sprite.h"
#include "hud/diplomacy/pages.h"
#include "hud/game_hud.h"
#include "hud/score_panel.h"
#include "menus/tutorial/tutorial.h"
#include "net/messages/diplomacy.h"
#include "net/messages/player_settings.h"
#include "players/player_status.h"
#include "players/votes.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "state/map/map_struct.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/world_state.h"
#include "ui/skin_frame.h"
#include "ui/texts.h"

using namespace hudkit;

namespace {

// Draws the local player's own page and carries out the clicks on it. DrawOwnNationPage stacks the
// espionage columns, the row of tabs and the content of the chosen tab, each placed by the lower
// edge of the one above, and puts the alert levels at the right of the screen. Drawing changes no
// settings of the nation; it notes in DiplomacyHover what lies under the mouse. HandleOwnPageClick
// reads that hover, changes the local player's espionage settings and sends requests for these,
// for alert levels and for ended agreements.
enum {
    FirstSpyOptionText = 2927,
    StealingText = 2935,
    OwnNationText = 3093,
    FirstSpyHeadingText = 3159,
    AnyTechnologyText = 3162,
    WePayText = 3165,
    AlliancePolicyText = 3201,
    DefconText = 3246,
    AllianceLastsText = 3251,
};
// The order concerns the screen alone. Each number is both the shift into
// SpyingTypeEnabledBitscale and the offset from FirstSpyOptionText, so bit 3 shows text 2930
// although it comes last.
constexpr int SpyOptions[] = {0, 1, 2, 4, 5, 6, 3};  // bits; stealing stands next to what is stolen

float GetCheckPitch() { return 1.15f * SkinHeight(Info_CheckBoxFrame); }

// ---- Espionage ----

PlayerChooser MakeSpyChooser() { return {.chosen = GetLocalPlayerState().SpyingOn}; }

// What the nations that are spied on are known to have, or the next step towards it.
std::vector<PickEntry> ListTechnologiesToSteal() {
    // The first entry, with the value 0, leaves the choice open. The others carry the uid of a
    // technology, which DrawEspionage turns back into the technology itself.
    const PlayerWorldState& state = GetLocalPlayerState();
    std::vector<PickEntry> entries{{GetUIString(AnyTechnologyText), 0}};
    for (int other = 0; other < PlayerCount; other++) {
        if (other == LocalPlayer || !state.SpyingOn.Has(other)) continue;
        for (const TechnologyLink& known : state.SpyTech[other]) {
            if (known.technology->points <= 0 || IsTechnologyResearched(*known.technology, LocalPlayer)) continue;
            // What is offered is the step the local player can take towards the known technology.
            // Several known technologies may lead to the same step, hence the search for its uid
            // before it is added.
            const Technology* target = FindNextPrerequisite(*known.technology, LocalPlayer);
            if (target && std::ranges::count(entries, target->uid, &PickEntry::value) == 0)
                entries.push_back({target->localizedName, target->uid});
        }
    }
    return entries;
}

// Both give their lower edge.
float DrawSpyTargets(float x, float y, float width, DiplomacyHover& hover) {
    constexpr int IdleSpiesText = 3735, OnlyAlliesText = 3750, PartnersChosenText = 3886;
    const PlayerChooser chooser = MakeSpyChooser();
    if (chooser.IsEmpty()) return y + WriteWrapped(x, y, width, GetUIString(OnlyAlliesText), 2, PaletteDim);
    hover.spyTarget = chooser.Draw(x, y, width);
    y += chooser.Measure();
    // Nations out of the game don't count. If somebody other than an ally remains, there is
    // nothing to warn of: with 2 an ally, {2, 5} leaves {5}. With {2} alone the text about
    // partners appears, and with nobody chosen the one about idle spies.
    const PlayerSet chosen = chooser.chosen & GetActivePlayerMask();
    if (chosen - GetAllyMask(LocalPlayer)) return y;
    return y + WriteWrapped(x, y, width, GetUIString(chosen ? PartnersChosenText : IdleSpiesText), 2, PaletteWarning);
}
float DrawEspionage(const Box& page, DiplomacyPanel& panel) {
    const PlayerWorldState& state = GetLocalPlayerState();
    const float x = page.x + Sx(32), pitch = (page.width - Sx(64)) / 3, top = page.y + 1.6f * LineHeight(4);
    {
        FontFaceScope face(FontBold);
        for (int column = 0; column < 3; column++)
            Write(x + pitch * float(column), page.y, GetUIString(FirstSpyHeadingText + column), 4, PaletteTitle);
    }
    const float bottom = DrawSpyTargets(x, top, pitch - Sx(24), panel.hover);

    float y = top;
    for (int bit : SpyOptions) {
        // The shift binds tighter than the mask: a value of 5 ticks the boxes of bits 0 and 2.
        if (DrawCheckBox(x + pitch, y, state.SpyingTypeEnabledBitscale >> bit & 1, FirstSpyOptionText + bit, 3))
            panel.hover.spyOption = bit;
        y += GetCheckPitch();
    }
    const float labelWidth = Write(x + pitch, y, GetUIString(StealingText), 3, PaletteFrame);
    Write(x + pitch + labelWidth + Sx(16), y,
          state.SpecificTechToSpy ? state.SpecificTechToSpy->localizedName : GetUIString(AnyTechnologyText), 3,
          PaletteSand);

    const std::vector<PickEntry> targets = ListTechnologiesToSteal();
    // The list is as high as the column of boxes beside it allows and ends 48 units above the line
    // about stealing. It therefore needn't be considered in the lower edge returned below.
    panel.chooser.Draw({x + 2 * pitch + Sx(24), top + Sy(24), pitch - Sx(96), y - top - Sy(72)}, targets, false);
    if (panel.chooser.hovered >= 0)
        panel.hover.spyTechnology = panel.hover.technology =
            FindTechnologyByUID(uint16_t(targets[panel.chooser.hovered].value), false);
    // Either the middle column or the list of targets may reach further down; the tabs go below
    // the longer one.
    return std::max(y + LineHeight(3), bottom);
}

// ---- The level of alert ----

void DescribeDefconLevel(const Technology& level, float right, float y) {
    const float width = Sx(400), x = right - width;
    // The layer is finished first so that the window covers what has been drawn before. It grows
    // leftwards from the given right edge.
    FinishLayer();
    DrawWindowFrame(x, y, width, LineHeight(3) + WrappedHeight(width, level.localizedDescription, 2));
    Write(x, y, level.localizedName, 3, PaletteTitle);
    WriteWrapped(x, y + LineHeight(3), width, level.localizedDescription, 2);
}

// Levels without a picture show their number, which falls as the alert rises.
void DrawDefconLevel(int level, const Box& box) {
    const AtlasSprite picture{Technologies.defcon[level]->image};
    // A missing picture shows up either as null or as the placeholder image, and both lead to the
    // number.
    if (picture.image && picture.image != GetLazyImage("Images/Missing_Image.png")) return PaintFitted(&picture, box);
    // With five levels, level 0 shows 5 in a colour one fifth of the way to WarColour, and level 4
    // shows 1 in WarColour itself.
    const int count = int(Technologies.defcon.size());
    FontFaceScope face(FontBold);
    Paint(Main2_HostedBackground, box);
    WriteCentred(box, std::to_string(count - level), 5,
                 LerpColor(PaletteSand, WarColour, float(level + 1) / float(count)));
}

// Gives its height.
float DrawDefconTitle(float x, float top) {
    FontFaceScope face(FontBold);
    SetDrawColor(PaletteTitle);
    return float(DrawVerticalText(InCapitals(GetUIString(DefconText)), x, top, 7));
}

void DrawDefconStrip(float top, DiplomacyPanel& panel) {
    // The remainder runs from 0 to 120, so the arrow reaches the ordered level before it starts
    // again. Going from level 1 to level 3, it stands at 2 after 60 ticks; with both levels equal
    // it stays in place.
    constexpr int GlideTicks = 120;
    const PlayerWorldState& state = GetLocalPlayerState();
    if (Technologies.defcon.empty() || !CanSetDefcon(state)) return;
    const float side = Sy(64), titleX = ScreenWidth() - Sx(64),
                x = titleX - side - Sx(32) - float(GetFontEmWidth(7)) / 2;
    const float titleHeight = DrawDefconTitle(titleX, top), count = float(Technologies.defcon.size());
    // The icons are spread over the length of the vertical title. With a title of 400, icons of 64
    // and five levels, 80 are spare, which makes four gaps of 20 and a last icon ending at 400.
    // Short titles still leave a gap of 4 units, so the strip may then outgrow the title. The
    // lower limit on count - 1 avoids a division by zero with a single level.
    const float spare = titleHeight - std::min(side, titleHeight / 5) * count;
    const float pitch = side + std::max(spare / std::max(count - 1, 1.f), Sy(4));
    top += Sy(6);
    for (int level = 0; level < std::ssize(Technologies.defcon); level++) {
        const Box box{x, top + pitch * float(level), side, side};
        DrawDefconLevel(level, box.Scaled(box.HasMouse() ? 1.1f : 1));
        if (!box.HasMouse()) continue;
        panel.hover.defconLevel = level;
        DescribeDefconLevel(*Technologies.defcon[level], x - Sx(96), box.y);
    }
    // It glides from the present level to the one that was ordered.
    const float level = std::lerp(float(state.DEFCONLevel), float(state.TargetDEFCONLevel),
                                  float(UITick % (GlideTicks + 1)) / GlideTicks);
    Paint(Main2_CurrentOrderArrow, SquareAround(x - Sx(28), top + pitch * level + side / 2, 0.4f * side));
}

// ---- Agreements ----

struct AgreementCell {
    // Says that something is in force; unmarked cells don't react to the mouse.
    bool marked = false;
    std::string text = {};  // in place of the mark
    int binding = 0;        // the text that says why it can't be ended
};

AgreementCell DescribePayment(int payer, int payee, bool bindable) {
    const std::vector<Reparation>& debts = displayWorld->players[payer].Reparations;
    const auto debt = std::ranges::find(debts, payee, &Reparation::creditor);
    if (debt == debts.end()) return {};
    return {true, FormatText("%d%%", std::clamp(5 * int(std::lround(20 * debt->amount)), 5, 25)),
            bindable && MustGoOnPaying(payer, payee) ? PaymentsLastText : 0};
}

AgreementCell DescribeAgreement(int other, int column) {
    if (column == WePayColumn) return DescribePayment(LocalPlayer, other, true);
    if (column == TheyPayColumn) return DescribePayment(other, LocalPlayer, false);
    // The binding is set in every case, so a permanent alliance can't be ended from this table.
    if (column == AllianceColumn) return {IsPermanentAllyOf(LocalPlayer, other), "", AllianceLastsText};
    // What the alliance prescribes to its members can't be ended between two of them.
    const bool policy = IsAlliedWith(LocalPlayer, other) && AllianceHasPolicy(LocalPlayer, column);
    return {HasAgreementWith(LocalPlayer, other, column), "", policy ? AlliancePolicyText : 0};
}

void DrawAgreementCell(DiplomacyHover& hover, int other, int column, const Box& box) {
    const AgreementCell cell = DescribeAgreement(other, column);
    // A marked cell under the mouse is either ready to be ended or bound. Only the first swaps its
    // mark or percentage for the reject sign and notes player and column for the click; the second
    // keeps its look and shows the reason.
    const bool hovered = cell.marked && box.HasMouse(), ending = hovered && !cell.binding;
    if (cell.marked && !ending && !cell.text.empty())
        WriteCentred(box, cell.text, 2, PaletteSand);
    else
        Paint(!cell.marked ? Info_CheckBoxMissing : ending ? Info_CheckBoxReject : Info_CheckBoxAccept, box);
    if (!hovered) return;
    FinishLayer();
    WritePlate(box.CentreX(), box.y - LineHeight(2) / 2, GetUIString(ending ? AbandonText : cell.binding), 2,
               PaletteTitle);
    if (!ending) return;
    hover.agreementPlayer = other;
    hover.agreementColumn = column;
}

std::string GetAgreementHeading(int column) {
    // The columns of payments come after the kinds of agreement and have headings of their own,
    // with consecutive ids from WePayText on. The other headings put the name of the agreement
    // into a common sentence.
    if (column >= AgreementKinds) return GetUIString(WePayText + column - WePayColumn);
    return FormatText(GetUIString(ShareText), GetUIString(FirstAgreementText + column));
}

float MeasureLongestWord(std::string_view text, int size) {
    float longest = 0;
    // The last word ends at npos; substr cuts the length at the end of the text, and the loop
    // stops after that word. An empty text goes through once as a single empty word.
    for (size_t start = 0, end = 0; end != text.npos; start = end + 1) {
        end = text.find(' ', start);
        longest = std::max(longest, TextWidth(text.substr(start, end - start), size));
    }
    return longest;
}

// Over columns too narrow for their words the headings run upwards. Gives their height.
float DrawAgreementHeadings(float x, float y, float columnWidth) {
    constexpr int Size = 2;
    std::vector<std::string> headings;
    float longestWord = 0;
    for (int column = 0; column < AgreementColumns; column++)
        longestWord =
            std::max(longestWord, MeasureLongestWord(headings.emplace_back(GetAgreementHeading(column)), Size));
    float height = 0;
    // Headings can stay level as long as no single word is wider than its column.
    if (longestWord <= columnWidth) {
        for (int column = 0; column < AgreementColumns; column++)
            height = std::max(height, WriteWrapped(x + columnWidth * float(column), y, columnWidth, headings[column],
                                                   Size, PaletteTitle, Centre));
        return height;
    }

    // From here on height is the length of the lines before they are turned. It starts at the
    // longest word, so no word has to be broken, and grows until each wrapped heading is thin
    // enough for its column, or until it reaches about twice that word.
    height = longestWord;
    auto takesTooManyLines = [&](const std::string& text) { return WrappedHeight(height, text, Size) > columnWidth; };
    while (height < 2 * longestWord && std::ranges::any_of(headings, takesTooManyLines)) height += Sy(8);
    // Text still waiting to be drawn has to go out under the transform it was written for. Hence a
    // layer is finished before the first change and after every heading, before the next transform
    // takes over.
    FinishLayer();
    for (int column = 0; column < AgreementColumns; column++) {
        const float thickness = WrappedHeight(height, headings[column], Size);
        Mat4 upwards;
        al_rotate_transform(&upwards, -Pi / 2);
        // After the quarter turn the text runs upwards from its origin, so the origin goes to the
        // lower end, at y + height. Half the thickness to the left centres the heading on its
        // column.
        al_translate_transform(&upwards, std::round(x + columnWidth * (float(column) + 0.5f) - thickness / 2),
                               std::round(y + height));
        al_use_transform(&upwards);
        WriteWrapped(0, 0, height, headings[column], Size, PaletteTitle);
        FinishLayer();
    }
    const Mat4 none;
    // Without this the rest of the interface would be drawn turned.
    al_use_transform(&none);
    return height;
}

void DrawAgreementsOverview(const Box& area, DiplomacyHover& hover) {
    const float namesWidth = std::min(Sx(360), 0.25f * area.width);
    const float columnWidth = (area.width - namesWidth) / float(AgreementColumns);
    const float headHeight = DrawAgreementHeadings(area.x + namesWidth, area.y, columnWidth);
    Box row{area.x, area.y + headHeight + Sy(12), area.width, 0};
    // The rows share the remaining height, one for each active nation but the local one: 300 units
    // and 11 nations give 30 each, unless one and a half check boxes is less. The lower limit of 1
    // avoids a division by zero for a player left alone.
    row.height = std::min(1.5f * SkinHeight(Info_CheckBoxFrame),
                          (area.Bottom() - row.y) / float(std::max(CountActivePlayers() - 1, 1)));
    const float side = std::min(SkinHeight(Info_CheckBoxFrame), row.height);
    bool banded = true;
    for (int other = 0; other < PlayerCount; other++) {
        if (other == LocalPlayer || !PlayerTable[other].Active) continue;
        if (std::exchange(banded, !banded)) Paint(Main2_Science_Name, row);
        Fill(SquareAround(row.x + Sx(42), row.CentreY(), Sx(20)), PlayerTable[other].CurrentColor);
        Write(row.x + Sx(68), row.CentreY() - LineHeight(2) / 2, NameOf(PlayerTable[other]), 2);
        for (int column = 0; column < AgreementColumns; column++)
            DrawAgreementCell(
                hover, other, column,
                SquareAround(row.x + namesWidth + columnWidth * (float(column) + 0.5f), row.CentreY(), side));
        row.y += row.height;
    }
}

// A payment ends by being set to 0, with the payer as the first argument; any other agreement is
// switched off by its column.
void EndAgreement(int other, int column) {
    if (column == WePayColumn)
        TransferPayment(LocalPlayer, other, 0);
    else if (column == TheyPayColumn)
        TransferPayment(other, LocalPlayer, 0);
    else
        ChangeAgreement(LocalPlayer, other, column, false);
}

// ---- Tabs ----

void DrawTabs(float x, float y, DiplomacyPanel& panel) {
    const bool allied = CountAllies(LocalPlayer) > 1;
    // Someone who has lost the last ally may still have the alliance tab selected. The fallback
    // comes before DrawOwnNationPage chooses the content, so the page of a hidden tab isn't drawn.
    if (!allied && panel.tab == AllianceTab) panel.tab = AgreementsTab;
    for (DiplomacyTab tab : {AgreementsTab, AllianceTab, TreatiesTab}) {
        if (tab == AllianceTab && !allied) continue;
        // The value of a tab is also the id of its text. That is why 0 can mean no tab in the
        // hover.
        const Box box = DrawTab(x, y, GetUIString(tab), Left, tab == panel.tab);
        if (box.HasMouse()) panel.hover.tab = tab;
        if ((tab == AllianceTab && LocalAllianceVotePending()) || (tab == TreatiesTab && LocalGlobalVotePending()))
            DrawBlinkingMarker(Signal_Green, SquareAround(box.Right() + Sx(28), box.CentreY(), LineHeight(3)));
        x = box.Right() + Sx(96);
    }
}

}  // namespace

void DrawOwnNationPage(const Box& page, DiplomacyPanel& panel) {
    FontFaceScope face(FontCondensed);
    DrawPageTitle(page, page.y - LineHeight(8) - Sy(24), GetUIString(OwnNationText));
    const float tabsY = DrawEspionage(page, panel) + Sy(48), top = tabsY + LineHeight(5) + Sy(40);
    DrawTabs(page.x + Sx(32), tabsY, panel);
    const Box content{page.x, top, page.width, page.Bottom() + Sy(40) - top};
    if (panel.tab == AgreementsTab) DrawAgreementsOverview(content, panel.hover);
    if (panel.tab == AllianceTab) DrawAlliancePage(content, panel);
    if (panel.tab == TreatiesTab) DrawVotePage(content, panel);
    // Drawn last because the description of a level opens leftwards over the content of the page.
    DrawDefconStrip(page.y, panel);
}

void HandleOwnPageClick(DiplomacyPanel& panel) {
    const DiplomacyHover& hover = panel.hover;
    PlayerWorldState& state = GetLocalPlayerState();
    // Ending agreements needs permission for diplomacy; the level of alert and espionage below
    // don't ask for it.
    if (hover.agreementPlayer >= 0 && IsDiplomacyAllowed()) {
        Play(SwitchSound);
        EndAgreement(hover.agreementPlayer, hover.agreementColumn);
    }
    if (hover.defconLevel >= 0) {
        Play(SwitchSound);
        if (hover.defconLevel != state.TargetDEFCONLevel) RequestTargetDefcon(hover.defconLevel);
    }

    // Target, option and technology each have their own way to say that nothing was hit, and one
    // hit is enough to go on.
    const bool spying = hover.spyTarget != PlayerChooser::Nothing || hover.spyOption >= 0 || hover.spyTechnology;
    if (!spying || !CheckTutorialControlAllowed(TutorialControl::Espionage)) return;
    Play(hover.spyTechnology ? PageSound : SwitchSound);
    MakeSpyChooser().Apply(hover.spyTarget, state.SpyingOn);
    // Partners aren't in the list. Who chooses among the others doesn't mean them.
    if (IsPlayer(hover.spyTarget)) state.SpyingOn = state.SpyingOn - GetAllyMask(LocalPlayer);
    // The exclusive or flips a single option: 5 with option 2 becomes 1.
    if (hover.spyOption >= 0) state.SpyingTypeEnabledBitscale ^= uint8_t(1 << hover.spyOption);
    if (hover.spyTechnology) state.SpecificTechToSpy = *hover.spyTechnology;
    // Takes no arguments, so the settings above have to be changed before the request is made.
    RequestEspionageSettings();
}
