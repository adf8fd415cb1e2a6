/*
 * Drives modal menu screens whose controls are laid out anew in each frame. Draw leaves behind one
 * click action, one press action and a tooltip for whatever lies under the mouse, and Handle fires
 * them when the button event arrives. DrawFrame clears them first, so input is judged against the
 * latest drawing. A record goes to Intercept, then to the scroll lists, then to the screen's own
 * clicks and keys, until one of them uses it. Close ends Run, and EditText runs a loop of its own
 * within this one.
 */
#include "menus/menu_screen.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include <allegro5/keycodes.h>

#include "core/text/language.h"
#include "core/text/text.h"
#include "graph/color.h"
#include "graph/fonts.h"
#include "graph/sprite.h"
#include "graph/text.h"
#include "menus/main/main_menu.h"
#include "ui/check_box.h"
#include "ui/hud_skin.h"
#include "ui/input.h"
#include "ui/label_button.h"
#include "ui/skin_frame.h"
#include "ui/slider.h"
#include "ui/text_field.h"
#include "ui/tooltip.h"

// ---- The loop ----

bool MenuScreen::Run() {
    m_open = true;
    m_accepted = false;
    // A step may come without a record; EveryFrame still runs then. Once Handle has closed the
    // screen, EveryFrame is skipped.
    auto handle = [this](const InputRecord* record) {
        if (record) Handle(*record);
        if (m_open) EveryFrame();
        return m_open;
    };
    RunMenuLoop(handle, [this] { DrawFrame(); });
    return m_accepted;
}

void MenuScreen::DrawBehind() {
    DrawWithoutMouse([this] { DrawFrame(); });
}

void MenuScreen::Close(bool accepted) {
    m_open = false;
    m_accepted = accepted;
}

void MenuScreen::DrawFrame() {
    // What the last frame left must go first, or a control that is no longer drawn could still be
    // clicked. The sliders themselves stay, since they hold the state of a drag; only their count
    // starts again.
    m_click = m_press = nullptr;
    m_tooltip = -1;
    m_lists.clear();
    m_slidersDrawn = 0;
    SelectBasicFont();
    Draw();
    // Drawn after everything else, so that no control covers it.
    if (m_tooltip >= 0) DrawTooltip({GetUIString(m_tooltip), MenuUnits(768)});
}

void MenuScreen::Handle(const InputRecord& record) {
    // A press on Cancel that ended the editing of a text is followed by its release, which would
    // click the Cancel button and close the whole screen. That one release is dropped. A new press
    // clears the flag and is handled as usual.
    if (record.Is(LeftDown | LeftUp) && std::exchange(m_pressUsed, false) && record.Is(LeftUp)) return;
    if (Intercept(record)) return;
    for (MenuScrollList* list : m_lists)
        if (list->Handle(record)) return;
    if (record.Is(LeftDown)) {
        // The action is taken out before it runs, so a second press before the next drawing does
        // nothing.
        if (Action press = std::exchange(m_press, nullptr)) press();
    } else if (record.Is(LeftUp)) {
        Release();
    } else if (record.IsKeyPress(ALLEGRO_KEY_ESCAPE)) {
        Close(false);
    } else if (record.IsKeyPress(ALLEGRO_KEY_ENTER) || record.IsKeyPress(ALLEGRO_KEY_PAD_ENTER)) {
        // Enter obeys the same CanAccept as the OK button; a refusal only makes a sound and the
        // screen stays open.
        CanAccept() ? Close(true) : PlayMenuSound(RefusedSound);
    }
}

void MenuScreen::Release() {
    // This has to be read before the next line ends the drags. A release that finishes a drag must
    // not also click what happens to lie under the mouse.
    bool dragged = std::ranges::any_of(m_sliders, &ScrollBar::dragging);
    std::ranges::for_each(m_sliders, EndScrollBarDrag);
    // Moved into a local because the action may open an editor or a dialog that redraws this
    // screen. DrawFrame then empties m_click, which would destroy the function while it runs.
    Action click = std::exchange(m_click, nullptr);
    if (dragged || !click) return;
    if (m_clickSound != Silent) PlayMenuSound(m_clickSound);
    click();
}

bool MenuScreen::OnClick(bool hovered, int sound, Action action) {
    // A control that isn't hovered, or is disabled and so passes false, leaves the action of an
    // earlier control in place. A hovered one replaces both the action and its sound.
    if (!hovered) return false;
    m_clickSound = sound;
    m_click = std::move(action);
    return true;
}

bool MenuScreen::OnPress(bool hovered, Action action) {
    if (hovered) m_press = std::move(action);
    return hovered;
}

void MenuScreen::Tooltip(bool hovered, int text) {
    if (hovered) m_tooltip = text;
}

// ---- Controls ----

Box MenuScreen::BeginWindow(float width, float height, std::string_view title) {
    constexpr int TitleSize = 6;
    DrawMenuBackdrop();
    // The wanted size is cut down to the screen less a margin on each side, so a window of 1400
    // units still fits on a low display. Rounding keeps its size in whole pixels.
    Box room = WholeScreen().Inset(MenuUnits(40));
    Box window = room.Centred(std::round(std::min(width, room.width)), std::round(std::min(height, room.height)));
    DrawMenuWindow(window);
    if (!title.empty()) DrawMenuCaption(window.TakeTop(MenuUnits(80), MenuUnits(32)), title, TitleSize);
    return window;
}

bool MenuScreen::Button(const Box& place, int text, Action action, bool enabled) {
    // FilterSettingsEditorClick needs these two places while a text is being edited. They are
    // noted whether or not the button is enabled.
    if (text == OkText) m_okButton = place;
    if (text == CancelText) m_cancelButton = place;
    const bool hovered = OnClick(enabled && place.HasMouse(), ClickSound, std::move(action));
    // The lower bound of 1 keeps the division sound when the standard height is tiny. A place 60
    // high against a standard of 80 gives 0.75, and any scale below 1 hands 3 instead of 4 to the
    // font search.
    const float scale = place.height / std::max(1.0f, MenuButtonHeight());
    const int set = !enabled ? Main2_Button_Disabled_Left : hovered ? Main2_Button_Selected_Left : Main2_Button_Left;
    const int size = FindFontSizeForWidth(GetUIString(text), place.width - MenuUnits(32), scale < 1 ? 3 : 4, 0);
    int underMouse = -1;
    SetDrawColor(enabled ? MenuRowColor(hovered, false) : MenuDisabledColor);
    SetTextEffectColor(PaletteBlack);
    DrawLabelButtonPlain(place.x, place.y, place.width, text, set, set, underMouse, size, scale);
    return hovered;
}

bool MenuScreen::SmallButton(const Box& place, int text, Action action) {
    const AtlasSprite* look = SkinSpriteTable[Start_Button_Small];
    const Box button = place.Centred(float(GetSpriteWidth(look)), float(GetSpriteHeight(look)));
    // The drawing call reports the hover by putting the text's number here, so OnClick has to come
    // after it. The place itself is not tested, since the sprite may be smaller.
    int underMouse = -1;
    DrawSmallLabelButton(button.x, button.y, text, underMouse);
    return OnClick(underMouse == text, ClickSound, std::move(action));
}

void MenuScreen::AcceptCancelButtons(Box& window) {
    float width = MenuUnits(300), gap = MenuUnits(20);
    // The row is 300 + 20 + 300 = 620 units wide. Taking 300 and the gap of 20 off the left leaves
    // exactly 300 for Cancel.
    Box row = window.TakeBottom(MenuButtonHeight(), MenuUnits(32)).Centred(2 * width + gap, MenuButtonHeight());
    Button(
        row.TakeLeft(width, gap), OkText, [this] { Close(true); }, CanAccept());
    Button(row, CancelText, [this] { Close(false); });
}

bool MenuScreen::CheckBox(Box row, std::string_view label, bool ticked, Action toggle, bool enabled, int size) {
    bool hovered = OnClick(enabled && row.HasMouse(), ToggleSound, std::move(toggle));
    float box = MenuUnits(40);
    // The tick box is a square of 40 units in the middle of the row's height, whatever the row's
    // own height is.
    BatchCheckBox(row.TakeLeft(box, MenuUnits(16)).Centred(box, box), TickIf(ticked),
                  ScaledColor(PaletteWhite, enabled ? 1 : 0.4f));
    DrawMenuText(row, label, size, enabled ? MenuRowColor(hovered, false) : MenuDisabledColor);
    return hovered;
}

bool MenuScreen::ListRow(const Box& row, std::string_view text, int size, bool selected, Action choose,
                         TextAlign align) {
    bool hovered = OnClick(row.HasMouse(), ClickSound, std::move(choose));
    DrawMenuRowMark(row, hovered, selected);
    DrawMenuText(row.Inset(MenuUnits(20), 0), text, size, MenuRowColor(hovered, selected), align);
    return hovered;
}

Box MenuScreen::SliderCaption(Box& column, std::string_view label, std::string_view value, int size) {
    Box line = column.TakeTop(std::round(1.15f * float(GetFontLineHeight(size))));
    // The value is cut off the right end first, so the label gets only what remains and can't run
    // into it.
    DrawMenuText(line.TakeRight(float(GetTextWidth(value, size)), MenuUnits(12)), value, size, PaletteSand);
    DrawMenuText(line, label, size, PaletteText);
    return column.TakeTop(MenuUnits(44), MenuUnits(16));
}

bool MenuScreen::Slider(const Box& place, float& value, float left, float right, float step) {
    // A slider is known by its place in the drawing order, so a screen must draw its sliders in
    // the same order while one is dragged. The press action keeps a reference to the bar, which
    // holds because a deque doesn't move its elements when one is added at the end.
    if (m_slidersDrawn == m_sliders.size()) m_sliders.emplace_back();
    ScrollBar& bar = m_sliders[m_slidersDrawn++];
    OnPress(!m_readOnly && place.HasMouse(), [&bar] { StartScrollBarDrag(bar); });
    return DrawSlider(bar, place, value, left, right, step);
}

void MenuScreen::Scrolled(MenuScrollList& list, const Box& area, const std::function<float(Box)>& content) {
    // Only the pointer is kept, and Handle uses it after the drawing is over. The list therefore
    // has to live until the next frame, as a member of the screen does.
    m_lists.insert(m_lists.begin(), &list);  // what lies on top comes first
    list.Draw(area, content);
}

void MenuScreen::DrawListColumn(Box column, int caption, MenuScrollList& list,
                                const std::function<float(Box)>& content) {
    DrawMenuCaption(column.TakeTop(MenuUnits(60), MenuUnits(20)), GetUIString(caption), 4);
    DrawMenuInset(column);
    Scrolled(list, column.Inset(MenuUnits(16)), content);
}

// ---- Typing ----

enum EditorAnswer { GoOnEditing, CancelEditing, AcceptEditing };

// Cancel answers to the press but OK to the release. An accepting click is thus over when the
// editor ends, while a cancelling one still has its release to come, which m_pressUsed takes care
// of.
int MenuScreen::FilterSettingsEditorClick(const InputRecord& record) const {
    if (record.Is(LeftDown) && m_cancelButton.HasMouse()) return CancelEditing;
    return record.Is(LeftUp) && m_okButton.HasMouse() ? AcceptEditing : GoOnEditing;
}

bool MenuScreen::EditText(std::string& text, int capacity, const Box& place, int size, bool acceptEmpty,
                          const std::function<bool(const InputRecord&)>& cancels) {
    auto top = [&] { return std::round(place.y + (place.height - float(GetFontLineHeight(size))) / 2); };
    auto draw = [&](const char* whole, const char* before, const char* after) {
        SetDrawColor(PaletteTitle);
        DrawTextFieldContentCentred(whole, before, after, place.x, top(), place.width, size);
    };
    auto findCaret = [&](const char* whole, int caret) {
        return GetTextFieldClickIndexCentred(whole, caret, size, place.x, top(), place.width);
    };
    TextEditOptions options;
    options.acceptEmpty = acceptEmpty;
    options.handleEvent = [&](const InputRecord& record) {
        // What the caller picks out is asked first, so it wins over the OK button when both apply
        // to one record.
        const int answer = cancels && cancels(record) ? CancelEditing : FilterSettingsEditorClick(record);
        m_pressUsed = answer == CancelEditing;
        return answer;
    };
    // The editor works on this copy, whose capacity includes the closing zero. The caller's text
    // is written only when the result is 1, so a cancelled edit leaves it alone.
    std::vector<char> buffer(size_t(capacity), '\0');
    CopyStringBounded(buffer.data(), text, buffer.size());
    if (EditTextModal(
            buffer.data(), capacity, draw, findCaret, [this] { DrawBehind(); }, options) != 1)
        return false;
    text = buffer.data();
    return true;
}
