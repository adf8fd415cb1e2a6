// The screen from which new units and missiles are ordered.
#include <algorithm>
#include <cmath>

#include "core/failure.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/text/tick_text.h"
#include "core/ui_clock.h"
#include "core/usage_counters.h"
#include "graph/fonts.h"
#include "hud/economy/description_panels.h"
#include "hud/hud_parts.h"
#include "hud/units/info_panel_rows.h"
#include "players/economy/economy.h"
#include "rules/missiles/missile_type.h"
#include "rules/missiles/values.h"
#include "rules/technologies/research.h"
#include "rules/units/availability.h"
#include "rules/units/hosting.h"
#include "rules/units/pictures.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "session/game_speed_table.h"
#include "state/technology.h"
#include "state/world_state.h"
#include "ui/input.h"
#include "ui/label_button.h"
#include "ui/texts.h"
#include "units/hosting/hosting.h"

using namespace hudkit;

namespace {

// Ids handed to GetUIString. ComesWithText is a format that takes a count and a name, and
// NothingYetText one that takes a name; most of the others are written as they are.
enum {
    ProductionEfficiencyText = 2738,
    ComesWithText = 2739,
    CarriesText = 2740,
    CarriedByText = 2769,
    ProductionShiftHintText = 2794,
    AltHintText = 2796,
    InHangarText = 2936,
    BuildsText = 2949,
    LimitReachedText = 2954,
    NotBuiltHereText = 2955,
    BuiltByText = 2956,
    OrText = 2957,
    ProductionTitleText = 3019,
    NothingYetText = 3593,
    NothingToBuildText = 3594,
    NoMoreRoomText = 3739,
    NotUsableYetText = 4734,
};
// In UITick units: how long the frame of a type that has just been ordered glows in DrawScope.
constexpr int FlashTicks = 60;
// Above 15 nodes the pictures shrink to 0.85 of their size, above 10 tabs these stand closer
// together, and above 31 classes the program stops with a fatal error.
constexpr size_t ManyNodes = 15, ManyTabs = 10, MostClasses = 31;

// A type on the screen and whether it can be ordered. Types without a producer and types at their
// limit stay visible in a dimmed frame, with the reason on their plate. The type isn't owned.
struct Node {
    enum State { Buildable, NeedsProducer, LimitReached };
    UnitType* type;
    State state;
};

// Units come first and weapons after them, each in the order of its registry, and this is also the
// order in which the columns are filled. A unit whose build state is neither of the two below gets
// no node.
std::vector<Node> ListNodes(const Technology* unitClass) {
    // These names stand for the plain numbers that GetBuildState returns, so the values must stay
    // equal to its results.
    enum BuildState { CanBeOrdered = 1, WithoutProducer = 2 };
    std::vector<Node> nodes;
    for (UnitType* type : UnitTypes()) {
        if (type->Class != unitClass || type->SpecialState || !IsAvailableToPlayer(*type, LocalPlayer)) continue;
        const int state = GetBuildState(*type, LocalPlayer);
        bool exhausted = false;
        if (state == WithoutProducer) nodes.push_back({type, Node::NeedsProducer});
        if (state == CanBeOrdered)
            nodes.push_back({type, CountRemainingBuildable(*type, LocalPlayer, exhausted) > 0 ? Node::Buildable
                                                                                              : Node::LimitReached});
    }
    // A weapon is shown through its companion unit type, so the rest of the screen handles only
    // unit types and tells weapons by CompanionMissile. The companion is dereferenced at once, so
    // a weapon that passes the tests must have one. No limit is counted for weapons.
    for (const MissileType* missile : MissileTypes()) {
        if (missile->Class != unitClass || !IsMissileTypeAvailable(*missile, LocalPlayer) ||
            !CanBeBuilt(*missile, LocalPlayer) || !IsProducedWeapon(*missile, LocalPlayer))
            continue;
        UnitType* companion = missile->CompanionUnitType;
        nodes.push_back({companion, GetBuildState(*companion, LocalPlayer) == WithoutProducer ? Node::NeedsProducer
                                                                                              : Node::Buildable});
    }
    return nodes;
}

// ---- What a node tells of its type ----

struct RelatedType {
    const UnitType* type;
    // Above 1 the icon gets a badge with the number, and the name under the mouse gets it too.
    int count = 1;
    // An icon that isn't available is tinted red.
    bool available = true;
};

// Aircraft come with their base or ship. A hangar is empty at first.
std::vector<RelatedType> ListGuests(const UnitType& type, bool hangar) {
    std::vector<RelatedType> guests;
    // The carry slot belongs to the hangar list and the other slots to the list of what comes
    // along. With three slots and CarrySlot 1, the call with hangar false reads slots 0 and 2, and
    // the call with true reads slot 1. Room counts are dropped for the hangar, since nothing is
    // delivered in it.
    for (int slot = 0; slot < type.HostingSlotCount; slot++)
        for (const UnitTypeCountNode& room : type.HostingLists[slot])
            if ((slot == type.CarrySlot) == hangar && IsAvailableToPlayer(*room.type, LocalPlayer))
                guests.push_back({room.type, hangar ? 1 : room.count});
    return guests;
}

// Null gives an empty list, so callers can pass the CompanionMissile of an ordinary unit. A
// carrier that can't use the missile yet stays in the list and is shown in red.
std::vector<RelatedType> ListCarriers(const MissileType* missile) {
    std::vector<RelatedType> carriers;
    for (const UnitType* type : UnitTypes())
        if (bool usable = false;
            missile && !type->SpecialState && CarriesMissileType(*type, missile, LocalPlayer, usable))
            carriers.push_back({type, 1, usable});
    return carriers;
}

std::vector<RelatedType> ListProducts(const UnitType& type) {
    std::vector<RelatedType> products;
    for (const UnitTypeCountNode& product : type.ProducesUnits) {
        const bool available = IsAvailableToPlayer(*product.type, LocalPlayer);
        // The list that is searched contains the product itself, so the pointers are compared
        // first. An unavailable product is dropped when another entry is a state variant of it;
        // otherwise it stays, in red. If B is a variant of A and A is unavailable, A goes and B is
        // judged by itself.
        auto isOtherForm = [&](const UnitTypeCountNode& other) {
            return other.type != product.type && IsStateVariantOf(*other.type, *product.type);
        };
        if (available || std::ranges::none_of(type.ProducesUnits, isOtherForm))
            products.push_back({product.type, 1, available});
    }
    // Unlike units, missiles that aren't available are left out altogether.
    for (const MissileLoadEntry& product : type.ProducesMissiles)
        if (IsMissileTypeAvailable(*product.type, LocalPlayer)) products.push_back({product.type->CompanionUnitType});
    return products;
}

std::string DescribeProducers(const UnitType& type) {
    // The joint is a space before the first producer and the word for "or" from then on:
    // std::exchange uses the old joint and stores the next one. Without a producer only the
    // heading is returned.
    std::string text = GetUIString(BuiltByText), joint = " ";
    for (const UnitType* producer : UnitTypes())
        if (ProducesUnitType(*producer, type))
            text += std::exchange(joint, FormatText(" %s ", GetUIString(OrText))) + NameOf(*producer);
    return text;
}

// Aircraft that find no place stay in the reserve. 0, or the text that says so.
int FindLackOfRoom(const UnitType& type) {
    // Only types marked Slave need a place, and companions of missiles are never checked.
    if (!type.Slave || type.CompanionMissile) return 0;
    const PlayerWorldState& state = GetLocalPlayerState();
    const auto ordered = std::ranges::count(state.Construction, &type, &ConstructionItem::unitType);
    // Those in the reserve and those under construction will take places too, so the room must
    // exceed their sum for one more. With 3 in reserve and 1 ordered, room for 4 isn't enough (4 >
    // 4 fails), but room for 5 is.
    const auto waiting = SumUnitTypeCount(state.AvailableUnits, &type) + ordered;
    if (CountLocalRoomForType(type) > waiting) return 0;
    // The second count, with true, only chooses the text: if it would be enough, the room is
    // called too far away, otherwise there is none.
    return CountLocalRoomForType(type, true) > waiting ? RoomTooFarText : NoMoreRoomText;
}

// The weapons that must be built for a new unit. Its price is also for those that aren't researched yet.
MissileList ListCostlyWeapons(const UnitType& type) {
    // Without a preferred configuration the list is empty, and the node then gets no weapon lines.
    const WeaponConfig* config = GetPreferredWeaponConfig(type, LocalPlayer, nullptr);
    MissileList weapons = config ? GetMissilesForUnitType(*config, LocalPlayer, type) : MissileList();
    std::erase_if(weapons, [](const MissileLoadEntry& weapon) {
        return weapon.Count <= 0 || !IsProducedWeapon(*weapon.type, LocalPlayer);
    });
    return weapons;
}

// The lines under a node's picture, which are measured before they are drawn.
struct NodeText {
    float centreX, y, width, scale;
    // False only measures and true draws. Both passes must move y by the same amounts, because
    // DrawNodes reserves the height from the first pass for the second.
    bool draw;

    // WriteWrapped returns the height it has used, which takes the place of WrappedHeight when
    // drawing.
    void AddLine(std::string_view text, int size, const Color& color) {
        y += draw ? WriteWrapped(centreX - width / 2, y, width, text, size, color, Centre)
                  : WrappedHeight(width, text, size);
    }

    void AddIcons(int heading, const std::vector<RelatedType>& types) {
        // No heading is written for an empty list, so callers needn't test for one.
        if (types.empty()) return;
        AddLine(GetUIString(heading), 1, PaletteDim);
        const float side = LineHeight(6) * scale, pitch = 1.1f * side;
        // At least one icon goes on a line, however narrow the column; with zero the loop below
        // would never advance. A width of 300 and a pitch of 44 give 6 icons, so 8 icons stand in
        // lines of 6 and 2.
        const size_t perLine = size_t(std::max(width / pitch, 1.f));
        for (size_t first = 0; first < types.size(); first += perLine, y += side) {
            // The last line may be shorter, and as its own count sets the starting point, it is
            // centred as well. The loop moves y for each line even when nothing is drawn.
            const size_t count = std::min(perLine, types.size() - first);
            for (size_t i = 0; draw && i < count; i++)
                DrawIcon(types[first + i], {centreX + pitch * (float(i) - float(count) / 2), y, side, side});
        }
    }

    static void DrawIcon(const RelatedType& related, const Box& box) {
        PaintFitted(GetIconForPlayer(*related.type, LocalPlayer), box, related.available ? Color{} : PaletteRed);
        if (related.count > 1) WriteCountBadge(box, related.count, 0.65f);
        // The rest is a name beside the pointer, so it is needed for the icon under the mouse
        // alone.
        if (!box.HasMouse()) return;
        const std::string& name = NameOf(*related.type);
        Write(MouseX() + Sx(16), MouseY() + Sy(20),
              related.count > 1 ? FormatText("%s x %d", name, related.count) : name, 2, PaletteWhite, Left,
              TextOutlined);
    }
};

// Runs twice for a node in a frame, first to measure and then to draw. Which lines appear must
// therefore depend on the node and the game, not on text.draw.
void AddNodeText(NodeText& text, const Node& node) {
    const UnitType& type = *node.type;
    text.AddLine(NameOf(type), 4, node.state == Node::Buildable ? PaletteTitle : PaletteRed);
    if (node.state == Node::NeedsProducer) text.AddLine(DescribeProducers(type), 2, InfoValueColour);
    if (IsBannedByTreaty(type.CompanionMissile)) text.AddLine(GetUIString(BannedByTreatyText), 2, PaletteWarning);
    // Room matters only for what can be ordered now. 0 means that there is nothing to warn of, and
    // no line is added.
    if (const int lack = node.state == Node::Buildable ? FindLackOfRoom(type) : 0)
        text.AddLine(GetUIString(lack), 2, PaletteWarning);
    text.AddIcons(CarriesText, ListGuests(type, false));
    text.AddIcons(InHangarText, ListGuests(type, true));

    // One efficiency line serves the whole node: it appears if the missile itself or a weapon that
    // comes with the unit has a cost that degrades.
    bool degrades = type.CompanionMissile && type.CompanionMissile->ProductionCostDegrades;
    for (const MissileLoadEntry& weapon : ListCostlyWeapons(type)) {
        text.AddLine(FormatText(GetUIString(ComesWithText), weapon.Count, NameOf(*weapon.type)), 2, InfoValueColour);
        if (IsBannedByTreaty(weapon.type)) text.AddLine(GetUIString(BannedByTreatyText), 2, PaletteWarning);
        if (IsYetToResearch(*weapon.type, LocalPlayer)) text.AddLine(GetUIString(NotUsableYetText), 2, PaletteWarning);
        degrades |= weapon.type->ProductionCostDegrades;
    }
    // At 100 percent or more there is nothing to tell. From 50 to 99 the line has the usual
    // colour, below 50 that of a warning.
    if (const int efficiency = GetProductionEfficiencyPercent(); degrades && efficiency < 100)
        text.AddLine(FormatText("%s %d%%", GetUIString(ProductionEfficiencyText), efficiency), 2,
                     efficiency >= 50 ? InfoValueColour : PaletteWarning);
    text.AddIcons(CarriedByText, ListCarriers(type.CompanionMissile));
    text.AddIcons(BuildsText, ListProducts(type));
}

// ---- Nodes ----

// The type's own card stands to the left.
void DrawOrderHints(const Box& scope) {
    const float right = ScreenWidth();
    // Counts the hints written so far, so the second one moves up to the first line when the first
    // isn't shown.
    int line = 0;
    if (!IsShiftDown() && IsHintShown(UsageCounter::NewUnitShift))
        WriteHintBeside(scope, right, line++, ProductionShiftHintText);
    if (!IsAltDown() && IsHintShown(UsageCounter::NewUnitAlt)) WriteHintBeside(scope, right, line, AltHintText);
}

// Besides drawing, this records what the mouse is over: tooltipUnitType for a node in whatever
// state, and hoveredType only for one that can be ordered.
void DrawScope(GameHud& hud, const Node& node, const Box& scope, const Box& view) {
    ProductionScreen& screen = hud.production;
    const UnitType& type = *node.type;
    const bool buildable = node.state == Node::Buildable;
    // Clipping hides what is scrolled out but doesn't keep the mouse off it, hence the test of the
    // view. The scope itself is tested as a circle of half its width.
    const bool hovered = view.HasMouse() && IsMouseWithin(scope.width / 2, scope.CentreX(), scope.CentreY());
    Paint(!buildable ? CES_Bld_Frame_Disabled : hovered ? CES_Bld_Frame_Highlight : CES_Bld_Frame, scope);
    // The glow fades quickly at first and then slowly: after 15 of 60 ticks the root of 0.25
    // leaves half of it, and at 60 ticks it would be gone.
    if (const int64_t age = UITick - screen.orderedTick; screen.orderedType == &type && age < FlashTicks)
        Paint(CES_Bld_Frame_Highlight, scope.Scaled(1.1f), Faded(1 - std::sqrt(float(age) / FlashTicks)));
    PaintFitted(GetIconForPlayer(type, LocalPlayer), scope.Scaled(GetScopeIconPart(type.CompanionMissile)),
                Faded(buildable ? 1 : 0.4f));
    if (hovered) hud.tooltipUnitType = node.type;

    const float plateY = scope.y + 0.92f * scope.height;
    // Leaving here keeps nodes that can't be ordered out of hoveredType, and without a time, sign
    // or hints.
    if (!buildable) {
        const int reason = node.state == Node::NeedsProducer ? NotBuiltHereText : LimitReachedText;
        return WritePlate(scope.CentreX(), plateY, GetUIString(reason), 2, PaletteRed);
    }
    const float cost = type.CompanionMissile ? GetDisplayedProductionCost(*type.CompanionMissile, LocalPlayer)
                                             : GetTotalProductionCost(type, LocalPlayer);
    // The plate shows the cost as the time that the player's production points need for it.
    const int ticks = EstimateTicksForPoints(LocalPlayer, ProductionPoints, cost);
    WritePlate(scope.CentreX(), plateY, FormatWait(ticks, true), 3);
    if (!hovered) return;
    screen.hoveredType = node.type;
    PaintScopeSign(IsShiftDown() ? CES_Bld_Move_Up_Sign : CES_Bld_Add_Sign, scope);
    DrawOrderHints(scope);
}

// Where a node stands before scrolling; y counts from the top of its column.
struct NodePlace {
    int column;  // from the right
    float y;
};

// Fills a column downwards before the next one begins. Heights of 100, 150 and 200 in a column of
// 300 with a gap of 20 give y 0 and 120 in column 0; the third would end at 490, so it opens
// column 1 at y 0.
std::vector<NodePlace> FillColumns(const std::vector<float>& heights, float columnHeight, float gap) {
    std::vector<NodePlace> places;
    NodePlace next{0, 0};
    for (float height : heights) {
        // A node at the top of a column stays there even if it is too tall, since another empty
        // column wouldn't help.
        if (next.y > 0 && next.y + height > columnHeight) next = {next.column + 1, 0};
        places.push_back(next);
        next.y += height + gap;
    }
    return places;
}

// When the columns are too few they grow longer than the area, and scroll.
void DrawNodes(GameHud& hud, const std::vector<Node>& nodes, const Box& area) {
    const float scale = nodes.size() > ManyNodes ? 0.85f : 1, side = SkinWidth(CES_Bld_Frame) * scale;
    // A column is at least two pictures wide where the area allows it, and there is at least one
    // column. With an area of 1000 and a side of 120, 1000 / 240 gives 4 columns of 250.
    const int columns = std::max(int(area.width / std::max(2 * side, 1.f)), 1);
    const float columnWidth = area.width / float(columns), margin = Sy(32);
    // y begins under the picture, so the y left after measuring is the height of the whole node
    // with its picture.
    const NodeText blank{0, side + Sy(20) * scale, 0.9f * columnWidth, scale, false};
    std::vector<float> heights;
    for (const Node& node : nodes) {
        NodeText measured = blank;
        AddNodeText(measured, node);
        heights.push_back(measured.y);
    }
    std::vector<NodePlace> places;
    // Tries column heights that grow by a tenth, such as 500, 550 and 605, until the nodes fit in
    // the columns there are. A try that needs too many is cleared, which keeps the loop going. It
    // ends at the latest when one column holds everything. Without nodes it doesn't run, so back()
    // isn't called on an empty list.
    for (float height = std::max(area.height - margin, 1.f); std::size(places) < nodes.size(); height *= 1.1f) {
        places = FillColumns(heights, height, margin * scale);
        if (places.back().column >= columns) places.clear();
    }

    ScrolledList& list = hud.production.units;
    float contentHeight = 0;
    for (size_t i = 0; i < nodes.size(); i++)
        contentHeight = std::max(contentHeight, margin + places[i].y + heights[i]);
    PaintColumns(area, columns);
    // The content height is already known, so the list begins and ends at once, before its offset
    // is used to place the nodes.
    list.Begin({area.Right(), area.y, Sx(26), area.height});
    list.End(contentHeight);
    list.DrawBar();
    // Only the height is cut to the area. The width is that of the screen, so that what reaches
    // over the sides of the area stays visible.
    ClipScope clip(area.Resized(ScreenWidth(), area.height));
    for (size_t i = 0; i < nodes.size(); i++) {
        // Column 0 is at the right edge: with the edge at 1000 and columns of 250 its x is 750,
        // and that of column 1 is 500.
        const Box column{area.Right() - columnWidth * float(places[i].column + 1),
                         area.y + margin + places[i].y - list.offset, columnWidth};
        NodeText text{column.CentreX(), column.y + blank.y, blank.width, scale, true};
        AddNodeText(text, nodes[i]);
        DrawScope(hud, nodes[i], {std::round(column.CentreX() - side / 2), std::round(column.y), side, side}, area);
        // Columns are filled from right to left, so after the loop this belongs to the leftmost
        // one in use.
        hud.production.lastColumnX = column.x + Sx(64);
    }
}

// With the research that would change it.
void WriteNothingYet(const Technology& unitClass, const Box& area) {
    const Technology* nearest = nullptr;
    // Keeps the cheapest technology that the player could still research; of two with equal cost
    // the first stays. Types without a technology pass null, which is skipped.
    auto consider = [&](const Technology* technology) {
        if (technology && technology->points > 0 && technology->canBeResearched && !BannedInCurrentWorld(*technology) &&
            !IsTechnologyResearched(*technology, LocalPlayer) &&
            (!nearest || technology->totalCost < nearest->totalCost))
            nearest = technology;
    };
    for (const UnitType* type : UnitTypes())
        if (type->Class == &unitClass && !type->SpecialState) consider(type->Tech);
    for (const MissileType* missile : MissileTypes())
        if (missile->Class == &unitClass && IsProducedWeapon(*missile, LocalPlayer)) consider(missile->Tech);
    const std::string text =
        nearest ? FormatText(GetUIString(NothingYetText), nearest->localizedName) : GetUIString(NothingToBuildText);
    WriteWrapped(area.x, area.y + 0.3f * area.height, area.width, text, 4, PaletteDim, Centre);
}

// Gives their left edge.
float DrawClassTabs(ProductionScreen& screen, float right, float y) {
    const std::vector<Technology*>& classes = Technologies.unitClasses;
    if (classes.size() > MostClasses) FatalError("Too many unit classes - max %d\n", int(MostClasses));
    const float room = ScreenHeight() - SkinHeight(Clock2_Background) - y;
    // Tabs keep their usual distance unless the space above the clock is too short. With a line
    // height of 30, ten tabs stand 75 apart and eleven 60; twelve in a room of 480 get 40. There
    // must be at least one class, which DrawNewUnitPanel checks first.
    const float pitch = std::min((classes.size() > ManyTabs ? 2 : 2.5f) * LineHeight(5), room / float(classes.size()));
    float left = right, widest = 0;
    // The widest name is needed before the first tab is drawn, since they all get the same width.
    for (const Technology* unitClass : classes) widest = std::max(widest, TabWidth(unitClass->localizedName));
    for (Technology* unitClass : classes) {
        const Box tab = DrawTab(right, y, unitClass->localizedName, Right, unitClass == screen.chosenClass, widest);
        if (tab.HasMouse()) screen.hoveredClass = unitClass;
        left = std::min(left, tab.x);
        y += pitch;
    }
    return left;
}

}  // namespace

// Shared with the research screen. True means that the mouse is over the button, not that it was
// pressed; callers add it to their closeHovered.
bool DrawPanelBottomButton(float x, float y) {
    int hovered = 0;
    FinishLayer();
    FontFaceScope face(FontBasic);
    DrawMenuButton(x + ScreenWidth() - SkinWidth(Clock2_Background) - Sx(256 + 112), y + ScreenHeight() - Sy(128),
                   Sx(256), ExitText, false, hovered);
    return hovered != 0;
}

void DrawNewUnitPanel(GameHud& hud) {
    // Everything below needs a class: front() is taken from the list, and the distance of the tabs
    // is divided by its size.
    if (Technologies.unitClasses.empty()) return;
    ProductionScreen& screen = hud.production;
    if (!screen.chosenClass) screen.chosenClass = Technologies.unitClasses.front();
    // Positions are counted from the right panel's x, so the whole screen moves along with it.
    const float x = hud.rightPanel.position.x, right = x + ScreenWidth();
    DimMap({x, 0, ScreenWidth(), ScreenHeight()});
    Paint(Main2_Science_Background, {right, 0, -ScreenWidth(), ScreenHeight()});  // its left part is clear
    Paint(Main2_Science_Background, {x, 0, ScreenWidth(), ScreenHeight()});

    FontFaceScope face(FontCondensed);
    // The tabs are drawn first because their left edge limits the area of the nodes.
    const float tabsLeft = DrawClassTabs(screen, right - Sx(76), Sy(334));
    const float left = x + Sx(32 + SliderStripWidth) + GetReserveColumnWidth();
    // The area ends before the clock or the tabs, whichever reaches further left, and begins after
    // the reserve column.
    const Box area{left, Sy(292), std::min(right - SkinWidth(Clock2_Background), tabsLeft) - Sx(32) - left,
                   ScreenHeight() - Sy(160 + 292)};
    Write(area.CentreX(), area.y - 1.25f * LineHeight(9), GetUIString(ProductionTitleText), 9, PaletteTitle, Centre);
    const std::vector<Node> nodes = ListNodes(screen.chosenClass);
    DrawNodes(hud, nodes, area);
    if (nodes.empty()) WriteNothingYet(*screen.chosenClass, area);
    hud.closeHovered |= DrawPanelBottomButton(x, 0);
}
