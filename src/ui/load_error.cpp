#include "ui/load_error.h"

#include <string>

#include <allegro5/allegro.h>

#include "core/language.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/text.h"
#include "ui/cursors.h"
#include "ui/event_pump.h"
#include "ui/input.h"
#include "ui/skin_frame.h"

constexpr int MistakeText = 2846, KeysText = 4057;

bool ShowLoadError(const char* message) {
    const std::string text = std::string(GetUIString(MistakeText)) + "\n" + message + "\n\n" + GetUIString(KeysText);
    constexpr int size = 4;
    for (;;) {
        SetMouseCursor(CursorStandard);
        al_clear_to_color(al_map_rgb(10, 18, 24));
        const InputRecord* record = RunEventLoopStep();
        if (record && (record->IsKeyPress(ALLEGRO_KEY_ENTER) || record->IsKeyPress(ALLEGRO_KEY_PAD_ENTER))) return true;
        if (record && record->IsKeyPress(ALLEGRO_KEY_ESCAPE)) return false;

        const float width = float(DisplaySize.width) / 2, height = float(CountWrappedTextHeight(width, text, size));
        const float x = width / 2, y = (float(DisplaySize.height) - height) / 2;
        const float margin = float(GetFontLineHeight(size));
        DrawWindowFrame(x - margin, y - margin, width + 2 * margin, height + 2 * margin);
        QueueWrappedText(x, y, text, width, size);
        FlushAllTextLayers();
        RefreshMousePosition();
        DrawCursorAndOverlays();
        PresentFrame();
    }
}
