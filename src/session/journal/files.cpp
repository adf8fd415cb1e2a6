#include "session/journal/files.h"

#include <algorithm>

#include "core/files/file.h"
#include "core/text/language.h"
#include "core/text/parser.h"
#include "net/messages/events.h"
#include "session/journal/log.h"
#include "state/player.h"

namespace {

constexpr char AutopauseFile[] = "autopause.txt";
constexpr int FirstLaterCode = 2164;  // files of older versions lack these

const char* Spell(bool value) { return value ? "true" : "false"; }

void WriteEntry(const EventLogEntry& entry, FileStruct& file) {
    if (entry.code) file.Printf("Code %d ", entry.code);
    file.Printf("Year %lld ", static_cast<long long>(entry.tick));
    const GlobePoint& place = entry.position;
    if (entry.HasPosition()) file.Printf("Position %f %f %f ", place.mapX, place.mapY, place.height);
    std::string line = entry.text;
    std::ranges::replace(line, '\n', ' ');
    file.Printf("%s\n", line.c_str());
}

EventLogEntry ReadEntry(Parser& reader) {
    EventLogEntry entry;
    if (reader.MatchKeyword("Code")) entry.code = static_cast<int32_t>(reader.ReadInt());
    if (!FindEventCode(entry.code)) entry.code = 0;
    if (reader.MatchKeyword("Year")) entry.tick = reader.ReadInt();
    if (reader.MatchKeyword("Position")) reader.ReadGlobePosition(entry.position);
    entry.text = reader.ReadLine();
    entry.text.erase(0, entry.text.find_first_not_of(' '));
    return entry;
}

// As far as it can be read.
std::vector<AutopauseEntry> ReadAutopauseEntries(Parser& reader) {
    std::vector<AutopauseEntry> entries;
    for (AutopauseEntry entry; reader.TryReadInt(entry.code); entry = {}) {
        entry.ignore = reader.MatchKeyword("ignore");
        entry.pause = !entry.ignore && reader.ReadBoolValue();
        entry.pauseInNetworkGames = reader.MatchKeyword("PauseInNWM");
        if (entry.code >= EventCode::First && entry.code <= EventCode::Last) entries.push_back(entry);
    }
    return entries;
}

}  // namespace

void WriteEventJournal(FileStruct& file) {
    file.Printf("Journal // indicates new version of EventMonitor\nCodes\n");
    for (const EventCode& code : EventCodes())
        file.Printf("  %d %s %s// %s\n", code.code, Spell(LocalPlayer >= 0 && code.pause[LocalPlayer]),
                    LocalPlayer >= 0 && code.ignore[LocalPlayer] ? "Ignore " : " ", GetUIString(code.code));
    file.Printf("\nEvents // event parameters are never stored, so events are converted to simple text messages\n");
    for (const EventLogEntry& entry : EventLog) WriteEntry(entry, file);
    file.Printf("End\n");
}

void ReadEventJournal(Parser& reader) {
    if (reader.Failed() || !reader.MatchKeyword("Journal") || !reader.ExpectKeyword("Codes")) return;
    for (int number = 0; reader.TryReadInt(number);) {
        const bool pause = reader.ReadBoolValue(), ignore = reader.MatchKeyword("Ignore");
        if (EventCode* code = FindEventCode(number); code && number != EventCode::Silent) {
            code->pause.fill(pause);
            code->ignore.fill(ignore);
        }
    }
    if (!reader.ExpectKeyword("Events")) return;
    while (!reader.AtEnd() && !reader.MatchKeyword("End")) EventLog.push_back(ReadEntry(reader));
}

std::vector<AutopauseEntry> ReadAutopauseSettings() {
    Parser reader;
    if (!reader.OpenFile(AutopauseFile)) return {};
    std::vector<AutopauseEntry> entries = ReadAutopauseEntries(reader);
    for (int code = FirstLaterCode; code <= EventCode::Last; code++)
        if (!std::ranges::count(entries, code, &AutopauseEntry::code)) entries.push_back({.code = code});
    return entries;
}

void WriteAutopauseSettings(const std::vector<AutopauseEntry>& entries) {
    FileStruct file;
    file.Open(AutopauseFile, "wt", true);
    for (const AutopauseEntry& entry : entries)
        file.Printf("%d %s%s // %s\n", entry.code, entry.ignore ? "ignore" : Spell(entry.pause),
                    !entry.ignore && entry.pauseInNetworkGames ? " PauseInNWM" : "", GetUIString(entry.code));
    file.Printf("END\n\n");
    file.Close();
}

void ReadAutopauseConfig() {
    Parser reader;
    if (LocalPlayer < 0 || !reader.OpenFile(AutopauseFile)) return;
    for (const AutopauseEntry& entry : ReadAutopauseEntries(reader))
        SendEventFilter(LocalPlayer, entry.code, entry.pause, entry.ignore);
}
