#include "ui/input.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include <allegro5/allegro.h>

#include "core/clock.h"
#include "core/files/settings.h"
#include "core/ui_clock.h"
#include "graph/display.h"
#include "graph/sound.h"
#include "hud/hud_input.h"
#include "ui/event_pump.h"
#include "ui/game_input.h"
#include "ui/key_places.h"
#include "ui/message_popup.h"

static_assert(KeySlotCount == ALLEGRO_KEY_MAX);

InputState Input;

namespace {

constexpr int64_t DoubleClickNanoseconds = 300'000'000;
constexpr float DoubleClickUnits = 5;
constexpr int RepeatDelayTicks = 20;
constexpr int RepeatPauseTicks = 3;

ALLEGRO_EVENT_QUEUE* eventQueue = nullptr;
std::optional<uint16_t> answeredModifiers;

struct Click {
    ScreenPoint place;
    int64_t time;
};
Click clicks[2];  // the last one comes second
int clickCount = 0;

void RememberClick() {
    if (clickCount == 2) clicks[0] = clicks[1];
    clickCount = std::min(clickCount + 1, 2);
    clicks[clickCount - 1] = {Input.mouse, Input.mouseTime};
}

bool IsDoubleClick() {
    return clickCount == 2 && clicks[1].time - clicks[0].time <= DoubleClickNanoseconds &&
           std::abs(clicks[1].place.x - clicks[0].place.x) <= std::lround(DoubleClickUnits * UIScale.x) &&
           std::abs(clicks[1].place.y - clicks[0].place.y) <= std::lround(DoubleClickUnits * UIScale.y);
}

uint16_t ModifierOfKey(int key) {
    switch (key) {
        case ALLEGRO_KEY_LSHIFT:
            return LeftShiftHeld;
        case ALLEGRO_KEY_RSHIFT:
            return RightShiftHeld;
        case ALLEGRO_KEY_LCTRL:
            return LeftCtrlHeld;
        case ALLEGRO_KEY_RCTRL:
            return RightCtrlHeld;
        case ALLEGRO_KEY_ALT:
            return AltHeld;
        default:
            return 0;
    }
}

bool IsDown(int key) {
    const uint16_t modifier = ModifierOfKey(key);
    return modifier && answeredModifiers ? *answeredModifiers & modifier : Input.keyDownTick[key] != 0;
}

// A slow frame takes up at once what happened one after the other.
int64_t TimeOf(const ALLEGRO_EVENT& event) {
    const double age = event.any.timestamp != 0 ? al_get_time() - event.any.timestamp : 0;
    return SteadyClockNow() - static_cast<int64_t>(std::max(age, 0.0) * 1e9);
}

// The map is dragged with the middle button, or with the left one if the player wants it so. The other of the two opens
// the selection box.
void PressMapButton(bool left) {
    const bool drags = left == ScrollMapWithLeftClick;
    // The middle button has no other work on the panels, and drags the map from there too.
    const bool onMap = (drags && !left) || !(IsMouseOverHud() || DoesMessagePopupHoldMouse());
    if (drags) {
        if (onMap) Input.panDragActive = true;
        onMap ? TrackInertialDrag() : StartInertialDrag();
    } else if (onMap) {
        Input.otherButtonHeld = true;
    }
}

void ReleaseMapButton(bool left) {
    if (left == ScrollMapWithLeftClick) {
        Input.panDragActive = false;
        EndInertialDrag();
    } else {
        Input.otherButtonHeld = false;
    }
}

uint32_t PressButton(unsigned button) {
    switch (button) {
        case 1:
            Input.leftHeld = true;
            Input.leftPress = Input.mouse;
            RememberClick();
            PressMapButton(true);
            return LeftDown;
        case 2:
            Input.rightPress = Input.mouse;
            return RightDown;
        default:
            Input.middleHeld = true;
            Input.middlePress = Input.mouse;
            PressMapButton(false);
            return MiddleDown;
    }
}

uint32_t ReleaseButton(unsigned button) {
    switch (button) {
        case 1:
            Input.leftHeld = false;
            Input.leftRelease = Input.mouse;
            ReleaseMapButton(true);
            return IsDoubleClick() ? LeftUp | DoubleClick : uint32_t(LeftUp);
        case 2:
            Input.rightRelease = Input.mouse;
            return RightUp;
        default:
            Input.middleHeld = false;
            Input.middleRelease = Input.mouse;
            ReleaseMapButton(false);
            return MiddleUp;
    }
}

// A release that never arrived as an event ends the hold here.
bool CheckHeldButton(bool& held, int bit) {
    if (held && al_is_mouse_installed()) {
        ALLEGRO_MOUSE_STATE state;
        al_get_mouse_state(&state);
        held = state.buttons >> bit & 1;
    }
    return held;
}

}  // namespace

void InputRing::Append(const InputRecord& record) {
    if (InputRecord* newest = Newest(); newest && !newest->IsAction() && record.kind == MouseInput) {
        uint32_t moved = newest->flags;
        *newest = record;
        newest->flags |= moved;
        return;
    }
    slots[write] = record;
    write = (write + 1) % SlotCount;
    if (write == read) read = (read + 1) % SlotCount;
}

InputRecord* InputRing::Take() {
    if (IsEmpty()) return nullptr;
    InputRecord* record = &slots[read];
    read = (read + 1) % SlotCount;
    return record;
}

ScreenPoint ToInterfacePoint(int x, int y) {
    if (ScaleMouseSpeed && VirtualCoordinates && DisplaySize.width > 0 && DisplaySize.height > 0) {
        x = x * 800 / DisplaySize.width;
        y = y * 600 / DisplaySize.height;
    }
    if (Input.clipX2 > Input.clipX1) x = std::clamp(x, Input.clipX1, Input.clipX2 - 1);
    if (Input.clipY2 > Input.clipY1) y = std::clamp(y, Input.clipY1, Input.clipY2 - 1);
    return {x, y};
}

bool InputRing::HoldsAction() const {
    for (int i = read; i != write; i = (i + 1) % SlotCount) {
        if (slots[i].IsAction()) return true;
    }
    return false;
}

static void MoveMouseTo(ScreenPoint place) {
    Input.mouse = place;
    if (DisplaySize.width > 0)
        MouseSide =
            std::clamp(static_cast<float>(place.x) / static_cast<float>(DisplaySize.width) * 2 - 1, -1.0f, 1.0f);
}

ALLEGRO_EVENT_QUEUE* GetEventQueue() { return eventQueue; }

void InitInput() {
    Input.ring.Clear();
    UnblockAllKeys();
    ReinstallMouse();
    // The mouse stays where it is and the clock runs on: a new display must not disturb what a screen shows.
    if (al_is_mouse_installed()) {
        ALLEGRO_MOUSE_STATE state;
        al_get_mouse_state(&state);
        MoveMouseTo(ToInterfacePoint(state.x, state.y));
    }
    if (!al_is_keyboard_installed()) NameKeysOfOtherAlphabets();
    al_install_keyboard();
    ForgetHeldInput();

    if (eventQueue) al_destroy_event_queue(eventQueue);
    eventQueue = al_create_event_queue();
    if (DetectTouchScreen && al_install_touch_input()) {
        al_register_event_source(eventQueue, al_get_touch_input_event_source());
    }
    if (al_is_mouse_installed()) al_register_event_source(eventQueue, al_get_mouse_event_source());
    if (al_is_keyboard_installed()) al_register_event_source(eventQueue, al_get_keyboard_event_source());
    if (GetDisplay()) al_register_event_source(eventQueue, al_get_display_event_source(GetDisplay()));
}

bool ReinstallMouse() {
    al_install_mouse();
    if (ALLEGRO_DISPLAY* display = GetDisplay(); display && !DisplayInactive) {
        al_grab_mouse(display);
        al_hide_mouse_cursor(display);
    }
    Input.leftHeld = Input.middleHeld = false;
    return true;
}

void ForgetHeldInput() {
    std::fill(std::begin(Input.keyDownTick), std::end(Input.keyDownTick), 0);
    std::fill(std::begin(Input.keyRepeats), std::end(Input.keyRepeats), 0);
    Input.modifiers = 0;
    Input.leftHeld = Input.middleHeld = Input.otherButtonHeld = false;
}

void HandleKeyboardEvent(const ALLEGRO_EVENT& event) {
    int key = event.keyboard.keycode;
    if (key < 0 || key >= KeySlotCount) return;
    InputRecord record{.kind = KeyInput, .key = key};
    switch (event.type) {
        case ALLEGRO_EVENT_KEY_DOWN:
            Input.keyDownTick[key] = std::max<int64_t>(UITick, 1);
            Input.keyRepeats[key] = 0;
            Input.modifiers |= ModifierOfKey(key);
            record.flags = KeyDown;
            break;
        case ALLEGRO_EVENT_KEY_CHAR:
            record.flags = KeyCharacter;
            record.character = event.keyboard.unichar;
            break;
        case ALLEGRO_EVENT_KEY_UP:
            Input.keyDownTick[key] = 0;
            Input.modifiers &= uint16_t(~ModifierOfKey(key));
            record.flags = KeyUp;
            // While it is held, the system keeps the releases of other keys to itself.
            if (key == ALLEGRO_KEY_COMMAND) ForgetHeldInput();
            break;
        default:
            return;
    }
    if (Input.keyBlocked[key] || !MessagePopupKeyFilter(key, record.Is(KeyDown))) return;
    record.x = int16_t(Input.mouse.x);
    record.y = int16_t(Input.mouse.y);
    record.modifiers = Input.modifiers;
    record.tick = UITick;
    Input.ring.Append(record);
}

void HandleMouseEvent(const ALLEGRO_EVENT& event) {
    if (Input.mouseBlocked) return;
    MoveMouseTo(ToInterfacePoint(event.mouse.x, event.mouse.y));
    Input.mouseTime = TimeOf(event);
    RecordMotionSample(Input.mouse.x, Input.mouse.y);

    InputRecord record{.kind = MouseInput};
    if (event.type == ALLEGRO_EVENT_MOUSE_BUTTON_DOWN) record.flags = PressButton(event.mouse.button);
    if (event.type == ALLEGRO_EVENT_MOUSE_BUTTON_UP) {
        const bool boxHeld = Input.otherButtonHeld;
        record.flags = ReleaseButton(event.mouse.button);
        if (boxHeld && !Input.otherButtonHeld) {
            record.moveX = Input.mouse.x - GetOtherPress().x;
            record.moveY = Input.mouse.y - GetOtherPress().y;
        }
    }
    record.x = int16_t(Input.mouse.x);
    record.y = int16_t(Input.mouse.y);
    record.modifiers = Input.modifiers;
    record.tick = UITick;
    record.time = Input.mouseTime;
    MessagePopupMouseFilter(record);
    if (event.type == SyntheticMoveEvent) record.flags |= MouseMoved;
    Input.ring.Append(record);
}

bool IsKeyHeld(int key) {
    return key > 0 && key < KeySlotCount && !Input.keyBlocked[key] && IsDown(key) && MessagePopupKeyFilter(key, false);
}

bool IsShiftDown() { return IsKeyHeld(ALLEGRO_KEY_LSHIFT) || IsKeyHeld(ALLEGRO_KEY_RSHIFT); }
bool IsCtrlDown() { return IsKeyHeld(ALLEGRO_KEY_LCTRL) || IsKeyHeld(ALLEGRO_KEY_RCTRL); }
bool IsAltDown() { return IsKeyHeld(ALLEGRO_KEY_ALT); }

ModifiersOf::ModifiersOf(const InputRecord* event) {
    if (event) answeredModifiers = event->modifiers;
}
ModifiersOf::~ModifiersOf() { answeredModifiers.reset(); }

void BlockAllKeys() { std::fill(std::begin(Input.keyBlocked), std::end(Input.keyBlocked), true); }
void UnblockAllKeys() { std::fill(std::begin(Input.keyBlocked), std::end(Input.keyBlocked), false); }

void FixShiftRelease() {
    if (!al_is_keyboard_installed()) return;
    ALLEGRO_KEYBOARD_STATE state;
    al_get_keyboard_state(&state);
    for (int key : {ALLEGRO_KEY_LSHIFT, ALLEGRO_KEY_RSHIFT}) {
        if (!Input.keyDownTick[key] || al_key_down(&state, key)) continue;
        Input.keyDownTick[key] = 0;
        Input.modifiers &= uint16_t(~ModifierOfKey(key));
    }
}

void ProcessKeyRepeat(InputRecord*& record) {
    static InputRecord repeated{.kind = KeyInput, .flags = KeyDown};
    for (int key :
         {ALLEGRO_KEY_LEFT, ALLEGRO_KEY_RIGHT, ALLEGRO_KEY_PAD_DELETE, ALLEGRO_KEY_DELETE, ALLEGRO_KEY_BACKSPACE}) {
        int64_t& downTick = Input.keyDownTick[key];
        if (downTick == 0) {
            Input.keyRepeats[key] = 0;
        } else if (UITick - downTick > RepeatDelayTicks) {
            downTick = std::max<int64_t>(UITick - RepeatDelayTicks + RepeatPauseTicks, 1);
            Input.keyRepeats[key] = uint8_t(std::min(Input.keyRepeats[key] + 1, 10));
            repeated.key = key;
            repeated.tick = UITick;
            repeated.modifiers = Input.modifiers;
            record = &repeated;
        }
    }
}

InputRecord* TakeInput() {
    InputRecord* record = Input.ring.Take();
    if (record) PutMouseWhereClicked(*record);
    return record;
}

void PutMouseWhereClicked(const InputRecord& record) {
    constexpr uint32_t Clicks = LeftDown | LeftUp | RightDown | RightUp | MiddleDown | MiddleUp;
    if (record.kind == MouseInput && record.Is(Clicks)) MoveMouseTo({record.x, record.y});
}

bool IsMouseOverRect(float x, float y, float width, float height) {
    float mouseX = float(Input.mouse.x), mouseY = float(Input.mouse.y);
    return mouseX >= x && mouseX < x + width && mouseY >= y && mouseY < y + height;
}

bool IsLeftButtonHeld() { return CheckHeldButton(Input.leftHeld, 0); }
bool IsMiddleButtonHeld() { return CheckHeldButton(Input.middleHeld, 2); }

bool IsPanDragActive() {
    if (Input.panDragActive) Input.panDragActive = ScrollMapWithLeftClick ? IsLeftButtonHeld() : IsMiddleButtonHeld();
    return Input.panDragActive;
}

bool IsOtherButtonHeld() { return Input.otherButtonHeld; }
ScreenPoint GetOtherPress() { return ScrollMapWithLeftClick ? Input.middlePress : Input.leftPress; }
void BlockMouseInput() { Input.mouseBlocked = true; }
void UnblockMouseInput() { Input.mouseBlocked = false; }
