#pragma once

#include <deque>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "menus/screen_parts.h"

// A modal screen outside a game. Draw says anew in every frame what stands where and what a click on it does.
// Enter accepts the screen and Escape cancels it.
class MenuScreen {
  public:
    virtual ~MenuScreen() = default;
    bool Run();         // true when it was accepted
    void DrawBehind();  // under a dialog that it opened

  protected:
    using Action = std::function<void()>;
    static constexpr int Silent = -1;

    virtual void Draw() = 0;
    virtual bool Intercept(const InputRecord&) { return false; }  // sees all input first; true uses it up
    virtual void EveryFrame() {}
    virtual bool CanAccept() const { return true; }
    void Close(bool accepted);

    // Of all that the mouse is over, the one that was drawn last takes the click. Each tells whether it is hovered.
    bool OnClick(bool hovered, int sound, Action action);
    bool OnPress(bool hovered, Action action);
    void Tooltip(bool hovered, int text);

    // The backdrop and a centred window; gives the room under its title, which may be empty.
    static Box BeginWindow(float width, float height, std::string_view title);
    bool Button(const Box& place, int text, Action action, bool enabled = true);
    bool SmallButton(const Box& place, int text, Action action);  // in the middle of the place
    // Side by side in the middle of a row that they cut off the bottom.
    void AcceptCancelButtons(Box& window);
    bool CheckBox(Box row, std::string_view label, bool ticked, Action toggle, bool enabled = true, int size = 3);
    bool ListRow(const Box& row, std::string_view text, int size, bool selected, Action choose,
                 TextAlign align = TextAlign::Left);
    // Keeps the value in its range and on its step, if that is above 0. True when it was dragged to another value.
    bool Slider(const Box& place, float& value, float left, float right, float step = 0);
    // A line with a label and the value's text, and room for the slider under it, cut off the top of a column.
    static Box SliderCaption(Box& column, std::string_view label, std::string_view value, int size = 3);
    void Scrolled(MenuScrollList& list, const Box& area, const std::function<float(Box)>& content);
    // The same in an inset under a caption.
    void DrawListColumn(Box column, int caption, MenuScrollList& list, const std::function<float(Box)>& content);

    // Edits a line in the middle of a place, until Enter or the screen's OK button accepts it. Escape, the Cancel
    // button and what `cancels` picks out leave the text as it was.
    bool EditText(std::string& text, int capacity, const Box& place, int size, bool acceptEmpty,
                  const std::function<bool(const InputRecord&)>& cancels = {});

    bool m_readOnly = false;  // sliders stand still

  private:
    void DrawFrame();
    void Handle(const InputRecord& record);
    void Release();
    int FilterSettingsEditorClick(const InputRecord& record) const;

    bool m_open = false, m_accepted = false;
    bool m_pressUsed = false;  // it ended the editing of a text
    Box m_okButton, m_cancelButton;
    Action m_click, m_press;
    int m_clickSound = Silent;
    int m_tooltip = -1;
    std::vector<MenuScrollList*> m_lists;
    std::deque<ScrollBar> m_sliders;  // in the order of drawing
    size_t m_slidersDrawn = 0;
};
