/*
 * Picks one group of pictures by the last argument and draws it into the data folder. Wrong use
 * returns 2, while a failure to read or write ends the program inside the called code.
 */
#include <cstdio>
#include <cstring>

#include "pictures.h"
#include "skin.h"
#include "unit_pictures.h"

// look ROOT DATA PART: draws a part of the data folder's pictures.
int main(int count, char** words) {
    if (count != 4) {
        std::fprintf(stderr, "look ROOT DATA skin|units|pictures|slides\n");
        return 2;
    }
    const std::string root = words[1], data = words[2], part = words[3];
    // Symbols and font are loaded before the part is looked at, so each part needs both files,
    // even slides, which uses neither.
    const Icons icons(root + "/tools/look/icons.svg");
    const Face bold("/usr/share/fonts/truetype/dejavu/DejaVuSansCondensed-Bold.ttf");
    if (part == "skin") {
        // The calls below share this sheet, and it is written once, after the last of them.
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
    if (part == "units") {
        DrawUnitPictures(root + "/tools/look/starter.tsv", data, icons);
        return 0;
    }
    if (part == "pictures") {
        DrawBlasts(data);
        DrawPlaces(data);
        DrawPeople(data, icons, bold);
        DrawOddments(data, icons, bold);
        return 0;
    }
    if (part == "slides") {
        DrawSlides(root, data);
        return 0;
    }
    std::fprintf(stderr, "There is no part %s\n", part.c_str());
    return 2;
}
