#include "session/view/loading_screen.h"

#include <algorithm>
#include <functional>
#include <string>
#include <utility>

#include <allegro5/allegro.h>

#include "core/clock.h"
#include "core/start_up.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/threads/thread_settings.h"
#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "graph/text.h"
#include "net/network_game.h"
#include "seams/loading.h"
#include "session/loading.h"
#include "state/world_events.h"
#include "ui/event_pump.h"
#include "ui/message_popup.h"
#include "ui/texts.h"

void (*NetworkWaitBackground)();

namespace {

constexpr int LoadingText = 2354;
constexpr int TitleSize = 6, MessageSize = 4, DetailSize = 1;

std::string LastShown;

float LineHeight(int size) { return static_cast<float>(GetFontLineHeight(size)); }

void QueueCentred(float y, std::string_view text, int size, const Color& color) {
    SetDrawColor(color);
    QueueOutlinedText((ScreenWidth() - static_cast<float>(GetTextWidth(text, size))) / 2, y, text, size);
}

void DrawCentred(LazyImage* image, float width, float height) {
    DrawLazyImageQuad(image, (ScreenWidth() - width) / 2, (ScreenHeight() - height) / 2, 0, width, height);
}

void CoverScreenWith(LazyImage* image) {
    int width = 0, height = 0;
    GetLazyImageSize(image, width, height);
    float scale = std::max(ScreenWidth() / static_cast<float>(width), ScreenHeight() / static_cast<float>(height));
    DrawCentred(image, scale * static_cast<float>(width), scale * static_cast<float>(height));
}

void DrawProgressBox(const char* message, const char* detail) {
    const char* title = GetUIString(LoadingText);
    int widest = std::max(GetTextWidth(title, TitleSize), GetTextWidth(message, MessageSize));
    if (detail) widest = std::max(widest, GetTextWidth(detail, DetailSize));
    float halfWidth = static_cast<float>(widest) / 2 + 32 * UIScale.x;
    float middle = ScreenHeight() / 2, top = middle - LineHeight(TitleSize);
    float bottom = middle + LineHeight(MessageSize) + (detail ? LineHeight(DetailSize) : 0);
    BatchRoundedRect(ScreenWidth() / 2 - halfWidth, top, ScreenWidth() / 2 + halfWidth, bottom, 32 * UIScale.x,
                     {0, 0, 0, 0.45f});
    FlushSpriteBatch();
    QueueCentred(top, title, TitleSize, PaletteTitle);
    QueueCentred(middle, message, MessageSize, PaletteText);
    if (detail) QueueCentred(middle + LineHeight(MessageSize), detail, DetailSize, PaletteText);
}

void DrawHint(const char* hint) {
    const float most = 0.8f * ScreenWidth(), top = ScreenHeight() - 8 * LineHeight(TitleSize), margin = 32 * UIScale.x;
    const float half = std::min(most, static_cast<float>(GetTextWidth(hint, TitleSize))) / 2 + margin;
    const float height = static_cast<float>(CountWrappedTextHeight(most, hint, TitleSize));
    BatchRoundedRect(ScreenWidth() / 2 - half, top - margin / 2, ScreenWidth() / 2 + half, top + height + margin / 2,
                     margin, {0, 0, 0, 0.45f});
    FlushSpriteBatch();
    SetDrawColor(PaletteTitle);
    QueueWrappedTextCentered(0.1f * ScreenWidth(), top, hint, most, TitleSize, true);
}

void DrawLoadingScreen(const char* message, const char* detail) {
    ResetDrawingState();
    ClearToBackground();
    if (const char* image = LoadingImages.CurrentText()) CoverScreenWith(GetLazyImage(image));
    DrawProgressBox(message, detail);
    if (const char* hint = LoadingTexts.CurrentText()) DrawHint(hint);
    FlushAllTextLayers();
    PresentFrame();
    StartFadeFromBlack();
}

void ShowProgress(const char* message, const char* detail) {
    std::string text = std::string(message) + (detail ? detail : "");
    if (!GetDisplay() || text == LastShown) return;
    LastShown = text;
    CancelFade();
    DrawLoadingScreen(message, detail);
}

void TellFailure(const char* reason) {
    constexpr int ErrorInputPause = 30;  // UI ticks
    ShowMessagePopup(std::string(GetUIString(CannotLoadText)) + reason, true);
    MessagePopupState.title = GetUIString(ErrorText);
    MessagePopupState.okButton = true;
    MessagePopupState.blockUntil = UITick + ErrorInputPause;
}

void DrawLoadingStage() {
    ResetDrawingState();
    ClearToBackground();
    if (const char* image = LoadingImages.CurrentText()) CoverScreenWith(GetLazyImage(image));
    const float left = 0.3f * ScreenWidth(), length = 0.4f * ScreenWidth(), top = 0.85f * ScreenHeight();
    const float thickness = 12 * UIScale.y, rim = 6 * UIScale.y;
    const float done = static_cast<float>(LoadingStage) / LastLoadingStage;
    BatchRoundedRect(left - rim, top - rim, left + length + rim, top + thickness + rim, thickness, {0, 0, 0, 0.6f});
    BatchRoundedRect(left, top, left + done * length, top + thickness, thickness / 2, PaletteTitle);
    FlushSpriteBatch();
    if (LoadingStage > 1) {  // the first stage has no fonts yet
        QueueCentred(top - 1.5f * LineHeight(TitleSize), GetUIString(LoadingText), TitleSize, PaletteTitle);
        FlushAllTextLayers();
    }
    al_flip_display();
}

// A frame of these screens costs more than most of the steps that it tells of.
void NowAndThen(const std::function<void()>& draw, bool atOnce = false) {
    constexpr int64_t PauseNanoseconds = 100'000'000;
    static int64_t lastDrawn = 0;
    if (!atOnce && SteadyClockNow() - lastDrawn < PauseNanoseconds) return;
    draw();
    lastDrawn = SteadyClockNow();
}

}  // namespace

void BeginLoadingStages(int firstStage) {
    if (!GetDisplay()) return;
    LoadingStage = firstStage;
    LoadingImages.ChooseRandom();
    SetLoadingStageScreen([] { NowAndThen(DrawLoadingStage); });
    NowAndThen(DrawLoadingStage, true);
}

void EndLoadingStages() { LoadingStage = 0; }

void ListenForLoading() {
    Happened.loadingWentOn.Tell(ShowProgress);
    Happened.loadingFailed.Tell(TellFailure);
}

void ClearToBackground() { al_clear_to_color(al_map_rgb(10, 18, 24)); }

void ShowNetworkWaitScreen(const char* text) {
    CancelFade();
    if (NetworkWaitBackground) {
        NetworkWaitBackground();
    } else {
        ClearToBackground();
        LazyImage* frame = GetLazyImage("Images/frame_load.png");
        int width = 0, height = 0;
        GetLazyImageSize(frame, width, height);
        DrawCentred(frame, static_cast<float>(width) * UIScale.x, static_cast<float>(height) * UIScale.y);
    }
    QueueCentred(ScreenHeight() / 2 - LineHeight(TitleSize), GetUIString(PleaseWaitText), TitleSize, PaletteTitle);
    QueueCentred(ScreenHeight() / 2, text, MessageSize, PaletteText);
    FlushAllTextLayers();
    PresentFrame();
    if (!NetworkWaitBackground) StartFadeFromBlack();
    KeepConnectionsAlive();
}
