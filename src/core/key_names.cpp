/*
 * Translates between Allegro's key codes and fixed names, in both directions. One table serves
 * both look-ups, so a name that GetKeyName gives for a code in range leads back to that code. The
 * table is built at first use and not altered later, so the pointers handed out stay valid until
 * the program ends.
 */
#include "core/key_names.h"

#include <array>
#include <string>

#include <allegro5/allegro.h>

namespace {

using NameTable = std::array<std::string, ALLEGRO_KEY_MAX>;

// Works in layers, the later overwriting the earlier: first every code gets a numbered name, then
// the known keys get their own. A code that no later step covers keeps a name such as "KEY" and
// its number, so no entry is empty.
NameTable MakeNames() {
    NameTable names;
    for (int key = 0; key < ALLEGRO_KEY_MAX; key++) names[key] = "KEY" + std::to_string(key);
    names[0] = "(none)";
    // This and the loops below rely on Allegro numbering the letters, the digits, the pad digits
    // and F1 to F12 without gaps.
    for (int i = 0; i < 26; i++) names[ALLEGRO_KEY_A + i] = std::string(1, char('A' + i));
    for (int i = 0; i < 10; i++) {
        names[ALLEGRO_KEY_0 + i] = std::to_string(i);
        names[ALLEGRO_KEY_PAD_0 + i] = "PAD " + std::to_string(i);
    }
    for (int i = 0; i < 12; i++) names[ALLEGRO_KEY_F1 + i] = "F" + std::to_string(i + 1);
    const struct {
        int key;
        const char* name;
    } others[] = {
        {ALLEGRO_KEY_ESCAPE, "ESCAPE"},
        {ALLEGRO_KEY_TILDE, "TILDE"},
        {ALLEGRO_KEY_MINUS, "MINUS"},
        {ALLEGRO_KEY_EQUALS, "EQUALS"},
        {ALLEGRO_KEY_BACKSPACE, "BACKSPACE"},
        {ALLEGRO_KEY_TAB, "TAB"},
        {ALLEGRO_KEY_OPENBRACE, "OPENBRACE"},
        {ALLEGRO_KEY_CLOSEBRACE, "CLOSEBRACE"},
        {ALLEGRO_KEY_ENTER, "ENTER"},
        {ALLEGRO_KEY_SEMICOLON, "SEMICOLON"},
        {ALLEGRO_KEY_QUOTE, "QUOTE"},
        {ALLEGRO_KEY_BACKSLASH, "BACKSLASH"},
        {ALLEGRO_KEY_BACKSLASH2, "BACKSLASH2"},
        {ALLEGRO_KEY_COMMA, "COMMA"},
        {ALLEGRO_KEY_FULLSTOP, "FULLSTOP"},
        {ALLEGRO_KEY_SLASH, "SLASH"},
        {ALLEGRO_KEY_SPACE, "SPACE"},
        {ALLEGRO_KEY_INSERT, "INSERT"},
        {ALLEGRO_KEY_DELETE, "DELETE"},
        {ALLEGRO_KEY_HOME, "HOME"},
        {ALLEGRO_KEY_END, "END"},
        {ALLEGRO_KEY_PGUP, "PGUP"},
        {ALLEGRO_KEY_PGDN, "PGDN"},
        {ALLEGRO_KEY_LEFT, "LEFT"},
        {ALLEGRO_KEY_RIGHT, "RIGHT"},
        {ALLEGRO_KEY_UP, "UP"},
        {ALLEGRO_KEY_DOWN, "DOWN"},
        {ALLEGRO_KEY_PAD_SLASH, "PAD /"},
        {ALLEGRO_KEY_PAD_ASTERISK, "PAD *"},
        {ALLEGRO_KEY_PAD_MINUS, "PAD -"},
        {ALLEGRO_KEY_PAD_PLUS, "PAD +"},
        {ALLEGRO_KEY_PAD_DELETE, "PAD DELETE"},
        {ALLEGRO_KEY_PAD_ENTER, "PAD ENTER"},
        {ALLEGRO_KEY_PRINTSCREEN, "PRINTSCREEN"},
        {ALLEGRO_KEY_PAUSE, "PAUSE"},
        {ALLEGRO_KEY_LSHIFT, "LSHIFT"},
        {ALLEGRO_KEY_RSHIFT, "RSHIFT"},
        {ALLEGRO_KEY_LCTRL, "LCTRL"},
        {ALLEGRO_KEY_RCTRL, "RCTRL"},
        {ALLEGRO_KEY_ALT, "ALT"},
        {ALLEGRO_KEY_ALTGR, "ALTGR"},
        {ALLEGRO_KEY_LWIN, "LWIN"},
        {ALLEGRO_KEY_RWIN, "RWIN"},
        {ALLEGRO_KEY_MENU, "MENU"},
        {ALLEGRO_KEY_SCROLLLOCK, "SCROLLLOCK"},
        {ALLEGRO_KEY_NUMLOCK, "NUMLOCK"},
        {ALLEGRO_KEY_CAPSLOCK, "CAPSLOCK"},
    };
    for (auto& other : others) names[other.key] = other.name;
    return names;
}

// A static inside the function is built once, even when several threads come first together, and
// is ready for initialisers of other globals that need it.
const NameTable& KeyNames() {
    static const NameTable names = MakeNames();
    return names;
}

}  // namespace

// Codes out of range, such as the -1 of an empty hotkey slot, read the same as code 0. The text
// belongs to the table, so callers must not free it.
const char* GetKeyName(int key) { return key >= 0 && key < ALLEGRO_KEY_MAX ? KeyNames()[key].c_str() : "(none)"; }

// Compares exactly, case included: "F1" is found, "f1" gives -1. "(none)" gives 0, not -1. The
// name must not be null.
int FindKeyCodeByName(const char* name) {
    for (int key = 0; key < ALLEGRO_KEY_MAX; key++) {
        if (KeyNames()[key] == name) return key;
    }
    return -1;
}
