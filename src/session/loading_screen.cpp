/*
 * Draws the screens for the times when the main thread is busy loading or waiting for other
 * players. Each one is a complete frame, drawn and presented within the call, since no game loop
 * runs to do it. Text is only queued at first and reaches the screen when the text layers are
 * flushed, just before the frame is presented. Both public screens also pump Steam's callbacks,
 * which would otherwise wait until the end.
 */
#include <algorithm>
#include <string>

#include <allegro5/allegro.h>

#include "core/language.h"
#include "core/thread_settings.h"
#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "graph/text.h"
#include "net/network_frame.h"
#include "session/loading.h"
#include "ui/event_pump.h"

// When set, it draws all that lies behind the text of the network wait screen. When null, a plain
// background with a framed image is used.
void (*NetworkWaitBackground)();

namespace {

constexpr int LoadingText = 2354, PleaseWaitText = 2424;
constexpr int TitleSize = 6, MessageSize = 4, DetailSize = 1;

std::string LastShown;

float ScreenWidth() { return static_cast<float>(DisplaySize.width); }
float ScreenHeight() { return static_cast<float>(DisplaySize.height); }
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
    // The larger of the two ratios fills the screen and lets the rest hang over. A square image of
    // 1000 on a screen of 1920 by 1080 is scaled by 1.92, and 420 pixels are cut off at the top
    // and at the bottom.
    float scale = std::max(ScreenWidth() / static_cast<float>(width), ScreenHeight() / static_cast<float>(height));
    DrawCentred(image, scale * static_cast<float>(width), scale * static_cast<float>(height));
}

void DrawProgressBox(const char* message, const char* detail) {
    const char* title = GetUIString(LoadingText);
    int widest = std::max(GetTextWidth(title, TitleSize), GetTextWidth(message, MessageSize));
    if (detail) widest = std::max(widest, GetTextWidth(detail, DetailSize));
    // The box is as wide as its widest line, plus a margin on both sides. The title sits above the
    // middle of the screen, message and detail below it.
    float halfWidth = static_cast<float>(widest) / 2 + 32 * UIScale.x;
    float middle = ScreenHeight() / 2, top = middle - LineHeight(TitleSize);
    float bottom = middle + LineHeight(MessageSize) + (detail ? LineHeight(DetailSize) : 0);
    BatchRoundedRect(ScreenWidth() / 2 - halfWidth, top, ScreenWidth() / 2 + halfWidth, bottom, 32 * UIScale.x,
                     {0, 0, 0, 0.45f});
    // Puts the box on the screen before the text is queued, so that it lies behind the letters.
    FlushSpriteBatch();
    QueueCentred(top, title, TitleSize, PaletteTitle);
    QueueCentred(middle, message, MessageSize, PaletteText);
    if (detail) QueueCentred(middle + LineHeight(MessageSize), detail, DetailSize, PaletteText);
}

void DrawLoadingScreen(const char* message, const char* detail) {
    ResetDrawingState();
    ClearToBackground();
    if (const char* image = LoadingImages.CurrentText()) CoverScreenWith(GetLazyImage(image));
    DrawProgressBox(message, detail);
    if (const char* hint = LoadingTexts.CurrentText()) {
        SetDrawColor(PaletteTitle);
        QueueWrappedTextCentered(0.1f * ScreenWidth(), ScreenHeight() - 8 * LineHeight(TitleSize), hint,
                                 0.8f * ScreenWidth(), TitleSize, true);
    }
    FlushAllTextLayers();
    PresentFrame();
    // Every drawn frame starts a fade, which is why the callers cancel the one before it first.
    StartFadeFromBlack();
}

}  // namespace

void ClearToBackground() { al_clear_to_color(al_map_rgb(10, 18, 24)); }

void ShowLoadingProgress(const char* message, const char* detail) {
    if (!IsGameLoading() || !IsMainThread()) return;
    std::string text = std::string(message) + (detail ? detail : "");
    // An unchanged text costs no new frame, and before there is a display nothing is drawn. The
    // callbacks below are pumped in either case.
    if (GetDisplay() && text != LastShown) {
        LastShown = text;
        CancelFade();
        DrawLoadingScreen(message, detail);
    }
    PumpSteamCallbacksWhileLoading();
}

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
    // A background drawn by the callback gets no fade.
    if (!NetworkWaitBackground) StartFadeFromBlack();
    PumpSteamCallbacksWhileLoading();
}
