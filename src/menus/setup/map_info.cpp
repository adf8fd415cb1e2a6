#include "menus/setup/map_info.h"

#include <algorithm>

#include "core/files/file.h"
#include "core/files/layers.h"
#include "core/files/mods.h"
#include "core/text/parser.h"
#include "core/text/text.h"
#include "graph/lazy_image.h"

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
    for (const std::string& path : ListFilesByOrigin("MAPS"))
        if (MapInfoEntry map = ReadMapInfo(path); !map.name.empty() && map.image) maps.push_back(map);
    return maps;
}

std::vector<std::string> ListFilesByOrigin(const char* folder) {
    std::vector<LayerChoice> origins{{LayerChoice::User, {}}, {LayerChoice::Original, {}}};
    for (const auto& mod : ModList())
        if (IsModActive(mod.get())) origins.push_back({LayerChoice::Mod, mod->Name});
    std::vector<std::string> paths;
    for (const LayerChoice& origin : origins)
        for (const std::string& file : ListLayerFiles(folder, origin)) {
            const std::string path = std::string(folder) + "/" + file;
            if (std::ranges::none_of(paths, [&](const std::string& known) { return EqualNoCase(known, path); }))
                paths.push_back(path);
        }
    return paths;
}
