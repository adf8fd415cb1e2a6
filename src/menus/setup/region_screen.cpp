/*
 * Lets the player hand out the map's regions among the sides, on a zoomable map or in a list,
 * rename sides, and save or load whole layouts. The screen edits its own regions and renames, and
 * ShowChanges sorts and shows them after an edit; the setup receives them once the screen is
 * accepted. A frame lays out its boxes, finds the region under the mouse on the map, lets the list
 * replace that choice, and then draws the map with the result. Input handlers work with the boxes
 * and the hovered region left by the latest frame.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "core/files/file.h"
#include "core/files/settings.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/ui_clock.h"
#include "core/usage_counters.h"
#include "graph/color.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "menus/list_dialog.h"
#include "menus/menu_screen.h"
#include "menus/setup/dialogs.h"
#include "menus/setup/preview.h"
#include "menus/setup/summary.h"
#include "menus/setup/texts.h"
#include "menus/user_files.h"
#include "nav/border_set.h"
#include "players/economy/statistics.h"
#include "seams/loading.h"
#include "session/files/region_files.h"
#include "session/loading.h"
#include "session/rule_editing.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "ui/input.h"
#include "ui/texts.h"
#include "ui/tooltip.h"

namespace {

enum { UnassignedText = 2887, HelpText = 2889, RegionSaveTitle = 2893, RegionLoadTitle = 2894 };
constexpr int Nobody = -1;
constexpr int LabelSize = 4;
constexpr float MaxZoom = 8;

const char* NameOf(int side) {
    return side == Nobody ? GetUIString(UnassignedText) : PlayerTable[side].ResolvedName.c_str();
}
Color ColourOf(int side) { return side == Nobody ? MenuDisabledColor : PlayerTable[side].CurrentColor; }

// The large picture of the map, for as long as it may be zoomed.
class SharpPreview {
  public:
    SharpPreview() : m_small(CurrentMap->TextureImage) {
        // The first ending for which a file exists wins, so a jxl is preferred to a png. With none
        // of them the map keeps the picture it had.
        for (const char* ending : {"jxl", "webp", "png"}) {
            std::string name = CurrentMap->TextureMap + "/default." + ending;
            if (!FileExists(name.c_str())) continue;
            CurrentMap->TextureImage = GetLazyImage(name);
            break;
        }
    }
    // The map can go away while the screen is up, which is also what makes EveryFrame close it, so
    // there may be nothing left to restore.
    ~SharpPreview() {
        if (CurrentMap) CurrentMap->TextureImage = m_small;
    }

  private:
    LazyImage* m_small;
};

class RegionDistributionScreen : public MenuScreen {
  public:
    explicit RegionDistributionScreen(const GameParameters& setup)
        : regions(CopyRegionList(setup.Regions, true)), renames(setup.RemapEntries) {
        ShowChanges();
    }
    RegionList regions;  // by owner and name
    NamePairList renames;

  private:
    void Draw() override;
    bool Intercept(const InputRecord& record) override;
    bool CanAccept() const override;
    void EveryFrame() override;

    float DrawList(Box area);
    void DrawRegionRow(Box row, Region& region);
    void DrawPreview();
    void DrawSideButtons(Box area);
    void DrawSideButton(Box place, int side);
    void DrawButtons(Box& window);

    // Joins the zoom and scroll kept from frame to frame with the box of the current layout.
    // Drawing and hit testing both take the view from here, so they agree on where a region lies.
    MapPreview GetPlacedView() const {
        return {m_box.x, m_box.y, m_box.width, m_box.height, m_view.scrollX, m_view.scrollY, m_view.zoom};
    }
    int FindSideButtonUnderMouse() const;
    void MovePreview();
    void ZoomPreview(int wheel);
    void ClampPreviewPan();

    void ShowChanges();
    void Assign(Region& region, int owner);
    void RenameBrushSide();
    void RunVariantPopup(bool saving);

    // The side that a left click gives to a region; it may be Nobody, which takes the region from
    // its owner.
    int m_brush = 0;
    // Found anew in each Draw, from the map first and then from the list rows. It points into
    // regions and is null when the mouse is on neither.
    Region* m_hovered = nullptr;
    MenuScrollList m_list;
    Box m_box, m_brushLabel;
    std::array<Box, MaxPlayers> m_sideButtons;
    // Only zoom and scroll are used from this; GetPlacedView supplies the position and size.
    MapPreview m_view{.zoom = 0};  // until it is first drawn
    bool m_panning = false, m_dragged = false, m_renaming = false;
    ScreenPoint m_lastMouse;
};

// ---- Changes ----

void RegionDistributionScreen::ShowChanges() {
    // DrawList walks the regions once, group by group, so they must be back in order before the
    // next frame. Sorting moves the pointers and not the regions themselves, which keeps m_hovered
    // valid.
    SortRegionsByOwnerAndName(regions);
    ShowRegionLayout(regions, renames);
}

bool RegionDistributionScreen::CanAccept() const {
    PlayerSet owners;
    // Owners are gathered as a set: regions owned by 0, 0 and 3 count as two owners, which is just
    // enough to accept.
    for (const auto& region : regions) owners.Add(region->Owner);
    return owners.Count() >= 2;
}

void RegionDistributionScreen::Assign(Region& region, int owner) {
    PlayMenuSound(region.Owner == owner ? RefusedSound : SelectSound);
    if (region.Owner == owner) return;
    // Both owner fields change together, so the new owner also becomes the original one.
    region.Owner = region.OriginalOwner = owner;
    ShowChanges();
}

void RegionDistributionScreen::RenameBrushSide() {
    constexpr int Capacity = 33;
    CountUsage(UsageCounter::DoubleClickToRename);
    const Player& player = PlayerTable[m_brush];
    std::string name = player.ResolvedName;
    // While this is set, DrawSideButton leaves out the brush side's name, because the edit field
    // stands in its place.
    m_renaming = true;
    bool accepted = EditText(name, Capacity, m_brushLabel, LabelSize, false, [this](const InputRecord& record) {
        const int side = FindSideButtonUnderMouse();
        // Holds for a double click on the button of another side; one on the side being renamed
        // doesn't count.
        return record.Is(DoubleClick) && side != Nobody && side != m_brush;
    });
    m_renaming = false;
    if (!accepted || name == player.ResolvedName) return;
    // Renames are keyed by the player's Id, not by the shown name. Dropping the earlier entry
    // first leaves one rename for the side however often its name is edited.
    std::erase_if(renames, [&](const NamePair& rename) { return rename.From == player.Id; });
    renames.insert(renames.begin(), {player.Id, name});
    ShowChanges();
}

void RegionDistributionScreen::RunVariantPopup(bool saving) {
    // The first variant is the map's own: it is the list's first entry for loading, and can't be saved over.
    std::vector<RegionVariant>& variants = CurrentMap->RegionVariants;
    ListDialog dialog{.title = GetUIString(saving ? RegionSaveTitle : RegionLoadTitle),
                      .asksForName = saving,
                      .firstEntry = GetUIString(saving ? NewPresetText : StandardPresetText),
                      .drawBehind = [this] { DrawBehind(); }};
    // Skipping the first variant shifts the numbering: dialog entry i stands for variants[i + 1].
    for (size_t i = 1; i < variants.size(); i++) dialog.entries.push_back({variants[i].Name});
    ListChoice choice = RunListDialog(dialog);

    if (choice.made && !saving) {
        // No entry means the first line was picked, which is the map's own variant 0; entry 2 is
        // variant 3. The reference is used up before the erasing below moves the elements.
        const RegionVariant& variant = variants[choice.entry ? *choice.entry + 1 : 0];
        CopyRegionOwners(regions, variant.Regions);
        renames = variant.Renames;
        ShowChanges();
    }
    const bool adds = choice.made && saving;
    // Saving over a variant is deleting the old one and adding the new one, so the chosen entry
    // joins the deletions.
    if (adds && choice.entry) choice.deleted.push_back(*choice.entry);
    // Going from the highest index down keeps the remaining ones right: for entries 0 and 2,
    // variant 3 is erased first and then variant 1. In rising order the first erasure would shift
    // the second target.
    std::ranges::sort(choice.deleted, std::greater());
    for (size_t entry : choice.deleted) variants.erase(variants.begin() + ptrdiff_t(entry) + 1);
    // Adding goes through AddRegionVariant, while deletions alone rewrite the file from the
    // shortened list. If neither happened, nothing is written.
    auto write = [&] {
        if (adds)
            CurrentMap->AddRegionVariant(choice.name.c_str(), regions, renames);
        else if (!choice.deleted.empty())
            WriteRegionRemapFile(CurrentMap->RegionRemapFile.c_str(), variants);
    };
    if (!TryWriting(write)) ShowWriteFailure(CurrentMap->RegionRemapFile);
}

// ---- The preview ----

void RegionDistributionScreen::ClampPreviewPan() {
    constexpr float Overlap = 1.075f;  // so that what lies on the date line can be seen whole
    // With zoom 2 and a box 1000 wide, the scroll may run from -1075 to 0, which is 75 pixels past
    // the picture's right edge. At zoom 1 both bounds are 0. The zoom must be at least 1, or the
    // lower bound would exceed the upper.
    m_view.scrollX = std::clamp(m_view.scrollX, (1 - m_view.zoom) * m_box.width * Overlap, 0.0f);
    m_view.scrollY = std::clamp(m_view.scrollY, (1 - m_view.zoom) * m_box.height, 0.0f);
}

void RegionDistributionScreen::ZoomPreview(int wheel) {
    // A MouseScrollSpeed of -2 gives a step of 0.025, so a wheel value of 3 multiplies the zoom by
    // 1.025 three times, about 1.077. The old zoom is kept because the scroll below is still
    // measured in it.
    const float step = ((-MouseScrollSpeed - 2) / 43 / 10 + 0.05f) / 2, before = m_view.zoom;
    m_view.zoom = std::clamp(before * std::pow(wheel > 0 ? 1 + step : 1 - step, float(std::abs(wheel))), 1.0f, MaxZoom);
    // Zooming in holds the point under the mouse still, and zooming out holds the middle of the
    // box.
    const float fixedX = wheel > 0 ? float(Input.mouse.x) - m_box.x : m_box.width / 2;
    const float fixedY = wheel > 0 ? float(Input.mouse.y) - m_box.y : m_box.height / 2;
    // Converts the distance to the fixed point from the old zoom to the new. From zoom 1 to 2 with
    // scroll 0 and the fixed point at 300, the scroll becomes -300, and what was at 300 is still
    // there.
    m_view.scrollX = (m_view.scrollX - fixedX) / before * m_view.zoom + fixedX;
    m_view.scrollY = (m_view.scrollY - fixedY) / before * m_view.zoom + fixedY;
    ClampPreviewPan();
}

void RegionDistributionScreen::MovePreview() {
    constexpr int DragPixels = 2;
    const int dx = Input.mouse.x - m_lastMouse.x, dy = Input.mouse.y - m_lastMouse.y;
    // The movement is measured since the previous call. Once it exceeds 2 pixels the flag stays
    // set until the button is released, so moving back doesn't turn the drag into a click again.
    m_dragged |= std::abs(dx) > DragPixels || std::abs(dy) > DragPixels;
    m_view.scrollX += float(dx);
    m_view.scrollY += float(dy);
    m_lastMouse = Input.mouse;
    ClampPreviewPan();
}

// ---- Input ----

int RegionDistributionScreen::FindSideButtonUnderMouse() const {
    // The boxes are those stored by DrawSideButton. The unassigned button stores none, so the
    // result over it is the same as over no button at all.
    for (int side = 0; side < PlayerCount; side++)
        if (m_sideButtons[side].HasMouse()) return side;
    return Nobody;
}

void RegionDistributionScreen::EveryFrame() {
    // Drawing reads CurrentMap without a check, so the screen can't stay open once the map is
    // gone.
    if (!CurrentMap) Close(false);
}

// Returns true for input that is dealt with here. The order of the branches matters for a release:
// it ends a pan if one is running, and otherwise goes on to the later tests.
bool RegionDistributionScreen::Intercept(const InputRecord& record) {
    const uint32_t panPress = MiddleDown | (ScrollMapWithLeftClick ? uint32_t(LeftDown) : 0);
    if (record.Is(panPress) && m_box.HasMouse()) {
        m_panning = true;
        m_lastMouse = Input.mouse;
    } else if (record.Is(MiddleUp | LeftUp) && std::exchange(m_panning, false)) {
        // The release after a real drag is used up, so it doesn't assign the region under the
        // mouse. After a press that hardly moved, false lets the release still count as a click.
        return std::exchange(m_dragged, false);
    } else if (record.Is(RightUp)) {
        // Works for a region hovered on the map and for one hovered in the list, since both set
        // m_hovered.
        m_hovered ? Assign(*m_hovered, Nobody) : PlayMenuSound(RefusedSound);
    } else if (record.Is(WheelTurned) && record.wheelZ && m_box.HasMouse()) {
        ZoomPreview(record.wheelZ);
    } else if (record.Is(DoubleClick) && m_brush != Nobody && FindSideButtonUnderMouse() == m_brush) {
        RenameBrushSide();
    } else {
        return false;
    }
    return true;
}

// ---- Drawing ----

void RegionDistributionScreen::DrawRegionRow(Box row, Region& region) {
    // Runs after the search on the map, so a hovered row also marks its region in the preview,
    // which is drawn later. In turn, a region hovered on the map marks its row here.
    if (row.HasMouse()) m_hovered = &region;
    const bool hovered = m_hovered == &region;
    DrawMenuRowMark(row, hovered, false);
    row = row.Inset(MenuUnits(24), 0);
    if (hovered) {
        // The region's economy against the map's strongest home: 5 against 20 shows as 25.0%.
        std::string share = FormatText("%3.1f%%", 100 * region.GetEconomy() / CurrentMap->StrongestHome);
        const std::string named = FormatText("%s %s", GetUIString(ProductionText), share);  // if there is room
        if (float(GetTextWidth(named, 1) + GetTextWidth(region.DisplayName, 3)) + MenuUnits(8) < row.width)
            share = named;
        DrawMenuText(row.TakeRight(float(GetTextWidth(share, 1)), MenuUnits(8)), share, 1, PaletteWhite);
    }
    DrawMenuText(row, region.DisplayName, 3, MenuRowColor(hovered, false));
}

float RegionDistributionScreen::DrawList(Box area) {
    const float top = area.y;
    const MapStatistics sums = SumMapStatistics(regions);
    // One iterator runs through all groups, so the regions must be sorted by rising owner with the
    // unassigned ones last. The last group takes whatever remains.
    auto region = regions.begin();
    for (int group = 0; group <= PlayerCount; group++) {
        const int side = group < PlayerCount ? group : Nobody;
        {
            // The braces limit the italic face to the heading; the figures and rows below use the
            // usual one.
            FontFaceScope italic(FontItalic);
            DrawMenuText(area.TakeTop(MenuUnits(48)), NameOf(side), 4, ColourOf(side));
        }
        DrawMenuText(area.TakeTop(MenuUnits(40)),
                     FormatText("%s %s", GetUIString(ProductionText), FormatSetupPercent(sums.economy[group])), 2,
                     PaletteSand);
        for (; region != regions.end() && ((*region)->Owner == side || side == Nobody); ++region)
            DrawRegionRow(area.TakeTop(MenuUnits(44)), **region);
        area.TakeTop(MenuUnits(20));
    }
    // The height used up, which Scrolled takes from the drawing callback.
    return area.y - top;
}

void RegionDistributionScreen::DrawPreview() {
    std::vector<Region*> named;
    for (const auto& region : regions) named.push_back(region.get());
    DrawMenuInset(m_box);
    // The border setting belongs to the map and not to this screen, so it is replaced for this one
    // drawing and put back right after.
    const float borders = std::exchange(CurrentMap->DrawInternalBorders, 2);
    DrawMapPreview(*CurrentMap, GetPlacedView(), GetSetupOwnerGrid(), {.region = m_hovered, .named = named});
    CurrentMap->DrawInternalBorders = borders;
}

void RegionDistributionScreen::DrawSideButton(Box place, int side) {
    const bool isBrush = side == m_brush;
    bool hovered = OnClick(place.HasMouse(), ClickSound, [this, side] { m_brush = side; });
    if (side != Nobody) m_sideButtons[side] = place;
    DrawMenuRowMark(place, hovered, isBrush);
    place = place.Inset(MenuUnits(16), MenuUnits(4));
    DrawColourSwatch(place.TakeLeft(place.height, MenuUnits(16)), ColourOf(side), hovered);
    // Stored after the swatch has been cut off, so that the edit field of RenameBrushSide covers
    // just the name.
    if (isBrush) m_brushLabel = place;
    if (isBrush && m_renaming) return;
    if (isBrush && side != Nobody && IsHintShown(UsageCounter::DoubleClickToRename)) {
        const char* const hint = GetUIString(RenameHintText);
        // The hint stands beside the name when both fit in the row, and otherwise moves into a
        // tooltip.
        if (GetTextWidth(NameOf(side), LabelSize) + GetTextWidth(hint, 0) < int(place.width))
            DrawMenuText(place, hint, 0, PaletteWhite, TextAlign::Right);
        else
            Tooltip(hovered, RenameHintText);
    }
    DrawMenuText(place, NameOf(side), LabelSize, MenuRowColor(hovered, isBrush));
}

void RegionDistributionScreen::DrawSideButtons(Box area) {
    constexpr int Columns = 3;
    const float width = std::floor(area.width / Columns), height = MenuUnits(64);
    // One button more than there are sides, the last for Nobody. Button 7 comes to column 1 of row
    // 2, counted from 0; the four rows set aside by Draw have room for twelve.
    for (int i = 0; i <= PlayerCount; i++)
        DrawSideButton({area.x + float(i % Columns) * width, area.y + float(i / Columns) * height,
                        width - MenuUnits(12), height - MenuUnits(4)},
                       i < PlayerCount ? i : Nobody);
}

void RegionDistributionScreen::DrawButtons(Box& window) {
    // The strip is cut from a copy, so that window is still whole when AcceptCancelButtons gets
    // it.
    Box row = Box(window).TakeBottom(MenuButtonHeight());
    AcceptCancelButtons(window);
    Button(row.TakeRight(MenuUnits(300), MenuUnits(20)), SavePresetText, [this] { RunVariantPopup(true); });
    // Loading falls back to variant 0, so the button must not appear while there are no variants.
    if (!CurrentMap->RegionVariants.empty())
        Button(row.TakeRight(MenuUnits(300)), LoadPresetText, [this] { RunVariantPopup(false); });
}

void RegionDistributionScreen::Draw() {
    ActiveScreen = ScreenRegions;
    Box window = BeginWindow(MenuUnits(2900), MenuUnits(1680), {});
    DrawButtons(window);
    Box list = window.TakeLeft(MenuUnits(560), MenuUnits(40));
    DrawSideButtons(window.TakeBottom(4 * MenuUnits(64)));
    DrawMenuText(window.TakeBottom(MenuUnits(88)), GetUIString(HelpText), 4, PaletteText, TextAlign::Centre);
    // The map is twice as wide as it is high: a space of 1000 by 600 gives a box of 1000 by 500.
    const float height = std::floor(std::min(window.height, window.width / 2));
    m_box = window.Centred(2 * height, height);
    if (m_view.zoom == 0) m_view = FitPreviewToMap(*CurrentMap, m_box);
    // Needs the new m_box for its limits, and has to come before the search so that the region is
    // looked up in the moved view.
    if (m_panning) MovePreview();

    m_hovered = FindRegionUnderMouse(regions, GetPlacedView());
    DrawMenuInset(list);
    Scrolled(m_list, list.Inset(MenuUnits(16)), [this](Box area) { return DrawList(area); });
    // The region is captured as it is now, after map and list have both had their say. With
    // nothing hovered the condition is false, so the pointer isn't followed.
    OnClick(m_hovered, Silent, [this, region = m_hovered] { Assign(*region, m_brush); });
    DrawPreview();
    if (m_hovered && m_box.HasMouse() && !m_panning) DrawTooltip({m_hovered->DisplayName, m_box.width});
}

}  // namespace

bool RunRegionDistributionScreen(GameParameters& setup) {
    if (!CurrentMap) return false;
    // Lives until the function returns, so the small picture comes back after the last layout has
    // been shown.
    const SharpPreview sharp;
    RegionDistributionScreen screen(setup);
    const bool accepted = screen.Run();
    if (accepted) {
        CopyRegionOwners(setup.Regions, screen.regions);
        setup.RemapEntries = screen.renames;
        KeepOpponents(setup, PlayerSet::Everybody);
    }
    // After a cancel this replaces the layout shown while editing with the untouched one of the
    // setup.
    ShowRegionLayout(setup.Regions, setup.RemapEntries);
    return accepted;
}
