#include "menus/map_info.h"

#include "core/file.h"
#include "core/parser.h"
#include "graph/lazy_image.h"

bool FileBeginsWithWord(const std::string& path, const char* word) {
    constexpr size_t HeadBytes = 16384;  // room for comments
    FileStruct file;
    if (!file.Open(path.c_str(), "rb")) return false;
    std::string head(HeadBytes, '\0');
    head.resize(file.ReadUpTo(head.data(), head.size()));
    return Parser::FromText(head, path).MatchKeyword(word);
}

MapInfoEntry ReadMapInfo(const std::string& path) {
    MapInfoEntry entry;
    entry.path = path;
    const ParseErrorList ignored;
    Parser reader;
    if (!FileBeginsWithWord(path, "MAP") || !reader.OpenFile(path.c_str()) || !reader.MatchKeyword("MAP")) return entry;
    reader.ReadLocalizedText("Name", entry.name);
    reader.ReadLocalizedText("Description", entry.description);
    if (reader.SkipTo("TextureMap")) entry.image = GetLazyImage(reader.ReadString() + "/default_small.png");
    return entry;
}

std::vector<MapInfoEntry> ListMaps() {
    std::vector<MapInfoEntry> maps;
    for (const std::string& file : ListDataFolderFiles("MAPS"))
        if (MapInfoEntry map = ReadMapInfo("MAPS/" + file); !map.name.empty() && map.image) maps.push_back(map);
    return maps;
}
