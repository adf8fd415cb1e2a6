#include "core/files/layers.h"

#include <algorithm>
#include <cerrno>
#include <dirent.h>
#include <map>
#include <sys/stat.h>

#include "core/files/factions.h"
#include "core/files/folders.h"
#include "core/files/mods.h"
#include "core/files/pack.h"
#include "core/files/paths.h"
#include "core/log.h"
#include "core/text/parser.h"
#include "core/text/text.h"

std::shared_mutex& LayersLock() {
    static std::shared_mutex lock;
    return lock;
}

namespace {
// A pack, or a folder of the disk; perhaps only what lies below a mounted folder there.
struct Layer {
    const PackArchive* pack = nullptr;
    std::string folder = {};
    std::string mod = {};      // whose it is
    std::string name = {};     // among the layers; a mod's pack and its folder are one
    std::string mounted = {};  // the name of the mounted folder
    std::string below = {};    // that folder, with a slash

    bool IsOwnData() const { return name.empty() || (!mounted.empty() && name.size() == mounted.size() + 1); }
};
}  // namespace

// No mod's name holds a line end.
static const std::string UsersLayer = "\n";

static void AddMod(std::vector<Layer>& layers, const ModRecord& mod) {
    if (mod.Pack) layers.push_back({.pack = mod.Pack.get(), .mod = mod.Name, .name = mod.Name});
    layers.push_back({.folder = mod.Folder, .mod = mod.Name, .name = mod.Name});
}

static void AddOwnData(std::vector<Layer>& layers) {
    for (const PackArchive* pack : {MapPack(), DataPack()})
        if (pack) layers.push_back({.pack = pack});
    layers.push_back({.folder = DataFolder()});
}

// The strongest first: the user's files, the mods, the game's data. A mounted folder's files may lie in any of them.
static std::vector<Layer> ListAllLayers() {
    std::vector<Layer> places{{.folder = UserFolder(), .name = UsersLayer}};
    for (const auto& mod : ModList())
        if (IsModActive(mod.get()) && mod->DataFolder.empty()) AddMod(places, *mod);
    AddOwnData(places);

    std::vector<Layer> layers{places.front()};
    for (const auto& mod : ModList()) {
        if (!IsModActive(mod.get())) continue;
        if (mod->DataFolder.empty()) {
            AddMod(layers, *mod);
            continue;
        }
        for (Layer layer : places) {
            layer.name = mod->Name + "\n" + layer.name;
            layer.mounted = mod->Name;
            layer.below = mod->DataFolder;
            layers.push_back(std::move(layer));
        }
    }
    AddOwnData(layers);
    return layers;
}

// What is asked for below a mounted folder by its whole name stands in that folder's layers, and loses its beginning.
static bool EnterMountedFolder(std::vector<Layer>& layers, std::string& name) {
    for (const auto& mod : ModList()) {
        const size_t length = mod->DataFolder.size();
        if (!length || !EqualNoCase(std::string_view(name).substr(0, length), mod->DataFolder)) continue;
        std::erase_if(layers, [&](const Layer& layer) { return layer.below != mod->DataFolder; });
        name.erase(0, length);
        return true;
    }
    return false;
}

static std::vector<Layer> ChooseLayers(const LayerChoice& choice, std::string& name) {
    std::vector<Layer> layers = ListAllLayers();
    const bool entered = EnterMountedFolder(layers, name);
    if (choice.kind == LayerChoice::Previous) {
        const auto asking =
            std::find_if(layers.rbegin(), layers.rend(), [&](const Layer& layer) { return layer.name == choice.mod; });
        if (!choice.mod.empty() && asking != layers.rend()) {
            layers.erase(layers.begin(), asking.base());
            return layers;
        }
    }
    std::erase_if(layers, [&](const Layer& layer) {
        switch (choice.kind) {
            case LayerChoice::All:
                return false;
            case LayerChoice::Mod:
                return layer.mod != choice.mod && layer.mounted != choice.mod;
            case LayerChoice::User:
                return layer.name != UsersLayer;
            default:
                return !layer.IsOwnData() || (!layer.below.empty() && !entered);
        }
    });
    return layers;
}

static bool IsFile(const std::string& path) {
    struct stat state {};
    return !path.empty() && stat(path.c_str(), &state) == 0 && S_ISREG(state.st_mode);
}

static FoundFile SearchLayer(const Layer& layer, const std::string& name, bool load) {
    FoundFile found;
    found.name = layer.below + name;
    if (layer.pack) {
        const PackEntry* entry = layer.pack->FindEntry(found.name);
        found.packed = entry && (!load || entry->Read(found.bytes));
    } else if (std::string path = FindBelow(layer.folder, found.name); IsFile(path)) {
        found.path = std::move(path);
    }
    found.mod = layer.mod;
    found.layer = layer.name;
    return found;
}

static FoundFile SearchLayers(std::string name, const LayerChoice& choice, bool load) {
    if (name.empty()) return {};
    for (const Layer& layer : ChooseLayers(choice, name))
        if (FoundFile found = SearchLayer(layer, name, load)) return found;
    return {};
}

std::vector<FoundFile> FindAllFiles(const char* name) {
    const std::shared_lock lock(LayersLock());
    std::string clean = CleanName(name);
    std::vector<FoundFile> all;
    for (const Layer& layer : ChooseLayers({}, clean))
        if (FoundFile found = SearchLayer(layer, clean, true)) all.push_back(std::move(found));
    return all;
}

FoundFile FindFile(const char* name, const LayerChoice& choice, bool load) {
    const std::shared_lock lock(LayersLock());
    const std::string clean = CleanName(name);
    if (clean.empty()) LogWarning("The file name \"%s\" is refused\n", name);
    const int faction = CurrentFaction();
    if (faction > 0 && !clean.empty()) {
        FoundFile found = SearchLayers(ModelPrefixList()[faction - 1].Name + "/" + clean, choice, load);
        if (found) {
            found.faction = faction;
            return found;
        }
    }
    return SearchLayers(clean, choice, load);
}

std::string FindFilePath(const char* name) { return FindFile(name, {}, false).path; }

// Adds a pack's names directly below a folder.
static void ListPack(const PackArchive& pack, const std::string& folder, bool folders,
                     std::map<std::string, std::string>& names) {
    const std::string start = folder.empty() ? "" : FoldName(folder) + "/";
    const auto depth = std::count(start.begin(), start.end(), '/');
    for (const auto& [path, entry] : pack.Entries()) {
        if (path.compare(0, start.size(), start) != 0) continue;
        std::string_view name = entry.name;
        for (auto i = depth; i > 0; --i) name.remove_prefix(name.find('/') + 1);
        const size_t slash = name.find('/');
        if ((slash != std::string_view::npos) == folders)
            names[FoldName(name.substr(0, slash))] = name.substr(0, slash);
    }
}

static void ListFolder(const std::string& path, bool folders, std::map<std::string, std::string>& names) {
    DIR* const dir = path.empty() ? nullptr : opendir(path.c_str());
    if (!dir) return;
    while (const dirent* entry = readdir(dir)) {
        const std::string name = entry->d_name;
        struct stat state {};
        if (name[0] == '.' || name.ends_with(PartEnding)) continue;
        if (stat((path + "/" + name).c_str(), &state) == 0 &&
            (folders ? S_ISDIR(state.st_mode) : S_ISREG(state.st_mode)))
            names[FoldName(name)] = name;
    }
    closedir(dir);
}

// The game's own data come last, so their spelling of a name counts.
static std::vector<std::string> ListLayers(const char* folder, const LayerChoice& choice, bool folders) {
    const std::shared_lock lock(LayersLock());
    std::string clean = CleanName(folder);
    std::map<std::string, std::string> found;
    for (const Layer& layer : ChooseLayers(choice, clean)) {
        const std::string place = CleanName(layer.below + clean);
        if (layer.pack)
            ListPack(*layer.pack, place, folders, found);
        else
            ListFolder(FindBelow(layer.folder, place), folders, found);
    }
    std::vector<std::string> names;
    for (auto& [folded, name] : found) names.push_back(std::move(name));
    return names;
}

std::vector<std::string> ListLayerFiles(const char* folder, const LayerChoice& choice) {
    return ListLayers(folder, choice, false);
}
std::vector<std::string> ListLayerFolders(const char* folder, const LayerChoice& choice) {
    return ListLayers(folder, choice, true);
}

void CheckNameFromMap(const std::string& name) {
    const std::string folded = FoldName(name);
    const auto endsWith = [&](std::string_view ending) { return folded.ends_with(ending); };
    const auto startsWith = [&](std::string_view folder) { return folded.starts_with(folder); };
    constexpr std::string_view folders[] = {"SAVES/", "SAVES_MP/", "REPLAYS/", "ACCOUNTS/", "MODS/", "WARPLANNER/"};
    constexpr std::string_view settings[] = {".CFG", ".TXT", ".KEY", ".MP", ".NUM"},
                               anywhere[] = {".BIN", ".DISTIBUTION", ".RESULT"};
    const bool isPlayers = std::ranges::any_of(folders, startsWith) || std::ranges::any_of(anywhere, endsWith) ||
                           (folded.find('/') == folded.npos && std::ranges::any_of(settings, endsWith)) ||
                           FileBeginsWithWord(name, "MAP");
    // What the user folder has stands before the game's own data, except where these are made.
    const bool isGames = UserFolder() != DataFolder() && FindFile(name.c_str(), {LayerChoice::Original, {}}, false);
    if (!isPlayers && !isGames) return;
    errno = EACCES;
    FailFileOperation(name.c_str(), "writ");
}
