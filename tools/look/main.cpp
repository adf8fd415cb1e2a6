#include <cstdio>
#include <cstring>

#include "skin.h"

// look ROOT DATA PART: draws a part of the data folder's pictures.
int main(int count, char** words) {
    if (count != 4) {
        std::fprintf(stderr, "look ROOT DATA skin\n");
        return 2;
    }
    const std::string root = words[1], data = words[2], part = words[3];
    const Icons icons(root + "/tools/look/icons.svg");
    const Face bold("/usr/share/fonts/truetype/dejavu/DejaVuSansCondensed-Bold.ttf");
    if (part == "skin") {
        Sheet sheet;
        DrawFrames(sheet);
        DrawButtons(sheet, icons);
        DrawSlots(sheet, icons);
        DrawControls(sheet, icons);
        DrawDial(sheet, bold);
        DrawSigns(sheet, icons, bold);
        DrawCursors(sheet, icons);
        DrawBackdrops(sheet, icons, bold);
        DrawPatterns(sheet);
        SetOffsets(sheet);
        sheet.Write(data);
        return 0;
    }
    std::fprintf(stderr, "There is no part %s\n", part.c_str());
    return 2;
}
