/*
 * Reads which map and skin the game begins with and keeps both until the next reading. A missing
 * file leaves the usual map and the player's skin setting.
 */
#include "core/files/default_map.h"

#include "core/files/file.h"
#include "core/files/settings.h"
#include "core/text/text.h"
#include "core/text/text_lines.h"

static const char UsualMap[] = "Maps/earth_8.txt";
static std::string MapPath = UsualMap, SkinPath;

void ReadDefaultMapFile() {
    // Reset before the file is opened, so nothing stays from an earlier reading. If a keyword is
    // repeated, its last line counts.
    MapPath = UsualMap;
    SkinPath.clear();
    std::vector<uint8_t> bytes;
    if (!ReadWholeFile("DefaultMap.txt", bytes)) return;
    const TextLines file =
        SplitTextLines("DefaultMap.txt", {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    for (const TextLine& line : file.lines) {
        if (line.words.size() == 2 && EqualNoCase(line.words[0], "Map"))
            MapPath = line.words[1];
        else if (line.words.size() == 2 && EqualNoCase(line.words[0], "UI"))
            SkinPath = line.words[1];
        else
            file.Complain(line, "Expected Map or UI and a file name in quotes");
    }
}

const std::string& DefaultMapPath() { return MapPath; }
std::string DefaultSkinPath() { return SkinPath.empty() ? DefaultUI.Get() : SkinPath; }
