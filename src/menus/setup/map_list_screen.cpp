#include <cmath>

#include "core/text/language.h"
#include "core/text/text.h"
#include "core/ui_clock.h"
#include "graph/color.h"
#include "graph/fonts.h"
#include "menus/menu_screen.h"
#include "menus/setup/dialogs.h"
#include "menus/setup/map_info.h"
#include "render/map_preview.h"
#include "seams/loading.h"
#include "session/loading.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"

namespace {

constexpr int MapListTitleText = 2710;

class MapListScreen : public MenuScreen {
  public:
    explicit MapListScreen(const std::string& currentPath) {
        for (const MapInfoEntry& map : m_maps)
            if (!selected && EqualNoCase(map.path, currentPath)) selected = &map;
    }
    const MapInfoEntry* selected = nullptr;

  private:
    void Draw() override;
    float DrawRows(Box area);
    void DrawPicture(const Box& place);

    const std::vector<MapInfoEntry> m_maps = ListMaps();
    MenuScrollList m_list;
};

float MapListScreen::DrawRows(Box area) {
    const float rowHeight = MenuUnits(64);
    for (const MapInfoEntry& map : m_maps)
        ListRow(area.TakeTop(rowHeight), map.name, 4, &map == selected, [this, &map] { selected = &map; });
    return rowHeight * float(m_maps.size());
}

void MapListScreen::DrawPicture(const Box& place) {
    DrawMenuInset(place);
    if (selected)
        DrawMenuImage(selected->image, place);
    else if (CurrentMap)
        DrawMapPreview(*CurrentMap, {place.x, place.y, place.width, place.height}, GetSetupOwnerGrid());
}

void MapListScreen::Draw() {
    ActiveScreen = ScreenMapList;
    Box window = BeginWindow(MenuUnits(1700), MenuUnits(1060), GetUIString(MapListTitleText));
    AcceptCancelButtons(window);
    Box list = window.TakeLeft(MenuUnits(500), MenuUnits(40));
    DrawMenuInset(list);
    Scrolled(m_list, list.Inset(MenuUnits(8)), [this](Box area) { return DrawRows(area); });

    DrawPicture(window.TakeTop(std::round(window.width / 2), MenuUnits(32)));
    DrawMenuInset(window);
    FontFaceScope italic(FontItalic);
    DrawMenuParagraph(window.Inset(MenuUnits(20)),
                      selected     ? selected->description
                      : CurrentMap ? CurrentMap->Description
                                   : "",
                      4, PaletteText);
}

}  // namespace

bool RunMapListScreen(GameParameters& setup) {
    MapListScreen screen(setup.MapPath);
    if (!screen.Run() || !screen.selected || EqualNoCase(screen.selected->path, setup.MapPath)) return false;
    setup.ResetToDefaults();
    setup.LoadNewGameSettings();
    setup.MapPath = screen.selected->path;
    return true;
}
