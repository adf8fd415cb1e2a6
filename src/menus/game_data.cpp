/*
 * Frees the game's data and reads them again, and gets rid of faulty mods when that fails.
 * TryReload makes one attempt and returns the mistake as text; ReloadGameData and
 * ReloadWithoutMistake decide from it which mods go before the next attempt. SetupKeeper carries
 * the session's set-up across all the attempts. AskAboutMistake is the variant that lets the
 * player choose.
 */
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
#include "core/text/parser.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "graph/movie.h"
#include "graph/sound.h"
#include "menus/main/main_menu.h"
#include "net/network_session.h"
#include "players/portraits.h"
#include "render/tile_streaming.h"
#include "seams/loading.h"
#include "session/files/map_checksum.h"
#include "session/view/loading_screen.h"
#include "start_up_steps.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "ui/hud_skin.h"
#include "ui/load_error.h"
#include "ui/message_popup.h"
#include "ui/music.h"
#include "ui/texts.h"
#include "ui/video_links.h"

namespace {

enum { ModsSetBackText = 2847, WithoutTheModText = 4059, WithoutModsText = 4060, ModSwitchedOffText = 4061 };

// What the rules don't need: packs, texts, pictures, sounds.
void FreeMedia(bool withFonts) {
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

// The packs are opened before anything else is loaded, just as FreeMedia closes them only after
// the rest of the media is freed.
void LoadMedia() {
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
}

// Gives the mistake, if there is one.
std::optional<std::string> TryReload(bool withFonts) {
    // Stops the steps in the reverse of their starting order; with 3 steps i runs 2, 1, 0. After a
    // failed attempt this runs again, so a stop must also bear a step whose start was never
    // reached.
    for (size_t i = StartUpSteps().size(); i-- > 0;)
        if (const StartUpStep& step = StartUpSteps()[i]; step.readsData && step.stop) step.stop();
    FreeMedia(withFonts);
    try {
        const GuardedLoad guard;
        const ParseErrorList none(false);  // that of a map whose reading brought this on
        LoadMedia();
        for (const StartUpStep& step : StartUpSteps())
            if (step.readsData && step.start) step.start();
        ApplyPlayerModelPrefixes();
        return std::nullopt;
    } catch (const DataError& error) {
        LogWarning("%s\n", error.what());
        return error.what();
    }
}

// The one that the mistake names; without one, all.
void SwitchFaultyModOff(const std::string& mistake) {
    // A mounted mod is never switched off here. If the mistake names one, all the mods that aren't
    // mounted go instead.
    ModRecord* const named = FindModNamedIn(mistake);
    for (const auto& mod : ModList())
        if (!mod->IsMounted && (!named || named->IsMounted || mod.get() == named)) mod->Disabled = true;
}

// Mounted mods don't count, because SwitchFaultyModOff can't remove them and another attempt would
// gain nothing.
bool IsAnyModOn() {
    return std::ranges::any_of(ModList(), [](const auto& mod) { return IsModActive(mod.get()) && !mod->IsMounted; });
}

// After a change of the mods that means the ones that worked before it.
void ReloadWithoutMistake(std::optional<std::string> mistake, bool modsChanged) {
    if (modsChanged) {
        RescanMods(ModBackupFile);
        mistake = TryReload(true);
    }
    while (mistake && IsAnyModOn()) {
        SwitchFaultyModOff(*mistake);
        mistake = TryReload(true);
    }
    // Still a mistake with no mod left to switch off: the game's own data can't be read, and there
    // is nothing to fall back on.
    if (mistake) {
        const GuardedLoad final(false);
        FatalError("%s", mistake->c_str());
    }
    WriteModConfig();  // or the next start would fail
}

// A set-up points into the data, so it waits out their reload as ids and names.
class SetupKeeper {
  public:
    // The set-up's own snapshot is moved aside first, since the temporary one takes its place in
    // the same field. The destructor reads the temporary one back and then returns the own one.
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
    // Must stand before the first TryReload. Its destructor restores the set-up on every way out,
    // also when the DataError below is thrown.
    const SetupKeeper keeper(GetSessionSetup());
    if (keepLoadingScreen) BeginLoadingStages(LastLoadingStage);
    const std::optional<std::string> mistake = TryReload(reloadFonts);
    const bool isOfMap = mistake && UnmountMapMods();
    // With the map's mods unmounted one more attempt may be enough. Only if it fails, or the
    // mistake wasn't the map's, are the player's mods changed.
    if (mistake && (!isOfMap || TryReload(true))) ReloadWithoutMistake(mistake, keepLoadingScreen);
    EndLoadingStages();
    // Thrown only now, when the data are whole again and the loading stages have ended.
    if (isOfMap) throw DataError(*mistake);
    if (mistake)
        ShowErrorPopup("%s%s%s", GetUIString(MistakeText), mistake->c_str(),
                       GetUIString(keepLoadingScreen ? ModsSetBackText : ModSwitchedOffText));
}

bool AskAboutMistake(const char* mistake) {
    const char* const withoutMods = GetUIString(FindModNamedIn(mistake) ? WithoutTheModText : WithoutModsText);
    // With no mod on, null is passed in place of the label, as there is nothing to go without.
    const LoadErrorAnswer answer = AskAboutLoadError(mistake, IsAnyModOn() ? withoutMods : nullptr);
    if (answer == LoadErrorAnswer::WithoutMods) {
        SwitchFaultyModOff(mistake);
        WriteModConfig();
        FreeMedia(true);
        LoadMedia();
    }
    return answer != LoadErrorAnswer::Quit;
}
