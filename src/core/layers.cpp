/*
 * Finds a file by name in the mods, the packs, the user folder and the data folder, and returns
 * the first hit. FindFile tries the name below the current faction's prefix and then plain. Each
 * try is a Search of its own: Run goes through the places in order, and Take completes the result.
 */
#include "core/layers.h"

#include <sys/stat.h>

#include "core/factions.h"
#include "core/folders.h"
#include "core/mods.h"
#include "core/pack.h"
#include "core/paths.h"

// stat follows links, so a link to a regular file counts, while a folder of that name doesn't.
static bool IsFile(const std::string& path) {
    struct stat state {};
    return !path.empty() && stat(path.c_str(), &state) == 0 && S_ISREG(state.st_mode);
}

namespace {
class Search {
  public:
    Search(std::string name, const LayerChoice& choice, bool load)
        : m_name(std::move(name)), m_choice(choice), m_load(load) {}

    FoundFile Run() {
        if (m_name.empty()) return {};
        const bool modsToo = m_choice.kind != LayerChoice::Original;
        const bool ownToo = m_choice.kind != LayerChoice::Mod;
        const bool userToo = m_choice.kind == LayerChoice::All;
        // Packs of mods come before the game's own packs, but loose files of mods only after the
        // user folder. The data folder is the last resort.
        if (modsToo && TryMods(true)) return m_found;
        if (ownToo && (TryPack(MapPack(), "") || TryPack(DataPack(), ""))) return m_found;
        if (userToo && TryFolder(UserFolder(), "")) return m_found;
        if (modsToo && TryMods(false)) return m_found;
        if (ownToo) TryFolder(DataFolder(), "");
        return m_found;
    }

  private:
    bool TryMods(bool packs) {
        // For Previous, only active mods listed after the named one count: with A, B and C active
        // and B named, C alone is tried. If the named mod is inactive, none is; without a name the
        // next line ends the search of mods.
        bool reached = m_choice.kind != LayerChoice::Previous || m_choice.mod.empty();
        if (reached && m_choice.kind == LayerChoice::Previous) return false;
        for (const auto& mod : ModList()) {
            if (!IsModActive(mod.get())) continue;
            const bool named = mod->Name == m_choice.mod;
            const bool wanted = m_choice.kind == LayerChoice::Mod ? named : reached;
            if (wanted && (packs ? TryPack(mod->Pack.get(), mod->Name) : TryFolder(mod->Folder, mod->Name)))
                return true;
            // Set after the try, so that Previous leaves out the named mod itself.
            if (named) reached = true;
        }
        return false;
    }

    bool TryPack(const PackArchive* pack, const std::string& mod) {
        const PackEntry* entry = pack ? pack->FindEntry(m_name) : nullptr;
        // An entry that can't be read counts as not found, and the search goes on to the next
        // place.
        if (!entry || (m_load && !entry->Read(m_found.bytes))) return false;
        m_found.packed = true;
        return Take(mod);
    }

    bool TryFolder(const std::string& folder, const std::string& mod) {
        std::string path = FindBelow(folder, m_name);
        if (!IsFile(path)) return false;
        m_found.path = std::move(path);
        return Take(mod);
    }

    bool Take(const std::string& mod) {
        m_found.name = m_name;
        m_found.mod = mod;
        return true;
    }

    const std::string m_name;
    // Held by reference, so the choice must outlive the Search.
    const LayerChoice& m_choice;
    const bool m_load;
    FoundFile m_found;
};
}  // namespace

FoundFile FindFile(const char* name, const LayerChoice& choice, bool load) {
    const std::string clean = CleanName(name);
    const int faction = CurrentFaction();
    // Factions count from 1 and the prefix list from 0. A hit on the plain name below leaves the
    // result's faction at 0.
    if (faction > 0 && !clean.empty()) {
        FoundFile found = Search(ModelPrefixList()[faction - 1].Name + "/" + clean, choice, load).Run();
        if (found) {
            found.faction = faction;
            return found;
        }
    }
    return Search(clean, choice, load).Run();
}
