/*
 * Maps each whole degree to a picture, through a table that is built from the first degree of each
 * picture and that a file can overwrite from degree 0 on.
 */
#include "rules/distortion_table.h"

#include <array>

#include "core/text/parser.h"

namespace {

constexpr int Frames = 64;
constexpr int FirstDegreeOfFrame[Frames] = {
    0,   3,   10,  18,  25,  33,  39,  46,  52,  57,  62,  67,  72,  76,  80,  85,   //
    89,  93,  97,  102, 107, 111, 116, 122, 128, 133, 139, 146, 153, 159, 166, 172,  //
    178, 183, 188, 195, 202, 209, 216, 223, 230, 235, 240, 246, 250, 254, 258, 263,  //
    268, 273, 277, 282, 287, 291, 296, 301, 306, 311, 317, 324, 331, 338, 345, 352,  //
};

using Table = std::array<int, 360>;

// A picture holds until the next one's first degree: 10 to 17 give picture 2, and 352 to 359 give
// 63.
constexpr Table MakeDefaultTable() {
    Table table{};
    int frame = 0;
    for (int degree = 0; degree < 360; degree++) {
        while (frame + 1 < Frames && FirstDegreeOfFrame[frame + 1] <= degree) frame++;
        table[degree] = frame;
    }
    return table;
}

Table table = MakeDefaultTable();

}  // namespace

int GetFrameForDirection(int degrees) { return table[degrees]; }

void LoadDistortionTable(const char* fileName) {
    // Goes back to the default first, so a short or missing file leaves no numbers of an earlier
    // load.
    table = MakeDefaultTable();
    Parser reader;
    if (!reader.OpenFile(fileName)) return;
    for (int& frame : table) {
        if (reader.AtEnd()) return;
        frame = static_cast<int>(reader.ReadInt());
    }
}
