// The selected sub-plan on a map: as its details, and for picking regions and areas.
#include <algorithm>
#include <cmath>

#include "core/text/language.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "graph/thick_polyline.h"
#include "hud/units/info_panel.h"
#include "players/player_names.h"
#include "render/map_preview.h"
#include "render/nameplates.h"
#include "render/path_images.h"
#include "render/pulse.h"
#include "render/unit_display.h"
#include "render/unit_view.h"
#include "rules/units/pictures.h"
#include "rules/units/unit_type.h"
#include "seams/plans.h"
#include "state/map/map_struct.h"
#include "state/map/region.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "units/sieges/siege.h"
#include "units/traversal.h"
#include "warplan/strategic_plan.h"
#include "warplan/view/panel_parts.h"

using namespace hudkit;

namespace {

// At a zoom of 1 the whole map fills the preview, and no view goes below that.
constexpr float PreviewMaxZoom = 8;
constexpr float SmallestArea = 100 * RadiansPerKm, LargestArea = 6144 * RadiansPerKm;
constexpr Color AttackerColor = PaletteGood, OwnCandidateColor = Rgb(0, 110, 30), OtherUnitColor = PaletteFrame;
constexpr Color AttackerAreaColor{0.2f, 0.2f, 0.2f, 0.2f}, TargetAreaColor{0.15f, 0, 0, 0.15f},
    OrderColor{0.75f, 0, 0, 0.75f};

// ---- What the map shows ----

struct PreviewContent {
    // Both sides are always gathered. The remaining lists start empty and are filled by the
    // collector for the mode at hand.
    explicit PreviewContent(const PlayerAISubPlan& subPlan)
        : attackers(subPlan.GatherAttackerPreview()), targets(subPlan.GatherTargetPreview()) {}

    // The list a unit is in decides its colour. The last one holds other objects of the attackers'
    // orders in the details, but possible further targets while picking.
    GatheredUnits attackers, targets, ownCandidates, others;
    std::vector<Region*> regions, candidateRegions;
    // These point into the sub-plan or to the area being placed, so the content must be used up
    // before either changes.
    std::vector<const PlayerAIGroupArea*> attackerAreas, targetAreas;
};

// With whatever else the attackers have been sent against.
PreviewContent CollectDetails(const PlayerAISubPlan& subPlan) {
    PreviewContent content(subPlan);
    // Targets are marked beforehand so that a unit the sub-plan already aims at is not listed a
    // second time. Visiting marks as well, so two attackers with the same target add it once.
    const UnitWalk listed;
    for (const GatheredUnit& target : content.targets) listed.Mark(*target.unit);
    for (const GatheredUnit& attacker : content.attackers)
        for (const UnitOrder& order : attacker.unit->CurrentOrder)
            if ((order.kind == otGoto || order.kind == otAttack || order.kind == otLaunchAircraft) && order.target &&
                listed.Visit(*order.target))
                content.others.push_back({order.target});
    // Regions of both sides go into one list and look alike on the map, while circles are kept
    // apart for their colours.
    subPlan.Attackers.CollectRegions(content.regions);
    subPlan.Targets.CollectRegions(content.regions);
    content.attackerAreas = subPlan.Attackers.CollectCircles();
    content.targetAreas = subPlan.Targets.CollectCircles();
    return content;
}

// With what else the edited side could take in.
PreviewContent CollectPickModeLists(const SubPlanPanelState& state) {
    // Needs a selected sub-plan and an editor set to one of the two sides.
    PreviewContent content(*state.selected);
    const PlayerAIGroupCollection& collection = GetCollection(*state.selected, state.editor);
    const bool own = state.editor == PlanSide::Attackers;
    const PlayerSet owners = own ? PlayerSet(LocalPlayer) : state.selected->GetTargetPlayerMask();
    // These references let the rest of the function work on either side without telling them
    // apart.
    GatheredUnits &chosen = own ? content.attackers : content.targets,
                  &further = own ? content.ownCandidates : content.others;
    // A sub-plan that is aimed at no player has no owners, and so nothing further to offer.
    if (owners) further = GatherPickList(collection.AllowedTypes, chosen, own ? OwnUnits : owners, own);

    collection.CollectRegions(content.regions);
    // Marking the chosen regions first keeps them out of the candidates. Each region offered is
    // marked in turn, so it appears once even if many units stand in it.
    RegionWalk listed;
    for (Region* region : content.regions) listed.Visit(*region);
    auto offer = [&](Region* region) {
        if (region && listed.Visit(*region)) content.candidateRegions.push_back(region);
    };
    for (const auto& region : CurrentMap->Regions)
        if (region && owners.Has(region->Owner)) offer(region.get());
    // Adds the regions where the units are known to be, whoever owns them, as a unit may stand on
    // foreign land.
    for (const GatheredUnits* units : {&chosen, &further})
        for (const GatheredUnit& entry : *units) offer(GetRegionByIndex(GetKnownRegionIndex(*entry.unit)));

    auto& areas = own ? content.attackerAreas : content.targetAreas;
    areas = collection.CollectCircles();
    // The unfinished area is drawn along with the others, though it is not yet part of the
    // collection.
    if (state.placing) areas.push_back(&*state.placing);
    return content;
}

// ---- The view ----

void FitView(PlayerAISubPlan& subPlan, const PreviewContent& content, const Box& place) {
    std::vector<Vec2> points;
    for (const GatheredUnits* units : {&content.attackers, &content.targets})
        for (const GatheredUnit& entry : *units)
            points.push_back(
                {GetSeenPosition(*entry.unit, LocalPlayer).mapX, GetSeenPosition(*entry.unit, LocalPlayer).mapY});
    subPlan.Attackers.CollectOutlinePoints(points);
    subPlan.Targets.CollectOutlinePoints(points);
    // The bounds cannot be taken of an empty list, so without points the middle of the map stands
    // in.
    const Box bounds = points.empty() ? Box{0.5f, 0.5f, 0, 0} : ComputeWrappedBounds(std::move(points));
    // A tenth of the view is left free around the points. Bounds 0.3 wide and 0.1 high give 0.9 /
    // 0.3 = 3, and a width of 0.05 would give 18 but is held at 8. A single point has no width and
    // shows the whole map.
    const float zoom =
        bounds.width > 0 ? std::clamp(0.9f / std::max(bounds.width, bounds.height), 1.f, PreviewMaxZoom) : 1;
    subPlan.PreviewZoom = zoom;
    // Puts the centre of the bounds in the middle of the place. For a centre at 0.7, a zoom of 3
    // and a width of 600 the pan is 600 * (0.5 - 2.1) = -960, and 0.7 * 1800 - 960 = 300.
    subPlan.PreviewPan = {place.width * (0.5f - bounds.CentreX() * zoom),
                          place.height * (0.5f - bounds.CentreY() * zoom)};
}

MapPreview UpdateView(PlayerAISubPlan& subPlan, const PreviewContent& content, const Box& place) {
    // A zoom below 1 marks a view that has not been fitted yet. Once fitted, it is left as the
    // player has moved it.
    if (subPlan.PreviewZoom < 1) FitView(subPlan, content, place);
    Vec2& pan = subPlan.PreviewPan;
    const float mapWidth = place.width * subPlan.PreviewZoom;
    // The map repeats sideways, so whole widths can be added freely: a pan of -960 on a map 1800
    // wide becomes 840.
    pan.x -= mapWidth * std::floor(pan.x / mapWidth);  // the seam lies at the left edge or to the right of it
    // Keeps the upper and lower edges of the map from coming inside the preview. At a zoom of 3
    // and a height of 300 the range is -600 to 0, and at 1 only 0 is left.
    pan.y = std::clamp(pan.y, (1 - subPlan.PreviewZoom) * place.height, 0.f);
    return {place.x, place.y, place.width, place.height, pan.x, pan.y, subPlan.PreviewZoom};
}

void ClampPlacedArea(PointPlusRadius& circle) {
    constexpr float PolarMargin = 0.025f;
    // The radius is limited first because the margin depends on it.
    circle.radius = std::clamp(circle.radius, SmallestArea, LargestArea);
    // The map's height spans Pi radians, so this turns the radius into a share of it. A radius of
    // 0.25 takes about 0.08, which with the polar margin keeps the centre between about 0.105 and
    // 0.895.
    const float margin = PolarMargin + circle.radius / Pi;
    circle.point.SetFromMapCoords(circle.point.mapX, std::clamp(circle.point.mapY, margin, 1 - margin));
}

// ---- Drawing ----

void DrawGround(SubPlanPanelState& state, PreviewContent& content, const MapPreview& view) {
    PlanPanelHover& hover = state.hover;
    Region* named = hover.region ? GetRegionByIndex(*hover.region) : nullptr;
    // A region hovered elsewhere, such as by its label in the list, is shown among the chosen ones
    // for this drawing.
    if (named && !std::ranges::count(content.regions, named)) content.regions.push_back(named);
    Fill(state.previewPlace, PaletteBlack);
    FinishLayer();
    const bool picking = state.pickMode == SubPlanPanelState::PickRegions;
    const PreviewPick pick =
        DrawPlannerPreview(*CurrentMap, view, content.regions, content.candidateRegions, named, picking);
    // Kept in the state because placing an area reads it before the next preview is drawn.
    state.mouseOnMap = {WrapMapX(pick.point.x), std::clamp(pick.point.y, 1 - MaxMapY, MaxMapY)};
    if (!picking || !hover.preview) return;
    const int under = GetRegionIndexAt(state.mouseOnMap.x, state.mouseOnMap.y);
    // A region under the mouse goes first, then the territory of a player, and whatever is left
    // counts as the remaining territory.
    hover.region = pick.region ? pick.region->Index : IsPlayerTerritory(under) ? under : RemainingTerritory;
}

const PlayerAIGroupArea* FindAreaAt(const PreviewContent& content, Vec2 point) {
    const PlayerAIGroupArea* nearest = nullptr;
    float best = Pi;
    for (const auto* areas : {&content.attackerAreas, &content.targetAreas})
        for (const PlayerAIGroupArea* area : *areas)
            if (const float angle = area->Circle.point.DistanceToMapCoords(point.x, point.y);
                angle < std::min(best, area->Circle.radius)) {
                best = angle;
                nearest = area;
            }
    return nearest;
}

void DrawAreas(const std::vector<const PlayerAIGroupArea*>& areas, const Color& color, const MapPreview& view,
               const PlayerAIGroupArea* hovered) {
    for (const PlayerAIGroupArea* area : areas)
        DrawRangeDisk(area->Circle, view, area == hovered ? ScaledColor(color, 0.75f + 1.75f * SlowPulse(120)) : color);
}

// One object serves all units of a drawing, as it remembers the nearest marker under the mouse
// from call to call.
class UnitMarkers {
  public:
    explicit UnitMarkers(const MapPreview& view) : m_view(view) {}

    void Draw(Unit& unit, const Color& color) {
        const AtlasSprite* icon = GetIconForPlayer(*unit.Type, LocalPlayer);
        const GlobePoint& place = GetSeenPosition(unit, LocalPlayer);
        // Markers grow more slowly than the map: at a zoom of 4 they are twice as large, so
        // crowded units come apart.
        const float width = std::sqrt(m_view.zoom) * Sx(32);
        for (float wrap : Wraps) {
            const Vec2 centre = m_view.ToScreen(place.mapX + wrap, place.mapY);
            // Skips copies outside the view, with a marker's width to spare so that those cut by
            // the edge are still drawn.
            if (centre.x < m_view.x - width || centre.x > m_view.x + m_view.width + width) continue;
            const Box box = SquareAround(centre.x, centre.y, width);
            BatchSoftDisc(centre.x, centre.y, 0, 0.6f * width, ScaledColor(PaletteInk, 0.7f), Sx(4));
            PaintFitted(icon, box.Scaled(0.85f), IsSeenNow(unit) ? color : ScaledColor(color, Pulse(180)));
            const float distance = std::hypot(MouseX() - centre.x, MouseY() - centre.y);
            // The distance means nothing until a unit has been found, so that is tested first. At
            // equal distances the earlier unit stays.
            if (!box.HasMouse() || (hovered && distance >= m_hoveredDistance)) continue;
            hovered = &unit;
            m_hoveredDistance = distance;
        }
    }

    void DrawOrderLines(const Unit& unit, const OrderList& orders) const {
        for (const UnitOrder& order : orders) {
            // Movement gets a line only for units that can occupy, while attacks and launches
            // always do.
            if (order.kind != otAttack && order.kind != otLaunchAircraft &&
                !(order.kind == otGoto && CanOccupy(*unit.Type)))
                continue;
            const GlobePoint& from = unit.Position;
            // From 0.9 to 0.1 the difference of -0.8 becomes 0.2, so the line ends at 1.1, across
            // the seam, instead of running back over the whole map.
            const float across = std::remainder(order.point.mapX - from.mapX, 1.f);  // the short way round
            for (float wrap : Wraps)
                BatchThickPolyline({m_view.ToScreen(from.mapX + wrap, from.mapY),
                                    m_view.ToScreen(from.mapX + across + wrap, order.point.mapY)},
                                   OrderColor, Sx(8), Phase(50), 1, ThePathImages.attack);
        }
    }

    Unit* hovered = nullptr;

  private:
    // The outer copies are for order lines that cross the seam. One from 0.1 to 0.8 ends at -0.2,
    // and with the seam at the left edge that end comes into view only when moved by 1.
    static constexpr float Wraps[] = {0, -1, 1, -2};

    MapPreview m_view;
    float m_hoveredDistance = 0;
};

// Gives the unit under the mouse.
Unit* DrawUnits(const PreviewContent& content, const MapPreview& view) {
    UnitMarkers markers(view);
    // Later markers cover earlier ones, so the attackers come last, after all order lines.
    for (const auto& [unit, priority] : content.ownCandidates) markers.Draw(*unit, OwnCandidateColor);
    for (const auto& [unit, priority] : content.targets) markers.Draw(*unit, GetPriorityColor(priority));
    for (const auto& [unit, priority] : content.others) markers.Draw(*unit, OtherUnitColor);
    // Needs an open plan, as the slot is used without a test.
    const StrategicPlan& plan = *ThePlans.Slots[ThePlans.OpenSlot];
    for (const auto& [unit, priority] : content.attackers) {
        markers.DrawOrderLines(*unit, unit->CurrentOrder);
        // Planned orders are drawn in addition to the current ones, and only for units the plan
        // has prepared.
        if (const OrderList* planned = plan.HasPrepared(*unit) ? GetPlannedOrders(*unit) : nullptr)
            markers.DrawOrderLines(*unit, *planned);
    }
    for (const auto& [unit, priority] : content.attackers) markers.Draw(*unit, AttackerColor);
    return markers.hovered;
}

void DrawUnitTooltip(Unit& unit) {
    constexpr int TitleSize = 1;
    const std::string title = GetDisplayName(unit);
    InfoPanelBuilder panel = SetUpUnitInfoPanel(&unit, 2, 1, TextWidth(title, TitleSize) + Sx(24));
    // It runs twice on the same builder: first to learn the size that the frame needs, then, after
    // BeginDrawing, to draw in the frame.
    auto build = [&] { return unit.City ? BuildCityInfoPanel(panel, false) : BuildUnitInfoPanel(panel); };
    build();
    const float margin = Sx(12), head = 1.5f * LineHeight(TitleSize);
    Box frame{MouseX() + Sx(32), 0, panel.width + 2 * margin, head + panel.height + 2 * margin};
    frame.y = MouseY() - frame.height / 2;
    // Moves the frame to the other side of the mouse, where its right edge is again 32 away: 32 -
    // 64 = -32.
    if (frame.Right() > ScreenWidth()) frame.x -= frame.width + Sx(64);
    // The owner may lie outside the table of players, and then the frame gets a neutral colour.
    const bool owned = unit.Owner >= 0 && unit.Owner < PlayerCount;
    DrawNameplateFrame(frame, head, Sx(12), owned ? PlayerTable[unit.Owner].CurrentColor : PaletteFrame,
                       ScaledColor(PaletteInk, 0.92f));
    Write(frame.Centre().x, frame.y + (head - LineHeight(TitleSize)) / 2, title, TitleSize, PaletteTitle, Centre,
          TextOutlined);
    panel.BeginDrawing(frame.x + margin, frame.y + head + margin);
    build();
    FinishLayer();
}

void DrawSubPlanMapPreview(SubPlanPanelState& state, PreviewContent content, const Box& place) {
    PlanPanelHover& hover = state.hover;
    const MapPreview view = UpdateView(*state.selected, content, place);
    // Set before DrawGround, which fills this place, and kept for zooming at the mouse.
    state.previewPlace = place;
    hover.preview = place.HasMouse();
    DrawGround(state, content, view);
    // The area being placed stays highlighted wherever the mouse is. With the mouse off the map,
    // an area hovered in the list keeps its highlight.
    if (state.placing)
        hover.area = &*state.placing;
    else if (hover.preview)
        hover.area = FindAreaAt(content, state.mouseOnMap);
    Unit* hovered;
    {
        // The clipping ends with this block, so the outline and the tooltip may reach beyond the
        // map.
        const ClipScope clip(place);
        DrawAreas(content.attackerAreas, AttackerAreaColor, view, hover.area);
        DrawAreas(content.targetAreas, TargetAreaColor, view, hover.area);
        hovered = DrawUnits(content, view);
    }
    Outline(place, ScaledColor(PaletteFrame, 0.55f), std::ceil(Sx(2.5f)));
    // A marker cut by the edge can have the mouse on its hidden part, so the mouse must be on the
    // map as well.
    hover.unit = hovered && hover.preview && !state.placing;
    if (hover.unit) DrawUnitTooltip(*hovered);
}

Box GetPreviewPlace(const Box& area, float y) {
    return {area.x, std::round(y), area.width, std::round(area.width / 2)};
}

}  // namespace

void DrawSubPlanDetails(SubPlanPanelState& state, const Box& area) {
    const Box place = GetPreviewPlace(area, area.y);
    // Centres the flags in the space under the map: with its bottom at 400, the area's at 700 and
    // a grid 100 high, they start at 500.
    DrawSubPlanFlagGrid(*state.selected, area.x, (place.Bottom() + area.Bottom() - GetFlagGridHeight()) / 2, area.width,
                        state.hover);
    DrawSubPlanMapPreview(state, CollectDetails(*state.selected), place);
}

void DrawPickMap(SubPlanPanelState& state, const Box& area) {
    constexpr int RegionsText = 3325;
    const bool regions = state.pickMode == SubPlanPanelState::PickRegions;
    if (state.placing) {
        PointPlusRadius& circle = state.placing->Circle;
        // The mouse position comes from the previous drawing of the map, since this one is drawn
        // further down.
        circle.radius = circle.point.DistanceToMapCoords(state.mouseOnMap.x, state.mouseOnMap.y);
        ClampPlacedArea(circle);
    }
    const std::string title =
        GetEditorTitle(state.editor) + ": " + GetUIString(regions ? RegionsText : int(PickAreasButton));
    const Box place = GetPreviewPlace(area, area.y + DrawPanelTitle(area.x, area.y, area.width, title, 5) + Sy(16));
    DrawPlanButton(place.Right() - Sx(400), place.Bottom() + Sy(16), Sx(400),
                   regions ? PickAreasButton : PickRegionsButton, state.hover);
    DrawSubPlanMapPreview(state, CollectPickModeLists(state), place);
}

void StartPlacingArea(SubPlanPanelState& state) {
    // Starts without a radius, which the clamping raises to the smallest one allowed.
    state.placing = PlayerAIGroupArea{.Circle = {GlobePoint(state.mouseOnMap.x, state.mouseOnMap.y)}};
    ClampPlacedArea(state.placing->Circle);
}

// In at the mouse, out at the centre.
void ZoomSubPlanPreview(SubPlanPanelState& state, float factor) {
    PlayerAISubPlan& subPlan = *state.selected;
    const Box& place = state.previewPlace;
    const Vec2 anchor =
        factor < 1 ? Vec2{place.width / 2, place.height / 2} : Vec2{MouseX() - place.x, MouseY() - place.y};
    // The growth is taken after clamping, so at either limit it is 1 and the map stays put. It
    // divides by the old zoom, so the view must have been fitted before.
    const float zoom = std::clamp(subPlan.PreviewZoom * factor, 1.f, PreviewMaxZoom),
                growth = zoom / subPlan.PreviewZoom;
    // Keeps the map point at the anchor in place. With an anchor of 300, a pan of 100 and a growth
    // of 2, the pan becomes -100, and the point that lay 200 into the map now lies 400 into it,
    // again at 300.
    subPlan.PreviewPan = {std::lerp(anchor.x, subPlan.PreviewPan.x, growth),
                          std::lerp(anchor.y, subPlan.PreviewPan.y, growth)};
    subPlan.PreviewZoom = zoom;
}

Box ComputeWrappedBounds(std::vector<Vec2> points) {
    // Measures the points with the map cut open at the shift. It overwrites them, which the second
    // call can bear because the first shifts by 0.
    auto bounds = [&](float shift) {
        for (Vec2& point : points) point.x = WrapMapX(point.x - shift);
        const auto [left, right] = std::ranges::minmax(points, {}, &Vec2::x);
        const auto [top, bottom] = std::ranges::minmax(points, {}, &Vec2::y);
        return Box{left.x + shift, top.y, right.x - left.x, bottom.y - top.y};
    };
    // Points at 0.95 and 0.05 are 0.9 apart in the plain map but 0.1 when cut at 0.5. The result
    // then runs from 0.95 to 1.05, so its right edge may lie beyond 1. The list must not be empty.
    const Box plain = bounds(0), acrossSeam = bounds(0.5f);
    return acrossSeam.width < plain.width ? acrossSeam : plain;
}
