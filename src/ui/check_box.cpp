/*
 * Queues a check box either as one small picture that includes its tick or as a frame with a
 * separate mark over it, leaving out pictures that the skin lacks.
 */
#include "ui/check_box.h"

#include "graph/batch2d.h"
#include "graph/sprite.h"
#include "ui/box.h"
#include "ui/hud_skin.h"

void BatchCheckBox(const Box& place, CheckMark mark, const Color& tint, float z) {
    auto put = [&](int element) {
        if (const AtlasSprite* sprite = SkinSpriteTable[element])
            BatchSpriteQuadTinted(sprite, place.x, place.y, z, place.width, place.height, tint);
    };
    // Small ones have a picture of their own, with the tick in it.
    const bool small = place.height < 1.2f * float(GetSpriteHeight(SkinSpriteTable[Main2_CheckboxEmpty]));
    // With an empty picture 20 high, places less than 24 high are small. A cross takes the frame
    // below at every size.
    if (small && mark != CheckMark::Cross)
        return put(mark == CheckMark::Tick ? Main2_CheckboxPressed : Main2_CheckboxEmpty);
    put(mark == CheckMark::Cross ? Info_CheckBoxRoundFrame : Info_CheckBoxFrame);
    if (mark != CheckMark::None) put(mark == CheckMark::Tick ? Info_CheckBoxAccept : Info_CheckBoxReject);
}
