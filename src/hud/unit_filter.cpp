#include "hud/unit_filter.h"

#include <algorithm>
#include <cmath>

#include "core/text/language.h"
#include "graph/fonts.h"
#include "hud/choosers.h"
#include "hud/hud_parts.h"
#include "rules/units/pictures.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "ui/skin_frame.h"
#include "ui/texts.h"
#include "units/unit_queries.h"

using namespace hudkit;

namespace {

enum {
    FirstCategoryText = 3431,
    KindText = 3445,
    ArmedText = 3446,
};
constexpr int AllCategories = (1 << FilterCategoryCount) - 1;
constexpr UnitClass FilterClasses[] = {GroundClass, NavalClass, SubwaterClass, AirborneClass, SatelliteClass};
constexpr float CategoryWidth = 400, PlayerWidth = 420;

bool IsShown(const UnitFilter& filter, const UnitType& type) {
    return filter.Allowed[GetUnitTypePoolIndex(type) % UnitFilter::TypeCount];
}

// In all its forms.
void SetShown(UnitFilter& filter, const UnitType& type, bool shown) {
    for (const UnitType* form : UnitTypes())
        if (form == &type || (form->SpecialState && IsStateVariantOf(type, *form)))
            filter.Allowed[GetUnitTypePoolIndex(*form) % UnitFilter::TypeCount] = shown;
}

UnitFilter& GetFilter() {
    if (!CurrentMap->UnitFilter) {
        CurrentMap->UnitFilter = std::make_unique<UnitFilter>();
        CurrentMap->UnitFilter->Allowed.set();
    }
    return *CurrentMap->UnitFilter;
}

// A field that only surrounds it, as a jammer's, is of no kind: who has nothing else counts as unarmed.
bool PassesWeaponRule(const UnitType& type, int categories) {
    constexpr uint32_t AllKinds = (1 << (FilterUnarmed - FirstWeaponFilter)) - 1;
    auto hasWeaponOf = [&](uint32_t kinds) {
        return std::ranges::any_of(type.WeaponConfigs, [&](const WeaponConfig& config) {
            return IsAvailableToPlayer(config, -1) && HasMissileWithExplosionKinds(config, -1, kinds << 1);
        });
    };
    return hasWeaponOf(uint32_t(categories) >> FirstWeaponFilter & AllKinds) ||
           (categories >> FilterUnarmed & 1 && !hasWeaponOf(AllKinds));
}

// ---- The dialog ----

struct TypeGrid {
    std::vector<UnitType*> types;
    int columns = 3;
    float pitch = 0;

    // The cells shrink until it is narrow enough.
    TypeGrid(float height, float widest) : pitch(SkinHeight(Planner_Red)) {
        std::ranges::copy_if(UnitTypes(), std::back_inserter(types),
                             [](const UnitType* type) { return !type->SpecialState; });
        for (; pitch > 8; pitch *= 0.9f) {
            const int rows = std::max(int(height / pitch), 6);
            columns = std::max((int(types.size()) + rows - 1) / rows, 3);
            if (GetWidth() <= widest) break;
        }
    }
    float GetWidth() const { return pitch * float(columns); }

    void Draw(float x, float y, FilterDialogHover& hover) const {
        for (int i = 0; i < std::ssize(types); i++) {
            const Box cell{x + pitch * float(i % columns), y + pitch * float(i / columns), 0.9f * pitch, 0.9f * pitch};
            const bool shown = IsShown(GetFilter(), *types[i]);
            Paint(shown ? Main2_HostedBackground : Main2_HostedDisabled, cell);
            PaintFitted(GetIconForPlayer(*types[i], std::max(LocalPlayer, 0)), cell.Scaled(0.8f),
                        Faded(shown ? 1 : 0.3f));
            if (!cell.HasMouse()) continue;
            hover.type = types[i];
            Write(cell.CentreX(), cell.y - LineHeight(2), NameOf(*types[i]), 2, PaletteTitle, Centre, TextOutlined);
        }
    }
};

float GetTitleHeight() { return SkinHeight(Blue_Back_Left); }

// Gives where the column's content begins.
float DrawColumnTitle(float x, float y, float width, int text) {
    DrawTitleBarFitted(x, y, width, GetTitleHeight());
    WriteCentred({x, y, width, GetTitleHeight()}, GetUIString(text), 3, PaletteTitle);
    return y + 1.2f * GetTitleHeight();
}

void DrawCategories(float x, float y, FilterDialogHover& hover) {
    for (int category = 0; category < FilterCategoryCount; category++) {
        if (category == FirstClassFilter || category == FirstWeaponFilter) {
            Write(x, y + Sy(8), GetUIString(category == FirstClassFilter ? KindText : ArmedText), 2, PaletteSand);
            y += GetMarkRowPitch();
        }
        if (DrawMarkRow(x, y, GetFilter().FilterBitscale >> category & 1, GetUIString(FirstCategoryText + category)))
            hover.category = category;
        y += GetMarkRowPitch();
    }
    y += GetMarkRowPitch() / 2;
    if (DrawTextButton(x, y, Sx(170), PlayerChooser::All)) hover.button = FilterDialogHover::AllTypes;
    if (DrawTextButton(x + Sx(182), y, Sx(170), PlayerChooser::None)) hover.button = FilterDialogHover::NoTypes;
}

PlayerChooser MakeChooser() { return {.chosen = GetFilter().FactionBitscale, .withOwnSide = true}; }

}  // namespace

bool PassesRangeDisplayFilter(const Unit& unit) {
    const UnitFilter* filter = CurrentMap ? CurrentMap->UnitFilter.get() : nullptr;
    if (!filter || !filter->IsRestricting()) return true;
    if (!unit.City && !unit.MissileType && !IsShown(*filter, *unit.Type)) return false;
    return unit.Owner < 0 || filter->FactionBitscale.Has(unit.Owner) ||
           (filter->FactionBitscale && HidesOwnershipFrom(unit, LocalPlayer));
}

bool PassesCategories(const UnitType& type, int categories) {
    const auto place = std::ranges::find(FilterClasses, type.UnitClass);
    const int kind = IsMobile(type) || type.UnitClass == SatelliteClass ? FilterMobile : FilterImmobile;
    return !type.SpecialState && place != std::end(FilterClasses) && categories >> kind & 1 &&
           categories >> (FirstClassFilter + (place - FilterClasses)) & 1 && PassesWeaponRule(type, categories);
}

void SetCategory(UnitFilter& filter, int category, bool on) {
    const int before = filter.FilterBitscale;
    filter.FilterBitscale = on ? before | 1 << category : before & ~(1 << category);
    for (const UnitType* type : UnitTypes()) {
        const bool passes = PassesCategories(*type, filter.FilterBitscale);
        if (on ? passes : !passes && PassesCategories(*type, before)) SetShown(filter, *type, on);
    }
}

void DrawUnitFilterDialog(FilterDialogHover& hover) {
    FontFaceScope face(FontCondensed);
    const float buttonHeight = SkinHeight(Main2_Button_Left), gap = Sx(32);
    const float height =
        1.2f * GetTitleHeight() + (float(FilterCategoryCount) + 2.5f) * GetMarkRowPitch() + buttonHeight;
    const float columnsWidth = Sx(CategoryWidth + PlayerWidth) + 2 * gap;
    const TypeGrid grid(height, 0.65f * ScreenWidth() - columnsWidth);
    const Box box = WholeScreen().Resized(grid.GetWidth() + columnsWidth, height);
    FinishLayer();
    hover.inside = DrawWindowFrame(box.x, box.y, box.width, box.height);
    grid.Draw(box.x, box.y, hover);

    const float categoriesX = box.x + grid.GetWidth() + gap, playersX = box.Right() - Sx(PlayerWidth);
    DrawCategories(categoriesX + Sx(16), DrawColumnTitle(categoriesX, box.y, Sx(CategoryWidth), FilterText), hover);
    hover.player =
        MakeChooser().Draw(playersX + Sx(16), DrawColumnTitle(playersX, box.y, Sx(PlayerWidth), NationsText));
    if (DrawTextButton(box.Right() - Sx(300), box.Bottom() - buttonHeight, Sx(300), OkText))
        hover.button = FilterDialogHover::Close;
}

bool HandleClick(UnitFilter& filter, const FilterDialogHover& hover) {
    if (hover.button == FilterDialogHover::Close) {
        CurrentMap->FilterDialog = false;
    } else if (hover.button != FilterDialogHover::NoButton) {
        const bool all = hover.button == FilterDialogHover::AllTypes;
        filter.FilterBitscale = all ? AllCategories : 0;
        all ? filter.Allowed.set() : filter.Allowed.reset();
    } else if (hover.category >= 0) {
        SetCategory(filter, hover.category, !(filter.FilterBitscale >> hover.category & 1));
    } else if (hover.type) {
        SetShown(filter, *hover.type, !IsShown(filter, *hover.type));
    } else if (hover.player != PlayerChooser::Nothing) {
        MakeChooser().Apply(hover.player, filter.FactionBitscale);
    } else {
        return false;
    }
    filter.UpdateActive();
    return true;
}
