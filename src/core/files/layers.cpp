#include "core/files/layers.h"

#include <algorithm>
#include <dirent.h>
#include <functional>
#include <map>
#include <sys/stat.h>

#include "core/files/factions.h"
#include "core/files/folders.h"
#include "core/files/mods.h"
#include "core/files/pack.h"
#include "core/files/paths.h"
#include "core/log.h"

std::shared_mutex& LayersLock() {
    static std::shared_mutex lock;
    return lock;
}

namespace {
// A pack, or a folder of the disk.
struct Layer {
    const PackArchive* pack = nullptr;
    std::string folder;
    const std::string& mod;
};
}  // namespace

// The active mods that the choice admits, the strongest first.
static std::vector<const ModRecord*> ChooseMods(const LayerChoice& choice) {
    std::vector<const ModRecord*> mods;
    bool behind = false;
    for (const auto& mod : ModList()) {
        if (!IsModActive(mod.get())) continue;
        const bool named = mod->Name == choice.mod;
        if (choice.kind == LayerChoice::All || (choice.kind == LayerChoice::Mod && named) ||
            (choice.kind == LayerChoice::Previous && behind))
            mods.push_back(mod.get());
        behind = behind || named;
    }
    return mods;
}

// Shows the chosen layers in the order of the look-up, until `visit` gives true.
static bool VisitLayers(const LayerChoice& choice, const std::function<bool(const Layer&)>& visit) {
    static const std::string none;
    const std::vector<const ModRecord*> mods = ChooseMods(choice);
    const bool ownData = choice.kind != LayerChoice::Mod && choice.kind != LayerChoice::User;
    const bool usersFiles = choice.kind == LayerChoice::All || choice.kind == LayerChoice::User;
    for (const ModRecord* mod : mods)
        if (mod->Pack && visit({mod->Pack.get(), "", mod->Name})) return true;
    if (ownData && MapPack() && visit({MapPack(), "", none})) return true;
    if (ownData && DataPack() && visit({DataPack(), "", none})) return true;
    if (usersFiles && visit({nullptr, UserFolder(), none})) return true;
    for (const ModRecord* mod : mods)
        if (visit({nullptr, mod->Folder, mod->Name})) return true;
    return ownData && visit({nullptr, DataFolder(), none});
}

static bool IsFile(const std::string& path) {
    struct stat state {};
    return !path.empty() && stat(path.c_str(), &state) == 0 && S_ISREG(state.st_mode);
}

static FoundFile SearchLayers(const std::string& name, const LayerChoice& choice, bool load) {
    FoundFile found;
    if (name.empty()) return found;
    VisitLayers(choice, [&](const Layer& layer) {
        if (layer.pack) {
            const PackEntry* entry = layer.pack->FindEntry(name);
            found.packed = entry && (!load || entry->Read(found.bytes));
        } else if (std::string path = FindBelow(layer.folder, name); IsFile(path)) {
            found.path = std::move(path);
        }
        if (!found) return false;
        found.name = name;
        found.mod = layer.mod;
        return true;
    });
    return found;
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
    const std::string clean = CleanName(folder);
    std::map<std::string, std::string> found;
    VisitLayers(choice, [&](const Layer& layer) {
        if (layer.pack)
            ListPack(*layer.pack, clean, folders, found);
        else
            ListFolder(FindBelow(layer.folder, clean), folders, found);
        return false;
    });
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
