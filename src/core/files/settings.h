#pragma once

#include <array>
#include <atomic>
#include <string>
#include <type_traits>
#include <vector>

enum class SettingsFile { Main, Graphics };  // "VARN.CFG", "GRAPHICS.txt"

// One line of a configuration file. Known to the reader and the writer from the moment it is constructed.
class SettingBase {
  public:
    SettingBase(const char* name, SettingsFile file);
    SettingBase(const SettingBase&) = delete;
    SettingBase& operator=(const SettingBase&) = delete;
    virtual ~SettingBase() = default;
    virtual bool Read(const std::vector<std::string>& words) = 0;  // false leaves the value as it is
    virtual std::string Write() const = 0;
    virtual void Reset() = 0;

    const char* const name;
    const SettingsFile file;
};

bool ParseSetting(const std::vector<std::string>& words, bool& value);
bool ParseSetting(const std::vector<std::string>& words, int& value);
bool ParseSetting(const std::vector<std::string>& words, float& value);
bool ParseSetting(const std::vector<std::string>& words, std::string& value);
bool ParseSetting(const std::vector<std::string>& words, std::array<int, 2>& value);
std::string FormatSetting(bool value);
std::string FormatSetting(int value);
std::string FormatSetting(float value);
std::string FormatSetting(const std::string& value);
std::string FormatSetting(const std::array<int, 2>& value);

// A setting that the player keeps. One line where it is used makes it: it is read at start-up and written back.
//     inline Setting<bool> DrawFPS{"DrawFPS", false};
// Numbers and switches may be used on any thread; texts and pairs belong to the main thread.
template <class T>
class Setting : public SettingBase {
  public:
    Setting(const char* name, T normal, SettingsFile file = SettingsFile::Main)
        : SettingBase(name, file), m_normal(normal), m_value(normal) {}

    operator T() const { return m_value; }
    T Get() const { return m_value; }
    Setting& operator=(T value) {
        m_value = value;
        return *this;
    }

    bool Read(const std::vector<std::string>& words) override {
        T value{};
        if (!ParseSetting(words, value)) return false;
        m_value = value;
        return true;
    }
    std::string Write() const override { return FormatSetting(Get()); }
    void Reset() override { m_value = m_normal; }

  private:
    const T m_normal;
    std::conditional_t<std::is_arithmetic_v<T>, std::atomic<T>, T> m_value;
};

// A damaged line is named in the log and keeps its setting's normal value; lines that no setting claims are kept.
void ReadConfigFile();
void ReadGraphicsFile();
// All three files: "VARN.CFG", "hotkeys.txt", "GRAPHICS.txt". False, with a line in the log, when one can't be
// written; the old one then stands.
bool WriteConfigFile();
// Asks the main menu to write them on its next frame.
extern std::atomic<bool> ConfigWriteRequested;

inline Setting<std::string> PackKey{"PackKey", "5652414e31354b39506b3135306b6579"};  // of the pack archives' indexes
inline Setting<std::string> Locale{"Locale", "English"};
inline Setting<int> MonitorNum{"MonitorNum", 0};
inline Setting<std::array<int, 2>> ScreenSize{"ScreenSize", {0, 0}};  // 0 0: the desktop's
inline Setting<bool> FullScreen{"FullScreen", false};
inline Setting<bool> NoWindowBorders{"NoWindowBorders", false};
inline Setting<int> VSYNC{"VSYNC", 0};  // 0 automatic, 1 on, 2 off
inline Setting<int> CapFPS{"CapFPS", 0};
inline Setting<int> CustomFrameRate{"CustomFrameRate", 165};  // frames a second; 0 or less: no cap
inline Setting<bool> DrawFPS{"DrawFPS", false};
inline Setting<bool> DrawServerSpeedStat{"DrawServerSpeedStat", false};
inline Setting<int> AvailableVideoMem{"AvailableVideoMem", 0};  // MiB; 96 or less: found at start-up
inline Setting<bool> UseLightMaps{"UseLightMaps", true};
inline Setting<bool> UseNormalMaps{"UseNormalMaps", true};
inline Setting<bool> UseAtlasForTechIcons{"UseAtlasForTechIcons", true};

inline Setting<float> SoundVolume{"SoundVolume", 180};  // 0 to 255
inline Setting<float> MusicVolume{"MusicVolume", 80};
inline Setting<bool> SoundMuted{"SoundMuted", false};
inline Setting<bool> ButtonClickSound{"ButtonClickSound", true};

inline Setting<bool> DetectTouchScreen{"DetectTouchScreen", false};
inline Setting<bool> ScrollMapWithLeftClick{"ScrollMapWithLeftClick", false};
inline Setting<bool> ScrollWithMouseAtScreenBorderMainScreen{"ScrollWithMouseAtScreenBorderMainScreen", true};
inline Setting<float> MapScrollSpeed{"MapScrollSpeed", 20};
inline Setting<float> MouseScrollSpeed{"MouseScrollSpeed", -20};
inline Setting<bool> ScaleMouseSpeed{"ScaleMouseSpeed", true};
inline Setting<bool> InertialZoom{"InertialZoom", true};
inline Setting<bool> InertialPan{"InertialPan", true};

inline Setting<std::string> DefaultUI{"DefaultUI", "UI/UI.txt"};
inline Setting<bool> AutoGroupUnitsOnZoom{"AutoGroupUnitsOnZoom", true};
inline Setting<bool> ShowUnitFaction{"ShowUnitFaction", false};
inline Setting<bool> ShowUnitDescription{"ShowUnitDescription", true};
inline Setting<bool> ShowRangesForAllSelectedUnits{"ShowRangesForAllSelectedUnits", false};
inline Setting<bool> DoubleClickSelectsVisibleOnly{"DoubleClickSelectsVisibleOnly", true};
inline Setting<int> ChatLinesToShow{"ChatLinesToShow", 6};
inline Setting<float> UnitMenuScale{"UnitMenuScale", 1};
inline Setting<int> MaxLoadoutsToShowAsDropdown{"MaxLoadoutsToShowAsDropdown", 8};

inline Setting<float> AutoSavePeriod{"AutoSavePeriod", 30};  // 1 to 120; others: never
inline Setting<float> AutoFlushPeriod{"AutoFlushPeriod", 15};
inline Setting<bool> InverseSaveOrder{"InverseSaveOrder", false};
inline Setting<bool> AllowEventsInMultiplayer{"AllowEventsInMultiplayer", true};
inline Setting<int> ConnectionTimeout{"ConnectionTimeout", 900};  // UI ticks
inline Setting<int> SpectatorConnectionTimeout{"SpectatorConnectionTimeout", 600};
inline Setting<std::string> ForceNetworkRegion{"ForceNetworkRegion", ""};
inline Setting<std::string> PlayerEmail{"PlayerEmail", ""};
inline Setting<std::string> PlayerPassword{"PlayerPassword", ""};

inline Setting<bool> DrawTraces{"DrawTraces", true, SettingsFile::Graphics};
inline Setting<bool> DrawShadows{"DrawShadows", true, SettingsFile::Graphics};
inline Setting<bool> DrawExhaust{"DrawExhaust", true, SettingsFile::Graphics};
inline Setting<bool> DrawPollution{"DrawPollution", true, SettingsFile::Graphics};
inline Setting<bool> DrawScorchMarks{"DrawScorchMarks", true, SettingsFile::Graphics};
inline Setting<bool> DrawNameplates{"DrawNameplates", true, SettingsFile::Graphics};
inline Setting<bool> DrawWater{"DrawWater", true, SettingsFile::Graphics};
inline Setting<bool> DrawExplosions{"DrawExplosions", true, SettingsFile::Graphics};
inline Setting<bool> KeepFPS{"KeepFPS", true, SettingsFile::Graphics};
