#include "ui/key_places.h"

#include <string>
#include <vector>

#include <allegro5/allegro.h>

// From X11, whose header takes names such as Region and None for itself.
struct _XDisplay;
extern "C" _XDisplay* XOpenDisplay(const char* name);
extern "C" unsigned long XkbKeycodeToKeysym(_XDisplay*, unsigned char key, int group, int level);
extern "C" int XCloseDisplay(_XDisplay*);

namespace {

// Keys as X11 counts them.
constexpr unsigned char PlaceOfA = 38;
struct KeyRow {
    int firstPlace;
    std::vector<int> keys;
};

bool IsKeyboardLatin() {
    constexpr unsigned long LastLatinSymbol = 0x3FF;
    _XDisplay* server = XOpenDisplay(nullptr);
    if (!server) return true;
    const bool isLatin = XkbKeycodeToKeysym(server, PlaceOfA, 0, 0) <= LastLatinSymbol;
    XCloseDisplay(server);
    return isLatin;
}

}  // namespace

void NameKeysOfOtherAlphabets() {
    if (IsKeyboardLatin()) return;
    const KeyRow rows[] = {
        {10,
         {ALLEGRO_KEY_1, ALLEGRO_KEY_2, ALLEGRO_KEY_3, ALLEGRO_KEY_4, ALLEGRO_KEY_5, ALLEGRO_KEY_6, ALLEGRO_KEY_7,
          ALLEGRO_KEY_8, ALLEGRO_KEY_9, ALLEGRO_KEY_0, ALLEGRO_KEY_MINUS, ALLEGRO_KEY_EQUALS}},
        {24,
         {ALLEGRO_KEY_Q, ALLEGRO_KEY_W, ALLEGRO_KEY_E, ALLEGRO_KEY_R, ALLEGRO_KEY_T, ALLEGRO_KEY_Y, ALLEGRO_KEY_U,
          ALLEGRO_KEY_I, ALLEGRO_KEY_O, ALLEGRO_KEY_P, ALLEGRO_KEY_OPENBRACE, ALLEGRO_KEY_CLOSEBRACE}},
        {PlaceOfA,
         {ALLEGRO_KEY_A, ALLEGRO_KEY_S, ALLEGRO_KEY_D, ALLEGRO_KEY_F, ALLEGRO_KEY_G, ALLEGRO_KEY_H, ALLEGRO_KEY_J,
          ALLEGRO_KEY_K, ALLEGRO_KEY_L, ALLEGRO_KEY_SEMICOLON, ALLEGRO_KEY_QUOTE, ALLEGRO_KEY_TILDE}},
        {51,
         {ALLEGRO_KEY_BACKSLASH, ALLEGRO_KEY_Z, ALLEGRO_KEY_X, ALLEGRO_KEY_C, ALLEGRO_KEY_V, ALLEGRO_KEY_B,
          ALLEGRO_KEY_N, ALLEGRO_KEY_M, ALLEGRO_KEY_COMMA, ALLEGRO_KEY_FULLSTOP, ALLEGRO_KEY_SLASH}},
    };
    for (const KeyRow& row : rows)
        for (size_t i = 0; i < row.keys.size(); i++)
            al_set_config_value(al_get_system_config(), "xkeymap", std::to_string(row.firstPlace + i).c_str(),
                                std::to_string(row.keys[i]).c_str());
}
