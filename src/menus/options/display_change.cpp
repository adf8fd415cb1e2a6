/*
 * Lists the display modes to choose from and renews what depends on the display's size or on the
 * language. RecreateDisplay gives up fonts and map resources, opens the display, makes them again
 * and ends with FitToDisplaySize, which brings the same point of the map back to the middle.
 * ChangeLanguage leaves the display alone but loads fonts and stored names anew.
 */
#include "menus/options/display_change.h"

#include <algorithm>

#include <allegro5/allegro.h>

#include "core/files/settings.h"
#include "core/text/language.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "hud/hud.h"
#include "menus/main/main_menu.h"
#include "nav/border_set.h"
#include "players/player_names.h"
#include "render/map_camera.h"
#include "render/map_drawing.h"
#include "render/map_render.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/registry.h"
#include "rules/units/pictures.h"
#include "state/map/map_struct.h"
#include "ui/desktop.h"
#include "ui/video_links.h"

int CountMonitors() {
    constexpr int MaxMonitors = 4;
    // At least one monitor is reported, even if Allegro finds none.
    return std::clamp(al_get_num_video_adapters(), 1, MaxMonitors);
}

std::vector<DisplayMode> BuildDisplayModeList(std::vector<DisplayMode> modes) {
    constexpr size_t MaxModes = 127;
    // Keeps only modes wider than 16:11, compared in whole numbers. For 1024x768, 11264 is not
    // above 12288, so it goes; for 1280x800, 14080 is above 12800, so it stays.
    std::erase_if(modes, [](const DisplayMode& mode) { return mode[0] * 11 <= mode[1] * 16; });
    // Sorting puts equal modes side by side, which is all that std::unique can remove. It also
    // means that the limit below cuts off the smallest ones.
    std::ranges::sort(modes, std::greater());
    modes.erase(std::unique(modes.begin(), modes.end()), modes.end());
    modes.resize(std::min(modes.size(), MaxModes));
    modes.insert(modes.begin(), DesktopMode);
    return modes;
}

std::vector<DisplayMode> ListMonitorModes(int monitor) {
    const int before = al_get_new_display_adapter();
    // Allegro lists the modes of the adapter chosen for new displays. The old choice is put back
    // afterwards, or the next display would open on this monitor.
    al_set_new_display_adapter(monitor);
    std::vector<DisplayMode> modes;
    for (int i = 0; i < al_get_num_display_modes(); i++)
        if (ALLEGRO_DISPLAY_MODE mode; al_get_display_mode(i, &mode)) modes.push_back({mode.width, mode.height});
    al_set_new_display_adapter(before);
    modes = BuildDisplayModeList(modes);
    // A single entry is the desktop's own, so there is no modes[1] to read as the largest.
    if (modes.size() == 1) return modes;
    // Some monitors name no size but their own: a window may have any that fits.
    const DisplayMode largest = modes[1];
    // On a monitor of 1920x1200 this adds the first three sizes but not 2560x1440. Sizes that were
    // already there are removed as duplicates below.
    for (const DisplayMode usual : {DisplayMode{1280, 720}, {1600, 900}, {1920, 1080}, {2560, 1440}})
        if (usual[0] <= largest[0] && usual[1] <= largest[1]) modes.push_back(usual);
    // Leaves out the desktop's entry, because the call puts a new one in front.
    return BuildDisplayModeList({modes.begin() + 1, modes.end()});
}

// The reverse of ShiftForMapPoint, for the display's old size.
static Vec2 GetMapPointInMiddle(const MapStruct& map, Size2 old) {
    const Vec2 way = map.GlobeView ? Vec2{map.FlatMapWidth / 2 - map.MapShiftX, map.FlatMapHeight / 2 - map.MapShiftY}
                                   : Vec2{float(old.width) / 2 - map.MapShiftX,
                                          float(old.height) / 2 - map.FlatMapOffsetY - map.MapShiftY};
    // A fraction of the map's size still means the same point after the map has been scaled. The
    // caller makes sure that neither size is 0.
    return {way.x / map.FlatMapWidth, way.y / map.FlatMapHeight};
}

void FitToDisplaySize(Size2 old) {
    if (CurrentMap && CurrentMap->FlatMapWidth > 0 && CurrentMap->FlatMapHeight > 0) {
        // Worked out before the view is updated, while the shifts still belong to the old display.
        const Vec2 middle = GetMapPointInMiddle(*CurrentMap, old);
        UpdateView(*CurrentMap);
        ShiftForMapPoint(*CurrentMap, middle.x, middle.y, CurrentMap->MapShiftX, CurrentMap->MapShiftY);
        NormaliseView(*CurrentMap);
    }
    RescaleMissileDrawSizes();
    RecomputeUnitTypePixelSizes();
    RescaleExplosionDrawSizes();
    UpdateAllCityLabels();
    HudDisplayResized(old.width, old.height);
}

void RecreateDisplay() {
    const Size2 old = DisplaySize;
    // Resources are given up while their display still exists and are made again only once the new
    // one stands.
    if (CurrentMap) DestroyRenderResources(*CurrentMap);
    FreeFonts();
    const DisplayMode wanted = ScreenSize;
    if (!CreateDisplay(wanted[0], wanted[1], true)) {
        // The setting goes back too, so that it agrees with the display that is really open.
        ScreenSize = {old.width, old.height};
        CreateDisplay(old.width, old.height);
    }
    BuildDesktop();
    LoadFonts();
    RebuildMainMenuElements();
    if (CurrentMap) CreateShaders(*CurrentMap);
    FitToDisplaySize(old);
}

static void RelocalizeRegionNames(MapStruct& map) {
    for (const auto& region : map.Regions) {
        // The translation overwrites the shown name, so the renames have to be applied after it.
        // Labels are reset last, when the name is final; a region may have no borders.
        region->DisplayName = TranslateKeyedText(region->Name.c_str());
        region->ApplyRename(map.RegionRenames);
        if (region->Borders) region->Borders->ResetLabels();
    }
}

void ChangeLanguage(int index) {
    // The language comes first, since the texts renewed below are looked up in it.
    SetLanguage(index);
    LoadVideoLinks();
    FreeFonts();
    EnsureFontsLoaded();
    RebuildMainMenuElements();
    UpdateAllCityLabels();
    RelocalizePlayerNames();
    if (CurrentMap) RelocalizeRegionNames(*CurrentMap);
    RelocalizeTechnologyNames();
    RefreshUnitTypeDisplayNames();
}
