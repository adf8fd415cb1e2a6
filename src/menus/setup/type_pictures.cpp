#include "menus/setup/type_pictures.h"

#include <algorithm>
#include <string>

#include "rules/missiles/values.h"
#include "rules/units/pictures.h"
#include "state/technology.h"
#include "ui/hud_skin.h"
#include "ui/icon_button.h"

static void DrawSlot(const Box& slot, const AtlasSprite* icon, int count, bool lit) {
    DrawMenuSprite(SkinSpriteTable[lit ? Main2_HostedSelected : Main2_HostedBackground], slot);
    DrawMenuSprite(icon, slot.Inset(0.1f * slot.height));
    if (count > 0) DrawTintedNumberLabel(slot.Right(), slot.Bottom(), std::to_string(count), false, 1, 1);
}

void DrawTypeSlot(const Box& slot, const UnitType& type, int player, int count, bool lit) {
    DrawSlot(slot, GetIconForPlayer(type, player), count, lit);
}

void DrawTypeSlot(const Box& slot, const MissileType& type, int player, int count, bool lit) {
    DrawSlot(slot, GetIconForPlayer(type, player), count, lit);
}

void DrawTypeSlot(const Box& slot, const Technology& technology, bool lit) {
    DrawSlot(slot, nullptr, 0, lit);
    DrawMenuImage(technology.image, slot.Inset(0.1f * slot.height));
}

const char* GetShownName(const UnitType& type) {
    return type.Tech ? type.Tech->localizedName.c_str() : type.Name.c_str();
}

const char* GetShownName(const MissileType& type) {
    return type.CompanionUnitType ? GetShownName(*type.CompanionUnitType) : type.Name.c_str();
}

int SlotGrid::Columns() const { return std::max(1, int((m_area.width + Pitch() - m_side) / Pitch())); }

Box SlotGrid::Next() {
    int index = m_count++;
    return {m_area.x + float(index % Columns()) * Pitch(), m_area.y + float(index / Columns()) * Pitch(), m_side,
            m_side};
}

float SlotGrid::Height() const { return float((m_count + Columns() - 1) / Columns()) * Pitch(); }
