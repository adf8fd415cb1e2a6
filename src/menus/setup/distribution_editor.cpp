#include <algorithm>

#include "core/files/file.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "graph/color.h"
#include "hud/economy/description_panels.h"
#include "hud/economy/research_tree.h"
#include "menus/list_dialog.h"
#include "menus/room_dialog.h"
#include "menus/setup/dialogs.h"
#include "menus/setup/distribution_presets.h"
#include "menus/setup/force_shop.h"
#include "menus/setup/texts.h"
#include "menus/setup/type_pictures.h"
#include "menus/user_files.h"
#include "rules/level_rules.h"
#include "rules/missiles/missile_list.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/research.h"
#include "rules/units/pictures.h"
#include "session/rule_editing.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"
#include "ui/hud_skin.h"
#include "ui/texts.h"
#include "ui/timed_message.h"

namespace {

enum {
    ChosenText = 2408,
    OfferText = 2409,
    ToTechnologiesText = 2410,
    TechnologyTreeText = 2416,
    ChooseForcesText = 2938,
    ClearText = 3392,
};
constexpr int NoticeSize = 8;

class DistributionEditor : public RoomDialog {
  public:
    DistributionEditor(GameParameters& setup, float budget, bool mapStart)
        : shop(setup, budget), m_setup(setup), m_mapStart(mapStart) {}
    ForceShop shop;

  private:
    struct Row {
        Box slot;
        bool hovered;
    };

    void Draw() override;
    void EveryFrame() override;
    void DrawButtons(Box row);
    Row DrawRow(Box& area, std::string_view name, int price, bool possible, Action action);
    float DrawChosen(Box area);
    float DrawOffer(Box area);
    float DrawTree(Box area);
    void RunDistributionPresetDialog(bool saving);

    GameParameters& m_setup;
    const bool m_mapStart;
    int m_pointsLeft = 0;
    MenuScrollList m_chosenList, m_offerList, m_tree;
    UnitType* m_hoveredType = nullptr;
    Technology* m_hoveredTechnology = nullptr;
};

void DistributionEditor::EveryFrame() {
    RoomDialog::EveryFrame();
    if (IsNetworkGame() && LocalPlayer < 0) Close(false);
}

void DistributionEditor::RunDistributionPresetDialog(bool saving) {
    std::optional<PresetChoice> choice =
        ChoosePresetFile({.title = GetUIString(saving ? SaveFileText : LoadFileText),
                          .asksForName = saving,
                          .firstEntry = GetUIString(saving ? NewPresetText : StandardPresetText),
                          .drawBehind = [this] { DrawBehind(); }},
                         m_setup.MapPath, ".distibution");
    if (!choice) return;
    FileStruct file;
    if (saving) {
        if (!WriteUserFile(choice->path,
                           [&](FileStruct& out) { WriteDistributionPreset(out, choice->name, shop.lists); }))
            ShowWriteFailure(choice->path);
    } else if (choice->path.empty()) {
        shop.lists = GetMapDefaultLists();
        std::erase_if(shop.lists.technologies, [this](const TechnologyLink& link) {
            return IsTechnologyListed(m_setup.GrantedTechnologies, *link.technology);
        });
        FitSideDistribution(m_setup, m_setup.SelectedSide, shop.lists);
    } else if (!file.Open(choice->path.c_str(), "rb") || !ReadDistributionPreset(file, m_setup, shop.lists)) {
        ShowTimedMessage(GetUIString(UnusableFileText), NoticeSize)->background = true;
    }
}

// Leaves the picture to the caller.
DistributionEditor::Row DistributionEditor::DrawRow(Box& area, std::string_view name, int price, bool possible,
                                                    Action action) {
    Box row = area.TakeTop(MenuUnits(96), MenuUnits(8));
    bool hovered = OnClick(
        row.HasMouse(), possible ? ClickSound : RefusedSound, possible ? std::move(action) : [] {});
    DrawMenuRowMark(row, hovered, false);
    Box slot = row.TakeLeft(row.height, MenuUnits(16));
    row = row.Inset(0, MenuUnits(8));
    DrawMenuText(row.TakeTop(row.height / 2), name, 2, possible ? MenuRowColor(hovered, false) : MenuDisabledColor);
    DrawMenuText(row, std::to_string(price), 2, possible ? PaletteSand : PaletteRed);
    return {slot, hovered};
}

float DistributionEditor::DrawChosen(Box area) {
    const float top = area.y;
    DistributionLists& lists = shop.lists;
    auto markRemoval = [](const Row& row) {
        if (row.hovered) DrawMenuSprite(SkinSpriteTable[CES_Bld_Delete_Sign], row.slot.Inset(MenuUnits(16)));
    };
    for (auto [type, count, tick] : lists.units) {
        Row row = DrawRow(area, GetShownName(*type), shop.PriceOf(*type) * count, true,
                          [&lists, type = type] { RemoveUnitTypeCount(lists.units, type, 1); });
        DrawTypeSlot(row.slot, *type, shop.Side(), count > 1 ? count : 0, row.hovered);
        markRemoval(row);
        if (row.hovered) m_hoveredType = type;
    }
    for (const MissileLoadEntry& entry : lists.missiles) {
        Row row = DrawRow(area, GetShownName(*entry.type), shop.PriceOf(*entry.type) * entry.Count, true,
                          [&lists, type = entry.type] { RemoveMissilesFromList(lists.missiles, type, 1); });
        DrawTypeSlot(row.slot, *entry.type, shop.Side(), entry.Count > 1 ? entry.Count : 0, row.hovered);
        markRemoval(row);
        if (row.hovered) m_hoveredType = entry.type->CompanionUnitType;
    }
    if (!lists.technologies.empty())  // many are named like the unit that they bring
        DrawMenuText(area.TakeTop(MenuUnits(48), MenuUnits(8)), GetUIString(TechnologyTreeText), 3, PaletteTitle);
    for (const TechnologyLink& link : lists.technologies) {
        Technology* technology = link.technology;
        Row row = DrawRow(area, technology->localizedName, shop.PriceOf(*technology), true,
                          [this, technology] { shop.SellTechnology(*technology); });
        DrawTypeSlot(row.slot, *technology, row.hovered);
        markRemoval(row);
        if (row.hovered) m_hoveredTechnology = technology;
    }
    return area.y - top;
}

float DistributionEditor::DrawOffer(Box area) {
    const float top = area.y;
    auto offer = [&](const auto& type, UnitType* described, Action buy) {
        int price = shop.PriceOf(type);
        Row row = DrawRow(area, GetShownName(type), price, price <= m_pointsLeft, std::move(buy));
        DrawTypeSlot(row.slot, type, shop.Side(), 0, row.hovered);
        if (row.hovered) m_hoveredType = described;
    };
    for (UnitType* type : shop.UnitsOnOffer())
        offer(*type, type, [this, type] { AddUnitTypeCount(shop.lists.units, type, 1); });
    for (MissileType* type : shop.MissilesOnOffer())
        offer(*type, type->CompanionUnitType, [this, type] { AddMissilesToList(shop.lists.missiles, type, 1); });
    return area.y - top;
}

float DistributionEditor::DrawTree(Box area) {
    const TechnologyShop prices{.budget = m_pointsLeft, .isForSale = {}};
    ComputeTechnologyTotalCosts();
    float bottom = area.y;
    Technology* found = DrawStackedResearchTrees(area.x, bottom, area.width, shop.Side(), &prices);
    if (OnClick(found && WholeScreen().HasMouse(), Silent,
                [this, found] { PlayMenuSound(shop.BuyTechnology(*found) ? ClickSound : RefusedSound); }))
        m_hoveredTechnology = found;
    return bottom - area.y;
}

void DistributionEditor::DrawButtons(Box row) {
    const float width = MenuUnits(260), gap = MenuUnits(20);
    Button(row.TakeRight(width, gap), CancelText, [this] { Close(false); });
    Button(row.TakeRight(width), OkText, [this] { Close(true); });
    Button(row.TakeLeft(width, gap), ClearText, [this] { shop.lists = {}; });
    if (m_mapStart) return;
    Button(row.TakeLeft(width, gap), SavePresetText, [this] { RunDistributionPresetDialog(true); });
    Button(row.TakeLeft(width), LoadPresetText, [this] { RunDistributionPresetDialog(false); });
}

void DistributionEditor::Draw() {
    m_hoveredType = nullptr;
    m_hoveredTechnology = nullptr;
    m_pointsLeft = ShownPoints(shop.PointsLeft());
    std::string title = FormatText("%s %d", GetUIString(PointsLeftText), m_pointsLeft);
    if (m_mapStart) title = FormatText("%s    %s", GetUIString(ChooseForcesText), title);
    Box window = BeginWindow(MenuUnits(2640), 0.85f * WholeScreen().height, title);
    DrawButtons(window.TakeBottom(MenuButtonHeight(), MenuUnits(32)));
    if (m_mapStart && !CurrentMap->Description.empty())
        DrawMenuText(window.TakeTop(MenuUnits(56), MenuUnits(16)), CurrentMap->Description, 4, PaletteText,
                     TextAlign::Centre);

    ScratchResearch research(shop.Side());
    shop.Suppose(research);
    const Box chosen = window.TakeLeft(MenuUnits(560), MenuUnits(40));
    DrawListColumn(chosen, ChosenText, m_chosenList, [this](Box area) { return DrawChosen(area); });
    DrawListColumn(window.TakeLeft(MenuUnits(560), MenuUnits(40)), OfferText, m_offerList,
                   [this](Box area) { return DrawOffer(area); });
    DrawListColumn(window, ToTechnologiesText, m_tree, [this](Box area) { return DrawTree(area); });

    // Each panel stands over the columns that the mouse isn't in.
    FinishLayer();
    const float panelY = window.y + MenuUnits(120);
    DrawUnitTypeTooltip(m_hoveredType, shop.Side(), window.x + MenuUnits(UnitPanelRoom), panelY);
    DrawTechnologyTooltip(m_hoveredTechnology, window.HasMouse() ? chosen.x : window.x + MenuUnits(48), panelY,
                          shop.Side());
}

}  // namespace

bool RunDistributionEditor(float& budget, GameParameters& setup, bool mapStart) {
    DistributionEditor editor(setup, budget, mapStart);
    if (const WorldState* world = GetCurrentWorld()) {
        const int side = editor.shop.Side();
        SetPlayerTechLevel(side, std::max(world->players[side].TechLevel, float(setup.TechLevel)));
    }
    if (!editor.Run()) return false;
    budget = editor.shop.PointsLeft();
    setup.ChooseForces(std::move(editor.shop.lists));
    return true;
}
