#include "menus/game_data.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "core/failure.h"
#include "core/files/default_map.h"
#include "core/files/mods.h"
#include "core/files/pack.h"
#include "core/log.h"
#include "core/start_up.h"
#include "core/text/language.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "graph/movie.h"
#include "graph/sound.h"
#include "hud/hud_skin.h"
#include "menus/main/main_menu.h"
#include "net/network_session.h"
#include "players/portraits.h"
#include "render/tile_streaming.h"
#include "session/game_parameters.h"
#include "session/loading.h"
#include "session/view/loading_screen.h"
#include "start_up_steps.h"
#include "ui/message_popup.h"
#include "ui/music.h"
#include "ui/video_links.h"
#include "world/map_struct.h"

namespace {

enum { MistakeText = 2846, ModsSetBackText = 2847 };

void FreeGameData(bool withFonts) {
    for (size_t i = StartUpSteps().size(); i-- > 0;)
        if (const StartUpStep& step = StartUpSteps()[i]; step.readsData && step.stop) step.stop();
    ClearMapChecksumCache();
    AbortBigTextureCycle();
    EvictAllLazyImages();
    FreeMovieTable();
    FreeSoundSlots();
    FreeMusicTrackLists();
    FreeLanguageTables();
    CloseDataPacks();
    if (withFonts) FreeFonts();
}

void LoadGameData() {
    OpenDataPacks();
    LoadLanguageTables();
    LoadVideoLinks();
    LoadMusicTrackLists();
    CreateMovieTable();
    EnsureFontsLoaded();
    ReadDefaultMapFile();
    LoadHudSkin(DefaultSkinPath().c_str());
    RebuildMainMenuElements();
    if (IsSoundAvailable()) LoadSoundSlots();
    for (const StartUpStep& step : StartUpSteps())
        if (step.readsData && step.start) step.start();
    ApplyPlayerModelPrefixes();
}

// Gives the mistake, if there is one.
std::optional<std::string> TryReload(bool withFonts) {
    FreeGameData(withFonts);
    try {
        const GuardedLoad guard;
        LoadGameData();
        return std::nullopt;
    } catch (const DataError& error) {
        LogWarning("%s\n", error.what());
        return error.what();
    }
}

void SwitchAllModsOff() {
    for (const auto& mod : ModList())
        if (!mod->IsMounted) mod->Disabled = true;
}

void RestoreModBackupAndReload() {
    RescanMods(ModBackupFile);
    if (TryReload(true)) {
        SwitchAllModsOff();
        if (std::optional<std::string> mistake = TryReload(true)) {
            const GuardedLoad final(false);
            FatalError("%s", mistake->c_str());
        }
    }
    WriteModConfig();  // or the next start would fail
}

// A set-up points into the data, so it waits out their reload as ids and names.
class SetupKeeper {
  public:
    explicit SetupKeeper(GameParameters& setup) : m_setup(setup), m_own(std::move(setup.DistributionSnapshot)) {
        setup.SaveDistributionSnapshot();
    }
    ~SetupKeeper() {
        m_setup.GrantedTechnologies.clear();
        m_setup.RestoreDistributionSnapshot();
        m_setup.DistributionSnapshot = std::move(m_own);
    }

  private:
    GameParameters& m_setup;
    std::unique_ptr<BitStream> m_own;
};

}  // namespace

void ReloadGameData(bool keepLoadingScreen, bool reloadFonts) {
    const SetupKeeper keeper(GetSessionSetup());
    if (keepLoadingScreen) BeginLoadingStages(LastLoadingStage);
    std::optional<std::string> mistake = TryReload(reloadFonts);
    if (mistake) RestoreModBackupAndReload();
    EndLoadingStages();
    if (mistake) ShowErrorPopup("%s%s%s", GetUIString(MistakeText), mistake->c_str(), GetUIString(ModsSetBackText));
}
