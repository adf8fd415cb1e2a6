#pragma once

#include <cstdint>

struct ALLEGRO_EVENT_QUEUE;
union ALLEGRO_EVENT;

// What the keyboard and the mouse are doing. Main thread only.

// Allegro's key codes run from 1 to 226; slot 0 holds no key.
inline constexpr int KeySlotCount = 227;

struct ScreenPoint {
    int x = 0;
    int y = 0;

    friend bool operator==(const ScreenPoint&, const ScreenPoint&) = default;
};

enum InputKind : uint32_t { MouseInput = 0, KeyInput = 1 };

enum InputFlags : uint32_t {
    MouseMoved = 0x1,
    LeftDown = 0x2,
    LeftUp = 0x4,
    RightDown = 0x8,
    RightUp = 0x10,
    MiddleDown = 0x20,
    MiddleUp = 0x40,
    KeyDown = 0x80,
    KeyUp = 0x100,
    KeyCharacter = 0x200,  // a typed letter, also each repetition of a held key
    WheelTurned = 0x400,
    DoubleClick = 0x800,         // with LeftUp
    PanDragMark = 0x1000,        // game screen: this press begins a drag of the map, this release ends one
    SelectionDragMark = 0x2000,  // the same for the selection box
};

enum InputModifiers : uint16_t {
    RightShiftHeld = 1,
    LeftShiftHeld = 2,
    LeftCtrlHeld = 4,
    AltHeld = 8,
    RightCtrlHeld = 16
};

// One event, as the screens read it from RunEventLoopStep.
struct InputRecord {
    uint32_t kind = MouseInput;
    uint32_t flags = 0;
    int32_t key = 0;  // key records: Allegro's key code
    int16_t x = 0;    // the mouse position at that moment
    int16_t y = 0;
    int16_t wheelZ = 0;  // steps of the wheel
    int16_t wheelW = 0;  // and of the horizontal one
    uint16_t modifiers = 0;
    int64_t tick = 0;
    int64_t time = 0;       // records of the mouse: when it happened, in nanoseconds of the steady clock
    int32_t character = 0;  // character records: the code point
    int32_t moveX = 0;      // the release that ends a selection box: the way from its first corner
    int32_t moveY = 0;

    bool Is(uint32_t anyFlag) const { return flags & anyFlag; }
    bool IsAction() const { return kind == KeyInput || flags & ~uint32_t(MouseMoved); }
    bool IsKeyPress(int code) const { return kind == KeyInput && flags & KeyDown && key == code; }
};

// Holds 98 records; the oldest one makes room for a new one. A movement that nobody has read yet joins the next record
// of the mouse, so that a click never waits behind the way to it.
class InputRing {
  public:
    void Append(const InputRecord& record);
    InputRecord* Take();  // the oldest, or null; overwritten by later ones
    // Something waits that the player expects an answer to, not only the mouse's way.
    bool HoldsAction() const;
    void Clear() { write = read = 0; }
    bool IsEmpty() const { return write == read; }

  private:
    InputRecord* Newest() { return IsEmpty() ? nullptr : &slots[(write + SlotCount - 1) % SlotCount]; }

    static constexpr int SlotCount = 99;
    InputRecord slots[SlotCount];
    int write = 0;
    int read = 0;
};

struct InputState {
    int64_t keyDownTick[KeySlotCount] = {};  // when the key went down; 0 while it is up
    bool keyBlocked[KeySlotCount] = {};      // queues no records and never counts as held
    uint8_t keyRepeats[KeySlotCount] = {};
    uint16_t modifiers = 0;

    ScreenPoint mouse;                                   // in pixels
    int64_t mouseTime = 0;                               // of its last event, in nanoseconds of the steady clock
    int clipX1 = 0, clipY1 = 0, clipX2 = 0, clipY2 = 0;  // the mouse stays inside; the far sides are outside
    bool mouseBlocked = false;
    bool leftHeld = false;
    bool middleHeld = false;
    bool panDragActive = false;    // the map follows the mouse
    bool otherButtonHeld = false;  // the selection box is open

    // The last places, (-1, -1) before the first.
    ScreenPoint leftPress{-1, -1}, leftRelease{-1, -1};
    ScreenPoint rightPress{-1, -1}, rightRelease{-1, -1};
    ScreenPoint middlePress{-1, -1}, middleRelease{-1, -1};

    InputRing ring;
};
extern InputState Input;

// Installs mouse and keyboard and makes the event queue; once, when the desktop is built. Sources that the machine
// lacks are left out.
void InitInput();
// The one queue of all events; null before InitInput.
ALLEGRO_EVENT_QUEUE* GetEventQueue();
// The mouse belongs to the window again, and its buttons count as up.
bool ReinstallMouse();
// Keys and buttons count as up: after the window was away.
void ForgetHeldInput();

// The type of the event by which the pump reports the mouse's movement of a whole frame at once.
inline constexpr unsigned SyntheticMoveEvent = 25;

// A point of the window as the screens see it: inside the mouse's rectangle.
ScreenPoint ToInterfacePoint(int x, int y);

void HandleKeyboardEvent(const ALLEGRO_EVENT& event);
void HandleMouseEvent(const ALLEGRO_EVENT& event);

bool IsKeyHeld(int key);
bool IsShiftDown();
bool IsCtrlDown();
bool IsAltDown();
// While an event is answered, Shift, Ctrl and Alt count as it found them: in a slow frame they may be up again.
class ModifiersOf {
  public:
    explicit ModifiersOf(const InputRecord* event);  // null: they count as they are
    ~ModifiersOf();
    ModifiersOf(const ModifiersOf&) = delete;
    ModifiersOf& operator=(const ModifiersOf&) = delete;
};
void BlockAllKeys();
void UnblockAllKeys();
// Ends a shift whose release went to another window.
void FixShiftRelease();
// Once a pass: points `record` to a repeated press of an arrow or deleting key that is held, else leaves it alone.
void ProcessKeyRepeat(InputRecord*& record);

// The oldest record that waits, or null.
InputRecord* TakeInput();
// For a click that is taken, the mouse is where it happened until the next refresh: widgets may ask Input.mouse.
void PutMouseWhereClicked(const InputRecord& record);
// The far sides are outside.
bool IsMouseOverRect(float x, float y, float width, float height);

bool IsLeftButtonHeld();
bool IsMiddleButtonHeld();
bool IsPanDragActive();
bool IsOtherButtonHeld();
ScreenPoint GetOtherPress();  // where that button went down
void BlockMouseInput();
void UnblockMouseInput();
