#include "core/settings.h"

#include "core/unbuilt.h"

std::atomic<bool> ConfigWriteRequested{false};

SettingBase::SettingBase(const char* settingName, SettingsFile settingFile) : name(settingName), file(settingFile) {}
bool ParseSetting(const std::string&, bool&) { return false; }
bool ParseSetting(const std::string&, int&) { return false; }
bool ParseSetting(const std::string&, float&) { return false; }
bool ParseSetting(const std::string&, std::string&) { return false; }
bool ParseSetting(const std::string&, std::array<int, 2>&) { return false; }
std::string FormatSetting(bool value) { return value ? "true" : "false"; }
std::string FormatSetting(int value) { return std::to_string(value); }
std::string FormatSetting(float value) { return std::to_string(value); }
std::string FormatSetting(const std::string& value) { return value; }
std::string FormatSetting(const std::array<int, 2>& value) {
    return std::to_string(value[0]) + " " + std::to_string(value[1]);
}
void ReadConfigFile() { UNBUILT(); }
void ReadGraphicsFile() { UNBUILT(); }
bool WriteConfigFile() {
    UNBUILT();
    return true;
}
