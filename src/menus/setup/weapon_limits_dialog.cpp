#include <algorithm>

#include "core/text/language.h"
#include "graph/color.h"
#include "hud/economy/description_panels.h"
#include "menus/setup/advanced_settings.h"
#include "menus/setup/texts.h"
#include "menus/setup/type_pictures.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/pictures.h"
#include "ui/texts.h"
#include "ui/tooltip.h"

namespace {

enum { LimitedText = 2902, AvailableText = 2903 };

class WeaponLimitsDialog : public RoomDialog {
  public:
    explicit WeaponLimitsDialog(const MissileList& list) : limited(list) {}
    MissileList limited;

  private:
    void Draw() override;
    float DrawTypes(Box area, bool ofLimited);
    bool IsLimited(const MissileType* type) const {
        return std::ranges::find(limited, type, &MissileLoadEntry::type) != limited.end();
    }

    MenuScrollList m_limitedList, m_availableList;
    const MissileType* m_hovered = nullptr;
};

float WeaponLimitsDialog::DrawTypes(Box area, bool ofLimited) {
    const float top = area.y;
    for (MissileType* type : MissileTypes()) {
        if (IsLimited(type) != ofLimited || (!ofLimited && !type->CanBeLimited)) continue;
        Box row = area.TakeTop(MenuUnits(96), MenuUnits(8));
        bool hovered = OnClick(row.HasMouse(), ClickSound, [this, type, ofLimited] {
            if (!ofLimited)
                limited.emplace_back(type, 1);
            else
                std::erase_if(limited, [type](const MissileLoadEntry& entry) { return entry.type == type; });
        });
        if (hovered) m_hovered = type;
        DrawMenuRowMark(row, hovered, false);
        DrawTypeSlot(row.TakeLeft(row.height, MenuUnits(16)), *type, std::max(0, LocalPlayer), 0, hovered);
        DrawMenuText(row, GetShownName(*type), 3, MenuRowColor(hovered, false));
    }
    return area.y - top;
}

void WeaponLimitsDialog::Draw() {
    m_hovered = nullptr;
    Box window = BeginWindow(MenuUnits(1360), 0.75f * WholeScreen().height, GetUIString(BannedWeaponsText));
    const Box whole = window;
    AcceptCancelButtons(window);
    DrawListColumn(window.TakeLeft(MenuUnits(660), MenuUnits(40)), LimitedText, m_limitedList,
                   [this](Box area) { return DrawTypes(area, true); });
    DrawListColumn(window, AvailableText, m_availableList, [this](Box area) { return DrawTypes(area, false); });
    FinishLayer();
    DrawUnitTypeTooltip(m_hovered ? m_hovered->CompanionUnitType : nullptr, std::max(0, LocalPlayer),
                        whole.Right() + MenuUnits(36 + UnitPanelRoom), whole.y);
}

}  // namespace

void RunWeaponLimitsDialog(MissileList& limited) {
    if (WeaponLimitsDialog dialog(limited); dialog.Run()) limited = std::move(dialog.limited);
}

void DrawWeaponLimitsPreview(const MissileList& limited) {
    std::string names;
    for (const MissileLoadEntry& entry : limited)
        if (entry.type) names += (names.empty() ? "" : "\n") + std::string(GetShownName(*entry.type));
    DrawTooltip({.text = names.empty() ? GetUIString(UnsetText) : names,
                 .width = MenuUnits(512),
                 .heading = std::string(GetUIString(BannedWeaponsText)) + ":"});
}
