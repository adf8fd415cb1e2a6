#include "core/files/mods.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <mutex>

#include "core/failure.h"
#include "core/files/file.h"
#include "core/files/folders.h"
#include "core/files/layers.h"
#include "core/files/paths.h"
#include "core/log.h"
#include "core/text/text.h"
#include "core/text/text_lines.h"

static std::vector<std::unique_ptr<ModRecord>> Mods;

const std::vector<std::unique_ptr<ModRecord>>& ModList() { return Mods; }

ModRecord* FindMod(const char* name) {
    const auto found = std::find_if(Mods.begin(), Mods.end(), [name](auto& mod) { return mod->Name == name; });
    return found == Mods.end() ? nullptr : found->get();
}

bool IsModActive(const ModRecord* mod) { return mod && !mod->Disabled && mod->Conflict.empty(); }

static std::string Naming(const std::string& mod) { return " of the mod " + QuoteText(mod); }

std::string NameWithMod(const std::string& file, const std::string& mod) {
    return mod.empty() ? file : file + Naming(mod);
}

ModRecord* FindModNamedIn(const std::string& message) {
    for (const auto& mod : Mods)
        if (IsModActive(mod.get()) && message.find(Naming(mod->Name)) != message.npos) return mod.get();
    return nullptr;
}

Event<bool> DataLayersChanged;
std::vector<std::string> ApprovedMods;

bool ModsAllowAchievements() {
    return std::ranges::all_of(Mods, [](const auto& mod) {
        const bool counts = IsModActive(mod.get()) && !mod->IsMounted && !EqualNoCase(mod->Kind, "Silent");
        return !counts || std::ranges::count(ApprovedMods, mod->Name);
    });
}

static bool ReadModNumber(const std::string& word, int& number) {
    const char* const end = word.data() + word.size();
    const auto [stop, error] = std::from_chars(word.data(), end, number);
    return error == std::errc() && stop == end;
}

// Null when it isn't valid.
static std::unique_ptr<ModRecord> ReadModInfo(const std::string& path, std::string_view text) {
    const TextLines file = SplitTextLines(path, text);
    if (file.lines.empty() || file.lines[0].words.size() != 2 || file.lines[0].words[1].empty()) {
        LogWarning("(%s, 1) Expected the kind and, in quotes, the name: the mod is left out\n", path.c_str());
        return nullptr;
    }
    auto mod = std::make_unique<ModRecord>();
    mod->Kind = file.lines[0].words[0];
    mod->Name = file.lines[0].words[1];
    for (auto line = file.lines.begin() + 1; line != file.lines.end(); ++line) {
        const auto& words = line->words;
        if (words.size() == 2 && EqualNoCase(words[0], "Excludes"))
            mod->Excludes.push_back(words[1]);
        else if (words.size() != 2 || !EqualNoCase(words[0], "StaticSwitch") ||
                 !ReadModNumber(words[1], mod->StaticSwitch))
            file.Complain(*line, "Unexpected " + words[0]);
    }
    return mod;
}

// Null when the folder holds no valid "info.txt".
static std::unique_ptr<ModRecord> ReadMod(const std::string& folder) {
    std::string text;
    const std::string path = FindBelow(folder, "info.txt");
    if (path.empty() || !ReadDiskFile(path, text)) return nullptr;
    std::unique_ptr<ModRecord> mod = ReadModInfo(path, text);
    if (!mod) return nullptr;
    mod->Folder = folder;
    mod->Pack = PackArchive::Open(folder + "mod");
    return mod;
}

// One line for each mod: MOD "name" [Disabled] Order n.
static void ApplyConfiguration(const char* configuration, std::vector<std::unique_ptr<ModRecord>>& mods) {
    std::string text;
    if (!ReadDiskFile(FindBelow(UserFolder(), configuration), text)) return;
    const TextLines file = SplitTextLines(configuration, text);
    for (const TextLine& line : file.lines) {
        const auto& words = line.words;
        const size_t order = words.size() > 2 && EqualNoCase(words[2], "Disabled") ? 3 : 2;
        int number = 0;
        if (words.size() != order + 2 || !EqualNoCase(words[0], "MOD") || !EqualNoCase(words[order], "Order") ||
            !ReadModNumber(words[order + 1], number)) {
            file.Complain(line, "Expected MOD \"name\" [Disabled] Order n");
            continue;
        }
        // A mod that is gone may come back, but the list shows only what is there.
        for (auto& mod : mods)
            if (mod->Name == words[1]) {
                mod->Disabled = order == 3;
                mod->Order = number;
            }
    }
}

// Of two mods that exclude each other, or are the same, the one further up the list stays on. What the game mounted
// always does.
static void FindConflicts(std::vector<std::unique_ptr<ModRecord>>& mods) {
    const auto excludes = [](const ModRecord& a, const ModRecord& b) {
        return a.Name == b.Name || std::find(a.Excludes.begin(), a.Excludes.end(), b.Name) != a.Excludes.end();
    };
    for (auto& mod : mods) mod->Conflict.clear();
    for (size_t i = 0; i < mods.size(); ++i)
        for (size_t j = 0; j < i && mods[i]->Conflict.empty() && !mods[i]->IsMounted; ++j)
            if (IsModActive(mods[j].get()) && (excludes(*mods[i], *mods[j]) || excludes(*mods[j], *mods[i])))
                mods[i]->Conflict = mods[j]->Name;
}

static std::vector<std::unique_ptr<ModRecord>> ReadInstalledMods() {
    std::vector<std::unique_ptr<ModRecord>> mods;
    for (const std::string& place : {UserFolder(), DataFolder()}) {
        const std::string folder = FindBelow(place, "MODS");
        for (const std::string& name : ListDiskFolders(folder)) {
            std::unique_ptr<ModRecord> mod = ReadMod(folder + "/" + name + "/");
            if (!mod) continue;
            const auto same = [&mod](auto& other) { return other->Name == mod->Name; };
            if (std::any_of(mods.begin(), mods.end(), same)) {
                LogWarning("The mod \"%s\" is installed twice: %s is left out\n", mod->Name.c_str(),
                           mod->Folder.c_str());
                continue;
            }
            mod->Order = INT_MAX;  // one that the configuration doesn't know goes to the end
            mods.push_back(std::move(mod));
        }
    }
    return mods;
}

void RescanMods(const char* configuration) {
    std::vector<std::unique_ptr<ModRecord>> mods = ReadInstalledMods();
    ApplyConfiguration(configuration, mods);
    std::stable_sort(mods.begin(), mods.end(), [](auto& a, auto& b) { return a->Order < b->Order; });
    for (size_t i = 0; i < mods.size(); ++i) mods[i]->Order = int(i);

    const std::unique_lock lock(LayersLock());
    auto mounted = std::stable_partition(Mods.begin(), Mods.end(), [](auto& mod) { return mod->IsMounted; });
    Mods.erase(mounted, Mods.end());
    std::move(mods.begin(), mods.end(), std::back_inserter(Mods));
    FindConflicts(Mods);
}

bool WriteModConfig(const char* configuration) {
    try {
        const GuardedLoad guard;
        FileStruct file;
        file.Open(configuration, "w", true);
        for (const auto& mod : Mods)
            if (!mod->IsMounted)
                file.Printf("MOD %s %s Order %d\n", QuoteText(mod->Name).c_str(), mod->Disabled ? "Disabled" : "",
                            mod->Order);
        file.Close();
        return true;
    } catch (const DataError&) {
        return false;
    }
}

static ModRecord* Mount(std::unique_ptr<ModRecord> layer) {
    layer->IsMounted = true;
    const std::unique_lock lock(LayersLock());
    Mods.insert(Mods.begin(), std::move(layer));
    FindConflicts(Mods);
    return Mods.front().get();
}

ModRecord* MountDataLayer(const char* folder, bool reloadFonts) {
    const std::string name = CleanName(folder) + "/", info = name + "info.txt";
    std::vector<uint8_t> bytes;
    std::unique_ptr<ModRecord> layer;
    if (ReadWholeFile(info.c_str(), bytes))
        layer = ReadModInfo(info, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    if (!layer) {
        LogWarning("The folder %s holds no data layer\n", folder);
        return nullptr;
    }
    layer->DataFolder = name;
    ModRecord* const mounted = Mount(std::move(layer));
    DataLayersChanged(reloadFonts);
    return mounted;
}

template <class Condition>
static bool Unmount(Condition condition) {
    const std::unique_lock lock(LayersLock());
    const size_t before = Mods.size();
    Mods.erase(std::remove_if(Mods.begin(), Mods.end(), condition), Mods.end());
    if (Mods.size() == before) return false;
    FindConflicts(Mods);
    return true;
}

bool UnmountDataLayer(ModRecord* layer) {
    return layer && Unmount([layer](auto& mod) { return mod.get() == layer; });
}

ModRecord* LoadMapSpecificMod(const char* name, const MapStruct* map, bool reloadFonts) {
    const ModRecord* const installed = FindMod(name);
    std::unique_ptr<ModRecord> layer = installed ? ReadMod(installed->Folder) : nullptr;
    if (!layer) {
        LogWarning("The map's mod \"%s\" isn't installed\n", name);
        return nullptr;
    }
    layer->OwnerMap = map;
    ModRecord* const mounted = Mount(std::move(layer));
    DataLayersChanged(reloadFonts);
    return mounted;
}

void UnmountMapMods(const MapStruct* map) {
    if (map && Unmount([map](auto& mod) { return mod->OwnerMap == map; })) DataLayersChanged(false);
}

bool UnmountMapMods() {
    return Unmount([](auto& mod) { return mod->OwnerMap != nullptr; });
}

void FreeMods() {
    const std::unique_lock lock(LayersLock());
    Mods.clear();
}
